/*
 * Checks an order from its entry to its delivery, annulment and undo through the functions that
 * the program itself calls, with SQL only to set the stage. Each test but the first starts from
 * its own `mayorista()`, which hands over the database, some products and helpers such as `pedir`
 * and `deshacer`. Within a test the steps build on each other: order numbers, debts and the newest
 * change depend on what ran before, so moving a line alters the figures after it. Amounts are in
 * cents, and a plain `pedir()` comes to 10.000: ten beers at 1.000. Refusals are compared by their
 * text.
 */
import { expect, test } from 'vitest';
import { AUTOR, TODAS } from '#pruebas/catalogo.ts';
import { cliente, movimiento } from '#pruebas/clientes.ts';
import { EMPLEADO, JEFA, mayorista } from '#pruebas/distribucion.ts';
import { vender } from '#pruebas/ventas.ts';
import { proximoDiaEntrega } from '#shared/distribuidora.ts';
import { dentroDe } from '#shared/formato.ts';
import { borrarLista } from '../../catalogo/catalogos.ts';
import { guardarAjuste } from '../../nucleo/ajustes.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { anularVenta } from '../../ventas/anular.ts';
import { guardarHoja } from '../reparto/hojas.ts';
import { comprometido, comprometidoDe } from './comprometido.ts';
import { entregarPedido, receptorDeCliente } from './entregar.ts';
import { autorizarPedido, cancelarPedido, guardarPedido } from './guardar.ts';
import {
  etapasPedidos,
  exportarPedidos,
  type FiltroPedidos,
  listarPedidos,
  resumenPedidos,
} from './lista.ts';
import { cambiarEtapaPedido, exportarArmado, prepararPedidos } from './preparar.ts';

/**
 * The refusal of an undo when a newer change of the same order is still in place.
 */
const SE_CAMBIO =
  'El pedido se cambió después de esto. Para volver atrás, deshacé primero los cambios más nuevos de la lista.';

// The 27th is a Sunday, so both Saturday the 26th and the Sunday itself give Monday the 28th. The
// hour is 23:30 local time because reading the day in UTC would already give the next one west of
// Greenwich.
test('nobody delivers on a Sunday', () => {
  const dias = ['2026-12-23', '2026-12-25', '2026-12-26', '2026-12-27'];
  expect(dias.map((dia) => proximoDiaEntrega(new Date(`${dia}T23:30`)))).toEqual([
    '2026-12-24',
    '2026-12-26',
    '2026-12-28',
    '2026-12-28',
  ]);
});

