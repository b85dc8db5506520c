/*
 * Checks that stock, ledger and lots stay in step through sales, counts, expiries and undos. Each
 * test builds its own database, changes stock through the catalogue's functions, and reads the
 * outcome back with leerStock, obtenerProducto or the ledger itself. An undo needs the id that
 * ultimoCambio gives, so that id is read before another recorded change takes its place. The
 * figures follow on from step to step within a test, so altering one movement shifts the
 * expectations after it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, baseConDueno, causa, producto, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { dato, filas, sql, transaccion } from '../../db/sql.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { ajustarStock, sumarAlStock } from './cuantosHay.ts';
import { abrirBolsa } from './productos/bolsas.ts';
import { obtenerProducto } from './productos/ficha.ts';
import { leerStock, moverStock } from './stock.ts';
import { agregarLote } from './vencimientos.ts';

test('the ledger always adds up to the stock, to the gram', () => {
  const db = baseConDueno();
  const queso = unica(producto(db, 'Queso', { unidad: 'kg', stockInicial: 0.3 }));
  transaccion(db, () => {
    moverStock(db, queso, -0.1, causa('venta', 'venta:1'));
    moverStock(db, queso, -0.2, causa('venta', 'venta:2'));
    // Both the amount and the resulting stock are rounded, so -1.0004 is kept as -1 and takes 0 to
    // -1. The null user stands for the system by itself.
    moverStock(db, queso, -1.0004, { ...causa('venta', 'venta:3'), usuarioId: null });
  });
  // In plain floating point 0.3 - 0.1 - 0.2 ends a hair below zero. Rounding after each movement
  // gives 0.2 and then exactly 0, which matters because a lot ends where the resulting stock is
  // zero or less.
  expect(
    filas(
      db,
      sql`SELECT cantidad, stock_resultante, usuario_id, referencia FROM movimientos_stock ORDER BY id`,
    ),
  ).toEqual([
    { cantidad: 0.3, stock_resultante: 0.3, usuario_id: AUTOR, referencia: null },
    { cantidad: -0.1, stock_resultante: 0.2, usuario_id: AUTOR, referencia: 'venta:1' },
    { cantidad: -0.2, stock_resultante: 0, usuario_id: AUTOR, referencia: 'venta:2' },
    { cantidad: -1, stock_resultante: -1, usuario_id: null, referencia: 'venta:3' },
  ]);
  expect(() => moverStock(db, 99, 1, causa('ajuste'))).toThrow('No encontramos esa variante.');
  // anotar refuses an amount or a result that isn't finite before it writes anything, so the stock
  // checked below is still -1.
  for (const delta of [1e308, Number.NaN]) {
    expect(() => moverStock(db, queso, delta, causa('compra'))).toThrow('no puede moverse');
  }
  expect(leerStock(db, queso)).toBe(-1);
});

test('an adjustment sets what was counted; its undo leaves later sales counted', () => {
  const db = baseConDueno();
  const cola = unica(producto(db, 'Cola', { stockInicial: 10 }));
  expect(ajustarStock(db, cola, 7, '  se  rompieron ', AUTOR)).toEqual({ stock: 7 });
  const ajuste = ultimoCambio(db);
  expect(dato(db, sql`SELECT descripcion FROM auditoria WHERE id = ${ajuste}`)).toBe(
    'Ajustó el stock de Cola: de 10 a 7 (se rompieron)',
  );

  moverStock(db, cola, -2, causa('venta'));
  // The undo gives back the 3 that the adjustment took and doesn't restore the old 10: 7 - 2 + 3 =
  // 8.
  expect(deshacer(db, ajuste, AUTOR).descripcion).toMatch(/ \(quedan 8\)$/);
  expect(leerStock(db, cola)).toBe(8);
});

test('who finds as many as somebody else did changes nothing, and their count stands without that one', () => {
  const db = baseConDueno();
  enElMomento(new Date(2026, 9, 21));
  const cola = unica(producto(db, 'Cola', { stockInicial: 10 }));
  ajustarStock(db, cola, 7, '', AUTOR);
  const ajuste = ultimoCambio(db);
  // The second count needs a later instant: dichoDespues only finds what was said strictly after
  // the one taken back.
  enElMomento(new Date(2026, 9, 23));
  expect(ajustarStock(db, cola, '7', '', AUTOR)).toEqual({ stock: 7 });
  expect(ultimoCambio(db)).toBe(ajuste);
  // Giving back the 3 would make 10, but the later count of 7 still stands, and explicar takes the
  // same 3 out again on its behalf.
  expect(deshacer(db, ajuste, AUTOR).descripcion).toMatch(/ \(quedan 7\)$/);
  expect(leerStock(db, cola)).toBe(7);
});

// Blank and null are listed because JavaScript's Number() turns them into 0, and a count of 0
// would empty the stock.
test.each<[unknown, string]>([
  ['', 'Revisá la cantidad: tiene que ser un número.'],
  [' ', 'Revisá la cantidad: tiene que ser un número.'],
  [null, 'Revisá la cantidad: tiene que ser un número.'],
  [undefined, 'Revisá la cantidad: tiene que ser un número.'],
  ['ocho', 'Revisá la cantidad: tiene que ser un número.'],
  [2.5, 'La cantidad va sin decimales porque se vende por unidad.'],
])('a count of %o leaves the stock as it was', (contado, mensaje) => {
  const db = baseConDueno();
  const cola = unica(producto(db, 'Cola', { stockInicial: 10 }));
  expect(() => ajustarStock(db, cola, contado, '', AUTOR)).toThrow(mensaje);
  expect(leerStock(db, cola)).toBe(10);
});

test('goods with an expiry day come in as a lot, and an undo takes them out', () => {
  const db = baseConDueno();
  const leche = producto(db, 'Leche', { stockInicial: 5 });
  agregarLote(db, unica(leche), '2027-02-28', 12, AUTOR);
  expect(obtenerProducto(db, leche.id)).toMatchObject({
    stock: 17,
    proximoVencimiento: '2027-02-28',
    controlaVencimiento: true,
    lotes: [{ vencimiento: '2027-02-28', cantidad: 12 }],
  });
  // moverStock writes to the ledger and not to the audit, so the last change is still the lot.
  // Undoing it takes out all 12, though 14 were sold meanwhile: 17 - 14 - 12 = -9.
  moverStock(db, unica(leche), -14, causa('venta'));
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(obtenerProducto(db, leche.id)).toMatchObject({
    stock: -9,
    proximoVencimiento: null,
    controlaVencimiento: false,
    lotes: [],
  });

  // 2027 isn't a leap year, so it has no 29 February.
  expect(() => agregarLote(db, unica(leche), '2027-02-29', 1, AUTOR)).toThrow('Revisá la fecha');
  expect(() => agregarLote(db, unica(leche), '2027-02-28', '', AUTOR)).toThrow('Escribí cuántas');
});

test('what is written off as expired leaves its lot, and comes back to it', () => {
  enElMomento('2027-02-10T15:00:00Z');
  const db = baseConDueno();
  const alimento = producto(db, 'Alimento', { stockInicial: 13 });
  const varianteId = unica(alimento);
  const [vencido = 0, porVencer = 0] = ['2027-02-08', '2027-02-15'].map(
    (dia) => agregarLote(db, varianteId, dia, 4, AUTOR).id,
  );
  // Reads afresh at each call: the stock, what is left of each lot, and the next expiry, which
  // passes over lots with nothing left.
  const quedan = () => {
    const { stock, lotes, proximoVencimiento } = obtenerProducto(db, alimento.id);
    return [stock, lotes.map((l) => l.queda), proximoVencimiento];
  };
  // One had been sold: whoever throws out what expired leaves none.
  sumarAlStock(db, varianteId, { entra: -3, motivo: 'Vencido', lotes: [vencido] }, AUTOR);
  // 13 + 4 + 4 = 21, less 3 is 18. The expired lot drops from 4 to 0 although only 3 left the
  // stock.
  expect(quedan()).toEqual([18, [0, 4], '2027-02-15']);
  const baja = ultimoCambio(db);
  sumarAlStock(db, varianteId, { entra: -1, motivo: 'Vencido', lotes: [porVencer] }, AUTOR);
  expect(quedan()).toEqual([17, [0, 3], '2027-02-15']);
  deshacer(db, baja, AUTOR);
  // The stock gets back the 3 that were written off, 17 + 3 = 20, while the lot returns to its
  // full 4. The later write-off from the other lot stays.
  expect(quedan()).toEqual([20, [4, 3], '2027-02-08']);
  // All had been sold. Of what hasn't expired, some may well be on the shelf.
  sumarAlStock(db, varianteId, { entra: 0, motivo: 'Vencido', lotes: [vencido, porVencer] }, AUTOR);
  expect(quedan()).toEqual([20, [0, 3], '2027-02-15']);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(quedan()).toEqual([20, [4, 3], '2027-02-08']);
  const suelto = producto(db, 'Suelto', { unidad: 'kg', sueltoDeVarianteId: varianteId, sueltoCantidad: 15 });
  // Also where nothing was left.
  for (const vaciar of [
    () => sumarAlStock(db, varianteId, { entra: -20, motivo: 'Vencido', lotes: [vencido] }, AUTOR),
    () => ajustarStock(db, varianteId, 0, 'Lo conté', AUTOR),
    () => abrirBolsa(db, suelto.id, 20, AUTOR),
  ]) {
    vaciar();
    // Whichever way the stock reaches zero, both lots end with it, even the one that wasn't named.
    expect(quedan()).toMatchObject([0, [0, 0], null]);
    deshacer(db, ultimoCambio(db), AUTOR);
    expect(quedan()).toEqual([20, [4, 3], '2027-02-08']);
  }
});

test('running out ends the lots so far and no later one, all within one instant', () => {
  // With the clock standing still, all movements share one date, so only the order of the ledger's
  // ids can tell which lots came before the stock ran out.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const db = baseConDueno();
  const leche = producto(db, 'Leche');
  const entra = (vencimiento: string, cuanto: number) =>
    agregarLote(db, unica(leche), vencimiento, cuanto, AUTOR);
  const quedan = () => obtenerProducto(db, leche.id).lotes.map((l) => [l.vencimiento, l.queda]);
  entra('2027-01-31', 5);
  moverStock(db, unica(leche), -5, causa('venta'));
  entra('2027-02-28', 3);
  expect(quedan()).toEqual([
    ['2027-01-31', 0],
    ['2027-02-28', 3],
  ]);
  moverStock(db, unica(leche), -6, causa('venta'));
  // The stock goes from -3 to -1, still not above zero, so this lot has nothing left from the
  // start.
  entra('2027-03-31', 2);
  moverStock(db, unica(leche), 4, causa('devolucion'));
  expect(quedan().map(([, queda]) => queda)).toEqual([0, 0, 0]);
});

test('what comes back after the last were sold still has its expiry day, until none are left', () => {
  const db = baseConDueno();
  const leche = producto(db, 'Leche');
  // A sale and its cancellation share a reference, by which retomarLotes finds the movement that
  // took the goods out.
  const mover = (cuanto: number, venta: number) =>
    moverStock(db, unica(leche), cuanto, causa(cuanto < 0 ? 'venta' : 'anulacion', `venta:${venta}`));
  const quedan = () => obtenerProducto(db, leche.id).lotes.map((l) => l.queda);
  agregarLote(db, unica(leche), '2027-01-31', 5, AUTOR);
  mover(-2, 1);
  mover(-3, 2);
  mover(2, 1);
  // Without sale 1 the stock would have stood at 2 after sale 2 and never run out, so the lot goes
  // on with those 2.
  expect(quedan()).toEqual([2]);
  mover(-3, 3);
  moverStock(db, unica(leche), 4, causa('compra'));
  // No movement of sale 4 took anything out, so retomarLotes finds nothing to resume and the lot
  // stays ended, though the stock is 4.
  mover(1, 4);
  expect(quedan()).toEqual([0]);
});
