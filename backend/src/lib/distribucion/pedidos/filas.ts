import { createHash } from 'node:crypto';
import type { EstadoPedido } from '#shared/distribuidora.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, ejecutar, fila, filas, sql } from '../../../db/sql.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { cambiarFila } from '../filas.ts';

/** An order as its tables hold it: what its changes write, and what their undos remember. */

export interface FilaPedido {
  id: number;
  numero: number;
  cliente_id: number;
  preventista_id: number | null;
  entrega: string;
  estado: EstadoPedido;
  lista_id: number | null;
  notas: string | null;
  total_centavos: number;
  autorizado_por: number | null;
  autorizado_fecha: string | null;
  venta_id: number | null;
  hoja_id: number | null;
  activo: 0 | 1;
}

export interface FilaRenglon {
  variante_id: number;
  nombre: string;
  cantidad: number;
  precio_centavos: number;
  descuento_centavos: number;
  entregada: number | null;
}

export interface FotoPedido {
  id: number;
  /** null before it was created. */
  fila: FilaPedido | null;
  items: FilaRenglon[];
}

export function filaPedido(db: Base, id: number): FilaPedido {
  const pedido = fila<FilaPedido>(db, sql`SELECT * FROM pedidos WHERE id = ${id} AND activo = 1`);
  if (!pedido) throw noEncontrado('ese pedido');
  return pedido;
}

export function fotoDePedido(db: Base, id: number): FotoPedido & { fila: FilaPedido } {
  return {
    id,
    fila: filaPedido(db, id),
    items: filas(db, sql`SELECT * FROM pedido_items WHERE pedido_id = ${id} ORDER BY id`),
  };
}

export function cambiarPedido(db: Base, id: number, cambios: Partial<FilaPedido>): void {
  cambiarFila(db, 'pedidos', id, cambios);
}

/** The old lines go last, so that no new one takes an id that an open form still knows as another article's. */
export function ponerRenglones(db: Base, pedidoId: number, renglones: readonly FilaRenglon[]): void {
  const viejos = columna<number>(db, sql`SELECT id FROM pedido_items WHERE pedido_id = ${pedidoId}`);
  for (const r of renglones) {
    ejecutar(
      db,
      sql`INSERT INTO pedido_items
            (pedido_id, variante_id, nombre, cantidad, precio_centavos, descuento_centavos, entregada)
          VALUES
            (${pedidoId}, ${r.variante_id}, ${r.nombre}, ${r.cantidad}, ${r.precio_centavos},
             ${r.descuento_centavos}, ${r.entregada})`,
    );
  }
  ejecutar(db, sql`DELETE FROM pedido_items WHERE id IN ${conjunto(viejos)}`);
}

/** How much of each line was delivered, in the order of the lines; or all of it; or nothing yet. */
export function anotarEntregado(
  db: Base,
  pedidoId: number,
  cantidades: readonly (number | null)[] | 'todo' | null,
): void {
  const cuanto =
    cantidades === 'todo' ? sql`cantidad` : sql`${JSON.stringify(cantidades ?? [])} ->> renglon.lugar`;
  ejecutar(
    db,
    sql`UPDATE pedido_items SET entregada = ${cuanto}
        FROM (SELECT id, ROW_NUMBER() OVER (ORDER BY id) - 1 AS lugar FROM pedido_items
              WHERE pedido_id = ${pedidoId}) renglon
        WHERE renglon.id = pedido_items.id`,
  );
}

/**
 * Equal for as long as the order, its lines and its trips are as they were, also after changes that were undone.
 * Whoever would take the order back to an earlier day asks first.
 */
export function huellaDePedido(db: Base, id: number): string {
  const estado = [
    sql`SELECT cliente_id, preventista_id, entrega, estado, lista_id, notas, venta_id, hoja_id, activo
        FROM pedidos WHERE id = ${id}`,
    sql`SELECT variante_id, cantidad, precio_centavos, descuento_centavos, entregada
        FROM pedido_items WHERE pedido_id = ${id} ORDER BY id`,
    sql`SELECT id, resultado, devolucion_venta_id
        FROM hoja_paradas WHERE pedido_id = ${id} AND venta_id IS NOT NULL ORDER BY id`,
  ].map((consulta) => filas(db, consulta));
  return createHash('sha256').update(JSON.stringify(estado)).digest('base64');
}

export const yaSiguioSuCamino = (numero: number, comoSeguir?: string) =>
  new ErrorUsuario(`No se puede deshacer: el pedido N.º ${numero} ya siguió su camino.`, comoSeguir);
