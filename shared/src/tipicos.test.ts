/*
 * Checks the product lists of each type of shop and the search over them. The counts by category
 * are exact, so adding or moving a product means changing them here too.
 */
import { expect, test } from 'vitest';
import type { Rubro } from './rubros.ts';
import { articulosTipicos, buscarTipicos } from './tipicos.ts';

test('the lists have their products, each name once', () => {
  const kiosco = articulosTipicos('kiosco');
  const supermercado = articulosTipicos('supermercado');
  // The supermarket list must begin with the whole kiosk list, since the slice further down relies
  // on it to leave just the extras.
  expect(supermercado.slice(0, kiosco.length)).toEqual(kiosco);
  expect(articulosTipicos('ropa')).toEqual([]);

  expect(porCategoria(kiosco)).toEqual({
    'Bebidas u': 42,
    'Golosinas u': 28,
    'Galletitas y snacks u': 21,
    'Cigarrillos u': 7,
    'Almacén u': 15,
    'Lácteos u': 5,
    'Varios u': 15,
  });
  // The unit is part of the key, so a category sold both ways, such as Fiambrería, shows up as two
  // counts.
  expect(porCategoria(supermercado.slice(kiosco.length))).toEqual({
    'Almacén u': 59,
    'Lácteos u': 10,
    'Fiambrería kg': 7,
    'Fiambrería u': 1,
    'Frescos u': 6,
    'Carnicería kg': 18,
    'Congelados u': 6,
    'Verdulería kg': 15,
    'Verdulería u': 1,
    'Limpieza u': 23,
    'Perfumería u': 15,
    'Mascotas u': 3,
    'Bazar u': 7,
  });

  const nombres = supermercado.map((articulo) => articulo.nombre);
  expect(new Set(nombres).size).toBe(nombres.length);
  expect(nombres.filter((nombre) => nombre.length < 3 || nombre.length > 36)).toEqual([]);
});

function porCategoria(articulos: ReturnType<typeof articulosTipicos>): Record<string, number> {
  const cuenta: Record<string, number> = {};
  for (const { categoria, unidad } of articulos) {
    const clave = `${categoria} ${unidad}`;
    cuenta[clave] = (cuenta[clave] ?? 0) + 1;
  }
  return cuenta;
}

// Names that start with the first word come first, shorter ones ahead: 'Dulce de leche 400 g'
// follows every 'Leche'. Equal lengths keep the list's order, and the seventh hit is cut. Words of
// one letter are dropped, so 'g' finds nothing and the 'm' before 'moli' has no effect.
test.each<[Rubro, string, string[]]>([
  [
    'kiosco',
    'gas',
    [
      'Gaseosa cola 1,5 L',
      'Gaseosa cola 500 ml',
      'Gaseosa cola 2,25 L',
      'Gaseosa pomelo 500 ml',
      'Gaseosa pomelo 2,25 L',
      'Gaseosa naranja 500 ml',
    ],
  ],
  ['kiosco', 'cafe', ['Café molido 250 g', 'Café instantáneo 50 g']],
  ['kiosco', '  CAFÉ  m moli ', ['Café molido 250 g']],
  ['kiosco', 'ml cola', ['Gaseosa cola 500 ml', 'Gaseosa cola sin azúcar 500 ml']],
  [
    'supermercado',
    'queso',
    ['Queso sardo', 'Queso cremoso', 'Queso en barra', 'Queso rallado 40 g', 'Queso untable 290 g'],
  ],
  [
    'supermercado',
    'leche',
    [
      'Leche entera 1 L',
      'Leche descremada 1 L',
      'Leche larga vida 1 L',
      'Leche en polvo 400 g',
      'Leche chocolatada 1 L',
      'Dulce de leche 400 g',
    ],
  ],
  ['kiosco', 'g', []],
  ['supermercado', '   ', []],
  ['ropa', 'gas', []],
])('in a %s, "%s" finds %j', (rubro, escrito, nombres) => {
  expect(buscarTipicos(rubro, escrito).map((articulo) => articulo.nombre)).toEqual(nombres);
});
