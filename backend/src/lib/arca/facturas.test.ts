/*
 * Puts invoicing through sales, exchanges, annulments, discards and corrections against a
 * simulated agency, and checks the vouchers that are left. Each `comercioQueFactura` is a shop of
 * its own, where `facturar` makes a sale, with its invoice unless told otherwise, and `pasar`
 * sends what is pending. Where `pasar` stands matters: before it a voucher can still be discarded
 * or corrected, and after it an authorised one has to be credited. Voucher ids count from 1 in
 * order of creation, so the tests call them by number.
 */
import { expect, test } from 'vitest';
import { comercioQueFactura } from '#pruebas/arca/comercio.ts';
import { EMPRESA } from '#pruebas/arca/datos.ts';
import { CUIT_DE_BAJA } from '#pruebas/arca/libro.ts';
import { AUTOR, ultimoCambio } from '#pruebas/catalogo.ts';
import { enCadaRespiro } from '#pruebas/respiro.ts';
import { rechazo } from '#pruebas/ventas.ts';
import { RECEPTOR_CONSUMIDOR_FINAL } from '#shared/arca.ts';
import { repartir } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, sql } from '../../db/sql.ts';
import { obtenerCliente } from '../clientes/ficha.ts';
import { guardarCliente } from '../clientes/guardar.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { anularVenta } from '../ventas/anular.ts';
import type { Venta } from '../ventas/ficha.ts';
import { obtenerComprobante } from './comprobantes.ts';
import { descartar } from './descartar.ts';
import { cambiarComercio, corregirReceptor, crearFactura, facturarMarcadas, reintentar } from './facturas.ts';
import { pedirNotaCredito } from './notas.ts';

/** Every voucher: "Factura B 121000 autorizado", and "→ 1" for the one it points to. */
function todos(db: Base): string[] {
  // In order of id, so that position and voucher go together: `slice(6)` starts at voucher 7.
  return columna<number>(db, sql`SELECT id FROM comprobantes ORDER BY id`).map((id) => {
    const { nombre, totalCentavos, estado, asociadoId } = obtenerComprobante(db, id);
    return `${nombre.replace(' de crédito', '')} ${totalCentavos} ${estado}${asociadoId ? ` → ${asociadoId}` : ''}`;
  });
}

/** Each gives its undo. */
function anular(db: Base, { id }: Venta) {
  // The log entry is noted at once, because whatever is done before the undo runs would leave
  // another as the last. Called as `anular(db, venta)()`, it annuls and brings back in one go.
  anularVenta(db, id, '', AUTOR);
  const cambio = ultimoCambio(db);
  return () => deshacer(db, cambio, AUTOR);
}
/**
 * An undo that was refused can be tried again later, which some tests do to meet one refusal after
 * another.
 */
function descartarConVuelta(db: Base, id: number) {
  descartar(db, id, AUTOR);
  const cambio = ultimoCambio(db);
  return () => deshacer(db, cambio, AUTOR);
}

/**
 * One unit of a sale's first line, tied to that line by `devuelveItemId`. Spread it to give back
 * another amount.
 */
const devolver = ({ renglones: [r] }: Venta) => ({
  varianteId: r?.varianteId,
  cantidad: 1,
  devuelveItemId: r?.id,
});

/** Yerba was invoiced (voucher 1), and comes back for two loaves: note 2, invoice 3. */
async function conCambio() {
  // The first `pasar` gets voucher 1 authorised, while 2 and 3 are still pending when this
  // returns, so each test decides whether they go out.
  const c = comercioQueFactura();
  const original = c.facturar();
  await c.pasar();
  const cambio = c.facturar({
    items: [devolver(original), { varianteId: c.pan, cantidad: 2 }],
    facturar: false,
  });
  return { ...c, cambio };
}

