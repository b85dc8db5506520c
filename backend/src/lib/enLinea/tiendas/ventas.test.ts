/*
 * Drives online orders through the routes of a test shop, from the pull that stores them to their
 * despatch, cancellation, return or restore. The fake stores answer through `respuestas`, which a
 * test replaces to lose, delay or spoil an answer, and `llamadas` and `mandado` show what was sent
 * to them. Two rules recur: an order is stored once however often it comes, and the stock sent is
 * what is left after open orders. The stock figures share one base: the article starts at 10 and
 * one unit is held back, so with nothing waiting the stores are told 9.
 */
import { expect, test } from 'vitest';
import { cajaDePrueba } from '#pruebas/cajaConectada.ts';
import { PORTAL } from '#pruebas/suplente.ts';
import { comercioConTiendas, pagada, publicada } from '#pruebas/tiendas.ts';
import { ejecutar, sql, transaccion } from '../../../db/sql.ts';
import { restaurarCopia } from '../../copias/restaurar.ts';
import { elegirArticuloRenglon } from './despachar.ts';
import { sincronizarTiendas } from './sincronizar.ts';
import { guardarVentaTienda, traerVentasTiendas } from './traer.ts';
import { obtenerVentaOnline, resumenVentasOnline } from './ventas.ts';

/**
 * Rows come out in the order in which the orders were stored, so an index into the result is also
 * a check on the ids.
 */
const ESTADOS = sql`SELECT ext_id, estado, cancelada_en_tienda FROM ventas_online ORDER BY id`;
const cancelada = (extId: string) => pagada(extId, [], { estado: 'cancelada' });

// The trigger makes a single line fail in the middle of an order, which shows that the order's own
// row is rolled back with it.
test('a pull stores each paid order once, and takes everything but what it failed to store', async () => {
  const { db, traer, llamadas, tabla, respuestas, dueno } = await comercioConTiendas();
  db.exec(`CREATE TRIGGER falla BEFORE INSERT ON ventas_online_items WHEN NEW.sku = 'FALLA'
           BEGIN SELECT RAISE(ABORT, 'disco'); END`);
  const fallida = [pagada('F', [{ sku: 'FALLA' }]), cancelada('F')];
  // The least that a store may send: a numeric id, a quantity as text, and neither number, buyer,
  // name nor price.
  const escueta = {
    tienda: 'mercadolibre',
    extId: 2000001234,
    estado: 'pagada',
    items: [{ extProducto: 7, cantidad: '2' }],
  };
  // None of these adds an order: nothing at all, an unknown store, an empty id, a cancellation of
  // an order never seen, and a repeat of A. They must still be acknowledged, or they would come
  // back with every pull.
  const descartadas = [
    null,
    pagada('X', [], { tienda: 'otra' }),
    pagada('', []),
    cancelada('C'),
    pagada('A', []),
  ];
  // The acknowledgement gets no proper answer here, yet the two orders stored before it still
  // count.
  respuestas.tomadas = () => 'corte';
  expect(
    await traer(...fallida, pagada('G', [{ sku: 'FALLA' }]), pagada('A', [{}]), escueta, ...descartadas),
  ).toEqual({
    nuevas: 2,
    problema: 'No se pudieron guardar la venta F de Tiendanube y 1 más.',
  });
  // Messages are numbered as passed: 1 and 2 are F and its cancellation, 3 is G, and 4 to 10 are
  // the rest. The cancellation of F is held back together with its order, since taking it alone
  // would let F come in later as a live one.
  expect(llamadas('tomadas')).toMatchObject([{ cuerpo: { ids: [4, 5, 6, 7, 8, 9, 10] } }]);
  // The bare order gets id 2, after A, because F and G left no row behind. Its id serves as its
  // number, the text '2' becomes 2, and the missing names and price get fallbacks.
  expect((await dueno.get('/tiendas/ventas/2')).cuerpo).toMatchObject({
    extId: '2000001234',
    numero: '2000001234',
    comprador: 'COMPRADOR',
    sinVincular: 1,
    renglones: [{ nombre: 'Artículo', cantidad: 2, precioCentavos: 0 }],
  });

  db.exec('DROP TRIGGER falla');
  // With the trigger gone, F is stored and cancelled in one pull and still counts as new, while
  // the bare order is already there and does not. The flag stays 0 because F had never left.
  expect(await traer(...fallida, escueta)).toEqual({ nuevas: 1 });
  expect(tabla(ESTADOS)).toEqual([
    ['A', 'nueva', 0],
    ['2000001234', 'nueva', 0],
    ['F', 'cancelada', 0],
  ]);

  // An answer without a list of orders has to end as a problem, or it would pass for a pull that
  // found nothing new.
  for (const contestacion of [PORTAL, {}]) {
    respuestas.ventas = () => contestacion;
    expect((await dueno.post('/tiendas/ventas/traer')).cuerpo).toEqual({
      nuevas: 0,
      problema: 'No se pudo hacer con la tienda.',
    });
  }
  // The request for `/tiendas` comes before the pull so that the shop learns that both stores are
  // disconnected.
  const sinConectar = { conectada: false };
  respuestas.estado = () => ({ cuerpo: { tiendanube: sinConectar, mercadolibre: sinConectar } });
  await dueno.get('/tiendas');
  expect((await dueno.post('/tiendas/ventas/traer')).cuerpo).toEqual({
    nuevas: 0,
    problema: expect.stringContaining('Ninguna tienda está conectada.'),
  });
});

