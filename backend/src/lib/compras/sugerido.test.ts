/*
 * Checks what the shop is told to order and which sale prices it is told to review. The tests
 * build a shop, move stock or receive purchases in it, and compare the suggestions with figures
 * worked out by hand. Where a list is compared its length counts too, so an article left out of
 * the expected one must not be suggested. Steps within a test depend on their order, because costs
 * and margins follow from the purchases before them.
 */
import { expect, test } from 'vitest';
import { AUTOR, causa, producto, TODAS } from '#pruebas/catalogo.ts';
import { tiendaQueCompra } from '#pruebas/compras.ts';
import { vender } from '#pruebas/ventas.ts';
import { haceDias } from '#shared/formato.ts';
import { dato, ejecutar, sql } from '../../db/sql.ts';
import { aumentoMasivo } from '../catalogo/productos/aumento.ts';
import { modificarProducto } from '../catalogo/productos/guardar.ts';
import { moverStock } from '../catalogo/stock.ts';
import { anularCompra } from './anular.ts';
import { pedidoSugerido, preciosARevisar } from './sugerido.ts';

test('what is at its minimum is suggested by what it sold in four weeks', async () => {
  const { db, sur, articulo, recibir } = tiendaQueCompra();
  const yerba = articulo('Yerba', { stockMinimo: 5, stockInicial: 30, proveedorId: sur });
  articulo('azúcar', { stockMinimo: 5, stockInicial: 5, proveedorId: sur });
  articulo('Suelto', { stockMinimo: 1 });
  // From here down none may be suggested: one is over its minimum, one has none, one keeps no
  // stock, and two are made out of the yerba.
  articulo('Sobra', { stockMinimo: 5, stockInicial: 6 });
  articulo('Sin mínimo');
  articulo('Servicio', { stockMinimo: 5, controlaStock: false });
  articulo('Pack', { stockMinimo: 5, packVarianteId: yerba.varianteId, packCantidad: 6 });
  articulo('Por kilo', { stockMinimo: 5, sueltoDeVarianteId: yerba.varianteId, sueltoCantidad: 15 });

  moverStock(db, yerba.varianteId, -22, causa('venta', 'venta:1'));
  // Ages the movements made so far, so that the sale of 22 falls outside the four weeks. It must
  // run before the next sale.
  ejecutar(db, sql`UPDATE movimientos_stock SET fecha = ${haceDias(29)}`);
  moverStock(db, yerba.varianteId, -13, causa('venta', 'venta:2'));
  moverStock(db, yerba.varianteId, 2, causa('anulacion', 'venta:2'));
  // Stock ends at 30 - 22 - 13 + 2 = -3 and sales at 13 - 2 = 11. A purchase received and then
  // cancelled alters neither.
  anularCompra(db, recibir([yerba.renglon(50)]).compra.id, '', AUTOR);

  const ver = async (proveedorId?: number) =>
    (await pedidoSugerido(db, { proveedorId })).map((f) => [
      f.nombre,
      f.proveedor,
      f.stock,
      f.vendido,
      f.sugerida,
    ]);
  // With nothing sold, the amounts equal twice the minimum less the stock: 2 × 1 - 0 = 2 and 2 × 5
  // - 5 = 5. The yerba's 16 is the 11 sold plus its minimum of 5.
  expect(await ver()).toEqual([
    ['Suelto', null, 0, 0, 2],
    ['azúcar', 'Distribuidora Sur', 5, 0, 5],
    ['Yerba', 'Distribuidora Sur', -3, 11, 16],
  ]);
  expect(await ver(sur)).toHaveLength(2);
});

test('whatever a sale took off the shelf counts once, when it leaves', async () => {
  const { db, articulo } = tiendaQueCompra();
  const cemento = articulo('Cemento', { stockMinimo: 500, stockInicial: 400 });
  for (const [cantidad, tipo, referencia] of [
    [-100, 'venta', 'remito:1'],
    [20, 'devolucion', 'remito:1'],
    [-8, 'apartado', 'sena:1'],
    [3, 'vuelve_apartado', 'sena:1'],
    [-4, 'prueba', 'prueba:1'],
    [-50, 'ajuste', undefined],
    [-30, 'anulacion', 'compra:1'],
  ] as const) {
    moverStock(db, cemento.varianteId, cantidad, causa(tipo, referencia));
  }
  // 100 - 20 + 8 - 3 + 4 = 89. The adjustment and the cancelled purchase lower the stock without
  // being sales.
  expect(await pedidoSugerido(db)).toMatchObject([{ vendido: 89 }]);
});