// The parts add up to the total exactly: 100 over 1, 4 and 1 would be 16.67, 66.67 and 16.67, and
// becomes 17, 67 and 16. With no weight at all the first takes everything. In the last row, total
// times weight is far beyond the integers that a double holds exactly.
test.each([
  [100, [1, 1, 1], [34, 33, 33]],
  [100, [1, 4, 1], [17, 67, 16]],
  [7, [0, 0], [7, 0]],
  [99_999_999_999, [70_000_000_001, 29_999_999_999], [70_000_000_000, 29_999_999_999]],
])('%i over %j is %j', (total, pesos, partes) => {
  expect(repartir(total, pesos)).toEqual(partes);
});

test("an invoice's VAT is split by rate, with the sale's discount spread over them", () => {
  const { db, facturar, yerba, pan, articulo } = comercioQueFactura();
  const iva = (descuentoCentavos: number, ...variantes: number[]) =>
    facturar({
      items: variantes.map((varianteId) => ({ varianteId, cantidad: 1 })),
      descuentoCentavos,
    }).comprobantes[0]?.iva.map((a) => [a.alicuota, a.netoCentavos, a.ivaCentavos]);
  // The discount is a tenth of 110500 + 121000 = 231500. The yerba is left at 108900, which is
  // 90000 plus 21 %, and the bread at 99450, which is 90000 plus 10.5 %. The higher rate comes
  // first, whatever the order of the lines.
  expect(iva(23_150, pan, yerba)).toEqual([
    [21, 90_000, 18_900],
    [10.5, 90_000, 9450],
  ]);
  // A rate of 0 keeps its row, unlike a rate without any amount.
  expect(iva(0, articulo('Libro', 100, 0))).toEqual([[0, 100, 0]]);
  // What came back before takes all of its VAT along.
  const venta = facturar({
    items: [pan, yerba].map((varianteId) => ({ varianteId, cantidad: 1 })),
    descuentoCentavos: 23_150,
    facturar: false,
  });
  facturar({ items: [devolver(venta)], facturar: false, reintegro: { medio: 'efectivo' } });
  // The bread, which was the first line, is gone, and the yerba keeps its share of the discount:
  // 108900 with VAT.
  expect(crearFactura(db, venta.id, null, AUTOR).iva).toEqual([
    { alicuota: 21, netoCentavos: 90_000, ivaCentavos: 18_900 },
  ]);
  // A rate whose share comes to nothing is left out.
  expect(iva(120_901, yerba, articulo('Bolsa', 1, 27))).toEqual([[21, 83, 17]]);

  // Under Monotributo even a company gets a C, whose net is the whole total.
  const [c] = comercioQueFactura({ condicionIva: 'Monotributo' }).facturar({
    receptor: EMPRESA,
  }).comprobantes;
  expect(c).toMatchObject({ nombre: 'Factura C', netoCentavos: 121_000, ivaCentavos: 0, iva: [] });
});

test("no buyer's data, of whatever shape, refuse a sale", () => {
  const { facturar } = comercioQueFactura();
  // None of these says enough to be a buyer, so the invoice goes to a final consumer and stays
  // ready to send.
  const raros = [
    7,
    'x',
    [],
    { docTipo: {}, nombre: true, domicilio: ['a'], condicionIva: 1.5 },
    { docTipo: 1, condicionIva: 1e300 },
  ];
  for (const receptor of raros) {
    expect(facturar({ receptor }).comprobantes).toMatchObject([
      { estado: 'pendiente', receptor: RECEPTOR_CONSUMIDOR_FINAL },
    ]);
  }
  // This one does ask for an A, but with a CUIT that can't be read. The sale goes through all the
  // same, and its invoice is kept as rejected with the name that could be read, for somebody to
  // correct.
  expect(facturar({ receptor: { ...EMPRESA, docTipo: '80', docNro: { a: 1 } } }).comprobantes).toMatchObject([
    {
      estado: 'rechazado',
      letra: 'A',
      error: 'El CUIT tiene que tener 11 números.',
      receptor: { nombre: 'PÉREZ HNOS. S.A.' },
    },
  ]);
});

