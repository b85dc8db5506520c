import { spawnSync } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const FRONTEND = dirname(fileURLToPath(import.meta.url));
const FUENTES = [
  'src',
  'index.html',
  'vite.config.ts',
  '../shared/src',
  '../recursos',
  '../package-lock.json',
];

export const CARPETA_PANTALLA = join(FRONTEND, 'dist');

/** Builds the screens, unless nothing has changed since the last time. */
export async function construirPantallas(): Promise<void> {
  const construidas = statSync(join(CARPETA_PANTALLA, 'index.html'), { throwIfNoEntry: false })?.mtimeMs ?? 0;
  if (FUENTES.every((fuente) => ultimoCambio(join(FRONTEND, fuente)) < construidas)) return;

  console.log('Armando las pantallas: tarda unos segundos...');
  // In a process of its own: the build must not inherit the mode of whoever asks, nor leave its memory behind.
  const vite = join(dirname(createRequire(import.meta.url).resolve('vite/package.json')), 'bin/vite.js');
  const { status } = spawnSync(process.execPath, [vite, 'build', '--logLevel', 'warn'], {
    cwd: FRONTEND,
    env: { ...process.env, NODE_ENV: 'production' },
    stdio: 'inherit',
  });
  if (status !== 0) throw new Error('No se pudieron armar las pantallas.');
}

function ultimoCambio(ruta: string): number {
  const estado = statSync(ruta);
  const adentro = estado.isDirectory() ? readdirSync(ruta) : [];
  return Math.max(estado.mtimeMs, ...adentro.map((nombre) => ultimoCambio(join(ruta, nombre))));
}
