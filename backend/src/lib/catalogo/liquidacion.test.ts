/*
 * Follows clearances through their life: choosing products by age or by hand, lowering prices,
 * adding and taking out products, ending by hand or by date, and undoing each of those steps. Most
 * tests start from preparar, act through the public functions and then compare the product prices
 * in the database. Undos go by the id of a log entry, so ultimoCambio has to be read right after
 * the step it stands for. The date is frozen at HOY and moved by hand, since both age and last day
 * depend on it.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, baseConDueno, causa, producto, unica } from '#pruebas/catalogo.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, fila, sql } from '../../db/sql.ts';
import { deshacer, listarActividad } from '../nucleo/auditoria.ts';
import {
  agregarALiquidacion,
  aplicarLiquidacion,
  articulosLiquidacion,
  calcular,
  liquidacionesActivas,
  liquidacionesTerminadas,
  obtenerLiquidacion,
  programarLiquidaciones,
  quitarDeLiquidacion,
  terminadasSolas,
  terminarLiquidacion,
  vistaLiquidacion,
} from './liquidacion.ts';
import { aumentoMasivo } from './productos/aumento.ts';
import { filasExportacion } from './productos/exportacion.ts';
import { cambiarActivo, modificarProducto } from './productos/guardar.ts';
import { moverStock } from './stock.ts';

const DIA_MS = 86_400_000;
/**
 * 31 March, as months count from 0. Local noon keeps a shift by whole days on the intended date
 * even if the clocks change by an hour in between.
 */
const HOY = new Date(2026, 2, 31, 12);

// Timers stay real here; the midnight test swaps in fake ones for itself.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: HOY });
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Counts back from HOY, not from the present fake time, so calls don't add up and hace(0) returns
 * to today.
 */
const hace = (dias: number) => vi.setSystemTime(HOY.getTime() - dias * DIA_MS);

const precio = (db: Base, id: number) =>
  dato<number>(db, sql`SELECT precio_centavos FROM productos WHERE id = ${id}`);

/**
 * Goes through the product's own edit, not SQL, so that the change is logged and can be undone
 * like one from a user.
 */
const ponerPrecio = (db: Base, id: number, precioCentavos: number) =>
  modificarProducto(db, id, { precioCentavos }, AUTOR, new Set());

/**
 * The newest entry of the log. The empty entry keeps the type simple; its id 0 stands for no
 * change.
 */
const ultimoCambio = (db: Base) => listarActividad(db, 1)[0] ?? { id: 0, descripcion: '' };

/** Three products of $ 1.000, to be cleared at 10 %. */
function preparar() {
  // With the default rounding, 100,000 centavos less 10 % is the 90,000 seen throughout the tests
  // below.
  const db = baseConDueno();
  const cargar = (nombre: string) => producto(db, nombre, { precioCentavos: 100_000, stockInicial: 5 }).id;
  const lino = cargar('LINO');
  const jean = cargar('JEAN');
  const gorra = cargar('GORRA');
  // The extra fields come last, so a test can add a name or a last day, or replace the defaults.
  const liquidar = (ids: number[], extra = {}) =>
    aplicarLiquidacion(
      db,
      { tipo: 'elegidos', productos: ids.map((productoId) => ({ productoId, porcentaje: 10 })), ...extra },
      AUTOR,
    ).id;
  const sumar = (id: number, productoId: number) =>
    agregarALiquidacion(db, id, { productos: [{ productoId, porcentaje: 10 }] }, AUTOR);
  // In the order lino, jean, gorra, which the expected triples below follow.
  const precios = () => [lino, jean, gorra].map((id) => precio(db, id));
  return { db, lino, jean, gorra, liquidar, sumar, precios };
}

