import { closeSync, openSync, writeSync } from 'node:fs';
import type { Base } from '#servidor/db/conexion.ts';

/** Overwrites the first page of a table, as a failing disk would. */
export function romperTabla(db: Base, tabla: string): void {
  db.pragma('wal_checkpoint(TRUNCATE)');
  romperPagina(db.name, paginaDe(db, tabla));
  db.pragma('shrink_memory');
}

/** The first of a table or an index. */
export const paginaDe = (db: Base, nombre: string) =>
  Number(db.prepare('SELECT rootpage FROM sqlite_master WHERE name = ?').pluck().get(nombre));

export function romperPagina(ruta: string, pagina: number): void {
  const archivo = openSync(ruta, 'r+');
  writeSync(archivo, Buffer.alloc(4096, 0xa5), 0, 4096, (pagina - 1) * 4096);
  closeSync(archivo);
}
