import { createHash, timingSafeEqual } from 'node:crypto';
import { type Base, instante } from './base.ts';
import { esHex, Rechazo } from './entrada.ts';

/** The main PC of a shop, by its row. */
export type Instalacion = number;

/** Whoever first uses a number keeps it: both come from a secret that only that PC has. */
export function identificar(db: Base, numero: unknown, prueba: unknown): Instalacion {
  if (typeof numero !== 'string' || !esNumeroDeInstalacion(numero) || !esHex(prueba, 64)) {
    throw new Rechazo(401, 'Falta decir qué instalación llama.');
  }
  const conocida = db.fila<{ id: number; prueba_huella: string }>`
    SELECT id, prueba_huella FROM instalaciones WHERE numero = ${numero}`;
  if (!conocida) {
    return db.ejecutar`
      INSERT INTO instalaciones (numero, prueba_huella, creada) VALUES (${numero}, ${huella(prueba)}, ${instante()})`
      .id;
  }
  if (!coincide(prueba, conocida.prueba_huella))
    throw new Rechazo(401, 'Esa instalación no es la que dice ser.');
  return conocida.id;
}

/**
 * Refuses a PC whose shop another one has taken over. It wouldn't know: its copies would pass for the shop's newest, its
 * summary for today's, and the orders that it took would never reach the other.
 */
export function exigirACargo(db: Base, quien: Instalacion): void {
  if (fueReemplazada(db, quien)) throw new Rechazo(423, 'Otra PC recuperó este comercio.');
}

export const fueReemplazada = (db: Base, quien: Instalacion): boolean =>
  db.cifra`
    SELECT count(*) FROM instalaciones i JOIN comercios c ON c.id = i.comercio_id
    WHERE i.id = ${quien} AND c.a_cargo <> i.id` > 0;

/** ABCDE-FGHJK, of the alphabet without I, O, 0 and 1. */
export function esNumeroDeInstalacion(numero: string, separador = '-'): boolean {
  return new RegExp(`^[A-HJ-NP-Z2-9]{5}${separador}[A-HJ-NP-Z2-9]{5}$`).test(numero);
}

/** It and those that are the same shop: the PC that it recovered, and those that recovered it. */
export function delMismoComercio(db: Base, quien: Instalacion): Instalacion[] {
  return db.filas<{ id: number }>`
    SELECT id FROM instalaciones
    WHERE id = ${quien} OR comercio_id = (SELECT comercio_id FROM instalaciones WHERE id = ${quien})`.map(
    ({ id }) => id,
  );
}

/** What is kept of a secret. They are all long and random, so a plain hash is enough. */
export function huella(secreto: string): string {
  return createHash('sha256').update(secreto).digest('hex');
}

export function coincide(secreto: unknown, guardada: string): boolean {
  return typeof secreto === 'string' && timingSafeEqual(Buffer.from(huella(secreto)), Buffer.from(guardada));
}
