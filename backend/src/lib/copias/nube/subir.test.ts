/*
 * Tests the cloud upload, the envelope that has to be accepted before it, and the timers that
 * start it, against a test service that logs its calls. The tests begin from a shop with an
 * accepted envelope and an empty log, then make the service or the disk fail at a chosen point.
 * They trigger uploads directly or through the owner's routes, and check the stored state, the
 * order of the calls and that no working files stay behind. Reading the paths empties the log, so
 * a later check sees only newer calls.
 */
import { type StatsFs, statSync } from 'node:fs';
import { afterEach, expect, test, vi } from 'vitest';
import { adjuntarFoto, archivosEn, compuerta, negativa } from '#pruebas/copias.ts';
import { romperTabla } from '#pruebas/danos.ts';
import { espiarDisco } from '#pruebas/disco.ts';
import { type Contestacion, servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { transaccion } from '../../../db/sql.ts';
import { programarReportes } from '../../enLinea/programar.ts';
import { crearReporte } from '../../enLinea/reportesDeError.ts';
import { crearSugerencia } from '../../enLinea/sugerencias.ts';
import { borrarAjuste } from '../../nucleo/ajustes.ts';
import { generarCodigoRescate } from '../../nucleo/rescate.ts';
import { registrarServicio } from '../../nucleo/servicioEnLinea.ts';
import { buscadorDe } from './cifrado.ts';
import { estadoCopiaNube, guardarNube, leerNube } from './estado.ts';
import { programarCopiaNube } from './programar.ts';
import { buscarCopiasNube } from './recuperar.ts';
import { enviarSobre, sobreSellado } from './sobre.ts';
import { subirCopiaNube } from './subir.ts';

// Runs after a failed test too, so a fake clock or a disk mock can't leak into the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const SOBRE = '/api/v1/copias/sobre';
const COPIAS = '/api/v1/copias';
const LISTA = '/api/v1/adjuntos/lista';

/** A shop whose first envelope was accepted. */
async function conNube() {
  const servicio = await servicioEnLineaIntervenido();
  const comercio = await comercioDePrueba('kiosco', { urlServicio: servicio.url });
  // Sealing runs in the background. Sending before it ends could find no envelope and return
  // without a call.
  await sobreSellado(comercio.db);
  await enviarSobre(comercio.db);
  servicio.llamadas.length = 0;
  return {
    ...comercio,
    servicio,
    // The 64-character ids become ':id' so that paths can be compared; 'a-cargo' and 'faltan' stay
    // as they are.
    caminos: () => servicio.llamadas.splice(0).map(({ camino }) => camino.replace(/\/\w{64}$/, '/:id')),
    // Each call replaces the previous intervention, so one path fails at a time. Without an
    // answer, the service responds normally again.
    fallar(camino: string, contestacion?: Contestacion) {
      servicio.intervenir = (llamada) => (llamada.camino === camino ? contestacion : undefined);
    },
  };
}

test('one upload a day unless the owner asks, and each file once', async () => {
  const { db, dueno, config, servicio, caminos } = await conNube();
  // Photo 'a' is attached twice and 'b' once, yet the calls expected below hold two file uploads,
  // not three.
  for (const foto of ['a', 'a', 'b']) await adjuntarFoto(dueno, foto);
  await dueno.post('/adjuntos/3/quitar');

  // Two simultaneous calls, one of them forced, must add up to a single upload.
  await Promise.all([subirCopiaNube(db), subirCopiaNube(db, true)]);
  // Goes before caminos(), which empties the log.
  for (const { encabezados, bytes } of servicio.llamadas)
    expect(encabezados['content-length']).toBe(`${bytes.length}`);
  expect(caminos()).toEqual([
    LISTA,
    COPIAS,
    '/api/v1/adjuntos/faltan',
    '/api/v1/adjuntos/:id',
    '/api/v1/adjuntos/:id',
  ]);
  // Today's copy is already up, so the only call asks whether this PC is still in charge.
  await subirCopiaNube(db);
  expect(caminos()).toEqual(['/api/v1/copias/a-cargo']);

  // The owner's request forces a new copy, but no photo travels again.
  const { cuerpo } = await dueno.post('/nube/copia/ahora');
  expect(cuerpo).toMatchObject({
    ultima: expect.any(String),
    adjuntos: { ultima: expect.any(String), error: null },
  });
  expect(caminos()).toEqual([LISTA, COPIAS, '/api/v1/adjuntos/faltan']);
  // Only Date is faked, one day ahead (86,400,000 ms), so the timers that requests rely on keep
  // running.
  vi.useFakeTimers({ now: Date.now() + 86_400_000, toFake: ['Date'] });
  await subirCopiaNube(db);
  expect(caminos()).toContain(COPIAS);
  expect(archivosEn(config.carpetaCopias)).toEqual([]);
});

test('a failed upload is told, leaves nothing behind, and is mended by the next', async () => {
  const { db, dueno, config, fallar } = await conNube();
  // Keeps the real function; once the spy is in place, calling AbortSignal.timeout from the mock
  // would reach the mock again.
  const plazo = AbortSignal.timeout.bind(AbortSignal);
  const casos: [Contestacion, string][] = [
    [{ estado: 500 }, 'El servicio respondió 500'],
    ['corte', 'El servicio de Torvelo no respondió'],
    ['silencio', 'El servicio de Torvelo no respondió'],
  ];
  for (const [contestacion, ultimoError] of casos) {
    fallar(COPIAS, contestacion);
    if (contestacion === 'silencio') {
      // The first timeout, for the attachment list, stays real. The second, for the copy, becomes
      // 50 ms, so the silent service is given up on at once instead of after half an hour.
      const espera = vi.spyOn(AbortSignal, 'timeout').mockImplementationOnce(plazo);
      espera.mockImplementationOnce(() => plazo(50));
    }
    expect(negativa(await dueno.post('/nube/copia/ahora'))).toBe('400 No se pudo subir la copia a internet.');
    expect(estadoCopiaNube(db)).toMatchObject({ ultima: null, ultimoError, atrasada: true });
    expect(archivosEn(config.carpetaCopias)).toEqual([]);
  }
  fallar(COPIAS);
  // Fails only the next mkdir, before anything is sent.
  espiarDisco('mkdir').mockRejectedValueOnce({ code: 'ENOSPC' });
  await subirCopiaNube(db);
  expect(estadoCopiaNube(db).ultimoError).toContain('El disco de esta PC está lleno');
  // The working files fit, and would leave the shop's own no room to grow.
  const bavail = 2 * statSync(db.name).size;
  // With bsize 1, bavail counts bytes. A 4 MB database would see 8 MB free: enough for the 6 MB of
  // working files (1.5 times), but short of the reserve that must remain.
  espiarDisco('statfs').mockResolvedValueOnce({ blocks: 1e9, bavail, bsize: 1 } as StatsFs);
  await subirCopiaNube(db);
  expect(estadoCopiaNube(db).ultimoError).toContain('Tienen que quedar libres 0,1 GB');
  expect(archivosEn(config.carpetaCopias)).toEqual([]);
  await subirCopiaNube(db);
  // Reads the state as it will look some days from now: at 2.9 days the copy isn't late, at 3 it
  // is.
  const en = (dias: number) => estadoCopiaNube(db, new Date(Date.now() + dias * 86_400_000));
  expect([en(2.9), en(3)]).toMatchObject([{ ultimoError: null, atrasada: false }, { atrasada: true }]);
});

test("a damaged database doesn't go up", async () => {
  const { db, config, caminos } = await conNube();
  // The check of the image fails before the attachment list is announced, hence no calls at all.
  romperTabla(db, 'ventas');
  await subirCopiaNube(db);
  expect([estadoCopiaNube(db).ultimoError, caminos()]).toEqual(['La copia quedó dañada', []]);
  expect(archivosEn(config.carpetaCopias)).toEqual([]);
});

test("without room for the photos, the day's copy is still good", async () => {
  const { dueno, servicio } = await conNube();
  await adjuntarFoto(dueno, 'a');
  // Only the file uploads use PUT, so the copy itself is accepted. Its success is stored before
  // the photos start, and their error appears only under adjuntos.
  servicio.intervenir = ({ metodo }) => (metodo === 'PUT' ? { estado: 507 } : undefined);
  expect((await dueno.post('/nube/copia/ahora')).cuerpo).toMatchObject({
    ultima: expect.any(String),
    ultimoError: null,
    adjuntos: { ultima: null, error: 'No queda espacio en internet para más fotos y documentos' },
  });
});

test('nothing goes up without a code, nor before its envelope is accepted', async () => {
  const { db, dueno, caminos, fallar } = await conNube();
  // Removes the stored cloud state, key included, as in a shop that has never had a code.
  borrarAjuste(db, 'copias_nube');
  const sinCodigo = { faltaCodigo: true, ultima: null, ultimoError: null, atrasada: false };
  expect([(await dueno.post('/nube/copia/ahora')).cuerpo, caminos()]).toMatchObject([sinCodigo, []]);

  fallar(SOBRE, { estado: 503 });
  await dueno.post('/rescate/generar');
  expect((await dueno.get('/nube/copia')).cuerpo).toMatchObject({ faltaCodigo: false, atrasada: false });
  await subirCopiaNube(db);
  expect(estadoCopiaNube(db).ultimoError).toBe('El servicio respondió 503 al guardar el sobre');
  // One attempt follows the sealing and the other comes from the upload, which stops there:
  // neither the list nor the copy is sent.
  expect(caminos()).toEqual([SOBRE, SOBRE]);
  fallar(SOBRE);
  await subirCopiaNube(db);
  expect(caminos()).toEqual([SOBRE, LISTA, COPIAS]);
});

test('with uploads off the envelope still goes, but only that of a code that was stored', async () => {
  const { db, dueno, config, servicio, fallar } = await conNube();
  await dueno.put('/nube/copia', { activa: false });
  // The rollback undoes the code after its sealing has begun. When sealing ends, the code's
  // fingerprint no longer matches and the envelope is dropped.
  expect(() =>
    transaccion(db, () => {
      generarCodigoRescate(db);
      throw new Error('a medias');
    }),
  ).toThrow('a medias');
  await subirCopiaNube(db, true);
  expect([servicio.llamadas, estadoCopiaNube(db).faltaCodigo]).toEqual([[], false]);

  // This envelope's code is stored, so it stays pending through the cut and goes with the owner's
  // next request, though uploads are off.
  fallar(SOBRE, 'corte');
  const codigo = generarCodigoRescate(db);
  await subirCopiaNube(db);
  fallar(SOBRE);
  expect((await dueno.post('/nube/copia/ahora')).cuerpo).toMatchObject({ activa: false, ultimoError: null });
  // The new code finds the shop, which proves the envelope arrived, and the empty list proves no
  // copy did.
  expect(await buscarCopiasNube(config, codigo)).toEqual({ comercio: 'Kiosco La Esquina', copias: [] });
});

test("an old envelope that is accepted late doesn't take the place of a newer one", async () => {
  const { db, config, servicio } = await conNube();
  const lento = compuerta();
  // The first call waits at the gate and is then accepted; later ones get a 503.
  servicio.intervenir = async () =>
    servicio.llamadas.length === 1 ? void (await lento.abierta) : { estado: 503 };
  const viejo = generarCodigoRescate(db);
  // The old envelope must be on its way before the new code exists, or its sealing would be
  // discarded and nothing would arrive late.
  await expect.poll(() => servicio.llamadas).toHaveLength(1);
  const nuevo = generarCodigoRescate(db);
  // The new envelope has to be pending before the gate opens, so that the late acceptance finds a
  // different one in its place.
  await sobreSellado(db);
  lento.abrir();
  await expect(enviarSobre(db)).rejects.toThrow('503');
  // Three calls: the old envelope, the new one's own attempt after sealing, and the explicit one
  // above.
  expect(servicio.llamadas.map((l) => l.cuerpo.buscador)).toEqual([viejo, nuevo, nuevo].map(buscadorDe));
  // Accepting the old envelope must neither clear the new one nor date sobreEnviado, which would
  // let copies go up under a code the owner no longer holds.
  expect(leerNube(db)).toMatchObject({ sobrePendiente: { buscador: buscadorDe(nuevo) }, sobreEnviado: null });

  servicio.intervenir = () => undefined;
  await subirCopiaNube(db);
  expect((await buscarCopiasNube(config, nuevo)).copias).toHaveLength(1);
});

test('every hour the copy, the reports and the suggestions go up, and a stop waits for none', async () => {
  const { db, config, servicio, caminos, cerrar, carpeta } = await conNube();
  // Refuses the first sendings, so the report and the suggestion are still waiting when the timers
  // fire.
  servicio.intervenir = () => ({ estado: 503 });
  await crearReporte(db, '1', {});
  crearSugerencia(db, { id: 1, nombre: 'Ana' }, { texto: 'Una buena idea' });
  // An old date makes a copy due.
  guardarNube(db, { ultima: '2020-01-01T00:00:00.000Z' });
  servicio.intervenir = () => 'silencio';
  caminos();

  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] });
  const programar = () => {
    programarCopiaNube(db, config);
    programarReportes(db);
  };
  // With sinServicioAutomatico set, scheduling must create no timers.
  registrarServicio(db, { ...config, sinServicioAutomatico: true });
  programar();
  expect(vi.getTimerCount()).toBe(0);
  registrarServicio(db, config);
  programar();
  vi.advanceTimersByTime(3 * 60_000);
  // Polling needs real timers again.
  vi.useRealTimers();
  await expect.poll(() => servicio.llamadas).toHaveLength(3);
  // The copy isn't among the calls because the list goes first and is never answered.
  expect(caminos().sort()).toEqual([LISTA, '/api/v1/reportes', '/api/v1/sugerencias']);

  // Closing has to finish with three requests still unanswered. The server then starts on the same
  // folder, and no working files of the broken upload may remain.
  await cerrar();
  await servidorDePrueba({ carpetaDatos: carpeta });
  expect(archivosEn(config.carpetaCopias)).toEqual([]);
});
