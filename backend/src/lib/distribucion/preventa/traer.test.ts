/*
 * Sends sealed messages from test phones and checks what the shop makes of them: orders, new
 * customers, photos and locations, and drivers' reports on their stops. The usual path is `mandar`
 * on the phone, `traer` in the shop, then a look at the stored record, the activity log or the
 * catalogue that the phone gets back. `servicio.intervenir` cuts or falsifies the service's
 * answers, and a database trigger makes chosen writes fail. Many tests pull more than once,
 * because a message can come again and must not count twice.
 */
import { expect, test } from 'vitest';
import { AUTOR, producto, unica } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { copiaManual } from '#pruebas/copias.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { fotoDe, mayoristaConCelulares, PIN_PROPIO, TANDIL, telefonoDe } from '#pruebas/preventa.ts';
import type { Intervenir } from '#pruebas/servicioEnLinea.ts';
import { proximoDiaEntrega } from '#shared/distribuidora.ts';
import { dentroDe } from '#shared/formato.ts';
import { type CatalogoPreventista, FOTO_ENVIADA_MAX } from '#shared/preventa.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar } from '../../../db/sql.ts';
import { listarAdjuntos } from '../../archivos/adjuntos.ts';
import { obtenerCliente } from '../../clientes/ficha.ts';
import { guardarCliente } from '../../clientes/guardar.ts';
import { conModoRestaurando } from '../../nucleo/restaurando.ts';
import { obtenerHoja, resumenReparto } from '../reparto/ficha.ts';
import { traerPedidos } from './traer.ts';

/**
 * Loses the acknowledgement alone. The shop has loaded the messages, but the service still holds
 * them and gives them again at the next pull.
 */
const sinAcuse: Intervenir = ({ camino }) => (camino.endsWith('/tomados') ? 'corte' : undefined);

/** Writes that meet `cuando` fail as on a bad disk, until the function that it gives is called. */
function fallar(db: Base, que: string, cuando = '1'): () => void {
  // `RAISE(ABORT)` undoes the statement and surfaces as an ordinary SQLite error. The trigger's
  // name is fixed, so one has to be dropped before another is made.
  db.exec(`CREATE TRIGGER falla BEFORE ${que} WHEN ${cuando} BEGIN SELECT RAISE(ABORT, 'disco lleno'); END`);
  return () => void db.exec('DROP TRIGGER falla');
}

test('an order is priced and checked by the shop, whatever the phone says, and comes in once', async () => {
  enElMomento();
  const { db, conTelefono, traer, servicio, pedido, actividad, almacen, cerveza, queso } =
    await mayoristaConCelulares();
  const beto = await conTelefono('preventista');
  // The phone's price and discount must have no effect: the total below is 3000, three units at
  // the shop's price of 1000.
  const items = [{ varianteId: cerveza, cantidad: 3, precioCentavos: 1, descuentoCentavos: 5 }];
  actualizar(db, 'variantes', queso, { activo: 0 });
  // An article switched off in the shop and a quantity of zero. Both lines are dropped, and the
  // order's note counts them as 2.
  const sacados = [
    { varianteId: queso, cantidad: 1 },
    { varianteId: cerveza, cantidad: 0 },
  ];
  // A delivery day already past is replaced by the next one on the calendar, while today's, in the
  // second order, is kept.
  await beto.mandar(
    { clienteId: almacen, items: [...items, ...sacados], notas: ' Temprano ', entrega: dentroDe(-1) },
    'uno',
  );
  // The order goes over this customer's `tope` of 1, so it stays in `espera`. The phone's
  // `autorizar` doesn't change that.
  await beto.mandar(
    { clienteId: cliente(db, 'BAR', { tope: 1 }), items, entrega: dentroDe(0), autorizar: true },
    'dos',
  );

  // The first pull loads both orders but can't acknowledge them, the second gets them again, and
  // the third finds none left. Two entries in the activity show that the repetition added nothing.
  servicio.intervenir = sinAcuse;
  expect(await traer()).toEqual({ cargados: 2, informes: 0 });
  servicio.intervenir = () => undefined;
  await traer();
  expect(await traer()).toEqual({ cargados: 0, informes: 0 });
  expect(actividad('pedido')).toHaveLength(2);
  expect(pedido(1)).toMatchObject({
    estado: 'armar',
    origen: 'celular',
    preventistaId: beto.persona.id,
    totalCentavos: 3000,
    entrega: proximoDiaEntrega(),
    notas: 'Temprano · Se sacaron 2 artículos que ya no están en Torvelo.',
  });
  expect(pedido(2)).toMatchObject({ estado: 'espera', entrega: dentroDe(0) });
  expect((await beto.catalogo()).pedidos.map((p) => p.ref)).toEqual(['dos', 'uno']);
});

