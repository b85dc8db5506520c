/*
 * Renders the notice for a sale that still has no number, joining the caller's children with the
 * text facturaDemorada derives from the sale.
 */
import { Alert } from '@mantine/core';
import type { ReactNode } from 'react';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { facturaDemorada } from '@/caja/venta/cuentas.ts';

/** What becomes of a sale that a register made without connection. */
export function Provisoria({ venta, children }: { venta: Venta; children?: ReactNode }) {
  // One payment with medio 'plan' among several is enough; with none, conPlan is false and React
  // prints nothing for it.
  const conPlan = venta.pagos.some((pago) => pago.medio === 'plan');
  return (
    <Alert color="orange" p="xs" role="note">
      Recibe su número al llegar a la PC principal. {children} {facturaDemorada(venta)}{' '}
      {conPlan && 'El plan para firmar se imprime después, desde Cuotas.'}
    </Alert>
  );
}
