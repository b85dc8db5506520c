/*
 * Runs stock counts from opening to closing against a database of their own for each test, and
 * checks the stock, differences and activity that result. The usual path is to open a count, count
 * into it, let goods move, apply it, and often undo that. Timing decides many of the results, so
 * much of this rests on mientrasSeCuenta, whose actions each move a fake clock on by a minute.
 * Expected figures follow from the opening stock, what was counted and what moved after the
 * count's instant. Changes are undone by the id of the latest activity, which has to be taken
 * right after the action.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, baseConDueno, causa, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { enCadaRespiro } from '#pruebas/respiro.ts';
import { vender } from '#pruebas/ventas.ts';
import { quizasYaEstaba } from '#shared/recuentos.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, filas, sql } from '../../../db/sql.ts';
import { guardarAjuste } from '../../nucleo/ajustes.ts';
import { deshacer, listarActividad } from '../../nucleo/auditoria.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { anularVenta } from '../../ventas/anular.ts';
import { cancelarSena, crearSena } from '../../ventas/senas.ts';
import { ajustarStock, sumarAlStock } from '../cuantosHay.ts';
import type { DatosProducto } from '../productos/datos.ts';
import { obtenerProducto } from '../productos/ficha.ts';
import { modificarProducto } from '../productos/guardar.ts';
import { leerStock, moverStock } from '../stock.ts';
import { agregarLote, lotesDelProducto } from '../vencimientos.ts';
import { aplicarRecuento, descartarRecuento } from './aplicar.ts';
import { contar, quitarContado } from './contar.ts';
import { diferenciasPorMes } from './diferencias.ts';
import { crearRecuento, detalleRecuento, listarRecuentos, otrosRecuentos } from './ficha.ts';
import { cargarLeido, hojaRecuento, leerFotoRecuento } from './hoja.ts';

const CERRADO = 'Este control de stock ya está cerrado.';

/**
 * Without data the count covers the whole shop.
 */
const abrir = (db: Base, datos: Campos = {}) => crearRecuento(db, datos, AUTOR).id;
/**
 * With no options, applying sets exactly what was counted and leaves uncounted articles alone;
 * tests ask for conMovido or sinContarEnCero when they need them.
 */
const aplicar = (db: Base, id: number, datos: Campos = {}) => aplicarRecuento(db, id, datos, AUTOR);
/**
 * Gives the newest activity, so it must be read before anything else is recorded.
 */
const ultimoCambio = (db: Base) => listarActividad(db, 1)[0]?.id ?? 0;
/**
 * Only what counts corrected, including the movement that undoes a correction; sales and purchases
 * stay out.
 */
const movimientos = (db: Base) =>
  filas(
    db,
    sql`SELECT cantidad, motivo, referencia FROM movimientos_stock WHERE tipo = 'recuento' ORDER BY id`,
  );

test('the reader counts one by one, and applying sets the stock to what was counted, once', async () => {
  const db = baseConDueno();
  const yerba = unica(producto(db, 'Yerba', { stockInicial: 10, codigos: [{ codigo: '779' }] }));
  const azucar = unica(producto(db, 'Azúcar', { stockInicial: 4 }));
  const fideos = unica(producto(db, 'Fideos', { stockInicial: 7 }));
  const id = abrir(db);

  // A pass without quantity counts one piece: three of them make 3, and the 5 that follows brings
  // the count to 8. The spaces around the code must not matter.
  for (const cantidad of [undefined, null, '']) contar(db, id, { codigo: ' 779 ', cantidad });
  expect(contar(db, id, { codigo: '779', cantidad: 5 })).toMatchObject({ nombre: 'Yerba', contado: 8 });
  contar(db, id, { varianteId: azucar, cantidad: 4 });
  // The mode 'fijar' replaces the 8 instead of making it 14.
  expect(contar(db, id, { varianteId: yerba, cantidad: 6, modo: 'fijar' })).toMatchObject({
    varianteId: yerba,
    nombre: 'Yerba',
    codigo: '779',
    unidad: 'u',
    sistema: 10,
    contado: 6,
  });
  const detalle = await detalleRecuento(db, id);
  expect(detalle).toMatchObject({ nombre: 'Todo el local', contados: 2, diferencias: 1, sinContar: 1 });
  // The article counted last comes first, and the uncounted one stands at the end with null, not
  // 0.
  expect(detalle.items.map((i) => [i.nombre, i.contado])).toEqual([
    ['Yerba', 6],
    ['Azúcar', 4],
    ['Fideos', null],
  ]);

  // The sale leaves 9 in stock. Applied without conMovido, the count still sets 6, so the
  // correction is -3; Azúcar agreed already, and uncounted Fideos keeps its 7.
  moverStock(db, yerba, -1, causa('venta'));
  expect(aplicar(db, id)).toEqual({ ajustados: 1 });
  expect([yerba, azucar, fideos].map((v) => leerStock(db, v))).toEqual([6, 4, 7]);
  expect(() => aplicar(db, id)).toThrow(CERRADO);
  expect(listarActividad(db, 1)[0]?.descripcion).toBe(
    'Aplicó el control de stock "Todo el local": corrigió el stock de 1 producto',
  );

  const aplicacion = ultimoCambio(db);
  // Undoing gives the 3 back, so stock returns to the 9 after the sale, not to the first 10, and
  // the count is open again.
  deshacer(db, aplicacion, AUTOR);
  expect(() => deshacer(db, aplicacion, AUTOR)).toThrow('Ese cambio ya se deshizo.');
  expect([leerStock(db, yerba), (await detalleRecuento(db, id)).estado]).toEqual([9, 'abierto']);
  // With Yerba removed only Azúcar is left, which agrees, so the second closing corrects nothing.
  quitarContado(db, id, yerba);
  expect(aplicar(db, id)).toEqual({ ajustados: 0 });
  expect(listarActividad(db, 1)[0]?.descripcion).toMatch(/: todo coincidía$/);
  const referencia = `recuento:${id}`;
  // Two movements and no third: closing a count where everything agreed writes nothing to the
  // ledger.
  expect(movimientos(db)).toEqual([
    { cantidad: -3, motivo: 'Recuento: Todo el local', referencia },
    { cantidad: 3, motivo: 'Deshacer recuento', referencia },
  ]);
});