test("what is refused, malformed or doesn't open is acknowledged; orders and customers leave word of it", async () => {
  const { dueno, conTelefono, traer, actividad, almacen, cerveza, registrado } =
    await mayoristaConCelulares();
  const [beto, caro] = [await conTelefono('preventista'), await conTelefono('chofer', 'Caro Sosa')];
  const items = [{ varianteId: cerveza, cantidad: 1 }];
  // The shop has no such article, so the line is dropped and the order is left empty.
  await beto.mandar({ clienteId: almacen, items: [{ varianteId: 999, cantidad: 1 }] });
  // Fields of the wrong type are read as if absent, so the missing customer is what gets reported.
  await beto.mandar({ clienteId: {}, items: [null, [], 'x'], notas: [], entrega: 7, cliente: 'x' });
  // `Yo` is refused as if there were no name. The order falls with its customer, and one entry is
  // logged for the two.
  await beto.mandar({ cliente: { nombre: 'Yo', ref: {}, dias: 3, foto: 1, ubicacion: [] }, items });
  await beto.mandar({ datosCliente: 'x' });
  // Drivers' phones can't send orders. This message and the malformed report after it are dropped
  // without an entry in the activity.
  await caro.mandar({ clienteId: almacen, items });
  await caro.mandar({ parada: [], creado: {} });
  expect(await traer()).toEqual({ cargados: 0, informes: 0 });
  const no = (que: string, motivo: string) =>
    `No se pudo cargar un ${que} que mandó BETO RUIZ desde el celular: ${motivo}`;
  expect(['pedido_celular_rechazado', 'cliente_celular_rechazado', 'pedido'].flatMap(actividad)).toEqual([
    no('pedido', 'El pedido está vacío.'),
    no('pedido', 'Elegí el cliente del pedido.'),
    no('cliente', 'Escribí el nombre del cliente.'),
  ]);
  expect(registrado()).toContain('Pedido del celular de BETO RUIZ sin cargar: El pedido está vacío.');
  // Refused messages must not go on waiting, or each pull would bring them and log them again.
  for (const tipo of ['preventista', 'chofer']) {
    expect((await dueno.get(`/preventa?tipo=${tipo}`)).cuerpo.vinculos).toMatchObject([{ pendientes: 0 }]);
  }
});

test('a service that errs or talks nonsense loads only what the phone sealed, and empty references stay apart', async () => {
  const { db, conTelefono, traer, servicio, actividad, cerveza } = await mayoristaConCelulares();
  const [beto, caro] = [await conTelefono('preventista'), await conTelefono('preventista', 'Caro Sosa')];
  // Each broken answer gives 0 instead of an exception, so a pull can simply be tried later.
  for (const contestacion of ['corte', 'a medias', { estado: 500 }, { cuerpo: { pedidos: 3 } }] as const) {
    servicio.intervenir = () => contestacion;
    expect(await traerPedidos(db)).toBe(0);
  }
  const de = (nombre: string) =>
    beto.sellar({ cliente: { nombre }, items: [{ varianteId: cerveza, cantidad: 1 }] });
  const [sur, norte] = [await de('Bar Sur'), await de('Bar Norte')];
  // 1 and 2 are real messages without a usable reference. 3 is one phone's message under another's
  // link, whose key doesn't open it; 4 has four characters replaced; 5 names an unknown link and 6
  // holds no text. The last two entries have no number that could be acknowledged.
  const pedidos = [
    { id: 1, vinculoId: beto.id, ref: '', datos: sur },
    { id: 2, vinculoId: beto.id, datos: norte },
    { id: 3, vinculoId: caro.id, ref: 'ajeno', datos: sur },
    { id: 4, vinculoId: beto.id, ref: 'tocado', datos: `${sur.slice(0, 20)}AAAA${sur.slice(24)}` },
    { id: 5, vinculoId: 99, ref: 'x', datos: sur },
    { id: 6, vinculoId: beto.id, ref: 'x', datos: {} },
    { id: 'x', vinculoId: beto.id, ref: 'sin número', datos: sur },
    null,
  ];
  servicio.intervenir = ({ metodo }) => (metodo === 'GET' ? { cuerpo: { pedidos } } : undefined);
  // The same answer comes twice. Messages 1 and 2 must not be taken for each other for want of a
  // reference, nor be loaded a second time.
  await traer();
  await traer();
  expect(actividad('pedido')).toEqual([
    'Anotó el pedido N.º 1 de BAR SUR por $ 10,00',
    'Anotó el pedido N.º 2 de BAR NORTE por $ 10,00',
  ]);
  // Whatever has a number is acknowledged, even if it can't be opened, since another try would end
  // the same way.
  expect(servicio.llamadas.find((l) => l.camino.endsWith('/tomados'))?.cuerpo).toEqual({
    ids: [1, 2, 3, 4, 5, 6],
  });
});

