import { texto } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import type { EstadoOrden } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import {
  actualizar,
  columna,
  dato,
  ejecutar,
  fila,
  filas,
  type Sql,
  sql,
  transaccion,
} from '../../../db/sql.ts';
import { type Salida, salidasDeStock } from '../../catalogo/salidas.ts';
import { esServicio, varianteALaVenta } from '../../catalogo/variantes.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { campos } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { deSuOrden } from '../../ventas/renglones.ts';
import type { RenglonDeOrden } from '../../ventas/vecinos.ts';
import { devolverLavados, ponerDuenoDelAuto, usarLavados } from '../abonos.ts';
import { leerConfigLavadero } from '../lavadero/config.ts';
import { altaDeServicio, MANO_DE_OBRA } from '../servicios.ts';
import { CLIENTE_DE_ORDEN } from '../vehiculos.ts';
import { type Orden, obtenerOrden } from './ficha.ts';

/**
 * An order is charged by an ordinary sale, once and whole. Its quantities and prices hold whatever the till sends,
 * and its parts leave the stock with that sale.
 */
export interface OrdenEnCaja {
  ordenId: number;
  numero: number;
  clienteId: number;
  cliente: string;
  items: ItemEnCaja[];
  /** What goes to the insurer's account; the customer pays the franchise. */
  aseguradora: {
    clienteId: number;
    nombre: string;
    importeCentavos: number;
    franquiciaCentavos: number;
  } | null;
}

interface ItemEnCaja {
  ordenItemId: number;
  varianteId: number;
  productoId: number;
  nombre: string;
  unidad: Unidad;
  cantidad: number;
  precioCentavos: number;
  controlaStock: boolean;
  stock: number | null;
  costo?: number;
}

export function ordenParaCaja(
  db: Base,
  id: number,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): OrdenEnCaja {
  const orden = obtenerOrden(db, id);
  const { numero, clienteId, cliente } = orden;
  verificarSinCerrar(orden);
  if (orden.estado === 'presupuesto')
    throw new ErrorUsuario(`La orden N.º ${numero} todavía no está aprobada.`, APROBALA);
  const cobrables = orden.renglones.filter((r) => !r.delCliente);
  if (cobrables.length === 0) throw new ErrorUsuario('La orden no tiene nada para cobrar.');

  const manoDeObra = cobrables.some((r) => r.varianteId === null)
    ? varianteManoDeObra(db, usuarioId, funciones)
    : null;
  const aseguradora = funciones.has('siniestros') ? parteDeLaAseguradora(orden) : null;
  return { ordenId: id, numero, clienteId, cliente, items: itemsParaCaja(db, id, manoDeObra), aseguradora };
}

/** What lines of free text are sold as. It is made when it is first needed, whoever is at the till. */
function varianteManoDeObra(db: Base, usuarioId: number, funciones: ReadonlySet<Funcion>): number {
  const vigente = varianteALaVenta(db, leerAjuste(db, 'producto_mano_obra'));
  if (vigente) return vigente.id;
  return transaccion(db, () => {
    const alta = { nombre: MANO_DE_OBRA, precioCentavos: 0, categoria: 'Servicios' };
    const { varianteId } = altaDeServicio(db, alta, usuarioId, funciones);
    guardarAjuste(db, 'producto_mano_obra', varianteId);
    return varianteId;
  });
}

/**
 * On vehicles that were being worked on, or waited to be charged, at that instant. An order, or a sale, was then as its
 * first change since found it; an undo found what the change that it took back had left.
 */
