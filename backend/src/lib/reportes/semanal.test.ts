/*
 * Checks which days make up last week, the summary's figures for it, and the message written from
 * those figures. Sales are inserted with chosen local dates around a clock that stands still, so
 * each one falls on a known side of a week's edge. The summary is then compared field by field or
 * as the full text a reader would get, including what is left out for lack of permission, of sales
 * or of known costs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno, producto, unica } from '#pruebas/catalogo.ts';
import { cliente } from '#pruebas/clientes.ts';
import { enCadaRespiro } from '#pruebas/respiro.ts';
import { fechaLocalISO } from '#shared/formato.ts';
import { comparacionSemanal, mensajeResumenSemanal } from '#shared/semanal.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { type Columnas, dato, ejecutar, insertar, sql } from '../../db/sql.ts';
import { lunesSemanaPasada, resumenSemanal } from './semanal.ts';

const TODO = { reportes: true, clientes: true, productos: true };

// A Wednesday: last week ran from the 9th to the 15th of March.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-18T12:00') }));
afterEach(() => void vi.useRealTimers());

/**
 * Amounts are in pesos here and become centavos on insertion. The third value is the total of the
 * whole line, the fourth the cost of one unit.
 */
type Renglon = [nombre: string, cantidad: number, totalPesos: number, costoUnitarioPesos: number];

/** Straight into the tables, at a local time of 2026. */
function venta(db: Base, cuando: string, renglones: Renglon[], mas: Columnas = {}): void {
  const subtotal = sumarPor(renglones, (r) => r[2] * 100);
  // The extra columns are spread last, so a caller can override the total or the state, or add a
  // customer or a surcharge.
  const ventaId = insertar(db, 'ventas', {
    numero: dato<number>(db, sql`SELECT COUNT(*) + 1 FROM ventas`) ?? 1,
    fecha: new Date(`2026-${cuando}`).toISOString(),
    usuario_id: AUTOR,
    subtotal_centavos: subtotal,
    total_centavos: subtotal,
    ...mas,
  });
  for (const [nombre, cantidad, total, costo] of renglones) {
    // An article is created the first time its name is used and reused afterwards. Its one id
    // serves as both variant and product, which holds only while the two numberings run in step,
    // with one variant to each product.
    const id =
      dato<number>(db, sql`SELECT id FROM productos WHERE nombre = ${nombre}`) ?? unica(producto(db, nombre));
    insertar(db, 'venta_items', {
      venta_id: ventaId,
      variante_id: id,
      producto_id: id,
      nombre,
      cantidad,
      precio_unitario_centavos: 0,
      total_centavos: total * 100,
      costo_unitario_centavos: costo * 100,
    });
  }
}

// The first and the last minute of the current week. Monday goes back 7 days and Sunday 6 + 7, and
// both land on the 9th.
test.each(['2026-03-16T00:00', '2026-03-22T23:59'])('on %s last week began on the 9th', (ahora) => {
  const lunes = lunesSemanaPasada(new Date(ahora));
  expect([fechaLocalISO(lunes), lunes.getHours()]).toEqual(['2026-03-09', 0]);
});

