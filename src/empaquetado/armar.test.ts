import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { copyFileSync, cpSync, mkdirSync, readdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { INSCRIPTO } from '#pruebas/arca/datos.ts';
import { baseMigrada } from '#pruebas/base.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { configurarComercio } from '#pruebas/servidor.ts';
import { CARPETA_PANTALLA, construirPantallas } from '../../frontend/construir.ts';
import { RAIZ } from '../proyecto.ts';
import { armarCodigo, juntar } from './armar.ts';

const SQLITE = join(RAIZ, 'node_modules/better-sqlite3/build/Release/better_sqlite3.node');

test('the program that the installer packs sells, invoices and ends in order, away from its sources', async () => {
  const carpeta = carpetaDePrueba();
  const ruta = (...camino: string[]) => join(carpeta, ...camino);
  await armarCodigo(ruta('dist/programa'));
  copyFileSync(SQLITE, ruta('dist/programa/better_sqlite3.node'));
  await construirPantallas();
  cpSync(CARPETA_PANTALLA, ruta('frontend/dist'), { recursive: true });
  mkdirSync(ruta('node_modules/electron'), { recursive: true });
  copyFileSync(join(RAIZ, 'src/pruebas/electron.cjs'), ruta('node_modules/electron/index.js'));

  const programa = spawn(process.execPath, ['dist/programa/principal.cjs'], {
    cwd: carpeta,
    env: { TVL_DATOS: ruta('datos'), TVL_DOCUMENTOS: ruta('documentos') },
  });
  let salida = '';
  for (const flujo of [programa.stdout, programa.stderr]) flujo.on('data', (texto) => (salida += texto));
  const terminado = once(programa, 'exit');
  onTestFinished(() => {
    programa.kill('SIGKILL');
    console.log(salida);
  });
  const url = await vi.waitUntil(() => /Ventana en (http:.*)/.exec(salida)?.[1], { timeout: 60_000 });

  const [codigo] = /[^"]+\.js/.exec(await (await fetch(url)).text()) ?? [];
  expect((await fetch(new URL(`${codigo}`, url))).headers.get('content-type')).toContain('javascript');
  const { dueno } = await configurarComercio(url, 'kiosco');
  await dueno.patch('/comercio', INSCRIPTO);
  await dueno.put('/arca/datos', { ambiente: 'simulador', puntoVenta: 3 });
  const { cuerpo: alfajor } = await dueno.post('/productos', { nombre: 'Alfajor', precioCentavos: 121_000 });
  await dueno.post('/ventas', {
    items: [{ varianteId: alfajor.variantes[0].id, cantidad: 1 }],
    pagos: [{ medio: 'efectivo', importeCentavos: 121_000 }],
    facturar: true,
  });
  await expect
    .poll(async () => (await dueno.get('/facturas')).cuerpo.comprobantes)
    .toMatchObject([{ estado: 'autorizado', totalCentavos: 121_000 }]);

  programa.kill('SIGTERM');
  expect(await terminado).toEqual([0, null]);
  expect(readdirSync(ruta('datos')).filter((archivo) => archivo.startsWith('tvl.db'))).toEqual(['tvl.db']);
});

test('a database is copied on another thread also from the bundle, laid out as it is installed', async () => {
  const carpeta = carpetaDePrueba();
  const [adentro, afuera] = [join(carpeta, 'app.asar'), join(carpeta, 'app.asar.unpacked')];
  await juntar(adentro, 'backend/src/db/aparte.ts');
  mkdirSync(afuera);
  renameSync(join(adentro, 'hiloAparte.cjs'), join(afuera, 'hiloAparte.cjs'));
  copyFileSync(SQLITE, join(afuera, 'better_sqlite3.node'));
  writeFileSync(join(carpeta, 'tvl.db'), baseMigrada());

  const guion = "require('./app.asar/aparte.cjs').copiarAparte('tvl.db', 'copia.db').then(console.log)";
  const { stdout, stderr } = spawnSync(process.execPath, ['-e', guion], { cwd: carpeta, encoding: 'utf8' });
  expect(stderr + stdout).toBe('true\n');
});