// Age runs from the latest purchase or batch, or from the loading if there was none. Campera
// bought again 45 days ago falls in the tier of 30, and Remera with a batch of 20 days ago in
// none. Without stock, or without stock control, a product stays out.
test('by age, each product gets the tier of its last goods that came in', async () => {
  const db = baseConDueno();
  const cargar = (nombre: string, dias: number, datos = {}) => {
    hace(dias);
    return producto(db, nombre, { precioCentavos: 100_000, stockInicial: 5, ...datos });
  };
  const campera = cargar('CAMPERA', 200, { categoriaNueva: 'ABRIGO' });
  const buzo = cargar('BUZO', 200);
  const remera = cargar('REMERA', 200);
  cargar('BUFANDA', 120);
  cargar('SIN STOCK', 200, { stockInicial: 0 });
  cargar('SIN CONTROL', 200, { controlaStock: false });
  // The movements go from older to newer, and the clock must be back at HOY before anything is
  // reckoned.
  hace(45);
  moverStock(db, unica(campera), 3, causa('compra'));
  hace(20);
  moverStock(db, unica(remera), 3, causa('lote'));
  // Neither a sale nor a garment that came back makes the goods newer.
  moverStock(db, unica(buzo), -1, causa('venta'));
  moverStock(db, unica(buzo), 1, causa('devolucion'));
  hace(0);

  // Out of order on purpose, with two that don't count: one without days and one of 90 %, which is
  // above what is allowed. The result comes sorted by days.
  const tramos = [
    { dias: 90, porcentaje: 20 },
    { dias: '', porcentaje: 50 },
    { dias: 30, porcentaje: 10 },
    { dias: 60, porcentaje: 90 },
  ];
  const entrada = { tipo: 'antiguedad', tramos };
  // The price after is written out and not reckoned from the percentage, so the test doesn't
  // repeat the code's sums.
  const ejemplo = (id: number, nombre: string, dias: number, despues: number, porcentaje: number) => ({
    ...{ id, nombre, dias, antes: 100_000, despues, porcentaje },
  });
  expect(await vistaLiquidacion(db, entrada)).toEqual({
    tramos: [
      { dias: 30, porcentaje: 10, cantidad: 1 },
      { dias: 90, porcentaje: 20, cantidad: 2 },
    ],
    cantidad: 3,
    enOtra: 0,
    ejemplos: [
      ejemplo(buzo.id, 'BUZO', 200, 80_000, 20),
      ejemplo(expect.any(Number), 'BUFANDA', 120, 80_000, 20),
      ejemplo(campera.id, 'CAMPERA', 45, 90_000, 10),
    ],
  });

  // Only Campera is of this category. Once it is being cleared, the view for everything counts it
  // under enOtra and no longer among the products to lower.
  const abrigos = { ...entrada, nombre: 'Abrigos', categoriaId: campera.categoriaId };
  expect(aplicarLiquidacion(db, abrigos, AUTOR)).toMatchObject({ nombre: 'Abrigos', cantidad: 1 });
  expect(await vistaLiquidacion(db, entrada)).toMatchObject({ cantidad: 2, enOtra: 1 });
});

// Rounding goes up to the step: 100,500 less 10 % is 90,450, which becomes 91,000 in tens of pesos
// and 100,000 in hundreds. An unknown word falls back to whole pesos, and so must 'toString',
// which a plain object lookup would find as an inherited member.
test.each([
  [100_500, 10, 'diez', 91_000],
  [100_500, 10, 'cien', 100_000],
  [100_555, 10, 'peso', 90_500],
  [100_555, 10, undefined, 90_500],
  [100_555, 10, 'cincuenta', 90_500],
  [100_555, 10, 'toString', 90_500],
  [105, 30, 'nada', 74],
  [900, 10, 'diez', null],
  [1, 89, 'nada', null],
])('%d centavos at %d % with rounding "%s" become %s', (precioCentavos, porcentaje, redondeo, despues) => {
  const db = baseConDueno();
  const { id } = producto(db, 'LINO', { precioCentavos });
  const entrada = { tipo: 'elegidos', redondeo, productos: [{ productoId: id, porcentaje }] };
  // A null in the table means that the product is left out. 900 less 10 % is 810, but rounding up
  // to 1,000 would raise the price, so it doesn't enter.
  expect(calcular(db, entrada, HOY).lista.map((r) => r.despues)).toEqual(despues === null ? [] : [despues]);
});

