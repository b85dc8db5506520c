import { registrarDeshacedor } from '../nucleo/auditoria.ts';

import { deshacerAnulacion, deshacerRecepcion } from './anular.ts';
import { deshacerAsiento } from './cuentas.ts';
import { deshacerFactura } from './factura.ts';
import { deshacerCategoria } from './gastos/categorias.ts';
import { deshacerGasto } from './gastos/guardar.ts';
import { deshacerImportacion } from './importacion/aplicar.ts';
import { deshacerImportacionPersonas } from './importacionPersonas/aplicar.ts';
import { deshacerListaAplicada } from './listasProveedor/aplicar.ts';
import { deshacerCargaMasiva } from './listasProveedor/crear.ts';
import { deshacerCancelacion, deshacerPedido } from './pedidos.ts';

/** A supplier's own record is undone with the catalogue, whose table it is. */
export function registrarDeshacerCompras(): void {
  registrarDeshacedor('compra_pedido', deshacerPedido);
  registrarDeshacedor('compra_cancelada', deshacerCancelacion);
  registrarDeshacedor('compra', deshacerRecepcion);
  registrarDeshacedor('compra_factura', deshacerFactura);
  registrarDeshacedor('compra_anulada', deshacerAnulacion);
  registrarDeshacedor('proveedor_pago', deshacerAsiento);
  registrarDeshacedor('proveedor_ajuste', deshacerAsiento);
  registrarDeshacedor('gasto', deshacerGasto);
  registrarDeshacedor('gasto_categoria', deshacerCategoria);
  registrarDeshacedor('lista_aplicada', deshacerListaAplicada);
  registrarDeshacedor('carga_masiva', deshacerCargaMasiva);
  registrarDeshacedor('importacion', deshacerImportacion);
  registrarDeshacedor('importacion_personas', deshacerImportacionPersonas);
}
