/*
 * Keeps the balance of prepaid washes, which no column stores: it is worked out from the
 * `abono_usos` rows and from the lines of open orders. The shared SQL fragments near the end do
 * that counting, and they need `abonos` to be called `a` in the query around them. An order is
 * checked when its lines are saved or it comes back, and charging it writes the uses. Sales
 * create, retire and revive the subscriptions, and the owner of a car may change along with them.
 * Nothing here opens a transaction, so undoing earlier writes after a throw is up to the caller.
 */
import { LOCALE } from '#shared/formato.ts';
import { ESTADOS_ABIERTOS, unidadesEnteras } from '#shared/vehiculos.ts';
import type { Base } from '../../db/conexion.ts';
import {
  actualizar,
  columna,
  conjunto,
  dato,
  ejecutar,
  fila,
  filas,
  insertar,
  lista,
  sql,
} from '../../db/sql.ts';
import { esServicio, nombreVariante } from '../catalogo/variantes.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { esDePaso } from './lavadero/fila.ts';

/**
 * A subscription is one bundle of washes that a customer bought. An order that isn't charged yet reserves its washes;
 * the sale that charges it uses them.
 */
export interface Abono {
  id: number;
  clienteId: number;
  cliente: string;
  telefono: string | null;
  nombre: string;
  servicioId: number | null;
  servicio: string | null;
  /**
   * The size of the bundle when bought; using washes doesn't lower it.
   */
  lavados: number;
  usados: number;
  /** Counts uses, and no reservations. */
  quedan: number;
  comprado: string;
  /**
   * Null when no sale is linked to the subscription.
   */
  ventaNumero: number | null;
  /**
   * When the holder was told that it is running out, as an ISO date; null until then.
   */
  avisado: string | null;
}

/** Those with washes left, unless `todos`. */
export function listarAbonos(
  db: Base,
  { clienteId = null, todos = false }: { clienteId?: number | null; todos?: boolean },
): Abono[] {
  // The LEFT JOINs keep subscriptions with no fixed service or no sale in the list. Reservations
  // aren't subtracted, so a bundle of 10 with 9 uses and its last wash reserved still shows 1
  // left.
  return filas(
    db,
    sql`SELECT a.id, a.cliente_id AS clienteId, c.nombre AS cliente, c.telefono, p.nombre, a.servicio_id AS servicioId,
               s.nombre AS servicio, a.lavados, ${USOS} AS usados, MAX(0, a.lavados - ${USOS}) AS quedan,
               a.creado AS comprado, v.numero AS ventaNumero, a.avisado
        FROM abonos a JOIN clientes c ON c.id = a.cliente_id JOIN productos p ON p.id = a.producto_id
        LEFT JOIN productos s ON s.id = a.servicio_id LEFT JOIN ventas v ON v.id = a.venta_id
        WHERE a.activo = 1 ${clienteId === null ? sql`` : sql`AND a.cliente_id = ${clienteId}`}
          ${todos ? sql`` : sql`AND a.lavados > ${USOS}`}
        ORDER BY a.creado DESC, a.id DESC LIMIT 500`,
  );
}

/**
 * Once this date is set, `abonosPorTerminar` stops counting the subscription.
 */
export function marcarAvisoAbono(db: Base, id: number): void {
  actualizar(db, 'abonos', id, { avisado: new Date().toISOString() });
}

/** Those with one wash left whose holder wasn't told. */
export function abonosPorTerminar(db: Base): number {
  // Exactly one left: 10 washes with 9 uses count, while 8 uses plus a reservation don't, and
  // neither does a finished bundle.
  const porTerminar = sql`SELECT COUNT(*) FROM abonos a WHERE a.activo = 1 AND a.avisado IS NULL AND a.lavados - ${USOS} = 1`;
  return dato<number>(db, porTerminar) ?? 0;
}

// --- In an order ---------------------------------------------------------------------------------

export function validarAbonoEnOrden(
  db: Base,
  abonoId: number,
  varianteId: number,
  clienteId: number,
): number {
  // Checks that the subscription is active, then its holder, then its coverage, and hands back the
  // same id. Whether enough washes are left isn't looked at here; `controlarLavadosPedidos` does
  // that for all the lines together.
  const abono = fila<{ clienteId: number; servicioId: number | null }>(
    db,
    sql`SELECT cliente_id AS clienteId, servicio_id AS servicioId FROM abonos WHERE id = ${abonoId} AND activo = 1`,
  );
  if (!abono) throw new ErrorUsuario('Ese abono ya no está vigente.');
  if (abono.clienteId !== clienteId) {
    // The vehicle may have changed hands since.
    throw new ErrorUsuario('El abono es de otro cliente.', 'Tocá "Cobrarlo aparte" en ese servicio.');
  }
  // With no fixed service it covers whatever `esServicio` accepts. Otherwise the products are
  // compared, not the variants, so every variant of the covered service is valid.
  const cubre =
    abono.servicioId === null
      ? esServicio(db, varianteId)
      : abono.servicioId === nombreVariante(db, varianteId).productoId;
  if (!cubre) throw new ErrorUsuario(`El ${nombreAbono(db, abonoId)} no cubre ese servicio.`);
  return abonoId;
}