export function puestoEnOrdenes(db: Base, instante: string): Salida[] {
  const valia = (venta: Sql) => sql`(${venta}.fecha <= ${instante} AND COALESCE(
    (SELECT NOT deshace FROM anuladas WHERE anuladas.id = ${venta}.id), ${venta}.estado = 'cerrada'))`;
  return filas<Salida>(
    db,
    sql`WITH cambios AS MATERIALIZED (
          SELECT MIN(a.id), a.entidad, a.entidad_id AS id, a.accion = 'deshacer' AS deshace,
                 COALESCE(a.antes, d.despues) AS foto
          FROM auditoria a LEFT JOIN auditoria d ON d.id = a.deshace_id
          WHERE a.fecha > ${instante} AND +a.entidad IN ('orden_trabajo', 'venta_anulada')
          GROUP BY +a.entidad, +a.entidad_id
        ), anuladas AS (SELECT id, deshace FROM cambios WHERE entidad = 'venta_anulada')
        SELECT i.variante_id AS varianteId, SUM(i.cantidad) AS cantidad
        FROM (SELECT id FROM ordenes_trabajo WHERE estado IN ('en_taller', 'esperando', 'terminada')
              UNION SELECT id FROM cambios WHERE entidad = 'orden_trabajo'
              UNION SELECT orden_id FROM ventas WHERE fecha > ${instante}
              UNION SELECT orden_id FROM ventas WHERE id IN (
                SELECT id FROM anuladas UNION SELECT vendido.venta_id FROM anuladas
                JOIN venta_items d ON d.venta_id = anuladas.id JOIN venta_items vendido ON vendido.id = d.devuelve_item_id)) cual
        CROSS JOIN ordenes_trabajo o ON o.id = cual.id
        CROSS JOIN orden_items i ON i.orden_id = o.id
        LEFT JOIN cambios c ON c.entidad = 'orden_trabajo' AND c.id = o.id
        WHERE o.creado <= ${instante} AND COALESCE(c.foto ->> '$.orden.activo', o.activo) = 1
          AND COALESCE(c.foto ->> '$.orden.estado', o.estado) NOT IN ('presupuesto', 'cancelada')
          AND IIF(c.foto IS NULL, i.activo, i.id IN (SELECT value FROM json_each(c.foto, '$.renglones')))
          AND i.del_cliente = 0 AND i.variante_id IS NOT NULL
          AND NOT EXISTS (
            SELECT 1 FROM ventas v JOIN venta_items vendido ON vendido.venta_id = v.id AND vendido.cantidad > 0
            WHERE v.orden_id = o.id AND ${valia(sql`v`)} AND ${deSuOrden(sql`vendido`)}
              AND vendido.cantidad > (
              SELECT ROUND(TOTAL(-d.cantidad), 3) FROM venta_items d JOIN ventas dv ON dv.id = d.venta_id
              WHERE d.devuelve_item_id = vendido.id AND ${valia(sql`dv`)}))
        GROUP BY i.variante_id`,
  ).flatMap((i) => {
    const salen = salidasDeStock(db, i.varianteId, i.cantidad);
    // Of what keeps no stock yet, for whoever is the first to count it.
    return salen.length > 0 ? salen : [i];
  });
}

// --- Inside the sale -----------------------------------------------------------------------------

/** For a line of free text. A register without connection may have made one of its own, whose id means nothing here. */
export function manoDeObraDelRenglon(
  db: Base,
  ordenItemId: number,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): number | undefined {
  const esLibre = dato(db, sql`SELECT 1 FROM orden_items WHERE id = ${ordenItemId} AND variante_id IS NULL`);
  return esLibre ? varianteManoDeObra(db, usuarioId, funciones) : undefined;
}

export function renglonDeOrden(
  db: Base,
  ordenId: number,
  ordenItemId: number,
  varianteId: number,
): RenglonDeOrden {
  const renglon = fila<RenglonDeOrden & { suya: number | null; estado: EstadoOrden; ventaId: number | null }>(
    db,
    sql`SELECT i.variante_id AS suya, i.cantidad, i.precio_centavos AS precio, ${NOMBRE_EN_CAJA} AS nombre, o.estado,
               o.venta_id AS ventaId
        FROM orden_items i JOIN ordenes_trabajo o ON o.id = i.orden_id
        WHERE i.id = ${ordenItemId} AND o.id = ${ordenId} AND o.activo = 1 AND ${COBRABLE}`,
  );
  if (!renglon || !(renglon.suya === null ? esManoDeObra(db, varianteId) : renglon.suya === varianteId)) {
    throw new ErrorUsuario('Un renglón ya no coincide con la orden.', COBRALA_DE_NUEVO);
  }
  const { cantidad, precio, nombre, estado, ventaId } = renglon;
  if (estado === 'entregada' || estado === 'cancelada' || ventaId !== null) {
    throw new ErrorUsuario('Esa orden ya no se puede cobrar.');
  }
  if (estado === 'presupuesto') throw new ErrorUsuario('Esa orden todavía no está aprobada.', APROBALA);
  return { cantidad, precio, nombre };
}

