/*
 * Ties both kinds of voucher entry in the log to the right needed for undoing them and the
 * function that does it.
 */
import { registrarVueltas } from '../nucleo/auditoria.ts';
import { edita } from '../nucleo/derechos.ts';
import { deshacerDescarte } from './descartar.ts';
import { deshacerFactura } from './facturas.ts';

export function registrarDeshacerArca(): void {
  registrarVueltas({
    comprobante: [edita('ventas'), 'quedan', deshacerFactura],
    comprobante_descartado: [edita('facturacion'), 'quedan', deshacerDescarte],
  });
}
