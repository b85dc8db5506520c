/*
 * Checks the till's arithmetic, first against a test service that registers the same sales and
 * then by itself. In the first two tests a draft is built, `sumasDe` works out what it comes to,
 * `entradaDe` turns it into a request, and the reply must give the same amounts. The later ones
 * call the functions with fixed numbers and no service. Amounts are whole centavos, and many are
 * chosen so that percentages don't divide evenly and rounding shows.
 */
import { expect, test } from 'vitest';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { MEDIOS_POR_DEFECTO } from '#shared/ventas.ts';
import { anticipoDeSena } from '@/ventas/apartados/reglas.ts';
import { dePresupuesto } from '@/ventas/presupuestos/reglas.ts';
import {
  agregar,
  type Borrador,
  borradorNuevo,
  cambiarRenglon,
  conAnticipo,
  conPapel,
  quitarActual,
  type RenglonNuevo,
} from './borrador.ts';
import { entradaDe, paraAutorizar } from './entrada.ts';
import { deEtiqueta, dePrendas, deTicket } from './renglones.ts';
import { calcularPago, pagarCon, senaQueSobra, sumasDe } from './sumas.ts';

/**
 * Adds the lines through `agregar`, as the till does, so equal articles join in one line and the
 * last one added is current. `resto` is laid over the result and replaces whole fields.
 */
const con = (renglones: RenglonNuevo[], resto: Partial<Borrador> = {}): Borrador => ({
  ...renglones.reduce(agregar, borradorNuevo()),
  ...resto,
});