export function controlarOrdenCompleta(db: Base, ordenId: number, ordenItemIds: readonly number[]): void {
  const suyos = columna<number>(
    db,
    sql`SELECT i.id FROM orden_items i WHERE i.orden_id = ${ordenId} AND ${COBRABLE}`,
  );
  if (suyos.length === ordenItemIds.length && suyos.every((id) => ordenItemIds.includes(id))) return;
  throw new ErrorUsuario(
    'La venta no tiene todos los renglones de la orden.',
    `${COBRALA_DE_NUEVO} Si hay que cambiar algo, cambialo en la orden.`,
  );
}

/**
 * Charging delivers it, except for a wash that is paid as it comes in, which stays in the queue. One that was delivered
 * already stays so from then on: commissions go by that.
 */
export function marcarOrdenCobrada(db: Base, ordenId: number, ventaId: number, entregado?: string): void {
  const orden = fila<Pick<Orden, 'numero' | 'estado' | 'clienteId' | 'ventaId' | 'terminado'>>(
    db,
    sql`SELECT numero, estado, ${CLIENTE_DE_ORDEN} AS clienteId, venta_id AS ventaId, terminado
        FROM ordenes_trabajo o WHERE id = ${ordenId} AND activo = 1`,
  );
  if (!orden) throw new ErrorUsuario('No encontramos la orden que se está cobrando.');
  verificarSinCerrar(orden);
  const alEntrar = orden.estado === 'en_taller' && leerConfigLavadero(db).cobro === 'entrar';
  if (orden.estado !== 'terminada' && !alEntrar) {
    throw new ErrorUsuario(`La orden N.º ${orden.numero} no está terminada.`, 'Terminala antes de cobrarla.');
  }
  usarLavados(db, ordenId, ventaId);
  const ahora = new Date().toISOString();
  actualizar(db, 'ordenes_trabajo', ordenId, {
    venta_id: ventaId,
    cliente_id: orden.clienteId,
    actualizado: ahora,
    ...(!alEntrar && {
      estado: 'entregada',
      terminado: orden.terminado ?? ahora,
      entregado: entregado ?? ahora,
    }),
  });
  ponerDuenoDelAuto(db, ventaId);
}

export function desmarcarOrdenCobrada(db: Base, ventaId: number): void {
  ejecutar(
    db,
    sql`UPDATE ordenes_trabajo
        SET estado = IIF(estado = 'entregada', 'terminada', estado), entregado = NULL, venta_id = NULL,
            actualizado = ${new Date().toISOString()}
        WHERE venta_id = ${ventaId}`,
  );
  devolverLavados(db, ventaId);
}

/** All that the sale charged of it came back. Gives what must still be so when that is taken back. */
export function abrirOrdenDevuelta(db: Base, ventaId: number): string {
  const entregado = dato<string>(db, sql`SELECT entregado FROM ordenes_trabajo WHERE venta_id = ${ventaId}`);
  desmarcarOrdenCobrada(db, ventaId);
  return JSON.stringify({ entregado, contenido: contenidoDeLaOrden(db, ventaId) });
}

/** The sale stands again. */
export function cerrarOrdenDevuelta(db: Base, ordenId: number, ventaId: number, como: string): void {
  const { entregado, contenido } = campos(JSON.parse(como));
  const otra = dato<number>(
    db,
    sql`SELECT v.numero FROM ordenes_trabajo o JOIN ventas v ON v.id = o.venta_id WHERE o.id = ${ordenId}`,
  );
  if (otra !== undefined) {
    throw new ErrorUsuario(
      `No se puede anular: la orden que volvió ya se cobró de nuevo en la venta N.º ${otra}.`,
      `Anulá primero la venta N.º ${otra}.`,
    );
  }
  if (contenido !== contenidoDeLaOrden(db, ventaId)) {
    throw new ErrorUsuario(
      'No se puede anular: la orden que volvió cambió después.',
      'Dejala como estaba, o deshacé ese cambio.',
    );
  }
  // Whoever gave its money back was done with it.
  ejecutar(
    db,
    sql`UPDATE ordenes_trabajo SET estado = 'terminada' WHERE id = ${ordenId} AND estado = 'cancelada'`,
  );
  marcarOrdenCobrada(db, ordenId, ventaId, texto(entregado) || undefined);
}

