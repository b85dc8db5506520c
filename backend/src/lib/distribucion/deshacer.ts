/*
 * Tells the audit log how changes in this wing are undone. Entries pair the right needed with
 * either a table description, as for envase, or a condition and the function that does the
 * undoing. The keys must match the entidad given to registrar, such as "cheque" or
 * "envases_cliente".
 */
import { registrarVueltas, siNoCambio } from '../nucleo/auditoria.ts';
import { alguno, ambos, edita, ve } from '../nucleo/derechos.ts';
import { deshacerCheque } from './cheques.ts';
import { deshacerEnvaseDeProducto, deshacerEnvasesDeCliente, ENTIDAD_ENVASE } from './envases.ts';
import { deshacerRemito } from './obras.ts';
import {
  deshacerPedido,
  deshacerPreparacion,
  siElPedidoNoCambio,
  siLosPreparadosNoCambiaron,
} from './pedidos/deshacer.ts';
import { deshacerHoja } from './reparto/hojas.ts';
import { deshacerCierreDeRendicion, deshacerRendicionDeParada } from './reparto/rendicion.ts';

export function registrarDeshacerDistribucion(): void {
  registrarVueltas({
    envase: [edita('productos'), ENTIDAD_ENVASE],
    producto_envase: [edita('productos'), siNoCambio('El envase del {producto}'), deshacerEnvaseDeProducto],
    envases_cliente: [anotaEnvases, 'quedan', deshacerEnvasesDeCliente],
    pedido: [edita('pedidos'), siElPedidoNoCambio, deshacerPedido],
    pedidos_preparados: [edita('pedidos'), siLosPreparadosNoCambiaron, deshacerPreparacion],
    hoja_ruta: [edita('reparto'), siNoCambio('La hoja de ruta'), deshacerHoja],
    rendicion_parada: [edita('reparto'), 'quedan', deshacerRendicionDeParada],
    hoja_rendida: [edita('reparto'), 'quedan', deshacerCierreDeRendicion],
    cheque: [edita('cheques'), siNoCambio('El cheque'), deshacerCheque],
    remito: [edita('ventas'), 'quedan', deshacerRemito],
  });
}

/**
 * Takes sight of customers plus the right to edit either customers or the till. The function above
 * reads it when called, so this line must have run by then.
 */
const anotaEnvases = ambos(ve('clientes'), alguno(edita('clientes'), edita('caja')));