test('prices go down for everybody to see, and back up at the end', () => {
  const { db, lino, jean, liquidar, precios } = preparar();
  // One second later than the loading, so the stamps below can only come from the clearance.
  vi.setSystemTime(HOY.getTime() + 1000);
  // Twice in the list is once in the clearance.
  const id = liquidar([lino, jean, lino], { nombre: '  Fin de temporada ', vence: '2026-04-15' });
  const sello = new Date().toISOString();
  expect(precios()).toEqual([90_000, 90_000, 100_000]);
  // The price's stamp has to move as well, because it is what makes the product ask for a new
  // label.
  expect(fila(db, sql`SELECT precio_actualizado, actualizado FROM productos WHERE id = ${lino}`)).toEqual({
    precio_actualizado: sello,
    actualizado: sello,
  });
  expect(obtenerLiquidacion(db, id)).toEqual({
    id,
    nombre: 'Fin de temporada',
    tipo: 'elegidos',
    inicio: sello,
    vence: '2026-04-15',
    fin: null,
    tramos: [],
    cantidad: 2,
    cambiadosAMano: 0,
  });
  expect(ultimoCambio(db).descripcion).toBe(
    'Empezó la liquidación "Fin de temporada": bajó el precio de 2 productos hasta el 15/04/2026',
  );

  // Without an id, the only running clearance is meant. With two running, the same call is
  // refused, as a later test shows.
  expect(terminarLiquidacion(db, null, AUTOR)).toEqual({ restaurados: 2, saltados: 0 });
  expect(precios()).toEqual([100_000, 100_000, 100_000]);
  expect(liquidacionesActivas(db)).toEqual([]);
  expect(liquidacionesTerminadas(db)).toMatchObject([{ id, cantidad: 2 }]);
});

// The end restores a product only if its price is still the one the clearance gave it; others are
// counted as skipped.
test('a price put by hand survives the end, and the undo of the end', () => {
  const { db, lino, jean, gorra, liquidar, precios } = preparar();
  const id = liquidar([lino, jean, gorra]);
  ponerPrecio(db, lino, 95_000);
  // Back to the former price, but because somebody wanted it so.
  ponerPrecio(db, jean, 100_000);
  // Jean counts too, though it costs the same as before the clearance: what matters is that it
  // differs from the 90,000 of the clearance.
  expect(obtenerLiquidacion(db, id).cambiadosAMano).toBe(2);

  expect(terminarLiquidacion(db, id, AUTOR)).toEqual({ restaurados: 1, saltados: 2 });
  expect(precios()).toEqual([95_000, 100_000, 100_000]);
  const fin = ultimoCambio(db);
  expect(fin.descripcion).toBe(
    'Terminó la liquidación "Liquidación": 1 producto volvieron a su precio (2 quedaron con el precio que se les puso a mano)',
  );

  // Lowers again just what the end had raised, so gorra goes back to 90,000 and the two prices put
  // by hand stay.
  deshacer(db, fin.id, AUTOR);
  expect(precios()).toEqual([95_000, 100_000, 90_000]);
  expect(obtenerLiquidacion(db, id)).toMatchObject({ fin: null, cambiadosAMano: 2 });
});

test('a clearance runs through its last day and ends by itself on the next', () => {
  const { db, lino, jean, liquidar, sumar, precios } = preparar();
  const id = liquidar([lino], { vence: '2026-03-31' });
  vi.setSystemTime(new Date(2026, 2, 31, 23, 59));
  expect(liquidacionesActivas(db)).toMatchObject([{ id }]);

  // Whatever comes first notices it; a product must not enter a clearance that is about to end.
  vi.setSystemTime(new Date(2026, 3, 1));
  // The call is refused, yet the end it noticed must last: lino is back at 100,000 right after the
  // error. An end undone together with the refused addition would leave it at 90,000.
  expect(() => sumar(id, jean)).toThrow('Esa liquidación ya terminó.');
  expect(precios()).toEqual([100_000, 100_000, 100_000]);
  expect(listarActividad(db, 1)).toMatchObject([
    {
      usuario: 'AUTOMÁTICO',
      sePuedeDeshacer: true,
      descripcion:
        'Terminó sola (llegó su fecha de fin) la liquidación "Liquidación": 1 producto volvieron a su precio',
    },
  ]);
});

// Here nothing reads the clearances, so the timer alone has to end them.
test('the prices are back at midnight, though nobody looks at the clearance', async () => {
  const { db, lino, liquidar, precios } = preparar();
  liquidar([lino], { vence: '2026-03-31' });
  // Replaces the clock of beforeEach with one that fakes timers too, and does so before the
  // scheduling, so that the timer set there is a fake one.
  vi.useFakeTimers({ now: new Date(2026, 2, 31, 23, 58, 30) });
  onTestFinished(programarLiquidaciones(db));
  // Now 23:59:30, still the last day; the next minute leads to 00:00:30, past it.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(precios()).toEqual([90_000, 100_000, 100_000]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(precios()).toEqual([100_000, 100_000, 100_000]);
});

