import { mkdirSync, readdirSync, rmSync, statfsSync } from 'node:fs';
import { join } from 'node:path';
import { construirPantallas } from '../construir.ts';

const MEMORIA = '/dev/shm';
/** Followed by the number of its process. */
const NUESTRA = 'tvl-pruebas-';
const LUGAR_MINIMO = 4 * 2 ** 30;

/**
 * The browser tests use the screens as they ship. What the tests write goes to memory where there is a disk of it: each
 * sale waits for its disk, and they make tens of thousands.
 */
export async function setup() {
  await construirPantallas();
  if (lugarEn(MEMORIA) < LUGAR_MINIMO) return undefined;
  // A run that was killed left its own behind.
  for (const nombre of readdirSync(MEMORIA))
    if (nombre.startsWith(NUESTRA) && !vive(Number(nombre.slice(NUESTRA.length))))
      borrar(join(MEMORIA, nombre));
  const carpeta = join(MEMORIA, NUESTRA + process.pid);
  mkdirSync(carpeta, { mode: 0o700 });
  process.env.TMPDIR = carpeta;
  return () => borrar(carpeta);
}

const borrar = (carpeta: string) => rmSync(carpeta, { recursive: true, force: true });

function vive(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

function lugarEn(carpeta: string): number {
  try {
    const { bavail, bsize } = statfsSync(carpeta);
    return bavail * bsize;
  } catch {
    return 0;
  }
}