/**
 * What the order of a sale holds to be charged, and who pays it, as a text to compare. It stays the same when the
 * order is saved with other line ids, another sequence or another mechanic. undefined for a sale without an order.
 */
export function contenidoDeLaOrden(db: Base, ventaId: number): string | undefined {
  return dato<string>(
    db,
    sql`SELECT json_array(o.aseguradora_id, o.franquicia_centavos, (
                 SELECT json_group_array(json_array(i.variante_id, i.cantidad, i.precio_centavos, i.abono_id)
                                         ORDER BY i.variante_id, i.cantidad, i.precio_centavos, i.abono_id)
                 FROM orden_items i WHERE i.orden_id = o.id AND ${COBRABLE}))
        FROM ventas v JOIN ordenes_trabajo o ON o.id = v.orden_id WHERE v.id = ${ventaId}`,
  );
}

const COBRABLE = sql`i.activo = 1 AND i.del_cliente = 0`;
const NOMBRE_EN_CAJA = sql`i.descripcion || IIF(i.abono_id IS NULL, '', ' (con abono)')`;
const APROBALA = 'Anotá que el cliente la aprobó antes de cobrarla.';
const COBRALA_DE_NUEVO = 'Vaciá la venta y volvé a cobrar la orden desde Órdenes de trabajo.';

function verificarSinCerrar({ numero, estado, ventaId }: Pick<Orden, 'numero' | 'estado' | 'ventaId'>): void {
  if (estado === 'entregada' || ventaId !== null)
    throw new ErrorUsuario(`La orden N.º ${numero} ya se cobró.`);
  if (estado === 'cancelada') throw new ErrorUsuario(`La orden N.º ${numero} está cancelada.`);
}

/** Neither goods nor a bundle may leave under the name of labour. */
function esManoDeObra(db: Base, varianteId: number): boolean {
  return varianteId === leerAjuste(db, 'producto_mano_obra') || esServicio(db, varianteId);
}

function itemsParaCaja(db: Base, ordenId: number, manoDeObra: number | null): ItemEnCaja[] {
  return filas<Omit<ItemEnCaja, 'controlaStock'> & { controlaStock: 0 | 1 }>(
    db,
    sql`SELECT i.id AS ordenItemId, v.id AS varianteId, p.id AS productoId, ${NOMBRE_EN_CAJA} AS nombre, p.unidad,
               i.cantidad, i.precio_centavos AS precioCentavos, p.controla_stock AS controlaStock,
               IIF(p.controla_stock, v.stock, NULL) AS stock, p.costo_centavos AS costo
        FROM orden_items i JOIN variantes v ON v.id = COALESCE(i.variante_id, ${manoDeObra})
        JOIN productos p ON p.id = v.producto_id
        WHERE i.orden_id = ${ordenId} AND ${COBRABLE} ORDER BY i.orden, i.id`,
  ).map(({ costo, ...item }) => ({
    ...item,
    unidad: unidadDe(item.unidad),
    controlaStock: item.controlaStock === 1,
    ...(costo ? { costo } : {}),
  }));
}

function parteDeLaAseguradora({ siniestro, totalCentavos }: Orden): OrdenEnCaja['aseguradora'] {
  if (!siniestro?.aseguradoraId || !siniestro.aseguradora) return null;
  const { aseguradoraId: clienteId, aseguradora: nombre, franquiciaCentavos } = siniestro;
  const importeCentavos = totalCentavos - franquiciaCentavos;
  return importeCentavos > 0 ? { clienteId, nombre, importeCentavos, franquiciaCentavos } : null;
}
