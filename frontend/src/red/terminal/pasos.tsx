/*
 * Adds a note to the sale screen, below the buyer and at the payment step, when the sale was made
 * without connection and loaded again. It sets what was collected then against what the same sale
 * adds up to now.
 */
import { Text } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import { nombrePago, useConfigVentas } from '@/nucleo/comercio.ts';
import { cuando, enumerar } from '@/nucleo/formato.ts';
import { sumasDe } from '@/ventas/vender/cuentas/sumas.ts';
import type { Lugares, Pasos } from '@/ventas/vender/pasos.ts';

export const cajaConectada: Pasos = { partes: { bajoElComprador: DeNuevo, cobro: DeNuevo } };

function DeNuevo({ venta }: Lugares['cobro']) {
  const config = useConfigVentas().data;
  if (!venta.deNuevo || !config) return null;
  const { fecha, pagos, faltantes = [], papel, totalCentavos } = venta.deNuevo;
  const sumas = sumasDe(venta, config);
  // The surcharge counts too: if 100000 was collected and the lines now give 98000 plus 2000 of
  // surcharge, the totals match and no warning appears.
  const ahora = sumas.totalCentavos + sumas.recargoCentavos;
  // The set names a way of paying once, even if two payments used it.
  const con = enumerar([...new Set(pagos.map(nombrePago))]);
  return (
    <Text size="xs" c="orange" fw={600} role="note">
      Venta sin conexión ({cuando(fecha)}), cargada de nuevo.{' '}
      {con && `Ya se cobró: ${formatearDinero(totalCentavos)} con ${con}.`}{' '}
      {ahora !== totalCentavos && `Ahora suma ${formatearDinero(ahora)}: la caja no va a coincidir.`}{' '}
      {papel && `Era de ${papel}: mejor cobrala desde ahí, y después descartá esta.`}{' '}
      {faltantes.length > 0 && `Falta lo que ya no se vende: ${enumerar(faltantes)}.`}
    </Text>
  );
}
