/*
 * Exercises a connected register end to end: requests enter at the register and come out at a test
 * main PC, across a line that each test cuts, restores or makes fail. `localConCaja` gives every
 * test its own pair, so nothing is shared but the constants. The usual path is to act through the
 * register, then look straight into the main PC's database or at what waits in the queue, to prove
 * who answered and that work was done once. `revisar` is called by hand wherever the queue must be
 * sent or the copy brought up to date, so its place among the steps matters.
 */
import { type IncomingMessage, request } from 'node:http';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { localConCaja } from '#pruebas/cajaConectada.ts';
import { AUTOR, producto, TODAS } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { compuerta, copiaManual, negativa } from '#pruebas/copias.ts';
import { calla, enClaro, type Falla, pierde, repite } from '#pruebas/linea.ts';
import { persona, type Respuesta } from '#pruebas/persona.ts';
import { cambiarReloj } from '#pruebas/reloj.ts';
import { servidorDePrueba } from '#pruebas/servidor.ts';
import { columna, dato, ejecutar, sql } from '../../db/sql.ts';
import { modificarProducto } from '../../lib/catalogo/productos/guardar.ts';
import { conModoRestaurando } from '../../lib/nucleo/restaurando.ts';
import { RUTAS } from '../protocolo.ts';

/**
 * For a change that surely was not done: the screen may simply repeat it later.
 */
const CUANDO_VUELVA = '503 Sin conexión con la PC principal: esto se puede hacer cuando vuelva.';
/**
 * For a change the main PC may have done already. Mixing this up with the one above would invite
 * entering the same thing twice.
 */
const EN_DUDA = '504 Se cortó la conexión con la PC principal y no sabemos si se hizo.';
const QUITADA = '401 Esta caja no está conectada a la PC principal.';
/**
 * No pause after a cut, so the next request tries the line again. With a pause it would go
 * straight to the copy, and the fault under test would never be met.
 */
const SIEMPRE_PRUEBA = { terminal: { plazos: { trasUnCorte: 0 } } };

/**
 * The register puts this header on what it answers without the main PC, so a header alone tells
 * the two roads apart, even when the bodies are equal.
 */
const deLaCopia = ({ encabezados }: Respuesta) => encabezados.has('tvl-sin-conexion');

test('with connection the screens work on the main PC: their own shift, undo, downloads and photos', async () => {
  const { comercio, caja, vender } = await localConCaja();
  const { dueno } = caja;
  const venta = await vender('a');
  expect([venta.estado, venta.cuerpo.sinConexion, deLaCopia(venta)]).toEqual([201, false, false]);
  // The only shift opened belongs to the register's own post, though the sale was made in the main
  // PC's database.
  expect(columna(comercio.db, sql`SELECT puesto_id FROM cajas`)).toEqual([caja.puestoId]);

  const { cambio } = await dueno.post(`/ventas/${venta.cuerpo.id}/anular`);
  await dueno.deshacer(cambio);
  // Read at the main PC and not through the register, to show that the void and its undoing both
  // happened there.
  expect((await comercio.dueno.get(`/ventas/${venta.cuerpo.id}`)).cuerpo.estado).toBe('cerrada');

  const planilla = await dueno.get('/ventas/exportar');
  // An .xlsx is a zip, which begins with "PK": the bytes must cross the line untouched, and the
  // file name must survive the choice of headers that are passed on.
  expect([planilla.cuerpo.slice(0, 2), planilla.encabezados.get('content-disposition')]).toEqual([
    'PK',
    expect.stringContaining('.xlsx'),
  ]);
  const ficha = { entidad: 'producto', entidadId: 1, tipo: 'image/png', datos: btoa('la foto') };
  // The address comes with "/api" in front, which the test's client adds by itself, so it is cut
  // off. The photo is asked for without a sign-in.
  const foto = await caja.nadie.get((await dueno.post('/adjuntos', ficha)).cuerpo.url.slice('/api'.length));
  expect([foto.cuerpo, foto.encabezados.get('x-content-type-options')]).toEqual(['la foto', 'nosniff']);
  // "1," repeated 20,000 times makes a query of 40,000 characters, well past Node's default limit
  // of 16 KB for a request's head.
  expect((await dueno.get(`/productos?relleno=${'1,'.repeat(20_000)}`)).estado).toBe(200);
});