// The default order's ten beers stay in play all through: they are committed, they lower what is
// free, and they are picked together with the packs.
test('packs count as their units when committed, short and picked, beside what online stores sold', () => {
  const { db, cerveza, pack, queso, pedir } = mayorista();
  // Only the five packs of the first sale should count. Its other line has no product of ours, and
  // the second sale is already dispatched, so its 7 beers are out.
  db.exec(`
    INSERT INTO ventas_online (id, tienda, ext_id, numero, comprador, fecha, estado, total_centavos, creado, actualizado)
      VALUES (1, 'tiendanube', '1', '1', '', '', 'preparada', 0, '', ''), (2, 'tiendanube', '2', '2', '', '', 'despachada', 0, '', '');
    INSERT INTO ventas_online_items (venta_online_id, variante_id, nombre_tienda, cantidad, precio_centavos)
      VALUES (1, ${pack}, '', 5, 0), (1, NULL, '', 9, 0), (2, ${cerveza}, '', 7, 0)`);
  // A cancelled order must commit nothing: its ten beers would otherwise make the 106 below 116.
  cancelarPedido(db, pedir().id, '', AUTOR);
  const otro = pedir();
  const items = [
    { varianteId: queso, cantidad: 2.5 },
    { varianteId: pack, cantidad: 3 },
  ];
  const { id, faltantes } = pedir({ items });

  // Three packs of 12 ask for 36. Of the 100 in stock, 60 are held by the online sale and 10 by
  // the other order, which leaves 30.
  expect(faltantes).toEqual([{ varianteId: cerveza, nombre: 'Cerveza', pide: 36, libre: 30 }]);
  // Beer is 60 sold online, 10 loose and 36 in packs. The pack has no entry of its own, since its
  // units are charged to the beer.
  expect(comprometido(db)).toEqual(
    new Map([
      [cerveza, 106],
      [queso, 2.5],
    ]),
  );
  expect(comprometidoDe(db, [pack, queso])).toEqual({ [queso]: 2.5 });
  const paraArmar = exportarArmado(db, [id, otro.id]);
  // A `numero` column would tell whoever picks 2,5 kg to pick 3.
  expect(paraArmar.formatos?.filter((formato) => formato === 'numero')).toHaveLength(1);
  // The first column, the code, is dropped. Both orders add up to 46 beers, which are 3 packs of
  // 12 and 10 loose; the cheese comes in no pack, so those cells are null and not 0.
  expect(paraArmar.filas.map((f) => f.slice(1))).toEqual([
    ['Producto', 'Bultos', 'Por bulto', 'Sueltas', 'Total en unidades', 'Stock'],
    ['Cerveza', 3, 12, 10, 46, 100],
    ['Queso', null, null, 2.5, 2.5, 20],
  ]);
});

// Each case gives the data, a piece of the message expected and, when it matters, who tries it.
// The price, discount and list cases are tried by the employee, because there the permission is
// what refuses.
test('what an order refuses', () => {
  const { db, cerveza, queso, pedir, rechaza } = mayorista();
  db.exec(`INSERT INTO listas_precio (id, nombre) VALUES (50, 'Amigos')`);
  // One beer, with whatever the case changes laid over it, so that a single field is wrong at a
  // time. In the case of two at 6e10 the price passes by itself, and it is the line's 1,2e11 that
  // is refused.
  const con = (renglon: Campos) => ({ items: [{ varianteId: cerveza, cantidad: 1, ...renglon }] });
  const casos: [Campos, string, typeof JEFA?][] = [
    [{ clienteId: 'x' }, 'Elegí el cliente del pedido. Con F9'],
    [{ clienteId: 99 }, 'No encontramos ese cliente.'],
    [{ items: [] }, 'El pedido está vacío.'],
    [
      { items: Array(301).fill({ varianteId: cerveza, cantidad: 1 }) },
      'El pedido tiene demasiados renglones.',
    ],
    [{ items: [null] }, 'No encontramos ese {producto}.'],
    [con({ cantidad: 2.5 }), 'Cerveza se vende por unidad.'],
    [con({ varianteId: queso, cantidad: 0.0004 }), 'Revisá la cantidad de Queso.'],
    [con({ cantidad: 2, precioCentavos: 6e10 }), 'Revisá la cantidad de Cerveza.'],
    [con({ precioCentavos: 1e11 + 1 }), 'Revisá el precio de Cerveza.'],
    [con({ descuentoCentavos: {} }), 'Revisá el descuento de Cerveza.'],
    [con({ precioCentavos: 900 }), 'No tenés permiso para cambiar el precio de Cerveza.', EMPLEADO],
    [con({ descuentoCentavos: 1 }), 'No tenés permiso para hacer descuentos.', EMPLEADO],
    [{ listaId: 50 }, 'No tenés permiso para elegir otra lista de precios.', EMPLEADO],
    [{ entrega: dentroDe(-1) }, 'La fecha de entrega ya pasó.'],
    [{ preventistaId: 9 }, 'Ese preventista ya no está.'],
  ];
  for (const [datos, dice, quien] of casos) expect(rechaza(() => pedir(datos, quien))).toContain(dice);
  // A day that isn't in the calendar is no error: the order takes the next delivery day, as if
  // none had been given.
  expect(pedir({ entrega: '2099-02-30' }).entrega).toBe(proximoDiaEntrega());
});

