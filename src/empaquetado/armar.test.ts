import { spawnSync } from 'node:child_process';
import { copyFileSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { baseMigrada } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { RAIZ } from '../proyecto.ts';
import { juntar } from './armar.ts';

test('a database is copied on another thread also from the bundle, laid out as it is installed', async () => {
  const carpeta = carpetaDePrueba();
  const [adentro, afuera] = [join(carpeta, 'app.asar'), join(carpeta, 'app.asar.unpacked')];
  await juntar(adentro, 'backend/src/db/aparte.ts');
  mkdirSync(afuera);
  renameSync(join(adentro, 'hiloAparte.cjs'), join(afuera, 'hiloAparte.cjs'));
  const sqlite = 'better_sqlite3.node';
  copyFileSync(join(RAIZ, 'node_modules/better-sqlite3/build/Release', sqlite), join(afuera, sqlite));
  writeFileSync(join(carpeta, 'tvl.db'), baseMigrada());

  const guion = "require('./app.asar/aparte.cjs').copiarAparte('tvl.db', 'copia.db').then(console.log)";
  const { stdout, stderr } = spawnSync(process.execPath, ['-e', guion], { cwd: carpeta, encoding: 'utf8' });
  expect(stderr + stdout).toBe('true\n');
});