test.each([
  ['the order', 'INSERT ON pedido_items'],
  ['its customer', 'INSERT ON clientes'],
  ["its customer's photo", 'INSERT ON adjuntos'],
])("a message is kept for the next pull when %s can't be written", async (_, que) => {
  const { db, conTelefono, traer, actividad, pedido, cerveza } = await mayoristaConCelulares();
  const beto = await conTelefono('preventista');
  // Customer, photo and order travel in one message, so a failure in any of the three tables has
  // to leave nothing of the others behind.
  await beto.mandar({
    cliente: { ref: 'a', nombre: 'Bar Sur', foto: fotoDe(9) },
    items: [{ varianteId: cerveza, cantidad: 1 }],
  });
  const reparar = fallar(db, que);
  expect((await traer()).cargados).toBe(0);
  // The retry gives one customer, one photo and one order. The name has no suffix and there is no
  // note, so the failed attempt left no customer to collide with; nor was it logged as a refusal,
  // which would have ended the message.
  reparar();
  expect((await traer()).cargados).toBe(1);
  expect(obtenerCliente(db, pedido(1).clienteId)).toMatchObject({ nombre: 'BAR SUR', notas: null });
  expect(
    ['cliente', 'adjunto', 'pedido_celular_rechazado', 'cliente_celular_rechazado'].flatMap(actividad),
  ).toEqual(['Agregó al cliente BAR SUR', 'Adjuntó Foto del local.jpg']);
});

test('a pull that a restore overtook takes nothing; the next one does, and tells the phone', async () => {
  const { db, conTelefono, servicio, almacen, cerveza } = await mayoristaConCelulares();
  const beto = await conTelefono('preventista');
  await beto.mandar({ clienteId: almacen, items: [{ varianteId: cerveza, cantidad: 1 }] });
  // An empty restore runs while the messages are on their way. The pull began on a database that
  // may have been replaced since, so it has to load nothing and leave the message at the service.
  servicio.intervenir = ({ camino }) =>
    camino.endsWith('/pedidos') ? conModoRestaurando(db, async () => undefined) : undefined;
  expect(await traerPedidos(db)).toBe(0);
  servicio.intervenir = () => undefined;
  expect(await traerPedidos(db)).toBe(1);
  // Polled, because the new catalogue may reach the service after `traerPedidos` has returned.
  await expect.poll(async () => (await beto.catalogo()).pedidos).toHaveLength(1);
});

