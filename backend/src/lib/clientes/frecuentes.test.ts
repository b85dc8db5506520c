/*
 * Checks what regular customers get: points, the birthday discount and the fixed one, along with
 * the settings that rule them. The tests work on a database where sales are inserted directly and
 * then handed to puntosDeLaVenta, as balances come from the movements it records. Steps within a
 * test build on each other, so moving one changes the figures after it. Those that depend on the
 * day set the clock before they create anything.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, baseConDueno, ultimoCambio } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import {
  ajustarPuntos,
  type Beneficio,
  beneficiosCliente,
  configFrecuentes,
  cumpleanosProximos,
  guardarConfigFrecuentes,
  movimientosPuntos,
  puntosDeLaVenta,
  validarBeneficio,
} from './frecuentes.ts';

/** A shop with every benefit on. */
function comercio(): Base {
  const db = baseConDueno();
  const activo = { activo: true };
  // Only the switches are sent. The rest of the settings stay at their defaults, and the figures
  // in the tests rest on those, such as 100 points for each exchange.
  guardarConfigFrecuentes(db, { puntos: activo, cumpleanos: activo, descuentoFijo: activo }, AUTOR);
  return db;
}

/** A sale with the benefit it was given, as the till registers it. */
function vender(
  db: Base,
  clienteId: number,
  total: number,
  beneficio?: Beneficio,
  estado = 'cerrada',
): number {
  // The number is taken from the table itself: COUNT gives a row even when there are no sales, so
  // the first is number 1. The benefit has to be stored with the sale, since that is where its use
  // in the year can be found.
  const { id } = ejecutar(
    db,
    sql`INSERT INTO ventas (numero, fecha, estado, subtotal_centavos, total_centavos, cliente_id, beneficio)
        SELECT COUNT(*) + 1, ${new Date().toISOString()}, ${estado}, ${total}, ${total}, ${clienteId},
               ${beneficio ? JSON.stringify(beneficio) : null} FROM ventas`,
  );
  // The id serves as the number because sales come only from this helper, one after another, so
  // both count from 1.
  const venta = { clienteId, ventaId: id, numero: id, total, canjes: beneficio?.canjes ?? 0 };
  puntosDeLaVenta(db, venta, AUTOR);
  return id;
}

/**
 * Sets the clock to ten at night in Buenos Aires and returns a function that moves it to another
 * day. The zone goes first because a date without an offset is read in local time. Only Date is
 * faked, so real timers keep running.
 */
function reloj(dia: string): (dia: string) => void {
  vi.stubEnv('TZ', 'America/Argentina/Buenos_Aires');
  // Past nine in the evening the day in UTC is already the next one.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${dia}T22:00`) });
  // Other tests of the file must get the real clock and zone back, even when this one fails.
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  });
  return (otro) => vi.setSystemTime(new Date(`${otro}T22:00`));
}

test('points are earned with each sale, exchanged and corrected', () => {
  const db = comercio();
  const carla = cliente(db, 'CARLA PAZ');
  const puntos = () => beneficiosCliente(db, carla).puntos;

  // A point for each 100,000 centavos, with the remainder dropped: 1,234,567 earns 12 and 99,999
  // none. The negative total of a return takes none away.
  vender(db, carla, 1_234_567);
  vender(db, carla, 99_999);
  vender(db, carla, -5_000_000);
  expect(puntos()).toBe(12);

  const ajuste = ajustarPuntos(db, carla, { puntos: 238, detalle: ' La tarjeta de papel ' }, AUTOR);
  const canje = validarBeneficio(db, carla, { tipo: 'puntos', canjes: 2 }, 700_000);
  expect(canje).toEqual({ tipo: 'puntos', centavos: 700_000, canjes: 2 });
  vender(db, carla, 300_000, canje);
  // Newest first, and the second and third sales are missing because they moved no points.
  expect(movimientosPuntos(db, carla)).toMatchObject([
    { tipo: 'gana', puntos: 3, detalle: 'Venta N.º 4', usuario: 'ANA' },
    { tipo: 'canje', puntos: -200, detalle: 'Canje en la venta N.º 4' },
    { tipo: 'ajuste', puntos: 238, detalle: 'La tarjeta de papel' },
    { tipo: 'gana', puntos: 12, detalle: 'Venta N.º 1' },
  ]);
  // 12 earned and 238 added make 250; two exchanges take 200 and the sale of 300,000 adds 3.
  expect(puntos()).toBe(53);

  // What was exchanged is gone: the customer owes points now.
  expect(deshacer(db, ajuste, AUTOR).descripcion).toBe(
    'Deshizo: Sumó 238 puntos a CARLA PAZ (La tarjeta de papel)',
  );
  // 53 less the 238 is -185. The balance may go below zero, but the possible exchanges stop at 0.
  expect(beneficiosCliente(db, carla)).toMatchObject({ puntos: -185, canjesPosibles: 0 });

  // While points are off the balance reads 0 and a sale that would earn 10 earns nothing. The old
  // movements stay, so -185 is back once they are on again.
  guardarConfigFrecuentes(db, { puntos: { activo: false } }, AUTOR);
  vender(db, carla, 1_000_000);
  expect(puntos()).toBe(0);
  guardarConfigFrecuentes(db, { puntos: { activo: true } }, AUTOR);
  expect(puntos()).toBe(-185);
});

