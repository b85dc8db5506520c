/*
 * Tells the audit log how to undo changes to units, operations, consignments, prospects, paperwork
 * and payment plans, and who may do it. A call to the exported function hands over two tables:
 * what the till can give back, and the right, wording and undo function for an entity of the log.
 * Undoing a change that tells of costs also takes the right to see them. For a unit's own record
 * that depends on which fields the change touched, so its right reads the log row.
 */
import { dato, sql } from '../../db/sql.ts';
import { registrarDevolvibles } from '../caja/devueltos.ts';
import { type Derecho, registrarVueltas, siNoCambio } from '../nucleo/auditoria.ts';
import { ambos, edita } from '../nucleo/derechos.ts';
import { deshacerContrato, deshacerLiquidacion, deshacerLiquidacionDevuelta } from './consignaciones.ts';
import { verCostos } from './costos.ts';
import { CUOTA_FINANCIADA, deshacerPagoPlan } from './financiacion/cobrar.ts';
import { deshacerGarantia, deshacerPlan, deshacerPlanAnulado } from './financiacion/planes.ts';
import { deshacerInteresado } from './interesados.ts';
import { deshacerOperacion } from './operaciones/anular.ts';
import { deshacerBoleto, deshacerEntrega, deshacerReserva } from './operaciones/avance.ts';
import { deshacerCondiciones } from './operaciones/condiciones.ts';
import { deshacerPago, PAGO_DE_UNIDAD } from './operaciones/pagos.ts';
import { deshacerToma } from './operaciones/tomas.ts';
import { deshacerTramite } from './tramites.ts';
import { deshacerEstado } from './unidades/estado.ts';
import { deshacerGasto, deshacerGastoQuitado } from './unidades/gastos.ts';
import { ENTIDAD_UNIDAD } from './unidades/guardar.ts';

export function registrarDeshacerRodados(): void {
  registrarDevolvibles({ pagoDeUnidad: PAGO_DE_UNIDAD, cuotaFinanciada: CUOTA_FINANCIADA });
  // A key has to be the `entidad` the change was logged under, as `plan_pago` is in cobrar.ts. The
  // five entries that add `verCostos` are the same entities CAMBIO_DE_COSTOS names, so what is
  // hidden from somebody can't be undone by them either.
  registrarVueltas({
    unidad: [cambiaUnidades, ENTIDAD_UNIDAD],
    unidad_estado: [edita('unidades'), siNoCambio('El estado de la unidad'), deshacerEstado],
    unidad_gasto: [ambos(edita('unidades'), verCostos), 'quedan', deshacerGasto],
    unidad_gasto_quitado: [ambos(edita('unidades'), verCostos), 'quedan', deshacerGastoQuitado],
    operacion: [edita('operaciones'), 'quedan', deshacerOperacion],
    operacion_toma: [edita('operaciones'), 'quedan', deshacerToma],
    operacion_pago: [edita('operaciones'), 'quedan', deshacerPago],
    operacion_reserva: [edita('operaciones'), siNoCambio('La fecha de la reserva'), deshacerReserva],
    operacion_condiciones: [edita('operaciones'), siNoCambio('La operación'), deshacerCondiciones],
    operacion_boleto: [edita('operaciones'), 'quedan', deshacerBoleto],
    operacion_entrega: [edita('operaciones'), 'quedan', deshacerEntrega],
    consignacion_contrato: [ambos(edita('unidades'), verCostos), siNoCambio('El acuerdo'), deshacerContrato],
    consignacion_liquidacion: [ambos(edita('operaciones'), verCostos), 'quedan', deshacerLiquidacion],
    consignacion_devuelta: [ambos(edita('operaciones'), verCostos), 'quedan', deshacerLiquidacionDevuelta],
    interesado: [edita('interesados'), siNoCambio('El interesado'), deshacerInteresado],
    tramite: [edita('tramites'), siNoCambio('El trámite'), deshacerTramite],
    plan_financiacion: [edita('operaciones'), 'quedan', deshacerPlan],
    plan_anulado: [edita('operaciones'), 'quedan', deshacerPlanAnulado],
    plan_garantia: [edita('cobranza'), siNoCambio('La garantía'), deshacerGarantia],
    plan_pago: [edita('cobranza'), 'quedan', deshacerPagoPlan],
  });
}

/** Of a unit's own record, what it cost and its floor are changed by whoever sees them. */
const cambiaUnidades: Derecho = (quien, cambio, db) => {
  if (!edita('unidades')(quien, cambio, db)) return false;
  // `IS NOT` compares nulls as values, so a cost going from null to 0 counts as a change and two
  // nulls don't. Without `antes IS NOT NULL`, a row logged with no earlier state would count as a
  // change of cost as soon as it had one.
  const conCostos = sql`SELECT 1 FROM auditoria WHERE id = ${cambio.id} AND antes IS NOT NULL
    AND (antes ->> 'costo_centavos' IS NOT despues ->> 'costo_centavos'
         OR antes ->> 'precio_minimo_centavos' IS NOT despues ->> 'precio_minimo_centavos')`;
  // Who sees costs passes without the query; for the rest, no row found means neither amount
  // moved.
  return verCostos(quien) || dato(db, conCostos) === undefined;
};