// 3 + 8 is over the minimum of 9, while 3 + 6 is just at it. S then has a share of 5 and is
// suggested 2 × 5 - 3 = 7; M, with 6, isn't listed.
test.each([
  [8, []],
  [6, [{ nombre: 'Remera · S', stockMinimo: 5, sugerida: 7 }]],
])('sizes share the minimum of 9, also when they came later: with 3 and %i', async (stock, faltan) => {
  const { db } = tiendaQueCompra();
  const variantes = [
    { talle: 'S', stock: 3 },
    { talle: 'M', stock },
  ];
  modificarProducto(db, producto(db, 'Remera', { stockMinimo: 9 }).id, { variantes }, AUTOR, TODAS);
  expect(await pedidoSugerido(db)).toMatchObject(faltan);
});

// The loose food has 3 against a minimum of 5 each time. A bag in stock is enough to ask for
// nothing, and a bag with its own minimum is asked for in place of the loose food.
test.each([
  ['one left of a bag that nobody gave a minimum', { stockInicial: 1 }, []],
  ['none left of it', {}, [{ nombre: 'Suelto', sugerida: 7 }]],
  ['a bag that is asked for by itself', { stockMinimo: 1 }, [{ nombre: 'Bolsa' }]],
])('loose food at its minimum, with %s', async (_, bolsa, faltan) => {
  const { db, articulo } = tiendaQueCompra();
  const { varianteId } = articulo('Bolsa', bolsa);
  const suelto = { unidad: 'kg', sueltoDeVarianteId: varianteId, sueltoCantidad: 15 } as const;
  articulo('Suelto', { ...suelto, stockMinimo: 5, stockInicial: 3 });
  expect(await pedidoSugerido(db)).toMatchObject(faltan);
});

test('the price review keeps the margin of each product whose cost changes', () => {
  const { db, articulo } = tiendaQueCompra();
  const [yerba, igual] = [articulo('Yerba'), articulo('Igual')];
  const nuevo = articulo('Nuevo', { costoCentavos: 0 });
  const regalado = articulo('Regalado', { costoCentavos: 1 });
  const adentro = articulo('Lata');
  const pack = articulo('Pack', {
    costoCentavos: 0,
    precioCentavos: 9000,
    packVarianteId: adentro.varianteId,
    packCantidad: 6,
  });
  // Yerba comes twice and its last cost counts. Igual drops out, as neither a zero cost nor a zero
  // quantity changes anything. The pack at 12000 puts each of its 6 tins at 2000, so Lata is
  // reviewed without a line of its own.
  const revisados = preciosARevisar(db, [
    yerba.renglon(1, 5000),
    ...[igual.renglon(1), igual.renglon(1, 0), igual.renglon(0, 2000)],
    nuevo.renglon(1, 700),
    regalado.renglon(1, 9_000_000_000),
    pack.renglon(1, 12_000),
    yerba.renglon(1, 1400),
  ]);
  // Nuevo had no cost, hence no margin to keep. Keeping Regalado's would multiply its price by
  // 9000 million, so the suggestion stays at 1500.
  expect(revisados.map((p) => [p.nombre, p.costoNuevoCentavos, p.precioSugeridoCentavos])).toEqual([
    ['Regalado', 9_000_000_000, 1500],
    ['Yerba', 1400, 3000],
    ['Nuevo', 700, 1500],
    ['Lata', 2000, 3000],
    ['Pack', 12_000, 18_000],
  ]);
});

test.each([false, true])('no raise adds to the next delivery (its cost raised, too: %s)', (incluirCosto) => {
  const { db, articulo, recibir } = tiendaQueCompra();
  const yerba = articulo('Yerba', { costoCentavos: 100_000, precioCentavos: 150_000 });
  const aumentar = () => aumentoMasivo(db, { porcentaje: 10, incluirCosto }, AUTOR, true);
  const proponen = (costo: number) =>
    preciosARevisar(db, [yerba.renglon(1, costo)])[0]?.precioSugeridoCentavos ?? yerba.precios()[1];
  aumentar();
  // The raise took 150000 to 165000, which is to 110000 what 150000 was to 100000.
  expect(proponen(110_000), 'the raise came ahead of it').toBe(165_000);

  recibir([yerba.renglon(1, 130_000)]);
  aumentar();
  const [costo] = yerba.precios();
  // The purchase leaves the price at 165000 and the raise makes it 181500. Another 5% is 190575,
  // proposed as 191000.
  expect(proponen(costo * 1.05), 'the price was left at a dearer one').toBe(191_000);

  recibir([yerba.renglon(1, costo * 0.9)]);
  aumentar();
  // The price is now 181500 × 1.1 = 199650, just what a cost 10% over `costo` calls for. The
  // cheaper delivery in between must not serve as the base.
  expect(proponen(costo * 1.1), 'another supplier came between').toBe(199_650);
});

