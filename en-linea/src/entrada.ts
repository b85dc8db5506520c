import { type Campos, campos } from '#shared/tablas.ts';

/** Readers for what comes from outside. Each gives the value as its type, or refuses naming the field. */

/** A refusal: its status, the sentence that a person may be shown, and what else the caller acts on. */
export class Rechazo extends Error {
  readonly estado: number;
  readonly extra: Campos;

  constructor(estado: number, frase: string, extra: Campos = {}) {
    super(frase);
    this.estado = estado;
    this.extra = extra;
  }
}

export const noExiste = (que: string) => new Rechazo(404, `No encontramos ${que}.`);

const invalido = (campo: string) => new Rechazo(400, `El dato «${campo}» falta o no es válido.`);

export function leerTexto(valor: unknown, campo: string, maximo: number): string {
  if (typeof valor !== 'string' || valor === '' || valor.length > maximo) throw invalido(campo);
  return valor;
}

/** A text that only describes: when it is too long, its beginning is as good. */
export function leerNota(valor: unknown, campo: string, maximo: number): string | null {
  if (valor == null) return null;
  if (typeof valor !== 'string') throw invalido(campo);
  return valor.slice(0, maximo) || null;
}

export function esHex(valor: unknown, digitos: number): valor is string {
  return typeof valor === 'string' && valor.length === digitos && /^[0-9a-f]+$/.test(valor);
}

export function leerHex(valor: unknown, campo: string, digitos: number): string {
  if (!esHex(valor, digitos)) throw invalido(campo);
  return valor;
}

export function leerEntero(valor: unknown, campo: string, minimo = 1): number {
  if (typeof valor !== 'number' || !Number.isSafeInteger(valor) || valor < minimo) throw invalido(campo);
  return valor;
}

export function leerOpcion<Opcion>(valor: unknown, campo: string, opciones: readonly Opcion[]): Opcion {
  const opcion = opciones.find((una) => una === valor);
  if (opcion === undefined) throw invalido(campo);
  return opcion;
}

export function leerLista(valor: unknown, campo: string, maximo: number): unknown[] {
  if (!Array.isArray(valor) || valor.length > maximo) throw invalido(campo);
  return valor;
}

export const leerRegistros = (valor: unknown, campo: string, maximo: number) =>
  leerLista(valor, campo, maximo).map(campos);

/** The ids that a caller acknowledges, as `json_each` takes them. */
export const leerIds = (valor: unknown) =>
  JSON.stringify(leerLista(valor, 'ids', 10_000).map((id) => leerEntero(id, 'ids')));

/** An IV and a tag, in base64. */
const SELLADO_MINIMO = 40;

/** Sealed text. The service can't open it: it only knows its alphabet. */
export function leerSellado(valor: unknown, maximo: number): string {
  if (typeof valor !== 'string' || valor.length < SELLADO_MINIMO) throw invalido('datos');
  if (valor.length > maximo) throw demasiadoGrande();
  if (/[^A-Za-z0-9+/=]/.test(valor)) throw invalido('datos');
  return valor;
}

export const demasiadoGrande = () => new Rechazo(413, 'Lo que llegó es demasiado grande.');

/** The id in a path; 0, which no row has, when it is none. */
export function idDelCamino(valor: unknown): number {
  return typeof valor === 'string' && /^\d{1,15}$/.test(valor) ? Number(valor) : 0;
}
