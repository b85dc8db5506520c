import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS } from '#pruebas/catalogo.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import { buscarIds, casiIgual } from './busqueda.ts';
import { cambiarActivo, modificarProducto } from './productos/guardar.ts';

test('people find products by whatever they type', () => {
  const db = baseConDueno();
  const cola = producto(db, 'Gaseosa cola 1,5 L', { marca: 'Pampa', codigos: [{ codigo: 'AB-77.9' }] }).id;
  const remera = producto(db, 'Remera Ñandú', {
    categoriaNueva: 'Algodón peinado',
    proveedorNuevo: 'Textil Sur',
    variantes: [{ talle: 'XL', color: 'Turquesa' }],
    atributos: { Cuello: 'redondo' },
  }).id;
  const otra = producto(db, 'Cola vinílica').id;
  const queso = producto(db, 'Queso', { unidad: 'kg', codigos: [{ codigo: '715' }] }).id;
  guardarAjuste(db, 'rubro', 'kiosco');

  const encuentra: [string, number[]][] = [
    ['AB-77.9', [cola]],
    ['ab 77', [cola]],
    // The scale's label of 1,25 kg.
    ['2000715012501', [queso]],
    ['gas col', [cola]],
    ['pampa', [cola]],
    ['cola', [otra, cola]],
    ['nandu', [remera]],
    ['ÑANDÚ', [remera]],
    ['algodon sur', [remera]],
    ['xl turquesa redondo', [remera]],
    // One typing error in a word of four letters or more.
    ['gaesosa', [cola]],
    ['gaseossa', [cola]],
    ['gaeosa', [cola]],
    ['turqueza rem', [remera]],
    ['turkeza', []],
    ['xzl', []],
    ['', []],
    ['"*', []],
  ];
  for (const [escrito, ids] of encuentra) expect(buscarIds(db, escrito), escrito).toEqual(ids);
  expect(buscarIds(db, 'cola', 1)).toEqual([otra]);
});

test('the search follows every change, in each database by itself', () => {
  const db = baseConDueno();
  const copia = baseConDueno();
  const { id } = producto(db, 'Martillo', { codigos: [{ codigo: '500' }] });
  producto(copia, 'Destornillador');
  expect([buscarIds(db, 'martilo'), buscarIds(copia, 'martilo')]).toEqual([[id], []]);

  modificarProducto(db, id, { nombre: 'Maza' }, AUTOR, TODAS);
  expect([buscarIds(db, 'martilo'), buscarIds(db, 'mazza')]).toEqual([[], [id]]);
  cambiarActivo(db, id, false, AUTOR);
  expect([buscarIds(db, 'mazza'), buscarIds(db, '500')]).toEqual([[], []]);
});

test.each([
  ['queso', 'queso', true],
  ['queso', 'qeso', true],
  ['queso', 'quesso', true],
  ['queso', 'quezo', true],
  ['queso', 'qeuso', true],
  ['queso', 'qeus', false],
  ['queso', 'quesitos', false],
])('%s ~ %s: %s', (a, b, igual) => {
  expect([casiIgual(a, b), casiIgual(b, a)]).toEqual([igual, igual]);
});
