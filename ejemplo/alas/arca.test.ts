/*
 * Fills one example for each of two trades, up to an evening in December, and checks the invoice
 * book that the wing leaves behind. It also checks that the global Date is the same object after
 * the run as before it.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { resumenFacturas } from '#servidor/lib/arca/libro.ts';
import { llenarEjemplo } from '../index.ts';

test.each([
  ['ropa', [11, 13]],
  ['ferreteria', [1, 6, 8]],
] as const)('%s invoices its last weeks, each sale on its day, and has one to mend', async (rubro, tipos) => {
  const db = baseDePrueba();
  const reloj = Date;
  await llenarEjemplo(db, { rubro, productos: 30, ventas: 150, hasta: new Date(2026, 11, 3, 18) }).terminar();
  expect(Date).toBe(reloj);
  expect(await resumenFacturas(db)).toEqual({
    pendientes: 0,
    rechazadas: 1,
    retenidas: 0,
    ventasSinFactura: 0,
    configurada: true,
  });
  const autorizados = sql`FROM comprobantes WHERE estado = 'autorizado'`;
  expect(columna(db, sql`SELECT DISTINCT tipo ${autorizados}`)).toEqual(expect.arrayContaining([...tipos]));
  // Three hours back from UTC gives the local day: 01:30 on the 4th still counts as the 3rd.
  expect(columna(db, sql`SELECT id ${autorizados} AND fecha <> date(creado, '-3 hours')`)).toEqual([]);
});
