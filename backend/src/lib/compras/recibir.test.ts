/*
 * Checks what receiving a purchase does to stock, costs, sale prices, lots, the supplier's account
 * and the till, and how far an undo or an annulment takes it back. Each test builds a shop with
 * `tiendaQueCompra`, acts through `recibir` and the functions for orders, vouchers and annulments,
 * and reads the result back with `stock`, `precios`, `lotes`, `saldo` and `enCaja`. Amounts are in
 * cents. An article starts with no stock, a cost of 1000 and a price of 1500, and a row that names
 * no cost takes 1000.
 */
import { expect, test, vi } from 'vitest';
import { AUTOR, TODAS } from '#pruebas/catalogo.ts';
import { tiendaQueCompra } from '#pruebas/compras.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { foto, rechazo } from '#pruebas/ventas.ts';
import { columna, ejecutar, sql } from '../../db/sql.ts';
import { listarMovimientos as movimientosDeCaja } from '../caja/caja.ts';
import { buscarIds } from '../catalogo/busqueda.ts';
import { variantesConPrecioNuevo } from '../catalogo/etiquetas.ts';
import { obtenerProducto } from '../catalogo/productos/ficha.ts';
import { modificarProducto } from '../catalogo/productos/guardar.ts';
import { listarMovimientos } from '../catalogo/productos/movimientos.ts';
import { anularCompra } from './anular.ts';
import { cuentaProveedor } from './cuentas.ts';
import { editarFacturaCompra } from './factura.ts';
import { obtenerCompra } from './ficha.ts';
import { cancelarPedido, crearPedido } from './pedidos.ts';
import { borrarProveedor, guardarProveedor } from './proveedores.ts';

function alMediodia() {
  // Months count from 0: this is 31 March.
  enElMomento(new Date(2026, 2, 31, 12));
}

// 10 × 1234 and a gift at 0 make 12,340; 2340 is paid, so 10,000 is owed. "bitcoin" is no known
// means of payment and is recorded as cash, which is why the till moves. `ajeno` isn't among the
// rows, so its price of 0 is ignored instead of refused.
test('a receipt moves stock, cost, price, account and till at once, and its undo takes it all back', () => {
  const { db, sur, articulo, recibir, ...t } = tiendaQueCompra();
  const yerba = articulo('Yerba');
  const regalo = articulo('Mate');
  const ajeno = articulo('Ajeno');
  const { compra, cambioId } = recibir([yerba.renglon(10, 1234, '2027-01-31'), regalo.renglon(1, 0)], {
    pagoCentavos: 2340,
    medio: 'bitcoin',
    vence: '2027-02-01',
    remito: ' 0001-22 ',
    precios: [
      { productoId: yerba.id, precioCentavos: 1900 },
      { productoId: regalo.id, precioCentavos: 1500 },
      { productoId: ajeno.id, precioCentavos: 0 },
    ],
  });
  expect(compra).toMatchObject({
    numero: 1,
    totalCentavos: 12_340,
    pagadoCentavos: 2340,
    vence: '2027-02-01',
  });
  // Two prices were sent for articles of this receipt, but the gift's 1500 is what it had already,
  // so one change is counted.
  expect(t.ultimaActividad()).toBe(
    'Recibió la compra N.º 1 de Distribuidora Sur por $ 123,40, pagó $ 23,40 y quedan $ 100,00 a pagar (cambió 1 precio de venta)',
  );
  // A row at cost 0 brings in stock without touching the cost: the gift stays at 1000.
  expect([yerba.stock(), yerba.precios(), regalo.stock(), regalo.precios()]).toEqual([
    10,
    [1234, 1900],
    1,
    [1000, 1500],
  ]);
  expect(t.lotes()).toEqual([[yerba.varianteId, '2027-01-31', 10]]);
  expect(listarMovimientos(db, yerba.id).movimientos).toMatchObject([
    { tipo: 'compra', motivo: 'Compra N.º 1 (remito 0001-22)', compraId: compra.id },
  ]);
  // The newest comes first. The payment lowers the account by 2340 and is an expense of 2340 in
  // the till.
  expect(cuentaProveedor(db, sur).movimientos).toMatchObject([
    { tipo: 'pago', importeCentavos: -2340, medio: 'efectivo', detalle: 'Pago de la compra N.º 1' },
    { tipo: 'compra', importeCentavos: 12_340, compraNumero: 1 },
  ]);
  expect(movimientosDeCaja(db, 1)).toMatchObject([
    { tipo: 'gasto', importeCentavos: 2340, motivo: 'Pago a Distribuidora Sur (compra N.º 1)' },
  ]);

  t.deshacer(cambioId);
  expect([yerba.stock(), yerba.precios(), t.lotes(), t.saldo(), t.enCaja()]).toEqual([
    0,
    [1000, 1500],
    [],
    0,
    0,
  ]);
  // The undo doesn't delete the purchase: it stays on record as annulled.
  expect(obtenerCompra(db, compra.id).estado).toBe('anulada');
});

