/*
 * Turns a used vehicle the buyer hands over into an ordinary unit plus an `operacion_tomas` row
 * that links it to the sale with its value. `agregarToma` is the standalone path: it opens the
 * transaction, checks the total against the price and audits. `agregarTomaInterna` does only the
 * writing, for callers that hold a transaction of their own. Removal switches both rows off and
 * deletes neither, and the undo reaches it through the unit id kept in the audit entry.
 */
import { estaLibre, formatearDominio, formatearMoneda, nombreUnidad } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, ejecutar, insertar, sql, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, estaVacio, idDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { ahora, importe } from '../entrada.ts';
import { validarUnidad } from '../unidades/datos.ts';
import { filaUnidad, unidadActiva } from '../unidades/fila.ts';
import { insertarUnidad, sinCostos } from '../unidades/guardar.ts';
import {
  excesoDe,
  type Operacion,
  obtenerOperacion,
  operacionAnulada,
  operacionSinEntregar,
} from './ficha.ts';

/** Used vehicles taken in part payment. Each becomes a unit like any other. */

/** `datos` is a unit and its `valorCentavos`. */
export function agregarToma(
  db: Base,
  id: number,
  datos: Campos,
  autorId: number,
  conCostos: boolean,
): Operacion {
  return transaccion(db, () => {
    const unidadId = agregarTomaInterna(db, operacionSinEntregar(db, id), datos, autorId, conCostos);
    const operacion = obtenerOperacion(db, id, conCostos);
    // The operation is read again after the insert, so the excess already counts this vehicle.
    // Throwing here, inside the transaction, takes the new unit and its link back with it.
    if (excesoDe(operacion) > 0) throw superaElPrecio('Revisá el valor del usado.');

    const usado = unidadActiva(db, unidadId);
    const cual = `${nombreUnidad(usado)} (${formatearDominio(usado.dominio)})`;
    const valor = formatearMoneda(usado.costo_centavos, operacion.moneda);
    // `antes` carries only the unit's id, which is what `deshacerToma` reads back.
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'operacion_toma',
      entidadId: unidadId,
      descripcion: `Tomó ${cual} en parte de pago de la operación N.º ${operacion.numero} por ${valor}`,
      antes: { unidadId },
    });
    return operacion;
  });
}

export const superaElPrecio = (comoSeguir: string) =>
  new ErrorUsuario('Lo que entrega el comprador supera el precio.', comoSeguir);

/** Inside the caller's transaction, which audits it. Gives the new unit's id. */
export function agregarTomaInterna(
  db: Base,
  operacion: Operacion,
  datos: Campos,
  autorId: number,
  conCostos: boolean,
): number {
  const valor = importe(datos.valorCentavos, 'el valor del usado');
  // The fields after the spread win over whatever the request sent: origin, condition, currency
  // and buyer come from the operation, and the agreed value becomes the unit's cost. Only the
  // origin's name and document may be typed, with the buyer's as fallback.
  const valores = validarUnidad(db, {
    ...(conCostos ? datos : sinCostos(datos)),
    origen: 'toma',
    condicion: 'usada',
    moneda: operacion.moneda,
    costoCentavos: valor,
    origenClienteId: operacion.clienteId,
    origenProveedorId: null,
    origenNombre: estaVacio(datos.origenNombre) ? operacion.cliente : datos.origenNombre,
    origenDocumento: estaVacio(datos.origenDocumento) ? operacion.documento : datos.origenDocumento,
  });
  const unidadId = insertarUnidad(db, valores, 'preparacion', autorId, operacion.id);
  insertar(db, 'operacion_tomas', { operacion_id: operacion.id, unidad_id: unidadId, valor_centavos: valor });
  return unidadId;
}

/** As if it had never been taken. */
export function quitarToma(db: Base, unidadId: number): void {
  const usado = filaUnidad(db, unidadId);
  // Once the vehicle is tied up in another operation, taking it away would leave that one without
  // its unit.
  if (usado && !estaLibre(usado.estado)) throw new ErrorUsuario('Ese usado ya está en otra operación.');
  ejecutar(db, sql`UPDATE operacion_tomas SET activo = 0 WHERE unidad_id = ${unidadId}`);
  actualizar(db, 'unidades', unidadId, { activo: 0, actualizado: ahora() });
}

export const deshacerToma: Deshacedor = (db, { antes }) => {
  const unidadId = idDe(campos(antes).unidadId);
  // It went with the undo of its whole reservation.
  if (!filaUnidad(db, unidadId)?.activo) throw operacionAnulada();
  quitarToma(db, unidadId);
};
