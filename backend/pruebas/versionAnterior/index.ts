import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliDecompressSync } from 'node:zlib';

/**
 * Writes what the last version left to `archivo`: the data of a shop, with an Alfajor, two sales and a register, or that
 * register's copy of them. Its owner signs in with 1234. Each release brings new ones.
 */
export function dejarAnterior(que: 'principal' | 'copia', archivo: string): void {
  writeFileSync(archivo, brotliDecompressSync(readFileSync(join(import.meta.dirname, `${que}.db.br`))));
}