/** What is neither used nor reserved by another order. */
export function quedanEnAbono(db: Base, abonoId: number, ordenId: number): number {
  // The order's own reservation is left out, or saving it again would compete with itself. With 10
  // washes, 6 used and 3 reserved by another order, the result is 1. TOTAL gives 0 when there are
  // no reservations, where SUM would give NULL and turn the whole subtraction into NULL. An
  // inactive or unknown subscription yields 0.
  return (
    dato<number>(
      db,
      sql`SELECT a.lavados - ${USOS} - (SELECT ROUND(TOTAL(i.cantidad)) ${RESERVAS} AND o.id <> ${ordenId})
          FROM abonos a WHERE a.id = ${abonoId} AND a.activo = 1`,
    ) ?? 0
  );
}

/**
 * The part of an order line that the count needs, shared by lines not yet saved and rows read back
 * from `orden_items`.
 */
interface RenglonConAbono {
  abonoId: number | null;
  cantidad: number;
}

/** Of the lines that are about to be saved. */
export function controlarLavadosPedidos(
  db: Base,
  renglones: readonly RenglonConAbono[],
  ordenId: number,
): void {
  // Added up per subscription before comparing: two lines of one wash each, with one wash left,
  // would both pass if checked one by one.
  for (const [abonoId, lavados] of lavadosPorAbono(renglones)) {
    if (quedanEnAbono(db, abonoId, ordenId) >= lavados) continue;
    throw new ErrorUsuario(
      `Al ${nombreAbono(db, abonoId)} no le quedan lavados.`,
      'Cobralo aparte o vendele un abono nuevo.',
    );
  }
}

/** Of an order that comes back: others may have taken its washes since. */
export function controlarAbonosDeOrden(db: Base, ordenId: number): void {
  // Works from the saved lines, and leaves this order out of the reservations, so only what others
  // hold or have used can make it fail.
  for (const [abonoId, lavados] of lavadosDeOrden(db, ordenId)) {
    if (quedanEnAbono(db, abonoId, ordenId) >= lavados) continue;
    throw new ErrorUsuario(
      'Al abono de esta orden ya no le quedan lavados.',
      'Abrí la orden y tocá "Cobrarlo aparte" en ese servicio.',
    );
  }
}

/** The order is being charged: whoever pays first has the washes, whatever others have reserved. */
export function usarLavados(db: Base, ordenId: number, ventaId: number): void {
  const fecha = new Date().toISOString();
  for (const [abonoId, lavados] of lavadosDeOrden(db, ordenId)) {
    // Unlike `quedanEnAbono`, this subtracts uses and ignores reservations. With 10 washes, 9 used
    // and the last one reserved by two orders, the first one charged gets it and the second fails
    // here.
    const sinUsar = dato<number>(
      db,
      sql`SELECT a.lavados - ${USOS} FROM abonos a WHERE a.id = ${abonoId} AND a.activo = 1`,
    );
    // A subscription retired since gives no row, which counts as none left.
    if ((sinUsar ?? 0) < lavados) {
      throw new ErrorUsuario(
        `Al ${nombreAbono(db, abonoId)} ya no le quedan lavados para esta orden.`,
        'Abrí la orden, tocá "Cobrarlo aparte" en ese servicio y volvé a cobrarla.',
      );
    }
    // One row per wash, because `USOS` counts rows: a line of 2 washes must leave 2 rows.
    for (let i = 0; i < lavados; i++) {
      insertar(db, 'abono_usos', { abono_id: abonoId, orden_id: ordenId, venta_id: ventaId, fecha });
    }
  }
}

/**
 * The rows stay but stop counting, so the washes are back in the balance at once.
 */
export function devolverLavados(db: Base, ventaId: number): void {
  ejecutar(db, sql`UPDATE abono_usos SET activo = 0 WHERE venta_id = ${ventaId}`);
}

// --- In a sale -----------------------------------------------------------------------------------

