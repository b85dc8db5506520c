/*
 * Sums up a distributor's period: sales by zone and by pre-seller, delivery stops, returns and
 * containers still out. Sales are first added up per customer and only then per zone or
 * pre-seller, so that a customer who bought several times counts once in each. The blocks are
 * worked out one after another, and the average order comes from the pre-sellers' rows already
 * read.
 */
import { MOTIVOS_DEVOLUCION } from '#shared/distribuidora.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { fila, sql } from '../../../db/sql.ts';
import { envasesEnLaCalle } from '../../distribucion/envases.ts';
import { enSuTurno, type Periodo } from '../../nucleo/respiro.ts';
import {
  contadas,
  entre,
  IMPORTE,
  porTramos,
  promedio,
  sumarGrupos,
  sumarPorTramos,
} from '../../ventas/sumas.ts';
import { mayores, porTotal } from '../desglose.ts';

export interface Distribuidora {
  porZona: { zona: string; totalCentavos: number; clientes: number }[];
  porPreventista: Preventista[];
  /**
   * Null when there were no orders.
   */
  pedidoPromedioCentavos: number | null;
  /**
   * `rendidas` takes in every stop with an outcome, so the other two are part of it and not
   * additional to it.
   */
  paradas: { rendidas: number; noEntregadas: number; parciales: number };
  devoluciones: { totalCentavos: number; porMotivo: { motivo: string; totalCentavos: number }[] };
  /**
   * As of today and not of the period. Empty when the business doesn't handle containers.
   */
  envases: { nombre: string; cantidad: number; clientes: number }[];
}

interface Preventista {
  nombre: string;
  pedidos: number;
  clientes: number;
  totalCentavos: number;
  promedioCentavos: number;
}

export async function distribuidora(db: Base, periodo: Periodo, conEnvases: boolean): Promise<Distribuidora> {
  const preventistas = await porPreventista(db, periodo);
  const pedidos = sumarPor(preventistas, (p) => p.pedidos);
  return {
    porZona: await porZona(db, periodo),
    porPreventista: preventistas,
    pedidoPromedioCentavos: pedidos ? promedio(sumarPor(preventistas, porTotal), pedidos) : null,
    paradas: await enSuTurno(() => paradas(db, periodo)),
    devoluciones: await devoluciones(db, periodo),
    envases: conEnvases ? await enSuTurno(() => envasesEnLaCalle(db)) : [],
  };
}

async function porZona(db: Base, periodo: Periodo): Promise<Distribuidora['porZona']> {
  // One row per customer, even if the sales fall in several stretches. `clientes` is 1 and is left
  // out of what is added: purchases of 1.000 and 2.000 in two stretches become 3.000 with one
  // customer. Adding it here would count stretches and not customers.
  const clientes = await sumarPorTramos<Distribuidora['porZona'][number] & { id: number }>(
    db,
    periodo,
    (tramo) => sql`SELECT c.id, COALESCE(NULLIF(c.zona, ''), 'Sin recorrido') AS zona,
                          SUM(${IMPORTE}) AS totalCentavos, 1 AS clientes
                   FROM ventas v CROSS JOIN clientes c ON c.id = v.cliente_id WHERE ${contadas(tramo)} GROUP BY c.id`,
    { por: (c) => c.id, sumar: ['totalCentavos'] },
  );
  // Now each row is a different customer, so adding up the ones gives how many there are in the
  // zone.
  const zonas = sumarGrupos(clientes, { por: (c) => c.zona, sumar: ['totalCentavos', 'clientes'] });
  // Zones whose returns equal or exceed their sales are dropped. The `id` left over from grouping
  // belongs to a customer, so it doesn't go out with the zone.
  return mayores(zonas, porTotal).flatMap(({ id: _, ...zona }) => (zona.totalCentavos > 0 ? zona : []));
}

