/*
 * Moves an order from one state to another inside a single transaction. cambiarEstadoOrden takes
 * the state asked for, destinoDe decides whether the order may go there and where it really lands,
 * and the row, the vehicle's next service and the log are then written together. A failure at any
 * step leaves all of them as they were.
 */
import { dentroDe } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { KM_MAXIMO } from '#shared/limites.ts';
import type { EstadoOrden } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, transaccion } from '../../../db/sql.ts';
import { type Campos, enteroOpcional, fechaOpcional, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { controlarAbonosDeOrden } from '../abonos.ts';
import { controlarGratisDeOrden } from '../lavadero/patente.ts';
import { cambiarVehiculo } from '../vehiculos.ts';
import { type Orden, obtenerOrden } from './ficha.ts';
import { auditarOrden, fotoOrden } from './historia.ts';
import { vehiculoQueVuelve, verificarFueraDelTaller } from './ocupado.ts';

/** Only a sale delivers an order, or the pickup of a wash that was paid before. */
type Destino = Exclude<EstadoOrden, 'entregada'>;

/**
 * 'presupuesto' is missing because a request cannot ask for it: destinoDe gives it when a
 * cancelled order comes back without approval.
 */
const INDICABLES: readonly Destino[] = ['en_taller', 'esperando', 'terminada', 'cancelada'];

const VERBOS: Readonly<Record<Destino, string>> = {
  presupuesto: 'Reabrió',
  en_taller: 'Volvió al taller',
  esperando: 'Puso a esperar repuestos',
  terminada: 'Terminó',
  cancelada: 'Canceló',
};

/** Any change but finishing clears the order's next service and warranty; the vehicle keeps its own. */
export function cambiarEstadoOrden(
  db: Base,
  id: number,
  datos: Campos,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): Orden {
  // The search matches the unknown value against the list and also narrows it to Destino.
  const indicado = INDICABLES.find((e) => e === datos.estado);
  if (!indicado) throw new ErrorUsuario('Elegí qué pasa con la orden.');
  return transaccion(db, () => {
    const orden = obtenerOrden(db, id);
    // May differ from what was asked for, so the code below goes by estado and not by indicado.
    const estado = destinoDe(db, orden, indicado, funciones);
    const termina = estado === 'terminada';
    // Leaving 'presupuesto' for anything but a cancellation counts as the customer's approval,
    // even when the order goes straight to 'terminada'.
    const aprueba = orden.estado === 'presupuesto' && estado !== 'cancelada';
    if (termina && orden.renglones.length === 0) {
      throw new ErrorUsuario(
        'La orden no tiene trabajos ni {productos}.',
        'Cargá lo que se hizo antes de terminarla.',
      );
    }
    // The empty object stands for nothing given. The fields are also ignored when the business
    // does not have the function switched on.
    const service = leerProximoService(termina && funciones.has('aviso_service') ? datos : {}, orden.km);
    const garantia = leerGarantia(termina && funciones.has('garantia_trabajo') ? datos : {});

    const ahora = new Date().toISOString();
    // It was paid in a car wash's queue that is no more, so there is nowhere left to pick it up from.
    const seEntrega = termina && orden.ventaId !== null && !funciones.has('fila_lavado');
    // Has to be taken before the update, or the log would hold the same state twice.
    const antes = fotoOrden(db, id);
    // proximo_detalle stays out because it is written to the vehicle only, through the spread of
    // service further down.
    const { proximo_km, proxima_fecha } = service;
    // terminado is emptied by any move other than finishing, so an order sent back to the workshop
    // loses its finishing date. The approval columns are written only at the moment of approval,
    // which lets an earlier one survive later moves.
    actualizar(db, 'ordenes_trabajo', id, {
      estado: seEntrega ? 'entregada' : estado,
      cliente_id: orden.clienteId,
      terminado: termina ? ahora : null,
      ...(seEntrega && { entregado: ahora }),
      proximo_km,
      proxima_fecha,
      ...garantia,
      ...(aprueba && {
        aprobado: ahora,
        aprobado_como: textoOpcional(datos.aprobadoComo, 60) ?? 'En persona',
      }),
      actualizado: ahora,
    });
    // A detail without kilometres or date does not touch the vehicle. avisado goes back to null
    // along with the new service, so a notice given for the previous one does not count for it.
    if (proximo_km !== null || proxima_fecha !== null) {
      const descripcion = `Anotó el próximo service de la orden N.º ${orden.numero}`;
      cambiarVehiculo(
        db,
        orden.vehiculoId,
        { ...service, proximo_orden_id: id, avisado: null },
        descripcion,
        usuarioId,
      );
    }
    // Approving has its own wording, but an order finished straight from 'presupuesto' is logged
    // as finished.
    const verbo = aprueba && !termina ? 'Anotó que el cliente aprobó' : VERBOS[estado];
    auditarOrden(db, id, antes, `${verbo} la orden N.º ${orden.numero}`, usuarioId);
    return obtenerOrden(db, id);
  });
}

/**
 * Stamps the time of the notice without changing the state or writing to the log.
 */
export function marcarAvisoListo(db: Base, id: number): void {
  const ahora = new Date().toISOString();
  actualizar(db, 'ordenes_trabajo', id, { avisado_listo: ahora, actualizado: ahora });
}

/**
 * The order of the checks decides the message: cancelling an order that was both charged and
 * delivered answers that it was charged.
 */
function destinoDe(db: Base, orden: Orden, indicado: Destino, funciones: ReadonlySet<Funcion>): Destino {
  const laOrden = `La orden N.º ${orden.numero}`;
  if (indicado === 'cancelada' && orden.ventaId !== null) {
    throw new ErrorUsuario(
      `${laOrden} ya se cobró.`,
      'Si no se va a hacer, anulá la venta en Ventas y después cancelala.',
    );
  }
  if (orden.estado === 'entregada')
    throw new ErrorUsuario(`${laOrden} ya se entregó.`, 'Para cambiarla, anulá la venta.');
  // Past this point the order is a cancelled one, which can only go back to the workshop.
  if (orden.estado !== 'cancelada') return indicado;

  if (indicado !== 'en_taller') throw new ErrorUsuario(`${laOrden} está cancelada.`);
  // While the order was cancelled its vehicle, subscriptions and free wash may have been used
  // elsewhere, so they are checked again before it returns.
  verificarFueraDelTaller(db, vehiculoQueVuelve(db, orden.vehiculoId).id);
  controlarAbonosDeOrden(db, orden.id);
  controlarGratisDeOrden(db, orden.id);
  // An approval given before the cancellation still holds. Without one, the order waits as
  // 'presupuesto' if the business asks for approvals.
  return funciones.has('aprobacion_orden') && orden.aprobado === null ? 'presupuesto' : 'en_taller';
}

function leerProximoService(datos: Campos, kmDeHoy: number | null) {
  const km = enteroOpcional(datos.proximoKm, 'los kilómetros del próximo service', KM_MAXIMO);
  const fecha = fechaOpcional(datos.proximaFecha, 'la fecha del próximo service');
  // With 50,000 km today, 50,000 is refused and 50,001 passes. If the order has no reading there
  // is nothing to compare with and any value goes through.
  if (km !== null && kmDeHoy !== null && km <= kmDeHoy) {
    throw new ErrorUsuario('El próximo service tiene que ser con más kilómetros que los de hoy.');
  }
  // Today itself is refused too: the date has to be later than dentroDe(0).
  if (fecha !== null && fecha <= dentroDe(0)) {
    throw new ErrorUsuario('La fecha del próximo service tiene que ser futura.');
  }
  return { proximo_km: km, proxima_fecha: fecha, proximo_detalle: textoOpcional(datos.proximoDetalle, 80) };
}

function leerGarantia(datos: Campos) {
  return {
    garantia_dias: enteroOpcional(datos.garantiaDias, 'los días de garantía', 3650),
    garantia_km: enteroOpcional(datos.garantiaKm, 'los kilómetros de garantía', 500_000),
  };
}