// The columns are what is sent, the words of the activity log, the balance owed, the till and the
// due date. With no amount, or an empty one, the whole total of 1000 counts as paid. Just cash
// moves the till, and a due date is kept only while something is owed.
test.each([
  [{ vence: '2027-01-01' }, 'pagada en efectivo de la caja', 0, -1000, null],
  [{ pagoCentavos: 0, vence: '2027-01-01' }, 'a pagar', 1000, 0, '2027-01-01'],
  [{ pagoCentavos: '', medio: 'cheque' }, 'pagada en cheque', 0, 0, null],
  [{ proveedorId: '', medio: 'transferencia' }, 'pagada en transferencia', 0, 0, null],
])('paid with %j: "%s"', (datos, dice, saldo, caja, vence) => {
  const t = tiendaQueCompra();
  const { compra } = t.recibir([t.articulo('Yerba').renglon(1)], datos);
  // The total reads "10,00, " in the log, so the split leaves what is said of the payment.
  expect([t.ultimaActividad()?.split('00, ')[1], t.saldo(), t.enCaja(), compra.vence]).toEqual([
    dice,
    saldo,
    caja,
    vence,
  ]);
});

// Each case is the rows, the other data and part of the message. The braces are compared as they
// stand, with the shop's own word not yet filled in.
test('what a receipt is refused for, with nothing written', () => {
  const { db, articulo, recibir } = tiendaQueCompra();
  const { id, renglon } = articulo('Yerba');
  const queso = articulo('Queso', { unidad: 'kg' });
  // The kit holds 2 kg of cheese, so a cheese at 5,000,000,000, which is within the limit for a
  // cost of its own, takes the kit to 10,000,000,000, which isn't.
  articulo('Picada', { kit: [{ varianteId: queso.varianteId, cantidad: 2 }] });
  const uno = [renglon(1)];
  // Taken after the articles exist and compared once after the loop: a trace left by any of the
  // refusals would show.
  const antes = foto(db);
  for (const [renglones, datos, mensaje] of [
    [[], {}, 'Agregá al menos un {producto}.'],
    [Array(501).fill(renglon(1)), {}, 'Son demasiados renglones para una sola compra.'],
    [[renglon(1), null], {}, 'Uno de los {productos} ya no está.'],
    [[renglon(0)], {}, 'Revisá la cantidad de Yerba.'],
    [[queso.renglon(0.0004)], {}, 'Revisá la cantidad de Queso.'],
    [[renglon(1_000_001, 0)], {}, 'Revisá la cantidad de Yerba.'],
    [[renglon({})], {}, 'Revisá la cantidad de Yerba.'],
    [[renglon(1.5)], {}, 'La cantidad de Yerba va sin decimales.'],
    [[renglon(1, -1)], {}, 'Revisá el costo de Yerba.'],
    [[renglon(1, 10_000_000_000)], {}, 'Revisá el costo de Yerba.'],
    [[queso.renglon(1, 5_000_000_000)], {}, 'El costo de Picada queda demasiado grande.'],
    [[renglon(11, 9_999_999_999)], {}, 'El total de la compra es demasiado grande.'],
    [[renglon(1, 1, '2026-02-30')], {}, 'Revisá la fecha de vencimiento de Yerba.'],
    [uno, { proveedorId: 9 }, 'No encontramos ese proveedor.'],
    [uno, { pedidoId: 9 }, 'No encontramos esa compra.'],
    [uno, { pagoCentavos: 'mucho' }, 'Revisá lo que pagás.'],
    [uno, { pagoCentavos: 1001 }, 'Lo que pagás es más que el total de la compra.'],
    [uno, { pagoCentavos: 999, proveedorId: null }, 'Para dejar algo a pagar, elegí el proveedor.'],
    [uno, { factura: { tipo: 'A', neto21Centavos: -1 } }, 'Revisá el neto al 21 %.'],
    [uno, { precios: [{ productoId: id, precioCentavos: 0 }] }, 'Revisá el precio de venta nuevo.'],
    [uno, { precios: [{ productoId: id, precioCentavos: 1e10 }] }, 'Revisá el precio de venta nuevo.'],
  ] as const) {
    expect(rechazo(() => recibir(renglones, datos))).toContain(mensaje);
  }
  expect(foto(db)).toBe(antes);
});

