/*
 * Checks giving a payment back with `devolverCobro`, which books the return in the open till and
 * leaves the payment where it was taken. The first table runs the same cycle over different kinds
 * of paper: pay, close the till, give back, undo the return. The later tests cover what limits a
 * return: permissions, a voucher or deposit already used, an order deleted since, and a second
 * till. Each test builds its own database, so the ids written as 1 or 2 are those of the first
 * rows created in it.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { vender } from '#pruebas/ventas.ts';
import { dentroDe } from '#shared/formato.ts';
import type { Permisos } from '#shared/permisos.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, sql } from '../../db/sql.ts';
import { registrarPagoCliente } from '../clientes/cuenta.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { conPuesto } from '../nucleo/peticion.ts';
import { cobrarCuotasPropias } from '../oficios/cuotasPropias/cobros.ts';
import { obtenerPlanPropio } from '../oficios/cuotasPropias/planes.ts';
import { cancelarPlan, cobrarCuotas } from '../rodados/financiacion/cobrar.ts';
import { obtenerPlan } from '../rodados/financiacion/ficha.ts';
import { crearPlan } from '../rodados/financiacion/planes.ts';
import { obtenerOperacion } from '../rodados/operaciones/ficha.ts';
import { registrarPagoOperacion } from '../rodados/operaciones/pagos.ts';
import { crearOperacion } from '../rodados/operaciones/reservar.ts';
import { guardarUnidad } from '../rodados/unidades/guardar.ts';
import { borrarEncargo, guardarEncargo, senaDelEncargo } from '../ventas/encargos.ts';
import { crearSena, obtenerSena, pagarSena, senaDisponible } from '../ventas/senas.ts';
import { emitirVale, listarVales, obtenerVale, usarVale } from '../ventas/vales.ts';
import { cerrarCaja } from './caja.ts';
import { cobrarRecarga } from './cobros.ts';
import { cobroPorDevolver, devolverCobro } from './devueltos.ts';

/**
 * 3000 cents, which is $ 30,00.
 */
const EN_MANO = { medio: 'efectivo', importeCentavos: 3000 };

/** Something to pay on, its payment, and how the paper stands. */
interface Caso {
  /**
   * Left out where nothing has to exist before the payment.
   */
  preparar?(db: Base): unknown;
  cobrar(db: Base): unknown;
  /**
   * Read before paying, after paying, after the return and after its undoing, and compared by
   * value, so it may give a number, a list or a whole schedule.
   */
  leer(db: Base): unknown;
}

/**
 * Without `sena` the sale starts with no deposit, which leaves the payment under test as its first
 * one.
 */
const operacion = (db: Base, sena?: object) => {
  const unidadId = guardarUnidad(
    db,
    null,
    { marca: 'Fiat', modelo: 'Uno', dominio: 'AAA100', precioCentavos: 100_000, estado: 'disponible' },
    AUTOR,
    true,
  ).id;
  return crearOperacion(db, { unidadId, clienteId: cliente(db, 'MARTA RÍOS'), sena }, AUTOR, TODAS, true);
};
const financiada = (db: Base) =>
  crearPlan(
    db,
    { operacionId: operacion(db).id, cuotas: 4, primerVencimiento: dentroDe(9), tasa: 60 },
    AUTOR,
  );
const encargo = (db: Base, id: number | null, sena: number) =>
  guardarEncargo(db, id, { cliente: 'Ana Paz', descripcion: 'Canilla', sena_centavos: sena }, AUTOR, TODAS);