test('a clearance that a wrong clock ended is told of, and goes on until its last day', () => {
  const { db, lino, jean, liquidar, precios } = preparar();
  const id = liquidar([lino], { vence: '2026-04-15', nombre: 'Verano' });
  // This one is ended by hand, so it must not show up among those that ended by themselves.
  terminarLiquidacion(db, liquidar([jean]), AUTOR);
  expect(terminadasSolas(db)).toEqual([]);
  const queTermino = { cambioId: expect.any(Number), nombre: 'Verano', vence: '2026-04-15' };

  vi.setSystemTime(new Date(2030, 0, 1));
  expect(liquidacionesActivas(db)).toEqual([]);
  expect(terminadasSolas(db)).toEqual([queTermino]);
  // The clock is right again, but the clearance stays ended until somebody undoes it; that is why
  // it goes on being told of.
  hace(0);
  const [sola] = terminadasSolas(db);
  expect(sola).toEqual(queTermino);
  deshacer(db, sola?.cambioId ?? 0, AUTOR);
  expect(terminadasSolas(db)).toEqual([]);
  // The last day is still ahead, so the undo keeps it and the clearance can end again on the 16th.
  expect(liquidacionesActivas(db)).toMatchObject([{ id, vence: '2026-04-15' }]);
  expect(precios()).toEqual([90_000, 100_000, 100_000]);

  vi.setSystemTime(new Date(2026, 3, 16));
  expect(liquidacionesActivas(db)).toEqual([]);
  expect(terminadasSolas(db)).toEqual([queTermino]);
  // The notice has run out three days after the end.
  vi.setSystemTime(new Date(2026, 3, 19));
  expect(terminadasSolas(db)).toEqual([]);
});

// If the undo kept the 31st as last day, the next look at the clearance would end it again at
// once.
test('the undo of an end after its last day leaves the clearance without one', () => {
  const { db, lino, liquidar, precios } = preparar();
  const id = liquidar([lino], { vence: '2026-03-31' });
  terminarLiquidacion(db, id, AUTOR);
  const fin = ultimoCambio(db).id;
  vi.setSystemTime(new Date(2026, 3, 1));
  deshacer(db, fin, AUTOR);
  expect(liquidacionesActivas(db)).toMatchObject([{ id, vence: null }]);
  expect(precios()).toEqual([90_000, 100_000, 100_000]);
});

test('a product goes out and comes back in, and each step can be undone', async () => {
  const { db, lino, jean, gorra, liquidar, sumar, precios } = preparar();
  const id = liquidar([lino, jean], { nombre: 'Verano' });
  // Kept for the end of the test, where the start is undone after all the other steps.
  const inicio = ultimoCambio(db).id;
  expect(() => sumar(id, lino)).toThrow('LINO ya está en la liquidación "Verano".');

  expect(quitarDeLiquidacion(db, id, lino, AUTOR).cantidad).toBe(1);
  const quita = ultimoCambio(db);
  expect(quita.descripcion).toBe('Sacó LINO de la liquidación "Verano"');
  expect(precios()).toEqual([100_000, 90_000, 100_000]);
  deshacer(db, quita.id, AUTOR);
  expect(precios()).toEqual([90_000, 90_000, 100_000]);

  quitarDeLiquidacion(db, id, lino, AUTOR);
  // Priced while outside the clearance, so this is its new normal price. On entering again it goes
  // from 200,000 to 180,000, and undoing the entry returns to 200,000, not to the first 100,000.
  ponerPrecio(db, lino, 200_000);
  sumar(id, lino);
  const suma = ultimoCambio(db);
  expect(suma.descripcion).toBe('Sumó 1 producto a la liquidación "Verano"');
  expect(await articulosLiquidacion(db, id)).toMatchObject([
    { productoId: jean, antes: 100_000 },
    { productoId: lino, antes: 200_000, liquidacion: 180_000, actual: 180_000, porcentaje: 10 },
  ]);
  deshacer(db, suma.id, AUTOR);
  expect(precios()).toEqual([200_000, 90_000, 100_000]);

  sumar(id, gorra);
  ponerPrecio(db, jean, 70_000);
  // Undoing the start gives back the prices of all that is in the clearance now, including gorra,
  // which came in later. Jean keeps its 70,000 by hand and is the 1 in the text; lino is outside
  // and isn't touched.
  expect(deshacer(db, inicio, AUTOR).descripcion).toContain(
    '(1 quedaron con el precio que se les puso a mano)',
  );
  expect(precios()).toEqual([200_000, 70_000, 100_000]);
  expect(liquidacionesActivas(db)).toEqual([]);
});

