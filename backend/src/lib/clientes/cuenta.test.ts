/*
 * Follows one customer's account through credit, payments, adjustments and their undoing. Before
 * each test `beforeEach` makes a new database with Ana and one sale, and the helpers below act on
 * those two shared variables. Amounts are in centavos, written so that the last two digits stand
 * apart: 10_000_00 is $ 10.000,00. Where a refusal must write nothing, `foto` is compared before
 * and after.
 */
import { beforeEach, expect, test } from 'vitest';
import { AUTOR, baseConDueno, TODAS } from '#pruebas/catalogo.ts';
import { foto, rechazo } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, filas, sql } from '../../db/sql.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import {
  ajusteCliente,
  anotarCompraFiada,
  type CompraFiada,
  movimientosCliente,
  registrarPagoCliente,
} from './cuenta.ts';
import { obtenerCliente } from './ficha.ts';
import { bajaCliente, guardarCliente } from './guardar.ts';

let db: Base;
let ana: number;

// Ana's limit is $ 10.000,00. The sale has id 5 but number 41, so a mix-up of the two would show.
beforeEach(() => {
  db = baseConDueno();
  ana = guardarCliente(db, null, { nombre: 'Ana Paz', topeCentavos: 10_000_00 }, AUTOR).id;
  ejecutar(
    db,
    sql`INSERT INTO ventas (id, numero, fecha, subtotal_centavos, total_centavos) VALUES (5, 41, '', 0, 0)`,
  );
});

const saldo = () => obtenerCliente(db, ana).saldoCentavos;

/**
 * The parameters are `unknown` so that the tests can pass what a form might send wrongly, such as
 * 'x'.
 */
const ajustar = (importeCentavos: unknown, detalle: unknown = 'Libreta') =>
  ajusteCliente(db, ana, { importeCentavos, detalle }, AUTOR);

const pagar = (importeCentavos: number, datos = {}) =>
  registrarPagoCliente(db, TODAS, ana, { medio: 'efectivo', importeCentavos, ...datos }, AUTOR);

/**
 * By default nobody chose to pass the limit nor may; a test switches on just the flag it is about.
 */
const fiar = (importe: number, flags: Partial<CompraFiada> = {}) =>
  anotarCompraFiada(
    db,
    { clienteId: ana, importe, ventaId: 5, numero: 41, superarTope: false, puedeSuperar: false, ...flags },
    AUTOR,
  );

test('a purchase on credit goes up to the limit, and over it only by choice and with permission', () => {
  ajustar(8_000_00);
  expect(rechazo(() => fiar(2_000_01))).toBe(
    'Con esta compra, ANA PAZ pasa su tope por $ 0,01. Debe $ 8.000,00 y su tope es $ 10.000,00. Cobrá una parte con otro medio, o fiá igual si tenés permiso.',
  );
  expect(rechazo(() => fiar(2_000_01, { superarTope: true }))).toBe(
    'No tenés permiso para fiar por encima del tope. Pedile al dueño que te habilite el fiado con "ver y cambiar".',
  );
  // 8.000,00 plus 2.000,00 lands exactly on the limit, which is allowed.
  fiar(2_000_00);
  // Each payment of a sale sees what the one before it left.
  expect(rechazo(() => fiar(1))).toMatch('pasa su tope por $ 0,01');
  fiar(1, { superarTope: true, puedeSuperar: true });
  expect(saldo()).toBe(10_000_01);
  expect(movimientosCliente(db, ana)[0]).toMatchObject({
    tipo: 'compra',
    importeCentavos: 1,
    ventaId: 5,
    ventaNumero: 41,
    detalle: 'Venta N.º 41',
    usuario: 'ANA',
  });

  // Saving with the name alone clears the limit, and without one the huge purchase below goes
  // through.
  guardarCliente(db, ana, { nombre: 'Ana Paz' }, AUTOR);
  fiar(99_000_000_00);
  // Exactly the 10.000,01 owed plus the 99.000.000,00 just charged: she must owe nothing to be
  // switched off.
  pagar(99_010_000_01);
  bajaCliente(db, ana, AUTOR);
  expect(rechazo(() => fiar(1))).toBe('ANA PAZ está dado de baja.');
});