// A date written as "30/03/2026" isn't understood and counts as now. The clock has to stand still,
// or the receipts would be later than `ahora`.
test('the day of a purchase is now, or the noon of another day', () => {
  alMediodia();
  const { articulo, recibir } = tiendaQueCompra();
  const uno = [articulo('Yerba').renglon(1)];
  const ahora = new Date().toISOString();
  expect(
    ['2026-03-31', '2026-03-30', '30/03/2026'].map((fecha) => recibir(uno, { fecha }).compra.fecha),
  ).toEqual([ahora, '2026-03-30T12:00:00.000Z', ahora]);
});

// A pack is 6 cans and a box 4 packs, so 24 cans. The combo is 2 packs and 2 glasses, so 12 cans
// and 2 glasses; the set is 3 cans.
test('packs and kits put their stock where a sale takes it from, and take out what really came in', () => {
  const { db, articulo, recibir, ...t } = tiendaQueCompra();
  const lata = articulo('Lata');
  const vaso = articulo('Vaso');
  const pack = articulo('Pack x 6', { packVarianteId: lata.varianteId, packCantidad: 6 });
  const caja = articulo('Caja x 4', { packVarianteId: pack.varianteId, packCantidad: 4 });
  const partes = [pack, vaso].map(({ varianteId }) => ({ varianteId, cantidad: 2 }));
  const combo = articulo('Combo', { kit: partes });
  const juego = articulo('Juego', { kit: [{ varianteId: lata.varianteId, cantidad: 3 }] });
  const todos = [lata, vaso, pack, caja, combo];

  const { cambioId } = recibir([caja.renglon(2, 12_000, '2027-05-01'), combo.renglon(1, 9999, '2027-06-01')]);
  // Two boxes bring 48 cans and the combo 12 more, with 2 glasses. Packs, boxes and kits hold no
  // stock of their own.
  expect(todos.map((a) => a.stock())).toEqual([48 + 12, 2, 0, 0, 0]);
  // The box's 12,000 goes down to 3000 a pack and 500 a can, and up again to the set, 3 × 500. The
  // combo costs what its parts do, 2 × 3000 + 2 × 1000 = 8000, not the 9999 of its row.
  expect([...todos, juego].map((a) => a.precios()[0])).toEqual([500, 1000, 3000, 12_000, 8000, 1500]);
  // The box's date passes to its 48 cans; the date on the kit's row makes no lot.
  expect(t.lotes()).toEqual([[lata.varianteId, '2027-05-01', 48]]);
  expect(columna(db, sql`SELECT id FROM productos WHERE controla_vencimiento = 1`)).toEqual([lata.id]);

  // The pack changes its contents before the undo, which must still take out the 60 cans and 2
  // glasses that came in, not what the pack would hold now.
  modificarProducto(db, pack.id, { packVarianteId: vaso.varianteId, packCantidad: 10 }, AUTOR, TODAS);
  // A box holds 40 glasses by now.
  expect(t.deshacer(cambioId)).toContain('(2 precios no se tocaron');
  expect(todos.map((a) => a.stock())).toEqual([0, 0, 0, 0, 0]);
  // The can is back at 1000 and the set at 3 × 1000, while the box follows its new contents: 40
  // glasses at 1000.
  expect([lata, caja, juego].map((a) => a.precios()[0])).toEqual([1000, 40_000, 3000]);
  expect(t.lotes()).toEqual([]);
});