test('once a clearance ended, undoing its steps touches no price', () => {
  const { db, lino, jean, gorra, liquidar, sumar, precios } = preparar();
  const id = liquidar([lino, gorra]);
  const inicio = ultimoCambio(db).id;
  sumar(id, jean);
  const suma = ultimoCambio(db).id;
  quitarDeLiquidacion(db, id, gorra, AUTOR);
  const quita = ultimoCambio(db).id;
  terminarLiquidacion(db, id, AUTOR);
  const fin = ultimoCambio(db).id;
  // They cost now what they cost in the clearance, for reasons of their own.
  ponerPrecio(db, lino, 90_000);
  const otra = liquidar([jean], { nombre: 'Otoño' });

  expect(() => deshacer(db, quita, AUTOR)).toThrow('No se puede deshacer: esa liquidación ya terminó.');
  // Jean is in the second clearance by now, and bringing back the first would put it in two at
  // once.
  expect(() => deshacer(db, fin, AUTOR)).toThrow(
    'No se puede deshacer: algunos {productos} ya están en otra liquidación.',
  );
  // Both undos go through but change no price: jean's 90,000 belongs to the other clearance, and
  // lino's was put by hand.
  deshacer(db, suma, AUTOR);
  expect(deshacer(db, inicio, AUTOR).descripcion).toContain('(ya había terminado)');
  expect(precios()).toEqual([90_000, 90_000, 100_000]);

  // Start and end both undone: nobody expects the low prices back.
  terminarLiquidacion(db, otra, AUTOR);
  expect(() => deshacer(db, fin, AUTOR)).toThrow(
    'No se puede deshacer: el comienzo de esa liquidación ya se deshizo.',
  );
  expect(precios()).toEqual([90_000, 100_000, 100_000]);
});

test('a clearance that comes back lowers what was raised since, and leaves what somebody priced', () => {
  const { db, lino, jean, gorra, liquidar, precios } = preparar();
  const id = liquidar([lino, jean, gorra]);
  quitarDeLiquidacion(db, id, gorra, AUTOR);
  const quita = ultimoCambio(db).id;
  terminarLiquidacion(db, id, AUTOR);
  const fin = ultimoCambio(db).id;
  // Raises the three normal prices from 100,000 to 120,000 while no clearance runs.
  aumentoMasivo(db, { porcentaje: 20 }, AUTOR, true);
  ponerPrecio(db, jean, 130_000);
  // The percentage is applied again to today's price: lino goes from 120,000 to 108,000 and not to
  // its former 90,000. Jean was priced by hand after the end, so it stays, and gorra was already
  // outside.
  deshacer(db, fin, AUTOR);
  expect(precios()).toEqual([108_000, 130_000, 120_000]);
  deshacer(db, quita, AUTOR);
  expect(precios()).toEqual([108_000, 130_000, 108_000]);
  // Returns to the raised 120,000, so the undo must also have renewed the price to go back to.
  terminarLiquidacion(db, id, AUTOR);
  expect(precios()).toEqual([120_000, 130_000, 120_000]);
});

test('a product taken out and put in at another percentage comes back at its first', () => {
  const { db, lino, liquidar, precios } = preparar();
  const id = liquidar([lino]);
  quitarDeLiquidacion(db, id, lino, AUTOR);
  const quita = ultimoCambio(db).id;
  // The same product enters the same clearance a second time, now at 50 %, while the first
  // withdrawal can still be undone.
  agregarALiquidacion(db, id, { productos: [{ productoId: lino, porcentaje: 50 }] }, AUTOR);
  const suma = ultimoCambio(db).id;
  expect(precios()[0]).toBe(50_000);
  // Undone from the last step to the first. The 50 % must leave nothing behind: the product
  // returns at its 10 %, and the end still knows its 100,000.
  deshacer(db, suma, AUTOR);
  deshacer(db, quita, AUTOR);
  expect(precios()[0]).toBe(90_000);
  terminarLiquidacion(db, id, AUTOR);
  expect(precios()[0]).toBe(100_000);
});