test('the condition that was said for an invoice stays in the card of that CUIT, where it was missing', () => {
  const { db, facturar } = comercioQueFactura();
  const { docNro: documento } = EMPRESA;
  const [sinCuit, suya] = [{}, { documento }].map(
    (datos, i) => guardarCliente(db, null, { nombre: `Empresa ${i}`, ...datos }, AUTOR).id,
  );
  const condicion = (clienteId: number | undefined, condicionIva: number) => {
    facturar({ clienteId, receptor: { ...EMPRESA, condicionIva } });
    return obtenerCliente(db, clienteId ?? 0).condicionIva;
  };
  // A card without a CUIT can't be matched with the invoice's buyer, so nothing is written on it.
  expect(condicion(sinCuit, 6)).toBeNull();
  // An order that goes out by itself says none.
  expect([0, 6, 1].map((dicha) => condicion(suya, dicha))).toEqual([null, 6, 6]);
});

test('a sale is invoiced once, and only while it is in force and has an amount', async () => {
  const { db, facturar } = comercioQueFactura();
  const pedir = (id: number, receptor?: unknown) => rechazo(() => crearFactura(db, id, receptor, AUTOR));
  const [facturada, suelta, anulada] = [
    facturar(),
    facturar({ facturar: false }),
    facturar({ facturar: false }),
  ];
  anular(db, anulada);
  expect(pedir(facturada.id)).toBe('Esa venta ya tiene factura.');
  expect(pedir(anulada.id)).toBe('Esa venta está anulada: no se puede facturar.');
  // Condition 1 calls for an A, and the sale has no CUIT to put on it.
  expect(pedir(suelta.id, { condicionIva: 1 })).toBe('Para la factura A hace falta el CUIT del cliente.');
  // Nothing but a return, so the customer pays nothing that could be invoiced.
  const devolucion = facturar({ items: [devolver(suelta)], reintegro: { medio: 'efectivo' } });
  expect(pedir(devolucion.id)).toContain('no tiene importe para facturar');
});

test('undoing an invoice discards it, unless it went out', async () => {
  const { db, facturar, pasar } = comercioQueFactura();
  facturar();
  // The last change is the request for the invoice, which comes after the sale itself.
  deshacer(db, ultimoCambio(db), AUTOR);
  facturar();
  await pasar();
  // The undo doesn't fail on an authorised invoice: it leaves it standing and says in the log what
  // to do instead.
  expect(deshacer(db, ultimoCambio(db), AUTOR).descripcion).toBe(
    'Deshizo: Pidió la factura B de la venta N.º 2 (ya se mandó a ARCA: si hay que anularla, hacé una nota de crédito)',
  );
  expect(todos(db)).toEqual(['Factura B 121000 descartado', 'Factura B 121000 autorizado']);
  // Both ends are final here: voucher 1 is discarded and voucher 2 authorised, so neither can be
  // corrected.
  expect(rechazo(() => corregirReceptor(db, 1, EMPRESA, AUTOR))).toBe('Ese comprobante se descartó.');
  expect(rechazo(() => reintentar(db, 1))).toBe('Ese comprobante se descartó.');
  expect(rechazo(() => corregirReceptor(db, 2, EMPRESA, AUTOR))).toContain(
    'ya está autorizada: no se puede cambiar',
  );
  expect(rechazo(() => descartar(db, 2, AUTOR))).toContain('Esa factura ya está autorizada.');
});

test('a sale is annulled and brought back any number of times, whatever went out in between', async () => {
  const { db, facturar, pasar, libro } = comercioQueFactura();
  const venta = facturar({ receptor: EMPRESA });
  // Nothing had gone out, so annulling discards voucher 1, and the undo makes voucher 2 rather
  // than reviving the first.
  anular(db, venta)();
  await pasar();
  // Now invoice 2 is authorised and annulling makes note 3. The undo comes before it is sent, so
  // discarding it is enough for the invoice to count again.
  anular(db, venta)();
  // Here the note goes out before the undo, so the sale needs a new invoice each time: note 4 and
  // invoice 5, then note 6 and invoice 7.
  for (let vez = 0; vez < 2; vez++) {
    const volver = anular(db, venta);
    await pasar();
    volver();
    await pasar();
  }
  anular(db, venta)();
  expect(todos(db)).toEqual([
    'Factura A 121000 descartado',
    'Factura A 121000 autorizado',
    'Nota A 121000 descartado → 2',
    'Nota A 121000 autorizado → 2',
    'Factura A 121000 autorizado',
    'Nota A 121000 autorizado → 5',
    'Factura A 121000 autorizado',
    'Nota A 121000 descartado → 7',
  ]);
  // Vouchers 2, 4, 5, 6 and 7 got to the agency, all with the first buyer's CUIT; the discarded
  // ones left no trace there.
  expect(libro.asientos.map((a) => a.docNro)).toEqual(Array(5).fill('30712345671'));
});

