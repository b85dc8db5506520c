import { mkdtempSync, rmSync, statfsSync } from 'node:fs';
import { construirPantallas } from '../construir.ts';

const MEMORIA = '/dev/shm';
const LUGAR_MINIMO = 4 * 2 ** 30;

/**
 * The browser tests use the screens as they ship. What the tests write goes to memory where there is a disk of it: each
 * sale waits for its disk, and they make tens of thousands.
 */
export async function setup() {
  await construirPantallas();
  if (lugarEn(MEMORIA) < LUGAR_MINIMO) return undefined;
  const carpeta = mkdtempSync(`${MEMORIA}/tvl-`);
  process.env.TMPDIR = carpeta;
  return () => rmSync(carpeta, { recursive: true, force: true });
}

function lugarEn(carpeta: string): number {
  try {
    const { bavail, bsize } = statfsSync(carpeta);
    return bavail * bsize;
  } catch {
    return 0;
  }
}