test('no undo nor sheet takes the price of a clearance for the normal one', () => {
  const { db, lino, jean, gorra, liquidar, precios } = preparar();
  ponerPrecio(db, gorra, 120_000);
  // A change from before the clearance, from 100,000 to 120,000. Its undo comes while the product
  // is lowered.
  const deAntes = ultimoCambio(db).id;
  const id = liquidar([lino, jean, gorra]);
  ponerPrecio(db, lino, 95_000);
  const aMano = ultimoCambio(db).id;
  cambiarActivo(db, jean, false, AUTOR);
  const borrado = ultimoCambio(db).id;

  // Lino returns to the clearance's 90,000, since it was still in it. For gorra the undo brings
  // back a normal price of 100,000, and what is charged is that less 10 %.
  deshacer(db, aMano, AUTOR);
  deshacer(db, deAntes, AUTOR);
  expect(precios()).toEqual([90_000, 90_000, 90_000]);
  // The sheet gives normal prices in pesos, so 1,000 and not 900. Jean is deleted and has no row.
  expect(filasExportacion(db, 'Rubro', false).map((fila) => fila[6])).toEqual([
    'Precio de venta',
    1_000,
    1_000,
  ]);

  // Changed from 90,000 during the clearance, but undone after its end. By then 90,000 is no
  // longer a price to return to, so the undo gives the normal 100,000; bringing back the deleted
  // jean does the same.
  ponerPrecio(db, lino, 95_000);
  const otraVez = ultimoCambio(db).id;
  terminarLiquidacion(db, id, AUTOR);
  deshacer(db, otraVez, AUTOR);
  deshacer(db, borrado, AUTOR);
  expect(precios()).toEqual([100_000, 100_000, 100_000]);
});

test('a product that went on to another clearance does not come back to the first', () => {
  const { db, lino, jean, liquidar, precios } = preparar();
  const primera = liquidar([lino, jean]);
  quitarDeLiquidacion(db, primera, lino, AUTOR);
  const quita = ultimoCambio(db).id;
  // Lino now has a row in both clearances, withdrawn in the first and lowered by the second.
  // Ending the first must leave it at 90,000.
  const segunda = liquidar([lino]);
  expect(() => deshacer(db, quita, AUTOR)).toThrow(
    'No se puede deshacer: el {producto} ya está en otra liquidación.',
  );
  expect(() => terminarLiquidacion(db, null, AUTOR)).toThrow('Elegí cuál liquidación terminar.');
  terminarLiquidacion(db, primera, AUTOR);
  expect(precios()).toEqual([90_000, 100_000, 100_000]);
  expect(liquidacionesActivas(db)).toMatchObject([{ id: segunda }]);
});

test('a refused start says what is wrong and lowers nothing', () => {
  const { db, lino, precios } = preparar();
  const elegidos = (porcentaje: unknown, productoId = lino) => ({
    tipo: 'elegidos',
    productos: [{ productoId, porcentaje }],
  });
  const tramo = (dias: unknown, porcentaje: unknown = 10) => ({ dias, porcentaje });
  // The start of each expected message is enough. Limits worth knowing: 89 % is allowed and 90 %
  // isn't, 30 and 30.2 days count as the same, goods loaded today are 0 days old, and a category
  // that is no id matches nothing instead of everything. In the rounding case, 0.1 % off gives
  // 99,900, which goes back up to 100,000.
  const casos: [object, string][] = [
    [{}, 'Cargá al menos un tramo.'],
    [{ tramos: [tramo(null), tramo(-1), tramo(30, 0.04), tramo(30, 89.96)] }, 'Cargá al menos un tramo.'],
    [{ tramos: [tramo(30), tramo(30.2)] }, 'Hay dos tramos con los mismos días.'],
    [{ tramos: [tramo(1)] }, 'No hay {productos} con stock que entren en esos tramos.'],
    [{ tramos: [tramo(0)], categoriaId: 'todas' }, 'No hay {productos} con stock que entren en esos tramos.'],
    [{ tipo: 'elegidos', productos: [] }, 'Elegí los {productos} que van a la liquidación.'],
    [elegidos(90), 'Revisá los porcentajes.'],
    [elegidos(''), 'Revisá los porcentajes.'],
    [elegidos(10, 999), 'No encontramos uno de los {productos}.'],
    [{ ...elegidos(0.1), redondeo: 'cien' }, 'Ningún {producto} baja de precio con esos porcentajes.'],
    [{ ...elegidos(10), vence: '31/12/2026' }, 'Revisá la fecha de fin.'],
    [{ ...elegidos(10), vence: '2026-03-30' }, 'La fecha de fin ya pasó.'],
  ];
  for (const [entrada, mensaje] of casos) {
    expect(() => aplicarLiquidacion(db, { ...entrada }, AUTOR)).toThrow(mensaje);
  }
  // Looked at after all the cases together, so a single one that lowered a price or opened a
  // clearance before failing would show.
  expect(precios()).toEqual([100_000, 100_000, 100_000]);
  expect(liquidacionesActivas(db)).toEqual([]);
});
