import { formatearDinero } from '#shared/formato.ts';
import { ajustesDe, type Cuenta } from '@/caja/venta/cuentas.ts';
import { nombrePago } from '@/nucleo/comercio.ts';
import type { Sumas } from './sumas.ts';

/** A sale in progress in the words that the till and the customer's display both use. */

/** From the lines to what is still due. */
export function desgloseDe(sumas: Sumas): Cuenta[] {
  const pagado = [
    ...sumas.anticipos.map(({ anticipo: { nombre, saldoCentavos }, importeCentavos }) => ({
      // Before the first article, a deposit pays nothing yet: nobody should take it for lost.
      titulo: importeCentavos < saldoCentavos ? `${nombre} (de ${formatearDinero(saldoCentavos)})` : nombre,
      centavos: 0 - importeCentavos,
    })),
    ...sumas.pagos.map((p) => ({ titulo: `Pagó con ${nombrePago(p)}`, centavos: -p.cobradoCentavos })),
  ];
  const ajustes = ajustesDe(sumas);
  const subtotal = { titulo: 'Subtotal', centavos: sumas.subtotalCentavos };
  return [...(ajustes.length === 0 && pagado.length > 0 ? [subtotal] : ajustes), ...pagado];
}

/** The one figure that matters now. */
export function importeDe(sumas: Sumas): Cuenta {
  const { renglones, totalCentavos, recargoCentavos, faltaCentavos, sobraCentavos } = sumas;
  // All of it was taken off after a part was paid: that money is still this customer's.
  if (renglones.length === 0 && sobraCentavos > 0) return { titulo: 'Ya pagó', centavos: sobraCentavos };
  if (totalCentavos < 0) {
    return { titulo: 'A favor del cliente', centavos: -totalCentavos - recargoCentavos };
  }
  return { titulo: faltaCentavos < totalCentavos ? 'Falta cobrar' : 'Total', centavos: faltaCentavos };
}