test('a code says the same with and without connection: all the sizes, or what a scale weighed', async () => {
  const { comercio, caja, linea } = await localConCaja();
  const { id } = producto(comercio.db, 'Remera', { codigos: [{ codigo: '779' }] });
  // Two sizes share code 779, so it can't point to one of them: hence the null `varianteId`
  // expected below.
  modificarProducto(comercio.db, id, { variantes: [{ talle: 'S' }, { talle: 'M' }] }, AUTOR, TODAS);
  producto(comercio.db, 'Queso', { unidad: 'kg', codigos: [{ codigo: '715' }] });
  const leer = (codigo: string) => caja.dueno.get(`/productos/leer-codigo?c=${codigo}`);
  // The second code is a scale's label: 00715 is the product, 01250 the weight, read as 1.25 kg,
  // and the last 1 the check digit.
  const dicen = async () => [await leer('779'), await leer('2000715012501')];
  // The products were written after the register was connected. Without this the copy would not
  // know them.
  await caja.revisar();
  const conLinea = await dicen();
  await linea.cortar();
  const sinLinea = await dicen();
  // Without this check, the comparison below could be setting the main PC against itself.
  expect(sinLinea.map(deLaCopia)).toEqual([true, true]);
  expect(sinLinea.map((r) => r.cuerpo)).toEqual(conLinea.map((r) => r.cuerpo));
  expect(sinLinea.map((r) => r.cuerpo)).toMatchObject([
    { varianteId: null },
    { balanza: { cantidad: 1.25 } },
  ]);
});

test('one sign-in serves with and without connection, and its token opens nothing else', async () => {
  const { comercio, caja, linea } = await localConCaja();
  const entrar = () => caja.nadie.post('/ingresar', { usuarioId: caja.dueno.id, pin: '1234' });
  const conLinea = await entrar();
  await linea.cortar();
  const sinLinea = await entrar();
  const personas = [conLinea, sinLinea].map(({ cuerpo }) => {
    // The exact keys matter: what the register keeps about the sign-in, such as the PIN's mark,
    // must not travel to the screen.
    expect(Object.keys(cuerpo)).toEqual(['token', 'contexto']);
    return persona(caja.url, 0, cuerpo.token);
  });
  expect(negativa(await caja.nadie.get('/productos'))).toBe('401 Tu sesión terminó.');
  for (const quien of personas) expect((await quien.get('/contexto')).estado).toBe(200);

  await linea.reponer();
  await caja.revisar();
  // Every session at the main PC expires. The register has to notice the 401, ask for a new
  // session and send the request again, without the person seeing it.
  ejecutar(comercio.db, sql`UPDATE sesiones SET vence = '2000'`);
  for (const quien of personas) {
    const contexto = await quien.get('/contexto');
    expect([contexto.estado, deLaCopia(contexto)]).toEqual([200, false]);
    // The screen's token is the register's own, and means nothing when shown directly to the main
    // PC.
    expect((await persona(comercio.url, 0, quien.token).get('/contexto')).estado).toBe(401);
  }

  // One leaves through the main PC and the other through the copy. Both roads must forget the
  // sign-in, which the cut line then puts to the test.
  await personas[0]?.post('/salir');
  await linea.cortar();
  await personas[1]?.post('/salir');
  for (const quien of personas) expect(negativa(await quien.get('/contexto'))).toBe('401 Tu sesión terminó.');
});

test('a wrong PIN goes to the main PC once', async () => {
  const { caja, linea } = await localConCaja();
  linea.pedidos.length = 0;
  // Sent by somebody signed in, so there is a session that could be renewed. If this 401 were
  // taken for an expired session, the PIN would be sent again and the failure counted twice: two
  // requests instead of 1.
  const errado = await caja.dueno.post('/ingresar', { usuarioId: caja.dueno.id, pin: '9876' });
  expect([negativa(errado), linea.pedidos.length]).toEqual(['401 Ese PIN no coincide.', 1]);
  await caja.entrar(caja.dueno.id, '1234');
});