test('after a restore, a phone linked since the copy goes on, and means nobody who got an id again', async () => {
  const { db, dueno, contratar, conTelefono, traer, almacen, cerveza, pedido, actividad } =
    await mayoristaConCelulares();
  const persona = await contratar('Beto Ruiz', { preventa: 'ver' });
  // At this point the first preseller exists but has no phone yet; the second preseller, the bar
  // and the wine come later. The restore therefore takes those away and keeps the first person.
  const copia = await copiaManual(dueno);
  const vinculo = await persona.post('/preventa', { tipo: 'preventista', pin: PIN_PROPIO });
  const beto = await telefonoDe<CatalogoPreventista>(vinculo.cuerpo.link);
  const nueva = await conTelefono('preventista', 'Caro Sosa');
  // Called before and after the restore with different names, to have the same ids given to other
  // things.
  const altas = (nombre: string, articulo: string) => [
    guardarCliente(db, null, { nombre }, AUTOR).id,
    unica(producto(db, articulo)),
  ];
  const [bar, vino] = altas('Bar Sur', 'Vino');
  await traer();
  // `generado` identifies the catalogue that the phone works from, and its orders send it back as
  // `segun`. This one is older than the restore.
  const { generado: segun } = await beto.catalogo();
  expect((await dueno.post('/copias/restaurar', copia)).estado).toBe(200);
  // The premise of what follows: the bar's and the wine's ids now belong to another customer and
  // another article.
  expect(altas('Bar Norte', 'Jabón')).toEqual([bar, vino]);

  const items = [cerveza, vino].map((varianteId) => ({ varianteId, cantidad: 1 }));
  // On the old catalogue, the bar's id no longer means the customer that the preseller chose, so
  // that order is refused. The one for `almacen`, which the copy had, is loaded without the wine.
  for (const clienteId of [bar, almacen]) await beto.mandar({ clienteId, items, segun });
  // The copy didn't have this person, so the refusal speaks of `alguien` and not of whoever may
  // hold the id now.
  await nueva.mandar({ clienteId: almacen, items, segun });
  expect((await traer()).cargados).toBe(1);
  expect(pedido(1)).toMatchObject({ clienteId: almacen, items: [{ varianteId: cerveza }] });
  expect(actividad('pedido_celular_rechazado')).toEqual([
    'No se pudo cargar un pedido que mandó BETO RUIZ desde el celular: La copia que se restauró no tenía a su cliente.',
    'No se pudo cargar un pedido que mandó alguien desde el celular: La copia que se restauró no tenía a esa persona.',
  ]);
  // With a catalogue made after the restore, the same ids mean what the shop has now, and the
  // order is accepted.
  await beto.mandar({ clienteId: bar, items, segun: (await beto.catalogo()).generado });
  expect((await traer()).cargados).toBe(1);
});

test("a phone's new customer is recognised by CUIT and name, or added under a free name to be reviewed", async () => {
  const { db, conTelefono, traer, servicio, almacen, actividad } = await mayoristaConCelulares();
  const beto = await conTelefono('preventista');
  // Stored with a space and a slash, so the phone's spellings match only if digits alone are
  // compared.
  actualizar(db, 'clientes', almacen, { documento: '20 12345678/6' });
  const nombre = 'Almacén Don José';
  const mismo = { id: almacen, celularRevisar: false };
  // Each row is what the phone sends and what the customer ends up as. CUIT and name together
  // identify a customer, whatever the case, accents and punctuation. The CUIT with another name
  // gives a new one, and so does the name alone: it gets the address added, or `(2)` once that
  // name is taken too. Day 9 of the visits is dropped.
  const casos = [
    [{ nombre: 'almacen "don jose".', documento: '20-12345678-6' }, mismo],
    [{ nombre, documento: '20123456786' }, mismo],
    [
      {
        nombre: 'Sucursal',
        documento: '20123456786',
        condicionIva: 1,
        dias: [2, 9],
        foto: fotoDe(9),
        ubicacion: TANDIL,
      },
      {
        documento: '20-12345678-6',
        condicionIva: 1,
        diasVisita: [2],
        ubicacion: TANDIL,
        preventistaId: beto.persona.id,
      },
    ],
    [
      { nombre, direccion: 'Paz 12' },
      { nombre: 'ALMACÉN DON JOSÉ - PAZ 12', condicionIva: 5, celularRevisar: true },
    ],
    [{ nombre: 'Almacen Don Jose', direccion: 'Paz 12' }, { nombre: 'ALMACEN DON JOSE (2)' }],
    [{ documento: '12.345.678' }, { nombre: 'CLIENTE SIN NOMBRE', documento: '12345678' }],
    [
      { nombre: 'Bar Sur', documento: '20123456780', condicionIva: 1 },
      {
        condicionIva: null,
        notas:
          'Cargado desde el celular. Revisá el CUIT y la condición frente al IVA (Responsable inscripto).',
      },
    ],
  ] as const;
  // The references `c0` to `c6` lead to the shop's ids through `nuevos` in the catalogue. In the
  // last row the CUIT fails its check digit: the weighted sum of its first ten digits is 148,
  // which leaves 5 when divided by 11, so it should end in 11 - 5 = 6 and not 0. The tax condition
  // then goes into the note instead of its field.
  for (const [i, [datos]] of casos.entries()) await beto.mandar({ cliente: { ref: `c${i}`, ...datos } });
  servicio.intervenir = sinAcuse;
  expect((await traer()).cargados).toBe(casos.length);
  await traer();

  const { nuevos = {} } = await beto.catalogo();
  expect(casos.map((_, i) => obtenerCliente(db, nuevos[`c${i}`] ?? 0))).toMatchObject(
    casos.map(([, queda]) => queda),
  );
  // Seven messages give five new customers, as two were recognised, and one photo. The repeated
  // pull added none.
  expect([actividad('cliente').length, actividad('adjunto').length]).toEqual([5, 1]);
});