export function crearAbonosDeVenta(
  db: Base,
  ventaId: number,
  clienteId: number | null,
  seVenden: boolean,
): void {
  // Returned subscriptions are retired first, and even when `seVenden` is false, so that a sale
  // can take some back without creating new ones.
  retirarDevueltos(db, ventaId);
  if (!seVenden) return;
  // The snake_case fields are column names of `abonos`, since each row is spread straight into the
  // insert below. Service and washes are copied from the product, so later changes to it don't
  // alter bundles already sold.
  const vendidos = filas<{
    cantidad: number;
    producto_id: number;
    servicio_id: number | null;
    lavados: number;
  }>(
    db,
    sql`SELECT i.cantidad, i.producto_id, p.abono_servicio_id AS servicio_id, p.abono_lavados AS lavados
        FROM venta_items i JOIN productos p ON p.id = i.producto_id
        WHERE i.venta_id = ${ventaId} AND i.cantidad > 0 AND p.abono_lavados > 0 ORDER BY i.id`,
  );
  // A sale without subscriptions goes through with no customer; this one stops before inserting
  // any.
  if (vendidos.length > 0 && clienteId === null) {
    throw new ErrorUsuario(
      'Elegí el cliente: el abono queda a su nombre.',
      'Tocá "Elegir el cliente" (F3) antes de cobrar.',
    );
  }
  const creado = new Date().toISOString();
  // One row per unit: 2 units of a 10-wash product make two subscriptions of 10, not one of 20.
  for (const { cantidad, ...abono } of vendidos) {
    for (let i = 0; i < unidadesEnteras(cantidad); i++) {
      insertar(db, 'abonos', { ...abono, cliente_id: clienteId, venta_id: ventaId, creado });
    }
  }
}

/** The customer has the money or the washes, never both. */
export function abonosAlAnular(db: Base, ventaId: number, reaplicar: boolean): void {
  // Putting the sale back revives what it had sold and retires again what it had taken back. That
  // second step chooses among the unstarted ones afresh, and throws if too few remain.
  if (reaplicar) {
    ejecutar(db, sql`UPDATE abonos SET activo = 1 WHERE venta_id = ${ventaId}`);
    retirarDevueltos(db, ventaId);
    return;
  }
  // A single started subscription blocks the whole cancellation. It is looked for before the
  // updates, because they clear the `activo` flag that this query filters on.
  const empezado = dato<number>(
    db,
    sql`SELECT a.id FROM abonos a WHERE a.venta_id = ${ventaId} AND a.activo = 1 AND NOT ${SIN_EMPEZAR}`,
  );
  if (empezado !== undefined) {
    throw new ErrorUsuario(
      `El ${nombreAbono(db, empezado)} de esta venta ya se usó o está anotado en una orden.`,
      'No se puede anular. Si está en una orden abierta, sacalo de ahí primero.',
    );
  }
  ejecutar(db, sql`UPDATE abonos SET activo = 0 WHERE venta_id = ${ventaId}`);
  // The earlier sales whose subscriptions this one took back. They must be read before the next
  // update, which clears the `venta_baja_id` that identifies them.
  const vuelven = columna<number>(
    db,
    sql`SELECT DISTINCT venta_id FROM abonos WHERE venta_baja_id = ${ventaId}`,
  );
  ejecutar(db, sql`UPDATE abonos SET activo = 1, venta_baja_id = NULL WHERE venta_baja_id = ${ventaId}`);
  // Comes after both updates because the owner depends on which subscriptions are active by now.
  for (const id of [ventaId, ...vuelven]) ponerDuenoDelAuto(db, id);
}

/**
 * A car that was nobody's, and was charged on one ticket with a subscription, is its holder's for as long as they have it:
 * otherwise nobody would find it on the next visit. Whose it has become since, it stays.
 */
export function ponerDuenoDelAuto(db: Base, ventaId: number): void {
  // Links the sale's subscriptions to the car of an order charged on that same sale. `vigente` is
  // 1 while at least one of them is active, so retiring one of two doesn't take the car from its
  // holder.
  const auto = fila<{ id: number; dueno: number; dePaso: number; titular: number; vigente: 0 | 1 }>(
    db,
    sql`SELECT v.id, v.cliente_id AS dueno, o.cliente_id AS dePaso, a.cliente_id AS titular, MAX(a.activo) AS vigente
        FROM abonos a JOIN ordenes_trabajo o ON o.venta_id = a.venta_id JOIN vehiculos v ON v.id = o.vehiculo_id
        WHERE a.venta_id = ${ventaId} GROUP BY v.id`,
  );
  // Without such a car, or when the order's customer doesn't pass `esDePaso`, nothing changes
  // hands.
  if (!auto || !esDePaso(db, auto.dePaso)) return;
  const { id, dueno, dePaso, titular, vigente } = auto;
  // The car moves only from the owner that the opposite state would have left. With 1 as the
  // order's customer and 7 as holder, an active subscription turns 1 into 7 and a retired one
  // turns 7 back into 1; a car that belongs to 9 isn't touched. Repeating the call therefore
  // changes nothing.
  if (dueno !== (vigente ? dePaso : titular)) return;
  const actualizado = new Date().toISOString();
  actualizar(db, 'vehiculos', id, { cliente_id: vigente ? titular : dePaso, actualizado });
}

