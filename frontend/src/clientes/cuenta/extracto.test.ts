/*
 * Checks where extractoDe cuts an account and what mensajeDeExtracto writes for a long one, on
 * movements that cuentaDe builds from amounts in centavos.
 */
import { expect, test } from 'vitest';
import type { MovimientoCuenta } from '#servidor/lib/clientes/cuenta.ts';
import { extractoDe, mensajeDeExtracto } from './extracto.ts';

/** From its amounts, one a day from the 10th of March on, as the service gives it. */
function cuentaDe(importes: readonly number[]): MovimientoCuenta[] {
  let saldo = 0;
  const fijo = {
    ventaId: null,
    ventaNumero: null,
    detalle: null,
    usuario: 'ANA',
  };
  // The balances add up from the oldest, so the turn to newest first has to come after the map.
  return importes
    .map((importeCentavos, id): MovimientoCuenta => {
      saldo += importeCentavos;
      return {
        ...fijo,
        id,
        fecha: `2026-03-${10 + id}T15:00:00Z`,
        tipo: importeCentavos < 0 ? 'pago' : 'compra',
        importeCentavos,
        saldoCentavos: saldo,
      };
    })
    .reverse();
}

test('a statement begins with what was owed before its first day', () => {
  // Balances run 500, 300, 400, 350. The cut falls on the third day, so the opening balance is the
  // 300 left by the second.
  const cuenta = cuentaDe([500, -200, 100, -50]);
  const extracto = extractoDe('ROSA', cuenta, '2026-03-12');
  expect(extracto.saldoAnteriorCentavos).toBe(300);
  expect(extracto.movimientos.map((m) => m.importeCentavos)).toEqual([100, -50]);
  expect(extracto.saldoCierreCentavos).toBe(350);
});

test('a long statement goes by WhatsApp as its totals, and a balance in favour says so', () => {
  // These 31 movements pass the 25 that a message lists one by one. 300000 bought less 350000 paid
  // leaves -50000, the $ 500,00 in favour.
  const cuenta = cuentaDe([...Array(30).fill(10_000), -350_000]);
  const extracto = { ...extractoDe('MARÍA DEL CARMEN', cuenta, ''), hasta: '2026-03-31' };
  expect(mensajeDeExtracto(extracto, 'tu resumen').split('\n')).toEqual([
    '¡Hola, María del Carmen! Te mandamos tu resumen.',
    '',
    'Saldo anterior: $ 0,00',
    'Compras: $ 3.000,00',
    'Pagos: -$ 3.500,00',
    '*Saldo a favor al 31/03/2026: $ 500,00*',
  ]);
});
