import { expect, test } from 'vitest';
import type { MovimientoCuenta } from '#servidor/lib/clientes/cuenta.ts';
import { desdeQueEstuvoAlDia, extractoDe, mensajeDeExtracto } from './extracto.ts';

/** From its amounts in the order in which they happened, as the service gives it. */
function cuentaDe(importes: readonly number[]): MovimientoCuenta[] {
  let saldo = 0;
  const fijo = {
    fecha: '2026-03-10T15:00:00Z',
    ventaId: null,
    ventaNumero: null,
    detalle: null,
    usuario: 'ANA',
  };
  return importes
    .map((importeCentavos, id): MovimientoCuenta => {
      saldo += importeCentavos;
      return {
        ...fijo,
        id,
        tipo: importeCentavos < 0 ? 'pago' : 'compra',
        importeCentavos,
        saldoCentavos: saldo,
      };
    })
    .reverse();
}

test.each([
  ['never paid off', [500, -200, 100], 0, [500, -200, 100]],
  ['paid off and owing again', [500, -500, 300, -100], 0, [300, -100]],
  ['just paid off', [100, -100, 500, -500], 0, [500, -500]],
  ['owing after a balance in favour', [500, -700, 300], -200, [300]],
  ['empty', [], 0, []],
])('the statement of an account %s explains its balance', (_, importes, anterior, listados) => {
  const cuenta = cuentaDe(importes);
  const extracto = extractoDe('ROSA', cuenta, desdeQueEstuvoAlDia(cuenta));
  expect(extracto.saldoAnteriorCentavos).toBe(anterior);
  expect(extracto.movimientos.map((m) => m.importeCentavos)).toEqual(listados);
  expect(extracto.saldoCierreCentavos).toBe(listados.reduce((saldo, importe) => saldo + importe, anterior));
});

test('a long statement goes by WhatsApp as its totals, and a balance in favour says so', () => {
  const cuenta = cuentaDe([...Array(30).fill(10_000), -350_000]);
  const extracto = { ...extractoDe('MARÍA DEL CARMEN', cuenta, cuenta.length), hasta: '2026-03-31' };
  expect(mensajeDeExtracto(extracto, 'tu resumen').split('\n')).toEqual([
    '¡Hola, María del Carmen! Te mandamos tu resumen.',
    '',
    'Saldo anterior: $ 0,00',
    'Compras: $ 3.000,00',
    'Pagos: -$ 3.500,00',
    '*Saldo a favor al 31/03/2026: $ 500,00*',
  ]);
});