// The cases share one shop and are registered one after another, so points, deposits and vouchers
// used by one are spent for the next.
test('the till comes to what the service charges, and asks for a PIN exactly where the service wants one', async () => {
  const { dueno, empleado } = await comercioDePrueba('ropa');
  const cajero = await empleado({ ventas: 'ver' });
  const crear = async (camino: string, datos: object) => (await dueno.post(camino, datos)).cuerpo;
  const alta = async (nombre: string, precioCentavos: number): Promise<RenglonNuevo> => {
    const { id, variantes } = await crear('/productos', { nombre, precioCentavos, stockInicial: 99 });
    return {
      productoId: id,
      varianteId: variantes[0].id,
      nombre,
      unidad: 'u',
      cantidad: 1,
      listaCentavos: precioCentavos,
    };
  };
  const [media, jean, arreglo] = [
    await alta('Media', 33_333),
    await alta('Jean', 999_999),
    await alta('Arreglo', 0),
  ];
  // The second sock at half price: 66,666 less 16,667 gives the 49,999 that several cases start
  // from.
  await crear('/promociones', {
    nombre: 'Segunda',
    tipo: 'segunda',
    porcentaje: 50,
    productos: [{ productoId: media.productoId }],
  });
  await dueno.put('/clientes/frecuentes/config', {
    puntos: { activo: true },
    descuentoFijo: { activo: true },
  });
  // Her 7.5 % of the jean's 999,999 is 75,000, which leaves 924,999. When a sock comes back in the
  // same sale those 75,000 stay the same: 967,407 becomes 892,407, so the percentage is taken from
  // what goes out and not from the difference.
  const eva = await crear('/clientes', { nombre: 'Eva Paz', descuentoPorcentaje: 7.5 });
  await crear(`/clientes/${eva.id}/puntos`, { puntos: 500, detalle: 'Los de la tarjeta' });
  const cliente = { ...eva, beneficios: (await dueno.get(`/clientes/${eva.id}/beneficios`)).cuerpo };
  const anterior = await crear('/ventas', {
    items: [{ ...media, cantidad: 3 }, jean],
    descuentoCentavos: 7777,
  });
  // Registers a quote and brings it into a draft, empty unless one is given, the way the till does
  // with any paper.
  const presupuestar = async (items: object[], descuentoCentavos = 0, venta = con([])) =>
    conPapel(venta, dePresupuesto(await crear('/presupuestos', { items, descuentoCentavos })));
  const aPrecioDeLista = (r: RenglonNuevo) => ({ ...r, precioUnitarioCentavos: r.listaCentavos });
  const medias = { ...aPrecioDeLista(media), cantidad: 2 };
  const deLosDos = [medias, aPrecioDeLista(jean)];
  const fijo = { cliente, beneficio: { tipo: 'fijo', canjes: 0 } } as const;
  // The deposit covers a jean and a sock. Taking the jean alone leaves 33,333 of it for the sock,
  // so 466,667 go to the jean and 533,332 are still to be paid.
  const sena = await crear('/senas', {
    cliente: 'Eva Paz',
    items: [jean, media],
    senaCentavos: 500_000,
    medio: 'efectivo',
  });
  const vale = await crear('/vales', { tipo: 'regalo', importeCentavos: 50_000, medio: 'efectivo' });
  // Read after the promotion is created, since the sums take promotions from here.
  const tarifas = (await dueno.get('/ventas/config')).cuerpo;

  // Each case has its draft, what is left to pay, and `true` if a PIN is wanted. For fewer than
  // were quoted, one of two socks takes half of both discounts: 33,333 − 2,500 − 7,500 = 23,333.
  // For a discount on the whole, the socks' part of 320,000 is 66,666 in 1,066,665, or 20,000,
  // which leaves 46,666 once the jean is removed.
  const casos: [string, Borrador, falta: number, conPin?: true][] = [
    ['scans of one article earn its promotion', con([media, jean, media]), 1_049_998],
    ['a typed price earns none', con([{ ...media, cantidad: 2, precioCentavos: 30_000 }]), 60_000, true],
    [
      'nor does a discounted line',
      con([{ ...media, cantidad: 2, rebaja: { porcentaje: 12.5 } }]),
      58_333,
      true,
    ],
    ['anybody prices what has no price', con([{ ...arreglo, precioCentavos: 1500 }]), 1500],
    ['a discount comes after promotions', con([media, media], { rebaja: { porcentaje: 10 } }), 44_999, true],
    ["a benefit is the customer's right", con([jean], fijo), 924_999],
    [
      'also when something comes back for what goes out',
      con([deTicket(anterior, anterior.renglones[0], 1), jean], fijo),
      892_407,
    ],
    [
      'points go only as far as the sale',
      con([jean], { cliente, beneficio: { tipo: 'puntos', canjes: 5 } }),
      0,
    ],
    [
      'what comes back is worth what was paid',
      con([deTicket(anterior, anterior.renglones[0], 1), jean]),
      967_407,
    ],
    ['a quote keeps its price', await presupuestar([{ ...jean, precioUnitarioCentavos: 800_000 }]), 800_000],
    [
      "a promotion that is better takes the place of the quote's discount",
      await presupuestar([medias], 5000),
      49_999,
    ],
    ["the quote's discount, that of a promotion", await presupuestar([medias], 20_000), 46_666],
    [
      'anybody charges what a quote takes off a line',
      await presupuestar([{ ...medias, descuentoCentavos: 20_000 }]),
      46_666,
    ],
    [
      'and of fewer than were quoted, their part of it',
      cambiarRenglon(await presupuestar([{ ...medias, descuentoCentavos: 5000 }], 15_000), 1, {
        cantidad: 1,
      }),
      23_333,
    ],
    [
      'what it takes off the whole is for each line',
      quitarActual(await presupuestar(deLosDos, 320_000)),
      46_666,
    ],
    [
      'it comes off nothing else, nor does it undo what was typed',
      await presupuestar([medias], 20_000, con([jean], { rebaja: { porcentaje: 10 } })),
      941_998,
      true,
    ],
    [
      "a customer's percentage doesn't come off it too",
      await presupuestar([aPrecioDeLista(jean)], 200_000, con([arreglo], fijo)),
      799_999,
    ],
    [
      'but takes its place where that is better',
      await presupuestar([aPrecioDeLista(jean)], 1000, con([], fijo)),
      924_999,
    ],
    [
      'a deposit goes on covering what stays',
      conAnticipo(con(dePrendas('sena', sena.items.slice(0, 1))), anticipoDeSena(sena)),
      533_332,
    ],
    [
      'a voucher pays as far as the sale',
      conAnticipo(con([media]), { ...vale, medio: 'vale', nombre: '' }),
      0,
    ],
  ];
  for (const [caso, venta, falta, conPin = false] of casos) {
    const sumas = sumasDe(venta, tarifas);
    const entrada = entradaDe(venta, tarifas, {
      pago: { medio: 'efectivo', importeCentavos: sumas.faltaCentavos },
    });
    // The cashier tries first. Where a PIN is wanted the service must refuse with 403, and the
    // owner then sends the same request; elsewhere the cashier's own sale is the one compared.
    const solo = await cajero.post('/ventas', entrada);
    const { cuerpo } = conPin ? await dueno.post('/ventas', entrada) : solo;
    expect([sumas.faltaCentavos, cuerpo.totalCentavos], caso).toEqual([falta, sumas.totalCentavos]);
    // The till's list of things to authorize must be empty exactly where the service accepts the
    // cashier. A difference either way fails.
    expect([paraAutorizar(venta, sumas).length > 0, solo.estado], caso).toEqual([conPin, conPin ? 403 : 201]);
  }
  // The four sales with her fixed percentage come to 924,999, 892,407, 799,999 and 924,999, and
  // earn 9, 8, 7 and 9 points. The 200 are what the sale paid with points used.
  expect((await dueno.get(`/clientes/${eva.id}/beneficios`)).cuerpo.puntos).toBe(500 + 9 + 8 + 7 + 9 - 200);
});