test('an article without a supplier is of whom it is bought from, until that is undone', () => {
  const { db, sur, articulo, recibir, deshacer } = tiendaQueCompra();
  const norte = guardarProveedor(db, null, { nombre: 'Norte' }, AUTOR);
  const [alPaso, ajeno, lata] = [
    articulo('Al paso'),
    articulo('Ajeno', { proveedorId: norte }),
    articulo('Lata'),
  ];
  const pack = articulo('Pack', { packVarianteId: lata.varianteId, packCantidad: 6 });
  modificarProducto(db, alPaso.id, { unidad: 'kg' }, AUTOR, TODAS);
  // The latest audit entry is the change of unit just made, which is undone further down.
  const [otroCambio = 0] = columna<number>(db, sql`SELECT MAX(id) FROM auditoria`);
  const todos = [alPaso, ajeno, lata, pack].map((a) => a.id);
  const suyos = (proveedorId: number) =>
    columna(db, sql`SELECT id FROM productos WHERE proveedor_id = ${proveedorId} ORDER BY id`);
  const { cambioId } = recibir([alPaso.renglon(1), ajeno.renglon(1), pack.renglon(1)]);
  // The cans weren't in the receipt, but they are what the pack holds, so they take the supplier
  // as well. `ajeno` already had one and keeps it.
  expect(suyos(sur)).toEqual([alPaso.id, lata.id, pack.id]);
  // Searching by a word of the supplier's name finds the article, so the search has to be brought
  // up to date too.
  expect(buscarIds(db, 'distribuidora paso')).toEqual([alPaso.id]);
  recibir([alPaso.renglon(1)], { proveedorId: norte });
  modificarProducto(db, pack.id, { proveedorId: norte }, AUTOR, TODAS);
  // Undoing a change older than the receipt gives back the unit and must not take away the
  // supplier that came later.
  deshacer(otroCambio);
  expect(obtenerProducto(db, alPaso.id).unidad).toBe('u');
  expect(todos.map((id) => obtenerProducto(db, id).proveedorId)).toEqual([sur, norte, sur, norte]);
  // The undo clears the supplier where the receipt had set it. The pack keeps Norte, since
  // somebody chose that afterwards.
  deshacer(cambioId);
  expect(todos.map((id) => obtenerProducto(db, id).proveedorId)).toEqual([null, norte, null, norte]);
});

// The milk is ordered in two rows, so that what arrives has to be matched row by row and not just
// by article.
test('an order arrives in part, is opened again by the undo, and is received once more', () => {
  const { db, sur, articulo, recibir, ...t } = tiendaQueCompra();
  const [leche, pan, sal] = [articulo('Leche'), articulo('Pan'), articulo('Sal')];
  const pedido = crearPedido(
    db,
    {
      proveedorId: sur,
      notas: 'Urgente',
      renglones: [leche.renglon(5), pan.renglon(2), leche.renglon(3, 900)],
    },
    AUTOR,
  );
  const pedidoId = pedido.compra.id;
  expect(t.ultimaActividad()).toBe('Armó el pedido N.º 1 a Distribuidora Sur (3 productos)');
  const renglones = () =>
    obtenerCompra(db, pedidoId).renglones.map((r) => [
      r.nombre,
      r.cantidadPedida,
      r.cantidad,
      r.costoCentavos,
    ]);
  // A row of 0 is allowed when an order arrives, but not if nothing else came.
  expect(rechazo(() => recibir([leche.renglon(0)], { pedidoId }))).toContain('No llegó nada');

  const { compra, cambioId } = recibir(
    [
      leche.renglon(0),
      leche.renglon(2, 1100, '2027-01-01'),
      leche.renglon(4, 1200, '2027-02-01'),
      sal.renglon(1),
    ],
    { pedidoId, proveedorId: undefined },
  );
  // 2 × 1100 + 4 × 1200 + 1 × 1000 = 8000. An undefined supplier means the order's own, and its
  // notes are kept.
  expect(compra).toMatchObject({ numero: 1, proveedorId: sur, notas: 'Urgente', totalCentavos: 8000 });
  // Milk rows fill the ordered ones in turn: 0 in the first, 2 in the second. The third finds none
  // left and is added with no ordered quantity, like the salt. The bread wasn't mentioned, so none
  // arrived.
  expect(renglones()).toEqual([
    ['Leche', 5, 0, 1000],
    ['Pan', 2, 0, 1000],
    ['Leche', 3, 2, 1100],
    ['Leche', null, 4, 1200],
    ['Sal', null, 1, 1000],
  ]);
  // Of two costs for one article in a receipt, the last row's stays.
  expect([leche.stock(), leche.precios()[0], t.lotes().length]).toEqual([6, 1200, 2]);
  expect(rechazo(() => recibir([sal.renglon(1)], { pedidoId }))).toBe('Ese pedido ya se recibió.');
  expect(rechazo(() => t.deshacer(pedido.cambioId))).toContain('ese pedido ya se recibió');
  expect(rechazo(() => cancelarPedido(db, pedidoId, AUTOR))).toContain('Sólo se cancela');

  t.deshacer(cambioId);
  // 5 × 1000 + 2 × 1000 + 3 × 1100 = 10,300: the quantities go back to those ordered and the added
  // rows disappear, but the second milk row keeps the cost it arrived at, not the 900 of the
  // order.
  expect(obtenerCompra(db, pedidoId)).toMatchObject({
    estado: 'pedida',
    pagadoCentavos: 0,
    totalCentavos: 10_300,
  });
  expect(renglones().map(([, , cantidad]) => cantidad)).toEqual([5, 2, 3]);
  expect([leche.stock(), leche.precios()[0], t.lotes()]).toEqual([0, 1000, []]);

  recibir([leche.renglon(1), sal.renglon(2)], { pedidoId, pagoCentavos: 0 });
  anularCompra(db, pedidoId, '', AUTOR);
  expect([leche.stock(), sal.stock(), t.saldo()]).toEqual([0, 0, 0]);
});

