/*
 * Checks what the product search finds, and in which order, against small catalogues built for
 * each test. The first test compares whole lists of results, while the next two look only at the
 * first result, among names chosen to be easily confused. The rest check that the search follows
 * renames and deactivations in its own database, and that `casiIgual` allows a single typing
 * error.
 */
import { expect, test } from 'vitest';
import { AUTOR, baseConDueno, producto, TODAS } from '#pruebas/catalogo.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import { buscarIds, casiIgual } from './busqueda.ts';
import { cambiarActivo, modificarProducto } from './productos/guardar.ts';

test('people find products by whatever they type', () => {
  const db = baseConDueno();
  const cola = producto(db, 'Gaseosa cola 1,5 L', { marca: 'Pampa', codigos: [{ codigo: 'AB-77.9' }] }).id;
  // Each searchable word sits in a different place: category, supplier, variant and attribute. A
  // query such as 'algodon sur' has to join two of them.
  const remera = producto(db, 'Remera Ñandú', {
    categoriaNueva: 'Algodón peinado',
    proveedorNuevo: 'Textil Sur',
    variantes: [{ talle: 'XL', color: 'Turquesa' }],
    atributos: { Cuello: 'redondo' },
  }).id;
  const otra = producto(db, 'Cola vinílica').id;
  const queso = producto(db, 'Queso', { unidad: 'kg', codigos: [{ codigo: '715' }] }).id;
  guardarAjuste(db, 'rubro', 'kiosco');

  // Lists are compared in order. For 'cola', the article whose name starts with it comes before
  // the one that has it in the middle. Text that is empty or only signs finds nothing, rather than
  // everything.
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
  // The limit must cut after sorting, so the one result kept is the best.
  expect(buscarIds(db, 'cola', 1)).toEqual([otra]);
});

test('a whole name finds its article, however its measure is written and whatever the others are numbered', () => {
  const db = baseConDueno();
  const nombres = [
    ...['Llave de paso 2"', 'Llave de paso 1 1/2"', 'Llave de paso 1/2"', 'Llave de paso 1"'],
    ...['Mecha 8 mm', 'Mecha 10 mm', 'Mecha widia 10 mm', 'Mecha 1 mm'],
    ...['Caño 20 x 25', 'Caño estructural 20 x 20', 'Cable 1x2,5', 'Cable 2x1,5', 'Cable 5x2,1'],
    ...[
      'Reducción 3/4 x 1/2',
      'Reducción 1/2 x 3/4',
      'TORNILLO FIX 4X50',
      'TORNILLO FIX 4X40',
      'Bulón M8 x 40',
    ],
  ];
  // These codes run from 1001 on, so all of them begin with 10. Typing 'mecha 10' must still find
  // the 10 mm bit and not whatever a code happens to match.
  const codigo = (i: number) => ({ codigo: String(1001 + i), tipo: 'interno' });
  const ids = nombres.map((nombre, i) => producto(db, nombre, { codigos: [codigo(i)] }).id);

  // First each article is looked up by its own name, in lower case and without the inch sign. Then
  // come looser spellings, with spaces, a point for the comma or words left out.
  for (const [escrito, nombre] of [
    ...nombres.map((nombre) => [nombre.replace('"', '').toLowerCase(), nombre] as const),
    ['mecha 10', 'Mecha 10 mm'],
    ['caño 20 x 20', 'Caño estructural 20 x 20'],
    ['cable 2 x 1.5', 'Cable 2x1,5'],
    ['tornillo 4 x 40', 'TORNILLO FIX 4X40'],
    ['torn 4x40', 'TORNILLO FIX 4X40'],
    ['bulon m 8x40', 'Bulón M8 x 40'],
    ['1003', 'Llave de paso 1/2"'],
    // With a wrong key, too.
    ['llabe de paso 1/2', 'Llave de paso 1/2"'],
  ] as const) {
    // When nothing is found, 0 stands in for the id, no name matches it and the comparison fails.
    // The typed text is on both sides so that a failure shows which query it was.
    expect([escrito, nombres[ids.indexOf(buscarIds(db, escrito)[0] ?? 0)]]).toEqual([escrito, nombre]);
  }
});