// Taking a message ends its delivery, so one that lacks its lines is left untaken while the order
// can still use them.
test('an order that came without its lines is there at once, and keeps coming until it has them or is closed', async () => {
  const { dueno, traer, llamadas } = await comercioConTiendas();
  // `undefined` drops the list of lines altogether, which is not the same as an order with an
  // empty list.
  const rota = (numero: string) => pagada(numero, [], { items: undefined, comprador: null });
  const tomados = () => llamadas('tomadas').flatMap(({ cuerpo }) => cuerpo.ids);
  expect(await traer(rota('7'), rota('8'))).toEqual({ nuevas: 2 });
  expect(await traer(rota('7'), rota('8'))).toEqual({ nuevas: 0 });
  expect(tomados()).toEqual([]);
  expect((await dueno.post('/tiendas/ventas/1/despachar')).cuerpo.error.mensaje).toBe(
    'La venta no tiene artículos.',
  );

  // Order 8 is closed by hand while it still has no lines. Of the four messages that follow, 1
  // came while 7 was still incomplete and stays; 2 brings its lines; 3 and 4 belong to the closed
  // order and are taken without adding anything to it.
  await dueno.post('/tiendas/ventas/2/cancelar');
  expect(await traer(rota('7'), pagada('7', [{}]), rota('8'), pagada('8', [{}]))).toEqual({ nuevas: 0 });
  expect(tomados()).toEqual([2, 3, 4]);
  expect((await dueno.get('/tiendas/ventas?ver=todas')).cuerpo).toMatchObject([
    { numero: '8', estado: 'cancelada', renglones: [] },
    { numero: '7', estado: 'nueva', comprador: 'EVA LUNA', renglones: [{ nombre: 'De la tienda' }] },
  ]);
  // The same incomplete message is taken now, because order 7 already has its lines and needs
  // nothing more from the store.
  await traer(rota('7'));
  expect(tomados()).toEqual([1]);
});

// The early cancellation adds no row of its own, but it is remembered: when the order arrives it
// is stored as cancelled straight away. The second order shows that the memory is tied to one id.
test("a store's cancellation that comes before its order meets it, and nothing is despatched", async () => {
  const { traer, dueno, tabla } = await comercioConTiendas();
  await traer(cancelada('adelantada'));
  await traer(pagada('adelantada', [{ sku: 'A' }]), pagada('otra', [{ sku: 'A' }]));
  expect(tabla(ESTADOS)).toEqual([
    ['adelantada', 'cancelada', 0],
    ['otra', 'nueva', 0],
  ]);
  expect((await dueno.post('/tiendas/ventas/1/despachar')).estado).toBe(400);
});

