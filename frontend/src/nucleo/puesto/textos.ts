/*
 * Puts a register's link state into sentences for whoever works at it, with wording for one sale
 * or several.
 */
import type { EstadoPuesto } from '#servidor/red/terminal/tipos.ts';

export const SIN_CONEXION = 'Sin conexión con la PC principal.';

export const decirPendientes = (cuantas: number) =>
  cuantas === 1
    ? '1 venta espera llegar a la PC principal.'
    : `${cuantas} ventas esperan llegar a la PC principal.`;

export const decirEnDuda = (cuantas: number) =>
  cuantas === 1 ? '1 venta quedó sin confirmar.' : `${cuantas} ventas quedaron sin confirmar.`;

/** What is wrong with this register, a sentence for each thing; none when all is well. */
export function problemasDe(puesto: EstadoPuesto): string[] {
  const { conectado, quitada, pendientes, sinConfirmar, ultimoError, ultimaCopia } = puesto;
  // With `quitada` set, nothing is said of the line, but the last error and the waiting sales
  // still are.
  const sinLinea = !conectado && !quitada;
  // Conditions that don't hold leave `false` or `undefined`, which the filter drops; an error
  // gains a full stop only if it lacks one.
  return [
    sinLinea && SIN_CONEXION,
    sinLinea && ultimaCopia !== null && 'Podés seguir vendiendo.',
    ultimoError?.replace(/\.?$/, '.'),
    pendientes > 0 && decirPendientes(pendientes),
    sinConfirmar > 0 && decirEnDuda(sinConfirmar),
  ].filter((frase) => typeof frase === 'string');
}