test('an exchange credits what comes back and invoices what goes out, even unmarked', async () => {
  const { db, cambio, pasar, facturar } = await conCambio();
  // Two loaves at 110500 less the yerba at 121000. The vouchers don't net them: the note is for
  // 121000 and the invoice for 221000.
  expect(cambio.totalCentavos).toBe(100_000);
  expect(cambio.comprobantes).toMatchObject([
    {
      asociadoNombre: 'Factura B 0003-00000001',
      items: [cambio.renglones[0]?.id],
      iva: [{ alicuota: 21, netoCentavos: 100_000 }],
    },
    { totalCentavos: 221_000, iva: [{ alicuota: 10.5, netoCentavos: 200_000 }] },
  ]);
  expect(await pasar()).toEqual({ autorizadas: 2, pendientes: 0 });

  // One note for each earlier sale with an invoice that stands.
  const anteriores = [
    facturar(),
    facturar({ facturar: false }),
    facturar({ receptor: { condicionIva: 1 } }),
    facturar(),
  ];
  // The second sale has no invoice, and the third's was rejected for want of a CUIT. That leaves
  // the first and the last, vouchers 4 and 6, to be credited.
  facturar({ items: anteriores.map(devolver), facturar: false, reintegro: { medio: 'efectivo' } });
  expect(todos(db).slice(6)).toEqual(['Nota B 121000 pendiente → 4', 'Nota B 121000 pendiente → 6']);
});

test("an exchange's note is discarded, replaced and credited again as the exchange comes and goes", async () => {
  const { db, cambio, pasar, libro } = await conCambio();
  // Keeps the yerba's vouchers, at 121000, without the original invoice. Those of the loaves are
  // for 221000 and drop out.
  const parciales = () =>
    todos(db)
      .filter((c) => c.includes('121000'))
      .slice(1);
  // Note 2 is still unsent, so annulling the exchange discards it, and bringing the exchange back
  // makes note 4.
  anular(db, cambio)();
  expect(parciales()).toEqual(['Nota B 121000 descartado → 1', 'Nota B 121000 pendiente → 1']);
  await pasar();
  // Note 4 has gone out by now, so the yerba has to be invoiced again, by an invoice that points
  // to the note. The undo finds it unsent and discards it.
  anular(db, cambio)();
  expect(parciales().slice(2)).toEqual(['Factura B 121000 descartado → 4']);

  const volver = anular(db, cambio);
  // With its own amount, and of another letter from now on.
  expect(corregirReceptor(db, 8, EMPRESA, AUTOR)).toMatchObject({
    letra: 'A',
    totalCentavos: 121_000,
    ivaCentavos: 21_000,
  });
  await pasar();
  volver();
  // Invoice 8 went out, so it takes a note to bring the exchange back. Note 10 is then discarded
  // with the next annulment, and the undo after it makes the one that gets authorised.
  expect(pedirNotaCredito(db, 8, AUTOR).id).toBe(10);
  anular(db, cambio)();
  await pasar();
  expect(parciales().slice(3)).toEqual([
    'Factura A 121000 autorizado → 4',
    'Nota A 121000 descartado → 8',
    'Nota A 121000 autorizado → 8',
  ]);
  // With the notes subtracted, the agency's books hold just the two loaves that the customer kept,
  // after all that coming and going.
  const neto = libro.asientos.reduce((suma, a) => suma + (a.asociado ? -1 : 1) * a.totalCentavos, 0);
  expect(neto).toBe(221_000);
});

