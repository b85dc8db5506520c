/*
 * Checks the life of a vehicle's QR decal against a test service whose answers can be replaced:
 * making it, uploading its page, dropping it, and what happens when a call fails or another PC
 * interferes. Decals are recorded locally first and sent in passes, so the tests compare the calls
 * of a pass with what was waiting, and then scan the link to see what a phone would get. An answer
 * set in servicio.intervenir stays in force until it is set again.
 */
import { expect, test } from 'vitest';
import { pcDePrueba } from '#en-linea/pruebas/pc.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { compuerta, copiaManual, negativa, sobreEntregado } from '#pruebas/copias.ts';
import { type Contestacion, servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, type ServidorDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { PORTAL } from '#pruebas/suplente.ts';
import { bien, tallerDePrueba } from '#pruebas/talleres.ts';
import { escanearCalco } from '#pruebas/telefono.ts';
import { haceDias } from '#shared/formato.ts';
import { columna, ejecutar, insertar, sql } from '../../../db/sql.ts';
import { guardarComercio } from '../../nucleo/comercio.ts';
import { guardarVehiculo } from '../../oficios/vehiculos.ts';
import { bajaCalco, crearCalco, darCalco, estadoCalco } from './calco.ts';
import { enviarCalcos } from './enviar.ts';
import { leerCalcos } from './estado.ts';
import { datosCalco } from './pagina.ts';

async function lubricentro() {
  const servicio = await servicioEnLineaIntervenido();
  const enLinea = { urlServicio: servicio.url, sinServicioAutomatico: true };
  const taller = await tallerDePrueba('lubricentro', enLinea);
  const { db, dueno, vehiculoId, clienteId } = taller;
  await sobreEntregado(db);
  const camino = `/vehiculos/${vehiculoId}/calco`;
  let numero = 100;
  return {
    ...taller,
    servicio,
    enLinea,
    camino,
    hacer: async (): Promise<string> => (await bien(dueno.post(camino))).link,
    otroVehiculo: () => guardarVehiculo(db, null, { clienteId, marca: 'Ford', modelo: 'Ka' }, dueno.id).id,
    /** An order of the Fiat that was delivered `dias` ago, straight into the tables. */
    visita(dias: number, trabajos: readonly string[]) {
      // Each visit has one km less per day of age, so a test can tell by the km which visits a
      // page kept.
      const [creado, actualizado, entregado] = Array(3).fill(haceDias(dias));
      const orden = {
        numero: ++numero,
        vehiculo_id: vehiculoId,
        cliente_id: clienteId,
        estado: 'entregada',
        km: 50_000 - dias,
      };
      const orden_id = insertar(db, 'ordenes_trabajo', { ...orden, creado, actualizado, entregado });
      for (const descripcion of trabajos)
        insertar(db, 'orden_items', {
          orden_id,
          tipo: 'trabajo',
          descripcion,
          cantidad: 1,
          precio_centavos: 100,
        });
    },
    /** The calls of one pass, each with how many decals it named. */
    async pasada() {
      // Counts only the calls made from this point on. An upload lists its decals under calcos and
      // a deletion under ids, giving 'datos 1' or 'borrar 1'.
      const antes = servicio.llamadas.length;
      await enviarCalcos(db);
      return servicio.llamadas
        .slice(antes)
        .map(({ camino, cuerpo }) => `${camino.split('/').at(-1)} ${(cuerpo.calcos ?? cuerpo.ids).length}`);
    },
    usar: (funcion: string, usar: boolean) => bien(dueno.put('/comercio/funciones', { funcion, usar })),
  };
}

test("a decal's page has the shop, the vehicle and what was done to it, and no price or owner", async () => {
  const {
    db,
    dueno,
    camino,
    vehiculoId,
    abrir,
    pasar,
    cobrar,
    visita,
    usar,
    servicio,
    pasada,
    pasanMinutos,
  } = await lubricentro();
  guardarComercio(db, { domicilio: 'Av. Colón 1200', telefono: '0249 15 455-1234' }, dueno.id);
  const renglon = (descripcion: string) => ({
    tipo: 'trabajo',
    descripcion,
    cantidad: 1,
    precioCentavos: 987_654,
  });
  // The first and last lines come out as one job on the page, because the text in brackets is
  // dropped and the repeat with it.
  const renglones = ['Cambio de aceite (horas)', 'Engrase', 'Cambio de aceite'].map(renglon);
  const orden = await bien(abrir({ km: 51_000, renglones }));
  expect((await dueno.get(camino)).cuerpo).toEqual({
    activo: true,
    link: null,
    creado: null,
    ultimoEnvio: null,
  });
  const { link, subido } = await bien(dueno.post(camino));
  expect([link, subido]).toEqual([expect.stringMatching(/\/vehiculo#c=[0-9a-f]{32}&k=[\w-]{43}$/), true]);
  // The order is still open, so it is no visit yet; it becomes one once it is delivered.
  expect((await escanearCalco(link))?.visitas).toEqual([]);

  // Time alone does not change the page, so the pass sends nothing.
  pasanMinutos(10);
  expect(await pasada()).toEqual([]);
  await bien(pasar(orden.id, 'terminada'));
  await bien(cobrar(orden.id));
  ejecutar(
    db,
    sql`UPDATE vehiculos SET proximo_km = 61000, proxima_fecha = NULL, proximo_detalle = 'Aceite'`,
  );
  expect(await pasada()).toEqual(['datos 1']);
  const ahora = new Date().toISOString();
  // For WhatsApp the phone loses its leading 0 and its 15 and gains 549: 0249 15 455-1234 becomes
  // 5492494551234.
  expect(await escanearCalco(link)).toEqual({
    comercio: {
      nombre: 'Kiosco La Esquina',
      domicilio: 'Av. Colón 1200',
      telefono: '0249 15 455-1234',
      whatsapp: '5492494551234',
    },
    vehiculo: { marca: 'Fiat', modelo: 'Cronos', anio: 2020, patente: 'AB123CD', color: null },
    km: 51_000,
    proximo: { km: 61_000, fecha: null, detalle: 'Aceite' },
    visitas: [{ fecha: ahora, km: 51_000, trabajos: ['Cambio de aceite', 'Engrase'] }],
    proximoNombre: 'service',
    generado: ahora,
  });

  // Asking again gives the same link, costs one upload and adds no second audit entry.
  const llamadas = servicio.llamadas.length;
  expect([await bien(dueno.post(camino)), servicio.llamadas.length]).toEqual([
    { link, subido: true },
    llamadas + 1,
  ]);
  expect(columna(db, sql`SELECT descripcion FROM auditoria WHERE entidad = 'calco'`)).toEqual([
    'Hizo el calco con QR de Fiat Cronos AB123CD',
  ]);
  // The last 43 characters of the link are the key, and no call may have carried it to the service
  // in either notation.
  const clave = Buffer.from(link.slice(-43), 'base64url');
  for (const forma of ['hex', 'base64url'] as const)
    expect(servicio.llamadas.map((l) => l.bytes).join()).not.toContain(clave.toString(forma));

  // Today's order and 40 older visits make 41, of which the page keeps the newest 30: index 0 is
  // today's and index 29 the one of 29 days ago.
  for (let dias = 40; dias > 0; dias--) visita(dias, ['Lavado']);
  guardarComercio(db, { telefono: '15 455-1234' }, dueno.id);
  await usar('aviso_service', false);
  expect(datosCalco(db, vehiculoId)).toMatchObject({
    comercio: { whatsapp: null },
    proximo: null,
    proximoNombre: 'turno',
    visitas: { length: 30, 0: { km: 51_000 }, 29: { km: 50_000 - 29 } },
  });
});

test('making one needs the right, both features, the service and the vehicle; dropping one only the right', async () => {
  const { db, dueno, empleado, camino, hacer, usar, pasada } = await lubricentro();
  const link = await hacer();
  // Seeing customers is enough to read the link, but not to make or drop a decal.
  const beto = await empleado({ clientes: 'ver' });
  expect((await beto.get(camino)).cuerpo.link).toBe(link);
  for (const pedir of [beto.post, beto.delete])
    expect(negativa(await pedir(camino))).toBe('403 No tenés permiso para cambiar los vehículos.');
  for (const pedir of [dueno.get, dueno.post, dueno.delete])
    expect(negativa(await pedir('/vehiculos/x/calco'))).toBe('404 No encontramos ese vehículo.');
  expect(negativa(await dueno.post('/vehiculos/99/calco'))).toBe('404 No encontramos ese vehículo.');
  expect(negativa(await (await comercioDePrueba('taller')).dueno.post(camino))).toBe(
    '400 Esta PC no está conectada al servicio de Torvelo.',
  );

  // With the feature off, dropping still works but its deletion waits: the page stays up until the
  // feature is back and a pass runs.
  await usar('panel_celular', false);
  expect((await dueno.post(camino)).estado).toBe(403);
  const baja = await dueno.delete(camino);
  expect(baja.cuerpo).toEqual({ activo: false, link: null, creado: null, ultimoEnvio: null });
  expect((await dueno.deshacer(baja.cambio)).estado).toBe(400);
  expect([await pasada(), leerCalcos(db).pendientesBorrar.length]).toEqual([[], 1]);
  expect(await escanearCalco(link)).not.toBeNull();
  await usar('panel_celular', true);
  expect([await pasada(), await escanearCalco(link)]).toEqual([['borrar 1'], null]);
});

test.each<[string, Contestacion, string]>([
  ['no answer', 'corte', 'El servicio de Torvelo no respondió'],
  ['a refusal', { estado: 500 }, 'El servicio respondió 500'],
  ["a wifi portal's page", PORTAL, 'El servicio respondió algo que no se entiende'],
])('after %s, the next pass deletes and uploads what waited', async (_, respuesta, error) => {
  const { db, dueno, camino, hacer, servicio, pasada, vehiculoId } = await lubricentro();
  const viejo = await hacer();
  servicio.intervenir = () => respuesta;
  expect((await dueno.delete(camino)).cuerpo.link).toBeNull();
  const { link, subido } = await bien(dueno.post(camino));
  expect([subido, leerCalcos(db).ultimoError]).toEqual([false, error]);

  // An empty body counts as success. The deletion goes before the upload, and the second pass
  // finds nothing waiting.
  servicio.intervenir = () => ({ cuerpo: Buffer.alloc(0) });
  expect([await pasada(), await pasada(), leerCalcos(db).ultimoError]).toEqual([
    ['borrar 1', 'datos 1'],
    [],
    null,
  ]);
  expect(link).not.toBe(viejo);
  // Retiring the vehicle drops its decal too, so the next pass deletes the page.
  await bien(dueno.post(`/vehiculos/${vehiculoId}/baja`));
  expect([await pasada(), leerCalcos(db).porVehiculo]).toEqual([['borrar 1'], {}]);
});

test('pages go 200 at a time, what went stays recorded, and one too large for the service holds none back', async () => {
  const { db, dueno, vehiculoId, otroVehiculo, visita, servicio, pasada } = await lubricentro();
  for (const id of [vehiculoId, ...Array.from({ length: 449 }, otroVehiculo)]) darCalco(db, id, dueno.id);
  const trabajos = Array.from({ length: 100 }, (_, i) => `${i} `.padEnd(120, 'ñ'));
  for (let dias = 1; dias <= 30; dias++) visita(dias, trabajos);
  // The 450 decals go as 200, 200 and 50. The second call fails and ends that pass, so the next
  // one sends the failed 200 and the last 50, and not the first 200 again.
  let tandas = 0;
  servicio.intervenir = () => (++tandas === 2 ? { estado: 503 } : undefined);
  expect([await pasada(), await pasada(), await pasada()]).toEqual([
    ['datos 200', 'datos 200'],
    ['datos 200', 'datos 50'],
    [],
  ]);
  // With 30 visits of 100 long jobs each, the page is cut to its newest three and still goes up.
  const pagina = await escanearCalco(estadoCalco(db, vehiculoId).link ?? '');
  expect(pagina?.visitas.map(({ km }) => km)).toEqual([49_999, 49_998, 49_997]);
});

test('a decal that is dropped and made again during a pass gets a page of its own, and the old one goes', async () => {
  const { db, dueno, vehiculoId, hacer, servicio } = await lubricentro();
  const viejo = await hacer();
  const [llego, paso] = [compuerta(), compuerta()];
  // The first call is held at the gate and later ones are cut, because the handler replaces itself
  // before it waits.
  servicio.intervenir = async (_, pasar) => {
    servicio.intervenir = () => 'corte';
    llego.abrir();
    await paso.abierta;
    return pasar();
  };
  void enviarCalcos(db, true);
  await llego.abierta;
  // Neither call is awaited here, but each does its local part at once, so the old decal is
  // dropped before the new one is made, all while the first pass is still waiting.
  void bajaCalco(db, vehiculoId, dueno.id);
  const nuevo = crearCalco(db, vehiculoId, dueno.id);
  paso.abrir();
  const { link, subido } = await nuevo;
  expect(subido).toBe(false);
  servicio.intervenir = () => undefined;
  await enviarCalcos(db);
  expect([await escanearCalco(viejo), (await escanearCalco(link))?.km]).toEqual([null, 50_000]);
});

test('a stranger who scans a decal before its page went up cannot keep it, nor take one that was dropped before it had any', async () => {
  const { db, dueno, camino, hacer, servicio } = await lubricentro();
  // Talks to the service directly, so the interruptions set for the shop do not touch it.
  const ajena = pcDePrueba(servicio.urlReal);
  // Uploads a page of its own under the id read from the link, with another titulo, and returns
  // the status.
  const ocupar = async (link: string) => {
    const id = new URLSearchParams(new URL(link).hash.slice(1)).get('c');
    const calcos = [{ id, datos: btoa('a'.repeat(40)) }];
    return (await ajena.post('/calcos/datos', { calcos, titulo: 'a'.repeat(64) })).estado;
  };
  servicio.intervenir = () => 'corte';
  const link = await hacer();
  await ocupar(link);
  servicio.intervenir = () => undefined;
  // The shop's pass replaces the stranger's page, and from then on the id is closed to others.
  await enviarCalcos(db);
  expect([leerCalcos(db).ultimoError, (await escanearCalco(link))?.km]).toEqual([null, 50_000]);
  expect(await ocupar(link)).toBe(403);

  await dueno.delete(camino);
  servicio.intervenir = () => 'corte';
  // This decal is dropped before any page of it went up. Its deletion still has to reach the
  // service, so that the id cannot be taken later.
  const sinSubir = await hacer();
  await dueno.delete(camino);
  servicio.intervenir = () => undefined;
  await enviarCalcos(db);
  expect([await ocupar(sinSubir), await escanearCalco(sinSubir)]).toEqual([403, null]);
});

type Lubricentro = Awaited<ReturnType<typeof lubricentro>>;

test.each<[string, (viejo: Lubricentro) => Promise<ServidorDePrueba>]>([
  [
    'the cloud, before its envelope has arrived',
    async ({ dueno, enLinea, servicio, codigoRescate }) => {
      await bien(dueno.post('/nube/copia/ahora'));
      // Cuts only the calls for the envelope, so the new PC has to work from the copy before that
      // has arrived.
      servicio.intervenir = ({ camino }) => (camino.endsWith('/sobre') ? 'corte' : undefined);
      const nueva = await servidorDePrueba(enLinea);
      await bien(nueva.nadie.post('/nube/recuperar', { codigo: codigoRescate }));
      return nueva;
    },
  ],
  [
    'a copy on a pendrive',
    async ({ dueno, enLinea }) => {
      const [nueva, carpeta] = [await comercioDePrueba('lubricentro', enLinea), carpetaDePrueba()];
      // Both PCs look in one folder, so the copy made by the first can be restored on the second.
      for (const quien of [dueno, nueva.dueno]) await bien(quien.put('/copias/carpeta', { carpeta }));
      await bien(nueva.dueno.post('/copias/restaurar', { archivo: (await copiaManual(dueno)).archivo }));
      return nueva;
    },
  ],
])('printed decals go on working on a PC that got the shop from %s', async (_, mudar) => {
  const viejo = await lubricentro();
  const link = await viejo.hacer();
  const { db } = await mudar(viejo);
  // The copy knows nothing of this.
  await viejo.dueno.delete(viejo.camino);
  // The old PC dropped the decal after the copy was made; this pass of the new PC has to leave a
  // page up under the link already printed.
  await enviarCalcos(db);
  expect([leerCalcos(db).ultimoError, (await escanearCalco(link))?.km]).toEqual([null, 50_000]);
});