test('what moved after it was counted is told, and taken into account on request', async () => {
  // The clock stands still, so sales and counts share one instant and only their order in the
  // ledger tells which came after.
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const db = baseConDueno();
  const yerba = unica(producto(db, 'Yerba', { stockInicial: 10 }));
  // Sold before counting, so it must not appear in what moved; stock is 9 when 8 are counted.
  moverStock(db, yerba, -1, causa('venta'));
  const [id, otro, literal] = [abrir(db), abrir(db), abrir(db)];
  for (const cual of [id, otro, literal]) contar(db, cual, { varianteId: yerba, cantidad: 8 });
  // Minus 3 and plus 1 make the -2 expected below, and leave 7 in stock.
  moverStock(db, yerba, -3, causa('venta'));
  moverStock(db, yerba, 1, causa('devolucion'));
  expect(await detalleRecuento(db, id)).toMatchObject({
    diferencias: 1,
    items: [{ sistema: 7, movido: -2 }],
  });
  expect((await listarRecuentos(db)).map((r) => r.diferencias)).toEqual([1, 1, 1]);

  // The 8 counted less the 2 that left give 6. The same sum explains why a stock of 7 was one
  // difference.
  aplicar(db, id, { conMovido: true });
  expect(leerStock(db, yerba)).toBe(6);
  // The correction moved no goods.
  expect(await detalleRecuento(db, otro)).toMatchObject({ diferencias: 0, items: [{ movido: -2 }] });
  // This count also comes to 8 - 2 = 6, which the stock already says, so nothing is left to
  // correct.
  expect(aplicar(db, otro, { conMovido: true })).toEqual({ ajustados: 0 });
  // Without conMovido the 8 is taken literally, whatever moved since.
  aplicar(db, literal);
  expect(leerStock(db, yerba)).toBe(8);
});

test('a count tells how many of an article lie in the shop for whoever reserved them, also in a pack', async () => {
  const db = baseConDueno();
  const remera = unica(producto(db, 'Remera', { precioCentavos: 100, stockInicial: 9 }));
  const pack = producto(db, 'Varias remeras', { packVarianteId: remera, packCantidad: 3 });
  // Two loose shirts and two packs of 3 reserve 2 + 6 = 8 pieces, which leaves 1 of the 9 in
  // stock.
  const items = [remera, unica(pack)].map((varianteId) => ({ varianteId, cantidad: 2 }));
  const datos = { cliente: 'Ana Paz', items, medio: 'efectivo', senaCentavos: 100 };
  const { sena } = crearSena(db, TODAS, datos, AUTOR);
  const id = abrir(db);
  expect((await detalleRecuento(db, id)).items).toMatchObject([{ sistema: 1, apartados: 8 }]);
  // The pack now holds 6, but the reservation keeps the pieces it took: still 8, not 2 + 12 = 14.
  modificarProducto(db, pack.id, { packVarianteId: remera, packCantidad: 6 }, AUTOR, TODAS);
  expect(contar(db, id, { varianteId: remera, cantidad: 9 })).toMatchObject({ apartados: 8 });
  cancelarSena(db, TODAS, sena.id, {}, AUTOR);
  // With nothing reserved the field is absent rather than 0.
  expect((await detalleRecuento(db, id)).items[0]).not.toHaveProperty('apartados');
});

/** A shop that goes on selling while 30 in stock are counted: a minute passes before each thing that happens. */
function mientrasSeCuenta() {
  // Fixes the clock before the database exists, so that the opening stock and the count have known
  // instants too.
  enElMomento('2026-03-10T15:00:00Z');
  const db = baseConDueno();
  const varianteId = unica(producto(db, 'Yerba', { precioCentavos: 100, stockInicial: 30 }));
  const id = abrir(db);
  // Moves the clock first and acts after, so two actions never share a minute and "before" and
  // "after" are clear.
  const pasar = <T>(hacer: () => T): T => {
    vi.setSystemTime(Date.now() + 60_000);
    return hacer();
  };
  return {
    db,
    id,
    varianteId,
    pasar,
    // Adds to what was counted: cuenta(10) and then cuenta(20) make 30.
    cuenta: (cantidad: number) => pasar(() => contar(db, id, { varianteId, cantidad })),
    vende: (cantidad: number, fecha?: string) => pasar(() => venderYerba(db, varianteId, cantidad, fecha)),
    recibe: (cantidad: number) =>
      pasar(() => moverStock(db, varianteId, cantidad, causa('compra', `compra:${id}`))),
    // Says how many there are, which counts as somebody having looked; rompe below only takes
    // pieces off.
    ajusta: (hay: number) => pasar(() => ajustarStock(db, varianteId, hay, 'Lo conté', AUTOR)),
    rompe: (cantidad: number) =>
      pasar(() => sumarAlStock(db, varianteId, { entra: -cantidad, motivo: 'Rotura' }, AUTOR)),
    // An instant some minutes before the fake now. Passed as an argument it is worked out before
    // pasar moves the clock, so hace(0) is the moment of the previous action.
    hace: (minutos: number) => new Date(Date.now() - minutos * 60_000).toISOString(),
  };
}

/**
 * Sells any variant priced at 100 cents, not only Yerba, and pays it exactly. With a date the sale
 * is one made without connection at that time and entered now.
 */
const venderYerba = (db: Base, varianteId: number, cantidad: number, fecha?: string) =>
  vender(
    db,
    { items: [{ varianteId, cantidad }], pagos: [{ medio: 'efectivo', importeCentavos: cantidad * 100 }] },
    fecha ? { fecha, sinConexion: true } : {},
  );

