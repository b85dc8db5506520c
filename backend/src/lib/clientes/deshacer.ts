import { registrarDeshacedor, registrarEntidad } from '../nucleo/auditoria.ts';
import { deshacerAjusteCliente, deshacerPagoCliente } from './cuenta.ts';
import { deshacerAjustePuntos, deshacerConfigFrecuentes } from './frecuentes.ts';
import { ENTIDAD_CLIENTE } from './guardar.ts';

export function registrarDeshacerClientes(): void {
  registrarEntidad('cliente', ENTIDAD_CLIENTE);
  registrarDeshacedor('cuenta_pago', deshacerPagoCliente);
  registrarDeshacedor('cuenta_ajuste', deshacerAjusteCliente);
  registrarDeshacedor('puntos_ajuste', deshacerAjustePuntos);
  registrarDeshacedor('config_frecuentes', deshacerConfigFrecuentes);
}