test("a shop's photo and location are kept once, the photo as the main one", async () => {
  const { db, conTelefono, traer, servicio, almacen, actividad } = await mayoristaConCelulares();
  const caro = await conTelefono('chofer', 'Caro Sosa');
  const mandar = (datos: object) => caro.mandar({ datosCliente: { clienteId: almacen, ...datos } });
  // Base64 writes 3 bytes as 4 characters, so this many bytes fill the longest photo text
  // accepted.
  const bytesMax = (FOTO_ENVIADA_MAX * 3) / 4;
  // One character over the limit, and a location in the northern hemisphere: neither is kept, and
  // nothing is logged.
  await mandar({ foto: `${fotoDe(bytesMax)}A`, ubicacion: { lat: 40.4, lng: -3.7 } });
  // The type inside the photo's text is changed to html, which is refused although the size is
  // fine.
  await mandar({ foto: fotoDe(9).replace('jpeg', 'html') });
  await mandar({ foto: fotoDe(9), ubicacion: TANDIL });
  await mandar({ foto: fotoDe(bytesMax) });
  servicio.intervenir = sinAcuse;
  await traer();
  expect(actividad('cliente_celular_datos')).toEqual([
    'Guardó desde el celular la foto y la ubicación del local de ALMACÉN DON JOSÉ',
    'Guardó desde el celular la foto del local de ALMACÉN DON JOSÉ',
  ]);
  // The photos come again after the lost acknowledgement and must not be stored twice. The later
  // photo is the main one, and the earlier stays beside it.
  await traer();
  expect(listarAdjuntos(db, 'cliente', almacen)).toMatchObject([
    { tamano: bytesMax, principal: true },
    { tamano: 9, principal: false },
  ]);
  expect(obtenerCliente(db, almacen).ubicacion).toMatchObject(TANDIL);
});

/**
 * Puts a driver on the road with a sheet and gives the means to report on its first stop. `parada`
 * reads the sheet anew at each call, so it shows the present state, while `de` keeps the ids found
 * at the start.
 */
async function choferEnLaCalle() {
  const comercio = await mayoristaConCelulares();
  const caro = await comercio.conTelefono('chofer', 'Caro Sosa');
  const { id: hojaId } = comercio.enLaCalle(caro.persona.id);
  const parada = () => obtenerHoja(comercio.db, hojaId).lista[0];
  const de = { hojaId, paradaId: parada()?.id };
  const informar = (datos: object, creado?: string) => caro.mandar({ parada: { ...de, ...datos }, creado });
  return { ...comercio, caro, de, parada, informar };
}