test('correcting an invoice takes along the notes that wait for it', async () => {
  const { db, facturar, pasar } = comercioQueFactura();
  const original = facturar({ receptor: { docTipo: 80, docNro: CUIT_DE_BAJA } });
  facturar({ items: [devolver(original)], reintegro: { medio: 'efectivo' } });
  // The agency refuses the invoice for its CUIT. The note counts as pending but isn't even tried,
  // hence its 0 attempts and no error.
  expect(await pasar()).toEqual({ autorizadas: 0, pendientes: 1 });
  expect(obtenerComprobante(db, 2)).toMatchObject({ intentos: 0, error: null });
  expect(rechazo(() => corregirReceptor(db, 2, EMPRESA, AUTOR))).toBe(
    'La nota de crédito usa los datos de su factura.',
  );
  // The note takes its letter and buyer from the invoice, so this one correction lets both go out.
  corregirReceptor(db, 1, EMPRESA, AUTOR);
  await pasar();
  expect(todos(db)).toEqual(['Factura A 121000 autorizado', 'Nota A 121000 autorizado → 1']);
  expect(obtenerComprobante(db, 2).receptor.docNro).toBe('30712345671');
});

test('an invoice that is corrected is for no less than what its notes credit, whatever became of those before', () => {
  const { db, facturar, pan } = comercioQueFactura();
  const original = facturar();
  const cambio = facturar({ items: [{ varianteId: pan, cantidad: 2 }, devolver(original)] });
  facturar({ items: [{ ...devolver(cambio), cantidad: 2 }], reintegro: { medio: 'efectivo' } });
  // The exchange charged just 221000 − 121000 = 100000. Its invoice must stay at 221000 even with
  // note 2 gone, since note 4 credits that much of it.
  descartar(db, 2, AUTOR);
  corregirReceptor(db, 3, EMPRESA, AUTOR);
  expect(todos(db)).toEqual([
    'Factura B 121000 pendiente',
    'Nota B 121000 descartado → 1',
    'Factura A 221000 pendiente',
    'Nota A 221000 pendiente → 3',
  ]);
});

test('what was invoiced again and came back once more is credited once', async () => {
  const { db, facturar, pasar, yerba } = comercioQueFactura();
  const original = facturar({ items: [{ varianteId: yerba, cantidad: 2 }] });
  const vuelve = (cantidad: number) =>
    facturar({ items: [{ ...devolver(original), cantidad }], reintegro: { medio: 'efectivo' } });
  await pasar();
  const cambio = vuelve(2);
  await pasar();
  anular(db, cambio);
  vuelve(1);
  await pasar();
  // Invoice 3 is for 242000, but note 4 has already credited one of those two units by way of
  // invoice 1. That leaves 121000.
  pedirNotaCredito(db, 3, AUTOR);
  expect(todos(db)).toEqual([
    'Factura B 242000 autorizado',
    'Nota B 242000 autorizado → 1',
    'Factura B 242000 autorizado → 2',
    'Nota B 121000 autorizado → 1',
    'Nota B 121000 pendiente → 3',
  ]);
  // The sale adds up to nothing: 242000 − 242000 + 242000 − 121000 − 121000.
  expect(rechazo(() => pedirNotaCredito(db, 1, AUTOR))).toBe(
    'De esa factura ya se acreditó todo, con lo que volvió.',
  );
});