test('a week worked out by hand, and its message', async () => {
  const db = baseConDueno();
  // The last minute of the week before: its $ 8.000 are what the $ 10.000 are compared with, 25 %
  // more.
  venta(db, '03-08T23:59', [['Yerba', 1, 8000, 10]]);
  // $ 300 of promotions come off the profit, and the card's $ 500 are none.
  venta(db, '03-09T00:00', [['Yerba', 2, 6000, 2000]], { total_centavos: 570_000, recargo_centavos: 50_000 });
  // Sold is 6200 + 4800 - 1000. Profit leaves the $ 500 surcharge out: 9500 less a cost of 4000 +
  // 900 + 400 + 200 - 400 = 5100 gives $ 4.400.
  venta(db, '03-15T23:59', [
    ['Pan', 1.5, 1500, 600],
    ['Soda', 1, 1000, 400],
    ['Hielo', 1, 700, 200],
    // Before anybody said what it costs.
    ['Hielo', 1, 1600, 0],
  ]);
  // The returned soda lowers the week's sales and cost, yet the list by article still shows its $
  // 600. Bread ties with it and goes first, having the lower id.
  venta(db, '03-12T10:00', [['Soda', -1, -1000, 400]]);
  venta(db, '03-12T11:00', [['Hielo', 9, 9000, 1]], { estado: 'anulada' });
  // Midnight of the 16th already belongs to the next week.
  venta(db, '03-16T00:00', [['Hielo', 9, 9000, 1]]);

  const compra = (cliente_id: number, pesos: number, ...dias: string[]) => {
    for (const dia of dias) venta(db, `${dia}T22:30`, [['Hielo', 1, pesos, 0]], { cliente_id });
  };
  // The four weeks looked at start on 9 February, so both purchases count. The amounts grow with
  // i, which puts CLIENTE 6 on top.
  for (let i = 1; i <= 6; i++) compra(cliente(db, `CLIENTE ${i}`), i, '02-09', '03-01');
  // This one bought again on the 17th, after the week reported, and so has not left. The next has
  // a single purchase inside the four weeks, the other being a day too early.
  compra(cliente(db, 'VOLVIÓ'), 99, '02-10', '02-11', '03-17');
  compra(cliente(db, 'UNA VEZ'), 99, '02-08', '02-20');

  producto(db, 'Queso', { unidad: 'kg', stockMinimo: 2 });
  // The highest id is the cheese just created, so this has to run before the oil is added.
  ejecutar(db, sql`UPDATE variantes SET stock = 1.5 WHERE id = (SELECT MAX(id) FROM variantes)`);
  producto(db, 'Aceite', { stockMinimo: 2 });

  // Whatever is booked into that week meanwhile is in none of its figures.
  const resumen = await enCadaRespiro(
    () => resumenSemanal(db, TODO),
    () => venta(db, '03-10T10:00', [['Hielo', 1, 5000, 1]]),
  );
  // The money format puts a no-break space after the sign; it is replaced so that the expected
  // text can be typed with ordinary ones.
  expect(mensajeResumenSemanal(resumen, 'La Esquina').replaceAll('\u00a0', ' ')).toBe(
    `*Resumen de la semana del 09/03 al 15/03* - La Esquina

Vendido: $ 10.000 en 3 ventas (25 % más que la semana anterior).
Ticket promedio: $ 3.333.
Ganancia: $ 4.400.

*Lo que más ganancia dejó*
1. Yerba: $ 2.000
2. Pan: $ 600
3. Soda: $ 600

*Dejaron de comprar*
- CLIENTE 6 (última compra el 01/03)
- CLIENTE 5 (última compra el 01/03)
- CLIENTE 4 (última compra el 01/03)
- CLIENTE 3 (última compra el 01/03)
- CLIENTE 2 (última compra el 01/03)
y 1 más.

*Para reponer*
- Aceite (quedan 0)
- Queso (quedan 1,5 kg)`,
  );

  const sinNada = await resumenSemanal(db, { reportes: false, clientes: false, productos: false });
  // Blocks that the reader may not see are absent altogether, whereas the profit keeps its key and
  // is null.
  expect(Object.keys(sinNada)).toEqual(['desde', 'hasta', 'vendido', 'anterior']);
  expect(sinNada.vendido.gananciaCentavos).toBeNull();
});

// Here the blocks are permitted but empty, so they come as empty lists and zeros, and the profit
// is null for want of any line to compute it from.
test('a week without sales has its blocks empty, and its message only what was sold', async () => {
  const resumen = await resumenSemanal(baseConDueno(), TODO);
  expect(resumen).toMatchObject({
    vendido: { ventas: 0, mediaCentavos: 0, gananciaCentavos: null },
    masGanancia: [],
    dejaron: { total: 0, clientes: [] },
    reponer: { total: 0, articulos: [] },
  });
  expect(mensajeResumenSemanal(resumen, '')).toMatch(
    /^\*Resumen de la semana del 09\/03 al 15\/03\*\n\nVendido: \$\s0 en 0 ventas\.$/,
  );
});

// The limit is inclusive: 80 of 100 pesos is enough. The profit is then 10,000 - 1000 = 9000
// centavos, with the 2000 sold without a cost given beside it.
test.each([
  [79, { gananciaCentavos: null }],
  [80, { gananciaCentavos: 9000, sinCostoCentavos: 2000 }],
])('with costs for %i of 100 pesos sold, the profit is %o', async (conCosto, ganancia) => {
  const db = baseConDueno();
  venta(db, '03-10T10:00', [
    ['Yerba', 1, conCosto, 10],
    ['Bolsa', 1, 100 - conCosto, 0],
  ]);
  const resumen = await resumenSemanal(db, TODO);
  expect(resumen.vendido).toMatchObject(ganancia);
  expect(mensajeResumenSemanal(resumen, '')).toContain('en 1 venta.');
});

// A fall of half a percent reads as no change. Against zero or a negative week there is no
// percentage to give, hence null.
test.each([
  [800, 1000, { texto: '20 % menos que la semana anterior', cambio: -20 }],
  [995, 1000, { texto: 'lo mismo que la semana anterior', cambio: 0 }],
  [1000, 0, null],
  [1000, -500, null],
])('%i against %i', (vendido, anterior, comparacion) => {
  expect(
    comparacionSemanal({ vendido: { totalCentavos: vendido }, anterior: { totalCentavos: anterior } }),
  ).toEqual(comparacion);
});
