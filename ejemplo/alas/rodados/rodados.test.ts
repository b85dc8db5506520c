/*
 * Fills a database with a dealership's example and checks that its summary has no empty figure,
 * that each state expected of units, deals and plans occurs, and that the simulation's invariants
 * hold.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { RODADOS } from '#pruebas/simulacion/alas/rodados.ts';
import { columna, filas, nombre, Sql, sql } from '#servidor/db/sql.ts';
import { resumenRodados } from '#servidor/lib/rodados/resumen.ts';
import { llenarEjemplo } from '../../index.ts';
import { VIERNES } from '../../reloj.ts';

test('a dealership’s months leave something of everything, and its books in order', async () => {
  const db = baseDePrueba();
  llenarEjemplo(db, { rubro: 'rodados', productos: 20, hasta: VIERNES });
  // The summary depends on today's date, so the clock has to stand where the example ended.
  enElMomento(VIERNES);

  expect(Object.entries(await resumenRodados(db)).filter(([, cuantos]) => !cuantos)).toEqual([]);
  const distintos = (tabla: string, cual: string) =>
    columna(db, sql`SELECT DISTINCT ${nombre(cual)} FROM ${nombre(tabla)}`).length;
  // The expected counts follow this order. recibirUnidad draws only three origins, so the fourth
  // has to come in another way.
  expect([
    distintos('unidades', 'estado'),
    distintos('unidades', 'origen'),
    distintos('operaciones', 'estado'),
    distintos('planes_financiacion', 'estado'),
    distintos('planes_financiacion', 'moneda'),
  ]).toEqual([7, 4, 4, 3, 2]);
  // An invariant is a query or a function, and either must find no offending rows.
  for (const buscar of Object.values(RODADOS.invariantes ?? {})) {
    expect(buscar instanceof Sql ? filas(db, buscar) : buscar(db)).toEqual([]);
  }
});