test('a payment lands in the till and in the account, and leaves both when it is undone', () => {
  ajustar(1_000_00);
  const { cliente, cambioId } = pagar(3_000_00, { detalle: ' A cuenta ' });
  // She owed 1.000,00 and brought 3.000,00, so the shop now holds 2.000,00 in her favour.
  expect(cliente.saldoCentavos).toBe(-2_000_00);
  const cobros = () =>
    filas(db, sql`SELECT tipo, ref_id AS refId, concepto, importe_centavos AS importe, activo FROM cobros`);
  const cobro = { tipo: 'fiado', refId: ana, concepto: 'Pago de ANA PAZ', importe: 3_000_00 };
  expect(cobros()).toEqual([{ ...cobro, activo: 1 }]);
  expect(filas(db, sql`SELECT descripcion FROM auditoria WHERE id = ${cambioId}`)).toEqual([
    { descripcion: 'ANA PAZ pagó $ 3.000,00 en efectivo (A cuenta)' },
  ]);

  // The row in `cobros` stays, with `activo` at 0, and the old debt is back.
  deshacer(db, cambioId, AUTOR);
  expect([saldo(), cobros()]).toEqual([1_000_00, [{ ...cobro, activo: 0 }]]);

  const contado = pagar(500_00).cambioId;
  // With the till closed the payment can't leave it, so the account must keep it too: 1.000,00
  // less 500,00.
  ejecutar(db, sql`UPDATE cajas SET cerrada = '2026-03-31'`);
  expect(rechazo(() => deshacer(db, contado, AUTOR))).toMatch('Ese cobro es de una caja que ya se cerró.');
  expect(saldo()).toBe(500_00);
});

test('the statement carries the balance after each row, and an adjustment can be undone at any time', () => {
  const { cambioId } = ajustar(1000);
  ajustar(-400, 'Redondeo');
  ajustar(200);
  const renglones = () => movimientosCliente(db, ana).map((m) => [m.importeCentavos, m.saldoCentavos]);
  // Newest first, so the balances are read from the bottom: 1000, then 600, then 800.
  expect(renglones()).toEqual([
    [200, 800],
    [-400, 600],
    [1000, 1000],
  ]);
  // Without the first 1000 the later balances are worked out anew: -400, then -200.
  deshacer(db, cambioId, AUTOR);
  expect(renglones()).toEqual([
    [200, -200],
    [-400, -400],
  ]);
  // The second adjustment was the next change recorded, hence the id plus one.
  expect(
    filas(
      db,
      sql`SELECT descripcion FROM auditoria WHERE entidad = 'cuenta_ajuste' AND id = ${cambioId + 1}`,
    ),
  ).toEqual([{ descripcion: 'Ajustó la cuenta de ANA PAZ: resta $ 4,00 (Redondeo)' }]);
});

test('an undo leaves no debt with a switched-off customer, where no list would show it', () => {
  ajustar(1_000_00);
  const pago = pagar(1_000_00).cambioId;
  // The account ends at -50,00, so she can be switched off.
  const perdon = ajustar(-50_00).cambioId;
  bajaCliente(db, ana, AUTOR);
  const antes = foto(db);
  // Without the payment she would owe 950,00 while switched off.
  expect(rechazo(() => deshacer(db, pago, AUTOR))).toBe('No se puede deshacer: ANA PAZ está dado de baja.');
  expect(foto(db)).toBe(antes);
  // Without the forgiven 50,00 the balance is exactly 0, which is no debt, so this undo passes.
  deshacer(db, perdon, AUTOR);
  expect(saldo()).toBe(0);
  // What lowers the debt is never refused, even when some of it is left.
  ajustar(200);
  // The undone row is positive, so taking it away can't raise the debt, and the 200 that remain
  // don't matter.
  deshacer(db, ajustar(300).cambioId, AUTOR);
  expect(saldo()).toBe(200);
});

test('payments and adjustments that are refused write nothing', () => {
  const antes = foto(db);
  const medio = 'Elegí cómo te pagan. Efectivo, débito, transferencia o el que uses.';
  const importe = 'Revisá el importe. Positivo si te debe más, negativo si le perdonás o tiene a favor.';
  // These are functions so that `rechazo` runs them one by one. With 'cheque' the data of the
  // cheque are checked before the amount, hence the question about the bank.
  for (const [hacer, dice] of [
    [() => pagar(100, { medio: 'cuenta' }), medio],
    [() => pagar(100, { medio: 'cheque' }), 'Escribí el banco del cheque.'],
    [() => pagar(0), 'Revisá el importe. Escribí sólo números, por ejemplo 5.000.'],
    [() => ajustar(0.4), importe],
    [() => ajustar('x'), importe],
    [() => ajustar(-100_000_000_001), importe],
    [
      () => ajustar(1, '  '),
      'Escribí el motivo del ajuste. Por ejemplo: "Lo que debía en la libreta de papel".',
    ],
    [
      () => ajusteCliente(db, 99, { importeCentavos: 1, detalle: 'x' }, AUTOR),
      'No encontramos ese cliente. Puede que alguien lo haya cambiado. Actualizá la pantalla.',
    ],
  ] as const) {
    expect(rechazo(hacer)).toBe(dice);
  }
  expect(foto(db)).toBe(antes);
});
