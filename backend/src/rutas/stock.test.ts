/*
 * Sends stock quantities beyond a billion either way to the routes that write them, and checks
 * that a row which already holds an absurd number can still be sold, adjusted and counted. Tests
 * start from `comercio`, which opens a shop with one product of stock 10 and a count already
 * begun, so the ids 1 in the paths name rows that exist. Numbers that the routes refuse are put in
 * with SQL, and what came of them is read back from the database.
 */
import { expect, test } from 'vitest';
import { producto, unica } from '#pruebas/catalogo.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import type { Rubro } from '#shared/rubros.ts';
import { ejecutar, filas, sql } from '../db/sql.ts';
import { leerStock } from '../lib/catalogo/stock.ts';

/**
 * The last quantity accepted, with either sign: 1,000,000,000 goes in, 1,000,000,001 is refused.
 */
const MAXIMO = 1_000_000_000;
/**
 * Thirteen digits, well over 7,000 times `MAXIMO`.
 */
const CODIGO_DE_BARRAS = 7_790_895_000_997;

async function comercio(rubro: Rubro = 'supermercado') {
  const { db, dueno } = await comercioDePrueba(rubro);
  const queso = producto(db, 'Queso', { unidad: 'kg', precioCentavos: 1000, stockInicial: 10 });
  const recuento = `/recuentos/${(await dueno.post('/recuentos')).cuerpo.id}`;
  return { db, dueno, varianteId: unica(queso), recuento };
}

const revisar = (que: string) => `Revisá ${que}: tiene que ser un número igual o mayor a cero.`;
const lote = (cantidad: unknown) => ({ vencimiento: '2031-05-01', cantidad });
const talle = (stock: unknown) => ({ variantes: [{ talle: 'M', stock }] });

// Each row gives the path, the sentence expected, the trade and a function that puts the number
// where that route reads it. The row for `cargar` sends a good line before the bad one, so one bad
// line has to refuse the whole load.
test.each<[string, string, Rubro, (n: unknown) => object]>([
  ['/productos', revisar('el stock'), 'kiosco', (n) => ({ stockInicial: n })],
  ['/productos', revisar('el stock'), 'ropa', talle],
  ['/productos/1', revisar('el stock'), 'ropa', talle],
  ['/productos', revisar('el stock mínimo'), 'kiosco', (n) => ({ stockMinimo: n })],
  ['/productos', revisar('la cantidad del lote'), 'kiosco', (n) => ({ lotes: [lote(n)] })],
  [
    '/productos',
    'Escribí cuántas unidades trae el pack.',
    'kiosco',
    (n) => ({ packVarianteId: 1, packCantidad: n }),
  ],
  ['/productos/variantes/1/lotes', revisar('la cantidad'), 'kiosco', lote],
  [
    '/productos/variantes/1/ajuste',
    'Revisá la cantidad: tiene que ser un número.',
    'kiosco',
    (n) => ({ stock: n }),
  ],
  ['/recuentos/1/contar', 'Revisá la cantidad.', 'kiosco', (n) => ({ varianteId: 1, cantidad: n })],
  [
    '/recuentos/1/cargar',
    'Revisá la cantidad.',
    'kiosco',
    (n) => ({ renglones: [1, n].map((cantidad) => ({ varianteId: 1, cantidad })) }),
  ],
])('%s answers more stock than a shop could have with "%s"', async (camino, frase, rubro, datos) => {
  const { db, dueno } = await comercio(rubro);
  const escribir = camino === '/productos/1' ? dueno.patch : dueno.post;
  // One past each end, a long number sent as text, a finite number near the top of what a double
  // holds, and 400 nines, which become Infinity once converted.
  for (const numero of [MAXIMO + 1, -MAXIMO - 1, String(CODIGO_DE_BARRAS), 1e308, '9'.repeat(400)]) {
    // The name goes along to every route, so that a product is never refused for lacking one.
    const { estado, cuerpo } = await escribir(camino, { nombre: 'Pan', ...datos(numero) });
    expect([estado, cuerpo.error?.mensaje], String(numero)).toEqual([400, frase]);
  }
  // One row, still at 10: the refused requests neither changed the stock nor left a new product
  // behind.
  expect(filas(db, sql`SELECT stock FROM variantes`)).toEqual([{ stock: 10 }]);
});

test('an adjustment and the passes of a count reach the limit, and no further', async () => {
  const { db, dueno, varianteId, recuento } = await comercio();
  for (const stock of [MAXIMO, -MAXIMO]) {
    expect((await dueno.post(`/productos/variantes/${varianteId}/ajuste`, { stock })).cuerpo).toEqual({
      stock,
    });
  }
  // A pass without `cantidad` adds one to what was counted.
  const pasar = () => dueno.post(`${recuento}/contar`, { varianteId });
  // Creates the row of the count, without which the UPDATE below would touch nothing. From `MAXIMO
  // - 1` the next pass reaches the limit and the one after it is refused.
  await pasar();
  ejecutar(db, sql`UPDATE recuento_items SET contado = ${MAXIMO - 1}`);
  expect((await pasar()).cuerpo.contado).toBe(MAXIMO);
  expect((await pasar()).cuerpo.error.mensaje).toBe('Revisá la cantidad.');
});

test.each([CODIGO_DE_BARRAS * 10, 1e300, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY])(
  'with a stock of %d stored, the article sells, and an adjustment or a count puts it right',
  async (absurdo) => {
    const { db, dueno, varianteId, recuento } = await comercio();
    // Reads the stock between applying and undoing. The undo lets the following case use the same
    // count again.
    const aplicar = async (datos: object) => {
      const aplicado = await dueno.post(`${recuento}/aplicar`, datos);
      const queda = leerStock(db, varianteId);
      expect((await dueno.deshacer(aplicado.cambio)).estado).toBe(200);
      return queda;
    };
    // Returns a function, so that the table below holds steps that run only after the absurd stock
    // is written.
    const ajustar = (stock: number) => async () => {
      await dueno.post(`/productos/variantes/${varianteId}/ajuste`, { stock });
      return leerStock(db, varianteId);
    };
    const contar = async () => {
      await dueno.post(`${recuento}/contar`, { varianteId, cantidad: 2.345 });
      return aplicar({});
    };
    const vender = async () => (await dueno.post('/ventas', { items: [{ varianteId, cantidad: 1 }] })).estado;

    // Zeroing what was not counted has to come before `contar`: once the article has a counted
    // quantity it would no longer be set to 0.
    for (const [hacer, resultado] of [
      [vender, 201],
      [ajustar(1.234), 1.234],
      [ajustar(0), 0],
      [() => aplicar({ sinContarEnCero: true }), 0],
      [contar, 2.345],
    ] as const) {
      ejecutar(db, sql`UPDATE variantes SET stock = ${absurdo}`);
      expect(await hacer()).toBe(resultado);
      // Also holds after an undo, which had an infinite stock to go back to, and after a sale,
      // where Infinity minus 1 would still be Infinity.
      expect(Number.isFinite(leerStock(db, varianteId))).toBe(true);
    }
  },
);
