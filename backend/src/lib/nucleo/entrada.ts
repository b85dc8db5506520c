import {
  esDia,
  LOCALE,
  leerMedida,
  leerNumero,
  normalizarEspacios,
  redondear,
  texto,
} from '#shared/formato.ts';
import { CANTIDAD_MAXIMA, IMPORTE_MAXIMO } from '#shared/limites.ts';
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
  const numero = typeof valor === 'string' ? Number(valor) : valor;
  return estaVacio(valor) || numero === 0 ? null : idDe(valor);
}

/** A list of objects, whatever was sent. */
export function listaDe(valor: unknown): Campos[] {
  return Array.isArray(valor) ? valor.map(campos) : [];
}

/** The ids in a list; whatever else it holds is dropped. */
export function idsDe(valor: unknown): number[] {
  return Array.isArray(valor) ? valor.map(idDe).filter((id) => !Number.isNaN(id)) : [];
}

/** The same of a query, which writes them as "4,7,12". */
export function idsEscritos(valor: unknown): number[] {
  return idsDe(texto(valor).split(','));
}

/** For the export of a list that the screen has narrowed: the rows whose ids `solo` names, else all. */
export function soloLas<Fila>(
  solo: unknown,
  filas: readonly Fila[],
  id: (fila: Fila) => number,
): readonly Fila[] {
  if (typeof solo !== 'string' || !solo) return filas;
  const ids = new Set(idsEscritos(solo));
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

/** What somebody filled in. An empty field is undefined, which no reader takes for 0 as it does null. */
export function loEscrito(valor: unknown): unknown {
  return estaVacio(valor) ? undefined : valor;
}

// A number is read in two ways: `leerX` refuses what is none or outside its limits, and `xDe` gives NaN for it, to
// whoever leaves it out. Both take a number, its text as people type it, and an empty field as 0.

/** The lowest and the highest that it may be. */
export type Limites = readonly [minimo: number, maximo: number];

/** What it is refused with. */
type Rechazo = readonly [frase: string, comoSeguir?: string];

/** A whole number, such as days or kilometres: what has decimals is rounded. */
export function leerEntero(valor: unknown, limites: Limites, ...rechazo: Rechazo): number {
  return controlar(enteroDe(valor), limites, rechazo);
}

/** The same from 0 up; null when nobody filled it in. `que` completes "Revisá ". */
export function enteroOpcional(valor: unknown, que: string, maximo: number): number | null {
  return estaVacio(valor) ? null : leerEntero(valor, [0, maximo], `Revisá ${que}.`);
}

/** An amount, in centavos. `minimo` is 1 where there must be one. */
export function leerImporte(valor: unknown, minimo: 0 | 1, ...rechazo: Rechazo): number {
  return controlar(centavosDe(valor), [minimo, IMPORTE_MAXIMO], rechazo);
}

/** The same where nobody has to give one, such as a discount: what is below 0 is none. */
export function leerImporteONada(valor: unknown, ...rechazo: Rechazo): number {
  return Math.max(0, controlar(centavosDe(valor ?? 0), [-IMPORTE_MAXIMO, IMPORTE_MAXIMO], rechazo));
}

/** What is added to a balance or, below 0, taken off it: never 0. */
export function leerDiferencia(valor: unknown, maximo: number, ...rechazo: Rechazo): number {
  return controlar(enteroDe(valor) || Number.NaN, [-maximo, maximo], rechazo);
}

/**
 * People decide on the amount that they see, and somebody else may have changed it since. `mostrado` is what the screen
 * said, if it says that at all; `ahora` tells what it is by now.
 */
export function controlarMostrado(mostrado: unknown, actual: number, ahora: string): void {
  if (estaVacio(mostrado) || centavosDe(mostrado) === actual) return;
  throw new ErrorUsuario(
    ahora,
    'Cambió mientras lo mirabas, y no se guardó nada: revisalo y probá de nuevo.',
  );
}

/** How much of an article, in its unit: to 3 decimals. */
export function leerCantidad(valor: unknown, limites: Limites, ...rechazo: Rechazo): number {
  return controlar(cantidadDe(valor), limites, rechazo);
}

/** The least of an article that there can be. */
export const CANTIDAD_MINIMA = 0.001;

/** Of one article in one line. */
export const CANTIDADES: Limites = [CANTIDAD_MINIMA, CANTIDAD_MAXIMA];

/** A percentage, to one decimal. */
export function leerPorcentaje(valor: unknown, limites: Limites, ...rechazo: Rechazo): number {
  return controlar(redondear(decimalDe(valor), 1), limites, rechazo);
}

/** A rate or a measure with all the decimals that were typed. */
export function leerDecimal(valor: unknown, limites: Limites, ...rechazo: Rechazo): number {
  return controlar(decimalDe(valor), limites, rechazo);
}

function controlar(numero: number, [minimo, maximo]: Limites, rechazo: Rechazo): number {
  if (numero >= minimo && numero <= maximo) return numero;
  throw new ErrorUsuario(...rechazo);
}

/** Its text may have thousands dots: 12.500 is twelve thousand five hundred. */
export function numeroDe(valor: unknown): number {
  return valor !== undefined && estaVacio(valor) ? 0 : leerNumero(valor);
}

export function enteroDe(valor: unknown): number {
  const entero = Math.round(numeroDe(valor)) + 0;
  return Number.isSafeInteger(entero) ? entero : Number.NaN;
}

/** NaN also for more than any field takes. */
export function centavosDe(valor: unknown): number {
  const centavos = enteroDe(valor);
  return Math.abs(centavos) <= IMPORTE_MAXIMO ? centavos : Number.NaN;
}

/** Of a rate or a measure, where a lone point is the comma: 12.500 is twelve and a half. */
export function decimalDe(valor: unknown): number {
  return valor !== undefined && estaVacio(valor) ? 0 : leerMedida(valor);
}

export function cantidadDe(valor: unknown): number {
  return redondear(decimalDe(valor));
}

/** A whole number held within its limits; `sinValor` when none was given. */
export function enteroEntre(valor: unknown, minimo: number, maximo: number, sinValor: number): number {
  const numero = Math.trunc(numeroDe(loEscrito(valor)));
  return Number.isNaN(numero) ? sinValor : Math.min(Math.max(numero, minimo), maximo);
}

/** How many days back or ahead a list goes: `sinValor` for none, 0 or what is no number. Below 0, it is empty. */
export function diasPedidos(valor: unknown, sinValor: number, maximo = 36_500): number {
  return enteroEntre(valor, -1, maximo, 0) || sinValor;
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

/** The same for a day that a screen sends. What is none is left out. */
export function diaONada(valor: unknown): string | null {
  return esDia(valor) ? valor : null;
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
