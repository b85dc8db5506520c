/*
 * Checks `alfabetico` against a real database: the order it gives to names with accents and Ñ, and
 * that the query plan takes that order from the products' index.
 */
import { expect, test } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { alfabetico, columna, ejecutar, filas, sql } from './sql.ts';

test('names come in the order of the alphabet, and a page of products straight from their index', () => {
  const db = baseDePrueba();
  const nombres = [
    'Ácido',
    'AJO',
    'Alambre',
    'álamo',
    'Nuez',
    'Ñandú',
    'ÑOQUIS',
    'oca',
    'Único',
    'uva',
    'Zapallo',
  ];
  // Sorted by code unit, Ácido goes in after uva, so the order of insertion can't pass for the
  // alphabetical one.
  for (const nombre of nombres.toSorted()) {
    ejecutar(db, sql`INSERT INTO productos (nombre, creado, actualizado) VALUES (${nombre}, '', '')`);
  }

  const pagina = sql`SELECT p.nombre FROM productos p WHERE p.activo = 1 ORDER BY ${alfabetico(sql`p.nombre`)}, p.id`;
  expect(columna(db, pagina)).toEqual(nombres);
  expect(filas(db, sql`EXPLAIN QUERY PLAN ${pagina}`)).toEqual([
    expect.objectContaining({ detail: expect.stringContaining('INDEX ix_productos_nombre') }),
  ]);
});
