/*
 * Checks what crearDesdeCaja does with a code typed or scanned at the till: return the active
 * product that has it, bring back one that was switched off, or create a new one. The cases also
 * cover which codes are worth keeping, and that refused input leaves no product behind.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { columna, dato, sql } from '../../../db/sql.ts';
import { crearDesdeCaja, type DatosDesdeCaja } from './desdeCaja.ts';
import { cambiarActivo } from './guardar.ts';

test('what the catalogue does not know is sold at once and completed later', () => {
  const db = baseConDueno();
  // The input is untidy on purpose: spaces are trimmed, the fraction of a centavo goes, and a unit
  // that doesn't exist becomes 'u'.
  const ficha = crearDesdeCaja(
    db,
    {
      codigo: ' 7791234567898 ',
      nombre: ' Pila AA ',
      precioCentavos: 150_000.4,
      categoria: ' Pilas ',
      unidad: 'docena',
    },
    AUTOR,
    TODAS,
  );
  expect(ficha).toMatchObject({
    nombre: 'Pila AA',
    precioCentavos: 150_000,
    categoria: 'Pilas',
    unidad: 'u',
    codigo: '7791234567898',
    controlaStock: false,
    paraCompletar: true,
  });
  // Scanned again before anybody completed it: the same one, whatever else was typed.
  expect(crearDesdeCaja(db, { codigo: '7791234567898', nombre: 'Otra' }, AUTOR, TODAS)).toEqual(ficha);
});

// 'A1' is shorter than three characters and 'pila' has no digit, while 'pila aa 2' has both the
// length and the digit but not the alphabet of a code. The product is created all the same, just
// without a code.
test.each([
  ['A1', null],
  ['pila', null],
  ['pila aa 2', null],
  ['P-100', 'P-100'],
  // 1.234 kg of the article 00123, as the scale prints it.
  ['2000123012346', null],
])('%s typed at the till gives the code %s', (codigo, guardado) => {
  const ficha = crearDesdeCaja(baseConDueno(), { codigo, nombre: 'Pila', precioCentavos: 1 }, AUTOR, TODAS);
  expect(ficha.codigo).toBe(guardado);
});

test('a product that was switched off comes back at the price of today', () => {
  const db = baseConDueno();
  const datos = { precioCentavos: 100, stockInicial: 3, codigos: [{ codigo: '500' }] };
  const { id } = producto(db, 'Turrón', datos);
  cambiarActivo(db, id, false, AUTOR);

  // The price is read before the transaction starts, so the product is still switched off for the
  // next call.
  expect(() => crearDesdeCaja(db, { codigo: '500', nombre: 'x' }, AUTOR, TODAS)).toThrow(
    'Escribí el precio.',
  );
  // A name of one letter doesn't replace the old one, so 'Turrón' stays; a longer one would.
  expect(crearDesdeCaja(db, { codigo: '500', nombre: 'x', precioCentavos: 250 }, AUTOR, TODAS)).toMatchObject(
    {
      id,
      nombre: 'Turrón',
      precioCentavos: 250,
      stock: 3,
      activo: true,
      controlaStock: true,
      paraCompletar: true,
    },
  );
  // Newest first: the product is recovered before its price is changed.
  expect(columna(db, sql`SELECT descripcion FROM auditoria ORDER BY id DESC LIMIT 2`)).toEqual([
    'Turrón: cambió precio de venta',
    'Recuperó Turrón',
  ]);
});

test('a pack that was switched off comes back with what is inside', () => {
  const db = baseConDueno();
  const lata = producto(db, 'Lata', { stockInicial: 12 });
  const pack = producto(db, 'Pack x 6', { packVarianteId: unica(lata), packCantidad: 6 });
  const caja = producto(db, 'Caja', {
    packVarianteId: unica(pack),
    packCantidad: 4,
    codigos: [{ codigo: '500' }],
  });
  // From the outside in, because a product that another active one is sold from can't be switched
  // off.
  for (const { id } of [caja, pack, lata]) cambiarActivo(db, id, false, AUTOR);

  // Recovery goes the other way, from the can to the box, and marks each of them to be completed.
  expect(crearDesdeCaja(db, { codigo: '500', precioCentavos: 900 }, AUTOR, TODAS)).toMatchObject({
    id: caja.id,
    activo: true,
  });
  expect(
    columna(db, sql`SELECT nombre FROM productos WHERE activo = 1 AND para_completar = 1 ORDER BY id`),
  ).toEqual(['Lata', 'Pack x 6', 'Caja']);
});

test.each<[DatosDesdeCaja, string]>([
  [{ nombre: 'Pila' }, 'Escribí el precio.'],
  [{ nombre: 'Pila', precioCentavos: 0.4 }, 'Escribí el precio.'],
  [{ nombre: ' ', precioCentavos: 100 }, 'Escribí el nombre del {producto}.'],
  [{ nombre: 'Pila', precioCentavos: 100, categoria: 'x' }, 'Escribí el nombre de la categoría.'],
])('%o is refused and leaves nothing', (entrada, mensaje) => {
  // The price is refused before the transaction, the name and the category only inside it, so the
  // count also shows that nothing stays from there.
  const db = baseConDueno();
  expect(() => crearDesdeCaja(db, entrada, AUTOR, TODAS)).toThrow(mensaje);
  expect(dato(db, sql`SELECT COUNT(*) FROM productos`)).toBe(0);
});
