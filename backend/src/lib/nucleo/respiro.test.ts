/*
 * Writes sales at chosen minutes, walks the stretches that `tramosDeVentas` yields and reads each
 * one back by its half-open bounds, comparing the number of stretches, ids and distinct ids.
 */
import { expect, test } from 'vitest';
import { baseConDueno } from '#pruebas/catalogo.ts';
import { ventasEn } from '#pruebas/ventas.ts';
import { columna, sql } from '../../db/sql.ts';
import { type Periodo, tramosDeVentas } from './respiro.ts';

const minuto = (n: number) => new Date(Date.UTC(2026, 0, 1, 0, n)).toISOString();
const minutos = (cuantos: number, cual: (i: number) => number) =>
  Array.from({ length: cuantos }, (_, i) => minuto(cual(i)));

// With 2500 separate instants the cuts fall at minutes 1000 and 2001, so the stretches hold 1000,
// 1001 and 499. When 2400 sales share minute 0, the first stretch ends there empty and the second
// takes all.
test.each<[string, string[], Partial<Periodo>, number, number]>([
  ['no sales', [], {}, 1, 0],
  ['each at its own instant', minutos(2500, (i) => i), {}, 3, 2500],
  ['seven at each instant, the latest written first', minutos(2500, (i) => -Math.floor(i / 7)), {}, 3, 2500],
  ['more at one instant than a stretch holds', minutos(2500, (i) => (i < 2400 ? 0 : i)), {}, 2, 2500],
  ['a period', minutos(2500, (i) => i), { desde: minuto(100), hasta: minuto(1600) }, 2, 1500],
  ['a period that ends before it starts', minutos(9, (i) => i), { desde: minuto(5), hasta: minuto(2) }, 0, 0],
])('the stretches hold each sale once: %s', async (_, fechas, periodo, tramos, ventas) => {
  const db = baseConDueno();
  ventasEn(db, fechas);
  const vistas: number[][] = [];
  for await (const { desde, hasta } of tramosDeVentas(db, periodo)) {
    vistas.push(columna(db, sql`SELECT id FROM ventas WHERE fecha >= ${desde} AND fecha < ${hasta}`));
  }
  // A sale read twice raises the total but not the distinct ids.
  expect([vistas.length, vistas.flat().length, new Set(vistas.flat()).size]).toEqual([
    tramos,
    ventas,
    ventas,
  ]);
});