/** What the screen sends: whoever counted is only asked about what they may have seen, and Enter says no. */
async function loQueDicen(db: Base, id: number, yaEstaba: boolean) {
  // The whole item goes back with the answer, so the doubtful quantity that was answered can be
  // compared with the current one.
  const { items } = await detalleRecuento(db, id);
  return { conMovido: true, dudas: items.filter(quizasYaEstaba).map((i) => ({ ...i, yaEstaba })) };
}

type EnElLocal = ReturnType<typeof mientrasSeCuenta>;

// Each row starts with 30 in stock and gives the expected end. Two passes of 10 and 20 with sales
// of 3 and 1 give 30 - 4 = 26, because the count starts at its first pass. A late sale dated
// before the count leaves 27 as counted. A delivery of 24 adds up when it came after, 29 - 1 + 24
// = 52, but not when the answer is that it was already there: 54 stays 54. Setting 28 by hand
// outweighs the earlier 30, so a later sale leaves 27.
test.each<[string, (local: EnElLocal) => unknown, number, yaEstaba?: boolean]>([
  ['sold between two passes', (l) => [l.cuenta(10), l.vende(3), l.cuenta(20), l.vende(1)], 26],
  ['sold before by a till without line', (l) => [l.cuenta(27), l.vende(3, l.hace(10))], 27],
  ['sold after by a till without line', (l) => [l.cuenta(30), l.vende(3), l.vende(2, l.hace(0))], 25],
  ['a delivery that was counted, typed after', (l) => [l.cuenta(54), l.recibe(24)], 54, true],
  ['a delivery that came after', (l) => [l.cuenta(29), l.vende(1), l.recibe(24)], 52],
  ['one that came after what nobody had entered', (l) => [l.cuenta(90), l.recibe(24)], 114],
  ['one that came between two passes', (l) => [l.cuenta(10), l.recibe(24), l.cuenta(44)], 54, true],
  ['broke after', (l) => [l.cuenta(30), l.rompe(2)], 28],
  ['broke before, noted after', (l) => [l.cuenta(28), l.rompe(2)], 28, true],
  ['set by hand after', (l) => [l.cuenta(30), l.ajusta(28), l.vende(1)], 27],
  ['a sale that was taken back', (l) => [l.cuenta(29), anular(l.db, l.vende(4).id)], 29],
  ['one from before that was taken back', (l) => [l.vende(4), l.cuenta(26), anular(l.db, 1)], 30],
])(
  'the stock is what is on the shelf, whatever happens meanwhile: %s',
  async (_, suceder, hay, yaEstaba = false) => {
    const local = mientrasSeCuenta();
    // The steps of a row sit in an array, which is evaluated left to right, so their order in the
    // row is their order in time.
    suceder(local);
    const { db, id, varianteId } = local;
    aplicar(db, id, await loQueDicen(db, id, yaEstaba));
    expect(leerStock(db, varianteId)).toBe(hay);
  },
);

/**
 * In the last row the sale is named by the id 1, being the first of a fresh database. Its 4 pieces
 * come back after 26 were counted, which gives 30.
 */
const anular = (db: Base, ventaId: number) => anularVenta(db, ventaId, 'Volvió', AUTOR);

test('a count that is closed once somebody has looked later says nothing, also if that is taken back', () => {
  const { db, id, varianteId, cuenta, rompe, ajusta, pasar } = mientrasSeCuenta();
  rompe(2);
  // Taken here, before counting and adjusting record activities of their own.
  const rotura = ultimoCambio(db);
  cuenta(4);
  ajusta(20);
  const despues = ultimoCambio(db);
  // The 4 counted are older than the 20 set by hand, so closing leaves 20.
  pasar(() => aplicar(db, id, { conMovido: true }));
  expect(leerStock(db, varianteId)).toBe(20);
  // Newest first: without the adjustment the stock is 28, and without the breakage 30. Had the
  // count written a correction of its own, the stock would not come back to 30.
  for (const cambio of [despues, rotura]) pasar(() => deshacer(db, cambio, AUTOR));
  expect(leerStock(db, varianteId)).toBe(30);
});

test('whoever counted is asked whether a delivery was on the shelf, and again when more is entered', () => {
  const { db, id, varianteId, cuenta, recibe, rompe } = mientrasSeCuenta();
  cuenta(54);
  recibe(24);
  // This answer fits the 24 of the delivery. The breakage that follows makes the doubt 23, so the
  // answer is out of date when it is sent.
  const dudas = [{ varianteId, dudoso: 24, yaEstaba: false }];
  rompe(1);
  const preguntar = 'Después de contar Yerba se anotaron cambios en su stock.';
  // Refused twice: first because nobody answered, then because the answer was about another
  // quantity.
  expect(() => aplicar(db, id, { conMovido: true })).toThrow(preguntar);
  expect(() => aplicar(db, id, { conMovido: true, dudas })).toThrow(preguntar);
  // An answer about the current 23 is accepted. It says they weren't there yet, so the stock is 54
  // + 23 = 77.
  aplicar(db, id, { conMovido: true, dudas: [{ varianteId, dudoso: 23, yaEstaba: false }] });
  expect(leerStock(db, varianteId)).toBe(77);
});