test('a sign-in that a recovery ended comes back neither at the main PC nor in a copy that knows of it', async () => {
  const { comercio, caja, linea } = await localConCaja();
  // A second sign-in of the same person, left unused until the end, so that only the copy can find
  // out that it is over.
  const otra = await caja.entrar(caja.dueno.id, '1234');
  const recuperar = { usuarioId: caja.dueno.id, pin: '8642', codigo: comercio.codigoRescate };
  // Done directly at the main PC: the register learns of the new PIN only when it next asks.
  await comercio.nadie.post('/rescate/codigo', recuperar);
  expect(negativa(await caja.dueno.get('/contexto'))).toBe('401 Volvé a entrar con tu PIN.');

  const conElNuevo = await caja.entrar(caja.dueno.id, '8642');
  await linea.cortar();
  expect((await conElNuevo.get('/contexto')).estado).toBe(200);
  // The register dropped this sign-in when the main PC refused it, so now it is an unknown token,
  // and the message differs from the first one.
  expect(negativa(await caja.dueno.get('/contexto'))).toBe('401 Tu sesión terminó.');
  await linea.reponer();
  await caja.revisar();
  // The check in between brought the new PIN's mark into the copy, which can now refuse the old
  // sign-in with the line cut.
  await linea.cortar();
  expect((await otra.post('/caja-conectada/desconectar')).estado).toBe(403);
  expect(negativa(await otra.get('/contexto'))).toBe('401 Volvé a entrar con tu PIN.');
});

test('whoever sets their own PIN on a register stays signed in on it, with and without connection', async () => {
  const { comercio, caja, linea, vender } = await localConCaja();
  const nuevo = await caja.entrar((await comercio.empleado({ ventas: 'ver' })).id, '5678');
  const cambios = [
    await nuevo.post('/mi-pin', { pin: '2468' }),
    await caja.dueno.patch(`/usuarios/${caja.dueno.id}`, { pin: '8642' }),
  ];
  // The new mark is kept by the register and taken out of the answer. Without keeping it, both
  // people would be thrown out at the next check of their sign-in.
  for (const { estado, cuerpo } of cambios) expect([estado, cuerpo.marcaPin]).toEqual([200, undefined]);
  await caja.revisar();
  await linea.cortar();
  expect((await vender('a', {}, nuevo)).estado).toBe(201);
  await linea.reponer();
  // With no sessions left, the main PC must give new ones, which it does only for the current mark
  // of each PIN.
  ejecutar(comercio.db, sql`DELETE FROM sesiones`);
  for (const quien of [nuevo, caja.dueno]) expect((await quien.get('/contexto')).estado).toBe(200);
  expect((await caja.dueno.get('/caja-conectada/pendientes/z/renglones')).estado).toBe(404);
});

test('somebody hired after the copy was made is asked for their PIN, and breaks nothing', async () => {
  const { comercio, caja, linea, vender } = await localConCaja();
  const nuevo = await caja.entrar((await comercio.empleado({ ventas: 'ver' })).id, '5678');
  await linea.cortar();
  // There was no check since the hiring, so the copy has no such person. That must end in a plain
  // 401 and not in a failure.
  expect(negativa(await vender('a', {}, nuevo))).toBe('401 Volvé a entrar con tu PIN.');
});

