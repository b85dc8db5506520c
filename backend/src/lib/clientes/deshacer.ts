/*
 * Ties kinds of recorded customer changes to the right that undoing them asks for and to what
 * undoes them. Importing it registers nothing: registrarDeshacerClientes has to be called first.
 */
import { modulosDeCobro } from '#shared/permisos.ts';
import { registrarDevolvibles } from '../caja/devueltos.ts';
import { registrarVueltas, siNoCambio } from '../nucleo/auditoria.ts';
import { agrega, alCrear, edita, editaSegun, llevaCuentas } from '../nucleo/derechos.ts';
import { deshacerAjusteCliente, deshacerPagoCliente, PAGO_A_CUENTA } from './cuenta.ts';
import { deshacerAjustePuntos, deshacerConfigFrecuentes } from './frecuentes.ts';
import { cambiaFichas, ENTIDAD_CLIENTE } from './guardar.ts';

export function registrarDeshacerClientes(): void {
  registrarDevolvibles({ pagoACuenta: PAGO_A_CUENTA });
  // Entries end in the function that undoes the change, except that of `cliente`, which ends in
  // what guardar.ts exports for it.
  registrarVueltas({
    cliente: [alCrear(agrega('clientes'), cambiaFichas), ENTIDAD_CLIENTE],
    cuenta_pago: [editaSegun(modulosDeCobro), 'quedan', deshacerPagoCliente],
    cuenta_ajuste: [llevaCuentas, 'quedan', deshacerAjusteCliente],
    puntos_ajuste: [edita('clientes'), 'quedan', deshacerAjustePuntos],
    config_frecuentes: [edita('configuracion'), siNoCambio('La configuración'), deshacerConfigFrecuentes],
  });
}