test('what came in while people counted, and what others count, is not missing', async () => {
  const { db, varianteId, pasar, recibe, vende, hace } = mientrasSeCuenta();
  // Five articles with 5 each, named for how they are found: in an older count, in another open
  // one, on a paper loaded later, by a manual adjustment, or not at all.
  const [deAntes = 0, deOtro = 0, enPapel = 0, aMano = 0, nadie = 0] = [
    ...['Azúcar', 'Fideos', 'Arroz', 'Sal', 'Té'],
  ].map((n) => unica(producto(db, n, { precioCentavos: 100, stockInicial: 5 })));
  // Somebody left it open, months ago.
  const viejo = abrir(db, { nombre: 'Viejo' });
  contar(db, viejo, { varianteId: deAntes });
  // Opened a minute after the old count, and both at one instant.
  const [id, otro] = pasar(() => [abrir(db), abrir(db, { nombre: 'Depósito' })]);
  contar(db, otro, { varianteId: deOtro, cantidad: 4 });
  ajustarStock(db, aMano, 3, 'Lo conté', AUTOR);
  vende(1);
  recibe(24);
  vende(2);
  // The count that mientrasSeCuenta opened is open too, but has nothing counted and so isn't
  // listed.
  expect(otrosRecuentos(db, id).abiertos.map((o) => [o.nombre, o.contados])).toEqual([
    ['Viejo', 1],
    ['Depósito', 1],
  ]);
  const stocks = () => [varianteId, deAntes, deOtro, enPapel, aMano, nadie].map((v) => leerStock(db, v));
  aplicar(db, id, { conMovido: true, sinContarEnCero: true });
  // Nobody counted Yerba here, yet 24 came in and 2 were sold since, so 22 remain; the sale of 1
  // before the delivery takes nothing off. Articles held by other open counts keep their 5, and
  // the one set by hand its 3. The other two go to zero.
  expect(stocks()).toEqual([22, 5, 5, 0, 3, 0]);
  // The three corrected are Yerba and the two that ended at zero.
  expect(await detalleRecuento(db, id)).toMatchObject({ contados: 0, diferencias: 3 });
  // It was seen: that nobody else came upon it says nothing.
  contar(db, otro, { varianteId: enPapel, cantidad: 4, empezado: hace(2) });
  // Adds to the 4 of the paper and keeps its earlier instant, so the count has 5.
  contar(db, otro, { varianteId: enPapel, cantidad: 1 });
  pasar(() => aplicar(db, otro, { conMovido: true, sinContarEnCero: true }));
  // Found on paper, the article comes back from 0 to 5. Yerba stays at 22, although this count
  // didn't have it either.
  expect(stocks()).toEqual([22, 5, 4, 5, 3, 0]);
  // The clock has moved on a minute, so this sale falls after the instant of the paper and is
  // taken off the 5.
  venderYerba(db, enPapel, 1, hace(2));
  expect(leerStock(db, enPapel)).toBe(4);
});

test('what two counted at the same time is the same, or stands in two places: only they know', () => {
  const { db, id: deposito, varianteId, cuenta, pasar, vende } = mientrasSeCuenta();
  cuenta(30);
  const [salon, control] = pasar(() => [abrir(db, { nombre: 'Salón' }), abrir(db)]);
  pasar(() => contar(db, salon, { varianteId, cantidad: 5 }));
  // The shop floor's 5 replace the 30, and the sale that follows leaves 4.
  pasar(() => aplicar(db, salon, { conMovido: true }));
  vende(1);
  expect(otrosRecuentos(db, deposito).cerrados).toMatchObject([{ nombre: 'Salón', tambien: ['Yerba'] }]);
  // A count that has counted nothing shares no article with the closed one, so nothing is told.
  expect(otrosRecuentos(db, control).cerrados).toEqual([]);
  // Unless told otherwise both are taken to have counted the same goods, and the later look wins:
  // 4 stays.
  aplicar(db, deposito, { conMovido: true });
  expect(leerStock(db, varianteId)).toBe(4);
  deshacer(db, ultimoCambio(db), AUTOR);
  // Now the two quantities stand in different places and add up: 30 in the store room, plus the 4
  // left of the 5 on the floor, make 34.
  pasar(() => aplicar(db, deposito, { conMovido: true, enOtroLugar: [salon] }));
  expect(leerStock(db, varianteId)).toBe(34);
  const enLosDos = ultimoCambio(db);
  pasar(() => ajustarStock(db, varianteId, 33, 'Lo conté', AUTOR));
  // Somebody has looked since and found 33, so undoing the count must not shift that.
  deshacer(db, enLosDos, AUTOR);
  expect(leerStock(db, varianteId)).toBe(33);
});

test('what stood in another place is neither missing nor left over, and comes back with the last to find it', async () => {
  const { db, id: deposito, varianteId, cuenta, pasar } = mientrasSeCuenta();
  const hay = async () => [leerStock(db, varianteId), perdidos(db), await diferenciasPorMes(db)];
  // Opened before the store room counts, so both counts are open while the other works.
  const salon = pasar(() => abrir(db, { nombre: 'Salón' }));
  cuenta(20);
  pasar(() => contar(db, salon, { varianteId, cantidad: 10 }));
  // The second round starts from what the first one undid, and must give the same figures: undoing
  // leaves nothing behind.
  for (const _ of [1, 2]) {
    const cierres = [deposito, salon].map((cual, i, todos) => {
      // The first to close names no other place, and the second names the first. Closing the store
      // room leaves 20; the floor then adds its 10.
      pasar(() => aplicar(db, cual, { conMovido: true, enOtroLugar: todos.slice(0, i) }));
      return ultimoCambio(db);
    });
    // The 10 that seemed lost after the first closing were found by the second, so there is
    // neither a loss nor a difference for the month.
    expect(await hay()).toEqual([30, 0, []]);
    // The second result rests on the first, so the first can't be undone while the other stands;
    // they go back in reverse order.
    expect(() => deshacer(db, cierres[0] ?? 0, AUTOR)).toThrow('Lo que encontró "Salón" se sumó');
    pasar(() => deshacer(db, cierres[1] ?? 0, AUTOR));
    // Without the second count its 10 are missing again, and are recorded as lost.
    expect([leerStock(db, varianteId), perdidos(db)]).toEqual([20, 10]);
    pasar(() => deshacer(db, cierres[0] ?? 0, AUTOR));
    expect(await hay()).toEqual([30, 0, []]);
  }
});

/**
 * TOTAL gives 0 for no rows where SUM would give NULL. Adding 0 turns the negative zero left by
 * the minus sign into a plain one, since the comparison tells -0 from 0.
 */
const perdidos = (db: Base) =>
  dato(
    db,
    sql`SELECT -TOTAL(cantidad) + 0 FROM movimientos_stock
        WHERE id IN (SELECT movimiento_id FROM perdidas WHERE activo = 1)`,
  );