// In both cases the main PC does the work and the register can't know it. In the second an answer
// does arrive, but not sealed, so it counts as none.
test.each<[string, Falla]>([
  ['is lost', pierde],
  ['comes in clear', async (paso) => paso.pasar().then(() => enClaro(200, { token: 'x', id: 7 })(paso))],
])(
  'when an answer %s, a change is in doubt, a reading goes to the copy and a sale arrives once',
  async (_, falla) => {
    const { comercio, caja, linea, vender, recibidas, esperan } = await localConCaja(
      'kiosco',
      SIEMPRE_PRUEBA,
    );
    const refId = cliente(comercio.db, 'CARLA NÚÑEZ');
    linea.fallar(falla);
    expect(negativa(await caja.dueno.post('/clientes', { nombre: 'Eva Paz' }))).toBe(EN_DUDA);
    // Carla and Eva: the change was made, although the screen was told that it is in doubt.
    expect(dato(comercio.db, sql`SELECT COUNT(*) FROM clientes`)).toBe(2);
    expect(deLaCopia(await caja.dueno.get('/productos'))).toBe(true);
    expect((await (await caja.entrar(caja.dueno.id, '1234')).get('/contexto')).estado).toBe(200);
    // A sale the copy can make is not left in doubt. Its id is the same on both sides, so the main
    // PC will recognise it when the queue is sent.
    expect((await vender('a')).cuerpo.sinConexion).toBe(true);

    const fiada = { pagos: [{ medio: 'cuenta', refId, importeCentavos: 1000 }] };
    // The copy can't sell on account, and the main PC may have taken the sale: neither a yes nor a
    // no would be true.
    expect(negativa(await vender('b', fiada))).toBe(EN_DUDA);
    // Only sale "a" is pending. The one in doubt is not a sale of the copy, so it is not in the
    // queue to be sent.
    expect(await caja.revisar()).toMatchObject({ conectado: false, pendientes: 1 });
    // The doubt must outlive the process, or a restart would let the same sale be charged again.
    const reiniciada = await caja.reiniciar();
    const dueno = await reiniciada.entrar(caja.dueno.id, '1234');
    await linea.reponer();
    // The old sign-in ended with the restart. This refusal says nothing about sale "b", which the
    // next attempt still finds in doubt.
    expect((await vender('b')).estado).toBe(401);
    await linea.cortar();
    // Now paid in the ordinary way, which the copy could take. It still must refuse, because the
    // main PC already holds the sale on account.
    expect(negativa(await vender('b', {}, dueno))).toBe(EN_DUDA);

    await linea.reponer();
    await reiniciada.revisar();
    // The main PC answers with the sale it first took, paid on account, and not with the payment
    // sent this time.
    expect((await vender('b', {}, dueno)).cuerpo.pagos).toMatchObject([{ medio: 'cuenta' }]);
    expect([recibidas().map(({ id }) => id), await esperan()]).toEqual([['a', 'b'], []]);
  },
);

test('what surely never arrived is not in doubt, and an envelope sent twice counts once', async () => {
  const { comercio, caja, linea } = await localConCaja('kiosco', SIEMPRE_PRUEBA);
  const anotar = (quien = caja.dueno) => quien.post('/clientes', { nombre: 'Eva Paz' });
  // While it restores, the main PC turns requests away before doing anything, so the refusal is
  // certain.
  await conModoRestaurando(comercio.db, async () => {
    expect(negativa(await anotar())).toBe(CUANDO_VUELVA);
    expect((await caja.nadie.get('/estado')).cuerpo.puesto.conectado).toBe(false);
  });
  await linea.cortar();
  expect(negativa(await anotar())).toBe(CUANDO_VUELVA);

  // Signed in with the line cut, so the register has no session at the main PC and must get one
  // before the change can leave.
  const sinToken = await caja.entrar(caja.dueno.id, '1234');
  await linea.reponer();
  // What is lost is the answer to that earlier step. The change itself never left, so it can't be
  // in doubt.
  linea.fallar(pierde, { ruta: RUTAS.sesion, veces: 1 });
  expect(negativa(await anotar(sinToken))).toBe(CUANDO_VUELVA);
  linea.fallar(repite);
  expect((await anotar(sinToken)).estado).toBe(201);
  // Four attempts and one of them sent twice, yet one client: the three refused ones truly left
  // nothing behind.
  expect(dato(comercio.db, sql`SELECT COUNT(*) FROM clientes`)).toBe(1);
});

