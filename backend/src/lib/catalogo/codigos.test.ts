/*
 * Checks how written codes are cleaned, how a scan leads to a product and its size, and how
 * suppliers get their numbers. The tests that need data start from a database of their own, fill
 * it through the same functions that the shop uses and read the result back with leerCodigo or
 * SQL. The set of functions that is passed along decides whether the rules of the weighing scale
 * apply: TODAS turns them on, an empty set leaves them out.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, causa, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { columna, dato, ejecutar, sql } from '../../db/sql.ts';
import { obtenerOCrearProveedor } from './catalogos.ts';
import { limpiarCodigos, ponerCodigo } from './codigos.ts';
import { crearDesdeCaja } from './productos/desdeCaja.ts';
import { modificarProducto } from './productos/guardar.ts';
import { leerCodigo } from './productos/leerCodigo.ts';
import { moverStock } from './stock.ts';

test('a list of codes keeps each code once, with a kind that the shop uses', () => {
  // The first 779 wins once its spaces are trimmed, so its kind stays proveedor and the later
  // barras is dropped. A kind that esTipoCodigo doesn't know becomes barras, and an empty code is
  // skipped without an error.
  const escritos = [
    { codigo: ' 779 ', tipo: 'proveedor' },
    { codigo: '779', tipo: 'barras' },
    { codigo: 'AB-1.x_2', tipo: 'inventado' },
    { codigo: '' },
    { codigo: '01234', tipo: 'balanza' },
    'suelto',
  ];
  const sinBalanza = [
    { codigo: '779', tipo: 'proveedor' },
    { codigo: 'AB-1.x_2', tipo: 'barras' },
  ];
  // Without the function, a scale's code is left out altogether instead of being kept as barras.
  expect(limpiarCodigos(escritos, new Set())).toEqual(sinBalanza);
  expect(limpiarCodigos(escritos, TODAS)).toEqual([...sinBalanza, { codigo: '01234', tipo: 'balanza' }]);
});

// ALFABETO_CODIGO takes up to 40 characters, so 41 is the first length that fails.
test.each(['con espacio', 'ñandú', 'x'.repeat(41), "a'b"])('the code %s is refused', (codigo) => {
  expect(() => limpiarCodigos([{ codigo }], TODAS)).toThrow(
    `El código "${codigo.slice(0, 20)}" tiene caracteres raros.`,
  );
});

test('a scan finds the product of a label, with or without leading zeros, then that of the whole code', () => {
  const db = baseConDueno();
  const queso = producto(db, 'Queso', { unidad: 'kg', codigos: [{ codigo: '1234', tipo: 'balanza' }] });
  const entero = producto(db, 'Oferta', { codigos: [{ codigo: '2099999010001' }] });
  const leer = (codigo: string, funciones = TODAS) => {
    const { producto: leido, balanza } = leerCodigo(db, codigo, funciones);
    return [leido?.id, balanza && 'cantidad' in balanza ? balanza.cantidad : undefined];
  };
  // The label holds article 01234 and 01500 grams: without its zero the number is the stored 1234,
  // and the grams become 1.5 kg.
  expect(leer('2001234015004')).toEqual([queso.id, 1.5]);
  // No article 99999 exists, so the same digits count as a code of their own, without a quantity.
  expect(leer('2099999010001')).toEqual([entero.id, undefined]);
  expect(leer('2001234015004', new Set())).toEqual([undefined, undefined]);
  expect(leer('1234')).toEqual([queso.id, undefined]);
});

test('a scale prints 00715 for what was loaded as 715, whatever kind of code somebody made of it', () => {
  const db = baseConDueno();
  // The kind is not balanza, but being sold by kg is enough for quienEsEnLaBalanza to accept it.
  const jamon = producto(db, 'Jamón', { unidad: 'kg', codigos: [{ codigo: '715', tipo: 'interno' }] });
  expect(leerCodigo(db, '2000715012501', TODAS)).toMatchObject({
    producto: { id: jamon.id },
    balanza: { cantidad: 1.25 },
  });
  // And people type 716 for what its label made at the till.
  const queso = producto(db, 'Queso', { unidad: 'kg', codigos: [{ codigo: '00716' }] });
  expect(leerCodigo(db, '716', TODAS).producto?.id).toBe(queso.id);
  expect(leerCodigo(db, '716', new Set()).producto).toBeNull();
});

test("a scale's label is no packet that has its number, and the till can load the one that it means", () => {
  const db = baseConDueno();
  // Neither packet is sold by weight or has a code of kind balanza, so the label for article 00015
  // must find nothing.
  producto(db, 'Arroz', { codigos: [{ codigo: '15' }] });
  producto(db, 'Fideos', { codigos: [{ codigo: '00015' }] });
  const leer = (codigo: string) => leerCodigo(db, codigo, TODAS).producto?.nombre;
  expect([leer('2000015012508'), leer('15'), leer('00015')]).toEqual([undefined, 'Arroz', 'Fideos']);

  // Also what it sells by the piece.
  const nuevo = { nombre: 'Chipá', precioCentavos: 100, codigo: '00015', deBalanza: true };
  // Both 00015 and 15 are taken here, so the first spelling that numeroLibre finds free is 015.
  // The label still gets there, because quienEsEnLaBalanza looks for every padding of the number.
  const { id } = crearDesdeCaja(db, nuevo, AUTOR, TODAS);
  expect([leer('2000015012508'), leer('15'), leer('00015')]).toEqual(['Chipá', 'Arroz', 'Fideos']);
  expect(crearDesdeCaja(db, nuevo, AUTOR, TODAS).id).toBe(id);
});

test('a code says a size only where it is of that size alone', () => {
  const db = baseConDueno();
  const remera = producto(db, 'Remera', { codigos: [{ codigo: '779' }], stockInicial: 2 });
  const dice = (codigo: string) => leerCodigo(db, codigo, TODAS).varianteId;
  const agregar = (talle: string) =>
    modificarProducto(db, remera.id, { variantes: [{ talle }] }, AUTOR, TODAS).variantes.at(-1)?.id ?? 0;
  expect(dice('779')).toBe(unica(remera));

  // Of what was there before it came in sizes, some is left.
  const s = agregar('S');
  expect(dice('779')).toBeNull();
  // The 2 without a size go to -1. At zero or less nothing unsized is left to confuse with S, the
  // only size, so the code can mean it.
  moverStock(db, unica(remera), -3, causa('ajuste'));
  expect(dice('779')).toBe(s);
  agregar('M');
  expect(dice('779')).toBeNull();
  // This code hangs on the variant S itself, so a second size doesn't make it ambiguous.
  ejecutar(db, sql`INSERT INTO codigos (variante_id, codigo, creado) VALUES (${s}, 'R-S', '')`);
  expect(dice('R-S')).toBe(s);
});

test('suppliers get the next number, or the one that was typed if nobody has it', () => {
  const db = baseConDueno();
  const [a = 0, b = 0, c = 0] = ['Norte', 'Sur', 'Este'].map((n) => obtenerOCrearProveedor(db, n, AUTOR));
  const numeros = () => columna<string>(db, sql`SELECT codigo FROM proveedores ORDER BY id`);
  expect(numeros()).toEqual(['1000', '1001', '1002']);

  ponerCodigo(db, 'proveedores', a, ' c-0045 ');
  ponerCodigo(db, 'proveedores', b, '1045');
  // Left empty, it gets the number after the 1045 that was just typed for another supplier.
  ponerCodigo(db, 'proveedores', c, '');
  expect(numeros()).toEqual(['C-0045', '1045', '1046']);

  expect(() => ponerCodigo(db, 'proveedores', c, 'C-0045')).toThrow('El número C-0045 ya es de Norte.');
  expect(() => ponerCodigo(db, 'proveedores', c, '-1')).toThrow('Revisá el número.');
  // Only rows in use hold their number, so switching Norte off frees C-0045.
  ejecutar(db, sql`UPDATE proveedores SET activo = 0 WHERE id = ${a}`);
  ponerCodigo(db, 'proveedores', c, 'C-0045');
  expect(dato(db, sql`SELECT codigo FROM proveedores WHERE id = ${c}`)).toBe('C-0045');
});
