/*
 * Creates, cancels and restores purchase orders, which are rows of `compras` in state 'pedida'
 * with their lines in compra_items. Each change runs in a transaction and leaves an audit entry
 * whose `antes` holds only the id of the purchase. The two Deshacedor functions at the end read
 * that id back, one to annul an order just made and the other to reopen a cancelled one.
 * marcarAnulada serves both cancelling and undoing.
 */
import { cuantos } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql, transaccion } from '../../db/sql.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, idDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { siguienteNumero } from '../nucleo/numeros.ts';
import { type CambioDeCompra, obtenerCompra, resumenDeCompra } from './ficha.ts';
import { proveedorElegido } from './proveedores.ts';
import { totalDe, validarRenglones } from './renglones.ts';

/** What was asked of a supplier and hasn't arrived: it moves neither stock nor money. */

/** `datos` is {proveedorId, renglones, notas}. */
export function crearPedido(db: Base, datos: Campos, autorId: number): CambioDeCompra {
  // The number is taken in the same transaction as the rows, so a line that fails to validate or
  // insert leaves no half-made order.
  return transaccion(db, () => {
    const proveedor = proveedorElegido(db, datos.proveedorId);
    const renglones = validarRenglones(db, datos.renglones);
    const numero = siguienteNumero(db, 'compras');
    const ahora = new Date().toISOString();
    // The supplier may be missing: it is then stored as null, and elPedido leaves the name out of
    // the audit text.
    const { id } = ejecutar(
      db,
      sql`INSERT INTO compras (numero, proveedor_id, fecha, estado, total_centavos, notas, usuario_id, creado)
          VALUES (${numero}, ${proveedor?.id ?? null}, ${ahora}, 'pedida', ${totalDe(renglones)},
                  ${textoOpcional(datos.notas, 300)}, ${autorId}, ${ahora})`,
    );
    // cantidad_pedida and cantidad start out equal; the first keeps what was asked for.
    for (const r of renglones) {
      ejecutar(
        db,
        sql`INSERT INTO compra_items
              (compra_id, variante_id, producto_id, nombre, cantidad_pedida, cantidad, costo_centavos)
            VALUES (${id}, ${r.varianteId}, ${r.productoId}, ${r.nombre}, ${r.cantidad}, ${r.cantidad},
                    ${r.costoCentavos})`,
      );
    }
    const compra = obtenerCompra(db, id);
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'compra_pedido',
      entidadId: id,
      descripcion: `Armó ${elPedido(compra)} (${cuantos(renglones.length, '{producto}')})`,
      antes: { compraId: id },
    });
    return { compra, cambioId };
  });
}

/** Gives the id of the change. */
export function cancelarPedido(db: Base, id: number, autorId: number): number {
  return transaccion(db, () => {
    const pedido = resumenDeCompra(db, id);
    // An order that was received or already annulled is refused here, before anything is written.
    if (pedido.estado !== 'pedida') throw new ErrorUsuario('Sólo se cancela un pedido que todavía no llegó.');
    marcarAnulada(db, id, autorId);
    return registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'compra_cancelada',
      entidadId: id,
      descripcion: `Canceló ${elPedido(pedido)}`,
      antes: { compraId: id },
    });
  });
}

/**
 * Doesn't look at the present state: both callers check it first.
 */
export function marcarAnulada(db: Base, id: number, autorId: number): void {
  ejecutar(
    db,
    sql`UPDATE compras SET estado = 'anulada', anulada = ${new Date().toISOString()}, anulada_usuario = ${autorId}
        WHERE id = ${id}`,
  );
}

function elPedido({ numero, proveedor }: { numero: number; proveedor: string | null }): string {
  return `el pedido N.º ${numero}${proveedor ? ` a ${proveedor}` : ''}`;
}

export const deshacerPedido: Deshacedor = (db, { antes }, quien) => {
  const { id, estado } = resumenDeCompra(db, idDe(campos(antes).compraId));
  // A received order has to be annulled as a purchase instead, since this path only changes the
  // state.
  if (estado === 'recibida') {
    throw new ErrorUsuario(
      'No se puede deshacer: ese pedido ya se recibió.',
      'Si hace falta, anulá la compra.',
    );
  }
  marcarAnulada(db, id, quien);
};

export const deshacerCancelacion: Deshacedor = (db, { antes }) => {
  // The conditions sit in the WHERE, so an order that was reopened meanwhile, or that has a
  // reception date, stays as it is without an error.
  ejecutar(
    db,
    sql`UPDATE compras SET estado = 'pedida', anulada = NULL, anulada_usuario = NULL
        WHERE id = ${idDe(campos(antes).compraId)} AND estado = 'anulada' AND recibida IS NULL`,
  );
};
