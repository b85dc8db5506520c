/*
 * Checks what a customer's history shows: the products bought most, the orders that belong to the
 * customer and the quotes with their expiry. Customers are made through `guardarCliente`, while
 * sales, orders and quotes are inserted directly, to control their dates and states. Each test has
 * its own database and passes a fixed day as the present, so results don't depend on when it runs.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, unica } from '#pruebas/catalogo.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { guardarCliente } from './guardar.ts';
import { historialCliente } from './historialCliente.ts';

/**
 * Months count from zero, so this is noon on 31 March.
 */
const HOY = new Date(2026, 2, 31, 12);

const hace = (dias: number) => new Date(HOY.getTime() - dias * 86_400_000).toISOString();

const agregar = (db: Base, nombre: string, telefono?: string) =>
  guardarCliente(db, null, { nombre, telefono }, AUTOR).id;

test('what a customer usually buys: the most times first, without what came back or is too old', () => {
  const db = baseConDueno();
  const ana = agregar(db, 'Ana Paz');
  const [pan, vino, lija, cable] = ['Pan', 'Vino', 'Lija', 'Cable'].map((n) => producto(db, n));
  // Each call is a sale with one line, numbered from 1 in the order of the calls; the numbers in
  // the texts of the returns below depend on that order.
  const venta = (p = pan, dias = 1, cantidad = 1, nombre = p?.nombre, estado = 'cerrada') => {
    const { id } = ejecutar(
      db,
      sql`INSERT INTO ventas (numero, fecha, estado, subtotal_centavos, total_centavos, cliente_id)
          SELECT COUNT(*) + 1, ${hace(dias)}, ${estado}, 0, 0, ${ana} FROM ventas`,
    );
    ejecutar(
      db,
      sql`INSERT INTO venta_items
            (venta_id, variante_id, producto_id, nombre, cantidad, precio_unitario_centavos, total_centavos)
          VALUES (${id}, ${p ? unica(p) : 0}, ${p?.id ?? 0}, ${nombre ?? ''}, ${cantidad}, 0, 0)`,
    );
  };
  venta(vino, 3, 30);
  for (const dias of [5, 2, 4]) venta(pan, dias, 0.1);
  venta(pan, 1, -0.1, 'Vuelve: Pan (venta N.º 2)');
  // Bought twice and wholly returned: 0.1 + 0.1 - 0.2 leaves nothing, so it must not appear.
  for (const dias of [9, 8]) venta(lija, dias, 0.1);
  venta(lija, 7, -0.2, 'Vuelve: Lija (venta N.º 6)');
  // Cable is out for two reasons: one sale is over a year old and the other is annulled.
  venta(cable, 366);
  venta(cable, 1, 1, 'Cable', 'anulada');

  const comun = { unidad: 'u' };
  // Pan comes to 3 × 0.1 - 0.1 = 0.2, and its return counts among the four times and gives the
  // last date. Adding floats plainly would give 0.20000000000000004, which toEqual refuses. Vino
  // has more units but was bought once, so it goes second.
  expect(historialCliente(db, ana, HOY).masComprados).toEqual([
    { ...comun, productoId: pan?.id, nombre: 'Pan', cantidad: 0.2, veces: 4, ultima: hace(1) },
    { ...comun, productoId: vino?.id, nombre: 'Vino', cantidad: 30, veces: 1, ultima: hace(3) },
  ]);
  expect(() => historialCliente(db, 99)).toThrow('No encontramos ese cliente.');
});

test('orders are matched by name or phone, and open quotes past their day have expired', () => {
  const db = baseConDueno();
  const maria = agregar(db, 'María Gómez', '11 5555 1234');
  const corto = agregar(db, 'Beto Ruiz', '51234');
  // `creado` gets the count so far, 000, 001 and so on, so that the order of creation is certain.
  const encargar = (descripcion: string, cliente: string, telefono: string | null, activo = 1) =>
    ejecutar(
      db,
      sql`INSERT INTO encargos (cliente, telefono, descripcion, activo, creado, actualizado)
          SELECT ${cliente}, ${telefono}, ${descripcion}, ${activo}, printf('%03d', COUNT(*)), '' FROM encargos`,
    );
  encargar('por nombre', 'maria gomez', null);
  encargar('por teléfono', 'LA HIJA', '+54 9 11 5555-1234');
  encargar('borrado', 'MARÍA GÓMEZ', null, 0);
  encargar('de otro', 'ANA PAZ', '11 5555 9999');
  const encargos = (id: number) => historialCliente(db, id, HOY).encargos.map((e) => e.descripcion);
  expect(encargos(maria)).toEqual(['por teléfono', 'por nombre']);
  // 51234 is also how María's phone ends; so short a number must not match her orders.
  expect(encargos(corto)).toEqual([]);

  // An expiry may be a plain day or a full timestamp. The third quote has the same past day as the
  // first, but it was sold, so it doesn't expire.
  for (const [numero, vence, estado] of [
    [1, '2026-03-30', 'abierto'],
    [2, '2026-03-31T23:00:00.000Z', 'abierto'],
    [3, '2026-03-30', 'vendido'],
  ] as const) {
    ejecutar(
      db,
      sql`INSERT INTO presupuestos (numero, fecha, vence, cliente_id, total_centavos, estado)
          VALUES (${numero}, ${`2026-03-0${numero}`}, ${vence}, ${maria}, 100, ${estado})`,
    );
  }
  expect(historialCliente(db, maria, HOY).presupuestos).toMatchObject([
    { numero: 3, vencido: false },
    { numero: 2, vencido: false, totalCentavos: 100 },
    { numero: 1, vencido: true },
  ]);
});
