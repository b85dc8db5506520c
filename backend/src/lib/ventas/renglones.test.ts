/*
 * Exercises how sale lines get their price and move stock, by selling through `vender` against a
 * fresh database and reading back lines, stock and refusals. The cases cover exchanges with and
 * without a ticket, packs and kits, losses, and garments that were put aside or out on trial.
 * Steps within a test build on each other: a later exchange depends on what earlier ones already
 * took back, so their order matters.
 */
import { beforeEach, expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { CAJERO, rechazo, vender } from '#pruebas/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { filas, sql } from '../../db/sql.ts';
import { crearPrueba, leerPrueba } from '../catalogo/aPrueba.ts';
import { modificarProducto } from '../catalogo/productos/guardar.ts';
import { leerStock } from '../catalogo/stock.ts';
import { anularVenta } from './anular.ts';
import { obtenerVenta } from './ficha.ts';
import { precioSinTicket } from './renglones.ts';
import { crearSena, obtenerSena } from './senas.ts';

let db: Base;
let remera: number;

// A new database for each test lets them name sale 1 and product 1 outright.
beforeEach(() => {
  db = baseConDueno();
  remera = unica(producto(db, 'Remera', { precioCentavos: 1000_00, stockInicial: 20 }));
});

test('what comes back is worth what was paid for it, and no more comes back than went out', () => {
  // 3 × 1000.00 less 300.00 on the line and 270.00 on the sale leaves 2430.00, so each garment is
  // worth 810.00 when it comes back.
  const { id, renglones } = vender(db, {
    items: [{ varianteId: remera, cantidad: 3, descuentoCentavos: 300_00 }],
    descuentoCentavos: 270_00,
  });
  const itemId = renglones[0]?.id;
  // The quantity is sent positive; the line is stored with its sign turned.
  const vuelven = (cantidad: number, mas = {}) => ({
    varianteId: remera,
    cantidad,
    devuelveItemId: itemId,
    ...mas,
  });

  // Sent as it comes, stored as what it is.
  const cambio = vender(db, { items: [vuelven(1)] });
  expect(cambio.renglones).toMatchObject([
    {
      nombre: 'Vuelve: Remera (venta N.º 1)',
      cantidad: -1,
      precioUnitarioCentavos: 810_00,
      totalCentavos: -810_00,
    },
  ]);
  expect(obtenerVenta(db, id).renglones[0]?.devueltoCantidad).toBe(1);
  // Two lines of one exchange share what is left.
  expect(rechazo(() => vender(db, { items: [vuelven(1), vuelven(2)] }))).toBe(
    'De Remera se pueden cambiar hasta 1.',
  );
  // A voided exchange no longer counts as returned, so all three can come back again.
  anularVenta(db, cambio.id, '', AUTOR);
  vender(db, { items: [vuelven(1), vuelven(2)] });
  // Three went out and three are back; the voided exchange left no trace in the stock.
  expect(leerStock(db, remera)).toBe(20);
  expect(rechazo(() => vender(db, { items: [vuelven(1)] }))).toBe('De Remera se pueden cambiar hasta 0.');
});

test('without a ticket it is worth the last price paid, or today’s if that is lower', () => {
  // The typed price of 90000.00 must have no effect: a return without a ticket never reads it.
  const vuelve = {
    items: [{ varianteId: remera, cantidad: 1, sinTicket: true, precioUnitarioCentavos: 9e6 }],
  };
  // 2 × 1000.00 less 500.00 is 1500.00, or 750.00 each.
  vender(db, { items: [{ varianteId: remera, cantidad: 2, descuentoCentavos: 500_00 }] });
  expect(precioSinTicket(db, remera)).toMatchObject({
    precioCentavos: 750_00,
    ultimaVenta: { numero: 1, precioCentavos: 750_00 },
  });
  modificarProducto(db, 1, { precioCentavos: 600_00 }, AUTOR, TODAS);
  // Today's 600.00 is below the 750.00 paid, so it caps the value. Nothing else goes out, and the
  // whole amount becomes a voucher.
  expect(vender(db, vuelve)).toMatchObject({
    totalCentavos: -600_00,
    valeEmitido: { importeCentavos: 600_00 },
  });
  const funciones = new Set([...TODAS].filter((f) => f !== 'cambio_sin_ticket'));
  expect(rechazo(() => vender(db, vuelve, { funciones }))).toBe(
    'Los cambios sin ticket no están disponibles.',
  );
});

test('packs and kits take the stock of what they hold, and give back what they took', () => {
  const gorra = unica(producto(db, 'Gorra', { precioCentavos: 500_00, stockInicial: 20 }));
  const servicio = unica(producto(db, 'Bordado', { precioCentavos: 100_00, controlaStock: false }));
  const pack = producto(db, 'Pack x3', { precioCentavos: 100, packVarianteId: gorra, packCantidad: 3 });
  const caja = producto(db, 'Caja', { precioCentavos: 100, packVarianteId: unica(pack), packCantidad: 2 });
  const kit = producto(db, 'Kit', {
    precioCentavos: 100,
    kit: [
      { varianteId: remera, cantidad: 1 },
      { varianteId: servicio, cantidad: 1 },
      { varianteId: unica(pack), cantidad: 1 },
    ],
  });
  const stock = () => [remera, gorra, servicio].map((v) => leerStock(db, v));

  const { renglones } = vender(db, {
    items: [caja, kit].map((p) => ({ varianteId: unica(p), cantidad: 2 })),
  });
  // Each Caja holds 2 packs of 3, so two take 12 caps; two kits take 2 shirts and, through their
  // pack, 6 caps. The service keeps no stock.
  expect(stock()).toEqual([18, 20 - 12 - 6, 0]);
  // Both recipes change after the sale, so returns that used today's contents would give different
  // numbers.
  modificarProducto(db, caja.id, { packCantidad: 9 }, AUTOR, TODAS);
  modificarProducto(db, kit.id, { kit: [{ varianteId: gorra, cantidad: 5 }] }, AUTOR, TODAS);
  vender(db, {
    items: renglones.map(({ id, varianteId }) => ({ varianteId, cantidad: 1, devuelveItemId: id })),
  });
  // One Caja returns 6 caps and one kit 3, as sold: 2 + 9 = 11.
  expect(stock()).toEqual([19, 11, 0]);
  // Broken goods come back to nowhere.
  vender(db, {
    items: renglones.map(({ id, varianteId }) => ({
      varianteId,
      cantidad: 1,
      devuelveItemId: id,
      perdida: 'Rota',
    })),
  });
  expect(stock()).toEqual([19, 11, 0]);
  expect(filas(db, sql`SELECT nombre FROM venta_items ORDER BY id DESC LIMIT 1`)).toEqual([
    { nombre: 'Vuelve (rota): Kit (venta N.º 1)' },
  ]);
});

test('a loss is noted by whoever may annul sales', () => {
  const { renglones } = vender(db, { items: [{ varianteId: remera, cantidad: 1 }] });
  const items = [{ varianteId: remera, cantidad: 1, devuelveItemId: renglones[0]?.id, perdida: 'Rota' }];
  // The quantity is valid and no order is being charged, so only the missing permission can stop
  // it.
  expect(rechazo(() => vender(db, { items }, { permisos: CAJERO }))).toBe(
    'Anotar una pérdida lo hace el dueño o quien puede anular ventas.',
  );
});

test('a garment that had left already moves no stock when it is sold, and is sold once', () => {
  const prenda = { varianteId: remera, cantidad: 2 };
  const { sena } = crearSena(
    db,
    TODAS,
    { cliente: 'Ana Paz', items: [prenda, prenda], medio: 'efectivo', senaCentavos: 2500_00 },
    AUTOR,
  );
  const { items, id: pruebaId } = crearPrueba(db, { cliente: 'Ana Paz', items: [prenda] }, AUTOR);
  // 20 less the two reserved pairs and the pair on trial.
  expect(leerStock(db, remera)).toBe(14);
  modificarProducto(db, 1, { precioCentavos: 9000_00 }, AUTOR, TODAS);

  // It says 1, but the reserved piece of 2 is sold whole, at the 1000.00 of the day it was put
  // aside.
  const reservada = { varianteId: remera, cantidad: 1, senaItemId: sena.items[0]?.id };
  const aPrueba = { ...prenda, pruebaItemId: items[0]?.id };
  // The second line is refused because an earlier one in the same sale already claimed that piece.
  expect(rechazo(() => vender(db, { items: [reservada, reservada] }))).toBe(
    'Remera ya no figura como reservada. Sacala de la venta y buscala en Reservas.',
  );
  // 2000.00 reserved plus 18000.00 on trial at the new price makes 20000.00; cash pays whatever
  // the deposit doesn't.
  const pagos = (sena: number) => [
    { medio: 'sena', refId: 1, importeCentavos: sena },
    { medio: 'efectivo', importeCentavos: 20_000_00 - sena },
  ];
  // What covers the garments that stay can't pay for the one that goes.
  expect(rechazo(() => vender(db, { items: [reservada, aPrueba], pagos: pagos(500_01) }))).toMatch(
    /^La seña es más de lo que se puede usar ahora\./,
  );
  // Of the 2500.00 paid, 2000.00 stays behind for the other reserved pair, which leaves exactly
  // 500.00 to use.
  const venta = vender(db, { items: [reservada, aPrueba], pagos: pagos(500_00) });
  expect(venta.renglones).toMatchObject([
    { cantidad: 2, totalCentavos: 2000_00 },
    { cantidad: 2, totalCentavos: 18_000_00 },
  ]);
  expect(leerStock(db, remera)).toBe(14);
  expect(leerPrueba(db, pruebaId).cerrada).not.toBeNull();
  // The deposit stays open for the pair not yet collected, now fully paid.
  expect(obtenerSena(db, sena.id)).toMatchObject({
    estado: 'apartada',
    totalCentavos: 2000_00,
    pagadoCentavos: 2000_00,
  });
  expect(rechazo(() => vender(db, { items: [aPrueba] }))).toMatch(
    /^Remera ya no figura como prenda a prueba\./,
  );
});
