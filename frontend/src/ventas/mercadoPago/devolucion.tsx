/*
 * Names a sale's payments with their Mercado Pago mark, adds up what can go back through it, and
 * sends that money back. The sales being refunded are kept in a cell outside the components, so a
 * refund begun elsewhere on this screen also shows as under way in FaltaDevolver. The amount comes
 * from the sale's own payments, so the notice goes away once fresh data no longer has any to
 * return.
 */
import { Text } from '@mantine/core';
import { IconCashBanknote } from '@tabler/icons-react';
import type { Devolucion } from '#servidor/lib/enLinea/mercadoPago/devolver.ts';
import type { PagoDeVenta, Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import type { MarcaMp } from '#shared/mercadoPago.ts';
import { sumarPor } from '#shared/tablas.ts';
import { api, comoRechazo } from '@/nucleo/api/cliente.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { celda, useCelda } from '@/nucleo/celda.ts';
import { nombrePago } from '@/nucleo/comercio.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { tiene, useSesion } from '@/nucleo/sesion/sesion.ts';

/** What a sale shows of Mercado Pago, and the way back of its money. */

const NOMBRE_MARCA: Readonly<Record<MarcaMp, string>> = {
  pagado: 'Mercado Pago',
  a_mano: 'Mercado Pago, marcado a mano',
  devuelto: 'devuelto por Mercado Pago',
};

export const nombreConMarca = (pago: PagoDeVenta) =>
  pago.mercadoPago ? `${nombrePago(pago)} (${NOMBRE_MARCA[pago.mercadoPago]})` : nombrePago(pago);

/**
 * Payments marked by hand or already returned don't count, nor does any payment when
 * tiene('mercado_pago') is false.
 */
export const vuelveSolo = (pago: PagoDeVenta) => pago.mercadoPago === 'pagado' && tiene('mercado_pago');

/**
 * With 3000 in cash and 5000 marked «pagado», this gives 5000, as long as vuelveSolo accepts the
 * second.
 */
export const porDevolver = ({ pagos }: Venta) => sumarPor(pagos.filter(vuelveSolo), (p) => p.cobradoCentavos);

/** The sales whose refund this screen is waiting for: the dialog that asked for it is gone by then. */
const enCamino = celda<readonly number[]>([]);

/**
 * A failed request ends in a notice instead of a rejection, so the steps after it still run and
 * the sale doesn't stay marked as being refunded.
 */
export async function devolver({ id, numero }: Venta): Promise<void> {
  enCamino.poner([...enCamino.leer(), id]);
  try {
    const { devueltoCentavos } = await api.post<Devolucion>(`/mercadopago/ventas/${id}/devolver`);
    avisar(`Se devolvieron ${formatearDinero(devueltoCentavos)} de la venta N.º ${numero} por Mercado Pago`);
  } catch (error) {
    // The service's hints for a failure are written for a till that is charging.
    avisar(`La venta N.º ${numero} está anulada, pero Mercado Pago no confirmó la devolución.`, {
      detalle: `${comoRechazo(error).message} Probá de nuevo desde esa venta: no se devuelve dos veces.`,
      falla: true,
    });
  }
  // Awaited before the mark is removed: otherwise the button could come free over the old data,
  // with the refunded amount still shown as due.
  await refrescar();
  // Reads the cell again, because other refunds may have started or ended during the waits.
  enCamino.poner(enCamino.leer().filter((otra) => otra !== id));
}

/** In an annulled sale. */
export function FaltaDevolver({ venta }: { venta: Venta }) {
  const { puede } = useSesion();
  const devolviendo = useCelda(enCamino).includes(venta.id);
  const centavos = porDevolver(venta);
  // Nothing to return through Mercado Pago, so neither the text nor the F9 button is drawn.
  if (centavos === 0) return null;
  return (
    <>
      <Text size="sm" fw={600} mt="xs">
        {devolviendo ? 'Devolviendo' : 'Falta devolver'} {formatearDinero(centavos)} por Mercado Pago.
      </Text>
      {puede('ventas', 'editar') && (
        <Boton
          mt="xs"
          mr="xs"
          icono={IconCashBanknote}
          tecla="F9"
          loading={devolviendo}
          onClick={() => devolver(venta)}
        >
          Devolver la plata
        </Boton>
      )}
    </>
  );
}