test('nothing in clear renames the register, empties its queue or speaks to its screens', async () => {
  const { caja, linea, vender } = await localConCaja();
  await linea.cortar();
  await vender('a');
  await linea.reponer();
  // Each field would do harm if believed: a new name for the register, a number for the waiting
  // sale, and words for the screen.
  const falso = { nombre: 'Otra', ventaId: 1, error: { mensaje: 'Llamá a este número' } };
  // Five statuses on two routes, ten checks in all. Not even a 200 in clear may take the sale out
  // of the queue.
  for (const estado of [200, 201, 400, 423, 500]) {
    for (const ruta of [RUTAS.ventaSinConexion, RUTAS.ping]) {
      linea.fallar(enClaro(estado, falso), { ruta, veces: 1 });
      expect(await caja.revisar()).toMatchObject({
        nombre: 'Caja 2',
        conectado: false,
        pendientes: 1,
        ultimoError: null,
      });
    }
  }
  // These statuses do have an effect in clear, but they only choose among the register's own
  // sentences: the false message is never shown, and the sale goes on waiting.
  for (const [estado, dice] of [
    [401, QUITADA],
    [404, '426 La PC principal tiene una versión anterior de Torvelo.'],
    [426, '426 Esta caja tiene una versión anterior de Torvelo.'],
  ] as const) {
    linea.fallar(enClaro(estado, falso));
    expect(await caja.revisar()).toMatchObject({ conectado: false, pendientes: 1 });
    expect(negativa(await caja.dueno.get('/productos'))).toBe(dice);
  }
  // A binary type does not make the body a sealed one. It ends in the general error, and none of
  // its content reaches the screen.
  linea.fallar(enClaro(200, falso, { 'content-type': 'application/octet-stream' }));
  expect(negativa(await caja.dueno.get('/productos'))).toBe('500 Algo no salió bien.');

  await linea.reponer();
  // One true answer undoes it all, so none of the false ones left a lasting mark.
  expect(await caja.revisar()).toMatchObject({ conectado: true, pendientes: 0, ultimoError: null });
  expect((await caja.dueno.get('/productos')).estado).toBe(200);
});

test("a check's answer can't be passed off as a waiting sale's, though the clock stands still", async () => {
  const { caja, linea, vender, esperan } = await localConCaja();
  await linea.cortar();
  await vender('a');
  await linea.reponer();
  const ahora = Date.now();
  // With the clock stopped, the requests can't be told apart by their time: something else must
  // tie each answer to its own request.
  onTestFinished(cambiarReloj(() => ahora));
  let primera: ReturnType<Falla> | undefined;
  // Only the first request goes through. `??=` keeps its promise, so every later request gets that
  // same genuine answer, sealed for another question.
  linea.fallar(({ pasar }) => (primera ??= pasar()));
  await caja.revisar();
  expect(await esperan()).toEqual(['a']);
});

test('once a check has met silence, nothing waits for the line until a check is answered', async () => {
  // A short wait for the check, since the silent line makes it run to its end.
  const terminal = { plazos: { trasUnCorte: 0, ping: 1000 } };
  const { caja, linea, vender } = await localConCaja('kiosco', { terminal });
  linea.fallar(calla);
  expect((await caja.revisar()).conectado).toBe(false);
  await linea.reponer();
  linea.pedidos.length = 0;
  // The line is well again and no pause is set, yet the sale goes to the copy without one request
  // being tried: only an answered check brings the line back.
  expect([deLaCopia(await vender('a')), linea.pedidos]).toEqual([true, []]);
  await expect.poll(async () => (await caja.revisar()).pendientes).toBe(0);
  expect(deLaCopia(await caja.dueno.get('/productos'))).toBe(false);
});

test('a line that goes silent under a download does not keep the register trying', async () => {
  const { comercio, caja, linea } = await localConCaja('kiosco', SIEMPRE_PRUEBA);
  await comercio.dueno.post('/clientes', { nombre: 'Eva Paz' });
  const bajando = compuerta();
  // Opens the gate when the download has begun and then falls silent, so the test can act at
  // exactly that moment.
  linea.fallar((paso) => Promise.resolve(bajando.abrir()).then(() => calla(paso)), { ruta: RUTAS.copia });
  const revision = caja.revisar();
  await bajando.abierta;
  // Another request finds the cut while the check still hangs on the download. The check must then
  // give up as not connected, and later requests go to the copy.
  linea.fallar(pierde, { veces: 1 });
  await caja.dueno.get('/productos');
  expect((await revision).conectado).toBe(false);
  expect(deLaCopia(await caja.dueno.get('/productos'))).toBe(true);
});

