/*
 * Proposes the lines of a new order from earlier finished ones. `loDeLaUltimaVez` takes the
 * vehicle's latest finished order, and without one `loDelModelo` looks at what was used on
 * vehicles of the same make and model. Both end in `propuesto`, which works out the totals again
 * and clears what belonged to the old order. Nothing is written here.
 */
import { unidadDe } from '#shared/productos.ts';
import { GRATIS, sinFinal } from '#shared/vehiculos.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, filas, sql } from '../../../db/sql.ts';
import { PRECIO } from '../../catalogo/variantes.ts';
import { mismoTexto } from '../../nucleo/comparar.ts';
import { precioDeHoy } from '../estetica.ts';
import { obtenerVehiculo, type Vehiculo } from '../vehiculos.ts';
import { type RenglonOrden, renglonesDe, TIPO } from './ficha.ts';

type RenglonPropuesto = Omit<RenglonOrden, 'id'>;

export interface UltimaVez {
  origen: 'vehiculo' | 'modelo' | null;
  renglones: RenglonPropuesto[];
}

/**
 * Names the alias `o`, so a query that takes it in must call `ordenes_trabajo` that.
 */
const HECHA = sql`o.activo = 1 AND o.estado IN ('terminada', 'entregada')`;

/** What to fill a new order with: the vehicle's last job at today's prices, else the parts that its model takes. */
export function loDeLaUltimaVez(db: Base, vehiculoId: number): UltimaVez {
  const vehiculo = obtenerVehiculo(db, vehiculoId);
  const ultima = dato<number>(
    db,
    sql`SELECT o.id FROM ordenes_trabajo o WHERE o.vehiculo_id = ${vehiculoId} AND ${HECHA}
        ORDER BY o.creado DESC, o.id DESC LIMIT 1`,
  );
  // The model is asked only when there is no finished order. If that order held nothing but the
  // customer's own parts, the result is an empty list with origin 'vehiculo'.
  if (ultima === undefined) return loDelModelo(db, vehiculo);
  const renglones = renglonesDe(db, ultima)
    .filter((r) => !r.delCliente)
    .map(({ id: _, ...r }) => {
      // A line without a variant keeps the price it had then, and so does one for which no price
      // of today is found.
      const deHoy = r.varianteId === null ? undefined : precioDeHoy(db, r.varianteId, vehiculo.tamano);
      return propuesto({
        ...r,
        descripcion: sinFinal(r.descripcion, GRATIS),
        precioCentavos: deHoy ?? r.precioCentavos,
      });
    });
  return { origen: 'vehiculo', renglones };
}

type Articulo = Omit<RenglonPropuesto, 'totalCentavos' | 'mecanico' | 'delCliente' | 'abonoId'>;

function loDelModelo(db: Base, { marca, modelo }: Vehiculo): UltimaVez {
  // The inner query ranks variants by distinct orders, so one listed twice in an order counts
  // once. The quantity is the largest seen on a line: 1, 4 and 2 propose 4.
  const usados = filas<Omit<Articulo, 'llevaStock'> & { llevaStock: 0 | 1; vigente: 0 | 1 }>(
    db,
    sql`SELECT 'articulo' AS tipo, v.id AS varianteId, p.id AS productoId, p.nombre AS descripcion,
               p.controla_stock AS llevaStock, p.unidad, u.cantidad, ${PRECIO} AS precioCentavos, v.activo AND p.activo AS vigente
        FROM (SELECT i.variante_id, COUNT(DISTINCT o.id) AS veces, MAX(i.cantidad) AS cantidad
              FROM vehiculos m CROSS JOIN ordenes_trabajo o ON o.vehiculo_id = m.id
              CROSS JOIN orden_items i ON i.orden_id = o.id
              WHERE ${mismoTexto(sql`m.modelo`, modelo)} AND ${mismoTexto(sql`m.marca`, marca)} AND ${HECHA}
                AND i.activo = 1 AND i.variante_id IS NOT NULL AND ${TIPO} = 'articulo'
              GROUP BY i.variante_id ORDER BY veces DESC LIMIT 8) u
        JOIN variantes v ON v.id = u.variante_id JOIN productos p ON p.id = v.producto_id ORDER BY u.veces DESC`,
  );
  // Inactive articles are dropped after the limit of 8, so fewer may come back, even none with
  // origin 'modelo'.
  return {
    origen: usados.length > 0 ? 'modelo' : null,
    renglones: usados.flatMap(({ vigente, ...r }) =>
      vigente ? propuesto({ ...r, llevaStock: r.llevaStock === 1, unidad: unidadDe(r.unidad) }) : [],
    ),
  };
}

/**
 * The spread comes first because `r` may still carry the old total, mechanic and subscription at
 * run time; the fields after it replace them.
 */
function propuesto(r: Articulo): RenglonPropuesto {
  const totalCentavos = totalRenglon(r.precioCentavos, r.cantidad);
  return { ...r, totalCentavos, mecanico: null, delCliente: false, abonoId: null };
}