test('the till gives a benefit only to whoever has it', () => {
  reloj('2026-06-15');
  const db = comercio();
  const carla = cliente(db, 'CARLA PAZ', { nacimiento: '1990-01-20' });
  const dora = cliente(db, 'DORA SOSA', { nacimiento: '06-20', descuento: 12.5 });
  ajustarPuntos(db, carla, { puntos: 250, detalle: 'Promo' }, AUTOR);
  // With a base of 100,000, the 10 % for a birthday is 10,000 and Dora's 12.5 % is 12,500.
  const pedir = (quien: number | null, entrada: unknown, base = 100_000) =>
    validarBeneficio(db, quien, entrada, base);

  expect(pedir(null, undefined)).toBeUndefined();
  // Zero exchanges count as one, while the word among the cases below is refused as if the points
  // fell short. Benefits other than points ignore the number and give 0.
  expect(pedir(carla, { tipo: 'puntos', canjes: 0 })).toMatchObject({ canjes: 1 });
  expect(pedir(dora, { tipo: 'cumpleanos' })).toEqual({ tipo: 'cumpleanos', centavos: 10_000, canjes: 0 });
  expect(pedir(dora, { tipo: 'fijo', canjes: 3 })).toEqual({ tipo: 'fijo', centavos: 12_500, canjes: 0 });
  // A return spends neither points nor the discount of the year.
  expect(pedir(carla, { tipo: 'puntos' }, -100_000)).toBeUndefined();

  const faltan = [
    'No le alcanzan los puntos para ese canje.',
    'Tiene 250 puntos y cada canje necesita 100.',
  ] as const;
  // Each error lists the arguments of ErrorUsuario: the message, then perhaps a hint and a status.
  const casos: [number | null, unknown, readonly [string, string?, number?]][] = [
    [carla, { tipo: 'regalo' }, ['Ese beneficio no existe.']],
    [null, { tipo: 'fijo' }, ['Para usar un beneficio, elegí el cliente.']],
    [carla, { tipo: 'puntos', canjes: 3 }, faltan],
    [carla, { tipo: 'puntos', canjes: 'muchos' }, faltan],
    [
      carla,
      { tipo: 'cumpleanos' },
      ['El descuento de cumpleaños no corresponde hoy.', 'Vale cerca de su cumpleaños y una vez por año.'],
    ],
    [carla, { tipo: 'fijo' }, ['Ese cliente no tiene descuento fijo.']],
    [
      99,
      { tipo: 'fijo' },
      ['No encontramos ese cliente.', 'Puede que alguien lo haya cambiado. Actualizá la pantalla.', 404],
    ],
  ];
  for (const [quien, entrada, error] of casos) {
    expect(() => pedir(quien, entrada)).toThrow(new ErrorUsuario(...error));
  }
});