test("a driver's report waits beside its stop, and settles it when the office confirms it", async () => {
  const c = await choferEnLaCalle();
  const creado = '2026-03-31T15:00:00.000Z';
  // Untidy data on purpose: extra blanks, 30 February as the day of payment and an empty CUIT.
  // They are kept as tidy text, today's date and null.
  const cheque = { banco: ' Nación ', numero: '77', pago: '2026-02-30', librador: 'josé  paz', cuit: '' };
  // 2999.6 is rounded to 3000, which with the cheque's 5000 makes the $ 80,00 of the activity
  // entry.
  const cobros = [
    { medio: 'cheque', importeCentavos: 5000, cheque },
    { medio: 'oro', importeCentavos: 2999.6 },
  ];
  const vuelven = [{ itemId: c.parada()?.items[0]?.id, cantidad: 2, motivo: 'roto' }];
  await c.informar({ resultado: 'parcial', cobros, vuelven }, creado);
  // Another driver reports on the same stop. The sheet isn't theirs, so the pull counts one
  // report, and this one is only mentioned in the log.
  const otro = await c.conTelefono('chofer', 'Dani Luna');
  await otro.mandar({ parada: { ...c.de, resultado: 'no_entregado' } });
  expect(await c.traer()).toEqual({ cargados: 0, informes: 1 });
  expect(c.actividad('informe_chofer')).toEqual([
    'Anotó desde el celular la parada de ALMACÉN DON JOSÉ (hoja N.º 1): entregado en parte, cobró $ 80,00. Falta confirmarlo en Reparto.',
  ]);
  // Until the office confirms, the customer still owes the whole 10 000.
  expect([c.deuda(), c.parada()?.informe?.cobros[0]?.cheque]).toEqual([
    10_000,
    {
      tipo: 'fisico',
      banco: 'Nación',
      numero: '77',
      pago: dentroDe(0),
      librador: 'JOSÉ PAZ',
      cuit: null,
      importeCentavos: 5000,
    },
  ]);

  await c.dueno.post(`/reparto/${c.de.hojaId}/paradas/${c.de.paradaId}/confirmar-celular`);
  // 8000 paid and two units returned at 1000 each settle the 10 000. Stock reads 90, without those
  // two, because goods returned as `roto` don't go back on sale.
  expect([c.deuda(), c.stock(c.cerveza)]).toEqual([0, 90]);
  await c.traer();
  expect((await c.caro.catalogo()).hojas[0]?.paradas[0]).toMatchObject({
    rendida: 'parcial',
    cobrado: 8000,
    informe: { resultado: 'parcial', cobrado: 8000, fecha: creado },
  });
  // The same goods and money, but they can be sold again.
  const sanos = vuelven.map((vuelve) => ({ ...vuelve, motivo: 'no_quiso' }));
  await c.informar({ resultado: 'parcial', cobros, vuelven: sanos }, '2026-03-31T16:00:00.000Z');
  await c.traer();
  expect(c.parada()?.correccion?.vuelven).toEqual(sanos);
  expect(c.registrado().filter((linea) => linea.includes('no se guardó: la hoja no es suya'))).toHaveLength(
    1,
  );
});

test('what a driver corrects is fetched before the office confirms, and no correction is lost later', async () => {
  const c = await choferEnLaCalle();
  const camino = `/reparto/${c.de.hojaId}/paradas/${c.de.paradaId}`;
  const confirmar = (fecha?: string) => c.dueno.post(`${camino}/confirmar-celular`, { fecha });
  const [antes, despues, alFinal] = [15, 16, 17].map((hora) => `2026-03-31T${hora}:00:00.000Z`);
  const cobro = (importeCentavos: number) => ({
    resultado: 'entregado',
    cobros: [{ medio: 'efectivo', importeCentavos }],
  });
  await c.informar({ resultado: 'no_entregado' }, antes);
  await c.traer();
  // Stays at the service without a pull, so the office is about to confirm a report that the
  // driver has already changed.
  await c.informar(cobro(9000), despues);
  // `fecha` names the report that the office looked at. Confirming fetches what waits, finds a
  // newer one and refuses, so that nothing is settled on figures nobody has seen.
  expect((await confirmar(antes)).cuerpo).toMatchObject({
    error: { mensaje: 'CARO SOSA acaba de corregir esa parada.' },
  });
  // With the newest date it goes through: 9000 paid leaves 1000 of the debt.
  const { cambio } = await confirmar(despues);
  expect(c.deuda()).toBe(1000);

  // Once the stop is settled, a report no longer waits as `informe` but as `correccion`, and the
  // phone goes on seeing the 9000 that was settled.
  await c.informar(cobro(10_000), alFinal);
  expect((await c.traer()).informes).toBe(1);
  expect(c.parada()).toMatchObject({ informe: null, correccion: cobro(10_000) });
  expect(resumenReparto(c.db).corregidas).toBe(1);
  expect((await c.caro.catalogo()).hojas[0]?.paradas[0]).toMatchObject({
    rendida: 'entregado',
    cobrado: 9000,
  });

  // Only what was looked at is done with, also when it comes again.
  await c.dueno.post(`${camino}/correccion-vista`, { fecha: despues });
  expect(c.parada()?.correccion).toMatchObject(cobro(10_000));
  await c.dueno.post(`${camino}/correccion-vista`, { fecha: alFinal });
  await c.informar(cobro(10_000), alFinal);
  await c.traer();
  expect([c.parada()?.correccion, resumenReparto(c.db).corregidas]).toEqual([null, 0]);
  // Undoing the settlement reopens the stop. Confirming then takes the driver's last report, of 10
  // 000, which clears the debt and leaves nothing to correct.
  await c.dueno.deshacer(cambio);
  await confirmar();
  expect([c.deuda(), c.parada()?.correccion]).toEqual([0, null]);
});

