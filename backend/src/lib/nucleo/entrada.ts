import { esDia, LOCALE, normalizarEspacios, redondear, texto } from '#shared/formato.ts';
import { type Campos, campos } from '#shared/tablas.ts';
import { ErrorUsuario } from './errores.ts';

/** Readers for what comes from outside: a request's body, a stored JSON text. */

export { type Campos, campos };

/** A row's id, or its digits. NaN, which matches no row, for anything else: whoever looks for the row refuses it. */
export function idDe(valor: unknown): number {
  const id = typeof valor === 'string' && /^\s*\d+\s*$/.test(valor) ? Number(valor) : valor;
  return typeof id === 'number' && Number.isSafeInteger(id) && id > 0 ? id : Number.NaN;
}

/** The row that a request may point to. Nonsense isn't nobody: it is still asked for, so that it is missed. */
export function idOpcional(valor: unknown): number | null {
  return estaVacio(valor) || Number(valor) === 0 ? null : idDe(valor);
}

/** A list of objects, whatever was sent. */
export function listaDe(valor: unknown): Campos[] {
  return Array.isArray(valor) ? valor.map(campos) : [];
}

/** The ids in a list; whatever else it holds is dropped. */
export function idsDe(valor: unknown): number[] {
  return Array.isArray(valor) ? valor.map(idDe).filter((id) => !Number.isNaN(id)) : [];
}

/** For the export of a list that the screen has narrowed: the rows whose ids `solo` names ("4,7,12"), else all. */
export function soloLas<Fila>(
  solo: unknown,
  filas: readonly Fila[],
  id: (fila: Fila) => number,
): readonly Fila[] {
  if (typeof solo !== 'string' || !solo) return filas;
  const ids = new Set(idsDe(solo.split(',')));
  return filas.filter((fila) => ids.has(id(fila)));
}

/** The id in a path; `que` completes "No encontramos ". */
export function idDelCamino(valor: unknown, que = 'eso'): number {
  const id = idDe(valor);
  if (Number.isNaN(id)) throw new ErrorUsuario(`No encontramos ${que}.`, undefined, 404);
  return id;
}

/** A field that nobody filled in. */
export function estaVacio(valor: unknown): boolean {
  return valor == null || (typeof valor === 'string' && valor.trim() === '');
}

/** A number that a screen sends as such; its digits and an empty field (0) count too. NaN for anything else. */
export function numeroDe(valor: unknown): number {
  if (valor === null) return 0;
  return typeof valor === 'number' || typeof valor === 'string' ? Number(valor) : Number.NaN;
}

/** The same rounded to a whole one. NaN, which is in no range and matches no row, for what is no number. */
export function redondeadoDe(valor: unknown): number {
  return Math.round(numeroDe(valor)) + 0;
}

/** The same with 0 for what is no number, or too large a one. */
export function enteroDe(valor: unknown): number {
  const entero = redondeadoDe(valor);
  return Number.isSafeInteger(entero) ? entero : 0;
}

/** A rate or a weight, which people type with a decimal comma and never with thousands dots. */
export function decimalDe(valor: unknown): number {
  return numeroDe(typeof valor === 'string' ? valor.replace(',', '.') : valor);
}

/** How much of an article, in its unit: kept at 3 decimals. NaN when it is none. */
export function cantidadDe(valor: unknown): number {
  return redondear(numeroDe(valor));
}

/** A thousand million pesos: more than that is a slip of the keyboard. */
export const MAXIMO_CENTAVOS = 100_000_000_000;

/** Of one article in one line. */
export const CANTIDAD_MAXIMA = 100_000;

/** A typed amount, rounded to whole centavos. NaN when it is none, or beyond what any field takes. */
export function centavosDe(valor: unknown): number {
  const centavos = redondeadoDe(valor);
  return Math.abs(centavos) <= MAXIMO_CENTAVOS ? centavos : Number.NaN;
}

/** A typed number of days, to whole ones; `sinValor` for a field that nobody filled in, NaN for what is no number. */
export function diasDe(valor: unknown, sinValor: number): number {
  return estaVacio(valor) ? sinValor : redondeadoDe(valor);
}

/** A whole number held within its limits; `sinValor` when none was given. */
export function enteroEntre(valor: unknown, minimo: number, maximo: number, sinValor: number): number {
  const numero = valor === undefined || valor === '' ? Number.NaN : Math.trunc(Number(valor));
  return Number.isNaN(numero) ? sinValor : Math.min(Math.max(numero, minimo), maximo);
}

/** A day as 2026-03-31 or 31/3/2026; null when nobody filled it in. `que` completes "Revisá ". */
export function fechaOpcional(
  valor: unknown,
  que: string,
  comoSeguir = 'Escribila como día/mes/año.',
): string | null {
  if (estaVacio(valor)) return null;
  const escrita = texto(valor).trim();
  const [, dia, mes, anio] = /^(\d{1,2})\/(\d{1,2})\/(\d{4})$/.exec(escrita) ?? [];
  const fecha = dia && mes ? `${anio}-${mes.padStart(2, '0')}-${dia.padStart(2, '0')}` : escrita;
  if (esDia(fecha)) return fecha;
  throw new ErrorUsuario(`Revisá ${que}.`, comoSeguir);
}

/** A text field that may stay empty: blanks collapsed, cut to its length, null when nothing is left. */
export function textoOpcional(valor: unknown, maximo: number): string | null {
  return normalizarEspacios(valor).slice(0, maximo) || null;
}

/** The same in capitals, as names and makes are kept. */
export function mayusculasOpcional(valor: unknown, maximo: number): string | null {
  return textoOpcional(valor, maximo)?.toLocaleUpperCase(LOCALE) ?? null;
}

/** A note that may stay empty: cut to its length, and it keeps its lines. */
export function notaOpcional(valor: unknown, maximo: number): string | null {
  return texto(valor).trim().slice(0, maximo) || null;
}

/** A text exactly as it came; null for anything else. */
export function textoONulo(valor: unknown): string | null {
  return typeof valor === 'string' ? valor : null;
}