test('what an open count has stays, and is corrected, where it stands by now: in sizes, and in what a pack brings', () => {
  const { db, id: deposito, cuenta, pasar } = mientrasSeCuenta();
  const lata = unica(producto(db, 'Lata', { stockInicial: 24 }));
  const [cajon, remera] = ['Cajón', 'Remera'].map((n) => producto(db, n, { stockInicial: 10 }));
  if (!cajon || !remera) throw new Error('Faltan');
  cuenta(30);
  // 12 boxes counted where the system has 10, and 9 shirts where it has 10: the corrections still
  // pending are +2 and -1.
  pasar(() => contar(db, deposito, { varianteId: unica(cajon), cantidad: 12 }));
  contar(db, deposito, { varianteId: unica(remera), cantidad: 9 });
  const cambiar = (id: number, datos: DatosProducto) =>
    pasar(() => modificarProducto(db, id, datos, AUTOR, TODAS));
  // The 10 boxes become 60 cans, so cans go from 24 to 84 and the box keeps no stock of its own.
  cambiar(cajon.id, { packVarianteId: lata, packCantidad: 6 });
  // All 10 shirts are shared out as 7 and 3, which leaves 0 without size.
  cambiar(remera.id, {
    variantes: [
      { talle: 'S', stock: 7 },
      { talle: 'M', stock: 3 },
    ],
  });
  const hay = () => [leerStock(db, lata), ...obtenerProducto(db, remera.id).variantes.map((v) => v.stock)];

  const salon = pasar(() => abrir(db));
  // Three articles were counted over there, and the sizes made since don't raise that figure.
  expect(otrosRecuentos(db, salon).abiertos).toMatchObject([{ contados: 3 }]);
  // Something has to be counted here so that this isn't an empty count; the rest is left to the
  // other one.
  contar(db, salon, { varianteId: unica(producto(db, 'Otro')) });
  pasar(() => aplicar(db, salon, { conMovido: true, sinContarEnCero: true }));
  // Nothing ends at zero: cans and sizes belong to what the other open count has, though it
  // counted them in their earlier form.
  expect(hay()).toEqual([84, 0, 7, 3]);
  pasar(() => aplicar(db, deposito, { conMovido: true }));
  // The 2 extra boxes arrive as 12 cans, from 84 to 96. The missing shirt can't be put down to a
  // size, so it goes to the variant without one, at -1.
  expect([leerStock(db, unica(cajon)), ...hay()]).toEqual([0, 96, -1, 7, 3]);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(hay()).toEqual([84, 0, 7, 3]);
});

test('what was sold since the hour of a paper is taken off it, also of what kept no stock until then', () => {
  const { db, id, pasar, hace } = mientrasSeCuenta();
  const alPaso = { precioCentavos: 100, controlaStock: false, alPaso: true };
  const lata = unica(producto(db, 'Lata', alPaso));
  const pack = unica(producto(db, 'Lata x 6', { ...alPaso, packVarianteId: lata, packCantidad: 6 }));
  // Sold before the paper's instant, so it must not be taken off.
  pasar(() => venderYerba(db, lata, 5));
  const empezado = pasar(() => hace(0));
  pasar(() => venderYerba(db, lata, 3));
  const { id: deUnPack } = pasar(() => venderYerba(db, pack, 1));
  // Counting and removing go round twice before the count that stays, so sales that were taken up
  // more than once would show in the result.
  for (const _ of [1, 2]) {
    pasar(() => contar(db, id, { varianteId: lata, cantidad: 40, modo: 'fijar', empezado }));
    quitarContado(db, id, lata);
  }
  pasar(() => contar(db, id, { varianteId: lata, cantidad: 40, modo: 'fijar', empezado }));
  pasar(() => aplicar(db, id, { conMovido: true }));
  // 40 on paper, less 3 sold loose and 6 in a pack since that instant, leave 31.
  expect(leerStock(db, lata)).toBe(31);
  anularVenta(db, deUnPack, '', AUTOR);
  // The cancelled pack gives its 6 cans back, although neither article kept stock when it was
  // sold.
  expect(leerStock(db, lata)).toBe(37);
});

test('a count that was left open corrects nothing that a later one found', async () => {
  const { db, id, varianteId, cuenta, pasar, vende } = mientrasSeCuenta();
  const azucar = unica(producto(db, 'Azúcar', { stockInicial: 5 }));
  // Four more than the 30 in stock, a difference that the later count will make out of date.
  cuenta(34);
  contar(db, id, { varianteId: azucar, cantidad: 5 });
  const nuevo = pasar(() => abrir(db));
  pasar(() => contar(db, nuevo, { varianteId, cantidad: 27 }));
  // Sets Yerba to 27. Azúcar isn't counted here, but the older open count has it, so it keeps its
  // 5.
  pasar(() => aplicar(db, nuevo, { conMovido: true, sinContarEnCero: true }));
  const cierre = ultimoCambio(db);
  vende(2);
  // Nothing to correct: the 25 in stock come from a later look, which outweighs the 34.
  expect(await detalleRecuento(db, id)).toMatchObject({ contados: 2, diferencias: 0 });
  deshacer(db, cierre, AUTOR);
  // With the later count undone, the 34 are compared again: less the 2 sold they make 32, against
  // 28 in stock.
  expect(await detalleRecuento(db, id)).toMatchObject({ diferencias: 1 });
  // Closed again, the 27 less the 2 sold put the stock back at 25.
  pasar(() => aplicar(db, nuevo, { conMovido: true, sinContarEnCero: true }));
  // Whoever goes on with it counts from the first piece.
  expect(cuenta(24)).toMatchObject({ contado: 24 });
  expect(aplicar(db, id, { conMovido: true })).toEqual({ ajustados: 1 });
  // Only Yerba changes, from 25 to 24.
  expect([varianteId, azucar].map((v) => leerStock(db, v))).toEqual([24, 5]);
});