// The ids follow the pulls: 1 to 3 are in the backup, 4 and 5 come after it. Each order then meets
// a different fate, so that the restore has to merge them one by one.
test('a restore loses no order that is still to leave, nor a store’s cancellation, and sends everything again', async () => {
  const { db, config, dueno, articulo, leer, traer, respuestas, llamadas, mandado, tabla } =
    await comercioConTiendas();
  const a = articulo('A');
  await leer([publicada('A')]);
  const una = (numero: string) => pagada(numero, [{ sku: 'A' }], { envio: { direccion: 'Mitre 1' } });
  await traer(una('arrepentida'), una('por error'), una('devuelta'));
  // The backup has to be made here, between the two pulls, because everything below is what the
  // restored data do not know.
  const [copia] = (await dueno.post('/copias/ahora')).cuerpo.copias;

  await traer(cancelada('arrepentida'), una('nueva'), una('salió'));
  await dueno.post('/tiendas/ventas/2/cancelar');
  for (const id of [3, 5]) await dueno.post(`/tiendas/ventas/${id}/despachar`);
  await traer(cancelada('devuelta'));
  await dueno.post('/tiendas/ventas/3/revisada');
  await dueno.patch('/productos/1', { precioCentavos: 100 });
  await mandado();
  // Read before the restore, to prove afterwards that the order came back with the same id, lines
  // and linked article.
  const nueva = (await dueno.get('/tiendas/ventas/4')).cuerpo;

  // The restore runs while the pull waits for its answer. What that answer brings was asked for on
  // behalf of the data just replaced, so it is neither stored nor acknowledged, and the store will
  // offer it again.
  respuestas.ventas = async () => {
    await restaurarCopia(db, config, copia.archivo, undefined);
    return { cuerpo: { ventas: [{ id: 9, venta: una('en camino') }] } };
  };
  expect(await traerVentasTiendas(db)).toMatchObject({ nuevas: 0, problema: expect.any(String) });
  expect(llamadas('tomadas')).toEqual([]);
  // The store's cancellations outlive the restore, also for order 3, whose despatch went with the
  // newer data. The shop's own cancellation of order 2 is lost, so it is open again. Order 4 is
  // carried over, and order 5 is not, since it had already left.
  expect(tabla(ESTADOS)).toEqual([
    ['arrepentida', 'cancelada', 0],
    ['por error', 'nueva', 0],
    ['devuelta', 'cancelada', 0],
    ['nueva', 'nueva', 0],
  ]);
  expect(obtenerVentaOnline(db, 4)).toEqual(nueva);
  expect(nueva.renglones).toMatchObject([{ varianteId: a }]);
  // Two orders wait for one unit each, so the stores get 10 - 1 - 2 = 7, with the price from the
  // backup instead of the 100 set after it.
  expect(await mandado()).toMatchObject([{ stock: 7, precioCentavos: 100_000 }]);
});

// The second reading is empty, so the listing is no longer published, and its link must still
// decide the article.
test('a line takes its listing’s article before its SKU’s, and an order its first 300 lines', async () => {
  const { dueno, articulo, leer, traer } = await comercioConTiendas();
  const [a, b] = [articulo('A'), articulo('B')];
  await leer([publicada('1', 'A')]);
  await leer([]);
  // The number 1 has to match the listing '1' and win over the SKU of B; the second line has no
  // listing and finds B by a SKU in lower case. There are 403 lines in all: the first 300 are
  // looked at and the one with quantity 0 is dropped, which leaves 299.
  const items = [
    { extProducto: 1, sku: 'B' },
    { extProducto: '9', sku: 'b' },
    { cantidad: 0 },
    ...Array(400).fill({}),
  ];
  await traer(pagada('100', items));
  const { renglones, comprador } = (await dueno.get('/tiendas/ventas/1')).cuerpo;
  expect([comprador, renglones.length]).toEqual(['EVA LUNA', 299]);
  expect(renglones.slice(0, 3)).toMatchObject([
    { varianteId: a, nombre: 'Artículo A' },
    { varianteId: b },
    { varianteId: null, nombre: 'De la tienda' },
  ]);
});

