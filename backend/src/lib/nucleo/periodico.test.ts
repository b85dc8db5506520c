/*
 * Checks which turns programarPeriodico runs or skips, on a fake clock, and what vigilarBase tells
 * after a restore.
 */
import { setTimeout as esperar } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { programarPeriodico } from './periodico.ts';
import { conModoRestaurando, vigilarBase } from './restaurando.ts';

test('a job outlives its faults, never overlaps itself and sits out a restore', async () => {
  const db = baseDePrueba();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let turnos = 0;
  const detener = programarPeriodico(db, { nombre: 'la prueba', primeraMs: 10, cadaMs: 100 }, async () => {
    if (++turnos === 1) throw new Error('once');
    if (turnos === 2) await new Promise((listo) => setTimeout(listo, 250));
  });

  // The turn at 10 throws; the one at 100 lasts until 350, so those at 200 and 300 are skipped.
  // 399 stops just short of the next.
  await vi.advanceTimersByTimeAsync(399);
  expect(turnos).toBe(2);
  // Goes from 399 to 499, so the turn at 400 falls inside the restore and is lost, not postponed:
  // the third comes at 500.
  await conModoRestaurando(db, () => vi.advanceTimersByTimeAsync(100));
  expect(turnos).toBe(2);
  await vi.advanceTimersByTimeAsync(1);
  expect(turnos).toBe(3);
  detener();
  await vi.advanceTimersByTimeAsync(1000);
  expect(turnos).toBe(3);
});

test('whoever waited learns of a restore that came and went', async () => {
  const db = baseDePrueba();
  const deAntes = vigilarBase(db);
  expect(deAntes()).toBe(true);
  const deDurante = await conModoRestaurando(db, () => esperar(0, vigilarBase(db)));
  expect([deAntes(), deDurante(), vigilarBase(db)()]).toEqual([false, false, true]);
});
