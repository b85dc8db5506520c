import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build, type Plugin } from 'esbuild';

const RAIZ = fileURLToPath(new URL('../..', import.meta.url));
const CARPETA = join(RAIZ, 'dist', 'pruebas');

const hechas = new Map<string, Promise<string>>();

/**
 * A program of ours as one JavaScript file, for tests that start it in its own process time and again: to read the
 * sources one by one takes three times the work of all the rest until it serves.
 */
export function deUnaPieza(programa: string): Promise<string> {
  let hecha = hechas.get(programa);
  if (!hecha) hechas.set(programa, (hecha = juntar(programa)));
  return hecha;
}

async function juntar(programa: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [programa],
    bundle: true,
    write: false,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    plugins: [EN_SU_LUGAR],
  });
  const archivo = join(CARPETA, `${basename(programa, '.ts')}.mjs`);
  const enObra = `${archivo}.${process.pid}`;
  mkdirSync(CARPETA, { recursive: true });
  writeFileSync(enObra, outputFiles[0]?.contents ?? '');
  // Several test processes make the same one at once.
  renameSync(enObra, archivo);
  return archivo;
}

/** Each source goes on finding the files beside it. */
const EN_SU_LUGAR: Plugin = {
  name: 'en su lugar',
  setup({ onLoad }) {
    onLoad({ filter: /\.ts$/ }, ({ path }) => ({
      loader: 'ts',
      contents: readFileSync(path, 'utf8')
        .replaceAll('import.meta.dirname', JSON.stringify(dirname(path)))
        .replaceAll('import.meta.url', JSON.stringify(pathToFileURL(path).href)),
    }));
  },
};