// The promotion would make the second unit free in a sale at the counter, so the expected total
// proves that it is not applied here.
test('a despatch is a sale at the store’s prices, needs no other right, and leaves the published stock as it was', async () => {
  const { db, dueno, empleado, articulo, leer, traer, mandado, tabla } = await comercioConTiendas();
  const a = articulo('A');
  const promo = await dueno.post('/promociones', {
    nombre: '2x1',
    tipo: 'nxm',
    lleva: 2,
    paga: 1,
    productos: [{ productoId: 1 }],
  });
  expect(promo.estado).toBe(201);
  await leer([publicada('A')]);
  // The store's total is deliberately absurd: the sale must be worked out from the lines and the
  // discount, never from this figure.
  const datos = {
    descuentoCentavos: 10_000,
    totalCentavos: 999_999,
    comprador: { nombre: 'Eva Luna', documento: '30.111.222' },
    envio: { tipo: 'Correo', direccion: 'Mitre 1' },
  };
  await traer(pagada('100', [{ sku: 'A', cantidad: 2, precioCentavos: 100_000 }, { sku: 'A' }], datos));
  // Three units wait, so 10 - 1 - 3 = 6 is sent before anything has left.
  expect(await mandado()).toMatchObject([{ stock: 6 }]);

  // Seeing online orders is not enough to despatch them. The next employee holds nothing but the
  // right to edit them, and that covers the sale and its invoice too.
  expect(
    (await (await empleado({ ventas_online: 'ver' }, 'Caro Sosa')).post('/tiendas/ventas/1/despachar'))
      .estado,
  ).toBe(403);
  const beto = await empleado({ ventas_online: 'editar' });
  const { ventaOnline, venta } = (await beto.post('/tiendas/ventas/1/despachar', { facturar: true })).cuerpo;
  expect(ventaOnline).toMatchObject({ estado: 'despachada', ventaId: venta.id, ventaNumero: 1 });
  // Two units at 100,000 and one at the helper's 120,000, less the discount of 10,000, make
  // 310,000. The payment is booked to the store and not to cash, and the document loses its dots
  // before it reaches the invoice.
  expect(venta).toMatchObject({
    totalCentavos: 310_000,
    cliente: 'EVA LUNA',
    notas: 'Tiendanube N.º 100 · Correo',
    pagos: [{ medio: 'tienda', importeCentavos: 310_000 }],
    comprobantes: [
      { receptor: { docTipo: 96, docNro: '30111222', nombre: 'EVA LUNA', domicilio: 'Mitre 1' } },
    ],
  });
  // The sale takes the three units that were only committed until now: 10 - 3 = 7, and 7 - 1 is
  // the 6 already published. That is why nothing is sent next.
  expect(tabla(sql`SELECT stock FROM variantes WHERE id = ${a}`)).toEqual([[7]]);
  expect(await mandado()).toEqual([]);
  expect((await beto.post('/tiendas/ventas/1/despachar')).cuerpo.error).toEqual({
    mensaje: 'Esa venta ya se despachó.',
    comoSeguir: 'Es la venta N.º 1.',
  });

  // The way that a refusal to cancel it names.
  const anulacion = (await dueno.post(`/ventas/${venta.id}/anular`)).cambio;
  // Annulling the sale reopens the order for a second despatch. From then on the annulment can't
  // be undone, since that would bring back the first sale and take the same goods out twice.
  expect((await beto.get('/tiendas/ventas/1')).cuerpo).toMatchObject({ ventaAnulada: true });
  expect((await beto.post('/tiendas/ventas/1/despachar')).cuerpo.ventaOnline).toMatchObject({
    ventaNumero: 2,
  });
  expect((await dueno.deshacer(anulacion)).cuerpo.error.mensaje).toBe(
    'No se puede deshacer: su venta online ya se despachó de nuevo o se canceló.',
  );
  expect(tabla(sql`SELECT stock FROM variantes WHERE id = ${a}`)).toEqual([[7]]);

  // The order has left, so the store's cancellation doesn't change its state. It only raises the
  // flag, which keeps the order among the open ones until somebody marks it as looked into.
  await traer(cancelada('100'));
  expect(resumenVentasOnline(db)).toEqual({ nuevas: 0, preparadas: 0, canceladas: 1, sinVincular: 0 });
  expect((await beto.get('/tiendas/ventas')).cuerpo).toMatchObject([
    { estado: 'despachada', canceladaEnTienda: true },
  ]);
  await beto.post('/tiendas/ventas/1/revisada');
  expect((await beto.get('/tiendas/ventas')).cuerpo).toEqual([]);
});

