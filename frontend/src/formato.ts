import {
  dentroDe,
  fechaCorta,
  fechaLocalISO,
  formatearDinero,
  formatearNumero,
  hora,
  LOCALE,
} from '@shared/formato.ts';
import { sufijoUnidad, type Unidad } from '@shared/productos.ts';

/** What only the screens need to say; money, numbers and days are in the shared `formato`. */

/** "3", "1,25 kg" */
export function formatearCantidad(cantidad: number, unidad: Unidad = 'u'): string {
  return formatearNumero(cantidad) + sufijoUnidad(unidad);
}

/** As a shop writes a price for its customers: "$ 1.500", and "$ 1.500,50" only when there are centavos. */
export function formatearPrecio(centavos: number): string {
  return formatearDinero(centavos, { sinDecimales: centavos % 100 === 0 });
}

/** "12,5 %" */
export function formatearPorcentaje(porcentaje: number): string {
  return `${formatearNumero(porcentaje)} %`;
}

/** "31/03/2026" */
export function formatearFecha(instante: string): string {
  return fechaCorta.format(new Date(instante));
}

/** "marzo de 2026" from 2026-03 */
export function formatearMes(mes: string): string {
  return new Date(`${mes}-01T00:00:00`).toLocaleDateString(LOCALE, { month: 'long', year: 'numeric' });
}

/** "31/03/2026 09:05", for paper. */
export function formatearInstante(instante: string): string {
  return `${formatearFecha(instante)} ${hora.format(new Date(instante))}`;
}

/** "Hoy 09:05", "Ayer 18:30", "31/03/2026 09:05" */
export function cuando(instante: string): string {
  const fecha = new Date(instante);
  const cercano = { [dentroDe(0)]: 'Hoy', [dentroDe(-1)]: 'Ayer' }[fechaLocalISO(fecha)];
  return cercano ? `${cercano} ${hora.format(fecha)}` : formatearInstante(instante);
}

/** The first instant of a day on this PC's clock, for filters that compare instants. */
export const inicioDelDia = (dia: string) => new Date(`${dia}T00:00:00`).toISOString();
export const finDelDia = (dia: string) => new Date(`${dia}T23:59:59.999`).toISOString();