test('what came back stays credited once when its annulment is undone, and an invoice goes back with what was invoiced again of it', async () => {
  const { db, facturar, pasar, pan } = comercioQueFactura();
  const original = facturar();
  const cambio = facturar({ items: [{ varianteId: pan, cantidad: 2 }, devolver(original)] });
  // Its invoice is for more than the exchange charged from here on.
  descartar(db, 2, AUTOR);
  const vuelta = facturar({ items: [devolver(cambio)], reintegro: { medio: 'efectivo' } });
  await pasar();
  // Annulling the return invoices the loaf again with voucher 5, pointing to note 4. The undo
  // discards 5 before it goes out, so note 4 alone credits the loaf.
  anular(db, vuelta)();
  const vouchers = [
    'Factura B 121000 autorizado',
    'Nota B 121000 descartado → 1',
    'Factura B 221000 autorizado',
    'Nota B 110500 autorizado → 3',
    'Factura B 110500 descartado → 4',
  ];
  expect(todos(db)).toEqual(vouchers);

  anular(db, vuelta);
  await pasar();
  // Invoice 3 has 221000 − 110500 credited by note 4 + 110500 invoiced again by voucher 6, so its
  // note is for 221000. That takes in voucher 6, which has nothing left of its own to credit.
  pedirNotaCredito(db, 3, AUTOR);
  expect(rechazo(() => pedirNotaCredito(db, 6, AUTOR))).toContain('ya se acreditó todo');
  expect(todos(db).slice(5)).toEqual(['Factura B 110500 autorizado → 4', 'Nota B 221000 pendiente → 3']);
});

test('goods that are the customer’s again are invoiced, also when notes had left nothing of their invoice', async () => {
  const { db, facturar, pasar, yerba } = comercioQueFactura();
  const original = facturar({ items: [{ varianteId: yerba, cantidad: 2 }], facturar: false });
  const vuelve = () => facturar({ items: [devolver(original)], reintegro: { medio: 'efectivo' } });
  const primera = vuelve();
  // Asked for once a unit had come back, so it is for one yerba and not two.
  crearFactura(db, original.id, null, AUTOR);
  await pasar();
  const segunda = vuelve();
  // Note 2 left nothing of invoice 1, which therefore can't cover the unit that the customer has
  // again: voucher 3 does. Discarding note 2 now would make invoice 1 count a second time.
  anular(db, primera);
  expect(rechazo(() => descartar(db, 2, AUTOR))).toContain('Su factura ya se anuló');
  await pasar();
  // With both units back in the customer's hands, note 4 cancels invoice 3 and invoice 5 takes its
  // place for 242000. The undo then credits one unit of that with note 6.
  const quedeComoEstaba = anular(db, segunda);
  await pasar();
  quedeComoEstaba();
  expect(todos(db)).toEqual([
    'Factura B 121000 autorizado',
    'Nota B 121000 autorizado → 1',
    'Factura B 121000 autorizado',
    'Nota B 121000 autorizado → 3',
    'Factura B 242000 autorizado',
    'Nota B 121000 pendiente → 5',
  ]);
});

test('a note that was discarded credits no more than its invoice is for by now', () => {
  const { db, facturar, yerba } = comercioQueFactura();
  const original = facturar({ items: [{ varianteId: yerba, cantidad: 3 }] });
  facturar({ items: [{ ...devolver(original), cantidad: 2 }], reintegro: { medio: 'efectivo' } });
  const traerla = descartarConVuelta(db, 2);
  // Of three units the customer kept one, and with the note for 242000 out of the way the
  // corrected invoice is for that one. The note would now credit more than the invoice has.
  expect(corregirReceptor(db, 1, EMPRESA, AUTOR).totalCentavos).toBe(121_000);
  expect(rechazo(traerla)).toContain('a su factura ya no le queda tanto');
});

test('a whole note that was discarded comes back only for all that its invoice has left by now', async () => {
  const { db, facturar, pasar, yerba } = comercioQueFactura();
  const original = facturar({ items: [{ varianteId: yerba, cantidad: 2 }] });
  await pasar();
  facturar({ items: [devolver(original)], reintegro: { medio: 'efectivo' } });
  pedirNotaCredito(db, 1, AUTOR);
  // The order counts: note 3 cancels what note 2 had left of the invoice, so note 2 can't be
  // discarded while 3 stands.
  const traerLaEntera = descartarConVuelta(db, 3);
  const traerLaDelCambio = descartarConVuelta(db, 2);
  // Without either note the invoice has 242000 left, and a whole note for 121000 would fall short.
  // Once note 2 is back, 121000 is exactly what remains.
  expect(rechazo(traerLaEntera)).toContain('a su factura le queda más para acreditar');
  traerLaDelCambio();
  traerLaEntera();
  expect(todos(db).slice(1)).toEqual(['Nota B 121000 pendiente → 1', 'Nota B 121000 pendiente → 1']);
});