// The sale is worth 3 × 120,000 - 10,000 = 350,000, which doesn't divide evenly by three, so the
// partial returns also test the rounding.
test('goods of an order that its store cancelled come back without paying the buyer twice', async () => {
  const { dueno, articulo, leer, traer, tabla } = await comercioConTiendas();
  const varianteId = articulo('A');
  await leer([publicada('A')]);
  await traer(pagada('100', [{ sku: 'A', cantidad: 3 }], { descuentoCentavos: 10_000 }));
  const { venta } = (await dueno.post('/tiendas/ventas/1/despachar')).cuerpo;
  // A return is a sale with a negative quantity that points at the line of the original sale.
  const devolver = async (cantidad: number) => {
    const items = [{ varianteId, cantidad: -cantidad, devuelveItemId: venta.renglones[0].id }];
    return (await dueno.post('/ventas', { items })).cuerpo;
  };
  const vales = sql`SELECT importe_centavos FROM vales WHERE activo = 1`;

  // A buyer who only changed their mind is paid by the shop.
  const arrepentida = await devolver(1);
  // One unit of three is worth 350,000 / 3, rounded to 116,667, and goes to the buyer as a
  // voucher. It is annulled next so that the whole quantity can be returned again.
  expect(tabla(vales)).toEqual([[116_667]]);
  await dueno.post(`/ventas/${arrepentida.id}/anular`);

  // From here on the store refunds the buyer itself, so what comes back is set against the store
  // and no voucher may be made out.
  await traer(cancelada('100'));
  const una = await devolver(1);
  // With one unit back, 350,000 - 116,667 = 233,333 is still booked to the store.
  const deudas = `/ventas/deudas?items=${venta.renglones[0].id}&valores=233333&importe=233333`;
  expect((await dueno.get(deudas)).cuerpo).toEqual([
    { medio: 'tienda', refId: 1, nombre: 'Tiendanube', importeCentavos: 233_333 },
  ]);
  // Annulling the return and then undoing that must restore the debt exactly, or the last two
  // units would be refunded wrongly.
  const anulacion = (await dueno.post(`/ventas/${una.id}/anular`)).cambio;
  expect((await dueno.deshacer(anulacion)).estado).toBe(200);
  await devolver(2);
  expect(tabla(vales)).toEqual([]);
  // The sale and both returns cancel out: 350,000 - 116,667 - 233,333 = 0. The annulled return is
  // left out by its state, and the equal minimum and maximum prove that no other means of payment
  // was used.
  expect(
    tabla(sql`SELECT SUM(p.importe_centavos), MIN(p.medio), MAX(p.medio) FROM venta_pagos p
                   JOIN ventas v ON v.id = p.venta_id WHERE v.estado = 'cerrada'`),
  ).toEqual([[0, 'tienda', 'tienda']]);
  expect((await dueno.get(deudas)).cuerpo).toEqual([]);
});

test('a register despatches into its own shift, and what it sells, also without the line, reaches the stores', async () => {
  const comercio = await comercioConTiendas();
  const { articulo, leer, traer, mandado, tabla } = comercio;
  const venta = { items: [{ varianteId: articulo('A'), cantidad: 2 }] };
  await leer([publicada('A')]);
  await traer(pagada('100', [{ sku: 'A' }]));
  const caja = await cajaDePrueba(comercio);
  await caja.dueno.post('/ventas', venta);

  // Without the line the register can go on selling, but it can't despatch, since the order lives
  // on the main computer.
  await caja.linea.cortar();
  await caja.dueno.post('/ventas', venta);
  expect((await caja.dueno.post('/tiendas/ventas/1/despachar')).estado).toBe(503);
  // The order leaves 10 - 1 - 1 = 8 and the first sale 6. The second sale is still in the register
  // and can't show yet.
  expect((await mandado()).map(({ stock }) => stock)).toEqual([8, 6]);

  await caja.linea.reponer();
  await caja.revisar();
  await caja.dueno.post('/tiendas/ventas/1/despachar');
  // The sale made offline arrives and takes two more units, 6 - 2 = 4. The despatch itself changes
  // nothing, because its unit was already committed.
  expect(await mandado()).toMatchObject([{ stock: 4 }]);
  // The sale has to land in the shift of the register that despatched it, or its cash count would
  // miss it.
  expect(
    tabla(
      sql`SELECT c.puesto_id FROM ventas_online o JOIN ventas v ON v.id = o.venta_id JOIN cajas c ON c.id = v.caja_id`,
    ),
  ).toEqual([[caja.puestoId]]);
});