test('a cancelled order comes back with its undo; one to a deleted supplier arrives only without it', () => {
  const { db, sur, articulo, recibir, ...t } = tiendaQueCompra();
  const renglones = [articulo('Pan').renglon(2)];
  const pedidoId = crearPedido(db, { proveedorId: sur, renglones }, AUTOR).compra.id;
  expect(rechazo(() => anularCompra(db, pedidoId, '', AUTOR))).toContain('cancelalo en lugar de anularlo');
  const cancelacion = cancelarPedido(db, pedidoId, AUTOR);
  expect(rechazo(() => recibir(renglones, { pedidoId }))).toBe('Ese pedido está cancelado.');
  expect(t.deshacer(cancelacion)).toBe('Deshizo: Canceló el pedido N.º 1 a Distribuidora Sur');

  borrarProveedor(db, sur, AUTOR);
  // Undefined falls back on the order's supplier, who is deleted by now; an empty value says
  // outright that there is none, and is accepted.
  expect(rechazo(() => recibir(renglones, { pedidoId, proveedorId: undefined }))).toContain('ese proveedor');
  expect(recibir(renglones, { pedidoId, proveedorId: '' }).compra.proveedor).toBeNull();
});

// Unlike an undo, it leaves the cost at 2000. The 6000 of the purchase leaves the account and the
// 500 paid stays there in the shop's favour, hence -500, and doesn't return to the till.
test('an annulment keeps costs and leaves what was paid as a credit, for good', () => {
  const { db, articulo, recibir, ...t } = tiendaQueCompra();
  const yerba = articulo('Yerba');
  const { compra, cambioId } = recibir([yerba.renglon(3, 2000, '2027-01-01')], { pagoCentavos: 500 });
  const anulacion = anularCompra(db, compra.id, 'Mal cargada', AUTOR);
  expect(t.ultimaActividad()).toBe('Anuló la compra N.º 1 de Distribuidora Sur (Mal cargada)');
  expect([yerba.stock(), yerba.precios()[0], t.lotes(), t.saldo(), t.enCaja()]).toEqual([
    0,
    2000,
    [],
    -500,
    -500,
  ]);

  // Annulled is final: no second annulment, no undo of it or of the receipt, and no more voucher
  // data.
  expect(rechazo(() => anularCompra(db, compra.id, '', AUTOR))).toBe('Esa compra ya está anulada.');
  expect(rechazo(() => t.deshacer(anulacion.cambioId))).toContain(
    'Una compra anulada no se puede recuperar.',
  );
  expect(rechazo(() => t.deshacer(cambioId))).toBe('No se puede deshacer: esa compra ya está anulada.');
  expect(rechazo(() => editarFacturaCompra(db, compra.id, {}, AUTOR))).toContain('Sólo se completan');
});

