import type { Parada } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { formatearNumero, LOCALE } from '#shared/formato.ts';

/** "9 botellas de cerveza 1 L, devolvió 2 cajones de más" */
export const decirEnvases = ({ envases = [] }: Pick<Parada, 'envases'>) =>
  envases
    .map(({ saldo, nombre }) => {
      const cuantos = `${formatearNumero(Math.abs(saldo))} ${Math.abs(saldo) === 1 ? enMinuscula(nombre) : enPlural(nombre)}`;
      return saldo < 0 ? `devolvió ${cuantos} de más` : cuantos;
    })
    .join(', ');

const enMinuscula = (nombre: string) => nombre.charAt(0).toLocaleLowerCase(LOCALE) + nombre.slice(1);

/** Only what it is called, and not what follows: "cajones retornables de 12". */
const enPlural = (nombre: string) =>
  enMinuscula(nombre).replace(/^\p{L}+( (\p{L}+ble|vací[oa]|grande|chic[oa])(?!\p{L}))*/u, (cosa) =>
    cosa
      .split(' ')
      .map((palabra) => {
        const fin = /[sx]$/.test(palabra) ? '' : /[aeiouáéíóút]$/.test(palabra) ? 's' : 'es';
        return palabra.replace(/ón$/, 'on').replace(/z$/, 'c') + fin;
      })
      .join(' '),
  );
