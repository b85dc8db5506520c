/*
 * Sums up the work orders delivered in a period: how many, what they charged, labour and parts,
 * the most frequent jobs and the vehicles that came back. The ids of the delivered orders are read
 * first; `leerOrdenes` and `leerItems` then work on batches of ids, and the partial rows are put
 * together in memory.
 */
import { LOCALE } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, filas, sql } from '../../../db/sql.ts';
import { leerPorTandas, type Periodo } from '../../nucleo/respiro.ts';
import { TIPO } from '../../oficios/ordenes/ficha.ts';
import { entre, promedio, sumarGrupos } from '../../ventas/sumas.ts';
import { mayores } from '../desglose.ts';

/** Of the work orders that were delivered in the period. */
export interface Taller {
  ordenes: number;
  ticketCentavos: number;
  manoDeObraCentavos: number;
  repuestosCentavos: number;
  servicios: { nombre: string; veces: number }[];
  /** Of the `vehiculos`, those that had been delivered before. */
  volvieron: number;
  vehiculos: number;
}

export async function taller(db: Base, periodo: Periodo): Promise<Taller | null> {
  const entregadas = columna<number>(
    db,
    sql`SELECT id FROM ordenes_trabajo WHERE estado = 'entregada' AND ${entre(sql`entregado`, periodo)}`,
  );
  const ordenes = await leerPorTandas(entregadas, (tanda) => leerOrdenes(db, tanda, periodo.desde));
  // Only here are inactive orders out, since `leerOrdenes` drops them, so the check is on its
  // result and not on `entregadas`.
  if (ordenes.length === 0) return null;
  const items = await leerPorTandas(
    ordenes.map((o) => o.id),
    (tanda) => leerItems(db, tanda),
  );
  // An order without a standing sale is left out of the average, while one charged at 0 stays in
  // it: null, 0 and 1000 average 500.
  const cobradas = ordenes.flatMap((o) => o.cobrado ?? []);
  const trabajos = items.filter((i) => i.tipo === 'trabajo');
  const repuestos = items.filter((i) => i.tipo === 'articulo');
  // SQLite's lower case stops at the accents.
  const servicios = sumarGrupos(trabajos, {
    // The same job can arrive in several rows, from different batches or written in different
    // case, and is counted as one.
    por: (t) => t.nombre.toLocaleLowerCase(LOCALE),
    sumar: ['veces'],
  });
  // A vehicle delivered twice in the period counts once.
  const vehiculos = (cuales: readonly Orden[]) => new Set(cuales.map((o) => o.vehiculoId)).size;
  return {
    ordenes: ordenes.length,
    ticketCentavos: promedio(
      sumarPor(cobradas, (total) => total),
      cobradas.length,
    ),
    manoDeObraCentavos: entero(sumarPor(trabajos, (t) => t.importe)),
    repuestosCentavos: entero(sumarPor(repuestos, (r) => r.importe)),
    servicios: mayores(servicios, (s) => s.veces, 8).map(({ nombre, veces }) => ({ nombre, veces })),
    volvieron: vehiculos(ordenes.filter((o) => o.volvio)),
    vehiculos: vehiculos(ordenes),
  };
}

interface Orden {
  id: number;
  vehiculoId: number;
  /** Null without a sale that stands. */
  cobrado: number | null;
  volvio: 0 | 1;
}

function leerOrdenes(db: Base, ids: readonly number[], desde: string): Orden[] {
  // `volvio` looks for a delivery before the period began, so two deliveries within it don't make
  // a return. The sale's state is tested in the join, because in the WHERE it would drop the
  // orders without a closed sale. The unary plus keeps SQLite from using an index on `entregado`
  // there.
  return filas(
    db,
    sql`SELECT o.id, o.vehiculo_id AS vehiculoId, v.total_centavos AS cobrado, EXISTS (
                 SELECT 1 FROM ordenes_trabajo antes
                 WHERE antes.vehiculo_id = o.vehiculo_id AND antes.estado = 'entregada' AND antes.activo = 1
                   AND +antes.entregado < ${desde}) AS volvio
        FROM ordenes_trabajo o LEFT JOIN ventas v ON v.id = o.venta_id AND v.estado = 'cerrada'
        WHERE o.id IN ${conjunto(ids)} AND o.activo = 1`,
  );
}

/** The parts come as one row. What the customer brought is counted, and has no price. */
function leerItems(db: Base, ordenIds: readonly number[]) {
  // Rows other than jobs get an empty name, so they fall into one group per type. TOTAL gives 0
  // and not null when the filter leaves no row.
  return filas<{ tipo: string; nombre: string; veces: number; importe: number }>(
    db,
    sql`SELECT tipo, IIF(tipo = 'trabajo', descripcion, '') AS nombre, COUNT(*) AS veces,
               TOTAL(precio_centavos * cantidad) FILTER (WHERE del_cliente = 0) AS importe
        FROM (SELECT i.descripcion, i.precio_centavos, i.cantidad, i.del_cliente, ${TIPO} AS tipo
              FROM orden_items i WHERE i.orden_id IN ${conjunto(ordenIds)} AND i.activo = 1)
        GROUP BY 1, 2`,
  );
}
