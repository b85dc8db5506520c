import { renameSync, writeFileSync } from 'node:fs';

/** Replaces a small file that is its owner's alone: whole or not at all, also through a power cut. */
export function escribirEntero(archivo: string, contenido: string): void {
  const provisorio = `${archivo}.nueva`;
  writeFileSync(provisorio, contenido, { mode: 0o600, flush: true });
  renameSync(provisorio, archivo);
}
