/*
 * Checks that names inherited by objects don't pass for business types, and that the articles
 * follow the gender of the word for a group.
 */
import { expect, test } from 'vitest';
import { conVocabulario, esRubro, VOC_ARTICULO, VOC_PRODUCTO } from './rubros.ts';

test('only the names of the business types are business types', () => {
  expect(['kiosco', 'Kiosco', '', 5, null, 'constructor', '__proto__', 'toString'].filter(esRubro)).toEqual([
    'kiosco',
  ]);
});

test('the words of the shop agree in gender', () => {
  // {PRODUCTOS} differs from a known word only in case, and {constructor} is a name that objects
  // inherit: both must come out untouched.
  const texto =
    '{UnaCategoria}, {laCategoria} y {todasCategorias} de {Productos}; {PRODUCTOS} {nombre} {constructor}';
  expect(conVocabulario(texto, VOC_ARTICULO)).toBe(
    'Un rubro, el rubro y todos los rubros de Artículos; {PRODUCTOS} {nombre} {constructor}',
  );
  expect(conVocabulario(texto, VOC_PRODUCTO)).toBe(
    'Una categoría, la categoría y todas las categorías de Productos; {PRODUCTOS} {nombre} {constructor}',
  );
});
