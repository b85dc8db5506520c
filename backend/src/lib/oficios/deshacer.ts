import { registrarDeshacedor, registrarEntidad } from '../nucleo/auditoria.ts';
import { deshacerConfigBicis } from './bicis/config.ts';
import { deshacerModoBici } from './bicis/modo.ts';
import { deshacerCuadro } from './bicis/vendidas.ts';
import { ENTIDAD_MASCOTA } from './mascotas/mascotas.ts';
import { deshacerRecordatorio, deshacerRecordatorioQuitado } from './mascotas/recordatorios.ts';

export function registrarDeshacerOficios(): void {
  registrarEntidad('mascota', ENTIDAD_MASCOTA);
  registrarDeshacedor('recordatorio', deshacerRecordatorio);
  registrarDeshacedor('recordatorio_quitado', deshacerRecordatorioQuitado);
  registrarDeshacedor('config_bicis', deshacerConfigBicis);
  registrarDeshacedor('producto_bici', deshacerModoBici);
  registrarDeshacedor('bici_cuadro', deshacerCuadro);
}