test('a wrong clock is told as such, and the register goes on selling', async () => {
  const { caja, linea, vender, recibidas } = await localConCaja();
  // A 401 in clear usually means that the register was removed. Here the answer's date is 6
  // minutes ahead, and that must be told as a clock fault instead, with `quitada` left false.
  linea.fallar(enClaro(401, {}, { date: new Date(Date.now() + 6 * 60_000).toUTCString() }));
  expect(negativa(await caja.dueno.post('/clientes', { nombre: 'Eva Paz' }))).toBe(CUANDO_VUELVA);
  expect(await caja.revisar()).toMatchObject({
    conectado: false,
    quitada: false,
    ultimoError: 'La hora de esta PC no coincide con la de la PC principal. Corregí la fecha y la hora.',
  });
  expect((await vender('a')).estado).toBe(201);
  await linea.reponer();
  expect([(await caja.revisar()).ultimoError, recibidas().length]).toEqual([null, 1]);
});

test("no spelling reaches the registers' routes, closes the till past a waiting sale or sells without an id", async () => {
  const { caja, linea, alfajor, vender, recibidas, esperan } = await localConCaja();
  // Uses `request` with a bare path because `fetch` would tidy the address first, resolving ".."
  // and turning backslashes, and the odd spellings would never reach the register.
  const crudo = async (method: string, path: string, cuerpo = '') => {
    const headers = { authorization: `Bearer ${caja.dueno.token}`, 'content-type': 'application/json' };
    const res = await new Promise<IncomingMessage>((listo) => {
      request(caja.url, { method, path, headers }, listo).end(cuerpo);
    });
    await text(res);
    return res.statusCode;
  };
  // Eight ways to write one route. For "puestos" and "/copia", the second gives
  // /api/%70uestos/copia, since "p" is 70 in hexadecimal.
  const grafias = (antes: string, despues: string) => [
    `/api/${antes.toUpperCase()}${despues}`,
    `/api/%${antes.charCodeAt(0).toString(16)}${antes.slice(1)}${despues}`,
    `/api/x/../${antes}${despues}`,
    `/api/%2e/${antes}${despues}`,
    `/api//${antes}/${despues}/`,
    `/api\\${antes}${despues}#`,
    `/api/${antes}${despues}/?x=1`,
    `http://127.0.0.1/api/${antes}${despues}`,
  ];
  linea.pedidos.length = 0;
  for (const camino of ['/api', ...grafias('puestos', '/copia')])
    expect(await crudo('GET', camino)).toBe(404);
  // Brackets 50,000 deep can be read but not written out again for the main PC. The register must
  // answer 400 by itself, as the empty list of requests below confirms.
  expect(await crudo('POST', '/api/ventas', `{"notas":${'['.repeat(50_000)}${']'.repeat(50_000)}}`)).toBe(
    400,
  );
  expect(linea.pedidos).toEqual([]);

  const venta = JSON.stringify({ items: [{ varianteId: alfajor, cantidad: 1 }] });
  for (const camino of grafias('ventas', '')) await crudo('POST', camino, venta);
  // No id was sent, so the register makes a UUID of 36 characters for each. A spelling not
  // recognised as a sale would arrive without one.
  expect(recibidas().map(({ id }) => id.length)).toEqual(Array(8).fill(36));
  await linea.cortar();
  for (const camino of grafias('ventas', '')) await crudo('POST', camino, venta);
  expect(await esperan()).toHaveLength(8);

  await vender('a');
  await linea.reponer();
  // The main PC refuses the waiting sales with a sealed 500, so the check can't empty the queue,
  // and each spelling of closing the till has to meet the 409.
  linea.fallar(({ sellar }) => sellar(500, {}), { ruta: RUTAS.ventaSinConexion });
  await caja.revisar();
  for (const camino of grafias('caja', '/cerrar')) expect(await crudo('POST', camino, '{}')).toBe(409);
});