test('a preseller who left keeps the orders they took, and gets no others', () => {
  const { db, pedir, rechaza } = mayorista();
  db.exec(`UPDATE clientes SET preventista_id = ${AUTOR}`);
  // The first order takes its preseller from the customer. An explicit null in the second wins
  // over the customer's, so it starts with nobody.
  const [suyo, deNadie] = [pedir().id, pedir({ preventistaId: null }).id];
  db.exec('UPDATE usuarios SET activo = 0');
  // Neither an unrelated edit nor sending back the same preseller, here as text the way a form
  // would, may fail or drop the one who left.
  for (const datos of [{ notas: 'Tocar timbre' }, { preventistaId: String(AUTOR) }])
    expect(guardarPedido(db, suyo, datos, JEFA).preventista).toBe('ANA');
  // The customer still points to the preseller who left, but a new order doesn't inherit them.
  // Naming them on an order that wasn't theirs is refused.
  expect(pedir().preventista).toBeNull();
  expect(rechaza(() => guardarPedido(db, deNadie, { preventistaId: AUTOR }, JEFA))).toBe(
    'Ese preventista ya no está.',
  );
});

test("an order takes its customer's list, and its prices survive a rise until it is delivered", () => {
  const { db, cerveza, almacen, pedir, pedido: leer, deuda } = mayorista();
  guardarAjuste(db, 'rubro', 'distribuidora');
  db.exec(`
    INSERT INTO listas_precio (id, nombre) VALUES (50, 'Mayorista');
    INSERT INTO precios (producto_id, lista_id, precio_centavos) VALUES (1, 50, 800);
    UPDATE clientes SET lista_id = 50, preventista_id = ${AUTOR} WHERE id = ${almacen}`);
  // The customer's list gives 800 for each beer, so ten come to 8.000 and not to the usual 10.000.
  const { id, ...pedido } = pedir({}, EMPLEADO);
  expect(pedido).toMatchObject({ lista: 'Mayorista', preventista: 'ANA', totalCentavos: 8000 });
  db.exec('UPDATE precios SET precio_centavos = 950');
  // The employee may send 800 although the list now says 950, since that is the price the order
  // already had. Five at 800 are 4.000.
  const items = [{ varianteId: cerveza, cantidad: 5, precioCentavos: 800 }];
  expect(guardarPedido(db, id, { items }, EMPLEADO).totalCentavos).toBe(4000);
  // Taken after the rise, this one is priced at 950 each. It stays open while the list is switched
  // off and then deleted.
  const otro = pedir({}, EMPLEADO).id;
  entregarPedido(db, id, {}, EMPLEADO, TODAS);
  expect(deuda()).toBe(4000);

  // As at the till, where nobody pays by a list then.
  guardarAjuste(db, 'funciones_apagadas', ['listas_por_cliente']);
  expect(pedir({}, EMPLEADO)).toMatchObject({ lista: null, totalCentavos: 10_000 });
  guardarAjuste(db, 'funciones_apagadas', []);

  borrarLista(db, 50);
  // What the screen adds to it costs what it does without a list.
  expect(leer(otro)).toMatchObject({ lista: 'Mayorista', listaId: null });
  expect(pedir({}, EMPLEADO)).toMatchObject({ lista: null, totalCentavos: 10_000 });
  const sumado = [
    { varianteId: cerveza, cantidad: 10, precioCentavos: 950 },
    { varianteId: cerveza, cantidad: 1 },
  ];
  // The ten that were there keep their 950 and the one added has no list left, so it costs 1.000:
  // 9.500 + 1.000.
  expect(guardarPedido(db, otro, { items: sumado }, EMPLEADO).totalCentavos).toBe(10_500);
  entregarPedido(db, otro, {}, EMPLEADO, TODAS);
  // The 4.000 of the first delivery plus these 10.500.
  expect(deuda()).toBe(14_500);
});

