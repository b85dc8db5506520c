/*
 * Checks which lines and adjustments detalleDe gives a voucher, using sales invoiced through the
 * server's own code on a test shop. Each voucher is reduced to a flat list by one helper, so a
 * whole sale can be compared at once.
 */
import { expect, test } from 'vitest';
import { comercioQueFactura } from '#pruebas/arca/comercio.ts';
import { EMPRESA } from '#pruebas/arca/datos.ts';
import { AUTOR } from '#pruebas/catalogo.ts';
import { pedirNotaCredito } from '#servidor/lib/arca/notas.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import { obtenerVenta, type Venta } from '#servidor/lib/ventas/ficha.ts';
import { detalleDe } from './detalle.ts';

/** Each of its vouchers, by the amounts of its lines and then of its adjustments. */
const importes = (venta: Venta, comprobantes = venta.comprobantes) =>
  comprobantes.map((c) => {
    // The discount goes in as a negative amount, and a sale without one passes an empty list.
    const descuentos = venta.descuentoCentavos
      ? [{ titulo: 'Descuento', centavos: -venta.descuentoCentavos }]
      : [];
    const { renglones, ajustes } = detalleDe(c, venta, descuentos);
    // Lines come out as numbers and adjustments as text, so the two can't be mistaken for each
    // other.
    return [...renglones.map((r) => r.totalCentavos), ...ajustes.map((a) => `${a.titulo} ${a.centavos}`)];
  });

test("an A's lines go without VAT, and add up to its net to the centavo", () => {
  const { facturar, yerba, pan, articulo } = comercioQueFactura();
  const items = (...variantes: number[]) => variantes.map((varianteId) => ({ varianteId, cantidad: 1 }));
  // The discount loses its VAT in the voucher's own proportion: 23_150 × 180_000 / 208_350 =
  // 20_000.
  expect(
    importes(facturar({ receptor: EMPRESA, items: items(yerba, pan), descuentoCentavos: 23_150 })),
  ).toEqual([[100_000, 100_000, 'Descuento -20000']]);
  const caramelo = articulo('Caramelo', 100, 21);
  // Each 100 is 83 without VAT, 166 for both, but the net of 200 is 165. The -1 left over is
  // within one centavo per line, so it is called rounding.
  expect(importes(facturar({ receptor: EMPRESA, items: items(caramelo, caramelo) }))).toEqual([
    [83, 83, 'Redondeo -1'],
  ]);
});

test("an exchange's note shows what came back and its invoice the rest, also once the note is gone", () => {
  const { facturar, yerba, pan } = comercioQueFactura();
  const cambiar = (original: Venta) =>
    facturar({
      items: [
        { varianteId: yerba, cantidad: 1, devuelveItemId: original.renglones[0]?.id },
        { varianteId: pan, cantidad: 2 },
      ],
    });
  const cambio = cambiar(facturar());
  // The exchange totals 100_000. Leaving out the returned -121_000 gives the invoice's 221_000,
  // and the note shows that same line turned positive.
  expect(importes(cambio)).toEqual([[121_000], [221_000]]);
  // Without the note no line counts as credited, and 100_000 doesn't match the invoice's 221_000.
  // Leaving out the returned lines does, which is how the right ones are still found.
  expect(importes({ ...cambio, comprobantes: cambio.comprobantes.slice(1) })).toEqual([[221_000]]);
  // The original sale had no invoice to credit, so a single voucher covers both lines and the
  // return stays negative.
  expect(importes(cambiar(facturar({ facturar: false })))).toEqual([[-121_000, 221_000]]);
});

test('the note of a replacement invoice shows the lines of that invoice, not those of the whole exchange', async () => {
  const { db, facturar, pasar, yerba, pan } = comercioQueFactura();
  const vuelve = { varianteId: yerba, cantidad: 1, devuelveItemId: facturar().renglones[0]?.id };
  const { id } = facturar({ items: [vuelve, { varianteId: pan, cantidad: 2 }] });
  await pasar();
  const reposicion = anularVenta(db, id, '', AUTOR).comprobantes.find(
    (c) => c.clase === 'factura' && c.items,
  );
  await pasar();
  const nota = pedirNotaCredito(db, reposicion?.id ?? 0, AUTOR);
  // The sale is read again so that its vouchers include the replacement invoice: the note names no
  // lines and takes them from there. The returned line, stored as -121_000, is shown positive.
  expect(importes(obtenerVenta(db, id), [nota])).toEqual([[121_000]]);
});
