/*
 * Checks the stock valuation from the raw totals to the cells of the finished workbook. A fixture
 * shop, used by the first and last tests, mixes sizes below zero, a variant with its own price,
 * goods sold by weight and products whose stock must be ignored. The middle test uses an empty
 * shop that holds only vehicles. Amounts are in centavos in the valuation and in pesos in the
 * rows, so 6167 in one appears as 61.67 in the other.
 */
import { expect, test } from 'vitest';
import { baseConDueno, causa, producto, TODAS, unica } from '#pruebas/catalogo.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { leerXlsx } from '../archivos/planilla/index.ts';
import { guardarAjuste } from '../nucleo/ajustes.ts';
import { moverStock } from './stock.ts';
import { filasValuacion, libroValuacion, valuacionDelComercio, valuarStock } from './valuacion.ts';

function comercio() {
  const db = baseConDueno();
  const remera = producto(db, 'Remera', {
    marca: 'Sur',
    categoriaNueva: 'Ropa',
    proveedorNuevo: 'Textil',
    costoCentavos: 1000,
    precioCentavos: 2000,
    variantes: [{ talle: 'M', stock: 5 }, { talle: 'L' }, { talle: 'XL', stock: 1 }],
  });
  const [, talleL, talleXL] = remera.variantes;
  if (!talleL || !talleXL) throw new Error('Faltan talles');
  // L goes to -2, so Remera counts in `negativos`, yet its stock stays 5 + 0 + 1 = 6 and not 4.
  moverStock(db, talleL.id, -2, causa('venta'));
  // Only XL has a price of its own: Remera sells for 5 × 2000 + 1 × 2500 = 12,500.
  ejecutar(db, sql`UPDATE variantes SET precio_centavos = 2500 WHERE id = ${talleXL.id}`);
  // Half a kilo at 333 is 166.5, which rounds to 167. With a price of zero it is the one product
  // in `sinPrecio`.
  const queso = producto(db, 'queso', {
    unidad: 'kg',
    costoCentavos: 333,
    precioCentavos: 0,
    stockInicial: 0.5,
  });
  // A brand of blanks counts as no brand, so queso shares a group with Cola.
  ejecutar(db, sql`UPDATE productos SET marca = '  ' WHERE id = ${queso.id}`);
  const cola = producto(db, 'Cola', { precioCentavos: 150, stockInicial: 2 });
  const agotado = producto(db, 'Agotado', { costoCentavos: 100 });
  // At -3 it adds to `negativos` but not to `articulos`, nor to the amounts.
  moverStock(db, unica(agotado), -3, causa('venta'));

  // Their stock is in what they are made of, or nowhere.
  producto(db, 'Pack', { packVarianteId: unica(cola), packCantidad: 6, costoCentavos: 100 });
  producto(db, 'Kit', { kit: [{ varianteId: unica(cola), cantidad: 1 }] });
  producto(db, 'Servicio', { controlaStock: false, costoCentavos: 100 });
  // Picks the pack, the kit and the service by their ids, so they have to be created after
  // Agotado. The 9 units written on their variants must not show up in any total.
  ejecutar(db, sql`UPDATE variantes SET stock = 9 WHERE producto_id > ${agotado.id}`);
  return db;
}