/** Goes by the subscriptions that the earlier sale created, whatever the product is by now. */
function retirarDevueltos(db: Base, ventaId: number): void {
  // One row per returned line, with its negative quantity turned positive. Returned articles that
  // never created a subscription drop out in the join. `abonoId` just gives the error message
  // something to name.
  const devueltos = filas<{ cantidad: number; ventaId: number; productoId: number; abonoId: number }>(
    db,
    sql`SELECT -d.cantidad AS cantidad, i.venta_id AS ventaId, i.producto_id AS productoId, MIN(a.id) AS abonoId
        FROM venta_items d JOIN venta_items i ON i.id = d.devuelve_item_id
        JOIN abonos a ON a.venta_id = i.venta_id AND a.producto_id = i.producto_id
        WHERE d.venta_id = ${ventaId} AND d.cantidad < 0 GROUP BY d.id`,
  );
  for (const devuelto of devueltos) {
    const vuelven = unidadesEnteras(devuelto.cantidad);
    const sinEmpezar = columna<number>(
      db,
      sql`SELECT a.id FROM abonos a
          WHERE a.venta_id = ${devuelto.ventaId} AND a.producto_id = ${devuelto.productoId} AND a.activo = 1
            AND ${SIN_EMPEZAR}
          ORDER BY a.id LIMIT ${vuelven}`,
    );
    // If 2 were sold and one is started, returning 1 passes and returning 2 fails.
    if (sinEmpezar.length < vuelven) {
      throw new ErrorUsuario(
        `El ${nombreAbono(db, devuelto.abonoId)} ya se usó.`,
        'Un abono que ya se empezó a usar no se puede cambiar.',
      );
    }
    // `venta_baja_id` records which sale took them back, so that cancelling it can revive exactly
    // these. Being inactive, they can't be picked again by another returned line of the same sale.
    ejecutar(
      db,
      sql`UPDATE abonos SET activo = 0, venta_baja_id = ${ventaId} WHERE id IN ${conjunto(sinEmpezar)}`,
    );
    ponerDuenoDelAuto(db, devuelto.ventaId);
  }
}

// --- Counting, of the subscription `a` -----------------------------------------------------------

const USOS = sql`(SELECT COUNT(*) FROM abono_usos u WHERE u.abono_id = a.id AND u.activo = 1)`;

/** A wash that was paid on entry is still open, but is a use by then. */
const RESERVAS = sql`FROM orden_items i CROSS JOIN ordenes_trabajo o ON o.id = i.orden_id
  WHERE i.abono_id = a.id AND i.activo = 1
    AND o.activo = 1 AND o.venta_id IS NULL AND o.estado IN (${lista(ESTADOS_ABIERTOS)})`;

/**
 * Neither used nor reserved by an open order. It embeds the two fragments above when the module
 * loads, so it has to be declared after them.
 */
const SIN_EMPEZAR = sql`(${USOS} = 0 AND NOT EXISTS (SELECT 1 ${RESERVAS}))`;

function lavadosDeOrden(db: Base, ordenId: number): Map<number, number> {
  return lavadosPorAbono(
    filas(
      db,
      sql`SELECT abono_id AS abonoId, cantidad FROM orden_items WHERE orden_id = ${ordenId} AND activo = 1`,
    ),
  );
}

/**
 * Lines without a subscription are skipped and the rest are added up: 1 and 2 washes on
 * subscription 5 give 5 → 3.
 */
function lavadosPorAbono(renglones: readonly RenglonConAbono[]): Map<number, number> {
  const lavados = new Map<number, number>();
  for (const { abonoId, cantidad } of renglones) {
    if (abonoId !== null) lavados.set(abonoId, (lavados.get(abonoId) ?? 0) + unidadesEnteras(cantidad));
  }
  return lavados;
}

/** As it stands inside a sentence. */
function nombreAbono(db: Base, id: number): string {
  // Doesn't filter by `activo`, so that messages can also name a retired subscription.
  const nombre = dato<string>(
    db,
    sql`SELECT p.nombre FROM abonos a JOIN productos p ON p.id = a.producto_id WHERE a.id = ${id}`,
  );
  return nombre?.toLocaleLowerCase(LOCALE) ?? 'abono';
}