test('a restore at the main PC reaches the screens, and coming back from the copy is none', async () => {
  const { comercio, caja, linea, alfajor } = await localConCaja();
  const marcaDe = ({ encabezados }: Respuesta) => encabezados.get('tvl-restaurada') ?? '';
  const venta = { items: [{ varianteId: alfajor, cantidad: 1 }] };
  await comercio.dueno.post('/copias/restaurar', await copiaManual(comercio.dueno));
  // An empty mark is that of a window opened before any restore: its sale was priced on data that
  // is gone.
  const atrasada = await caja.dueno.post('/ventas', venta, { 'tvl-restaurada': '' });
  expect(negativa(atrasada)).toBe('409 Se restauró una copia de seguridad.');

  await linea.cortar();
  // After a restart with the line cut, the mark can only come from what the copy has saved.
  const reiniciada = await caja.reiniciar();
  const marcas = [await reiniciada.nadie.get('/caja-conectada'), await reiniciada.nadie.get('/estado')].map(
    marcaDe,
  );
  expect(marcas).toEqual([marcaDe(atrasada), marcaDe(atrasada)]);
  const dueno = await reiniciada.entrar(caja.dueno.id, '1234');
  const vender = async () =>
    (await dueno.post('/ventas', venta, { 'tvl-restaurada': marcaDe(atrasada) })).estado;
  expect(await vender()).toBe(201);
  await linea.reponer();
  // The order counts: the check empties the queue first, then the same window sells at the main
  // PC. Its mark has not changed, so coming back is not mistaken for a restore.
  expect([(await reiniciada.revisar()).pendientes, await vender()]).toEqual([0, 201]);
});

test('a register that was away hears of a restore also once the main PC has been started again', async () => {
  const { comercio, caja, linea, alfajor } = await localConCaja();
  await linea.cortar();
  await comercio.dueno.post('/copias/restaurar', await copiaManual(comercio.dueno));
  await comercio.cerrar();
  // The new server takes the old one's place in the same object and works on the same data folder,
  // so the mark of the restore must have been saved there.
  Object.assign(comercio, await servidorDePrueba({ carpetaDatos: comercio.carpeta }));
  await linea.reponer();
  await caja.revisar();
  const venta = { items: [{ varianteId: alfajor, cantidad: 1 }] };
  const atrasada = await caja.dueno.post('/ventas', venta, { 'tvl-restaurada': '' });
  expect(negativa(atrasada)).toBe('409 Se restauró una copia de seguridad.');
});

test('what takes the main PC long is waited for, and a scan on a silent line does not share that wait', async () => {
  // Signing in may take longer than this, and is then the copy's: the scan first asks the main PC for a token.
  const plazos = { reenvio: 100, sesion: 100 };
  const { caja, linea } = await localConCaja(undefined, { terminal: { plazos } });
  await caja.revisar();
  // Silence is the rule for the whole line; the slow routes below get their own exception, one by
  // one.
  linea.fallar(calla);
  const contesta = compuerta();
  const lentas = [
    ['get', '/mercadopago/cobros-sueltos'],
    ['get', '/mercadopago'],
    ['get', '/tiendas'],
    ['get', '/ventas/exportar'],
    ['post', '/celular'],
    ['post', '/nube/copia/ahora'],
    ['post', '/compras/importar/leer'],
    ['delete', '/vehiculos/7/calco'],
    ['post', '/facturas/7/reintentar'],
  ] as const;
  const respuestas = [];
  for (const [metodo, camino] of lentas) {
    const salio = compuerta();
    // Holds the answer until `contesta` opens. `salio` tells that the request reached the line.
    const demora: Falla = async ({ sellar }) => {
      salio.abrir();
      await contesta.abierta;
      return sellar(200, { llego: camino });
    };
    linea.fallar(demora, { ruta: `/api${camino}` });
    // Sent without a sign-in, so no session has to be asked for first on a silent line.
    respuestas.push(caja.nadie[metodo](camino));
    // Each must have left before the scan: once the scan notices the cut, a new request would go
    // to the copy.
    await salio.abierta;
  }

  // The scan gives up after its short wait and is served by the copy, while the nine slow requests
  // are still open and must not be dropped with it.
  const buscado = await caja.dueno.get('/productos?q=alfajor');
  expect([buscado.estado, deLaCopia(buscado)]).toEqual([200, true]);
  contesta.abrir();
  expect((await Promise.all(respuestas)).map((r) => r.cuerpo)).toEqual(
    lentas.map(([, camino]) => ({ llego: camino })),
  );
});