test('neither a discard nor its undo gives a sale two invoices, or an annulled one any', async () => {
  const { db, facturar, pasar } = comercioQueFactura();
  const venta = facturar({ receptor: { condicionIva: 1 } });
  // The undo gives back the state that the voucher had, so the rejected invoice isn't sent by
  // itself.
  descartarConVuelta(db, 1)();
  expect(obtenerComprobante(db, 1).estado).toBe('rechazado');

  const traerLaPrimera = descartarConVuelta(db, 1);
  crearFactura(db, venta.id, null, AUTOR);
  expect(rechazo(traerLaPrimera)).toBe('Esa venta ya tiene factura.');
  await pasar();

  const volver = anular(db, venta);
  // The same undo is refused for another reason now, because it looks at the sale as it stands at
  // that moment.
  expect(rechazo(traerLaPrimera)).toBe('Esa venta está anulada: no se puede facturar.');
  const traerLaNota = descartarConVuelta(db, 3);
  volver();
  // The sale was annulled when the note was discarded and is in force again now. The discard noted
  // that state in the log, and a note that returned would cancel the invoice of a live sale.
  expect(rechazo(traerLaNota)).toBe('No se puede deshacer: esa venta ya no está anulada.');

  const nota = pedirNotaCredito(db, 2, AUTOR);
  expect(pedirNotaCredito(db, 2, AUTOR).id).toBe(nota.id);
  expect(rechazo(traerLaNota)).toContain('ya se hizo otra nota de crédito');
  crearFactura(db, venta.id, null, AUTOR);
  // Note 4 cancels invoice 2. Without it that invoice would count again, next to voucher 5.
  expect(rechazo(() => descartar(db, nota.id, AUTOR))).toBe('Esa venta ya tiene otra factura.');
});

test('the marked sales are invoiced in turns, each as it is by then', async () => {
  const { db, facturar, articulo } = comercioQueFactura();
  const auto = { items: [{ varianteId: articulo('Auto', 1_000_000_000, 21), cantidad: 1 }] };
  const [, , anulada, facturada] = [facturar(), facturar(auto), facturar(), facturar()];
  facturar({ facturar: false });
  // The sales stay marked to be invoiced but have no invoice any more, which is what
  // `facturarMarcadas` picks up. The fifth was never marked.
  for (const id of [1, 2, 3, 4]) descartar(db, id, AUTOR);
  const cuenta = await enCadaRespiro(
    () => facturarMarcadas(db, AUTOR),
    (vez) => {
      // The other two sales change just at the first pause, in the middle of the run.
      if (vez > 1) return;
      anular(db, anulada);
      crearFactura(db, facturada.id, null, AUTOR);
    },
  );
  // The first sale gets its invoice, and the car costs too much to go without the buyer's data.
  // The annulled sale and the one invoiced meanwhile count as neither.
  expect(cuenta).toEqual({ creadas: 1, necesitanDatos: 1 });
});

