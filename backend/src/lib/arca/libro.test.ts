/*
 * Checks the voucher list, its counters and the accountant's export. Two of the tests read the
 * same two-day story, which dosDias builds under a faked clock, so changing one of its steps moves
 * ids, sale numbers and sums in both. The paging test makes its own shop with 52 invoices.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { comercioQueFactura } from '#pruebas/arca/comercio.ts';
import { EMPRESA } from '#pruebas/arca/datos.ts';
import { AUTOR } from '#pruebas/catalogo.ts';
import { ejecutar, sql } from '../../db/sql.ts';
import { buscarVentas } from '../ventas/historialVentas.ts';
import { type FiltroComprobantes, listarComprobantes } from './comprobantes.ts';
import { guardarConfigArca } from './configuracion.ts';
import { descartar } from './descartar.ts';
import { exportarComprobantes, resumenFacturas } from './libro.ts';
import { pedirNotaCredito } from './notas.ts';

// dosDias leaves the clock faked; this gives the real one back even after a test that failed.
afterEach(() => void vi.useRealTimers());

/** On the 9th a B (1), an A (2) and a test (3); on the 10th the B's note (4), one rejected (5), discarded (6) and pending (7). */
async function dosDias() {
  const comercio = comercioQueFactura();
  const { db, facturar, pasar, pan } = comercio;
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-09T15:00Z') });
  // A sale that asks for no invoice puts sale numbers one ahead of the first voucher ids (voucher
  // 1 is of sale 2), so mixing the two up shows.
  facturar({ facturar: false });
  facturar();
  facturar({ receptor: EMPRESA, items: [{ varianteId: pan, cantidad: 2 }] });
  await pasar();
  guardarConfigArca(db, { ambiente: 'homologacion', puntoVenta: 4 });
  facturar({ receptor: { nombre: '100% Pilas' } });
  await pasar();
  guardarConfigArca(db, { ambiente: 'produccion', puntoVenta: 3 });
  // 01:30 UTC on the 11th is 22:30 on the 10th in Argentina, so a day taken from UTC would fail
  // the tests.
  vi.setSystemTime('2027-03-11T01:30Z');
  pedirNotaCredito(db, 1, AUTOR);
  await pasar();
  facturar({ receptor: { docTipo: 96, docNro: '123' } });
  facturar();
  descartar(db, 6, AUTOR);
  facturar();
  return comercio;
}

test('vouchers are listed by state, day and text, the newest first', async () => {
  const { db } = await dosDias();
  // The malformed values of the first case filter nothing, and the discarded 6 is in no list. Text
  // takes % and _ literally and ignores case and accents; '2' finds sale 2, that is, invoice 1 and
  // its note 4.
  const casos: [FiltroComprobantes, number[]][] = [
    [{ estado: ['x'], desde: 'ayer', q: {} }, [7, 5, 4, 3, 2, 1]],
    [{ estado: 'pendientes' }, [7]],
    [{ estado: 'rechazadas' }, [5]],
    [{ estado: 'autorizadas', hasta: '2027-03-09' }, [3, 2, 1]],
    [{ desde: '2027-03-10', hasta: '2027-03-10' }, [7, 5, 4]],
    [{ q: ' perez ' }, [2]],
    [{ q: 'PÍLAS' }, [3]],
    [{ q: '%' }, [3]],
    [{ q: '_' }, []],
    [{ q: '30-712' }, [2]],
    [{ q: '0003-1' }, [4, 2, 1]],
    [{ q: '0003-1', desde: '2027-03-10' }, [4]],
    [{ q: '2' }, [4, 1]],
  ];
  for (const [filtro, ids] of casos) {
    const { comprobantes, total } = await listarComprobantes(db, filtro);
    expect([comprobantes.map((c) => c.id), total], JSON.stringify(filtro)).toEqual([ids, ids.length]);
  }
  expect(await resumenFacturas(db)).toEqual({
    pendientes: 1,
    retenidas: 0,
    rechazadas: 1,
    ventasSinFactura: 1,
    configurada: true,
  });
  expect((await buscarVentas(db, { factura: 'falta' })).ventas.map((v) => v.numero)).toEqual([6]);
});

test.each([{}, { q: 'pérez' }])('the list comes in pages of fifty (%j)', async (filtro) => {
  const { db, facturar } = comercioQueFactura();
  for (let i = 0; i < 52; i++) facturar({ receptor: EMPRESA });
  const pagina = async (cual: unknown) =>
    (await listarComprobantes(db, filtro, cual)).comprobantes.map((c) => c.id);
  // Newest first, the second page of 52 holds ids 2 and 1. A page below one gives the first, and
  // one far past the end is empty.
  expect([await pagina(2), (await pagina(-1)).length, await pagina(1e300)]).toEqual([[2, 1], 50, []]);
  ejecutar(db, sql`UPDATE comprobantes SET estado = 'descartado' WHERE id = 9`);
  expect((await listarComprobantes(db, filtro)).total).toBe(51);
});

test('the VAT book has what is authorised and real, with its notes subtracting', async () => {
  const { db } = await dosDias();
  const [libro, resumen, todos] = await exportarComprobantes(db, { estado: 'pendientes' });
  // Dropping two cells from the third-last on leaves out the CAE and its expiry but keeps the sale
  // number.
  expect(libro.filas.map((fila) => fila.toSpliced(-3, 2).join('|'))).toEqual([
    'Fecha|Comprobante|Punto de venta|Número|Documento|Número de documento|Nombre|Frente al IVA|Neto 21 %|IVA 21 %|Neto 10,5 %|IVA 10,5 %|Neto total|IVA total|Total|Venta N.º',
    '2027-03-09|Factura A|3|1|CUIT|30712345671|PÉREZ HNOS. S.A.|Responsable inscripto|0|0|2000|210|2000|210|2210|3',
    '2027-03-09|Factura B|3|1|Consumidor final||CONSUMIDOR FINAL|Consumidor final|1000|210|0|0|1000|210|1210|2',
    '2027-03-10|Nota de crédito B|3|1|Consumidor final||CONSUMIDOR FINAL|Consumidor final|-1000|-210|0|0|-1000|-210|-1210|2',
  ]);
  // After the heading and both invoice rows. The net is 1000 + 2000 - 1000 = 2000, while the note
  // still adds one to the count: 3.
  expect(resumen.filas.slice(3)).toEqual([
    ['Nota de crédito B', 1, -1000, -210, -1210],
    ['Total del período', 3, 2000, 210, 2210],
  ]);
  expect(todos.filas.slice(3).map((fila) => fila.join('|'))).toEqual([
    '2027-03-09|Factura B|0004-00000001|100% PILAS||Autorizada (de prueba)|1210|4||',
    '2027-03-10|Factura B|||123|Para revisar|1210|5||El DNI tiene que tener entre 6 y 8 números.',
    '2027-03-10|Factura B||||Esperando a ARCA|1210|7||',
    '2027-03-10|Nota de crédito B|0003-00000001|||Autorizada|-1210|2|Factura B 0003-00000001|',
  ]);
  expect((await exportarComprobantes(db, { q: 'pilas' })).map((hoja) => hoja.filas.length)).toEqual([
    1, 1, 2,
  ]);
});
