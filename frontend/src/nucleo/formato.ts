import {
  dentroDe,
  diasEntreFechas,
  enMayuscula,
  fechaLarga,
  fechaLocalISO,
  formatearCuantos,
  formatearDia,
  formatearDinero,
  formatearFecha,
  formatearNumero,
  LOCALE,
} from '#shared/formato.ts';
import { formatearCantidad, UNIDADES, type Unidad } from '#shared/productos.ts';

export {
  cuando,
  formatearCuantos,
  formatearFecha,
  formatearInstante,
  formatearPrecio,
} from '#shared/formato.ts';
export { formatearCantidad } from '#shared/productos.ts';

/** What only the screens need to say; money, numbers and days are in the shared `formato`. */

/** "Toby, Luna y Simón" */
export const enumerar = (cosas: readonly string[]) => new Intl.ListFormat(LOCALE).format(cosas);

/** "Yerba, Azúcar, Fideos y 8 más" */
export const enumerarAlgunas = (cosas: readonly string[]) =>
  enumerar(cosas.length > 4 ? [...cosas.slice(0, 3), `${cosas.length - 3} más`] : cosas);

/** "kilo", as in "por kilo". */
export const nombreUnidad = (unidad: Unidad) => UNIDADES[unidad].nombre.toLowerCase();

/** "1,25 kg × $ 9.800,00" */
export function cuantoPorCuanto(cantidad: number, unidad: Unidad, centavos: number): string {
  return `${formatearCantidad(cantidad, unidad)} × ${formatearDinero(centavos)}`;
}

/** "56.000 km" */
export const formatearKm = (km: number | null | undefined) =>
  km == null ? null : `${formatearNumero(km)} km`;

/** "12,5 %" */
export function formatearPorcentaje(porcentaje: number, maxDecimales?: number): string {
  return `${formatearNumero(porcentaje, maxDecimales)} %`;
}

const conDecimales = [0, 1, 2, 3].map(
  (decimales) =>
    new Intl.NumberFormat(LOCALE, { minimumFractionDigits: decimales, maximumFractionDigits: decimales }),
);

/** For a column: "12,500 kg" over "3,750 kg", where "12,5 kg" over "3,75 kg" would look the smaller. */
export function cantidadEnColumna(cantidad: number, unidad: Unidad = 'u'): string {
  const { decimales } = UNIDADES[unidad];
  return decimales === 0
    ? formatearCantidad(cantidad, unidad)
    : `${conDecimales[decimales]?.format(cantidad + 0)} ${unidad}`;
}

/** For a column: "12,5 %" over "3,0 %". */
export const porcentajeEnColumna = (porcentaje: number) => `${conDecimales[1]?.format(porcentaje + 0)} %`;

/** "840 KB", "12,5 MB" */
export function formatearBytes(bytes: number): string {
  const kilos = Math.ceil(bytes / 1024);
  return kilos < 1000 ? `${kilos} KB` : `${formatearNumero(kilos / 1024, 1)} MB`;
}

/** "31/03" */
export const formatearDiaYMes = (instante: string) => formatearFecha(instante).slice(0, 5);

/** "martes 31 de marzo", to go inside a sentence. */
export const diaEnPalabras = (fecha: Date) => fechaLarga.format(fecha).replace(',', '');

/** "31 de marzo" */
export const diaDelMes = (instante: string) =>
  new Date(instante).toLocaleDateString(LOCALE, { day: 'numeric', month: 'long' });

/** "marzo de 2026" from 2026-03 */
export function formatearMes(mes: string): string {
  return new Date(`${mes}-01T00:00:00`).toLocaleDateString(LOCALE, { month: 'long', year: 'numeric' });
}

/** The last instant of a day on this PC's clock, for filters that compare instants. */
export const finDelDia = (dia: string) => new Date(`${dia}T23:59:59.999`).toISOString();

/** In calendar days: "Hoy", "Ayer", "Hace 12 días", "Hace 3 meses". */
export function haceCuanto(instante: string): string {
  const dias = diasEntreFechas(fechaLocalISO(new Date(instante)), dentroDe(0));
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

/** A calendar day: "Hoy", "Mañana", "Ayer", "31/03/2026". */
export function decirDia(dia: string): string {
  return { [dentroDe(0)]: 'Hoy', [dentroDe(1)]: 'Mañana', [dentroDe(-1)]: 'Ayer' }[dia] ?? formatearDia(dia);
}

/** To follow the count of a list that the service cuts off at `tope` rows. */
export function decirTopeDeLista(filas: number | undefined, tope: number): string {
  return filas === tope ? ` · la lista muestra hasta ${formatearNumero(tope)}` : '';
}
