/*
 * Tests the life of the local service from outside: restarting on the same data, copying before an
 * update, failing to start, and stopping on a signal. The first three run servers inside the test
 * process, while the last starts a real child process, because signals and what remains on disk
 * can't be seen otherwise. Each test has its own data folder, so they share no state.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { leerAjuste } from './lib/nucleo/ajustes.ts';
import { crearServidor } from './servidor.ts';

test('sign-ins and undos outlive a restart', async () => {
  const antes = await comercioDePrueba();
  const { cambio } = await antes.dueno.patch('/comercio', { telefono: '341 555' });
  await antes.cerrar();

  // The second server opens the folder the first one left. The old token and the id of the change
  // must therefore still work from what was kept there, not from memory.
  const { url } = await servidorDePrueba({ carpetaDatos: antes.carpeta });
  const headers = { authorization: `Bearer ${antes.dueno.token}` };
  const deshecho = await fetch(`${url}/api/actividad/${cambio}/deshacer`, { method: 'POST', headers });
  expect(deshecho.status).toBe(200);
  const comercio = await (await fetch(`${url}/api/comercio`, { headers })).json();
  expect(comercio).toMatchObject({ comercio: { telefono: null } });
});

test('an update may only be installed after a copy', async () => {
  const { db, config, copiaAntesDeActualizar } = await servidorDePrueba();
  // A plain file standing where the folder should be makes the copy fail, whatever rights the
  // tests run with.
  rmSync(config.carpetaCopias, { recursive: true });
  writeFileSync(config.carpetaCopias, 'no es una carpeta');
  expect(copiaAntesDeActualizar()).toBe(false);
  expect(leerAjuste(db, 'actualizacion_sin_copia')).toMatch(/^\d{4}-.*Z$/);

  rmSync(config.carpetaCopias);
  mkdirSync(config.carpetaCopias);
  expect(copiaAntesDeActualizar()).toBe(true);
  // A copy that succeeds also clears the note left by the failed one.
  expect(leerAjuste(db, 'actualizacion_sin_copia')).toBeUndefined();
  expect(readdirSync(config.carpetaCopias)).toEqual([
    expect.stringMatching(/^antes-de-actualizar-\d{8}-\d{6}\.db$/),
  ]);
});

test('a port in use is an error of the start, and closing still works', async () => {
  const { url } = await servidorDePrueba();
  // Takes the port the first server is listening on. The start fails before there is an HTTP
  // server to keep, so closing has to skip that step and still close the database.
  const otro = crearServidor({
    carpetaDatos: carpetaDePrueba(),
    puerto: Number(new URL(url).port),
    urlServicio: null,
  });
  await expect(otro.iniciar()).rejects.toThrow('EADDRINUSE');
  await otro.cerrar();
  expect(otro.db.open).toBe(false);
});

test.each([
  ['SIGTERM', 'npm', ['run', 'servicio']],
  ['SIGINT', process.execPath, ['scripts/correr.mjs', 'backend/src/sinVentana.ts']],
] as const)(
  'the service tells its address, and stops in order on %s to %s',
  async (aviso, comando, argumentos) => {
    const TVL_DATOS = carpetaDePrueba();
    const proceso = spawn(comando, argumentos, { env: { ...process.env, TVL_DATOS, TVL_PUERTO: '' } });
    // Output may arrive in pieces, so it is gathered before looking for the address. An exit
    // before that fails the test with all that was printed; the exit after the signal finds the
    // promise already settled and changes nothing.
    const url = await new Promise<string>((listo, fallo) => {
      let salida = '';
      proceso.stdout.on('data', (texto) => {
        salida += texto;
        const [, direccion] = /Servidor local listo en (\S+)/.exec(salida) ?? [];
        if (direccion) listo(direccion);
      });
      proceso.once('exit', () => fallo(new Error(`Terminó antes de escuchar: ${salida}`)));
    });
    expect((await fetch(`${url}/api/estado`)).status).toBe(200);

    proceso.kill(aviso);
    // A database that was closed in order leaves no write-ahead log behind.
    const archivos = () => readdirSync(TVL_DATOS).filter((a) => a.startsWith('tvl.db'));
    // Sending the signal does not wait for the process to end, hence the polling. The filter also
    // lets tvl.db-wal and tvl.db-shm through, so either one left behind would show.
    await expect.poll(archivos).toEqual(['tvl.db']);
    const db = new Database(join(TVL_DATOS, 'tvl.db'), { readonly: true });
    expect(db.pragma('quick_check', { simple: true })).toBe('ok');
    db.close();
  },
);
