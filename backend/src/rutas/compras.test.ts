/*
 * Exercises the purchase routes, and the expense ones for permissions, through a test server with
 * its own database. Most of the work is in conCompras, which builds four purchases in a fixed
 * order; the tests then name them by number and supplier id. From there they check the list, the
 * exports, the suggested order, what a supplier's file teaches and who may do what. Amounts go in
 * as centavos and come out of the exports as pesos.
 */
import { expect, test } from 'vitest';
import { tiendaQueCompra } from '#pruebas/compras.ts';
import { planilla } from '#pruebas/planillas.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { dentroDe } from '#shared/formato.ts';
import { exportarCompras, exportarCuentasProveedores } from '../lib/compras/exportar.ts';
import { guardarAjuste } from '../lib/nucleo/ajustes.ts';

/** An open order, a purchase on credit, one without a supplier, and a cancelled order to another supplier. */
async function conCompras() {
  const comercio = await comercioDePrueba();
  const { dueno } = comercio;
  const { sur, articulo } = tiendaQueCompra(comercio.db);
  const [yerba, pan] = [articulo('Yerba'), articulo('Pan', { stockMinimo: 2 })];
  const acme = (await dueno.post('/proveedores', { nombre: 'acme' })).cuerpo.id;
  const pedir = (proveedorId: number) =>
    dueno.post('/compras/pedidos', { proveedorId, renglones: [yerba.renglon(3), pan.renglon(1)] });
  // The awaits inside the array run one after another, so the purchases are numbered 1 to 4 in
  // this order. The receipt for order 2 and the cancelling of order 4 count on it, and so do the
  // numbers expected in the tests.
  const respuestas = [
    await pedir(sur),
    await pedir(sur),
    await dueno.post('/compras', {
      pedidoId: 2,
      renglones: [yerba.renglon(2, 1050)],
      fecha: '2026-03-10',
      pagoCentavos: 100,
      vence: '2026-04-10',
      remito: '7',
      factura: { tipo: 'C' },
    }),
    await dueno.post('/compras', { renglones: [yerba.renglon(9)], fecha: '2026-03-11' }),
    await pedir(acme),
    await dueno.post('/compras/pedidos/4/cancelar'),
  ];
  // Each step must succeed and bring a change with it, so that a test does not go on with half of
  // its purchases. Cancelling answers 200 because it creates nothing.
  expect(respuestas.map((r) => [r.estado, r.cambio !== null])).toEqual(
    [201, 201, 201, 201, 201, 200].map((estado) => [estado, true]),
  );
  return { ...comercio, yerba };
}

// An unknown order, even one named like a property that every object has, and a date that is not
// one are ignored, but a supplier that is not a number finds nothing. By supplier, capitals do not
// count (acme goes before Distribuidora Sur), and the purchase without one stays last in both
// directions. By total the amounts are 21, 40, 41.50 and 94.50, which gives 2, 1, 4, 3.
test('the list is filtered and ordered', async () => {
  const { dueno } = await conCompras();
  for (const [consulta, numeros] of [
    ['estado=todas&orden=constructor&desde=ayer', [4, 3, 2, 1]],
    ['estado=pedida', [1]],
    ['proveedorId=1', [2, 1]],
    ['proveedorId=x', []],
    ['desde=2026-03-10&hasta=2026-03-10', [2]],
    ['orden=proveedor', [2, 1, 4, 3]],
    ['orden=proveedor&dir=asc', [4, 2, 1, 3]],
    ['orden=total&dir=asc', [2, 1, 4, 3]],
    ['orden=fecha&dir=asc', [2, 3, 1, 4]],
  ] as const) {
    const { cuerpo } = await dueno.get(`/compras?${consulta}`);
    expect([consulta, cuerpo.map((c: { numero: number }) => c.numero)]).toEqual([consulta, numeros]);
  }
});

test('the exports tell each state, what is left to pay, and what did not arrive', async () => {
  const { db } = await conCompras();
  const hojas = await exportarCompras(db, { orden: 'numero', dir: 'asc' });
  const [compras, articulos] = hojas.map((hoja) => Array.from(hoja.filas));
  // The first row holds the headings. Order 1 is 3 × 10 + 10 = 40. Purchase 2 came at 10.50, so it
  // is 2 × 10.50 = 21, with 1 paid and 20 left. That receipt also raised the cost of Yerba for
  // what follows: 9 × 10.50 = 94.50, and 3 × 10.50 + 10 = 41.50 for acme.
  expect(compras?.slice(1).map((f) => f.slice(2, 11))).toEqual([
    ['Distribuidora Sur', null, null, 'Pedido sin recibir', 2, 40, null, null, null],
    ['Distribuidora Sur', 'Factura C', '7', 'Recibida', 2, 21, 1, 20, '2026-04-10'],
    ['Sin proveedor', null, null, 'Recibida', 1, 94.5, 94.5, 0, null],
    ['acme', null, null, 'Pedido cancelado', 2, 41.5, null, null, null],
  ]);
  // Pan was in order 2 but not in its receipt, so its line stays with quantity 0 instead of
  // vanishing.
  expect(articulos?.filter(([numero]) => numero === 2).map((f) => f.slice(3, 7))).toEqual([
    ['Yerba', 2, 10.5, 21],
    ['Pan', 0, 10, 0],
  ]);
  expect(exportarCuentasProveedores(db)[0]?.filas[1]).toEqual(['Distribuidora Sur', null, 20, 20, null]);
});

