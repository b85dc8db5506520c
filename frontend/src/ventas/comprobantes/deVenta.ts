/*
 * Works out from a sale's vouchers which invoice still stands, which exchanged lines were
 * credited, and what to warn before the sale is voided. A voucher whose items are null covers the
 * sale whole; one with items covers just those lines. The warning builds on the other two answers,
 * so all of them follow the same reading of the list.
 */
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';

/** What a sale's vouchers say of it. */

export const estaPendiente = ({ estado }: Comprobante) => estado === 'pendiente';

/** The note that takes that invoice back whole. */
export const notaDe = (factura: Comprobante, { comprobantes }: Venta) =>
  comprobantes.find((c) => c.asociadoId === factura.id && (c.items === null || factura.items !== null));

export function facturaVigente(venta: Venta): Comprobante | undefined {
  // Takes the last whole invoice in the list, so the result depends on the order of the vouchers.
  // Invoices for some lines only are passed over.
  const ultima = venta.comprobantes.findLast((c) => c.clase === 'factura' && c.items === null);
  return ultima && !notaDe(ultima, venta) ? ultima : undefined;
}

/** The lines that came back in an exchange and have a credit note of their own. */
export function renglonesConNota({ comprobantes, renglones }: Pick<Venta, 'comprobantes' | 'renglones'>) {
  const ids = comprobantes.flatMap((c) => (c.clase === 'nota_credito' && c.items) || []);
  // Filtering the sale's lines keeps their order and lists each once, even if two notes name it.
  return renglones.filter(({ id }) => ids.includes(id));
}

export function avisoAlAnular(venta: Venta): string {
  const factura = facturaVigente(venta);
  // Either part may be missing; with neither, the warning is an empty string.
  return [
    factura && queEsDeSuFactura(factura),
    renglonesConNota(venta).length > 0 && 'Lo que volvió en este cambio queda otra vez facturado.',
  ]
    .filter(Boolean)
    .join(' ');
}

function queEsDeSuFactura({ retenido, estado, nombre }: Comprobante): string {
  // Being held is checked before the state, since a held invoice that is pending would otherwise
  // get the ordinary pending text.
  if (retenido) {
    return 'Su factura volvió con una copia de seguridad: si ARCA ya la tiene, la nota de crédito no sale sola.';
  }
  if (estado === 'autorizado') return `Su ${nombre} se anula con una nota de crédito, que sale sola.`;
  return estado === 'pendiente'
    ? 'Su factura se descarta o, si ya llegó a ARCA, se anula con una nota de crédito.'
    : 'Su factura, que no se autorizó, se descarta.';
}
