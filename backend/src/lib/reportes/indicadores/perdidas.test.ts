/*
 * Checks `perdidas` on a test shop that has one product. `ferreteria` builds the shop and hands
 * back its actions; each case runs one or more of them, often undoes the result, and compares the
 * losses by type. Actions that go through `cambio` return the id of their activity row, which is
 * what `deshacer` takes, so calls nest as in `f.deshacer(f.ajustar(2))`. The last test sets the
 * dates itself, to see which month a loss belongs to and at what cost it is valued.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { AUTOR, producto, TODAS, ultimoCambio, unica } from '#pruebas/catalogo.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { planilla } from '#pruebas/planillas.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { vender } from '#pruebas/ventas.ts';
import { ejecutar, sql } from '../../../db/sql.ts';
import { ajustarStock } from '../../catalogo/cuantosHay.ts';
import { pasarARetazo } from '../../catalogo/productos/retazos.ts';
import { aplicarRecuento } from '../../catalogo/recuentos/aplicar.ts';
import { contar } from '../../catalogo/recuentos/contar.ts';
import { crearRecuento } from '../../catalogo/recuentos/ficha.ts';
import { agregarLote } from '../../catalogo/vencimientos.ts';
import { deshacer } from '../../nucleo/auditoria.ts';
import { SIEMPRE } from '../../nucleo/respiro.ts';
import { anularVenta } from '../../ventas/anular.ts';
import { perdidas } from './perdidas.ts';

/** 25 metres of cable in rolls of 10, at a cost of $ 1 the metre. Each change gives its row of the activity list. */
async function ferreteria() {
  const { db, dueno } = await comercioDePrueba('ferreteria');
  const datos = {
    unidad: 'm',
    stockInicial: 25,
    rollo: { largo: 10 },
    costoCentavos: 100,
    precioCentavos: 200,
  };
  const cable = producto(db, 'Cable', { ...datos, codigos: [{ codigo: 'C1' }] });
  const varianteId = unica(cable);
  enElMomento();
  // Nobody does two things in the same instant.
  const cambio = (_hecho: unknown) => {
    // The change was made while the argument was being evaluated, so it has the earlier instant
    // and the next change gets one a second later.
    vi.setSystemTime(Date.now() + 1000);
    return ultimoCambio(db);
  };
  // Both uses of `recontar` in one case go to this same count, which is how a count gets applied
  // again after its undoing.
  const recuento = crearRecuento(db, {}, AUTOR).id;
  return {
    db,
    ajustar: (real: number, motivo = '') => cambio(ajustarStock(db, varianteId, real, motivo, AUTOR)),
    lote: () => cambio(agregarLote(db, varianteId, '2999-01-01', 4, AUTOR)),
    retazo: (destino: string) => cambio(pasarARetazo(db, cable.id, { destino }, AUTOR, TODAS)),
    recontar(cantidad: number) {
      contar(db, recuento, { varianteId, cantidad, modo: 'fijar' });
      return cambio(aplicarRecuento(db, recuento, {}, AUTOR));
    },
    async importar(stock: number) {
      const hoja = await planilla([
        ['Código', 'Nombre', 'Stock'],
        ['C1', 'Cable', stock],
      ]);
      const { id } = (await dueno.post('/importaciones/analizar', hoja)).cuerpo;
      // The import has to be awaited before `cambio` runs, or the last activity row would still be
      // that of an earlier change.
      return cambio(await dueno.post('/importaciones/aplicar', { id, actualizarStock: true }));
    },
    /** Gives the sale in which 2 metres came back broken. */
    devolverRoto() {
      const [vendido] = vender(db, { items: [{ varianteId, cantidad: 3 }] }).renglones;
      const items = [{ varianteId, cantidad: 2, devuelveItemId: vendido?.id, perdida: 'Roto' }];
      // This is the id of the sale and not of an activity row, so it goes to `anular`; what
      // `anular` returns can then go to `deshacer`.
      return vender(db, { items, reintegro: { medio: 'efectivo' } }).id;
    },
    anular: (ventaId: number) => cambio(anularVenta(db, ventaId, '', AUTOR)),
    deshacer: (cambioId: number) => deshacer(db, cambioId, AUTOR),
  };
}

const [AJUSTES, ROTOS, FALTANTES] = [
  'Ajustes que bajaron el stock',
  'Vencidos y rotos',
  'Faltantes del control de stock',
];

