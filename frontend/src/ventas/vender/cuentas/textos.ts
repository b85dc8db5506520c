import { formatearDinero } from '#shared/formato.ts';
import { ajustesDe, type Cuenta } from '@/caja/venta/cuentas.ts';
import { ErrorApi } from '@/nucleo/api/cliente.ts';
import { nombrePago } from '@/nucleo/comercio.ts';
import { enumerar } from '@/nucleo/formato.ts';
import type { Sumas, Tarifas } from './sumas.ts';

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

/** Why less comes off than before, where that is known: "Terminó la promoción 2x1 en alfajores". */
function promocionTerminada({ promos }: Sumas, { promociones }: Tarifas): string | undefined {
  const terminadas = promos.filter((p) => !promociones.some(({ id }) => id === p.promocionId));
  if (terminadas.length === 0) return undefined;
  const cuales = enumerar(terminadas.map((p) => p.nombre));
  return terminadas.length === 1 ? `Terminó la promoción ${cuales}` : `Terminaron las promociones ${cuales}`;
}

/**
 * What to say once the customer was told another figure; undefined while it stands. `recargo` is what the chosen way to
 * pay added to it.
 */
export function cambioDe(
  antes: Sumas,
  ahora: Sumas,
  tarifas: Tarifas,
  recargo: number,
): ErrorApi | undefined {
  if (importeDe(antes).centavos === importeDe(ahora).centavos) return undefined;
  const centavos = importeDe(antes).centavos + recargo;
  return new ErrorApi(
    `${promocionTerminada(antes, tarifas) ?? 'Cambió lo que hay que cobrar'}.`,
    // What was paid already may have been all of it.
    `${centavos === 0 ? 'Fijate' : `Ya no son ${formatearDinero(centavos)}: fijate`} el importe antes de seguir.`,
  );
}

/** The same, of a sale that was sent: whatever was paid of it by then, it was for another total. */
export function rechazoDe(
  antes: Sumas,
  ahora: Sumas,
  tarifas: Tarifas,
  recargo: number,
): ErrorApi | undefined {
  if (antes.totalCentavos === ahora.totalCentavos) return undefined;
  return new ErrorApi(
    `${promocionTerminada(antes, tarifas) ?? 'Cambió un precio o una promoción'}, y la venta no se registró.`,
    `El total ya no es ${formatearDinero(antes.totalCentavos + recargo)}: revisalo y cobrá de nuevo.`,
  );
}
