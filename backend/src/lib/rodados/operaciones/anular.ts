import { estaLibre, formatearMoneda } from '#shared/rodados.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, controlarMostrado, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { resolverLiquidacion } from '../consignaciones.ts';
import { ahora } from '../entrada.ts';
import { devolverCuotas } from '../financiacion/cobrar.ts';
import { anularPlanInterno } from '../financiacion/planes.ts';
import { pagoDevuelto } from '../pago.ts';
import { hayOtraConDominio } from '../unidades/datos.ts';
import { anotarEstado } from '../unidades/estado.ts';
import { unidadActiva } from '../unidades/fila.ts';
import { operacionDelCambio } from './avance.ts';
import {
  escribirOperacion,
  type Operacion,
  obtenerOperacion,
  operacionAbierta,
  operacionAnulada,
  type PagoOperacion,
} from './ficha.ts';
import { anotarPago, quitarPago } from './pagos.ts';
import { quitarToma } from './tomas.ts';

/**
 * `datos` is {motivo, pagos, credito, cuotas, tomas, liquidacion}, with {pagadoCentavos, enCuotasCentavos} as the screen
 * showed them. With "devolver", the buyer gets them back, an outside lender its credit, and the dealership what it paid
 * a consigned unit's owner. What was collected stays in the shift that collected it; what is given back leaves today's.
 * Only the owner ends a sale that was delivered or is being paid in instalments. It can't be undone.
 */
export function anularOperacion(
  db: Base,
  id: number,
  datos: Campos,
  autorId: number,
  conCostos: boolean,
  esDueno: boolean,
): Operacion {
  return transaccion(db, () => {
    const operacion = operacionAbierta(db, id);
    const { numero, unidad, cliente } = operacion;
    if (!esDueno && operacion.estado === 'entregada') {
      throw new ErrorUsuario(
        'La unidad ya se entregó: no se puede anular.',
        'Si el cliente la devuelve, pedile al dueño que anule la operación.',
      );
    }
    if (!esDueno) verificarSinCuotas(operacion);
    const motivo = textoOpcional(datos.motivo, 200);
    if (!motivo) {
      throw new ErrorUsuario(
        'Escribí por qué se anula.',
        'Por ejemplo: "El comprador desistió" o "No le salió el crédito".',
      );
    }

    const { pagadoCentavos, enCuotasCentavos, moneda } = operacion;
    const plata = (centavos: number) => formatearMoneda(centavos, moneda);
    controlarMostrado(datos.pagadoCentavos, pagadoCentavos, `Ahora lleva pagados ${plata(pagadoCentavos)}.`);
    controlarMostrado(
      datos.enCuotasCentavos,
      enCuotasCentavos,
      `Ahora lleva pagados ${plata(enCuotasCentavos)} en cuotas.`,
    );

    const resuelto = [
      resolverPagos(db, operacion, datos.pagos === 'devolver', autorId),
      resolverCredito(db, operacion, (datos.credito ?? datos.pagos) === 'devolver', autorId),
      resolverCuotas(db, operacion, datos.cuotas === 'devolver', autorId),
      resolverTomas(db, operacion, datos.tomas === 'devolver', autorId),
      resolverLiquidacion(db, operacion, datos.liquidacion === 'devolver', autorId),
      soltarUnidad(db, operacion, motivo, autorId),
    ]
      .filter(Boolean)
      .join(', ');
    terminar(db, operacion, motivo);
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

function verificarSinCuotas({ enCuotasCentavos }: Operacion): void {
  if (enCuotasCentavos === 0) return;
  throw new ErrorUsuario(
    'La operación tiene cuotas cobradas.',
    'Deshacé esos cobros en Actividad, o pedile al dueño que anule la operación.',
  );
}

function terminar(db: Base, { id, plan }: Operacion, motivo: string): void {
  if (plan) anularPlanInterno(db, plan.id);
  escribirOperacion(db, id, { estado: 'anulada', anulada_motivo: motivo, financiado_centavos: 0 });
}

/** Says what became of the buyer's money. */
function resolverPagos(db: Base, operacion: Operacion, devolver: boolean, autorId: number): string | null {
  const pagos = operacion.pagos.filter((p) => p.activo && p.tipo !== 'credito');
  if (pagos.length === 0) return null;
  const devuelto = devolver && devolverPagos(db, operacion, pagos, autorId);
  return devuelto ? `se devolvieron ${devuelto}` : 'la seña queda para la agencia';
}

/** The lender's isn't the buyer's. */
function resolverCredito(db: Base, operacion: Operacion, devolver: boolean, autorId: number): string | null {
  const pagos = operacion.pagos.filter((p) => p.activo && p.tipo === 'credito');
  if (pagos.length === 0) return null;
  const entidad = operacion.creditoTerceroEntidad;
  const devuelto = devolver && devolverPagos(db, operacion, pagos, autorId);
  return devuelto
    ? `a ${entidad} se le devolvieron ${devuelto}`
    : `el crédito de ${entidad} queda para la agencia`;
}

/** A refund takes out of the till exactly what its payment brought in. Says how much they were in all. */
function devolverPagos(
  db: Base,
  operacion: Operacion,
  pagos: readonly PagoOperacion[],
  autorId: number,
): string | false {
  for (const pago of pagos) anotarPago(db, operacion, 'devolucion', pagoDevuelto(pago), autorId);
  const centavos = sumarPor(pagos, (p) => p.equivalenteCentavos);
  return centavos > 0 && formatearMoneda(centavos, operacion.moneda);
}

/** Says what became of what was paid in instalments, late interest included. */
function resolverCuotas(db: Base, operacion: Operacion, devolver: boolean, autorId: number): string | null {
  const { enCuotasCentavos, moneda } = operacion;
  if (enCuotasCentavos === 0) return null;
  if (!devolver) return 'las cuotas cobradas quedan para la agencia';
  devolverCuotas(db, operacion, autorId);
  return `se devolvieron ${formatearMoneda(enCuotasCentavos, moneda)} de cuotas`;
}

/** One that was delivered and has come back may have been taken in again as another. */
function soltarUnidad(
  db: Base,
  { unidadId, dominio, numero }: Operacion,
  motivo: string,
  autorId: number,
): string | null {
  const yaVolvio = hayOtraConDominio(db, dominio, unidadId);
  const detalle = `Se anuló la operación N.º ${numero}: ${motivo}`;
  anotarEstado(db, unidadId, yaVolvio ? 'baja' : 'disponible', detalle, autorId);
  return yaVolvio ? 'la unidad ya estaba cargada de nuevo' : null;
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
  const { numero, estado, unidadId, pagos, tomas } = operacion;
  if (estado === 'anulada') throw operacionAnulada();
  if (estado !== 'reservada')
    throw new ErrorUsuario('Esa operación ya avanzó.', 'Anulala desde Operaciones.');
  verificarSinCuotas(operacion);
  for (const pago of pagos) if (pago.activo) quitarPago(db, pago.id);
  for (const toma of tomas) quitarToma(db, toma.unidadId);
  terminar(db, operacion, 'Deshecha');
  anotarEstado(db, unidadId, 'disponible', `Se deshizo la operación N.º ${numero}`, quien);
};