test("a correction says whether its stop's settlement can still be undone, once the till was closed", async () => {
  const { db, dueno, caro, enLaCalle, traer } = await choferEnLaCalle();
  // Delivered without payment, delivered with a transfer, and not delivered; each is settled on a
  // sheet of its own before the till is closed.
  const casos = [
    { resultado: 'entregado' },
    { resultado: 'entregado', cobros: [{ medio: 'transferencia', importeCentavos: 500 }] },
    { resultado: 'no_entregado' },
  ];
  const rendidas = [];
  for (const rendicion of casos) {
    const { id: hojaId, lista } = enLaCalle(caro.persona.id);
    const camino = `/reparto/${hojaId}/paradas/${lista[0]?.id}/rendir`;
    rendidas.push({ hojaId, paradaId: lista[0]?.id, cambio: (await dueno.post(camino, rendicion)).cambio });
  }
  await dueno.post('/caja/cerrar', { contadoCentavos: 0 });
  for (const { cambio, ...parada } of rendidas) {
    const cobros = [{ importeCentavos: 700 }];
    await caro.mandar({ parada: { ...parada, resultado: 'entregado', cobros } });
    await traer();
    // Read before the undo is tried, as it has to foretell the outcome: 400 when `cajaContada` is
    // set, 200 when it isn't.
    const cajaContada = obtenerHoja(db, parada.hojaId).lista[0]?.cajaContada;
    expect((await dueno.deshacer(cambio)).estado).toBe(cajaContada ? 400 : 200);
  }
  // Only the first stop went back to `pendiente`; the undo of the other two was refused and their
  // results stand.
  expect(rendidas.map(({ hojaId }) => obtenerHoja(db, hojaId).lista[0]?.resultado)).toEqual([
    'pendiente',
    'entregado',
    'no_entregado',
  ]);
});