test('the limit counts the debt and the other open orders; consent holds for one customer, up to its amount', () => {
  const { db, cerveza, pedir, dicho, rechaza } = mayorista();
  // The bar's limit of one cent makes any order of it wait for consent.
  const [kiosco, bar] = [cliente(db, 'KIOSCO', { tope: 25_000 }), cliente(db, 'BAR', { tope: 1 })];
  movimiento(db, kiosco, new Date(), 10_000);
  expect(pedir({ clienteId: kiosco }).estado).toBe('armar');
  // Debt 10.000, the open order 10.000 and this one 10.000 pass the limit of 25.000 by 5.000.
  // Asking to authorize does nothing for an employee without the permission: the order is saved
  // all the same, but waits.
  const { id, estado, pasaTopeCentavos } = pedir({ clienteId: kiosco, autorizar: true }, EMPLEADO);
  expect([estado, pasaTopeCentavos]).toEqual(['espera', 0]);
  expect(dicho()).toBe(
    'Anotó el pedido N.º 2 de KIOSCO por $ 100,00 (pasa el tope por $ 50,00: requiere autorización)',
  );
  expect(rechaza(() => autorizarPedido(db, id, {}, EMPLEADO))).toContain(
    'No tenés permiso para autorizarlo.',
  );
  expect(rechaza(() => prepararPedidos(db, { ids: [id] }, JEFA))).toContain('N.º 2 requiere autorización.');
  const { autorizado } = autorizarPedido(db, id, {}, JEFA);

  // Saves the same order with that many beers, as somebody who may authorize. Without `autorizar`
  // it only keeps or loses the consent given before.
  const cambiar = (cantidad: number, datos: Campos = {}) =>
    guardarPedido(db, id, { items: [{ varianteId: cerveza, cantidad }], ...datos }, JEFA);
  // Eight beers pass the limit by 3.000, within the 5.000 that was consented, so the consent
  // stays.
  expect(cambiar(8)).toMatchObject({ estado: 'armar', autorizado });
  // Nine pass it by 4.000. That is under the first 5.000, yet the order waits again, because
  // saving it with eight lowered what the consent covers.
  expect(cambiar(9)).toMatchObject({ estado: 'espera', autorizado: null });
  expect(cambiar(9, { autorizar: true }).estado).toBe('armar');
  expect(dicho()).toContain('(pasa el tope por $ 40,00; autorizó quien lo cargó)');
  expect(cambiar(9, { clienteId: bar })).toMatchObject({ estado: 'espera', autorizado: null });
  // Back with the first customer, the consent isn't revived, nor is it needed: 10.000 + 10.000 +
  // 5.000 is exactly the limit, which doesn't count as passing it.
  expect(cambiar(5, { clienteId: kiosco })).toMatchObject({ estado: 'armar', autorizado: null });
});

