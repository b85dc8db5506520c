/*
 * Checks who gets listed for a debt reminder, when a reminded customer comes back, and what the
 * shop is owed in all. Each test builds its own database, gives customers dated movements and
 * compares the results with exact figures. The tests that depend on elapsed days fix the clock
 * first, because the code under test reads the current time for itself.
 */
import { expect, test, vi } from 'vitest';
import { AUTOR, baseConDueno } from '#pruebas/catalogo.ts';
import { cliente, movimiento } from '#pruebas/clientes.ts';
import { enElMomento } from '#pruebas/momento.ts';
import { enCadaRespiro } from '#pruebas/respiro.ts';
import { leerAjuste } from '../nucleo/ajustes.ts';
import {
  contarRecordatorios,
  guardarConfigRecordatorios,
  marcarRecordado,
  recordatoriosPendientes,
  resumenFiado,
} from './recordatorios.ts';

const AHORA = Date.parse('2026-06-15T12:00:00.000Z');
const haceDias = (dias: number) => new Date(AHORA - dias * 86_400_000);

/**
 * The function it returns counts from AHORA, not from the last jump: calling it with 6.9 and then
 * 7 moves the clock 0.1 days.
 */
function reloj(): (dias: number) => void {
  enElMomento(AHORA);
  return (dias) => vi.setSystemTime(AHORA + dias * 86_400_000);
}

test('who has owed for a month is reminded once a week', async () => {
  const pasan = reloj();
  const db = baseConDueno();
  const ana = cliente(db, 'ANA SOSA');
  const beto = cliente(db, 'BETO RUIZ');
  const carla = cliente(db, 'CARLA PAZ');
  movimiento(db, ana, haceDias(30), 100_000);
  // Whole days are counted, rounded down: 29.99 gives 29 and misses the default of 30, which Ana
  // meets exactly.
  movimiento(db, beto, haceDias(29.99), 900_000);
  // Paid off 35 days ago and owing again: an old customer, a young debt.
  movimiento(db, carla, haceDias(90), 50_000);
  movimiento(db, carla, haceDias(35), -50_000);
  movimiento(db, carla, haceDias(5), 50_000);
  const lista = async () => (await recordatoriosPendientes(db)).map((r) => [r.nombre, r.dias]);

  expect(await recordatoriosPendientes(db)).toEqual([
    {
      clienteId: ana,
      nombre: 'ANA SOSA',
      telefono: null,
      saldoCentavos: 100_000,
      debeDesde: haceDias(30).toISOString(),
      dias: 30,
      recordado: null,
    },
  ]);
  marcarRecordado(db, ana);
  pasan(6.9);
  // Ana's reminder is 6.9 days old, short of the 7 to wait. Beto's 29.99 + 6.9 = 36.89 days count
  // as 36.
  expect(await lista()).toEqual([['BETO RUIZ', 36]]);
  pasan(7);
  expect(await lista()).toEqual([
    ['ANA SOSA', 37],
    ['BETO RUIZ', 36],
  ]);

  // Ana pays: the next debt of hers starts without a reminder.
  movimiento(db, ana, new Date(), -100_000);
  marcarRecordado(db, beto);
  // Marking Beto rewrites the whole setting and keeps just those who still owe, so Ana's entry
  // goes. Ids come back as strings because they are object keys.
  expect(Object.keys(Object(leerAjuste(db, 'recordatorios_enviados')))).toEqual([String(beto)]);
  expect(() => marcarRecordado(db, 99)).toThrow('No encontramos ese cliente.');
});

test('whoever pays while a long list is made is not reminded', async () => {
  reloj();
  const db = baseConDueno();
  const deudores = Array.from({ length: 250 }, (_, i) => cliente(db, `CLIENTE ${i}`));
  for (const [i, id] of deudores.entries()) movimiento(db, id, haceDias(40), 1000 - i);
  // Balances run from 1000 down to 751 and the largest are read first, so the last customer's id
  // is already collected when the 751 is paid. The balance, read again with its batch, is then 0
  // and drops out.
  const lista = await enCadaRespiro(
    () => recordatoriosPendientes(db),
    (vez) => vez === 1 && movimiento(db, deudores[249] ?? 0, new Date(), -751),
  );
  expect(lista.map((r) => r.clienteId)).toEqual(deudores.slice(0, 249));
});

test('reminders that are off are listed but not counted', async () => {
  reloj();
  const db = baseConDueno();
  movimiento(db, cliente(db, 'ANA SOSA'), haceDias(10), 100_000);
  expect(await contarRecordatorios(db)).toBe(0);
  const guardar = (datos: Record<string, unknown>) => guardarConfigRecordatorios(db, datos, AUTOR);
  // 10.4 is stored as 10, which a debt of exactly 10 days meets.
  expect(guardar({ activo: true, dias: 10.4, cada: 3 })).toEqual({ activo: true, dias: 10, cada: 3 });
  expect(await contarRecordatorios(db)).toBe(1);
  guardar({ activo: false, dias: 10, cada: 3 });
  expect(await contarRecordatorios(db)).toBe(0);
  expect(await recordatoriosPendientes(db)).toHaveLength(1);

  // The ranges are checked even when reminders are turned off, and the days of debt before the
  // interval.
  expect(() => guardar({ activo: false })).toThrow('Revisá los días de deuda.');
  expect(() => guardar({ dias: 366, cada: 1 })).toThrow('Revisá los días de deuda.');
  expect(() => guardar({ dias: 30, cada: 91 })).toThrow('Revisá cada cuántos días se le recuerda.');
});

test('what is owed to the shop adds every debtor', () => {
  const db = baseConDueno();
  expect(resumenFiado(db)).toEqual({ clientes: 0, totalCentavos: 0, pasados: 0 });
  const hoy = new Date();
  for (let i = 0; i < 600; i++) movimiento(db, cliente(db, `CLIENTE ${i}`), hoy, 1000);
  movimiento(db, cliente(db, 'JUSTO', { tope: 1000 }), hoy, 1000);
  movimiento(db, cliente(db, 'PASADO', { tope: 1000 }), hoy, 1001);
  movimiento(db, cliente(db, 'A FAVOR'), hoy, -5000);
  // 600 × 1000 + 1000 + 1001 = 602,001. The credit of 5000 is not subtracted, and owing exactly
  // the limit is not over it.
  expect(resumenFiado(db)).toEqual({ clientes: 602, totalCentavos: 602_001, pasados: 1 });
});
