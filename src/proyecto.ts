/*
 * Finds the project root from this module's own location, so package.json is read correctly from
 * any working directory.
 */
import { readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The root of the clone. */
export const RAIZ = resolve(fileURLToPath(import.meta.url), '..', '..');

export function leerPaquete(carpeta = '.'): { name: string; version: string; description: string } {
  return JSON.parse(readFileSync(resolve(RAIZ, carpeta, 'package.json'), 'utf8'));
}