test('the birthday discount is given once a year', () => {
  const pasarA = reloj('2026-06-15');
  const db = comercio();
  const dora = cliente(db, 'DORA SOSA', { nacimiento: '06-20' });
  const tiene = () => beneficiosCliente(db, dora).cumpleanos !== null;
  const usado = validarBeneficio(db, dora, { tipo: 'cumpleanos' }, 100_000);

  // A voided sale doesn't use up the discount; the same benefit in a closed one does.
  vender(db, dora, 90_000, usado, 'anulada');
  expect(tiene()).toBe(true);
  vender(db, dora, 90_000, usado);
  expect(tiene()).toBe(false);
  // A week after the birthday, the use made five days before it still counts.
  pasarA('2026-06-27');
  expect(tiene()).toBe(false);
  // The next year's discount starts seven days before the birthday: the 12th is eight days away,
  // the 13th seven.
  pasarA('2027-06-12');
  expect(tiene()).toBe(false);
  pasarA('2027-06-13');
  expect(tiene()).toBe(true);
});

test('the birthdays to come', () => {
  const pasarA = reloj('2026-02-27');
  const db = baseConDueno();
  cliente(db, 'NADIE SABE');
  cliente(db, 'HOY', { nacimiento: '1990-02-27' });
  cliente(db, 'EL 29', { nacimiento: '02-29' });
  cliente(db, 'EN MARZO', { nacimiento: '03-06' });
  cliente(db, 'EN UNA SEMANA Y UN DÍA', { nacimiento: '03-07' });
  const nombres = (dias?: number) => cumpleanosProximos(db, dias).map((c) => c.nombre);
  // Seven days ahead by default, the last one included: 6 March is in and 7 March is not. Whoever
  // was born on 29 February isn't listed in a year without that day, but is in 2028.
  expect(nombres()).toEqual(['HOY', 'EN MARZO']);
  expect(nombres(0)).toEqual(['HOY']);
  pasarA('2028-02-28');
  expect(nombres()).toEqual(['EL 29', 'EN MARZO']);
});

test('the owner changes the benefits', () => {
  const db = baseConDueno();
  const antes = configFrecuentes(db);
  const guardar = (datos: Record<string, unknown>) => guardarConfigFrecuentes(db, datos, AUTOR);
  const mensaje = 'Feliz día, {nombre}\r\nTe esperamos ';
  // Settings that aren't sent keep their value. The percentage is rounded to 15, line breaks
  // become plain ones and the space at the end goes.
  expect(guardar({ cumpleanos: { porcentaje: 15.2, mensaje } })).toEqual({
    ...antes,
    cumpleanos: { ...antes.cumpleanos, porcentaje: 15, mensaje: 'Feliz día, {nombre}\nTe esperamos' },
  });
  const guardado = configFrecuentes(db);

  const casos: [Record<string, unknown>, string][] = [
    [{ puntos: { pesosPorPuntoCentavos: 99 } }, 'Revisá cada cuántos pesos se suma un punto.'],
    [{ puntos: { puntosParaCanje: null } }, 'Revisá cuántos puntos hacen falta para canjear.'],
    [{ puntos: { valorCanjeCentavos: 1e9 } }, 'Revisá cuánto descuenta cada canje.'],
    [{ cumpleanos: { porcentaje: 51 } }, 'Revisá el descuento de cumpleaños (entre 1 % y 50 %).'],
    [{ cumpleanos: { dias: 'siete' } }, 'Revisá los días alrededor del cumpleaños.'],
    [{ cumpleanos: { mensaje: `{nombre}${'!'.repeat(700)}` } }, 'El saludo es muy largo.'],
    [{ cumpleanos: { mensaje: '¡Feliz día!' } }, 'Al saludo le falta el nombre del cliente.'],
  ];
  for (const [datos, mensaje] of casos) expect(() => guardar(datos)).toThrow(mensaje);
  // A refused change saves nothing, not even in part.
  expect(configFrecuentes(db)).toEqual(guardado);

  // The last change is still the one that was accepted, so undoing it brings back the first
  // settings.
  deshacer(db, ultimoCambio(db), AUTOR);
  expect(configFrecuentes(db)).toEqual(antes);
});
