import { expect, onTestFinished, test, vi } from 'vitest';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { PORTAL } from '#pruebas/suplente.ts';
import { CONECTADA, comercioConTiendas, pagada, publicada } from '#pruebas/tiendas.ts';
import { columna, ejecutar, sql } from '../../../db/sql.ts';
import { configServicio } from '../../nucleo/servicioEnLinea.ts';
import { guardarAjustes, leerAjustes } from './ajustes.ts';
import { ponerAlDia, programarTiendas } from './programar.ts';
import { leerPublicaciones } from './publicaciones.ts';
import { sincronizarTiendas } from './sincronizar.ts';

/**
 * Ordered by id, so the rows come in the order in which the listings were first stored.
 */
const ENLACES = sql`SELECT ext_producto, variante_id, vinculo, activo FROM tienda_publicaciones ORDER BY id`;
/**
 * The sentence and the advice for a failure that has none of its own, spread into the rows that
 * expect them.
 */
const OTRO = ['No se pudo hacer con la tienda.', 'Probá de nuevo en un rato. Si sigue igual, pedí ayuda.'];

test('every failure of the service has its sentence, and disconnects nothing', async () => {
  const { dueno, respuestas, db } = await comercioConTiendas();
  const con = (estado: number, error?: string) => ({ estado, cuerpo: { error } });
  // Each row is the service's answer, then the status, the sentence and the advice that the shop
  // gives. The service's own words get through only with a 422, which becomes a 400 and has no
  // advice; the text sent with the 500 must not show.
  for (const [contestacion, estado, error, comoSeguir] of [
    [con(503), 503, 'La conexión con la tienda todavía no está habilitada.', 'Escribinos y la activamos.'],
    [con(409), 409, 'Falta conectar la tienda.', 'Se conecta en Configuración → Tiendas online.'],
    [con(422, 'No va.'), 400, 'No va.'],
    [con(502), 502, 'La tienda no respondió bien.', 'Probá de nuevo en un rato.'],
    [con(400), 502, ...OTRO],
    [con(500, 'Secreto'), 502, ...OTRO],
    [PORTAL, 502, ...OTRO],
    ['corte', 503, 'No hay conexión con el servicio de Torvelo.', expect.stringContaining('Revisá internet')],
  ] as const) {
    respuestas.desconectar = () => contestacion;
    const respuesta = await dueno.post('/tiendas/tiendanube/desconectar');
    expect([respuesta.estado, respuesta.cuerpo.error.mensaje, respuesta.cuerpo.error.comoSeguir]).toEqual([
      estado,
      error,
      comoSeguir,
    ]);
  }
  // The shop notes a disconnection only after the service has accepted it, so none of these
  // answers may change what was stored.
  expect(leerAjustes(db).ultimo?.tiendanube.conectada).toBe(true);
  expect((await dueno.post('/tiendas/otra/conectar')).cuerpo.error.mensaje).toBe('Esa tienda no existe.');
  expect((await dueno.post('/tiendas/tiendanube/conectar')).estado).toBe(502);
});

test('the status stands on what the service said last when it can’t be read', async () => {
  const { dueno, respuestas, leer, articulo } = await comercioConTiendas();
  articulo('A');
  await leer([publicada('A'), publicada('B')]);
  // This one succeeds, so the last known status is no longer the one the test began with.
  await dueno.post('/tiendas/tiendanube/desconectar');
  // The third answer is well formed but lacks a store. It is refused whole, and so its connected
  // `tiendanube` doesn't replace the disconnected one that is stored.
  for (const contestacion of [PORTAL, {}, { cuerpo: { tiendanube: CONECTADA } }, 'corte'] as const) {
    respuestas.estado = () => contestacion;
    // A keeps its link although its store is disconnected, and B, which has no article, is the one
    // to link.
    expect((await dueno.get('/tiendas')).cuerpo).toMatchObject({
      sinConexion: true,
      servidor: { tiendanube: { conectada: false, cuenta: null }, mercadolibre: CONECTADA },
      vinculados: { tiendanube: 1, mercadolibre: 0 },
      paraVincular: 1,
    });
  }

  const sinServicio = (await comercioDePrueba('ropa')).dueno;
  expect((await sinServicio.get('/tiendas')).cuerpo).toMatchObject({ sinConexion: true, servidor: null });
  expect((await sinServicio.post('/tiendas/tiendanube/leer')).cuerpo.error).toEqual({
    mensaje: 'Esta PC no está conectada al servicio de Torvelo.',
    comoSeguir: 'Las tiendas online se manejan desde la PC principal del comercio.',
  });
});

