/*
 * Covers the life of categories and price lists: creating, finding, renaming and deleting them,
 * with the refusals that each step can give. The steps within a test build on one another, so
 * their order matters. Refusals are checked by the exact text that the user reads.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, ultimoCambio } from '#pruebas/catalogo.ts';
import { dato, sql } from '../../db/sql.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import {
  borrarCategoria,
  borrarLista,
  crearListaPrecio,
  leerCatalogos,
  listarCategorias,
  obtenerOCrearCategoria,
  renombrarCategoria,
  renombrarLista,
} from './catalogos.ts';
import { cambiarActivo } from './productos/guardar.ts';

test('a category is found by its name however it is typed, and created when it is new', () => {
  const db = baseConDueno();
  const bebidas = obtenerOCrearCategoria(db, 'Bebidas  frías', AUTOR);
  expect(obtenerOCrearCategoria(db, ' BEBIDAS frías ', AUTOR)).toBe(bebidas);
  expect(obtenerOCrearCategoria(db, 'bebidas FRIAS', AUTOR)).toBe(bebidas);
  // Trimmed, it is a single letter, below the minimum of two.
  expect(() => obtenerOCrearCategoria(db, ' x ', AUTOR)).toThrow('Escribí el nombre de la categoría.');
});

test('a category goes only when no product on sale uses it, and comes back with an undo', () => {
  const db = baseConDueno();
  const { id, categoriaId } = producto(db, 'Cola', { categoriaNueva: 'Bebidas' });
  const bebidas = categoriaId ?? 0;
  expect(listarCategorias(db)).toEqual([{ id: bebidas, nombre: 'Bebidas', productos: 1 }]);
  expect(() => borrarCategoria(db, bebidas, AUTOR)).toThrow('Todavía se usa en 1 ficha.');

  // The product keeps its category when switched off, but only active products hold a category
  // back.
  cambiarActivo(db, id, false, AUTOR);
  borrarCategoria(db, bebidas, AUTOR);
  expect(listarCategorias(db)).toEqual([]);
  expect(() => renombrarCategoria(db, bebidas, 'Otra', AUTOR)).toThrow('No encontramos esa categoría.');

  // The last change is the deletion, so "Bebidas" is in use again and the rename to "BEBIDAS"
  // below must clash with it.
  deshacer(db, ultimoCambio(db), AUTOR);
  const varios = obtenerOCrearCategoria(db, 'Varios', AUTOR);
  expect(() => renombrarCategoria(db, varios, 'BEBIDAS', AUTOR)).toThrow('Ya existe BEBIDAS.');
  renombrarCategoria(db, varios, 'Kiosco', AUTOR);
  expect(leerCatalogos(db).categorias.map((c) => c.nombre)).toEqual(['Bebidas', 'Kiosco']);
});

test('price lists follow one another, and the principal one stays', () => {
  const db = baseConDueno();
  const mayorista = crearListaPrecio(db, 'Mayorista');
  borrarLista(db, mayorista);
  const gremio = crearListaPrecio(db, 'Gremio');
  const [principal] = leerCatalogos(db).listas;
  renombrarLista(db, principal?.id ?? 0, 'Mostrador');
  expect(leerCatalogos(db).listas.map((l) => [l.nombre, l.principal])).toEqual([
    ['Mostrador', true],
    ['Gremio', false],
  ]);
  // "Mayorista" took 1 and keeps it after being deleted, so the next list gets 2 rather than
  // reusing its place.
  expect(dato(db, sql`SELECT orden FROM listas_precio WHERE id = ${gremio}`)).toBe(2);
  expect(() => borrarLista(db, principal?.id ?? 0)).toThrow('La lista principal no se puede borrar.');
  // A list already deleted is refused just like one that never existed.
  expect(() => borrarLista(db, mayorista)).toThrow('No encontramos esa lista.');
});
