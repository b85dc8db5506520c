/*
 * Tries the supplier accounts on a shop made by `tiendaQueCompra`. `conDeudas` sets up unpaid
 * purchases; the tests then pay, adjust, undo and delete, and compare balances, till and messages
 * along the way. Amounts are in centavos and due days are counted from today, so the expected
 * values don't depend on the date of the run.
 */
import { expect, test } from 'vitest';
import { AUTOR } from '#pruebas/catalogo.ts';
import { tiendaQueCompra } from '#pruebas/compras.ts';
import { rechazo } from '#pruebas/ventas.ts';
import { dentroDe } from '#shared/formato.ts';
import { listarMovimientos } from '../caja/caja.ts';
import { ajusteProveedor, cuentaProveedor, cuentasProveedores, pagarProveedor } from './cuentas.ts';
import { crearPedido } from './pedidos.ts';
import { borrarProveedor, guardarProveedor } from './proveedores.ts';
import { resumenCompras } from './resumen.ts';

/** Purchases of $ 1 on credit, the oldest first, each due in that many days. */
function conDeudas(plazos: readonly (number | null)[]) {
  const tienda = tiendaQueCompra();
  // One line worth 100 centavos, shared by the purchases: three of them owe 300.
  const renglones = [tienda.articulo('Yerba').renglon(1, 100)];
  for (const dias of plazos) {
    tienda.recibir(renglones, { pagoCentavos: 0, vence: dias === null ? null : dentroDe(dias) });
  }
  return { ...tienda, renglones };
}

// Whatever is still owed is matched with the newest purchases. In the first row 150 of 300 is
// left: 100 belongs to the purchase due yesterday and 50 to the one due in 7 days. A purchase due
// today isn't overdue yet, and a balance in the shop's favour has no due day.
test.each([
  [[null, 7, -1], 150, 100, 7],
  [[-5, -1, 0], 300, 200, 0],
  [[-5, 9, 3], 200, 0, 3],
  [[-5, null], 130, 30, null],
  [[-5], -20, 0, null],
])('due in %j days and owing %i: %i is overdue, the next in %s days', (plazos, saldo, vencido, proximo) => {
  const { db, sur } = conDeudas(plazos);
  // What must be paid to reach the balance of the row: for -20, 120 against a debt of 100. Where
  // it is zero no payment is made, as a payment of zero is refused.
  const importeCentavos = plazos.length * 100 - saldo;
  if (importeCentavos) pagarProveedor(db, sur, { importeCentavos, medio: 'otro' }, AUTOR);
  expect(cuentasProveedores(db)).toMatchObject([
    {
      saldoCentavos: saldo,
      vencidoCentavos: vencido,
      proximoVence: proximo === null ? null : dentroDe(proximo),
    },
  ]);
});

test('a cash payment leaves the till, and comes back with its undo only while the shift is open', () => {
  const { db, sur, ...t } = conDeudas([5]);
  const pagar = () =>
    pagarProveedor(db, sur, { importeCentavos: 250, medio: 'efectivo', detalle: 'Seña' }, AUTOR);
  const { cuenta, cambioId } = pagar();
  // 250 paid on a debt of 100 leaves 150 in the shop's favour, while the till goes down by the
  // whole 250.
  expect([cuenta.saldoCentavos, t.enCaja()]).toEqual([-150, -250]);
  expect(listarMovimientos(db, 1)).toMatchObject([{ motivo: 'Pago a Distribuidora Sur (Seña)' }]);
  expect(t.deshacer(cambioId)).toBe(
    'Deshizo: Le pagó $ 2,50 a Distribuidora Sur en efectivo de la caja (Seña)',
  );
  expect([t.saldo(), t.enCaja()]).toEqual([100, 0]);

  const otro = pagar();
  t.cerrarLaCaja();
  expect(rechazo(() => t.deshacer(otro.cambioId))).toBe(
    'No se puede deshacer: el pago salió de una caja que ya se cerró.',
  );
});

test('adjustments go either way; a deleted supplier is still owed, and paid until nothing is', () => {
  const { db, sur, ...t } = conDeudas([]);
  const pagar = (importeCentavos: unknown, medio: unknown) =>
    pagarProveedor(db, sur, { importeCentavos, medio }, AUTOR);
  const ajustar = (importeCentavos: unknown, detalle = 'Saldo anterior') =>
    ajusteProveedor(db, sur, { importeCentavos, detalle }, AUTOR);
  expect(rechazo(() => pagar(0, 'otro'))).toContain('Revisá el importe del pago.');
  expect(rechazo(() => pagar(1, 'tarjeta'))).toBe('Elegí cómo le pagás.');
  for (const mal of [0.4, 'x', -100_000_000_001])
    expect(rechazo(() => ajustar(mal))).toContain('Revisá el importe.');
  expect(rechazo(() => ajustar(1, ' '))).toContain('Escribí el motivo.');

  // One entry more than the account lists: the balance still counts them all, 301 × 10 = 3010. The
  // credit note, once undone, weighs on neither figure.
  for (let i = 0; i < 301; i++) ajustar(10);
  expect(t.deshacer(ajustar(-500, 'Nota de crédito').cambioId)).toBe(
    'Deshizo: Ajustó la cuenta de Distribuidora Sur: resta $ 5,00 (Nota de crédito)',
  );
  borrarProveedor(db, sur, AUTOR);
  const { cuenta, movimientos } = cuentaProveedor(db, sur);
  expect([cuenta.saldoCentavos, movimientos.length, cuentasProveedores(db)]).toEqual([3010, 300, [cuenta]]);
  pagar(3010, 'otro');
  expect(rechazo(() => pagar(1, 'otro'))).toContain('No encontramos ese proveedor.');
});

test('the summary counts open orders, what is overdue and what falls due within a week', () => {
  const { db, recibir, renglones } = conDeudas([-3, -2, 7, 30]);
  const proveedorId = guardarProveedor(db, null, { nombre: 'Norte' }, AUTOR);
  // Due one day past the week, and from a second supplier with nothing overdue, so
  // `proveedoresVencidos` stays at 1.
  recibir(renglones, { proveedorId, pagoCentavos: 0, vence: dentroDe(8) });
  crearPedido(db, { renglones }, AUTOR);
  expect(resumenCompras(db)).toEqual({
    pedidosSinRecibir: 1,
    aPagarVencido: 200,
    aPagarSemana: 200,
    proveedoresVencidos: 1,
  });
});
