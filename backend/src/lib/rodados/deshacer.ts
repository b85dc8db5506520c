import { registrarDeshacedor, registrarEntidad } from '../nucleo/auditoria.ts';
import { deshacerContrato, deshacerLiquidacion } from './consignaciones.ts';
import { deshacerPagoPlan } from './financiacion/cobrar.ts';
import { deshacerGarantia, deshacerPlan, deshacerPlanAnulado } from './financiacion/planes.ts';
import { deshacerInteresado } from './interesados.ts';
import { deshacerOperacion } from './operaciones/anular.ts';
import { deshacerBoleto, deshacerEntrega, deshacerReserva } from './operaciones/avance.ts';
import { deshacerCondiciones } from './operaciones/condiciones.ts';
import { deshacerPago } from './operaciones/pagos.ts';
import { deshacerToma } from './operaciones/tomas.ts';
import { deshacerTramite } from './tramites.ts';
import { deshacerEstado } from './unidades/estado.ts';
import { deshacerGasto, deshacerGastoQuitado } from './unidades/gastos.ts';
import { ENTIDAD_UNIDAD } from './unidades/guardar.ts';

export function registrarDeshacerRodados(): void {
  registrarEntidad('unidad', ENTIDAD_UNIDAD);
  registrarDeshacedor('unidad_estado', deshacerEstado);
  registrarDeshacedor('unidad_gasto', deshacerGasto);
  registrarDeshacedor('unidad_gasto_quitado', deshacerGastoQuitado);
  registrarDeshacedor('operacion', deshacerOperacion);
  registrarDeshacedor('operacion_toma', deshacerToma);
  registrarDeshacedor('operacion_pago', deshacerPago);
  registrarDeshacedor('operacion_reserva', deshacerReserva);
  registrarDeshacedor('operacion_condiciones', deshacerCondiciones);
  registrarDeshacedor('operacion_boleto', deshacerBoleto);
  registrarDeshacedor('operacion_entrega', deshacerEntrega);
  registrarDeshacedor('consignacion_contrato', deshacerContrato);
  registrarDeshacedor('consignacion_liquidacion', deshacerLiquidacion);
  registrarDeshacedor('interesado', deshacerInteresado);
  registrarDeshacedor('tramite', deshacerTramite);
  registrarDeshacedor('plan_financiacion', deshacerPlan);
  registrarDeshacedor('plan_anulado', deshacerPlanAnulado);
  registrarDeshacedor('plan_garantia', deshacerGarantia);
  registrarDeshacedor('plan_pago', deshacerPagoPlan);
}
