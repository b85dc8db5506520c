import { registrarDeshacedor, registrarEntidad } from '../nucleo/auditoria.ts';
import { deshacerConfigBicis } from './bicis/config.ts';
import { deshacerModoBici } from './bicis/modo.ts';
import { deshacerCuadro } from './bicis/vendidas.ts';
import { deshacerConfigLavadero } from './lavadero/config.ts';
import { deshacerLavado } from './lavadero/etapas.ts';
import { deshacerComision } from './manoDeObra.ts';
import { ENTIDAD_MASCOTA } from './mascotas/mascotas.ts';
import { deshacerRecordatorio, deshacerRecordatorioQuitado } from './mascotas/recordatorios.ts';
import { deshacerOrden } from './ordenes/historia.ts';
import { deshacerCambioTurno, deshacerEstadoTurno, deshacerTurno } from './turnos.ts';
import { ENTIDAD_VEHICULO } from './vehiculos.ts';

export function registrarDeshacerOficios(): void {
  registrarEntidad('vehiculo', ENTIDAD_VEHICULO);
  registrarDeshacedor('orden_trabajo', deshacerOrden);
  registrarDeshacedor('comisiones_personas', deshacerComision);
  registrarDeshacedor('turno', deshacerTurno);
  registrarDeshacedor('turno_cambio', deshacerCambioTurno);
  registrarDeshacedor('turno_estado', deshacerEstadoTurno);
  registrarDeshacedor('lavado', deshacerLavado);
  registrarDeshacedor('config_lavadero', deshacerConfigLavadero);
  registrarEntidad('mascota', ENTIDAD_MASCOTA);
  registrarDeshacedor('recordatorio', deshacerRecordatorio);
  registrarDeshacedor('recordatorio_quitado', deshacerRecordatorioQuitado);
  registrarDeshacedor('config_bicis', deshacerConfigBicis);
  registrarDeshacedor('producto_bici', deshacerModoBici);
  registrarDeshacedor('bici_cuadro', deshacerCuadro);
}
