/*
 * Puts orders back as an audit entry remembers them, through pairs of a check and an undo: one
 * pair for a change to a single order, another for preparing several at once. The checks write
 * nothing and throw when an order has moved on or a later change to it still stands. The undos
 * rewrite columns and lines from the snapshot without checking again, so the matching check has to
 * pass first.
 */
import type { Base } from '../../../db/conexion.ts';
import { conjunto, dato, sql } from '../../../db/sql.ts';
import { type Control, type Deshacedor, enPieDespuesDe } from '../../nucleo/auditoria.ts';
import { cambiadoDespues, ErrorUsuario } from '../../nucleo/errores.ts';
import {
  cambiarPedido,
  type FilaPedido,
  type FotoPedido,
  filaPedido,
  ponerRenglones,
  yaSiguioSuCamino,
} from './filas.ts';

/**
 * Undoing a creation has no previous row, so being on any sheet at all blocks it.
 */
export const siElPedidoNoCambio: Control = (db, cambio) => {
  const { id, fila: antes } = cambio.antes as FotoPedido;
  const ahora = filaPedido(db, id);
  if (ahora.venta_id !== null) {
    throw new ErrorUsuario(
      'No se puede deshacer: el pedido ya se entregó.',
      'Anulá primero la venta del pedido.',
    );
  }
  controlarCambiosDe(db, [id], cambio.id);
  // A sheet took it since, and as it was then no sheet could carry it.
  if (ahora.hoja_id !== null && ahora.hoja_id !== antes?.hoja_id && antes?.estado !== 'preparado') {
    throw cambiadoDespues('El pedido');
  }
};

/** Taking, changing, authorising and cancelling an order, and moving it between stages. */
export const deshacerPedido: Deshacedor = (db, cambio) => {
  const { id, fila: antes, items } = cambio.antes as FotoPedido;
  if (!antes) {
    // The entry was a creation, so there is nothing to restore: the row is hidden, and filaPedido
    // stops finding it.
    cambiarPedido(db, id, { activo: 0 });
    return undefined;
  }
  cambiarPedido(db, id, loQueSeDeshace(antes));
  ponerRenglones(db, id, items);
  return undefined;
};

interface FotoPreparacion {
  pedidos: (FotoPedido & { fila: FilaPedido })[];
}

export const siLosPreparadosNoCambiaron: Control = (db, cambio) => {
  const { pedidos } = cambio.antes as FotoPreparacion;
  for (const { id } of pedidos) {
    const { numero, estado, hoja_id } = filaPedido(db, id);
    if (estado !== 'preparado' || hoja_id !== null) {
      throw yaSiguioSuCamino(numero, 'Sacalo de la hoja de ruta o volvelo a preparados primero.');
    }
  }
  controlarCambiosDe(
    db,
    pedidos.map((p) => p.id),
    cambio.id,
  );
};

export const deshacerPreparacion: Deshacedor = (db, cambio) => {
  const { pedidos } = cambio.antes as FotoPreparacion;
  for (const { id, fila, items } of pedidos) {
    // The state becomes 'armar' whatever the snapshot's row says.
    cambiarPedido(db, id, { estado: 'armar', total_centavos: fila.total_centavos, notas: fila.notas });
    ponerRenglones(db, id, items);
  }
  return undefined;
};

/** An order is changed by itself, with others when they are prepared, and by the settlement of its stop. */
function controlarCambiosDe(db: Base, pedidoIds: readonly number[], cambioId: number): void {
  const suyos = conjunto(pedidoIds);
  // A preparation's entry carries no entity id, so its orders are looked up inside its JSON
  // snapshot; a settlement's entry names a stop, which hoja_paradas links to the order.
  const posterior = sql`
    SELECT 1 FROM ${enPieDespuesDe(cambioId, 'pedido')} AND entidad_id IN ${suyos}
    UNION ALL
    SELECT 1 FROM ${enPieDespuesDe(cambioId, 'pedidos_preparados')} AND entidad_id IS NULL
      AND EXISTS (SELECT 1 FROM json_each(antes, '$.pedidos') WHERE value ->> 'id' IN ${suyos})
    UNION ALL
    SELECT 1 FROM ${enPieDespuesDe(cambioId, 'rendicion_parada')}
      AND entidad_id IN (SELECT id FROM hoja_paradas WHERE pedido_id IN ${suyos})`;
  if (dato(db, posterior)) throw cambiadoDespues('El pedido');
}

/**
 * Leaves out venta_id and hoja_id, so an undo never touches the order's sale or sheet.
 */
function loQueSeDeshace(p: FilaPedido): Partial<FilaPedido> {
  const { cliente_id, preventista_id, entrega, estado, lista_id, notas, total_centavos } = p;
  const { autorizado_por, autorizado_fecha } = p;
  return {
    cliente_id,
    preventista_id,
    entrega,
    estado,
    lista_id,
    notas,
    total_centavos,
    autorizado_por,
    autorizado_fecha,
  };
}