test('the screen gets what is known of the stores while the service keeps silent, and hears how that ends', async () => {
  const { dueno, respuestas, llamadas } = await comercioConTiendas();
  let cortar = () => {};
  // The service neither answers nor fails until `cortar` is called.
  const silencio = new Promise<'corte'>((listo) => {
    cortar = () => listo('corte');
  });
  respuestas.estado = () => silencio;
  llamadas('estado');
  const estado = async () => (await dueno.get('/tiendas?sinEsperar=1')).cuerpo;
  const sabido = { sinConexion: false, servidor: { tiendanube: CONECTADA } };
  // Both screens give up waiting and get the stored status. `sinConexion` is still false, because
  // the question is open and the one before it was answered.
  expect(await Promise.all([estado(), estado()])).toMatchObject([sabido, sabido]);
  // The two screens share one question to the service.
  await expect.poll(() => llamadas('estado')).toHaveLength(1);
  cortar();
  // The cut marks the shop as unanswered in the background, and a later request tells it.
  await expect.poll(estado).toMatchObject({ ...sabido, sinConexion: true });
});

test('the settings change field by field, or not at all', async () => {
  const { dueno } = await comercioDePrueba('ropa');
  // In the second case the reserve of 7 is valid but comes with a bad rounding; the reserve of 1
  // at the end shows that it wasn't kept.
  for (const [cambio, error] of [
    [{ reserva: 2.5 }, 'La reserva tiene que ser un número entero de unidades.'],
    [{ reserva: 7, tiendanube: { redondeo: 50 } }, 'Elegí cómo redondear el precio.'],
    [{ mercadolibre: { recargo: 300.5 } }, 'El recargo tiene que ser entre 0 % y 300 %.'],
    [{ mercadolibre: { recargo: [] } }, 'El recargo tiene que ser entre 0 % y 300 %.'],
  ] as const) {
    expect((await dueno.put('/tiendas/config', cambio)).cuerpo.error.mensaje).toBe(error);
  }
  await dueno.put('/tiendas/config', { soloMarcados: 1 });
  // 12.346 is kept as 12.35, the 1 sent before has become true, and the fields that nobody sent
  // stay as they were.
  expect((await dueno.put('/tiendas/config', { tiendanube: { recargo: 12.346 } })).cuerpo).toEqual({
    tiendanube: { recargo: 12.35, redondeo: 10 },
    mercadolibre: { recargo: 25, redondeo: 100 },
    reserva: 1,
    soloMarcados: true,
  });
});

test('a link by code follows the SKU; hand links and ignored listings survive a reading, and a listing’s absence', async () => {
  const { dueno, leer, articulo, publicacion, tabla } = await comercioConTiendas();
  const [a, b] = [articulo('Rem-a'), articulo('B')];
  // Listing 1 matches despite spaces and capitals, and 4 matches as it is. Listing 2 has no SKU
  // and the code of 3 is unknown, so two are linked and two are not.
  expect(
    await leer([publicada('1', ' rEM-A '), publicada('2', null), publicada('3', 'X'), publicada('4', 'B')]),
  ).toEqual({
    tienda: 'tiendanube',
    publicaciones: 4,
    vinculadas: 2,
    nuevasVinculadas: 2,
    sinVincular: 2,
  });
  await dueno.put(`/tiendas/publicaciones/${publicacion('2')}`, { varianteId: a });
  // With no article in the request, the listing is marked as not the shop's.
  await dueno.put(`/tiendas/publicaciones/${publicacion('3')}`, {});

  // Listing 1 loses its link with its SKU. Listings 2 and 3 now carry the code of B, but a choice
  // made by hand wins over it. Listing 4 is missing, so it is switched off with its link kept.
  await leer([publicada('1', 'NADA'), publicada('2', 'B'), publicada('3', 'B')]);
  expect(tabla(ENLACES)).toEqual([
    ['1', null, null, 1],
    ['2', a, 'mano', 1],
    ['3', null, 'ignorada', 1],
    ['4', b, 'codigo', 0],
  ]);
  expect((await dueno.get('/tiendas/para-vincular')).cuerpo).toMatchObject([{ extProducto: '1' }]);
  expect((await dueno.get('/tiendas/para-vincular?todas=1')).cuerpo).toHaveLength(2);
  // A listing that is switched off can't be linked, and something that is no id finds no article.
  expect((await dueno.put(`/tiendas/publicaciones/${publicacion('4')}`, { varianteId: a })).estado).toBe(404);
  expect((await dueno.put(`/tiendas/publicaciones/${publicacion('1')}`, { varianteId: {} })).estado).toBe(
    404,
  );
  // The id comes as a number and must still find the stored '4'. That row is switched on again,
  // and its link isn't counted as new.
  expect(await leer([{ ...publicada('4', 'B'), extProducto: 4 }])).toMatchObject({
    vinculadas: 1,
    nuevasVinculadas: 0,
  });
  expect(tabla(ENLACES).at(-1)).toEqual(['4', b, 'codigo', 1]);
});

