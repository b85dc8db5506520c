/*
 * Takes a received purchase out of effect, either by annulling it for good or by undoing its
 * receipt. Both ways mark it annulled, withdraw its goods and deactivate its debt through the same
 * helper. Undoing goes on to reverse the payment, the supplier given to products and the prices,
 * using what the audit row stored, and can turn the purchase back into an open order.
 */
import type { Base } from '../../db/conexion.ts';
import { ejecutar, sql, transaccionGrande } from '../../db/sql.ts';
import { devolverALaCaja } from '../caja/salidas.ts';
import { devolverPrecios } from '../catalogo/productos/precios.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { campos, idDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { quitarProveedor } from './aQuienSeCompra.ts';
import {
  type CambioDeCompra,
  leerRenglones,
  obtenerCompra,
  type ResumenCompra,
  resumenDeCompra,
} from './ficha.ts';
import { retirarMercaderia } from './mercaderia.ts';
import { marcarAnulada } from './pedidos.ts';
import { totalDe } from './renglones.ts';

/** For good. The goods leave and the debt goes; what was paid stays as a credit, and so do costs and prices. */
export function anularCompra(db: Base, id: number, motivo: unknown, autorId: number): CambioDeCompra {
  return transaccionGrande(db, () => {
    const compra = resumenDeCompra(db, id);
    if (compra.estado === 'pedida') {
      throw new ErrorUsuario('Ese pedido todavía no llegó: cancelalo en lugar de anularlo.');
    }
    if (compra.estado === 'anulada') throw new ErrorUsuario('Esa compra ya está anulada.');
    // Just the debt is deactivated here; the payment row stays active, which is what leaves the
    // credit with the supplier.
    dejarSinEfecto(db, compra, autorId, false);

    const porQue = textoOpcional(motivo, 120);
    const deQuien = compra.proveedor ? ` de ${compra.proveedor}` : '';
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'borrar',
      entidad: 'compra_anulada',
      entidadId: id,
      descripcion: `Anuló la compra N.º ${compra.numero}${deQuien}${porQue ? ` (${porQue})` : ''}`,
      antes: { compraId: id },
    });
    // Read again after the changes, so the caller gets the purchase as annulled.
    return { compra: obtenerCompra(db, id), cambioId };
  });
}

export const deshacerAnulacion: Deshacedor = () => {
  throw new ErrorUsuario(
    'Una compra anulada no se puede recuperar.',
    'Cargala de nuevo si llegó la mercadería.',
  );
};

/** Unlike an annulment, it also takes back the payment and the prices, and opens the order again. */
export const deshacerRecepcion: Deshacedor = (db, cambio, quien) => {
  const antes = campos(cambio.antes);
  const compra = resumenDeCompra(db, idDe(antes.compraId));
  if (compra.estado !== 'recibida')
    throw new ErrorUsuario('No se puede deshacer: esa compra ya está anulada.');

  const comoSeguir = compra.proveedor
    ? 'Anulá la compra: lo pagado queda a favor con el proveedor.'
    : undefined;
  // The advice relies on a supplier to hold the credit, so a purchase without one passes none.
  devolverALaCaja(db, idDe(antes.cajaMovimientoId), comoSeguir);
  // This has to come before the order is reopened: it marks the purchase annulled, and reopening
  // then overwrites that state and clears the annulment fields.
  dejarSinEfecto(db, compra, quien, true);
  sacarDeLaCuenta(db, compra.id, 'pago');
  if (antes.eraPedido === true) reabrirPedido(db, compra.id);

  // Products that were given another supplier since then keep it.
  quitarProveedor(db, antes.proveedorDado);
  // What comes back are the prices left alone because they changed after the receipt; their number
  // becomes the notice, and none means no notice.
  const cambiados = devolverPrecios(db, antes.precios, campos(cambio.despues).precios).length;
  if (cambiados === 0) return undefined;
  return cambiados === 1
    ? '1 precio no se tocó porque se cambió después'
    : `${cambiados} precios no se tocaron porque se cambiaron después`;
};

function dejarSinEfecto(db: Base, { id, numero }: ResumenCompra, autorId: number, seDeshace: boolean): void {
  marcarAnulada(db, id, autorId);
  retirarMercaderia(db, { compraId: id, motivo: `Anuló la compra N.º ${numero}`, autorId }, seDeshace);
  sacarDeLaCuenta(db, id, 'compra');
}

/**
 * Rows are switched off, not deleted. The type keeps debt and payment apart, so an annulment can
 * drop one and leave the other.
 */
function sacarDeLaCuenta(db: Base, compraId: number, tipo: 'compra' | 'pago'): void {
  ejecutar(
    db,
    sql`UPDATE proveedor_movimientos SET activo = 0 WHERE compra_id = ${compraId} AND tipo = ${tipo}`,
  );
}

/** With what was ordered, at the costs that the receipt told. */
function reabrirPedido(db: Base, id: number): void {
  // A line ordered as 10 and received as 8 goes back to 10; one that came without being ordered
  // has no ordered quantity and becomes 0.
  ejecutar(db, sql`UPDATE compra_items SET cantidad = COALESCE(cantidad_pedida, 0) WHERE compra_id = ${id}`);
  // The total is computed from the lines as they are now, so the quantities must already be
  // restored or it would add up what was received.
  ejecutar(
    db,
    sql`UPDATE compras
        SET estado = 'pedida', anulada = NULL, anulada_usuario = NULL, recibida = NULL, pagado_centavos = 0,
            total_centavos = ${totalDe(leerRenglones(db, [id]))}
        WHERE id = ${id}`,
  );
}
