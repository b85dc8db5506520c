/*
 * Follows the paperwork of a sale through the API: how its term advances, how it ends, reopens and
 * is undone, and how a list over the limit is cut. The clock is moved with `llega`, so the
 * expected dates depend on the real calendar and its holidays.
 */
import { expect, test } from 'vitest';
import { agenciaDePrueba, rechazo } from '#pruebas/rodados.ts';
import { sumarDias } from '#shared/formato.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { crearOperacion } from './operaciones/reservar.ts';
import { iniciarTramite } from './tramites.ts';
import { guardarUnidad } from './unidades/guardar.ts';

test('a transfer’s term runs in business days from the 08 until it is registered', async () => {
  const { dueno, operacion, llega, leer, anotado } = await agenciaDePrueba();
  await operacion({
    gastosTransferenciaCentavos: 900,
    creditoTerceroCentavos: 1,
    creditoTerceroEntidad: 'Banco',
  });
  expect((await dueno.post('/tramites/operacion/1', { firma08: '2026-03-20' })).cuerpo).toMatchObject({
    cobradoCentavos: 900,
    prenda: { inscripta: null, levantada: null },
    plazo: { vence: '2026-05-08', diasHabilesUsados: 0, aviso: false },
  });
  expect(rechazo(await dueno.post('/tramites/operacion/1'))).toBe('400 Esa operación ya tiene su trámite.');

  // The edges of the term: 19 business days raise nothing, 20 raise the warning, and the due day
  // itself still counts as due soon. 2026-05-09 is a Saturday, so the count stays at 30 while the
  // term has already expired. No row counts in both columns.
  for (const [dia, diasHabilesUsados, tramitesPorVencer, tramitesVencidos] of [
    ['2026-04-22', 19, 0, 0],
    ['2026-04-23', 20, 1, 0],
    ['2026-05-08', 30, 1, 0],
    ['2026-05-09', 30, 0, 1],
  ] as const) {
    await llega(dia);
    expect(await leer('/tramites')).toMatchObject([{ plazo: { diasHabilesUsados } }]);
    expect(await leer('/rodados/resumen')).toMatchObject({ tramitesPorVencer, tramitesVencidos });
  }

  // Of these 73 entries 'mal' is dropped and the repeated day collapses, which leaves 71, cut to
  // 60. Sorting comes before the cut, so 2026-04-15 survives it.
  const locales = [
    'mal',
    '2026-04-15',
    '2026-04-15',
    ...Array.from({ length: 70 }, (_, i) => sumarDias('2027-01-01', i)),
  ];
  expect((await dueno.put('/tramites/feriados', { feriados: locales })).cuerpo).toHaveLength(60);
  expect(anotado()).toBe('Cambió los feriados de la ciudad o provincia (60)');
  // The extra holiday falls inside the term and pushes its end from Friday 2026-05-08 to Monday
  // 2026-05-11, so on the 9th it is no longer expired.
  expect((await leer('/tramites/operacion/1')).plazo).toMatchObject({ vence: '2026-05-11', vencido: false });
  expect((await dueno.put('/tramites/1', { pasos: { inscripta: '2026-05-09' } })).cuerpo.plazo).toBeNull();
});

test('paperwork ends with its last step, is reopened, and is undone', async () => {
  const { dueno, unidad, operacion, leer, anotado, deshacer } = await agenciaDePrueba();
  // A new unit makes the paperwork an `inscripcion` without being asked, so the signature date
  // sent next is ignored and no term runs.
  await operacion({ unidadId: await unidad({ condicion: '0km' }) });
  const empezado = await dueno.post('/tramites/operacion/1', { firma08: '2026-03-01', gestor: 'Pérez' });
  expect(empezado.cuerpo).toMatchObject({ tipo: 'inscripcion', prenda: null, plazo: null });
  const guardar = (datos: object) => dueno.put('/tramites/1', datos);
  for (const [datos, mensaje] of [
    [{ pasos: { firma08: '2026-03-03' } }, 'La fecha de "08 firmado" no puede ser posterior a hoy.'],
    [{ costoGestorCentavos: 1e13 + 1 }, 'Revisá lo que cobra el gestor.'],
    [{ gastosCentavos: -1 }, 'Revisá los gastos.'],
  ] as const) {
    expect(rechazo(await guardar(datos))).toBe(`400 ${mensaje}`);
  }

  // 'ayer' is no date and leaves its step untouched, while the lien's date may lie in the future.
  // The delivery date alone finishes the paperwork.
  const fin = await guardar({
    pasos: { entregado: '2026-03-02', informe: 'ayer' },
    prenda: { levantada: '2027-01-01' },
  });
  expect(fin.cuerpo).toEqual({
    ...empezado.cuerpo,
    pasos: { entregado: '2026-03-02' },
    prenda: { inscripta: null, levantada: '2027-01-01' },
    terminado: true,
  });
  expect(anotado()).toBe('Actualizó el trámite de FIAT UNO (terminado)');
  expect([(await leer('/tramites')).length, (await leer('/tramites?todos=1')).length]).toEqual([0, 1]);
  // Clearing the delivery does not reopen it; that takes an explicit `terminado: false`.
  const sinEntrega = await guardar({ pasos: { entregado: null } });
  const reabierto = await guardar({ terminado: false });
  expect([sinEntrega.cuerpo.terminado, reabierto.cuerpo.terminado]).toEqual([true, false]);

  expect(rechazo(await deshacer(fin))).toBe('400 El trámite se cambió después de esto.');
  // Newest first, since an edit can't be undone while a later one stands on top of it.
  for (const cambio of [reabierto, sinEntrega, fin]) await deshacer(cambio);
  expect(await leer('/tramites/operacion/1')).toEqual(empezado.cuerpo);
  await deshacer(empezado);
  expect(await leer('/tramites/operacion/1')).toBeNull();
});

// Of 303, one has an ancient signature, one has none and 301 share a date. The list shows id 1,
// then the ties from 303 down to 5, and loses 4, 3 and 2. The counter still gives 302: all but the
// one without a term.
test('a long list loses the least urgent, and the counters lose nothing', async () => {
  const { db, dueno, clienteId, leer } = await agenciaDePrueba();
  for (let i = 0; i < 303; i++) {
    const unidad = guardarUnidad(
      db,
      null,
      { marca: 'A', modelo: 'B', dominio: `ABC${100 + i}` },
      dueno.id,
      true,
    );
    const venta = crearOperacion(
      db,
      { unidadId: unidad.id, clienteId, precioCentavos: 1 },
      dueno.id,
      funcionesActivas(db),
      true,
    );
    iniciarTramite(db, venta.id, { firma08: ['1900-01-01', 'sin firmar'][i] ?? '2025-12-01' }, dueno.id);
  }
  const lista = await leer('/tramites');
  expect([lista.length, lista[0].id, lista[1].id]).toEqual([300, 1, 303]);
  expect((await leer('/rodados/resumen')).tramitesVencidos).toBe(302);
});