test('preparing trims what was short with its discount, all of the batch or none', () => {
  const { db, cerveza, queso, pack, pedir, pedido, dicho, deshacer, rechaza } = mayorista();
  const otro = pedir();
  const { id, items } = pedir({
    notas: 'Por el fondo',
    items: [
      { varianteId: cerveza, cantidad: 10, descuentoCentavos: 1000 },
      { varianteId: queso, cantidad: 2.5, descuentoCentavos: 99_999 },
      { varianteId: pack, cantidad: 1 },
    ],
  });
  // Quantities go by the position of the line. `otro` comes first in the batch with nothing typed,
  // so it is prepared whole before the second order can fail.
  const preparar = (...cantidades: unknown[]) =>
    prepararPedidos(
      db,
      { ids: [otro.id, id], preparado: Object.fromEntries(items.map((r, i) => [r.id, cantidades[i]])) },
      JEFA,
    );
  expect(rechaza(() => preparar(11))).toBe('Revisá cuánto se preparó de Cerveza. Entre 0 y 10.');
  expect(rechaza(() => preparar(1.5))).toContain('Cerveza se vende por unidad.');
  // Null and an empty text count as nothing found; only a quantity left out means the whole line.
  expect(rechaza(() => preparar(0, null, ''))).toContain('Del pedido N.º 2 no se preparó nada.');

  // It works after three refusals only if `otro` went back to be prepared each time, which is what
  // shows that a failed batch leaves nothing done.
  preparar(4, 1.25, 0);
  expect(dicho()).toBe('Preparó 2 pedidos (N.º 1, 2)');
  // Four of ten beers keep 400 of their 1.000 discount: 4.000 - 400 = 3.600. The cheese's discount
  // exceeds its price, so the line stops at 0 instead of going negative. The pack, of which none
  // was found, is no longer a line.
  expect(pedido(id)).toMatchObject({
    estado: 'preparado',
    totalCentavos: 3600,
    items: [
      { cantidad: 4, descuentoCentavos: 400 },
      { cantidad: 1.25, totalCentavos: 0 },
    ],
    notas:
      'Por el fondo · Faltó: Cerveza (pidió 10, se preparó 4); Queso (pidió 2,5, se preparó 1,25); Cerveza x12 (pidió 1, se preparó 0)',
  });
  // One undo has to bring back the deleted line, the quantities, the total and the notes as they
  // were.
  deshacer();
  expect(pedido(id)).toMatchObject({
    estado: 'armar',
    totalCentavos: 20_000,
    notas: 'Por el fondo',
    renglones: 3,
  });
});

test('an undo waits for the later changes of its order, and newest first all of them go', () => {
  const { db, pedir, pedido, ultimoCambio, deshacer, rechaza } = mayorista();
  const { id } = pedir();
  // Each step gives the id of the change that it logged. The first does nothing, so that it picks
  // up the creation made just above. Steps 2 and 4 leave the order at the same stage, so the stage
  // alone can't tell that something came between.
  const cambios = [
    () => undefined,
    () => guardarPedido(db, id, { notas: 'Temprano' }, JEFA),
    () => prepararPedidos(db, { ids: [id] }, JEFA),
    () => cambiarEtapaPedido(db, id, 'retira', JEFA),
    () => cambiarEtapaPedido(db, id, 'preparado', JEFA),
    () => guardarHoja(db, null, { pedidos: [id] }, AUTOR),
  ].map((cambiar) => {
    cambiar();
    return ultimoCambio();
  });
  expect(rechaza(() => deshacer(cambios[2]))).toContain(
    'el pedido N.º 1 ya siguió su camino. Sacalo de la hoja',
  );
  expect(rechaza(() => deshacer(cambios[4]))).toBe(SE_CAMBIO);
  expect(rechaza(() => cambiarEtapaPedido(db, id, 'retira', JEFA))).toContain(
    'está en la hoja de ruta N.º 1.',
  );
  // The route sheet goes first, as the newest. Of those left, all but the last must be refused
  // until the ones after them are undone.
  deshacer(cambios.pop());
  for (const cambio of cambios.slice(0, -1)) expect(rechaza(() => deshacer(cambio))).toBe(SE_CAMBIO);
  for (const cambio of cambios.toReversed()) deshacer(cambio);
  // Undoing the creation removes the order, but its number isn't given out again: the next one is
  // 2.
  expect(rechaza(() => pedido(id))).toContain('No encontramos ese pedido.');
  expect(pedir().numero).toBe(2);
});

