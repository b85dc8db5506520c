/*
 * Compares the shop's authorised vouchers with the agency's books by writing each as one line of
 * text; an empty result means that both sides agree.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import type { Ambiente } from '#shared/arca.ts';
import type { LibroArca } from './libro.ts';

/** What is in the agency's books or among the authorised vouchers, and not just so in the other. */
export function descuadres(db: Base, ambiente: Ambiente, libro: LibroArca): string[] {
  const propios = columna<string>(
    db,
    sql`SELECT concat_ws(' ', c.tipo, c.punto_venta, c.numero, c.fecha, c.doc_nro, c.total_centavos, c.neto_centavos,
                         c.cae, IIF(c.clase = 'factura', 0, a.numero))
        FROM comprobantes c LEFT JOIN comprobantes a ON a.id = c.asociado_id
        WHERE c.estado = 'autorizado' AND c.ambiente = ${ambiente}`,
  );
  // Same fields in the same order as the query, since the lines must match exactly. A voucher
  // without an associated one ends in 0, as `IIF` gives for an invoice.
  const deArca = libro.asientos.map((a) =>
    [
      a.tipo,
      a.puntoVenta,
      a.numero,
      a.fecha,
      a.docNro,
      a.totalCentavos,
      a.netoCentavos,
      a.cae,
      a.asociado?.numero ?? 0,
    ].join(' '),
  );
  return [
    ...deArca.filter((uno) => !propios.includes(uno)).map((uno) => `Sólo en ARCA: ${uno}`),
    ...propios.filter((uno) => !deArca.includes(uno)).map((uno) => `Sólo en el comercio: ${uno}`),
  ];
}