test('what is sold out of a bag or a pack costs its part from the purchase on, and is reviewed with it', () => {
  const { db, articulo, recibir, deshacer } = tiendaQueCompra();
  const bolsa = articulo('Bolsa', { costoCentavos: 15_000 });
  const suelto = articulo('Suelto', {
    unidad: 'kg',
    sueltoDeVarianteId: bolsa.varianteId,
    sueltoCantidad: 15,
  });
  const lata = articulo('Lata');
  const pack = articulo('Pack', { costoCentavos: 6000, packVarianteId: lata.varianteId, packCantidad: 6 });
  const todos = [bolsa, suelto, lata, pack];
  const antes = todos.map((a) => a.precios());
  const renglones = [bolsa.renglon(1, 30_000), pack.renglon(1, 9000)];

  const revisados = preciosARevisar(db, renglones);
  expect(new Map(revisados.map((p) => [p.nombre, p.costoNuevoCentavos]))).toEqual(
    new Map([
      ['Bolsa', 30_000],
      ['Suelto', 2000],
      ['Lata', 1500],
      ['Pack', 9000],
    ]),
  );
  const precios = revisados.map((p) => ({ ...p, precioCentavos: 50_000 }));
  // Suelto and Lata have no line in the purchase, yet their prices are taken because their costs
  // change with it: 30000 / 15 = 2000 and 9000 / 6 = 1500.
  const { cambioId } = recibir(renglones, { precios });
  expect(todos.map((a) => a.precios())).toEqual([30_000, 2000, 1500, 9000].map((costo) => [costo, 50_000]));
  deshacer(cambioId);
  expect(todos.map((a) => a.precios())).toEqual(antes);
});

test('nothing follows a cost that was never known, but for a purchase that was undone', () => {
  const { db, articulo, recibir, deshacer } = tiendaQueCompra();
  const lata = articulo('Lata', { costoCentavos: 0 });
  articulo('Picada', { kit: [{ varianteId: lata.varianteId, cantidad: 2 }] });
  deshacer(recibir([lata.renglon(1, 700)]).cambioId);
  const revisados = preciosARevisar(db, [lata.renglon(1, 780)]);
  // Both the tin and the kit keep their price: the undone purchase at 700 must not serve as the
  // base of a margin.
  expect(revisados.map((p) => p.precioSugeridoCentavos - p.precioActualCentavos)).toEqual([0, 0]);
});

test('whatever is made of the units that come loose is reviewed with them, and sells at their cost', () => {
  const { db, articulo, recibir, deshacer } = tiendaQueCompra();
  const lata = articulo('Lata', { costoCentavos: 0, precioCentavos: 150_000 });
  const deLatas = { packVarianteId: lata.varianteId, packCantidad: 6 };
  const pack = articulo('Pack', { costoCentavos: 0, precioCentavos: 800_000, ...deLatas });
  const kit = articulo('Picada', {
    precioCentavos: 300_000,
    kit: [{ varianteId: lata.varianteId, cantidad: 2 }],
  });
  const todos = [lata, pack, kit];
  recibir([pack.renglon(10, 600_000)]);
  recibir([lata.renglon(10, 120_000)]);
  // The pack first puts the tin at 600000 / 6 = 100000. The tin's own purchase then takes over,
  // with 6 × 120000 for the pack and 2 × 120000 for the kit.
  expect(todos.map((a) => a.precios()[0])).toEqual([120_000, 720_000, 240_000]);

  // The prices didn't follow the rise from 100000 to 120000, so the margin is still measured from
  // 100000: 150000 × 1.44 = 216000, and likewise 800000 and 300000 × 1.44.
  const revisados = preciosARevisar(db, [lata.renglon(10, 144_000)]);
  expect(revisados.map((p) => [p.nombre, p.costoNuevoCentavos, p.precioSugeridoCentavos]).toSorted()).toEqual(
    [
      ['Lata', 144_000, 216_000],
      ['Pack', 864_000, 1_152_000],
      ['Picada', 288_000, 432_000],
    ],
  );
  const precios = [{ productoId: kit.id, precioCentavos: 360_000 }];
  const { cambioId } = recibir([lata.renglon(10, 144_000)], { precios });
  expect(kit.precios()).toEqual([288_000, 360_000]);
  vender(db, { items: [{ varianteId: pack.varianteId, cantidad: 1 }] });
  expect(
    dato(db, sql`SELECT costo_unitario_centavos FROM venta_items WHERE variante_id = ${pack.varianteId}`),
  ).toBe(864_000);
  deshacer(cambioId);
  expect(todos.map((a) => a.precios()[0])).toEqual([120_000, 720_000, 240_000]);
  // Bought later, it says what its units cost, and with them the rest.
  recibir([pack.renglon(1, 660_000)]);
  expect(todos.map((a) => a.precios()[0])).toEqual([110_000, 660_000, 220_000]);
  // So does what becomes a pack after it was bought, later or in the same purchase.
  for (const conLatas of [[], [lata.renglon(6, 120_000)]]) {
    // Six tins at 120000 would make 720000, but the box keeps the 700000 that was paid for it.
    const caja = articulo('Caja');
    recibir([...conLatas, caja.renglon(1, 700_000)]);
    modificarProducto(db, caja.id, deLatas, AUTOR, TODAS);
    expect(caja.precios()[0]).toBe(700_000);
  }
});