test('a partial delivery follows its sale through the annulment and back, unless the order went on', () => {
  const { db, cerveza, queso, pedir, pedido, stock, deuda, ultimoCambio, deshacer, rechaza } = mayorista();
  const { id, items } = pedir({
    items: [
      { varianteId: cerveza, cantidad: 5, descuentoCentavos: 500 },
      { varianteId: queso, cantidad: 1 },
    ],
  });
  const creacion = ultimoCambio();
  // Only the beer is stated, 3 of 5. The cheese isn't mentioned, so it is delivered whole.
  const entrega = { cantidades: { [items[0]?.id ?? 0]: 3 } };
  // The order's discount goes into the sale, so whoever delivers needs the permission for
  // discounts too.
  expect(rechaza(() => entregarPedido(db, id, entrega, EMPLEADO, TODAS))).toContain('hacer descuentos');
  const { venta, pedido: entregado } = entregarPedido(db, id, entrega, JEFA, TODAS);
  expect(entregado).toMatchObject({ estado: 'parcial', items: [{ entregada: 3 }, { entregada: 1 }] });
  // Three beers with 300 of the 500 discount are 2.700, and the cheese adds 5.000. Stock moves on
  // delivery: 100 - 3.
  expect([venta.notas, venta.pedido, deuda(), stock(cerveza)]).toEqual([
    'Pedido N.º 1',
    { id, numero: 1 },
    7700,
    97,
  ]);
  expect(rechaza(() => entregarPedido(db, id, {}, JEFA, TODAS))).toBe(
    'El pedido ya está entregado en parte.',
  );
  expect(rechaza(() => deshacer(creacion))).toContain('el pedido ya se entregó. Anulá primero');

  anularVenta(db, venta.id, '', AUTOR);
  const anulacion = ultimoCambio();
  // It comes back as prepared, although nobody had prepared it before it was delivered.
  expect(pedido(id)).toMatchObject({
    estado: 'preparado',
    ventaId: null,
    items: [{ entregada: null }, { entregada: null }],
  });
  // This edit replaces what the annulment left, so restoring the sale would no longer match the
  // order. Undoing the edit first clears the way.
  guardarPedido(db, id, { items: [{ varianteId: queso, cantidad: 2 }] }, JEFA);
  expect(rechaza(() => deshacer(anulacion))).toBe(
    'No se puede deshacer: el pedido ya se entregó en otra venta o se cambió.',
  );
  deshacer();
  deshacer(anulacion);
  expect(pedido(id)).toMatchObject({
    estado: 'parcial',
    ventaId: venta.id,
    items: [{ entregada: 3 }, { entregada: 1 }],
  });
});

test('a sale at the till delivers the order in full, once', () => {
  const { db, cerveza, preparado, pedido, rechaza } = mayorista();
  const pedidoId = preparado();
  cambiarEtapaPedido(db, pedidoId, 'retira', JEFA);
  // It charges 9 of the 10 ordered, yet the order is closed with its 10 as delivered: the till
  // settles the order and doesn't compare quantities.
  const cobrar = () => vender(db, { pedidoId, items: [{ varianteId: cerveza, cantidad: 9 }] });
  const venta = cobrar();
  expect(pedido(pedidoId)).toMatchObject({
    estado: 'entregado',
    ventaId: venta.id,
    items: [{ entregada: 10 }],
  });
  expect(rechaza(cobrar)).toContain('Ese pedido ya se entregó o se canceló.');
});

test('an invoice names the customer by the document that it has', () => {
  const { db, almacen } = mayorista();
  const con = (documento: string) => {
    db.exec(`UPDATE clientes SET documento = '${documento}'`);
    return receptorDeCliente(db, almacen);
  };
  // The digits decide, without dots or dashes: eleven go as type 80 and eight as type 96. A text
  // that is no document gives no receiver at all.
  expect(['20-12345678-6', '12.345.678', 's/d'].map(con)).toMatchObject([
    { docTipo: 80, docNro: '20123456786' },
    { docTipo: 96, docNro: '12345678', condicionIva: 5 },
    undefined,
  ]);
});

