import { cpSync, readdirSync, statSync, watch } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as esperar } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { archivosEn, copiaManual, engordar, leerDe } from '#pruebas/copias.ts';
import { servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { arrancar, comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { carpetaCopias, hacerCopia, listarCopias } from './enEstaPc.ts';

/** The service is killed as soon as it touches a file whose name ends so, or some milliseconds later. */
type Momento = [archivo: string, ms: number];

/** Runs `trabajo` on a copy of the data folder, kills the service in it, and starts it again. */
async function cortar(
  original: string,
  [archivo, ms]: Momento,
  trabajo: (pedir: Awaited<ReturnType<typeof arrancar>>['pedir']) => Promise<unknown>,
  urlServicio?: string,
) {
  const carpetaDatos = carpetaDePrueba();
  cpSync(original, carpetaDatos, { recursive: true });
  const { pedir, matar } = await arrancar(carpetaDatos, urlServicio);
  const carpetas = ['', ...readdirSync(carpetaDatos, { recursive: true, encoding: 'utf8' })]
    .map((nombre) => join(carpetaDatos, nombre))
    .filter((ruta) => statSync(ruta).isDirectory());
  const fin = new AbortController();
  const tocado = new Promise<void>((listo) => {
    for (const carpeta of carpetas)
      watch(carpeta, { signal: fin.signal }, (_, nombre) => nombre?.endsWith(archivo) && listo());
  });
  await Promise.race([tocado.then(() => (ms > 0 ? esperar(ms) : undefined)), trabajo(pedir)]);
  await matar();
  fin.abort();

  process.env.TVL_DOCUMENTOS = join(carpetaDatos, 'documentos');
  const servidor = await servidorDePrueba({ carpetaDatos });
  const { db, config } = servidor;
  expect(db.pragma('integrity_check', { simple: true })).toBe('ok');
  expect(archivosEn(config.carpetaCopias)).toEqual([]);
  // The next copy sweeps what this one left.
  await hacerCopia(db, 'diaria');
  const copias = (await listarCopias(db, config)).map(({ archivo }) => join(carpetaCopias(db), archivo));
  expect(archivosEn(carpetaCopias(db))).toHaveLength(copias.length);
  for (const copia of copias) expect(leerDe(copia, 'PRAGMA integrity_check')).toEqual(['ok']);
  await servidor.cerrar();
  const productos = (base: string) => leerDe(base, 'SELECT nombre FROM productos ORDER BY id').join();
  return { quedo: productos(db.name), enCopias: copias.map(productos) };
}

/** A copy that has the bread, in a shop that has the milk too. */
async function conCopia(urlServicio: string | null = null) {
  const comercio = await comercioDePrueba('kiosco', { urlServicio });
  const { db, dueno } = comercio;
  engordar(db, 12);
  await dueno.post('/productos', { nombre: 'Pan' });
  const copia = await copiaManual(dueno);
  await dueno.post('/productos', { nombre: 'Leche' });
  await dueno.post('/nube/copia/ahora');
  await comercio.cerrar();
  return { ...comercio, copia };
}

test('killed during a copy, the service lists no half one', async () => {
  const { carpeta, dueno } = await conCopia();
  const momentos: Momento[] = [
    ['.parcial', 0],
    ['.parcial', 15],
    ['.parcial-wal', 0],
    ['.db', 0],
  ];
  for (const momento of momentos) {
    const { quedo } = await cortar(carpeta, momento, (pedir) => pedir('/copias/ahora', {}, dueno.token));
    expect(quedo).toBe('Pan,Leche');
  }
});

test('killed during a restore, it has the old data, or the new and a guard copy of the old', async () => {
  const { carpeta, dueno, copia } = await conCopia();
  const momentos: Momento[] = [
    ['restauracion.parcial', 0],
    ['restaurar.parcial', 5],
    ['restauracion.parcial-wal', 0],
    ...[50, 80, 120].map((ms): Momento => ['restauracion.parcial-wal', ms]),
    ['tvl.db', 0],
    ['nunca', 0],
  ];
  const vistos = new Set<string>();
  for (const momento of momentos) {
    const { quedo, enCopias } = await cortar(carpeta, momento, (pedir) =>
      pedir('/copias/restaurar', copia, dueno.token),
    );
    expect([quedo, ...enCopias]).toEqual(expect.arrayContaining(['Pan', 'Pan,Leche']));
    vistos.add(quedo);
  }
  expect([...vistos].sort()).toEqual(['Pan', 'Pan,Leche']);
});

test('killed during a recovery, it is empty or has the whole shop', async () => {
  const { url } = await servicioEnLineaReal();
  const { codigoRescate: codigo } = await conCopia(url);
  const vacia = await servidorDePrueba();
  await vacia.cerrar();
  const momentos: Momento[] = [
    ['nube', 20],
    ['nube', 150],
    ['tvl.db-wal', 0],
    ['tvl.db-wal', 10],
    ['tvl.db', 0],
    ['nunca', 0],
  ];
  const vistos = new Set<string>();
  for (const momento of momentos)
    vistos.add(
      (await cortar(vacia.carpeta, momento, (pedir) => pedir('/nube/recuperar', { codigo }), url)).quedo,
    );
  expect([...vistos].sort()).toEqual(['', 'Pan,Leche']);
});
