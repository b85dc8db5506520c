import { registrarDeshacedor, registrarEntidad } from '../nucleo/auditoria.ts';
import { deshacerCheque } from './cheques.ts';
import { deshacerEnvaseDeProducto, deshacerEnvasesDeCliente, ENTIDAD_ENVASE } from './envases.ts';
import { deshacerRemito } from './obras.ts';
import { deshacerPedido, deshacerPreparacion } from './pedidos/deshacer.ts';
import { deshacerHoja } from './reparto/hojas.ts';
import { deshacerCierreDeRendicion, deshacerRendicionDeParada } from './reparto/rendicion.ts';

export function registrarDeshacerDistribucion(): void {
  registrarEntidad('envase', ENTIDAD_ENVASE);
  registrarDeshacedor('producto_envase', deshacerEnvaseDeProducto);
  registrarDeshacedor('envases_cliente', deshacerEnvasesDeCliente);
  registrarDeshacedor('pedido', deshacerPedido);
  registrarDeshacedor('pedidos_preparados', deshacerPreparacion);
  registrarDeshacedor('hoja_ruta', deshacerHoja);
  registrarDeshacedor('rendicion_parada', deshacerRendicionDeParada);
  registrarDeshacedor('hoja_rendida', deshacerCierreDeRendicion);
  registrarDeshacedor('cheque', deshacerCheque);
  registrarDeshacedor('remito', deshacerRemito);
}