async function porPreventista(db: Base, periodo: Periodo): Promise<Preventista[]> {
  // The key joins pre-seller and customer, with a space so that 1 and 23 don't get mixed up with
  // 12 and 3. Someone who bought through two pre-sellers counts once for each. Orders without a
  // pre-seller share a null id and are kept under their own name.
  const porCliente = await sumarPorTramos<
    Omit<Preventista, 'promedioCentavos'> & { id: number | null; clienteId: number }
  >(
    db,
    periodo,
    (tramo) => sql`SELECT u.id, p.cliente_id AS clienteId, COALESCE(u.nombre, 'Sin preventista') AS nombre,
                          COUNT(*) AS pedidos, 1 AS clientes, SUM(v.total_centavos) AS totalCentavos
                   FROM ventas v CROSS JOIN pedidos p ON p.venta_id = v.id LEFT JOIN usuarios u ON u.id = p.preventista_id
                   WHERE ${contadas(tramo)} AND +p.activo = 1 AND +p.estado IN ('entregado', 'parcial', 'reparto')
                   GROUP BY u.id, p.cliente_id`,
    { por: (p) => `${p.id} ${p.clienteId}`, sumar: ['pedidos', 'totalCentavos'] },
  );
  // Grouped by id and not by name, so two people with the same name stay apart.
  const personas = sumarGrupos(porCliente, {
    por: (p) => p.id,
    sumar: ['pedidos', 'clientes', 'totalCentavos'],
  });
  return mayores(personas, porTotal).map(({ nombre, pedidos, clientes, totalCentavos }) => ({
    nombre,
    pedidos,
    clientes,
    totalCentavos,
    promedioCentavos: promedio(totalCentavos, pedidos),
  }));
}

/**
 * Stops count by when they were accounted for and not by the date of the sale. Those still pending
 * are left out.
 */
function paradas(db: Base, periodo: Periodo): Distribuidora['paradas'] {
  return (
    fila(
      db,
      sql`SELECT COUNT(*) AS rendidas, COUNT(*) FILTER (WHERE resultado = 'no_entregado') AS noEntregadas,
                 COUNT(*) FILTER (WHERE resultado = 'parcial') AS parciales
          FROM hoja_paradas WHERE resultado <> 'pendiente' AND ${entre(sql`rendida`, periodo)}`,
    ) ?? { rendidas: 0, noEntregadas: 0, parciales: 0 }
  );
}

async function devoluciones(db: Base, periodo: Periodo): Promise<Distribuidora['devoluciones']> {
  // Only returned lines of sales that came from an order. Their sign is turned, so a line of
  // -5.000 counts as 5.000 returned.
  const devuelto = await porTramos<{ id: string | null; perdida: string | null; totalCentavos: number }>(
    db,
    periodo,
    (tramo) => sql`SELECT i.motivo_devolucion AS id, i.perdida, SUM(-i.total_centavos) AS totalCentavos
                   FROM ventas v CROSS JOIN venta_items i ON i.venta_id = v.id
                   WHERE ${contadas(tramo)} AND v.pedido_id IS NOT NULL AND +i.devuelve_item_id IS NOT NULL
                   GROUP BY 1, 2`,
  );
  // The reason's name if it is a known one, otherwise the text in `perdida`, and when that is null
  // or empty the goods are taken as back in stock.
  const conMotivo = devuelto.map(({ id, perdida, totalCentavos }) => ({
    motivo: MOTIVOS_DEVOLUCION.find((m) => m.id === id)?.nombre ?? (perdida || 'Volvió sano al stock'),
    totalCentavos,
  }));
  // Different pairs of reason and loss can end up with the same name, so they are added up again
  // by the name that is shown.
  const porMotivo = mayores(
    sumarGrupos(conMotivo, { por: (d) => d.motivo, sumar: ['totalCentavos'] }),
    porTotal,
  );
  return { totalCentavos: sumarPor(porMotivo, porTotal), porMotivo };
}