/**
 * The name of the case, what is done, and the units expected as lost by type. An empty record
 * means that nothing is lost.
 */
type Caso = [string, (f: Awaited<ReturnType<typeof ferreteria>>) => unknown, Record<string, number>];

test.each<Caso>([
  ['an adjustment, whatever reason was typed', (f) => f.ajustar(22, 'Deshacer ajuste'), { [AJUSTES]: 3 }],
  ['an adjustment down, undone', (f) => f.deshacer(f.ajustar(2)), {}],
  ['an adjustment up, undone', (f) => f.deshacer(f.ajustar(2500)), {}],
  ['a lot, undone', (f) => f.deshacer(f.lote()), {}],
  ['an import', (f) => f.importar(21), { [AJUSTES]: 4 }],
  ['an import down, undone', async (f) => f.deshacer(await f.importar(21)), {}],
  ['an import up, undone', async (f) => f.deshacer(await f.importar(90)), {}],
  ['a remnant that goes on sale', (f) => f.retazo('retazos'), {}],
  ['the same, undone', (f) => f.deshacer(f.retazo('retazos')), {}],
  ['a remnant thrown away', (f) => f.retazo('baja'), { [AJUSTES]: 5 }],
  [
    'of two remnants thrown away, the first one undone',
    (f) => {
      f.retazo('retazos');
      f.ajustar(25, 'Retazo dado de baja (5 m)');
      // This throws away the 5 metres beyond two whole rolls, 25 to 20. The adjustment to 22 then
      // makes a remnant of 2, which the next call throws away.
      const primero = f.retazo('baja');
      f.ajustar(22);
      f.retazo('baja');
      // With the first undone, 3 metres are missing between 25 and 22, and 2 were thrown away
      // after: 5 in all.
      f.deshacer(primero);
    },
    // Of the 25 that there were again, somebody had found 22.
    { [AJUSTES]: 5 },
  ],
  ['a count that found more, undone', (f) => f.deshacer(f.recontar(40)), {}],
  ['a count that found less, undone', (f) => f.deshacer(f.recontar(10)), {}],
  ['the same, applied again', (f) => [f.deshacer(f.recontar(10)), f.recontar(19)], { [FALTANTES]: 6 }],
  ['a return written off', (f) => f.devolverRoto(), { [ROTOS]: 2 }],
  ['the same, annulled', (f) => f.anular(f.devolverRoto()), {}],
  ['the same, with its annulment undone', (f) => f.deshacer(f.anular(f.devolverRoto())), { [ROTOS]: 2 }],
])('%s', async (_, hacer, perdido) => {
  const f = await ferreteria();
  await hacer(f);
  const porTipo = Object.entries(perdido).map(([tipo, cantidad]) => ({
    tipo,
    cantidad,
    costoCentavos: cantidad * 100,
  }));
  // `perdidas` gives null when nothing was lost, which stands here for an empty list.
  expect((await perdidas(f.db, SIEMPRE))?.porTipo ?? []).toEqual(porTipo);
});

test('what is undone next month mends this one, by what was found since and at today’s cost', async () => {
  onTestFinished(() => void vi.useRealTimers());
  vi.setSystemTime('2026-03-10T12:00Z');
  const f = await ferreteria();
  // The stock goes from 25 to 20 and then to 15. Both changes are undone a month later, after the
  // adjustments to 14.5 and 14, so the loss that stays is 25 - 14 = 11.
  const errores = [f.recontar(20), f.ajustar(15)];
  f.ajustar(14.5);
  f.ajustar(14);
  f.devolverRoto();
  vi.setSystemTime('2026-04-10T12:00Z');
  errores.forEach(f.deshacer);
  // The cost changes after all the movements, and the expected sums use the new one: 11 × 301 =
  // 3311 and 2 × 301 = 602.
  ejecutar(f.db, sql`UPDATE productos SET costo_centavos = 301`);
  expect(await perdidas(f.db, { desde: '2026-03', hasta: '2026-04' })).toEqual({
    totalCentavos: 3913,
    porTipo: [
      // 14 were there in the end, whatever had been said before.
      { tipo: AJUSTES, cantidad: 11, costoCentavos: 3311 },
      { tipo: ROTOS, cantidad: 2, costoCentavos: 602 },
    ],
  });
  // The undoing was done in April, but it corrects March and leaves no loss in April.
  expect(await perdidas(f.db, { desde: '2026-04', hasta: '2026-05' })).toBeNull();
});