test('a store ends up with the true stock, whatever it did to it and whichever answer was lost or late', async () => {
  const { db, dueno, articulo, leer, traer, respuestas, mandado } = await comercioConTiendas();
  const a = articulo('A');
  // What the store shows at each moment. It moves on its own when the store sells or cancels, and
  // the checks look at this figure instead of at what was sent, because only it tells whether both
  // sides agree.
  let muestra = 9;
  respuestas.actualizar = ({ cuerpo }) => {
    muestra = cuerpo.items[0].stock ?? muestra;
    return { cuerpo: { resultados: [{ ...cuerpo.items[0], ok: true }] } };
  };
  // Kept apart, because the tests below replace `respuestas.actualizar` and still need the honest
  // answer inside their own.
  const { actualizar } = respuestas;
  const alFinal = async () => {
    await mandado();
    return muestra;
  };
  const hay = (stock: number) => ejecutar(db, sql`UPDATE variantes SET stock = ${stock} WHERE id = ${a}`);
  // The store lowers its own figure first and the shop hears of the order afterwards, as with a
  // real sale there.
  const vender = async (numero: string) => {
    muestra--;
    await traer(pagada(numero, [{ extProducto: 'A' }]));
  };
  const devolver = async (numero: string) => {
    muestra++;
    await traer(cancelada(numero));
  };
  await leer([publicada('A')]);

  // The store puts the unit back and shows 9, although the goods have left and the shelf holds 9.
  // The shop has to send 8 again, even though 8 is what it wanted before as well.
  await vender('1');
  await dueno.post('/tiendas/ventas/1/despachar');
  await devolver('1');
  expect(await alFinal(), 'cancelled there after it had left').toBe(8);

  // Cancelled here, the unit is free again and the store has to go from 7 to 8. When the store
  // cancels too it adds a unit by itself, and that surplus has to be taken back.
  await vender('2');
  await dueno.post('/tiendas/ventas/2/cancelar');
  expect(await alFinal()).toBe(8);
  await devolver('2');
  expect(await alFinal(), 'cancelled here and then there').toBe(8);

  // The store applies 9 but its answer is lost. With the stock at 9 again the wanted figure is 8,
  // the last one confirmed, so trusting that confirmation would skip the sending and leave the
  // store at 9.
  hay(10);
  respuestas.actualizar = async (llamada) => {
    await actualizar(llamada);
    return 'a medias' as const;
  };
  expect(await alFinal()).toBe(9);
  respuestas.actualizar = actualizar;
  hay(9);
  expect(await alFinal(), 'an update whose answer was lost').toBe(8);

  // The page is read while the store shows 8, then an update raises it to 9 before the page
  // arrives. Its 8 equals the wanted figure but is out of date, and must not stop the next update.
  respuestas.publicaciones = async () => {
    const pagina = { cuerpo: { items: [publicada('A', 'A', { stock: muestra })] } };
    hay(10);
    await sincronizarTiendas(db);
    hay(9);
    return pagina;
  };
  await dueno.post('/tiendas/tiendanube/leer');
  expect(await alFinal(), 'a page that was read before an update').toBe(8);

  await vender('3');
  await dueno.post('/tiendas/ventas/3/despachar');
  // Only the first update is intercepted, since the handler puts the honest one back at once. The
  // store applies 7, then cancels and shows 8, and the shop hears of that before it gets the
  // answer to the update. That answer must not hide the cancellation.
  respuestas.actualizar = async (llamada) => {
    respuestas.actualizar = actualizar;
    const contestacion = await actualizar(llamada);
    muestra++;
    respuestas.ventas = () => ({ cuerpo: { ventas: [{ id: 1, venta: cancelada('3') }] } });
    await traerVentasTiendas(db);
    return contestacion;
  };
  await dueno.post('/tiendas/sincronizar');
  expect(await alFinal(), 'a cancellation during an update').toBe(7);
});

