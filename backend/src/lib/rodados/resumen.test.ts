/*
 * Checks the dashboard counters against units and reservations dated one day apart, then moves the
 * clock a day and reads them again.
 */
import { expect, test } from 'vitest';
import { agenciaDePrueba } from '#pruebas/rodados.ts';

test('the counters change on the day', async () => {
  const { unidad, operacion, firmar, leer, llega } = await agenciaDePrueba();
  await unidad({
    ingreso: '2026-01-01',
    papeles: { verificacion: { fecha: '2025-08-01', vence: '2026-03-12' } },
  });
  await unidad({
    ingreso: '2026-01-02',
    estado: 'preparacion',
    papeles: { verificacion: { fecha: '2025-08-01', vence: '2026-03-13' } },
  });
  // The first reservation starts as due soon and has lapsed by 2026-03-03, just when the second
  // enters the due-soon window, so `reservasPorVencer` stays at 1 with a different reservation
  // behind it.
  await operacion({ reservaHasta: '2026-03-02' });
  await operacion({ reservaHasta: '2026-03-06' });
  await firmar(await operacion());
  expect(await leer('/rodados/resumen')).toMatchObject({
    disponibles: 1,
    enPreparacion: 1,
    reservadas: 2,
    porEntregar: 1,
    reservasVencidas: 0,
    reservasPorVencer: 1,
    sinVenderHaceMucho: 1,
    verificacionesPorVencer: 1,
    dolar: null,
  });
  // The second unit, with both its dates a day later, crosses the unsold and verification limits
  // now.
  await llega('2026-03-03');
  expect(await leer('/rodados/resumen')).toMatchObject({
    reservasVencidas: 1,
    reservasPorVencer: 1,
    sinVenderHaceMucho: 2,
    verificacionesPorVencer: 2,
  });
  expect(await leer('/operaciones?aviso=vencida')).toMatchObject([{ numero: 1 }]);
  expect(await leer('/unidades?aviso=sinVender')).toMatchObject([{ id: 2 }, { id: 1 }]);
  expect((await leer('/unidades/3')).reservaVencida).toBe('2026-03-02');
});