test.each<[string, Caso]>([
  [
    'a gift card',
    {
      cobrar: (db) => emitirVale(db, TODAS, { ...EN_MANO, tipo: 'regalo' }, AUTOR),
      leer: (db) => listarVales(db).length,
    },
  ],
  [
    'a layaway',
    {
      preparar: (db) => {
        const items = [{ varianteId: unica(producto(db, 'Remera', { precioCentavos: 9000 })) }];
        crearSena(db, TODAS, { cliente: 'Ana Paz', items, medio: 'qr', senaCentavos: 1000 }, AUTOR);
      },
      cobrar: (db) => pagarSena(db, TODAS, 1, EN_MANO, AUTOR),
      // 1000 from the start plus 3000 paid makes 4000; the return has to bring it back to 1000.
      leer: (db) => senaDisponible(db, 1),
    },
  ],
  [
    'an order',
    {
      preparar: (db) => encargo(db, null, 1000),
      // An order has no payment call of its own: saving it again with a deposit of 4000 instead of
      // 1000 collects the 3000 between them.
      cobrar: (db) => encargo(db, 1, 4000),
      leer: (db) => senaDelEncargo(db, 1),
    },
  ],
  [
    'an account',
    {
      preparar: (db) => cliente(db, 'MARTA RÍOS'),
      cobrar: (db) => registrarPagoCliente(db, TODAS, 1, EN_MANO, AUTOR),
      leer: (db) => dato(db, sql`SELECT COALESCE(SUM(saldo_centavos), 0) FROM saldos WHERE cliente_id = 1`),
    },
  ],
  [
    "an instalment of the shop's own",
    {
      preparar: (db) => {
        const plan = { cuotas: 3, primerVencimiento: dentroDe(9), interesMensual: 5 };
        const items = [{ varianteId: unica(producto(db, 'Bici', { precioCentavos: 9000 })), cantidad: 1 }];
        const pago = { medio: 'plan', refId: cliente(db, 'MARTA RÍOS'), plan, importeCentavos: 9000 };
        vender(db, { items, pagos: [pago] });
      },
      cobrar: (db) => cobrarCuotasPropias(db, 1, EN_MANO, AUTOR, TODAS),
      // The whole schedule is compared, so a return that restored the total but spread it over the
      // wrong instalments would show.
      leer: (db) => obtenerPlanPropio(db, 1).cuadro,
    },
  ],
  [
    "a dealership's sale",
    {
      preparar: (db) => operacion(db),
      cobrar: (db) => registrarPagoOperacion(db, 1, EN_MANO, AUTOR, TODAS, true),
      leer: (db) => obtenerOperacion(db, 1).faltaCentavos,
    },
  ],
  [
    "a dealership's instalment",
    {
      preparar: financiada,
      cobrar: (db) => cobrarCuotas(db, 1, EN_MANO, AUTOR, TODAS),
      leer: (db) => obtenerPlan(db, 1).detalle,
    },
  ],
  [
    "a dealership's plan that was paid off",
    {
      preparar: financiada,
      // No amount is given here; the plan works out what paying it off costs, which is why the
      // test below reads the amount from the collection.
      cobrar: (db) => cancelarPlan(db, 1, { medio: 'efectivo' }, AUTOR, TODAS),
      // Paying off changes the plan's state as well as its instalments, and the return has to
      // restore both.
      leer: (db) => [obtenerPlan(db, 1).estado, obtenerPlan(db, 1).detalle],
    },
  ],
  [
    'a top-up',
    {
      cobrar: (db) => cobrarRecarga(db, TODAS, { ...EN_MANO, empresa: 'Claro' }, AUTOR),
      // A top-up leaves no balance behind, so this case checks the till alone.
      leer: () => null,
    },
  ],
])('what was paid on %s goes back once its till was counted, and off the paper with it', (_, caso) => {
  const db = baseConDueno();
  // `TOTAL` gives 0 when no row matches, also while no till is open, because comparing `caja_id`
  // with NULL matches nothing.
  const enCaja = () =>
    dato<number>(
      db,
      sql`SELECT TOTAL(importe_centavos) FROM cobros
          WHERE activo = 1 AND caja_id = (SELECT id FROM cajas WHERE cerrada IS NULL)`,
    );
  caso.preparar?.(db);
  const antes = caso.leer(db);
  caso.cobrar(db);
  const pagado = caso.leer(db);
  // The newest collection is the one `cobrar` made; `preparar` may have left earlier ones, such as
  // the layaway's first 1000.
  const cobro = dato<number>(db, sql`SELECT MAX(id) FROM cobros`) ?? 0;
  const importe = dato<number>(db, sql`SELECT importe_centavos FROM cobros WHERE id = ${cobro}`) ?? 0;
  // From here the payment belongs to a counted shift, so it can no longer simply be switched off.
  cerrarCaja(db, { contadoCentavos: 0 }, AUTOR);
  const { importeCentavos } = cobroPorDevolver(db, cobro, AUTOR);
  const devuelto = devolverCobro(db, TODAS, cobro, { medio: 'qr', importeCentavos }, AUTOR);
  // The paper stands as before the payment, and the open till is down by the amount: -3000 for a
  // payment of 3000. The collection itself stays in the closed shift, outside this sum.
  expect([caso.leer(db), enCaja()]).toEqual([antes, -importe]);
  deshacer(db, devuelto, AUTOR);
  // Undoing the return makes the paper paid again and takes the outgoing money off the open till,
  // back to 0.
  expect([caso.leer(db), enCaja()]).toEqual([pagado, 0]);
});