test('the stock is worth what there is of it; what is below zero takes nothing away', () => {
  const db = comercio();
  const valuacion = valuarStock(db, 'marca', new Set(), 'Sin marca');
  expect(valuacion).toEqual({
    por: 'marca',
    total: {
      nombre: 'Total',
      articulos: 3,
      costoCentavos: 6167,
      ventaCentavos: 12_800,
      gananciaCentavos: 6633,
    },
    grupos: [
      { nombre: 'Sur', articulos: 1, costoCentavos: 6000, ventaCentavos: 12_500 },
      { nombre: 'Sin marca', articulos: 2, costoCentavos: 167, ventaCentavos: 300 },
    ],
    sinCosto: 1,
    sinPrecio: 1,
    negativos: 2,
    mayores: [
      expect.objectContaining({ nombre: 'Remera', stock: 6, unidad: 'u', costoCentavos: 6000 }),
      expect.objectContaining({ nombre: 'queso', stock: 0.5, unidad: 'kg', costoCentavos: 167 }),
      expect.objectContaining({ nombre: 'Cola', costoCentavos: 0, ventaCentavos: 300 }),
    ],
  });
  // No products are passed, so they are read again. The rows go by name whatever the capitals, not
  // by cost, and Agotado has none.
  expect(filasValuacion(db, valuacion, 'Marca').detalle).toEqual([
    ['Producto', 'Categoría', 'Proveedor', 'Stock', 'Costo por unidad', 'Al costo', 'A precio de venta'],
    ['Cola', null, null, 2, 0, 0, 3],
    ['queso', null, null, 0.5, 3.33, 1.67, 0],
    ['Remera', 'Ropa', 'Textil', 6, 10, 60, 125],
  ]);
});

test('an agency sees the vehicles it has, each currency by itself', () => {
  const db = baseConDueno();
  const unidades = [
    [1, 'USD', 'disponible'],
    [2, 'ARS', 'preparacion'],
    [3, 'ARS', 'reservada'],
    [4, 'ARS', 'vendida'],
  ] as const;
  // Each vehicle, the one in dollars too, gets an expense of 50 in pesos.
  for (const [id, moneda, estado] of unidades) {
    ejecutar(
      db,
      sql`INSERT INTO unidades (id, marca, modelo, moneda, costo_centavos, precio_centavos, estado, ingreso, creado, actualizado)
          VALUES (${id}, '', '', ${moneda}, 1000, 1500, ${estado}, '', '', '')`,
    );
    ejecutar(
      db,
      sql`INSERT INTO unidad_gastos (unidad_id, fecha, detalle, moneda, importe_centavos, creado)
          VALUES (${id}, '', '', 'ARS', 50, '')`,
    );
  }
  const valuacion = valuarStock(db, 'categoria', TODAS, 'Sin categoría');
  // In pesos 2 × (1000 + 50) = 2100, without the sold one. The dollar vehicle stays at 1000, as
  // its expense is in pesos.
  expect(valuacion.unidades).toEqual([
    { moneda: 'ARS', cantidad: 2, costoCentavos: 2100, ventaCentavos: 3000 },
    { moneda: 'USD', cantidad: 1, costoCentavos: 1000, ventaCentavos: 1500 },
  ]);
  expect(filasValuacion(db, valuacion, 'Categoría').resumen.slice(1)).toEqual([
    ['Total', 0, 0, 0, 0],
    ['Unidades en pesos', 2, 21, 30, 9],
    ['Unidades en dólares', 1, 10, 15, 5],
  ]);
});

test('the shop reads it in its own words', async () => {
  const db = comercio();
  guardarAjuste(db, 'rubro', 'ferreteria');
  // An unknown grouping falls back to the category, which this trade calls "rubro".
  expect((await valuacionDelComercio(db, 'otra cosa')).grupos.map((g) => g.nombre)).toEqual([
    'Ropa',
    'Sin rubro',
  ]);
  expect((await valuacionDelComercio(db, 'proveedor')).grupos.map((g) => g.nombre)).toEqual([
    'Textil',
    'Sin proveedor',
  ]);
  // Ropa comes first because it costs more: 60 against 1.67.
  expect(await leerXlsx(await libroValuacion(db, undefined))).toEqual([
    ['Rubro', 'Artículos con stock', 'Al costo', 'A precio de venta', 'Ganancia posible'],
    ['Ropa', 1, 60, 125, 65],
    ['Sin rubro', 2, 1.67, 3, 1.33],
    ['Total', 3, 61.67, 128, 66.33],
  ]);
});