// 1,000 screws at 1,111 less 500 come to 1,110,500, or 1,110.5 each, and cash takes 10 % off that.
// No single screw is worth whole centavos, so the parts given back have to round in a way that
// adds up.
test('what a payment took off is not given back, nor shown as if it were', async () => {
  const { dueno } = await comercioDePrueba('ropa');
  await dueno.put('/ventas/medios', [{ id: 'efectivo', nombre: 'Efectivo', recargo: -10, activo: true }]);
  const crear = async (camino: string, datos: object) => (await dueno.post(camino, datos)).cuerpo;
  const { variantes } = await crear('/productos', { nombre: 'Tornillo', precioCentavos: 1111 });
  const vendido = { varianteId: variantes[0].id, cantidad: 1000, descuentoCentavos: 500 };
  const compra = await crear('/ventas', { items: [vendido] });
  const tarifas = (await dueno.get('/ventas/config')).cuerpo;
  // The sale is read again on each pass, so the last screw is worked out from the lines as they
  // stand after the first 999 came back.
  for (const cuantos of [999, 1]) {
    const { renglones } = (await dueno.get(`/ventas/${compra.id}`)).cuerpo;
    const venta = con([deTicket(compra, renglones[0], cuantos)]);
    const sumas = sumasDe(venta, tarifas);
    const vuelta = await crear('/ventas', entradaDe(venta, tarifas, { reintegro: 'efectivo' }));
    const { subtotalCentavos, recargoCentavos, totalCentavos } = sumas;
    expect(vuelta).toMatchObject({
      subtotalCentavos,
      recargoCentavos,
      totalCentavos: totalCentavos + recargoCentavos,
    });
  }
  // The purchase and its two returns must cancel out to the centavo.
  expect((await dueno.get('/ventas/hoy')).cuerpo.totalCentavos).toBe(0);
});

// Of 450 the insurer pays 350, so the deposit of 150 pays the remaining 100 and 50 are left over.
test('a deposit pays what the insurer leaves to pay, and the rest of it goes back', () => {
  const arreglo = { productoId: 1, varianteId: 1, nombre: '', unidad: 'u', cantidad: 1 } as const;
  const seguro = { medio: 'cuenta', refId: 2, nombre: 'La Segura', saldoCentavos: 350 } as const;
  const deOrden = con([{ ...arreglo, listaCentavos: 450, origen: { tipo: 'orden', itemId: 1 } }], {
    ordenId: 1,
    anticipos: [seguro],
  });
  const venta = conAnticipo(deOrden, {
    medio: 'sena_encargo',
    refId: 3,
    nombre: 'Óptica',
    saldoCentavos: 150,
  });
  const sumas = sumasDe(venta, { medios: [], cuotas: [], promociones: [] });
  expect(sumas.anticipos.map((a) => a.importeCentavos)).toEqual([350, 100]);
  expect(senaQueSobra(venta, sumas)).toBe(50);
  // The insurer's share that was taken out comes back after the deposit.
  expect(conAnticipo(venta, seguro).anticipos).toEqual(venta.anticipos);
});

