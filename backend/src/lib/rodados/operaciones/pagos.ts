import type { Funcion } from '#shared/funciones.ts';
import { formatearMoneda } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, dato, insertar, sql, transaccion } from '../../../db/sql.ts';
import { activarCobro } from '../../caja/cobros.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { type Pago, pasarPorCaja, TOLERANCIA, validarPago } from '../pago.ts';
import {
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
    const falta = delCredito ? operacion.creditoPendienteCentavos : operacion.faltaCentavos;
    const quien = delCredito ? operacion.creditoTerceroEntidad : operacion.cliente;
    const pago = validarPago(db, funciones, datos, moneda);
    if (pago.equivalente > falta + TOLERANCIA) {
      throw new ErrorUsuario(`Ese pago supera lo que falta (${formatearMoneda(falta, moneda)}).`);
    }
    const pagoId = anotarPago(db, operacion, tipo, pago, autorId);
    const cuanto = formatearMoneda(pago.importe, pago.moneda);
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'operacion_pago',
      entidadId: pagoId,
      descripcion: `Cobró ${cuanto} de ${quien} (${CONCEPTO[tipo].toLowerCase()} de la operación N.º ${numero})`,
      antes: { pagoId },
    });
    return obtenerOperacion(db, id, conCostos);
  });
}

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
  const cobro = {
    tipo: tipo === 'devolucion' ? 'unidad_devolucion' : 'unidad',
    refId: id,
    concepto: `${CONCEPTO[tipo]} de la operación N.º ${numero} (${unidad})`,
  } as const;
  return insertar(db, 'operacion_pagos', {
    operacion_id: id,
    tipo,
    ...pasarPorCaja(db, pago, cobro, autorId),
  });
}

/** As if it had never been made; refused once its shift was counted. */
export function quitarPago(db: Base, pagoId: number): void {
  const cobroId = dato<number>(db, sql`SELECT cobro_id FROM operacion_pagos WHERE id = ${pagoId}`);
  if (cobroId) activarCobro(db, cobroId, false);
  actualizar(db, 'operacion_pagos', pagoId, { activo: 0 });
}

export const deshacerPago: Deshacedor = (db, { antes }) => {
  const pagoId = idDe(campos(antes).pagoId);
  // A refund, or the undo of its whole reservation, took it out of the till already.
  const yaSalio = dato(
    db,
    sql`SELECT 1 FROM operacion_pagos p JOIN operacion_pagos d ON d.operacion_id = p.operacion_id
        WHERE p.id = ${pagoId} AND (p.activo = 0 OR d.tipo = 'devolucion' AND d.activo = 1)`,
  );
  if (yaSalio) throw operacionAnulada();
  quitarPago(db, pagoId);
};