test('customers are understood as they ask, and get the thing itself before what is made of it', () => {
  const db = baseConDueno();
  const nombres = [
    ...[
      'Alfajor de arroz',
      'Arroz largo fino 1 kg',
      'Leche chocolatada',
      'Yerba mate 1 kg',
      'Yerba mate 500 g',
    ],
    ...[
      'CABLE 2X1,5',
      'Cable unipolar 1,5 mm negro',
      'Caño 20x20',
      'Caño 20 de agua',
      'Codo 63',
      'Codo de 63',
    ],
    ...[
      'Pincel N.º 10',
      'Luz de emergencia',
      'Tornillo 4 x 50',
      'Tornillo 5 x 60',
      'Tornillo 60 x 5',
      'Tornillo 3 x 1 1/2',
      'Tornillo 1/2 x 2',
      'Pico manguera',
      'Manguera 1/2 x 25 m',
      'Crema dental',
      'Crema manos',
    ],
    ...['Tornillo autoperforante 40', 'Tornillo punta fina 4 x 40', 'Cable 2x2,5', 'Cable unipolar 2,5'],
    ...['Vinagre de alcohol 500 ml', 'Alcohol 70 500 ml', 'Cupla 1 x 1/2', 'Cupla 1 1/2'],
  ];
  const ids = nombres.map((nombre) => producto(db, nombre).id);
  const categoriaNueva = 'Remeras y pantalones';
  const variantes = [{ talle: 'M', color: 'Negro' }];
  // `ids` and `nombres` are matched by position, so these names must be added below in the same
  // order as their ids here.
  for (const nombre of ['Top', 'Remera lisa', 'Pantalón cargo recto'])
    ids.push(producto(db, nombre, { variantes, categoriaNueva }).id);
  nombres.push('Top', 'Remera lisa', 'Pantalón cargo recto');

  // Small words decide only between near equals: 'codo de 63' and 'codo 63' each find their own
  // article, while 'yerba de 500' finds one without 'de'. A lone measure prefers the article that
  // has just that one: 'cable 1,5' gives the single-core cable, not the 2X1,5.
  for (const [escrito, nombre] of [
    ['arroz', 'Arroz largo fino 1 kg'],
    ['manguera', 'Manguera 1/2 x 25 m'],
    ['yerba de 500', 'Yerba mate 500 g'],
    ['yerba del 1', 'Yerba mate 1 kg'],
    ['codo de 63', 'Codo de 63'],
    ['codo 63', 'Codo 63'],
    ['crema de', 'Crema dental'],
    ['cable 1,5', 'Cable unipolar 1,5 mm negro'],
    ['cable de 1.5', 'Cable unipolar 1,5 mm negro'],
    ['cable 2 x 1,5', 'CABLE 2X1,5'],
    ['caño 20', 'Caño 20 de agua'],
    ['tornillo 4 40', 'Tornillo punta fina 4 x 40'],
    ['cable 2 2,5', 'Cable 2x2,5'],
    ['cable 2,5', 'Cable unipolar 2,5'],
    ['alcohol 500', 'Alcohol 70 500 ml'],
    ['cupla 1 1/2', 'Cupla 1 1/2'],
    // A screw is asked for by how thick it is.
    ['tornillo 5', 'Tornillo 5 x 60'],
    ['tornillo 1/2', 'Tornillo 1/2 x 2'],
    ['tornillo de 60 x 5', 'Tornillo 60 x 5'],
    ['pinceles', 'Pincel N.º 10'],
    ['luces', 'Luz de emergencia'],
    ['remera lisa talle m', 'Remera lisa'],
    ['remeras negras talle m', 'Remera lisa'],
    // Its category has that word too.
    ['pantalones', 'Pantalón cargo recto'],
  ] as const) {
    expect([escrito, nombres[ids.indexOf(buscarIds(db, escrito)[0] ?? 0)]]).toEqual([escrito, nombre]);
  }
});

test('the search follows every change, in each database by itself', () => {
  const db = baseConDueno();
  const copia = baseConDueno();
  const { id } = producto(db, 'Martillo', { codigos: [{ codigo: '500' }] });
  producto(copia, 'Destornillador');
  // 'martilo' lacks one letter, so this goes through the tolerance for typing errors. The copy,
  // which has no hammer, must find nothing, or the two databases would be sharing what they know.
  expect([buscarIds(db, 'martilo'), buscarIds(copia, 'martilo')]).toEqual([[id], []]);

  modificarProducto(db, id, { nombre: 'Maza' }, AUTOR, TODAS);
  // A rename must drop the old word as well as add the new one.
  expect([buscarIds(db, 'martilo'), buscarIds(db, 'mazza')]).toEqual([[], [id]]);
  cambiarActivo(db, id, false, AUTOR);
  // Once inactive, the article is found neither by its name nor by its exact code.
  expect([buscarIds(db, 'mazza'), buscarIds(db, '500')]).toEqual([[], []]);
});

// The accepted pairs are the same word and one with a letter missing, doubled, replaced or swapped
// with its neighbour. 'qeus' has two errors, a swap and a missing letter, and is refused.
test.each([
  ['queso', 'queso', true],
  ['queso', 'qeso', true],
  ['queso', 'quesso', true],
  ['queso', 'quezo', true],
  ['queso', 'qeuso', true],
  ['queso', 'qeus', false],
  ['queso', 'quesitos', false],
])('%s ~ %s: %s', (a, b, igual) => {
  // Compared both ways, because a missing letter seen from one side is an extra letter seen from
  // the other.
  expect([casiIgual(a, b), casiIgual(b, a)]).toEqual([igual, igual]);
});