// `cubre` is the part of the total that gets paid, before the surcharge. With 10 % off, 45,000
// covers 50,000. With 15 % on top, 100,000 covers 86,956, which costs 99,999; one centavo more
// would cost over what was handed over, and the one left isn't given as change. A null `entregado`
// pays the exact amount.
test.each([
  { recargo: 0, entregado: null, cubre: 100_000, cobrado: 100_000, vuelto: 0 },
  { recargo: -10, entregado: 100_000, cubre: 100_000, cobrado: 90_000, vuelto: 10_000 },
  { recargo: -10, entregado: 45_000, cubre: 50_000, cobrado: 45_000, vuelto: 0 },
  { recargo: 15, entregado: 100_000, cubre: 86_956, cobrado: 99_999, vuelto: 0 },
  { recargo: 15, entregado: 0, cubre: 0, cobrado: 0, vuelto: 0 },
])('$entregado handed over for $ 1.000 at $recargo %', ({ recargo, entregado, ...esperado }) => {
  const tarifas = { medios: MEDIOS_POR_DEFECTO.map((m) => ({ ...m, recargo })), cuotas: [], promociones: [] };
  const pago = pagarCon({ medio: 'efectivo', importeCentavos: 100_000 }, entregado, tarifas);
  const { cobradoCentavos: cobrado, vueltoCentavos: vuelto } = calcularPago(pago, tarifas);
  expect({ cubre: pago.importeCentavos, cobrado, vuelto }).toEqual(esperado);
});

// A label carries a quantity or an amount. By weight, 425,000 at 1,000,000 a kilo is 0.425. By
// unit the division has to come out whole: 150,000 at 50,000 is 3, but 70,000 would be 1.4, so one
// is sold at 70,000. An article without a price is also sold as one, at the label's amount.
test.each([
  ['kg', 1_000_000, { cantidad: 0.35 }, { cantidad: 0.35 }],
  ['kg', 1_000_000, { importeCentavos: 425_000 }, { cantidad: 0.425 }],
  ['kg', 0, { importeCentavos: 425_000 }, { cantidad: 1, precioCentavos: 425_000 }],
  ['u', 50_000, { importeCentavos: 150_000 }, { cantidad: 3 }],
  ['u', 50_000, { importeCentavos: 70_000 }, { cantidad: 1, precioCentavos: 70_000 }],
] as const)("a scale's label for something sold by %s at %i: %o", (unidad, precio, dice, vende) => {
  const renglon = { productoId: 1, varianteId: 1, nombre: '', cantidad: 1, unidad, listaCentavos: precio };
  expect(deEtiqueta({ codigoArticulo: '1', ...dice }, renglon, precio)).toEqual(vende);
});

const prenda = (id: number) => ({ id, valorCentavos: 1000 });
// The jean costs 800 after its 20 %, so 700 of the 1,500 go unused. They are left over when the
// layaway has no other garment, and for an order. A second garment keeps the layaway open, and a
// voucher keeps its own balance, so both give 0.
test.each([
  ['a layaway that closes', { medio: 'sena', refId: 1, prendas: [prenda(1)] }, 700],
  ['a layaway that keeps a garment', { medio: 'sena', refId: 1, prendas: [prenda(1), prenda(2)] }, 0],
  ['an order', { medio: 'sena_encargo', refId: 1 }, 700],
  ['a voucher', { medio: 'vale', codigo: '' }, 0],
] as const)('what a discounted sale leaves unused, and not kept, of %s', (_, cual, sobra) => {
  const jean = { productoId: 1, varianteId: 1, nombre: '', cantidad: 1, listaCentavos: 1000 };
  // The line's `itemId` is the id of the first garment, which is how the layaway with just that
  // one counts as finished.
  const venta = con([{ ...jean, unidad: 'u', origen: { tipo: 'sena', itemId: 1 } }], {
    rebaja: { porcentaje: 20 },
    anticipos: [{ nombre: '', saldoCentavos: 1500, ...cual }],
  });
  expect(senaQueSobra(venta, sumasDe(venta, { medios: [], cuotas: [], promociones: [] }))).toBe(sobra);
});
