/*
 * Fills fresh databases with example businesses and checks that what comes out holds together:
 * tills, debts, orders, codes and dates. The examples share a seed and a final day, so a failure
 * can be repeated, and the expected figures depend on both. Sizes are kept small, but need enough
 * days for orders and debts to reach the states that are checked.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { desordenes } from '#pruebas/simulacion/orden.ts';
import type { Base } from '#servidor/db/conexion.ts';
import { columna, dato, filas, sql } from '#servidor/db/sql.ts';
import { ultimasCajas } from '#servidor/lib/caja/resumenCaja.ts';
import { listarClientes } from '#servidor/lib/clientes/ficha.ts';
import { resumenCompras } from '#servidor/lib/compras/resumen.ts';
import { etapasPedidos } from '#servidor/lib/distribucion/pedidos/lista.ts';
import { leerCalcos } from '#servidor/lib/enLinea/calcos/estado.ts';
import { RUBROS_DISPONIBLES, type Rubro } from '#shared/rubros.ts';
import { llenarEjemplo, NEGOCIOS } from './index.ts';
import { surtido } from './lista.ts';
import { conReloj, VIERNES } from './reloj.ts';

function ejemplo(rubro: Rubro, productos: number, ventas: number): Base {
  const db = baseDePrueba();
  llenarEjemplo(db, { rubro, productos, ventas, semilla: 7, hasta: VIERNES });
  return db;
}

test.each<[Rubro, number, number]>([
  ['kiosco', 60, 340],
  ['ropa', 25, 120],
  ['ferreteria', 60, 240],
])('%s: an example is a coherent business', (rubro, productos, ventas) => {
  const db = ejemplo(rubro, productos, ventas);

  const sinCodigo = sql`SELECT id FROM variantes WHERE id NOT IN (SELECT variante_id FROM codigos)`;
  expect(columna(db, sinCodigo)).toEqual([]);
  expect(columna(db, sql`SELECT nombre FROM productos WHERE precio_centavos <= costo_centavos`)).toEqual([]);

  // The first till is the current one. A missing till fails here too, since undefined is not null.
  const [hoy, ...anteriores] = ultimasCajas(db);
  expect(hoy?.cerrada).toBeNull();
  expect(anteriores.length).toBeGreaterThan(2);
  expect(anteriores.filter((caja) => caja.cerrada === null)).toEqual([]);

  // At least as many, because exchanges, vouchers and collected reservations add sales to the
  // plain ones.
  expect(dato(db, sql`SELECT COUNT(*) FROM ventas`)).toBeGreaterThanOrEqual(ventas);
  expect(columna(db, sql`SELECT id FROM ventas WHERE fecha > ${VIERNES.toISOString()}`)).toEqual([]);
  // Debtors are expected exactly when the business lets customers pay on account, so the check
  // works in both directions.
  const aCuenta = NEGOCIOS[rubro].pagan.cuenta !== undefined;
  expect(listarClientes(db, { conDeuda: true }).length > 0).toBe(aCuenta);
  expect(resumenCompras(db).proveedoresVencidos).toBe(1);
});

test.each<Rubro>(['lubricentro', 'taller', 'chapa', 'estetica', 'lavadero', 'bicicleteria'])(
  '%s: its orders are under way, and were charged',
  (rubro) => {
    // Ten days' worth of sales, whatever the trade sells in a day, so that orders have time to go
    // from the workshop to delivery.
    const db = ejemplo(rubro, 150, 10 * NEGOCIOS[rubro].ventasPorDia);
    const estados = columna(db, sql`SELECT DISTINCT estado FROM ordenes_trabajo`);
    // Other states may appear beside these three.
    expect(estados).toEqual(expect.arrayContaining(['en_taller', 'terminada', 'entregada']));
    expect(Object.keys(leerCalcos(db).porVehiculo).length > 0).toBe(rubro !== 'bicicleteria');
  },
);

test('a wholesaler has something at every stage, and its books agree', () => {
  const db = ejemplo('distribuidora', 60, 300);
  // The stages are read with the clock at the example's last moment, not at the real one. The
  // stage delCelular is taken out because it isn't required to have anything.
  const { delCelular: _, ...etapas } = conReloj((poner) => {
    poner(VIERNES.getTime());
    return etapasPedidos(db);
  });
  expect(Object.entries(etapas).filter(([, cuantos]) => cuantos === 0)).toEqual([]);
  expect(desordenes(db)).toEqual([]);
});

test('the supermarket sells at three PCs, and one of them spent an afternoon without connection', () => {
  const db = ejemplo('supermercado', 60, 550);
  const abiertas = ultimasCajas(db).filter((caja) => caja.cerrada === null && caja.ventas > 0);
  expect(abiertas.map((caja) => caja.puesto)).toEqual(['Caja 3', 'Caja 2', null]);
  // An open till has no closing date, so BETWEEN yields null and its sales drop out: only tills
  // already closed are looked at.
  const sinConexion = sql`SELECT DISTINCT c.puesto_id FROM ventas v JOIN cajas c ON c.id = v.caja_id
                          WHERE v.sin_conexion AND v.fecha BETWEEN c.abierta AND c.cerrada`;
  expect(columna(db, sinConexion)).toEqual([2]);
  expect(columna(db, sql`SELECT id FROM diferencias_sin_conexion`)).toHaveLength(1);
  expect(desordenes(db)).toEqual([]);
});

test('the same seed gives the same days, and the real clock is back afterwards', () => {
  const reloj = Date;
  // Dates are compared along with totals and customers, so a different moment fails as much as a
  // different amount.
  const ventas = (db: Base) => filas(db, sql`SELECT fecha, total_centavos, cliente FROM ventas ORDER BY id`);
  expect(ventas(ejemplo('petshop', 20, 60))).toEqual(ventas(ejemplo('petshop', 20, 60)));
  expect(Date).toBe(reloj);
});

test.each(RUBROS_DISPONIBLES)('%s: its price list names each article once', (rubro) => {
  const nombres = surtido(NEGOCIOS[rubro].estantes, 5000).map((a) => a.nombre);
  expect(nombres).toHaveLength(5000);
  // A name whose first position isn't its own is a repeat, and the failure lists which ones.
  expect(nombres.filter((nombre, i) => nombres.indexOf(nombre) !== i)).toEqual([]);
});
