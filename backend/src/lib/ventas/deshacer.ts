import { registrarDeshacedor, registrarEntidad } from '../nucleo/auditoria.ts';
import { deshacerVentaAnulada } from './anular.ts';
import { ENTIDAD_ENCARGO } from './encargos.ts';
import { deshacerTeclas } from './mostrador.ts';
import { deshacerPresupuesto, deshacerPresupuestoAnulado } from './presupuestos.ts';
import { ENTIDAD_PROMOCION } from './promociones.ts';
import { deshacerPlazoSena, deshacerSena, deshacerSenaCancelada } from './senas.ts';
import { deshacerVale, deshacerValeAnulado } from './vales.ts';

export function registrarDeshacerVentas(): void {
  registrarEntidad('encargo', ENTIDAD_ENCARGO);
  registrarEntidad('promocion', ENTIDAD_PROMOCION);
  registrarDeshacedor('venta_anulada', deshacerVentaAnulada);
  registrarDeshacedor('teclas_rapidas', deshacerTeclas);
  registrarDeshacedor('presupuesto', deshacerPresupuesto);
  registrarDeshacedor('presupuesto_anulado', deshacerPresupuestoAnulado);
  registrarDeshacedor('sena', deshacerSena);
  registrarDeshacedor('sena_plazo', deshacerPlazoSena);
  registrarDeshacedor('sena_cancelada', deshacerSenaCancelada);
  registrarDeshacedor('vale', deshacerVale);
  registrarDeshacedor('vale_anulado', deshacerValeAnulado);
}