test('only a reading that reached the end switches listings off', async () => {
  const { db, dueno, leer, respuestas, llamadas, tabla } = await comercioConTiendas();
  await leer([publicada('vieja')]);
  const { ultimaLectura } = leerAjustes(db);
  // The cursor has characters that mean something in an address, so the second page is only found
  // if it was encoded.
  const primera = { cuerpo: { items: [publicada('nueva')], cursor: 'a&b c' } };
  // Each of these spoils the second page, the third by a single listing without an id. The date of
  // the last reading is written after the last page, so it must not move.
  for (const segunda of [PORTAL, {}, { cuerpo: { items: [{ nombre: 'Sin id' }] } }, { estado: 502 }]) {
    respuestas.publicaciones = ({ camino }) => (camino.endsWith('?cursor=a%26b%20c') ? segunda : primera);
    expect((await dueno.post('/tiendas/tiendanube/leer')).estado).toBe(502);
    expect(leerAjustes(db).ultimaLectura).toEqual(ultimaLectura);
  }

  // Each page gives the same cursor, so the reading would never end by itself.
  respuestas.publicaciones = () => primera;
  llamadas('publicaciones');
  await Promise.all([leerPublicaciones(db, 'tiendanube'), leerPublicaciones(db, 'tiendanube')]);
  // The reading stops at 200 pages, and the two simultaneous calls share it, or there would be
  // 400.
  expect(llamadas('publicaciones')).toHaveLength(200);
  expect(leerAjustes(db).ultimaLectura).not.toEqual(ultimaLectura);
  // The date moved, but with a cursor left the reading didn't reach the end, so 'vieja', which it
  // never saw, stays on.
  expect(tabla(sql`SELECT activo FROM tienda_publicaciones`)).toEqual([[1], [1]]);
});

test('a store gets the free stock and its own price of each kind of article, and only what changed', async () => {
  const { db, dueno, leer, articulo, mandado } = await comercioConTiendas();
  const suelto = articulo('SUELTO', { stockInicial: 40 });
  articulo('IGUAL', { precioCentavos: 80_000 });
  articulo('PACK', { packVarianteId: suelto, packCantidad: 6, stockInicial: 0 });
  articulo('KIT', { kit: [{ varianteId: suelto, cantidad: 2 }], stockInicial: 0 });
  articulo('LIBRE', { controlaStock: false, stockInicial: 0 });
  articulo('GRATIS', { precioCentavos: 0, stockInicial: 3 });
  const baja = articulo('BAJA');
  const skus = ['SUELTO', 'IGUAL', 'PACK', 'KIT', 'LIBRE', 'GRATIS', 'BAJA'];
  await leer(
    skus.map((sku) => publicada(sku)),
    'mercadolibre',
  );
  const cambios = async () => (await mandado()).map((c) => [c.extProducto, c.stock, c.precioCentavos]);
  // One unit is held in reserve: 40 loose ones give 39, 40 in packs of 6 give 6 whole packs and so
  // 5, and 3 give 2. An undefined field was not sent, as with the price of an article that costs
  // 0. IGUAL is missing because its listing already shows what it should.
  expect(await cambios()).toEqual([
    ['SUELTO', 39, 130_000],
    ['PACK', 5, 130_000],
    ['KIT', undefined, 130_000],
    ['LIBRE', undefined, 130_000],
    ['GRATIS', 2, undefined],
    ['BAJA', undefined, 130_000],
  ]);
  // What was sent is remembered, so a second sync has nothing to say.
  expect(await cambios()).toEqual([]);

  ejecutar(db, sql`UPDATE variantes SET activo = 0 WHERE id = ${baja}`);
  expect(await cambios()).toEqual([['BAJA', 0, undefined]]);
  // Asked for by hand, the sync sends all seven, changed or not.
  expect((await dueno.post('/tiendas/sincronizar')).cuerpo).toEqual({ mandados: 7 });
  await cambios();

  await dueno.put('/tiendas/config', { soloMarcados: true });
  // Articles without the mark are offered as 0. There are six and not seven because BAJA was at 0
  // already.
  expect((await cambios()).map(([, stock]) => stock)).toEqual([0, 0, 0, 0, 0, 0]);
  await dueno.put('/tiendas/articulos/1/marca', { marcado: true });
  expect(await cambios()).toEqual([['SUELTO', 39, undefined]]);
});

