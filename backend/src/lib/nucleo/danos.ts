/** Data that a failing disk or a cut left unreadable. Which pages, nobody knows: the way on is a backup. */
import type { Base } from '../../db/conexion.ts';
import { borrarAjuste, guardarAjuste, leerAjuste } from './ajustes.ts';
import { textoONulo } from './entrada.ts';

const danadas = new WeakSet<Base>();

export const estaDanada = (db: Base): boolean => danadas.has(db);

export function notarDano(db: Base): void {
  danadas.add(db);
}

/** It holds other data now. */
export function olvidarDano(db: Base): void {
  danadas.delete(db);
}

const AJUSTE = 'datos_apartados';

/** `db` is empty, and stands in for the damaged file `apartada` until a backup takes its place. */
export function reemplazaA(db: Base, apartada: string): void {
  guardarAjuste(db, AJUSTE, apartada);
}

export const datosApartados = (db: Base): string | null => textoONulo(leerAjuste(db, AJUSTE));

/** Whoever starts afresh needs them no more. */
export function empezarSinLosApartados(db: Base): void {
  borrarAjuste(db, AJUSTE);
  olvidarDano(db);
}