// Each entry creates its paper and hands back a check to run later, once the creation has been
// undone.
test.each([
  [
    'a layaway',
    (db: Base) => {
      const items = [{ varianteId: unica(producto(db, 'Remera', { precioCentavos: 9000 })) }];
      crearSena(db, TODAS, { cliente: 'Ana Paz', items, medio: 'qr', senaCentavos: 1000 }, AUTOR);
      return () => obtenerSena(db, 1).estado === 'cancelada';
    },
  ],
  [
    'a reservation of a unit',
    (db: Base) => {
      operacion(db, { importeCentavos: 1000 });
      return () => obtenerOperacion(db, 1).estado === 'anulada';
    },
  ],
])('once its deposit went back, %s is undone as if it had left none', (_, crear) => {
  const db = baseConDueno();
  const yaNoEsta = crear(db);
  // Kept now, because the return further down logs a newer change.
  const creacion = ultimoCambio(db);
  cerrarCaja(db, { contadoCentavos: 0 }, AUTOR);
  // The deposit sits in a closed shift, so undoing the creation is refused, and the error carries
  // the collection that can be given back instead. Once that has happened, the same undo goes
  // through.
  expect(rechazo(() => deshacer(db, creacion, AUTOR))).toMatchObject({ cobroId: 1 });
  devolverCobro(db, TODAS, 1, { medio: 'efectivo' }, AUTOR);
  deshacer(db, creacion, AUTOR);
  expect(yaNoEsta()).toBe(true);
});

test('a gift card goes back once, by whoever may, and not after it was used', () => {
  const db = baseConDueno();
  // Gives the error, or undefined when the return was accepted.
  const devolver = (cobro: number, quien = AUTOR) =>
    rechazo(() => devolverCobro(db, TODAS, cobro, { medio: 'efectivo' }, quien));
  // Two cards: the second is given back, the first is used, so neither outcome affects the other.
  emitirVale(db, TODAS, { ...EN_MANO, tipo: 'regalo' }, AUTOR);
  const { cambioId, vale } = emitirVale(db, TODAS, { ...EN_MANO, tipo: 'regalo' }, AUTOR);
  cerrarCaja(db, { contadoCentavos: 0 }, AUTOR);
  // The refusal says what can be given back.
  expect(rechazo(() => deshacer(db, cambioId, AUTOR))).toMatchObject({
    message: 'Ese cobro es de una caja que ya se cerró.',
    cobroId: 2,
  });
  const cajera = persona(db, { ventas: 'ver' });
  // Tried while the card can still be returned, so the 403 comes from her permissions and not from
  // there being nothing left.
  expect(devolver(2, cajera)).toMatchObject({ estado: 403 });
  expect(devolver(2)).toBeUndefined();
  expect(devolver(2)).toMatchObject({ message: 'De esa plata no queda nada para devolver.' });
  expect(() => usarVale(db, vale.codigo, 1)).toThrow('está anulado');
  usarVale(db, obtenerVale(db, 1).codigo, 1);
  expect(devolver(1)).toMatchObject({ message: 'Ese vale ya se usó.' });
});

