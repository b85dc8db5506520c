import { convertir, estaLibre, formatearMoneda } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { ahora } from '../entrada.ts';
import { anularPlanInterno, tieneCobros } from '../financiacion/planes.ts';
import { anotarEstado } from '../unidades/estado.ts';
import { unidadActiva } from '../unidades/fila.ts';
import { operacionDelCambio } from './avance.ts';
import { escribirOperacion, type Operacion, obtenerOperacion, operacionAbierta } from './ficha.ts';
import { anotarPago, quitarPago } from './pagos.ts';
import { quitarToma } from './tomas.ts';

/** `datos` is {motivo, pagos, tomas}: with "devolver", the buyer gets them back. It can't be undone. */
export function anularOperacion(
  db: Base,
  id: number,
  datos: Campos,
  autorId: number,
  conCostos: boolean,
): Operacion {
  return transaccion(db, () => {
    const operacion = operacionAbierta(db, id);
    const { numero, unidadId, unidad, cliente } = operacion;
    if (operacion.estado === 'entregada') {
      throw new ErrorUsuario(
        'La unidad ya se entregó: no se puede anular.',
        'Si el cliente la devuelve, cargala como una compra o una toma.',
      );
    }
    const motivo = textoOpcional(datos.motivo, 200);
    if (!motivo) {
      throw new ErrorUsuario(
        'Escribí por qué se anula.',
        'Por ejemplo: "El comprador desistió" o "No le salió el crédito".',
      );
    }

    anularSuPlan(db, operacion);
    const resuelto = [
      resolverPagos(db, operacion, datos.pagos === 'devolver', autorId),
      resolverTomas(db, operacion, datos.tomas === 'devolver', autorId),
    ]
      .filter(Boolean)
      .join(', ');
    escribirOperacion(db, id, { estado: 'anulada', anulada_motivo: motivo });
    anotarEstado(db, unidadId, 'disponible', `Se anuló la operación N.º ${numero}: ${motivo}`, autorId);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'operacion_anulada',
      entidadId: id,
      descripcion: `Anuló la operación N.º ${numero} (${unidad}, ${cliente}): ${motivo}${resuelto && `; ${resuelto}`}`,
    });
    return obtenerOperacion(db, id, conCostos);
  });
}

function anularSuPlan(db: Base, { plan }: Operacion): void {
  if (!plan) return;
  if (tieneCobros(db, plan.id)) {
    throw new ErrorUsuario(
      'La operación tiene cuotas cobradas.',
      'Deshacé esos cobros en Actividad antes de anularla.',
    );
  }
  anularPlanInterno(db, plan.id);
}

/** Says what became of the money. A refund takes out of the till exactly what its payment brought in. */
function resolverPagos(db: Base, operacion: Operacion, devolver: boolean, autorId: number): string | null {
  const pagos = operacion.pagos.filter((p) => p.activo);
  if (pagos.length === 0) return null;
  for (const { medio, moneda, cotizacion, importeCentavos: importe, equivalenteCentavos } of devolver
    ? pagos
    : []) {
    const enPesos = convertir(importe, moneda, 'ARS', cotizacion);
    const devolucion = { medio, moneda, importe, cotizacion, equivalente: equivalenteCentavos, enPesos };
    anotarPago(db, operacion, 'devolucion', devolucion, autorId);
  }
  return devolver && operacion.pagadoCentavos !== 0
    ? `se devolvieron ${formatearMoneda(operacion.pagadoCentavos, operacion.moneda)}`
    : 'la seña queda para la agencia';
}

/** Says what became of the trade-ins. */
function resolverTomas(
  db: Base,
  { tomas, numero }: Operacion,
  devolver: boolean,
  autorId: number,
): string | null {
  if (tomas.length === 0) return null;
  for (const { unidadId } of tomas) {
    if (!devolver) {
      actualizar(db, 'unidades', unidadId, { origen: 'compra', actualizado: ahora() });
    } else if (estaLibre(unidadActiva(db, unidadId).estado)) {
      anotarEstado(db, unidadId, 'devuelta', `Se anuló la operación N.º ${numero}`, autorId);
    } else {
      throw new ErrorUsuario(
        'Uno de los usados tomados ya está en otra operación.',
        'No se puede devolver al cliente.',
      );
    }
  }
  return devolver ? 'el usado se devolvió' : 'el usado queda como compra';
}

/** Of a reservation made by mistake: its money and its trade-ins never came in. It keeps its number. */
export const deshacerOperacion: Deshacedor = (db, { antes }, quien) => {
  const operacion = operacionDelCambio(db, antes);
  const { id, numero, estado, unidadId, pagos, tomas } = operacion;
  if (estado !== 'reservada')
    throw new ErrorUsuario('Esa operación ya avanzó.', 'Anulala desde Operaciones.');
  anularSuPlan(db, operacion);
  for (const pago of pagos) if (pago.activo) quitarPago(db, pago.id);
  for (const toma of tomas) quitarToma(db, toma.unidadId);
  escribirOperacion(db, id, { estado: 'anulada', anulada_motivo: 'Deshecha' });
  anotarEstado(db, unidadId, 'disponible', `Se deshizo la operación N.º ${numero}`, quien);
};
