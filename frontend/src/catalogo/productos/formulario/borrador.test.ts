/*
 * Checks which request comes out of a form: the changed fields for a product being edited, where
 * the stock goes for a new one, and how much stays without a size or colour while new cells are
 * loaded. Each table starts from a full draft and lays a few changes over it, so a row shows only
 * what matters to it.
 */
import { expect, test } from 'vitest';
import { type Borrador, datosDeAlta, datosDeCambio, sinSuTalle, VACIO } from './borrador.ts';

/**
 * Its grid is S and M in blue, so a third size adds exactly one cell.
 */
const REMERA: Borrador = {
  ...VACIO,
  nombre: 'Remera',
  precioCentavos: 90_000,
  precios: { 2: 80_000 },
  talles: ['S', 'M'],
  colores: ['Azul'],
};
const GASEOSA = { varianteId: 7, nombre: 'Gaseosa' };
/**
 * `VACIO` keeps stock but a pack has none of its own, so turning it into `comun` also sends
 * `controlaStock: true`.
 */
const PACK: Borrador = { ...VACIO, forma: 'pack', contenido: GASEOSA, trae: 6 };

// The emptied price of list 3 sends nothing: null equals the missing price it is compared with.
// Emptying list 2 does, as 80,000 stood there.
test.each<[string, Borrador, Partial<Borrador>, object]>([
  ['nothing', REMERA, {}, {}],
  ['the brand, and not the price beside it', REMERA, { marca: 'Sur' }, { marca: 'Sur' }],
  ['an emptied list price', REMERA, { precios: { 2: null } }, { precios: { 2: null } }],
  ['a list price that was typed and emptied again', REMERA, { precios: { 2: 80_000, 3: null } }, {}],
  [
    'a new size',
    REMERA,
    { talles: ['S', 'M', 'L'] },
    { variantes: [{ talle: 'L', color: 'Azul', stock: 0, codigos: [{ codigo: '' }] }] },
  ],
  ['how many a pack holds, with what it holds', PACK, { trae: 12 }, { packVarianteId: 7, packCantidad: 12 }],
  [
    'a pack that stops being one, and how many there are of it',
    PACK,
    { forma: 'comun', stock: 8 },
    { packVarianteId: null, packCantidad: null, controlaStock: true, stockInicial: 8 },
  ],
  [
    'when what there is expires, with how many there are',
    { ...VACIO, controlaStock: false },
    { controlaStock: true, controlaVencimiento: true, lotes: [{ vencimiento: '2027-01-31', cantidad: 3 }] },
    { controlaStock: true, controlaVencimiento: true, lotes: [{ vencimiento: '2027-01-31', cantidad: 3 }] },
  ],
])('a change sends %s', (_caso, antes, cambios, cuerpo) => {
  // `toEqual` takes the whole body, so an unchanged field that slipped in would fail.
  expect(datosDeCambio({ ...antes, ...cambios }, antes)).toEqual(cuerpo);
});

test.each<[string, Partial<Borrador>, object]>([
  ['as typed', {}, { stockInicial: 5, lotes: [] }],
  ['in its lots', { controlaVencimiento: true }, { stockInicial: 0, lotes: [{ cantidad: 3 }] }],
  [
    'nowhere if it keeps none',
    { controlaStock: false, controlaVencimiento: true },
    { stockInicial: 0, lotes: [] },
  ],
  ['nowhere if it is a pack', { forma: 'pack' }, { stockInicial: 0, lotes: [] }],
])('the stock of a new product goes in %s', (_caso, cambios, cuerpo) => {
  // Both a stock of 5 and a lot of 3 are given in each case, so the result shows which one was
  // taken.
  const lotes = [{ vencimiento: '2027-01-31', cantidad: 3 }];
  // A new product sends all its fields; only these two are compared.
  expect(datosDeAlta({ ...VACIO, stock: 5, lotes, ...cambios })).toMatchObject(cuerpo);
});

const variante = (talle: string | null, color: string | null, stock: number) => ({
  ...{ id: 0, talle, color, stock, precioCentavos: null, activo: true, codigos: [] },
});

// In the second row, S needs 4: it takes 3 from `S|` and 1 from `|`. M then takes 2, which leaves
// 10 - 1 - 2 = 7.
test.each<[string, ReturnType<typeof variante>[], Record<string, number>]>([
  ['those without any', [variante(null, null, 10)], { '|': 4 }],
  ['those of its size first', [variante(null, null, 10), variante('S', null, 3)], { '|': 7, 'S|': 0 }],
  ['nothing below zero', [variante(null, null, -2)], { '|': 0 }],
])('what is loaded of a size and colour leaves of the rest, out of %s', (_, variantes, quedan) => {
  const celdas = { 'S|Azul': { stock: 4 }, 'M|Azul': { stock: 2 } };
  expect(Object.fromEntries(sinSuTalle({ ...REMERA, celdas }, { variantes }))).toEqual(quedan);
});
