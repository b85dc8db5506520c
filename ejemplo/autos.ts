import type { Tamano } from '#shared/vehiculos.ts';
import type { Azar } from './azar.ts';

/** Vehicles as they come through a workshop's door. */

// biome-ignore format: the lists read better as paragraphs than one name to a line
const MODELOS: readonly (readonly [marca: string, modelo: string, tamano: Tamano])[] = [
  ['Fiat', 'Cronos', 'mediano'], ['Fiat', 'Palio', 'chico'], ['Fiat', 'Mobi', 'chico'], ['Volkswagen', 'Gol Trend', 'chico'],
  ['Volkswagen', 'Amarok', 'grande'], ['Volkswagen', 'Vento', 'mediano'], ['Toyota', 'Hilux', 'grande'],
  ['Toyota', 'Corolla', 'mediano'], ['Toyota', 'Etios', 'chico'], ['Peugeot', '208', 'chico'], ['Renault', 'Sandero', 'chico'],
  ['Renault', 'Kangoo', 'grande'], ['Renault', 'Logan', 'mediano'], ['Ford', 'Ranger', 'grande'], ['Ford', 'Focus', 'mediano'],
  ['Chevrolet', 'Onix', 'chico'], ['Chevrolet', 'Cruze', 'mediano'], ['Citroën', 'C3', 'chico'],
];
const COLORES = ['Blanco', 'Blanco', 'Gris', 'Gris', 'Negro', 'Rojo', 'Azul'];
const LETRAS = 'ABCDEFGHJKLMNPRSTUVWXYZ';

/** The data of the `i`-th vehicle. No two have the same plate. */
export function auto(azar: Azar, i: number) {
  const [marca, modelo, tamano] = azar.elegir(MODELOS);
  const edad = azar.entre(1, 16);
  const anio = new Date().getFullYear() - edad;
  const numero = String((i * 617) % 1000).padStart(3, '0');
  const serie = Math.floor(i / 1000);
  const letra = (lugar: number) => LETRAS.charAt(lugar % LETRAS.length);
  const letras = letra(azar.entre(0, 22)) + letra(serie + Number(numero));
  const patente =
    anio > 2016
      ? `A${letra(Math.floor((anio - 2017) / 1.3))}${numero}${letras}`
      : `${letra(anio - 2002)}${letras}${numero}`;
  return {
    patente,
    marca,
    modelo,
    anio,
    tamano,
    color: azar.elegir(COLORES),
    km: edad * azar.entre(8000, 16_000),
  };
}

/** Every seventh is a taxi. */
export const kmPorDia = (vehiculoId: number) => (vehiculoId % 7 === 0 ? 260 : 30 + (vehiculoId % 5) * 12);
