/*
 * Records money received on an operation and takes it back again. A payment is a row in
 * operacion_pagos linked by cobro_id to its entry in the till, and anotarPago creates both.
 * Nothing is deleted: taking a payment back sets activo to 0, so it can be restored. Removal comes
 * either from the till, through PAGO_DE_UNIDAD, which changes just the operation's row, or from
 * undoing the audit entry, through deshacerPago and quitarPago, which change both sides.
 */
import type { Funcion } from '#shared/funciones.ts';
import { formatearMoneda } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, ejecutar, fila, insertar, type Sql, sql, transaccion } from '../../../db/sql.ts';
import { activarCobro, yaSeDevolvio } from '../../caja/cobros.ts';
import type { Devolvible } from '../../caja/devueltos.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { edita } from '../../nucleo/derechos.ts';
import { type Campos, campos, idDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { type Pago, pasarPorCaja, TOLERANCIA, validarPago } from '../pago.ts';
import {
  excesoDe,
  type Operacion,
  obtenerOperacion,
  operacionAbierta,
  operacionAnulada,
  type PagoOperacion,
} from './ficha.ts';

/** `datos` is a payment and its `tipo`. Also after the delivery, which may leave a balance, or a lender to pay. */
export function registrarPagoOperacion(
  db: Base,
  id: number,
  datos: Campos,
  autorId: number,
  funciones: ReadonlySet<Funcion>,
  conCostos: boolean,
): Operacion {
  return transaccion(db, () => {
    const operacion = operacionAbierta(db, id);
    const { numero, moneda } = operacion;
    const tipo = tipoDe(datos.tipo, operacion);
    const delCredito = tipo === 'credito';
    // The lender's credit is a separate debt with its own payer, so a credit payment is measured
    // against the pending credit and not against what the customer still owes.
    const falta = delCredito ? operacion.creditoPendienteCentavos : operacion.faltaCentavos;
    const quien = delCredito ? operacion.creditoTerceroEntidad : operacion.cliente;
    const pago = validarPago(db, funciones, datos, { moneda, saldan: [falta] });
    // The comparison uses the amount converted to the operation's currency, because the payment
    // may be in another one; the margin absorbs small conversion differences.
    if (pago.equivalente > falta + TOLERANCIA) {
      throw new ErrorUsuario(`Ese pago supera lo que falta (${formatearMoneda(falta, moneda)}).`);
    }
    const pagoId = anotarPago(db, operacion, tipo, pago, autorId);
    const cuanto = formatearMoneda(pago.importe, pago.moneda);
    // The id kept in `antes` is what deshacerPago reads to find the payment.
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'operacion_pago',
      entidadId: pagoId,
      descripcion: `Cobró ${cuanto} de ${quien} (${CONCEPTO[tipo].toLowerCase()} de la operación N.º ${numero})`,
      antes: { pagoId },
    });
    // Read again after the insert, so the balances returned already count this payment.
    return obtenerOperacion(db, id, conCostos);
  });
}

/**
 * Never rejects a request: whatever does not fit becomes 'pago'. Asking for 'credito' with 0
 * pending, or 'sena' once the state is no longer 'reservada', gives 'pago', which is then checked
 * against faltaCentavos.
 */
function tipoDe(pedido: unknown, { estado, creditoPendienteCentavos }: Operacion) {
  if (pedido === 'credito' && creditoPendienteCentavos > 0) return 'credito';
  return pedido === 'sena' && estado === 'reservada' ? 'sena' : 'pago';
}

const CONCEPTO = { sena: 'Seña', pago: 'Pago', credito: 'Crédito', devolucion: 'Devolución' } as const;

/** In the till and in the operation, inside the caller's transaction. Gives the payment's id. */
export function anotarPago(
  db: Base,
  { id, numero, unidad }: Operacion,
  tipo: PagoOperacion['tipo'],
  pago: Pago,
  autorId: number,
): number {
  // Till entries of type 'unidad' are the ones PAGO_DE_UNIDAD handles, and refId is how it gets
  // back to the operation. Refunds carry their own type.
  const cobro = {
    tipo: tipo === 'devolucion' ? 'unidad_devolucion' : 'unidad',
    refId: id,
    concepto: `${CONCEPTO[tipo]} de la operación N.º ${numero} (${unidad})`,
  } as const;
  // The till is written first, while the row is being built, and its result fills the remaining
  // columns.
  return insertar(db, 'operacion_pagos', {
    operacion_id: id,
    tipo,
    ...pasarPorCaja(db, pago, cobro, autorId),
  });
}

/**
 * Here `id` is the till entry and `refId` the operation. Neither method opens a transaction or
 * touches the till entry.
 */
export const PAGO_DE_UNIDAD: Devolvible = {
  tipo: 'unidad',
  derecho: edita('operaciones'),
  efecto: 'Vuelve a faltar en la operación.',
  quitar(db, { id, refId }) {
    // Called just for its check; the operation it returns is not needed.
    operacionAbierta(db, refId);
    activarPago(db, suPago(refId, id), false);
  },
  reponer(db, { id, refId }) {
    // Must be read before the payment is reactivated, as the excess it shows is the baseline for
    // the check below.
    const antes = operacionAbierta(db, refId);
    activarPago(db, suPago(refId, id), true);
    // What is refused is a rise in the excess. If the balance was settled another way and the
    // excess was 0, restoring a payment of 50000 lifts it to 50000 and throws. The row is already
    // active by then, so the caller's transaction has to roll it back.
    if (excesoDe(obtenerOperacion(db, refId)) > excesoDe(antes) + TOLERANCIA) {
      throw new ErrorUsuario('No se puede deshacer: la operación ya se pagó de otra manera.');
    }
  },
};

const suPago = (operacionId: number, cobroId: number) =>
  sql`operacion_id = ${operacionId} AND cobro_id = ${cobroId}`;

function activarPago(db: Base, cual: Sql, activo: boolean): void {
  ejecutar(db, sql`UPDATE operacion_pagos SET activo = ${activo ? 1 : 0} WHERE ${cual}`);
}

/** As if it had never been made; refused once its shift was counted. */
export function quitarPago(db: Base, pagoId: number): void {
  // A payment without a till entry skips the till step. The till goes first, so that its refusal
  // leaves the operation's row untouched.
  const cobroId = dato<number>(db, sql`SELECT cobro_id FROM operacion_pagos WHERE id = ${pagoId}`);
  if (cobroId) activarCobro(db, cobroId, false);
  activarPago(db, sql`id = ${pagoId}`, false);
}

export const deshacerPago: Deshacedor = (db, { antes }) => {
  // The query returns a row only when the undo must be refused: the payment is already inactive,
  // or its operation has an active refund. The refund is joined by operation, so one refund blocks
  // undoing any payment of that operation.
  const pagoId = idDe(campos(antes).pagoId);
  // A refund, or the undo of its whole reservation, took it out of the till already.
  const yaSalio = fila<{ anulada: 0 | 1 }>(
    db,
    sql`SELECT o.estado = 'anulada' AS anulada
        FROM operacion_pagos p JOIN operaciones o ON o.id = p.operacion_id
        LEFT JOIN operacion_pagos d ON d.operacion_id = o.id AND d.tipo = 'devolucion' AND d.activo = 1
        WHERE p.id = ${pagoId} AND (p.activo = 0 OR d.id IS NOT NULL)`,
  );
  // The row's presence is the refusal; its value, 1 or 0, just picks which error is shown.
  if (yaSalio) throw yaSalio.anulada ? operacionAnulada() : yaSeDevolvio();
  quitarPago(db, pagoId);
};