test('an invoice is for what the customer kept, and its credit note for what is left of it', async () => {
  const { db, facturar, yerba, pan, pasar } = comercioQueFactura();
  const items = [
    { varianteId: yerba, cantidad: 2 },
    { varianteId: pan, cantidad: 1 },
  ];
  const efectivo = { reintegro: { medio: 'efectivo' } };
  const facturada = facturar({ items });
  await pasar();
  facturar({ items: [devolver(facturada)], ...efectivo });
  // The invoice was for 242000 + 110500 = 352500, and the yerba that came back has its own note
  // for 121000.
  expect(pedirNotaCredito(db, 1, AUTOR)).toMatchObject({
    totalCentavos: 231_500,
    iva: [
      { alicuota: 21, netoCentavos: 100_000 },
      { alicuota: 10.5, netoCentavos: 100_000 },
    ],
  });
  // Nobody asked for that sale to be invoiced again.
  expect(await facturarMarcadas(db, AUTOR)).toEqual({ creadas: 0, necesitanDatos: 0 });
  expect(crearFactura(db, facturada.id, null, AUTOR)).toMatchObject({ totalCentavos: 231_500 });

  const tarde = facturar({ items, facturar: false });
  const cambio = facturar({ items: [devolver(tarde)], ...efectivo });
  expect(crearFactura(db, tarde.id, null, AUTOR)).toMatchObject({
    totalCentavos: 231_500,
    iva: [{ netoCentavos: 100_000 }, { netoCentavos: 100_000 }],
  });
  // The customer has it again, and then not: the invoice, which went out, is replaced and then credited.
  await pasar();
  // Invoice 5 was for 231500 and is authorised, so it can't grow: note 6 cancels it and invoice 7
  // is for the full 352500. The undo then credits one yerba of that with note 8.
  const vuelta = anular(db, cambio);
  await pasar();
  vuelta();
  expect(todos(db).slice(4)).toEqual([
    'Factura B 231500 autorizado',
    'Nota B 231500 autorizado → 5',
    'Factura B 352500 autorizado',
    'Nota B 121000 pendiente → 7',
  ]);

  const todo = facturar({ facturar: false });
  facturar({ items: [devolver(todo)], ...efectivo });
  expect(rechazo(() => crearFactura(db, todo.id, null, AUTOR))).toContain('no tiene importe para facturar');
});

test('what came back of a rejected invoice is not in it any more', () => {
  const { db, facturar, yerba } = comercioQueFactura();
  const receptor = { condicionIva: 1 };
  const venta = facturar({ items: [{ varianteId: yerba, cantidad: 2 }], receptor });
  const cambio = facturar({ items: [devolver(venta)], reintegro: { medio: 'efectivo' } });
  // A rejected invoice never got a number, so it is worked out again in place and needs no note.
  // Annulling the return puts the 121000 back in the same way.
  expect(todos(db)).toEqual(['Factura A 121000 rechazado']);
  anular(db, cambio);
  expect(todos(db)).toEqual(['Factura A 242000 rechazado']);
});

test('a discount for the way to pay is in no credit note', () => {
  const { db, facturar, pan } = comercioQueFactura();
  // Takes a tenth off in cash: 121000 becomes 108900, and the note credits what was paid, not the
  // list price. The two loaves go from 221000 to 198900.
  guardarAjuste(db, 'medios_pago', [{ id: 'efectivo', recargo: -10 }]);
  const venta = facturar();
  // What goes out for it is invoiced at what was paid for it, then and now.
  facturar({ items: [devolver(venta), { varianteId: pan, cantidad: 2 }], facturar: false });
  expect(todos(db)).toEqual([
    'Factura B 108900 pendiente',
    'Nota B 108900 pendiente → 1',
    'Factura B 198900 pendiente',
  ]);
});

test('under another VAT condition the invoices that have no number yet change their letter', async () => {
  const { db, facturar, pasar } = comercioQueFactura();
  facturar({ receptor: EMPRESA });
  await pasar();
  const [b, a] = [facturar(), facturar({ receptor: EMPRESA })];
  facturar({ items: [devolver(a)], reintegro: { medio: 'efectivo' } });
  // Vouchers 2 and 3 change their letter. Note 4 follows its invoice without being counted, and
  // voucher 1, already authorised, stays an A.
  expect(cambiarComercio(db, { condicionIva: 'Monotributo' }, AUTOR).facturasConOtraLetra).toBe(2);
  expect(todos(db)).toEqual([
    'Factura A 121000 autorizado',
    'Factura C 121000 pendiente',
    'Factura C 121000 pendiente',
    'Nota C 121000 pendiente → 3',
  ]);
  // A C doesn't break out VAT, so the net goes up to the total.
  expect(obtenerComprobante(db, b.comprobantes[0]?.id ?? 0)).toMatchObject({
    netoCentavos: 121_000,
    iva: [],
  });
});