// Without a supplier there is no account to hold the credit, so the message doesn't suggest
// annulling.
test.each([
  [{}, ' Anulá la compra: lo pagado queda a favor con el proveedor.'],
  [{ proveedorId: null }, ''],
])('cash paid with %j returns to an open till, and never to a closed one', (datos, comoSeguir) => {
  const { db, articulo, recibir, ...t } = tiendaQueCompra();
  const uno = [articulo('Yerba').renglon(1)];
  t.deshacer(recibir(uno, datos).cambioId);
  expect(t.enCaja()).toBe(0);

  const { cambioId } = recibir(uno, datos);
  // From here on, giving the cash back would alter a till already closed, so the whole undo is
  // refused and nothing of it is written.
  t.cerrarLaCaja();
  const antes = foto(db);
  expect(rechazo(() => t.deshacer(cambioId))).toBe(
    `No se puede deshacer: el pago salió de una caja que ya se cerró.${comoSeguir}`,
  );
  expect(foto(db)).toBe(antes);
});

test('an undo leaves what was repriced since, and asks again for a label printed since', () => {
  alMediodia();
  const { db, articulo, recibir, ...t } = tiendaQueCompra();
  const [yerba, cafe] = [articulo('Yerba'), articulo('Café')];
  const precios = [yerba, cafe].map(({ id }) => ({ productoId: id, precioCentavos: 3000 }));
  const { cambioId } = recibir([yerba.renglon(1, 2000), cafe.renglon(1, 2000)], { precios });
  modificarProducto(db, cafe.id, { precioCentavos: 3300 }, AUTOR, TODAS);
  // The second on either side keeps the repricing, the printing and the undo at different times,
  // since their order decides which labels are out of date.
  vi.advanceTimersByTime(1000);
  ejecutar(db, sql`UPDATE productos SET etiqueta_impresa = ${new Date().toISOString()}`);
  vi.advanceTimersByTime(1000);

  expect(t.deshacer(cambioId)).toMatch(/\(1 precio no se tocó porque se cambió después\)$/);
  // The coffee was repriced after the receipt, so it keeps the 3300 and also the cost of 2000; the
  // yerba goes back to both of its old amounts.
  expect([yerba.precios(), cafe.precios()]).toEqual([
    [1000, 1500],
    [2000, 3300],
  ]);
  // The yerba's label was printed at 3000 and the undo changed that price afterwards. The coffee's
  // 3300 was there before the printing, so its label still holds.
  expect(variantesConPrecioNuevo(db)).toEqual([yerba.varianteId]);
});

test('the voucher is completed later; only one that itemises VAT keeps amounts', () => {
  const { db, articulo, recibir, ...t } = tiendaQueCompra();
  const importes = { neto21Centavos: 1000, iva21Centavos: '210', exentoCentavos: '' };
  const { compra } = recibir([articulo('Yerba').renglon(1)], {
    remito: 'R-1',
    factura: { tipo: 'Z', ...importes },
  });
  // "Z" is no known type: it is stored as none, and the amounts sent with it are dropped.
  expect(compra.factura).toMatchObject({ tipo: null, neto21Centavos: 0 });

  const conIva = editarFacturaCompra(db, compra.id, { factura: { tipo: 'A', ...importes } }, AUTOR);
  expect(t.ultimaActividad()).toBe('Completó los datos de la factura de la compra N.º 1 (Factura A R-1)');
  // The amounts describe the voucher and don't touch the total: it stays at 1000 although net and
  // VAT add up to 1210. Text is read as a number, and an empty amount as 0.
  expect(conIva.compra).toMatchObject({
    totalCentavos: 1000,
    factura: { iva21Centavos: 210, exentoCentavos: 0 },
  });
  const sinIva = editarFacturaCompra(
    db,
    compra.id,
    { remito: '', factura: { tipo: 'B', ...importes } },
    AUTOR,
  );
  expect(sinIva.compra).toMatchObject({ remito: null, factura: { tipo: 'B', neto21Centavos: 0 } });

  // Undoing the first of the two edits goes back to the state before it, so what the second one
  // wrote goes as well.
  t.deshacer(conIva.cambioId);
  expect(obtenerCompra(db, compra.id)).toEqual(compra);
});
