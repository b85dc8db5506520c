/*
 * Tells the audit and cash modules how the changes made by the trade modules are undone. It holds
 * no logic of its own: it gathers the rights, checks and undo functions that those modules export
 * into one table. It has to run before the first undo that relies on these entries.
 */
import { registrarDevolvibles } from '../caja/devueltos.ts';
import { registrarVueltas, siNoCambio } from '../nucleo/auditoria.ts';
import { agrega, alCrear, edita, ve } from '../nucleo/derechos.ts';
import { deshacerConfigBicis } from './bicis/config.ts';
import { deshacerModoBici } from './bicis/modo.ts';
import { deshacerCuadro } from './bicis/vendidas.ts';
import { CUOTA_PROPIA } from './cuotasPropias/cobros.ts';
import { deshacerConfigLavadero } from './lavadero/config.ts';
import { deshacerLavado, siElLavadoSigueIgual } from './lavadero/etapas.ts';
import { deshacerComision } from './manoDeObra.ts';
import { ENTIDAD_MASCOTA } from './mascotas/mascotas.ts';
import { deshacerRecordatorio, deshacerRecordatorioQuitado } from './mascotas/recordatorios.ts';
import { deshacerOrden, siLaOrdenSigueIgual } from './ordenes/historia.ts';
import { deshacerCambioTurno, deshacerEstadoTurno, deshacerTurno, siElTurnoSigueIgual } from './turnos.ts';
import { ENTIDAD_VEHICULO } from './vehiculos.ts';

export function registrarDeshacerOficios(): void {
  registrarDevolvibles({ cuotaPropia: CUOTA_PROPIA });
  // A key is the entidad under which a change is registered: 'lavado' is what etapas.ts passes to
  // registrar, 'config_lavadero' what config.ts passes. Renaming one side alone breaks the link. A
  // full entry goes from the right needed, through the check that the data is still as the change
  // left it, to the function that restores it. The order matters, since deshacerLavado, for one,
  // relies on siElLavadoSigueIgual for that comparison.
  registrarVueltas({
    vehiculo: [alCrear(agrega('vehiculos'), edita('clientes')), ENTIDAD_VEHICULO],
    orden_trabajo: [edita('ordenes'), siLaOrdenSigueIgual, deshacerOrden],
    comisiones_personas: [edita('usuarios'), siNoCambio('Esa comisión', 'nombre'), deshacerComision],
    turno: [edita('turnos'), 'quedan', deshacerTurno],
    turno_cambio: [edita('turnos'), siElTurnoSigueIgual, deshacerCambioTurno],
    turno_estado: [edita('turnos'), siElTurnoSigueIgual, deshacerEstadoTurno],
    lavado: [edita('ordenes'), siElLavadoSigueIgual, deshacerLavado],
    config_lavadero: [edita('configuracion'), siNoCambio('La configuración'), deshacerConfigLavadero],
    mascota: [edita('clientes'), ENTIDAD_MASCOTA],
    recordatorio: [edita('clientes'), 'quedan', deshacerRecordatorio],
    recordatorio_quitado: [edita('clientes'), 'quedan', deshacerRecordatorioQuitado],
    config_bicis: [edita('configuracion'), siNoCambio('La configuración'), deshacerConfigBicis],
    producto_bici: [edita('productos'), siNoCambio('El {producto}'), deshacerModoBici],
    bici_cuadro: [ve('ventas'), siNoCambio('El número de cuadro'), deshacerCuadro],
  });
}