test('what is undone from before a closed count leaves the stock as it was counted', () => {
  const { db, id, varianteId, cuenta, pasar, ajusta } = mientrasSeCuenta();
  // Far from the real quantity on purpose: if undoing it moved the stock after the count, it would
  // show at once.
  ajusta(300);
  const ajuste = ultimoCambio(db);
  pasar(() => agregarLote(db, varianteId, '2999-01-01', 12, AUTOR));
  const lote = ultimoCambio(db);
  cuenta(30);
  pasar(() => aplicar(db, id, { conMovido: true }));
  // Both changes came before the count, which had already put the stock right. Taking them back
  // must not move the 30.
  for (const cambio of [ajuste, lote]) deshacer(db, cambio, AUTOR);
  expect(leerStock(db, varianteId)).toBe(30);
  // A change made after the closing is undone as usual, back to 30.
  ajusta(29);
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(leerStock(db, varianteId)).toBe(30);
});

test('a sale from before the count that arrives once it is closed takes nothing more', async () => {
  const { db, varianteId, pasar, vende, hace } = mientrasSeCuenta();
  const azucar = unica(producto(db, 'Azúcar', { precioCentavos: 100, stockInicial: 2 }));
  const leche = producto(db, 'Leche', { precioCentavos: 100 });
  // The milk's 4 pieces sit in a dated lot, so the late sale is checked against lots as well as
  // stock.
  agregarLote(db, unica(leche), '2999-01-01', 4, AUTOR);
  const id = pasar(() => abrir(db));
  pasar(() => contar(db, id, { varianteId, cantidad: 26 }));
  contar(db, id, { varianteId: unica(leche), cantidad: 2 });
  // Closes with Yerba at 26, milk at 2 and sugar, which nobody found, at 0.
  aplicar(db, id, { conMovido: true, sinContarEnCero: true });
  const cierre = ultimoCambio(db);
  const stocks = () => [varianteId, azucar].map((v) => leerStock(db, v));
  // Ten minutes ago is before the count was opened: whoever counted found the shelf already
  // without these pieces.
  vende(3, hace(10));
  pasar(() => venderYerba(db, azucar, 2, hace(10)));
  venderYerba(db, unica(leche), 2, hace(10));
  expect(stocks()).toEqual([26, 0]);
  expect(lotesDelProducto(db, leche.id)).toMatchObject([{ queda: 2 }]);
  // Late sales explain what seemed missing: 3 of the 4 of Yerba, both of sugar and both of milk.
  // One piece stays unexplained, and the losses below must say the same.
  expect(await diferenciasPorMes(db)).toMatchObject([{ faltantes: 1, sobrantes: 0 }]);
  expect(
    dato(
      db,
      sql`SELECT SUM(cantidad) FROM movimientos_stock WHERE id IN (SELECT movimiento_id FROM perdidas)`,
    ),
  ).toBe(-1);
  // Dated after the closing, so it does come off: 26 - 3 = 23.
  vende(3, hace(0));
  expect(stocks()).toEqual([23, 0]);
  deshacer(db, cierre, AUTOR);
  // Without the count both late sales weigh in full: 30 - 3 - 3 = 24, and 2 - 2 = 0.
  expect(stocks()).toEqual([24, 0]);
  // Open again, only the second sale came after counting. 26 - 3 = 23 against 24 in stock is the
  // one difference.
  expect(await detalleRecuento(db, id)).toMatchObject({
    diferencias: 1,
    items: [{}, { movido: -3 }, {}],
  });
});

test('a pass without an answer and a removal that is undone keep the moment of the count', () => {
  const { db, id, varianteId, cuenta, vende } = mientrasSeCuenta();
  // The instant is kept as the screen would keep it, to hand back when a removal is undone.
  const { empezado } = cuenta(10);
  vende(3);
  // Setting a new total with sigue goes on with the same count, so the sale of 3 still comes after
  // it.
  expect(contar(db, id, { varianteId, cantidad: 30, modo: 'fijar', sigue: true })).toMatchObject({
    movido: -3,
  });
  quitarContado(db, id, varianteId);
  // Counting again with the kept instant restores the old position in time, not just the quantity.
  expect(contar(db, id, { varianteId, cantidad: 30, empezado })).toMatchObject({ movido: -3 });
  // Without sigue or an instant, a new total starts a new count. The sale lies before it, though
  // the clock hasn't moved since.
  expect(contar(db, id, { varianteId, cantidad: 27, modo: 'fijar' })).toMatchObject({ movido: 0 });
});

test('what cannot be counted is refused, an empty quantity above all', async () => {
  const db = baseConDueno();
  const lata = unica(producto(db, 'Lata', { stockInicial: 12 }));
  producto(db, 'Pack x 6', { packVarianteId: lata, packCantidad: 6, codigos: [{ codigo: '66' }] });
  const medias = producto(db, 'Medias', { codigos: [{ codigo: '77' }] });
  // Two sizes sharing one code make it ambiguous, which a case below needs.
  modificarProducto(db, medias.id, { variantes: [{ talle: 'S' }, { talle: 'L' }] }, AUTOR, TODAS);
  const id = abrir(db);
  contar(db, id, { varianteId: lata, cantidad: 12 });

  // An absent quantity is refused when setting a total, while a plain pass takes it as one piece.
  // Otherwise a cleared field would count as something.
  const casos: [Campos, string][] = [
    ...[undefined, null, '', ' '].map((cantidad): [Campos, string] => [
      { varianteId: lata, cantidad, modo: 'fijar' },
      'Revisá la cantidad.',
    ]),
    ...[-1, 1_000_001, 'doce', Number.NaN, []].map((cantidad): [Campos, string] => [
      { varianteId: lata, cantidad },
      'Revisá la cantidad.',
    ]),
    [{ codigo: '66' }, 'Pack x 6 no tiene stock propio.'],
    [{ codigo: '99' }, 'No encontramos el código 99.'],
    [{ codigo: '77' }, 'El código 77 es de varios talles o colores.'],
    [{ codigo: ' ' }, 'Pasá el lector o elegí el {producto}.'],
    [{ varianteId: 999 }, 'No encontramos ese {producto}.'],
    [{ varianteId: 'x' }, 'No encontramos eso.'],
  ];
  for (const [datos, mensaje] of casos) expect(() => contar(db, id, datos)).toThrow(mensaje);
  // The refusals changed nothing: the cans keep their 12 and the rest is still uncounted. The pack
  // isn't listed, having no stock of its own.
  expect((await detalleRecuento(db, id)).items.map((i) => i.contado)).toEqual([12, null, null]);
});