// The last two ids stand for no order, and an unusable `receptor` in the body must not stop a
// despatch.
test('odd quantities and discounts still leave; what the sale refuses stays as it was', async () => {
  const { dueno, articulo, traer, tabla } = await comercioConTiendas();
  articulo('TELA', { unidad: 'm' });
  articulo('A');
  await traer(
    pagada('1', [{ sku: 'TELA', cantidad: 1.23456 }]),
    pagada('2', [{ sku: 'A' }], { descuentoCentavos: 500_000 }),
    pagada('3', [{ sku: 'A', cantidad: 1.5 }]),
    pagada('4', [{}, {}]),
    pagada('5', []),
  );
  const resultados = [];
  for (const id of [1, 2, 3, 4, 5, 6, 'x']) {
    const { cuerpo } = await dueno.post(`/tiendas/ventas/${id}/despachar`, { receptor: 7 });
    resultados.push(cuerpo.error?.mensaje ?? cuerpo.venta.totalCentavos);
  }
  // The cloth is rounded to 1.235 m, and at 120,000 a metre that makes 148,200. A discount larger
  // than the order brings the total to 0 and not below it.
  expect(resultados).toEqual([
    148_200,
    0,
    'Artículo A se vende por unidad.',
    'Hay 2 artículos sin elegir.',
    'La venta no tiene artículos.',
    'No encontramos esa venta online.',
    'No encontramos esa venta online.',
  ]);
  expect(tabla(ESTADOS)[2]).toEqual(['3', 'nueva', 0]);
});

test('an order goes only where its state lets it, and a cancellation frees its stock', async () => {
  const { dueno, articulo, leer, traer, mandado } = await comercioConTiendas();
  articulo('A');
  await leer([publicada('A')]);
  await traer(...['1', '2', '3'].map((numero) => pagada(numero, [{ sku: 'A' }])));
  // The steps depend on each other: each one starts from the state that the previous ones left, so
  // they can't be reordered.
  for (const [paso, resultado] of [
    ['1/nueva', 'Sólo una venta preparada vuelve a nueva.'],
    ['1/preparar', 'preparada'],
    ['1/nueva', 'nueva'],
    ['1/cancelar', 'cancelada'],
    ['1/preparar', 'Esa venta ya no está para preparar.'],
    ['1/despachar', 'Esa venta se canceló en la tienda.'],
    ['2/preparar', 'preparada'],
    ['3/despachar', 'despachada'],
    ['3/cancelar', 'Esa venta ya se despachó.'],
  ]) {
    const { cuerpo } = await dueno.post(`/tiendas/ventas/${paso}`);
    // A despatch answers with the order inside `ventaOnline`, the other steps with the order
    // itself.
    expect(cuerpo.error?.mensaje ?? (cuerpo.ventaOnline ?? cuerpo).estado, paso).toBe(resultado);
  }
  await traer(cancelada('2'));
  // Three waiting orders leave 10 - 1 - 3 = 6, and the cancellations of 1 and 2 free a unit each.
  // The despatch of 3 sends nothing, as its unit moves from committed to sold.
  expect((await mandado()).map(({ stock }) => stock)).toEqual([6, 7, 8]);
  expect((await dueno.put('/tiendas/ventas/2/renglones/2', { varianteId: 1 })).cuerpo.error.mensaje).toBe(
    'Esa venta ya no se puede cambiar.',
  );
});

