import { registrarVueltas, siNoCambio } from '../nucleo/auditoria.ts';
import { alCrear, edita, llevaCuentas, ve } from '../nucleo/derechos.ts';
import { deshacerAjusteCliente, deshacerPagoCliente } from './cuenta.ts';
import { deshacerAjustePuntos, deshacerConfigFrecuentes } from './frecuentes.ts';
import { ENTIDAD_CLIENTE } from './guardar.ts';

export function registrarDeshacerClientes(): void {
  registrarVueltas({
    cliente: [alCrear(ve('ventas'), llevaCuentas), ENTIDAD_CLIENTE],
    cuenta_pago: [edita('caja'), 'quedan', deshacerPagoCliente],
    cuenta_ajuste: [llevaCuentas, 'quedan', deshacerAjusteCliente],
    puntos_ajuste: [edita('clientes'), 'quedan', deshacerAjustePuntos],
    config_frecuentes: [edita('configuracion'), siNoCambio('La configuración'), deshacerConfigFrecuentes],
  });
}