test('of a deposit, what was typed too much goes back, and never what was used', () => {
  const db = baseConDueno();
  encargo(db, null, 30_000);
  cerrarCaja(db, { contadoCentavos: 0 }, AUTOR);
  // `disponibleCentavos` is what the caller believes is left. When it no longer matches, the
  // return is refused, so a repeated request doesn't pay out twice.
  const devolver = (importeCentavos: number, disponibleCentavos?: number) =>
    devolverCobro(db, TODAS, 1, { medio: 'efectivo', importeCentavos, disponibleCentavos }, AUTOR);
  devolver(2000, 30_000);
  // Another till gave some back since, or this one did and never heard so.
  expect(() => devolver(2000, 30_000)).toThrow('Quedan $ 280,00 para devolver.');
  // 30,000 less 2000 left 28,000, and less 25,000 leaves 3000.
  devolver(25_000, 28_000);
  expect(senaDelEncargo(db, 1)).toBe(3000);
  const items = [{ varianteId: unica(producto(db, 'Canilla', { precioCentavos: 1000 })), cantidad: 1 }];
  // The sale takes 1000 of the deposit, leaving 2000: one cent more is refused, exactly 2000 goes
  // through, and after that the message is that nothing is left.
  vender(db, { items, pagos: [{ medio: 'sena_encargo', refId: 1, importeCentavos: 1000 }] });
  expect(() => devolver(2001)).toThrow('Quedan $ 20,00 para devolver.');
  devolver(2000);
  expect(() => devolver(1)).toThrow('De esa plata no queda nada para devolver.');
});

test('no deposit comes back to an order that was deleted since, where nobody would see it', () => {
  const db = baseConDueno();
  encargo(db, null, 3000);
  cerrarCaja(db, { contadoCentavos: 0 }, AUTOR);
  const devuelto = devolverCobro(db, TODAS, 1, { medio: 'efectivo' }, AUTOR);
  borrarEncargo(db, 1, AUTOR);
  const borrado = ultimoCambio(db);
  expect(() => deshacer(db, devuelto, AUTOR)).toThrow('Ese encargo está borrado.');
  // The order matters: the deleted order has to exist again before its deposit can return to it.
  deshacer(db, borrado, AUTOR);
  deshacer(db, devuelto, AUTOR);
  expect(senaDelEncargo(db, 1)).toBe(3000);
});

/**
 * Returns what was thrown instead of asserting on it, so tests can match fields such as `cobroId`
 * or `estado`; undefined means that nothing was thrown.
 */
function rechazo(hacer: () => unknown): unknown {
  try {
    hacer();
  } catch (error) {
    return error;
  }
}

/**
 * Adds a user with just these permissions and gives the new id, to act as somebody other than
 * `AUTOR`.
 */
function persona(db: Base, permisos: Permisos): number {
  return ejecutar(
    db,
    sql`INSERT INTO usuarios (nombre, pin_hash, permisos, creado, actualizado)
        VALUES ('EVA', '', ${JSON.stringify(permisos)}, '', '')`,
  ).id;
}

test('what one till gave back, another that still has it open doesn’t give back again', () => {
  const db = baseConDueno();
  const id = cliente(db, 'ANA PAZ');
  const { cambioId } = registrarPagoCliente(db, TODAS, id, EN_MANO, AUTOR);
  ejecutar(db, sql`INSERT INTO puestos (id, nombre, clave, creado) VALUES (7, 'Caja 2', '', '2026-01-01')`);
  // Runs as till 7 while the shift that took the payment is still open, so the check for a closed
  // till would not stop a second refund; the logged return has to.
  const devolucion = conPuesto(7, () => devolverCobro(db, TODAS, 1, { medio: 'efectivo' }, AUTOR));
  expect(() => deshacer(db, cambioId, AUTOR)).toThrow('De esa plata no queda nada para devolver.');
  // A return that was itself undone no longer counts as one for `estaDevuelto`, so the payment can
  // then be undone in its own till.
  deshacer(db, devolucion, AUTOR);
  deshacer(db, cambioId, AUTOR);
  expect(dato(db, sql`SELECT TOTAL(importe_centavos) FROM cobros WHERE activo = 1`)).toBe(0);
});