// Pan has a minimum stock of 2 and none was received, so it is the article to reorder. Supplier 1
// offers it at 12 pesos and supplier 2 at 9, and the cheaper offer comes first.
test('the suggested order brings the offers of the price lists only where suppliers are compared', async () => {
  const { db, dueno } = await conCompras();
  for (const [proveedorId, pesos] of [
    [1, 12],
    [2, 9],
  ] as const) {
    const lista = await planilla([
      ['Descripción', 'Precio'],
      ['Pan', pesos],
    ]);
    const { id } = (await dueno.post('/listas/analizar', { ...lista, proveedorId })).cuerpo;
    await dueno.post('/listas/guardar', { id, mapeo: { 0: 'descripcion', 1: 'costo' } });
  }
  const ofertas = async () => (await dueno.get('/compras/sugerido')).cuerpo[0].opciones;
  expect(await ofertas()).toMatchObject([
    { proveedor: 'acme', costoCentavos: 900, masBarato: true },
    { proveedor: 'Distribuidora Sur', costoCentavos: 1200, masBarato: false },
  ]);
  // With the comparison switched off the options are missing from the answer, not just empty.
  guardarAjuste(db, 'funciones_apagadas', ['comparar_proveedores']);
  expect(await ofertas()).toBeUndefined();
});

test("a receipt from a supplier's file teaches its columns and its names, unless it is refused", async () => {
  const { dueno, yerba } = await conCompras();
  const archivo = await planilla([
    ['Cantidad', 'Descripción', 'Precio', 'Oferta'],
    [2, 'YB MATE BULTO', 200, 120],
  ]);
  const analizar = async () =>
    (await dueno.post('/compras/importar/analizar', { ...archivo, proveedorId: 1 })).cuerpo;
  // The mapping goes from column position to meaning. It skips column 2, the list price, and takes
  // the cost from column 3, the offer. One pack in the file stands for 10 units in stock, so its 2
  // packs are the 20 units received below.
  const importacion = {
    id: (await analizar()).id,
    mapeo: { 0: 'cantidad', 1: 'descripcion', 3: 'costo' },
    equivalencias: [{ descripcion: 'YB MATE BULTO', varianteId: yerba.varianteId, multiplicador: 10 }],
  };
  const recibir = (cantidad: number) =>
    dueno.post('/compras', { proveedorId: 1, renglones: [yerba.renglon(cantidad)], importacion });
  // A receipt of nothing is refused, and the names that came with it must not be kept either.
  await recibir(0);
  expect((await dueno.get('/compras/equivalencias/1')).cuerpo).toEqual([]);
  await recibir(20);
  // The second reading gets no mapping, so what it knows was learnt from the receipt. The cost of
  // 12,000 centavos is the offer of 120 pesos for the whole pack; the list price would have given
  // 20,000.
  expect((await analizar()).renglones).toMatchObject([
    { articulo: { varianteId: yerba.varianteId }, multiplicador: 10, costoCentavos: 12_000 },
  ]);
});

test('whoever may only look reads everything and changes nothing', async () => {
  const { dueno, empleado, yerba } = await conCompras();
  await dueno.post('/gastos', { fecha: dentroDe(0), importeCentavos: 100, detalle: 'Bolsas' });
  const mira = await empleado({ proveedores: 'ver', gastos: 'ver' });
  const ajeno = await empleado({}, 'Carla Díaz');
  const lecturas = {
    '/compras': ['', '/2', '/exportar', '/sugerido', '/cuentas', '/cuentas/1', '/cuentas/exportar'],
    '/gastos': ['', '/1', '/resumen', '/categorias'],
  };
  for (const camino of Object.entries(lecturas).flatMap(([raiz, caminos]) => caminos.map((c) => raiz + c))) {
    expect([camino, (await mira.get(camino)).estado, (await ajeno.get(camino)).estado]).toEqual([
      camino,
      200,
      403,
    ]);
  }
  // This one is a POST only to carry its lines, so looking is enough. A cost of 1 centavo differs
  // from the one on record, which brings back one line.
  expect(
    (await mira.post('/compras/revisar-precios', { renglones: [yerba.renglon(1, 1)] })).cuerpo,
  ).toHaveLength(1);

  for (const [metodo, camino] of [
    ['post', '/compras'],
    ['post', '/compras/pedidos'],
    ['post', '/compras/pedidos/1/cancelar'],
    ['put', '/compras/2/factura'],
    ['post', '/compras/2/anular'],
    ['post', '/compras/cuentas/1/pago'],
    ['post', '/compras/cuentas/1/ajuste'],
    ['post', '/gastos'],
    ['put', '/gastos/1'],
    ['post', '/gastos/categorias'],
    ['put', '/gastos/categorias/1'],
    ['delete', '/gastos/1'],
  ] as const) {
    // The refusal names the section, the first part of the path: compras or gastos. No body is
    // sent, so the permission has to be checked before the data.
    expect((await mira[metodo](camino)).cuerpo.error.mensaje).toBe(
      `No tenés permiso para cargar ${camino.split('/')[1]}.`,
    );
    // Nor does anything go wrong for whoever may, when the body is missing.
    expect((await dueno[metodo](camino)).estado).toBeLessThan(404);
  }
  expect((await mira.get('/compras/abc')).cuerpo).toEqual({ error: { mensaje: 'No encontramos eso.' } });
});