test('lists and counters by stage', () => {
  const { db, pedir, preparado } = mayorista();
  const bar = cliente(db, 'BAR', { tope: 1 });
  db.exec(`UPDATE clientes SET zona = 'Sur' WHERE id = ${bar}`);
  // Order 1 waits for consent because of the bar's limit, though it is for today.
  pedir({ clienteId: bar, entrega: dentroDe(0) });
  // A new order can't have a day that passed, so order 2 is taken first and moved back afterwards.
  guardarPedido(db, pedir().id, { entrega: dentroDe(-2) }, JEFA);
  preparado({ entrega: dentroDe(0) });
  guardarHoja(db, null, { pedidos: [preparado()] }, AUTOR);
  entregarPedido(db, pedir().id, {}, JEFA, TODAS);
  // Order 6. The reason is trimmed, its double spaces are joined, and it is added after the note
  // that was there.
  expect(
    cancelarPedido(db, pedir({ notas: 'Urgente', entrega: dentroDe(9) }).id, ' no  abre ', AUTOR).notas,
  ).toBe('Urgente · Cancelado: no abre');
  db.exec(`UPDATE pedidos SET origen = 'celular' WHERE id IN (3, 5)`);

  // Orders 3 and 1 share the day, and zone and customer decide before the number. `constructor` is
  // a name that every object inherits, not a view, so it lists every state. `ayer` is no day, so
  // it sets no lower bound and order 2 stays in.
  const casos: [FiltroPedidos, number[]][] = [
    [{}, [2, 3, 1, 4]],
    [{ ver: 'preparados' }, [3]],
    [{ ver: 'hoja' }, [4]],
    [{ ver: 'cerrados' }, [6, 5]],
    [{ ver: 'constructor', ids: [6, 1] }, [1, 6]],
    [{ q: 'almacen don', hasta: dentroDe(0), desde: 'ayer' }, [2, 3]],
    [{ zona: 'Sur' }, [1]],
    [{ ver: 'todos', celular: true }, [5, 3]],
  ];
  for (const [filtro, numeros] of casos)
    expect(
      listarPedidos(db, filtro).map((p) => p.numero),
      JSON.stringify(filtro),
    ).toEqual(numeros);
  // Order 1 is for today but isn't counted in `paraHoy`, since it still waits for consent.
  expect(resumenPedidos(db)).toEqual({ esperan: 1, paraHoy: 1, atrasados: 1, pendientes: 1, retira: 0 });
  // Here `pendientes` joins the waiting order with the one to prepare, while the home screen's
  // counts only the latter. Of the two taken on the phone, order 5 is already delivered, so one is
  // left.
  expect(etapasPedidos(db)).toEqual({
    pendientes: 2,
    espera: 1,
    preparados: 1,
    retira: 0,
    hoja: 1,
    reparto: 0,
    entregados: 1,
    delCelular: 1,
  });
  // Row 0 is the header. The total goes out in pesos, 100 for 10.000 cents.
  expect(exportarPedidos(db, { ver: 'hoja' }).filas[1]?.slice(-3)).toEqual(['En hoja de ruta', 1, 100]);
});

test('quantities typed before somebody changed the order are refused, not taken for whole or for another line', () => {
  const { db, cerveza, queso, pedir, rechaza } = mayorista();
  const { id, items } = pedir();
  const cantidades = { [items[0]?.id ?? 0]: 4 };
  // Saving the lines replaces them with new ones, so the id typed against is gone. The cheese now
  // comes first: matched by position, the 4 meant for the beer would fall on it.
  guardarPedido(
    db,
    id,
    { items: [queso, cerveza].map((varianteId) => ({ varianteId, cantidad: 10 })) },
    JEFA,
  );
  for (const anotar of [
    () => prepararPedidos(db, { ids: [id], preparado: cantidades }, JEFA),
    () => entregarPedido(db, id, { cantidades }, JEFA, TODAS),
  ]) {
    expect(rechaza(anotar)).toContain('Alguien cambió un pedido');
  }
});
