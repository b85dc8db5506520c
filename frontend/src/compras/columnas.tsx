/*
 * Builds the columns of a purchases table and the short text that names a purchase's receipt. The
 * caller chooses the layout: with `conProveedor` the supplier leads the third column and the
 * receipt goes under it as detail, without it the receipt text takes that place by itself. Both
 * layouts go through `decirComprobante`, so a receipt reads the same in either.
 */
import type { ResumenCompra } from '#servidor/lib/compras/ficha.ts';
import { NOMBRE_COMPROBANTE_COMPRA, nombreEstadoCompra } from '#shared/compras.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';

/** "Factura A 0001-00001234"; empty when nothing is known of it. */
export const decirComprobante = ({ factura: { tipo }, remito }: ResumenCompra) =>
  [tipo && NOMBRE_COMPROBANTE_COMPRA[tipo], remito].filter(Boolean).join(' ');

/** Among a supplier's own purchases its name says nothing. */
export function columnasDeCompras({ conProveedor }: { conProveedor: boolean }): Columna<ResumenCompra>[] {
  return [
    { titulo: 'N.º', ancho: 4.5, orden: 'numero', celda: (c) => <b className="cifra">{c.numero}</b> },
    { titulo: 'Fecha', ancho: 7, orden: 'fecha', celda: (c) => formatearFecha(c.fecha) },
    conProveedor
      ? {
          titulo: 'Proveedor',
          orden: 'proveedor',
          minimo: 9,
          // A purchase without a supplier still needs a main text, since the receipt under it may
          // be an empty string.
          celda: (c) => <Doble detalle={decirComprobante(c)}>{c.proveedor ?? 'Sin proveedor'}</Doble>,
        }
      : { titulo: 'Comprobante', minimo: 9, celda: decirComprobante },
    { titulo: 'Cargó', ancho: 11, prescindible: true, celda: (c) => c.usuario },
    {
      titulo: 'Total',
      ancho: 9,
      numero: true,
      orden: 'total',
      // An annulled purchase keeps its amount, struck through.
      celda: (c) => (
        <Dinero centavos={c.totalCentavos} fw={600} td={c.anulada ? 'line-through' : undefined} />
      ),
    },
    { titulo: 'Estado', ancho: 10, celda: (c) => <Insignia estado={nombreEstadoCompra(c)} /> },
  ];
}
