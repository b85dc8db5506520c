import {
  ESTADOS_PEDIDO_ENTREGABLES,
  type EstadoPedido,
  NOMBRE_ESTADO_PEDIDO,
} from '#shared/distribuidora.ts';
import type { Funcion } from '#shared/funciones.ts';
import { descuentosDelPresupuesto } from '#shared/papeles.ts';
import { alcanza, type Permisos } from '#shared/permisos.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { fila, filas, lista, sql } from '../../db/sql.ts';
import { type Campos, idOpcional, listaDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { type Vecinos, vecinosDe } from './vecinos.ts';

/** Given by the callers, never by a request. */
export interface OpcionesVenta {
  /** Made on a connected register while the main PC was out of reach: what doesn't match is noted, not refused. */
  sinConexion?: boolean;
  sinPromociones?: boolean;
  desdeTienda?: boolean;
  /** A supervisor agreed to its prices, discounts and price list. */
  autorizada?: boolean;
  /** What comes back from a stop of a route: the only sale that may name an order that is on the truck. */
  vuelveDelReparto?: boolean;
  /** When it was made. */
  fecha?: string;
  /** Known before anything is checked, of a sale made without connection. */
  diferencias?: readonly DiferenciaDeVenta[];
}

export interface DiferenciaDeVenta {
  detalle: string;
  importe: number;
}

/** A sale while it is being registered. */
export interface VentaEnCurso {
  db: Base;
  vecinos: Vecinos;
  entrada: Campos;
  usuarioId: number;
  permisos: Permisos;
  funciones: ReadonlySet<Funcion>;
  opciones: OpcionesVenta;
  /** Prices, discounts and price lists. */
  puedeCambiarPrecios: boolean;
  puedeAnular: boolean;
  clienteId: number | null;
  listaId: number | null;
  presupuesto: PresupuestoAbierto | undefined;
  pedido: Pedido | undefined;
  /** The appointments that it charges: its own, and those of its lines. */
  turnoIds: readonly number[];
  ordenId: number | null;
  /** What a sale made without connection left unpaid or unmatched. */
  diferencias: DiferenciaDeVenta[];
}

interface PresupuestoAbierto {
  id: number;
  lista_id: number | null;
  /** What it takes off so many of an article. */
  descuentos: { varianteId: number; cantidad: number; centavos: number }[];
}

interface Pedido {
  id: number;
  cliente_id: number | null;
  lista_id: number | null;
}

export function prepararVenta(
  db: Base,
  entrada: Campos,
  usuarioId: number,
  permisos: Permisos,
  funciones: ReadonlySet<Funcion>,
  opciones: OpcionesVenta,
): VentaEnCurso {
  const vecinos = vecinosDe(db);
  const puedeAnular = alcanza(permisos.ventas, 'editar');
  const clienteId = idOpcional(entrada.clienteId);
  const listaId = idOpcional(entrada.listaId);
  const presupuesto = leerPresupuestoAbierto(db, idOpcional(entrada.presupuestoId));
  const pedidoId = idOpcional(entrada.pedidoId);
  const pedido = leerPedido(db, pedidoId, funciones, opciones);
  if (pedido && clienteId !== null && pedido.cliente_id !== clienteId) {
    throw new ErrorUsuario('El pedido es de otro cliente.');
  }
  return {
    db,
    vecinos,
    entrada,
    usuarioId,
    permisos,
    funciones,
    opciones,
    puedeAnular,
    puedeCambiarPrecios: puedeAnular || opciones.desdeTienda === true || opciones.autorizada === true,
    clienteId,
    listaId,
    presupuesto,
    pedido,
    turnoIds: turnosDe(entrada),
    ordenId: funciones.has('ordenes_trabajo') ? idOpcional(entrada.ordenId) : null,
    diferencias: [
      ...(opciones.diferencias ?? []),
      ...(pedidoId !== null && !pedido ? [yaNoSeEntregaba(db, pedidoId)] : []),
    ],
  };
}

function turnosDe(entrada: Campos): number[] {
  const nombrados = [entrada, ...listaDe(entrada.items)].flatMap((e) => idOpcional(e.turnoId) ?? []);
  return [...new Set(nombrados)];
}

/** A refusal at the counter; for a sale that was made already, a difference, with the money that the shop didn't get. */
export function oAnotar(v: VentaEnCurso, rechazo: ErrorUsuario, detalle: string, importe = 0): void {
  if (!v.opciones.sinConexion) throw rechazo;
  v.diferencias.push({ detalle, importe });
}

export const SIN_DESCUENTOS = 'No tenés permiso para hacer descuentos.';
export const PEDILE_VENTAS = 'Pedile al dueño que te habilite "Vender: ver y cambiar".';

export const sinOtraLista = () =>
  new ErrorUsuario(
    'No tenés permiso para elegir otra lista de precios.',
    'Pedile al dueño que te habilite "Ventas" para modificar.',
    403,
  );

/** Sold once or annulled, a quote frees no prices and belongs to no other sale. */
function leerPresupuestoAbierto(db: Base, id: number | null): VentaEnCurso['presupuesto'] {
  if (id === null) return undefined;
  const abierto = fila<{ id: number; lista_id: number | null; descuento: number }>(
    db,
    sql`SELECT id, lista_id, descuento_centavos AS descuento
        FROM presupuestos WHERE id = ${id} AND estado = 'abierto' AND activo = 1`,
  );
  if (!abierto) return undefined;
  const items = filas<{ varianteId: number; cantidad: number; precio: number; descuentoCentavos: number }>(
    db,
    sql`SELECT variante_id AS varianteId, cantidad, precio_centavos AS precio,
               descuento_centavos AS descuentoCentavos
        FROM presupuesto_items WHERE presupuesto_id = ${id} ORDER BY id`,
  ).map((i) => ({ ...i, totalCentavos: totalRenglon(i.precio, i.cantidad, i.descuentoCentavos) }));
  const centavos = descuentosDelPresupuesto(items, abierto.descuento);
  return {
    ...abierto,
    descuentos: items.map(({ varianteId, cantidad }, i) => ({
      varianteId,
      cantidad,
      centavos: centavos[i] ?? 0,
    })),
  };
}

function leerPedido(
  db: Base,
  id: number | null,
  funciones: ReadonlySet<Funcion>,
  { sinConexion, vuelveDelReparto }: OpcionesVenta,
): Pedido | undefined {
  if (id === null) return undefined;
  const estados = vuelveDelReparto ? ['reparto'] : ESTADOS_PEDIDO_ENTREGABLES;
  const pedido = funciones.has('pedidos')
    ? fila<Pedido>(
        db,
        sql`SELECT id, cliente_id, lista_id FROM pedidos
              WHERE id = ${id} AND activo = 1 AND estado IN (${lista(estados)})`,
      )
    : undefined;
  if (!pedido && !sinConexion) {
    throw new ErrorUsuario('Ese pedido ya se entregó o se canceló.', 'Buscalo en Pedidos.');
  }
  return pedido;
}

/** An order that a register charged without connection, while the main PC did something else with it. */
function yaNoSeEntregaba(db: Base, id: number): DiferenciaDeVenta {
  const pedido = fila<{ numero: number; estado: EstadoPedido; venta: number | null; total: number | null }>(
    db,
    sql`SELECT p.numero, p.estado, v.numero AS venta, v.total_centavos AS total
        FROM pedidos p LEFT JOIN ventas v ON v.id = p.venta_id WHERE p.id = ${id}`,
  );
  if (!pedido) return { detalle: 'Se cobró un pedido que ya no está en la PC principal.', importe: 0 };
  const { numero, estado, venta, total } = pedido;
  const detalle =
    venta === null
      ? `El pedido N.º ${numero} ya estaba ${NOMBRE_ESTADO_PEDIDO[estado].toLowerCase()}. Fijate que no se cobre dos veces.`
      : `El pedido N.º ${numero} también se entregó con la venta N.º ${venta}. Si es la misma mercadería, anulá una de las dos.`;
  return { detalle, importe: total ?? 0 };
}
