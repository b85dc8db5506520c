/*
 * Checks the accountant's workbook against sales that are returned, exchanged, annulled or
 * invoiced in test mode. `devolucion` sets up a shop with one invoiced sale and its return, and
 * each test then compares `cifras` before or after `pasar`, which is what moves amounts from
 * waiting to invoiced.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { comercioQueFactura } from '#pruebas/arca/comercio.ts';
import { AUTOR, ultimoCambio } from '#pruebas/catalogo.ts';
import { guardarConfigArca } from '../../arca/configuracion.ts';
import { deshacer } from '../../nucleo/auditoria.ts';
import { anularVenta } from '../../ventas/anular.ts';
import { archivoContador, guardarAjusteContador } from './index.ts';

/** Yerba for $ 1.210 is invoiced on the 2nd, and comes back on the 3rd: for `panes` loaves at $ 1.105, or for cash. */
async function devolucion(panes: number, facturar = true) {
  // Without fake timers only the date is mocked, so promises and timeouts run normally. The real
  // clock returns when the test ends.
  vi.setSystemTime('2026-03-02T15:00Z');
  onTestFinished(() => void vi.useRealTimers());
  const c = comercioQueFactura();
  guardarAjusteContador(c.db, { sinFactura: true });
  const [vendida] = c.facturar().renglones;
  await c.pasar();
  vi.setSystemTime('2026-03-03T15:00Z');
  const vuelve = { varianteId: c.yerba, cantidad: 1, devuelveItemId: vendida?.id };
  const cambio = c.facturar({
    items: panes ? [vuelve, { varianteId: c.pan, cantidad: panes }] : [vuelve],
    reintegro: { medio: 'efectivo' },
    facturar,
  });
  /** The 3rd (sold, invoiced, waiting, without), and the month's sold without invoice and invoiced. */
  async function cifras() {
    const [resumen, , , porDia] = (await archivoContador(c.db, '2026-03')).hojas;
    // Finds a summary row by how its label starts, so the ending may change.
    const valor = (concepto: string) =>
      resumen?.filas.find(([cual]) => String(cual).startsWith(concepto))?.[1];
    return [porDia?.filas[2]?.slice(1), valor('Vendido sin factura'), valor('Facturado')];
  }
  return { ...c, cambio, cifras };
}

// The refund of 1210 cancels the month's invoiced 1210 only once its credit note goes through.
test('a refund follows its credit note, and leaves what was sold without invoice as it was', async () => {
  const { pasar, facturar, cifras } = await devolucion(0, false);
  vi.setSystemTime('2026-03-04T15:00Z');
  facturar({ facturar: false });
  expect(await cifras()).toEqual([[-1210, 0, -1210, 0], 1210, 1210]);
  await pasar();
  expect(await cifras()).toEqual([[-1210, -1210, 0, 0], 1210, 0]);
});

// Two loaves cost 2210; less the returned 1210, the 3rd keeps 1000.
test('the rest of an exchange follows its own invoice, also after its annulment was undone', async () => {
  const { db, cambio, pasar, cifras } = await devolucion(2);
  expect(await cifras()).toEqual([[1000, 0, 1000, 0], 0, 1210]);
  await pasar();
  expect(await cifras()).toEqual([[1000, 1000, 0, 0], 0, 2210]);

  anularVenta(db, cambio.id, '', AUTOR);
  const anulacion = ultimoCambio(db);
  await pasar();
  deshacer(db, anulacion, AUTOR);
  await pasar();
  expect(await cifras()).toEqual([[1000, 1000, 0, 0], 0, 2210]);
});

// The last sale of 1210 counts as sold without invoice, beside the 1000 really invoiced that day.
test('a test invoice is no invoice', async () => {
  const { db, facturar, pasar, cifras } = await devolucion(2);
  await pasar();
  guardarConfigArca(db, { ambiente: 'homologacion', puntoVenta: 4 });
  facturar();
  await pasar();
  expect(await cifras()).toEqual([[2210, 1000, 0, 1210], 1210, 2210]);
});
