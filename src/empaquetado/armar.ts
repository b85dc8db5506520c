/** Puts together what Electron runs: the shell and the service in one file, the bridge, and SQLite built for Electron. */
import { copyFileSync, cpSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { EDITOR } from '#servidor/fabrica.ts';
import { leerPaquete, RAIZ } from '../proyecto.ts';

export const CARPETA_PROGRAMA = join(RAIZ, 'dist', 'programa');
export const VERSION_ELECTRON = leerPaquete('node_modules/electron').version;

const SQLITE = 'better_sqlite3.node';

export async function armarPrograma(platform: NodeJS.Platform, arch: string): Promise<void> {
  await armarCodigo(CARPETA_PROGRAMA);
  copyFileSync(await sqliteParaElectron(platform, arch), join(CARPETA_PROGRAMA, SQLITE));
}

export async function armarCodigo(carpeta: string): Promise<void> {
  await juntar(carpeta, 'src/plataforma/electron/principal.ts', 'src/plataforma/electron/precarga.ts');
  const { name, version, description } = leerPaquete();
  const paquete = { name, version, description, author: EDITOR, main: 'principal.cjs' };
  writeFileSync(join(carpeta, 'package.json'), JSON.stringify(paquete, null, 2));
}

/** Each entry with all that it imports as one file, and beside them what the service runs on another thread. */
export async function juntar(carpeta: string, ...entradas: string[]): Promise<void> {
  await build({
    absWorkingDir: RAIZ,
    entryPoints: [...entradas, 'backend/src/db/hiloAparte.cjs'],
    entryNames: '[name]',
    outdir: carpeta,
    outExtension: { '.js': '.cjs' },
    bundle: true,
    platform: 'node',
    format: 'cjs',
    external: ['electron'],
    alias: { bindings: './src/empaquetado/nativo.cjs' },
    // That is all there is of import.meta in the bundle: whoever starts using more must hear of it now.
    define: { 'import.meta.dirname': '__dirname' },
    logOverride: { 'empty-import-meta': 'error' },
  });
}

/** Downloaded or compiled once, on a copy: the one in node_modules must stay Node's. */
async function sqliteParaElectron(platform: NodeJS.Platform, arch: string): Promise<string> {
  const modulo = join('node_modules', 'better-sqlite3');
  const { version } = leerPaquete(modulo);
  const buildPath = join(
    RAIZ,
    'dist',
    'sqlite',
    `${version}-electron${VERSION_ELECTRON}-${platform}-${arch}`,
  );
  const binario = join(buildPath, modulo, 'build', 'Release', SQLITE);
  if (existsSync(binario)) return binario;

  console.log('Preparando SQLite para Electron...');
  mkdirSync(buildPath, { recursive: true });
  writeFileSync(
    join(buildPath, 'package.json'),
    JSON.stringify({ dependencies: { 'better-sqlite3': version } }),
  );
  const filter = (ruta: string) => ruta !== join(RAIZ, modulo, 'build');
  cpSync(join(RAIZ, modulo), join(buildPath, modulo), { recursive: true, filter });
  const { rebuild } = await import('@electron/rebuild');
  await rebuild({ buildPath, electronVersion: VERSION_ELECTRON, platform, arch });
  return binario;
}
