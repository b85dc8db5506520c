import {
  dentroDe,
  enMayuscula,
  fechaCorta,
  fechaLarga,
  fechaLocalISO,
  formatearDinero,
  formatearNumero,
  hora,
  LOCALE,
  segunCuantos,
} from '#shared/formato.ts';
import { sufijoUnidad, UNIDADES, type Unidad } from '#shared/productos.ts';

/** What only the screens need to say; money, numbers and days are in the shared `formato`. */

/** "1 venta", "1.250 ventas". The service's own sentences have no thousands dots. */
export function formatearCuantos(cantidad: number, que: string): string {
  return `${formatearNumero(cantidad)} ${segunCuantos(cantidad, que)}`;
}

/** "kilo", as in "por kilo". */
export const nombreUnidad = (unidad: Unidad) => UNIDADES[unidad].nombre.toLowerCase();

/** "3", "1,25 kg" */
export function formatearCantidad(cantidad: number, unidad: Unidad = 'u'): string {
  return formatearNumero(cantidad) + sufijoUnidad(unidad);
}

/** As a shop writes a price for its customers: "$ 1.500", and "$ 1.500,50" only when there are centavos. */
export function formatearPrecio(centavos: number): string {
  return formatearDinero(centavos, { sinDecimales: centavos % 100 === 0 });
}

/** "1,25 kg × $ 9.800,00" */
export function cuantoPorCuanto(cantidad: number, unidad: Unidad, centavos: number): string {
  return `${formatearCantidad(cantidad, unidad)} × ${formatearDinero(centavos)}`;
}

/** "12,5 %" */
export function formatearPorcentaje(porcentaje: number, maxDecimales?: number): string {
  return `${formatearNumero(porcentaje, maxDecimales)} %`;
}

/** "31/03/2026" */
export function formatearFecha(instante: string): string {
  return fechaCorta.format(new Date(instante));
}

/** "31/03" */
export const formatearDiaYMes = (instante: string) => formatearFecha(instante).slice(0, 5);

/** "martes 31 de marzo", to go inside a sentence. */
export const diaEnPalabras = (fecha: Date) => fechaLarga.format(fecha).replace(',', '');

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

/** From one calendar day to another; negative when the second comes first. */
export const diasEntre = (desde: string, hasta: string) =>
  (Date.parse(hasta) - Date.parse(desde)) / 86_400_000;

/** The first instant of a day on this PC's clock, for filters that compare instants. */
export const inicioDelDia = (dia: string) => new Date(`${dia}T00:00:00`).toISOString();
export const finDelDia = (dia: string) => new Date(`${dia}T23:59:59.999`).toISOString();

/** In calendar days: "Hoy", "Ayer", "Hace 12 días", "Hace 3 meses". */
export function haceCuanto(instante: string): string {
  const dias = diasEntre(fechaLocalISO(new Date(instante)), dentroDe(0));
  if (dias <= 1) return dias === 1 ? 'Ayer' : 'Hoy';
  if (dias < 90) return `Hace ${dias} días`;
  return dias < 730
    ? `Hace ${Math.floor(dias / 30.4 + 0.05)} meses`
    : `Hace ${formatearCuantos(Math.floor(dias / 365), 'año')}`;
}

/** Names are kept in capitals, which in a message is shouting. Nobody can tell which word is the first name. */
export const nombreAmable = (nombre: string) =>
  nombre
    .toLocaleLowerCase(LOCALE)
    .replace(/\p{L}+/gu, (palabra) => (UNEN.has(palabra) ? palabra : enMayuscula(palabra)));

const UNEN = new Set(['de', 'del', 'y']);