test('what a store sells in no sizes is the whole article, and its orders have to be told one; of several, each is linked by hand', async () => {
  const { db, dueno, leer, articulo, mandado, traer } = await comercioConTiendas();
  articulo('R', { stockInicial: 0 });
  const publicaciones = [
    publicada('entera', 'R'),
    publicada('talles', ' r', { extVariante: 1 }),
    publicada('talles', 'R', { extVariante: 2 }),
  ];
  await leer(publicaciones);
  // It comes in sizes later, and its code stays with the article.
  const talles = ['S', 'M'].map((talle) => ({ talle, stock: 4 }));
  const [, { id: s }] = (await dueno.patch('/productos/1', { variantes: talles })).cuerpo.variantes;
  // The code now stands for the article and none of its sizes. That is enough for the listing
  // without sizes, but the other two lose their links, as their SKU doesn't say which size they
  // are.
  expect(await leer(publicaciones)).toMatchObject({ vinculadas: 1, sinVincular: 2 });
  // The two sizes of 4 add up to 8, less the reserve of 1.
  expect((await mandado()).at(-1)).toMatchObject({ extProducto: 'entera', stock: 7 });
  const deTodos = { extProducto: 'talles', productoId: 1, producto: 'Artículo R' };
  expect((await dueno.get('/tiendas/para-vincular')).cuerpo).toMatchObject([deTodos, deTodos]);

  await traer(pagada('1', [{ extProducto: 'entera' }]));
  // The order's unit is held back before anyone says which size it is: 8 less 1 sold and 1 in
  // reserve.
  expect((await mandado()).map(({ stock }) => stock)).toEqual([6]);
  expect((await dueno.post('/tiendas/ventas/1/despachar')).cuerpo.error.mensaje).toBe(
    'Hay un artículo sin elegir.',
  );
  await dueno.put('/tiendas/ventas/1/renglones/1', { varianteId: s });
  expect((await dueno.post('/tiendas/ventas/1/despachar')).estado).toBe(200);
  // The first row is the article as it was before it had sizes; the unit left from S, the size
  // chosen.
  expect(columna(db, sql`SELECT stock FROM variantes ORDER BY id`)).toEqual([0, 3, 4]);
});

test('a refused listing goes again each time; a failed batch ends the run and says so', async () => {
  const { db, dueno, leer, articulo, respuestas, llamadas } = await comercioConTiendas();
  articulo('A');
  // One more than fits in a batch of 200, so the store needs two.
  await leer(Array.from({ length: 201 }, (_, i) => publicada(String(i), 'A')));
  await leer([publicada('ML', 'A', { precioCentavos: 130_000 })], 'mercadolibre');
  const { actualizar } = respuestas;
  const { ultimaSincronizacion } = leerAjustes(db);
  const lotes = () => llamadas('actualizar').map(({ cuerpo }) => cuerpo.items.length);
  ejecutar(db, sql`UPDATE variantes SET stock = 4`);

  for (const contestacion of [PORTAL, {}]) {
    respuestas.actualizar = () => contestacion;
    expect((await dueno.post('/tiendas/sincronizar')).cuerpo).toEqual({ mandados: 0, problema: OTRO[0] });
    // The failure of the first batch ends the run: neither the batch of one nor the other store is
    // tried.
    expect(lotes()).toEqual([200]);
  }
  expect((await dueno.get('/tiendas')).cuerpo).toMatchObject({ problemas: [], ultimaSincronizacion });

  const resultados = Array.from({ length: 200 }, (_, i) => ({ extProducto: i, ok: i > 0, error: 'Pausada' }));
  respuestas.actualizar = () => ({ cuerpo: { resultados } });
  const [primera, forzada] = await Promise.all([sincronizarTiendas(db), sincronizarTiendas(db, true)]);
  // The forced sync joins the one under way and gets its result. Listing 0 is refused, and the two
  // batches of one get an answer that doesn't name their listing, which counts as refused too: 199
  // accepted.
  expect([primera, forzada, lotes()]).toEqual([{ mandados: 199 }, { mandados: 199 }, [200, 1, 1]]);
  expect((await dueno.get('/tiendas')).cuerpo.problemas).toEqual(
    expect.arrayContaining([
      { tienda: 'tiendanube', texto: 'Publicación 0: Pausada' },
      { tienda: 'mercadolibre', texto: 'Publicación ML: la tienda no lo aceptó' },
    ]),
  );

  respuestas.actualizar = actualizar;
  // The three that were refused, and only those, go again.
  expect(await sincronizarTiendas(db)).toEqual({ mandados: 3 });
  expect((await dueno.get('/tiendas')).cuerpo.problemas).toEqual([]);
});