test("the sheet goes by the driver's last word, in whatever order and however often reports come", async () => {
  const { db, dueno, caro, enLaCalle, traer } = await choferEnLaCalle();
  // Made at 10, 11 and 12 o'clock. `deVuelta` says the same as `primero` but later, so it takes
  // back what `otro` corrected.
  const [primero, otro, deVuelta] = [9000, 10_000, 9000].map((importeCentavos, i) => ({
    creado: `2026-03-31T1${i}:00:00.000Z`,
    resultado: 'entregado',
    cobros: [{ medio: 'efectivo', importeCentavos }],
  }));
  // `antes` arrives before the office settles and `despues` after it; `queda` is the correction
  // that must remain. The office settles on the content of `primero` each time, so only a last
  // word that differs from it leaves one. Last means by `creado`: in the third row `otro` arrives
  // after `deVuelta` but is older, and nothing remains.
  const casos = [
    { antes: [primero], despues: [otro], queda: otro },
    { antes: [primero], despues: [otro, deVuelta], queda: null },
    { antes: [primero], despues: [deVuelta, otro], queda: null },
    { antes: [], despues: [otro, deVuelta, otro], queda: null },
    { antes: [otro], despues: [primero], queda: null },
    // They came while the office was typing.
    { antes: [otro], vista: null, despues: [], queda: otro },
    { antes: [otro, deVuelta], vista: otro?.creado, despues: [], queda: null },
  ];
  for (const { antes, vista, despues, queda } of casos) {
    const { id: hojaId, lista } = enLaCalle(caro.persona.id);
    const paradaId = lista[0]?.id;
    const llegan = async (informes: readonly (typeof primero)[]) => {
      // Sent one by one, to reach the service in the array's order, and then taken in a single
      // pull.
      for (const informe of informes)
        await caro.mandar({ parada: { hojaId, paradaId, ...informe }, creado: informe?.creado });
      await traer();
    };
    await llegan(antes);
    // `vista` is the date of the report that the office had before it. Null means that there was
    // none, so a waiting `otro` remains as a correction; left out, the waiting report counts as
    // dealt with, as in the fifth row.
    await dueno.post(`/reparto/${hojaId}/paradas/${paradaId}/rendir`, { ...primero, vista });
    await llegan(despues);
    // With no correction expected, both sides are undefined.
    expect(obtenerHoja(db, hojaId).lista[0]?.correccion?.fecha).toBe(queda?.creado);
  }
});

test('a report is read within its limits, and replaces the one before', async () => {
  const { informar, traer, parada } = await choferEnLaCalle();
  // Zero, the huge amount and the text are dropped. Of the four that remain the first three are
  // kept: 4, 5 and 6.
  const importes = [0, 100_000_000_000, 'x', 4, 5, 6, 7].map((importeCentavos) => ({ importeCentavos }));
  // Pairs of what is sent and what is kept. `roto` is no reason for not delivering and becomes
  // `cerrado`; 1.23456 is rounded to 1.235 and the reason `?` becomes `no_quiso`. `constructor` is
  // a property that plain objects inherit, so a careless lookup would accept it as a result; it
  // has to come out as `entregado`.
  const casos = [
    [
      { resultado: 'no_entregado', motivo: 'roto', vuelven: [{}] },
      { resultado: 'no_entregado', motivo: 'cerrado' },
    ],
    [
      { resultado: 'no_entregado', motivo: 'sin_plata' },
      { resultado: 'no_entregado', motivo: 'sin_plata' },
    ],
    [
      {
        resultado: 'parcial',
        vuelven: [{ itemId: 1, cantidad: 1.23456, motivo: '?' }, { itemId: 0, cantidad: 1 }, 3],
      },
      { resultado: 'parcial', vuelven: [{ itemId: 1, cantidad: 1.235, motivo: 'no_quiso' }] },
    ],
    [
      { resultado: 'constructor', cobros: importes, notas: ' Volver ' },
      {
        resultado: 'entregado',
        notas: 'Volver',
        cobros: importes.slice(3, 6).map((c) => ({ ...c, medio: 'efectivo' })),
      },
    ],
  ] as const;
  for (const [anotado, queda] of casos) {
    // `recién` is no date, so the report must get a usable one, ending in `Z`. The same stop is
    // used throughout, and `toEqual` would show values left over from the row before.
    await informar(anotado, 'recién');
    await traer();
    expect(parada()?.informe).toEqual({
      cobros: [],
      chofer: 'CARO SOSA',
      fecha: expect.stringMatching(/Z$/),
      ...queda,
    });
  }
});

test("a report that had to come again doesn't write over its own correction", async () => {
  const { db, informar, traer, parada } = await choferEnLaCalle();
  await informar({ resultado: 'no_entregado' }, '2026-03-31T15:00:00.000Z');
  await informar({ resultado: 'entregado' }, '2026-03-31T16:00:00.000Z');
  // Only the first report's write fails: the condition looks for `no_entregado` in the new value,
  // which the second one, with `entregado`, doesn't contain.
  const reparar = fallar(db, 'UPDATE ON hoja_paradas', "NEW.informe_chofer LIKE '%no_entregado%'");
  await traer();
  reparar();
  // The first report comes again, now after the one that corrected it. Its earlier `creado` has to
  // keep it from taking that one's place.
  await traer();
  expect(parada()?.informe?.resultado).toBe('entregado');
});