test('a chosen article is remembered for its listing, and the store hears of it only once that is committed', async () => {
  const { db, dueno, articulo, leer, traer, mandado } = await comercioConTiendas();
  const a = articulo('A');
  // The second reading lacks one of the listings, so there is nothing left to remember a choice
  // for, although its order line can still be given an article.
  await leer([publicada('viva', null), publicada('caída', null)]);
  await leer([publicada('viva', null)]);
  await traer(pagada('1', [{ extProducto: 'viva' }, { extProducto: 'caída' }]));
  const elegir = (renglon: number, recordar: boolean) =>
    dueno.put(`/tiendas/ventas/1/renglones/${renglon}`, { varianteId: a, recordar });

  // The choice succeeds and the transaction around it fails. Had the sending been set off before
  // the commit, the store would hear of a stock that was never saved.
  const arrepentido = () => {
    elegirArticuloRenglon(db, 1, 1, { varianteId: a, recordar: true }, dueno.id);
    throw new Error('Se deshace');
  };
  expect(() => transaccion(db, arrepentido)).toThrow('Se deshace');
  expect(await mandado()).toEqual([]);

  // A refused choice must change nothing: the count of 1 after linking the first line shows that
  // the second is still without its article.
  expect((await elegir(2, true)).cuerpo.error.mensaje).toBe('No encontramos esa publicación.');
  expect((await elegir(3, false)).cuerpo.error.mensaje).toBe('No encontramos ese renglón.');
  expect((await elegir(1, true)).cuerpo.sinVincular).toBe(1);
  expect(await mandado()).toEqual([
    { extProducto: 'viva', extVariante: '', stock: 8, precioCentavos: 100_000 },
  ]);
  expect((await elegir(2, false)).cuerpo.sinVincular).toBe(0);
});

// Both orders hold the same lines, but one is cancelled before the link is made, so it has to keep
// both of its lines unlinked. Only the open order commits stock: 10 - 1 - 2 = 7.
test('linking a listing gives its article to the orders that wait for one, and so commits their stock', async () => {
  const { dueno, articulo, leer, traer, mandado, publicacion } = await comercioConTiendas();
  const a = articulo('A');
  await leer([publicada('1', null), publicada('2', null)]);
  const items = [{ extProducto: '1', cantidad: 2 }, { extProducto: '2' }];
  await traer(pagada('llega', items), pagada('no va', items));
  await dueno.post('/tiendas/ventas/2/cancelar');
  await dueno.put(`/tiendas/publicaciones/${publicacion('1')}`, { varianteId: a });
  expect(await mandado()).toMatchObject([{ extProducto: '1', stock: 7 }]);
  expect((await dueno.get('/tiendas/ventas?ver=todas')).cuerpo).toMatchObject([
    { sinVincular: 2 },
    { sinVincular: 1 },
  ]);
});

test('the open orders come oldest first, and a search goes through the whole view', async () => {
  const { db, dueno } = await comercioConTiendas();
  // One order a minute, in a single transaction. The count exceeds both the 500 that a view
  // returns and the 1,000 that a search reads at a time.
  transaccion(db, () => {
    for (let i = 1; i <= 1200; i++) {
      const comprador = { nombre: i === 2 ? 'Iñaki Núñez' : 'Eva', email: `eva${i}@example.com` };
      guardarVentaTienda(db, pagada(`N${i}`, [], { fecha: new Date(i * 60_000).toISOString(), comprador }));
    }
  });
  // Only two orders stay open, one near each end, which makes the opposite directions of the views
  // visible.
  ejecutar(db, sql`UPDATE ventas_online SET estado = 'despachada' WHERE id NOT IN (5, 900)`);
  const numeros = async (consulta: string) =>
    (await dueno.get(`/tiendas/ventas?${consulta}`)).cuerpo.map((venta: { numero: string }) => venta.numero);
  expect(await numeros('')).toEqual(['N5', 'N900']);
  expect(await numeros('ver=nueva')).toEqual(['N900', 'N5']);
  // N2 is the last but one of 1,198 despatched orders, so it is found only if the search goes past
  // the first batch. The leading plus is a blank that has to be trimmed.
  expect(await numeros('ver=despachada&q=+iñaki+núñez')).toEqual(['N2']);
  // The search is for a literal percent sign, which no order holds; as a wildcard it would match
  // them all.
  expect(await numeros('ver=todas&q=%25')).toEqual([]);
  // A search that matches everything is cut at the same 500 as the plain view, and a repeated `q`
  // must not fail.
  for (const consulta of ['ver=todas', 'ver=todas&q=EXAMPLE', 'ver=todas&q=a&q=b']) {
    const todas = await numeros(consulta);
    expect([todas.length, todas[0], todas.at(-1)]).toEqual([500, 'N1200', 'N701']);
  }
});