test('by itself the shop reads what is stale, syncs and pulls, unless the feature is off', async () => {
  const { db, dueno, respuestas, llamadas } = await comercioConTiendas();
  const haceHoras = (horas: number) => new Date(Date.now() - horas * 3_600_000).toISOString();
  // The limit lies between the two ages, so only `mercadolibre` is due.
  guardarAjustes(db, { ultimaLectura: { tiendanube: haceHoras(2.9), mercadolibre: haceHoras(3.1) } });
  const trajo = new Promise((listo) => {
    respuestas.ventas = () => {
      listo(null);
      return { cuerpo: { ventas: [] } };
    };
  });
  Object.assign(configServicio(db) ?? {}, { sinServicioAutomatico: false });
  // The clock itself stays real, since the age of a reading is worked out from it; only the timers
  // are moved by hand.
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] });
  onTestFinished(programarTiendas(db));
  // The first turn of the stock timer comes at 50 seconds. The real timers return right after it,
  // because the work it started needs them.
  vi.advanceTimersByTime(50_000);
  vi.useRealTimers();
  await trajo;
  expect(llamadas('publicaciones')).toMatchObject([{ camino: '/api/v1/tiendas/mercadolibre/publicaciones' }]);
  await expect.poll(() => leerAjustes(db).ultimaSincronizacion).not.toBeNull();

  // With the feature off the turn ends before it asks the service anything.
  await dueno.put('/comercio/funciones', { funcion: 'tiendas_online', usar: false });
  await ponerAlDia(db);
  expect(llamadas('estado')).toEqual([]);
  expect((await dueno.get('/tiendas')).estado).toBe(404);
});

test('a store that a wrong clock read in a month to come is read again', async () => {
  const { db, llamadas } = await comercioConTiendas();
  const leida = (dias: number) => new Date(Date.now() + dias * 86_400_000).toISOString();
  // Thirty days ahead is as stale as thirty days behind, because the difference is taken without
  // its sign. The other store was read just now and is left alone.
  guardarAjustes(db, { ultimaLectura: { tiendanube: leida(30), mercadolibre: leida(0) } });
  await ponerAlDia(db);
  expect(llamadas('publicaciones')).toMatchObject([{ camino: '/api/v1/tiendas/tiendanube/publicaciones' }]);
});

test('what a store sold while the PC was off isn’t offered again when it starts', async () => {
  const { db, articulo, leer, respuestas, mandado } = await comercioConTiendas();
  articulo('A');
  await leer([publicada('A')]);
  // A store with no date counts as never read, so its listing is read in this turn.
  guardarAjustes(db, { ultimaLectura: { tiendanube: null, mercadolibre: new Date().toISOString() } });
  respuestas.publicaciones = () => ({ cuerpo: { items: [publicada('A', 'A', { stock: 6 })] } });
  const venta = pagada('1', [{ extProducto: 'A', cantidad: 3 }]);
  respuestas.ventas = () => ({ cuerpo: { ventas: [{ id: 1, venta }] } });
  await ponerAlDia(db);
  // The 3 sold are already taken off. Had the sync run before the orders were pulled, it would
  // have offered 9.
  expect((await mandado()).map(({ stock }) => stock)).toEqual([6]);
});
