import { dentroDe, esDia, fechaLocalISO, formatearDia } from '#shared/formato.ts';
import { IMPORTE_MAXIMO_RODADOS, KM_MAXIMO_RODADOS } from '#shared/limites.ts';
import type { Moneda } from '#shared/rodados.ts';
import { type Campos, enteroOpcional, leerEntero } from '../nucleo/entrada.ts';

/** How the dealership reads what a request gives, and its days. */

/** A typed amount, in whole centavos; `que` completes "Revisá ". */
export function importe(valor: unknown, que: string, { cero = false } = {}): number {
  const ejemplo = 'Escribí sólo números, por ejemplo 12.500.000.';
  return leerEntero(valor, [cero ? 0 : 1, IMPORTE_MAXIMO_RODADOS], `Revisá ${que}.`, ejemplo);
}

/** The same for one that is 0 when nobody filled it in. */
export function importeOCero(valor: unknown, que: string): number {
  return importe(valor ?? 0, que, { cero: true });
}

export const kilometros = (valor: unknown) => enteroOpcional(valor, 'los kilómetros', KM_MAXIMO_RODADOS);

export const moneda = (valor: unknown): Moneda => (valor === 'USD' ? 'USD' : 'ARS');

/** What is stored, with every field that came in its place. A null comes too: it clears. */
export function conCambios(guardado: object, datos: Campos): Campos {
  return {
    ...guardado,
    ...Object.fromEntries(Object.entries(datos).filter(([, valor]) => valor !== undefined)),
  };
}

/** Days are compared as texts, which holds only while a year has four digits. */
export function esFecha(valor: unknown): valor is string {
  return esDia(valor) && valor >= '1900-01-01' && valor <= '2100-12-31';
}

export const fechaONada = (valor: unknown) => (esFecha(valor) ? valor : null);

export const hoy = () => dentroDe(0);
export const ahora = () => new Date().toISOString();

/** A day as it is; of an instant, its day on this PC's clock: at night, that isn't how its text begins. */
export const diaDe = (diaOInstante: string) =>
  diaOInstante.length > 10 ? fechaLocalISO(new Date(diaOInstante)) : diaOInstante;

export const fechaAr = (diaOInstante: string) => formatearDia(diaDe(diaOInstante));