test("a scale's label adds what it weighs", () => {
  const db = baseConDueno();
  guardarAjuste(db, 'rubro', 'kiosco');
  producto(db, 'Queso', { unidad: 'kg', codigos: [{ codigo: '715' }] });
  const id = abrir(db);
  for (const codigo of ['2000715012501', '2000715004001']) contar(db, id, { codigo });
  // The two labels bring 1.65 kg between them, and the plain code adds 1.
  expect(contar(db, id, { codigo: '715' })).toMatchObject({ nombre: 'Queso', contado: 2.65 });
});

test('halves may add up while counting, but only whole pieces become stock', () => {
  const db = baseConDueno();
  const alfajor = unica(producto(db, 'Alfajor', { stockInicial: 3 }));
  const queso = unica(producto(db, 'Queso', { unidad: 'kg', stockInicial: 1 }));
  const id = abrir(db);
  contar(db, id, { varianteId: queso, cantidad: 2.345 });
  // Half a piece is accepted while counting, since another half may turn up elsewhere.
  contar(db, id, { varianteId: alfajor, cantidad: 4.5 });
  expect(() => aplicar(db, id)).toThrow(
    'La cantidad de Alfajor va sin decimales porque se vende por unidad.',
  );
  // The cheese was fine and was counted first, yet it stays at 1 with no movement written: one bad
  // quantity stops the whole closing.
  expect([leerStock(db, queso), movimientos(db)]).toEqual([1, []]);

  // Adds to the 4.5, which makes 5 whole pieces. Cheese goes by weight and keeps its decimals.
  contar(db, id, { varianteId: alfajor, cantidad: 0.5 });
  aplicar(db, id);
  expect([leerStock(db, alfajor), leerStock(db, queso)]).toEqual([5, 2.345]);
});

test('only on request what nobody found ends at zero, and only in the sector that was counted', async () => {
  const db = baseConDueno();
  const bebida = producto(db, 'Agua', { categoriaNueva: 'Bebidas', stockInicial: 5 });
  const { categoriaId } = bebida;
  const deudora = unica(producto(db, 'Soda', { categoriaId, stockInicial: 1 }));
  // Brings the stock to -2, to see that ending at zero also lifts a negative stock.
  moverStock(db, deudora, -3, causa('venta'));
  const servicio = unica(producto(db, 'Envío', { categoriaId, controlaStock: false, stockInicial: 9 }));
  const yerba = unica(producto(db, 'Yerba', { stockInicial: 8 }));

  const id = abrir(db, { categoriaId });
  // Two to count: the service keeps no stock, and Yerba is in no sector.
  expect(await detalleRecuento(db, id)).toMatchObject({ nombre: 'Bebidas', categoriaId, sinContar: 2 });
  // The text 'true' isn't the option, only the boolean is, so this is an ordinary closing of an
  // empty count and is refused.
  expect(() => aplicar(db, id, { sinContarEnCero: 'true' })).toThrow('Todavía no contaste nada.');
  expect(aplicar(db, id, { sinContarEnCero: true })).toEqual({ ajustados: 2 });
  const stock = [unica(bebida), deudora, servicio, yerba].map((v) => leerStock(db, v));
  // Water and soda end at zero, from 5 and from -2. The service keeps its 9 and Yerba, outside the
  // sector, its 8.
  expect(stock).toEqual([0, 0, 9, 8]);
  expect(() => abrir(db, { categoriaId: 99 })).toThrow('No encontramos esa categoría.');
});

test('sizes that nobody found end at zero, though some were found without their size', () => {
  const db = baseConDueno();
  const remera = producto(db, 'Remera', { stockInicial: 9 });
  const variantes = [
    { talle: 'S', stock: 3 },
    { talle: 'M', stock: 4 },
  ];
  const ficha = modificarProducto(db, remera.id, { variantes }, AUTOR, TODAS);
  // The variant without size comes first and holds the 2 left of 9 after 3 and 4 were shared out.
  // The S is skipped because nobody finds it.
  const [sinTalle, , m] = ficha.variantes.map((v) => v.id);
  const id = abrir(db);
  contar(db, id, { varianteId: sinTalle, cantidad: 2 });
  contar(db, id, { varianteId: m, cantidad: 4 });
  expect(otrosRecuentos(db, id).abiertos).toEqual([]);
  aplicar(db, id, { conMovido: true, sinContarEnCero: true });
  // Only S goes to zero: finding pieces without a size doesn't count as having seen the sizes.
  expect(obtenerProducto(db, remera.id).variantes.map((v) => v.stock)).toEqual([2, 0, 4]);
});

test('a closed count changes no more, and leaves the list after 60 days', async () => {
  enElMomento('2026-03-01T12:00:00Z');
  const db = baseConDueno();
  const varianteId = unica(producto(db, 'Yerba', { stockInicial: 8 }));
  const descartado = abrir(db);
  const abierto = abrir(db);
  const nuevo = abrir(db);
  contar(db, descartado, { varianteId });
  descartarRecuento(db, descartado);
  descartarRecuento(db, nuevo);
  // Each is a function because it has to run inside its own expect. Printing and loading a sheet
  // must be refused like the rest.
  const cambios = [
    () => contar(db, descartado, { varianteId }),
    () => quitarContado(db, descartado, varianteId),
    () => aplicar(db, descartado),
    () => descartarRecuento(db, descartado),
    () => hojaRecuento(db, descartado),
    () => cargarLeido(db, descartado, { renglones: [{ varianteId, cantidad: 1 }] }),
  ];
  for (const cambio of cambios) expect(cambio).toThrow(CERRADO);
  // File and name are filled in so that the first check passes and the refusal is about the closed
  // count.
  await expect(leerFotoRecuento(db, descartado, { archivo: 'eA==', nombre: 'a.jpg' })).rejects.toThrow(
    CERRADO,
  );
  // What was counted stays readable after discarding, and never reached the stock.
  expect([leerStock(db, varianteId), (await detalleRecuento(db, descartado)).contados]).toEqual([8, 1]);

  expect((await listarRecuentos(db)).map((r) => r.id)).toEqual([abierto, nuevo, descartado]);
  // 61 days later both discarded counts are gone. The open one is just as old and stays, since age
  // only hides closed ones.
  vi.setSystemTime('2026-05-01T12:00:00Z');
  expect((await listarRecuentos(db)).map((r) => r.id)).toEqual([abierto]);
});

test('what is missing and left over adds up by the month in which the shop closed the count', async () => {
  // The month must be the shop's, so the test fixes its time zone, three hours behind UTC.
  vi.stubEnv('TZ', 'America/Argentina/Buenos_Aires');
  onTestFinished(() => void vi.unstubAllEnvs());
  // Ten at night of the last day of March is April in Greenwich.
  enElMomento('2026-04-01T01:00:00Z');
  const db = baseConDueno();
  const queso = unica(producto(db, 'Queso', { unidad: 'kg', stockInicial: 5, costoCentavos: 333 }));
  const vino = unica(producto(db, 'Vino', { stockInicial: 5, costoCentavos: 1000 }));
  const contarTodo = (id: number, quesos: number, vinos: number) => {
    // Setting matters, as March is counted twice: after the undo it still has 1 and 9, and adding
    // would give 5.5 and 16.
    contar(db, id, { varianteId: queso, cantidad: quesos, modo: 'fijar' });
    contar(db, id, { varianteId: vino, cantidad: vinos, modo: 'fijar' });
    aplicar(db, id);
  };
  const marzo = abrir(db);
  contarTodo(marzo, 1, 9);
  // Undone, so the first figures must leave nothing in the month.
  deshacer(db, ultimoCambio(db), AUTOR);
  contarTodo(marzo, 4.5, 7);
  // Half a kilo missing at 333 cents is 166.5, rounded to 167; the 2 bottles left over cost 2000.
  // Counted twice, it is still one count.
  const deMarzo = {
    mes: '2026-03',
    faltantes: 0.5,
    sobrantes: 2,
    conFaltante: 1,
    conSobrante: 1,
    costoFaltantesCentavos: 167,
    costoSobrantesCentavos: 2000,
    recuentos: 1,
  };
  expect(await diferenciasPorMes(db)).toEqual([deMarzo]);

  vi.setSystemTime('2027-02-10T12:00:00Z');
  // Wine goes from 7 to 6 and then to 4, so two counts add up to 3 missing. Cheese already stands
  // at 4.5.
  contarTodo(abrir(db), 4.5, 6);
  contarTodo(abrir(db), 4.5, 4);
  const deFebrero = { mes: '2027-02', faltantes: 3, sobrantes: 0, recuentos: 2 };
  expect(await diferenciasPorMes(db)).toMatchObject([deFebrero, deMarzo]);
  // Still February in the shop, one minute before midnight. A minute later March begins there, and
  // March of the year before falls out of the twelve months shown.
  vi.setSystemTime('2027-03-01T02:59:00Z');
  expect(await diferenciasPorMes(db)).toHaveLength(2);
  vi.setSystemTime('2027-03-01T03:00:00Z');
  expect(await diferenciasPorMes(db)).toMatchObject([deFebrero]);
});

/** 600 articles with 2 in stock at $ 1; of the first 450, 1 was counted. */
function aMedioContar() {
  // Leaves 450 differences of 1 and 150 articles uncounted. There are enough of them for a reading
  // to pause on the way, which the two tests below need.
  const db = baseConDueno();
  const articulos = Array.from({ length: 600 }, (_, i) =>
    unica(producto(db, `Tornillo ${i}`, { stockInicial: 2, costoCentavos: 100 })),
  );
  const id = abrir(db);
  for (const varianteId of articulos.slice(0, 450)) contar(db, id, { varianteId });
  return { db, id, articulos };
}

test('a count that is read while people go on counting has each article once, and figures that agree', async () => {
  const { db, id, articulos } = aMedioContar();
  const { items, ...cifras } = await enCadaRespiro(
    () => detalleRecuento(db, id),
    (vez) => {
      // Acts only in the first pause; repeated in the later ones, the counting would go on adding.
      if (vez > 1) return;
      // Three changes at once: one article newly counted, one whose second piece makes it agree
      // with the stock, and one removed.
      contar(db, id, { varianteId: articulos[599] });
      contar(db, id, { varianteId: articulos[1] });
      quitarContado(db, id, articulos[0] ?? 0);
    },
  );
  // Ids grow in the order of creation, so sorting shows that none is missing or repeated.
  expect(items.map((i) => i.varianteId).sort((a, b) => a - b)).toEqual(articulos);
  // Still the latest first, without the removed one. The article counted again keeps its place at
  // the end.
  expect(items.slice(0, 449).map((i) => i.varianteId)).toEqual(articulos.slice(1, 450).reverse());
  // The removal leaves 449 of 450, and one of them agrees now, so 448 differ. The article counted
  // during the reading is still given as uncounted: 449 + 151 = 600.
  expect(cifras).toMatchObject({ contados: 449, diferencias: 448, sinContar: 151 });
});

test('a count that is undone while the months are added up counts whole', async () => {
  // All its movements are of one instant.
  enElMomento('2026-03-10T15:00:00Z');
  const { db, id } = aMedioContar();
  // 450 articles lack 1 and 150 lack 2, which makes 750 missing, at 100 cents each.
  aplicar(db, id, { sinContarEnCero: true });
  const meses = await enCadaRespiro(
    () => diferenciasPorMes(db),
    (vez) => vez === 1 && deshacer(db, ultimoCambio(db), AUTOR),
  );
  expect(meses).toMatchObject([
    { faltantes: 750, sobrantes: 0, costoFaltantesCentavos: 75_000, recuentos: 1 },
  ]);
  // A new reading starts after the undo and finds no differences.
  expect(await diferenciasPorMes(db)).toEqual([]);
});
