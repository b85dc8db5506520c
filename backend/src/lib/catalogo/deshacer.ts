import { registrarDeshacedor, registrarEntidad } from '../nucleo/auditoria.ts';
import { ENTIDAD_CATEGORIA, ENTIDAD_PROVEEDOR } from './catalogos.ts';
import {
  deshacerFinLiquidacion,
  deshacerLiquidacion,
  deshacerQuitaLiquidacion,
  deshacerSumaLiquidacion,
} from './liquidacion.ts';
import { deshacerAumento } from './productos/aumento.ts';
import { deshacerAperturaBolsa } from './productos/bolsas.ts';
import { ENTIDAD_PRODUCTO } from './productos/historia.ts';
import { deshacerRetazo } from './productos/retazos.ts';
import { deshacerItemPrueba, deshacerPlazoPrueba, deshacerPrueba } from './pruebas.ts';
import { deshacerRecuento } from './recuentos.ts';
import { deshacerAjusteStock, deshacerLote } from './stock.ts';

export function registrarDeshacerCatalogo(): void {
  registrarEntidad('categoria', ENTIDAD_CATEGORIA);
  registrarEntidad('proveedor', ENTIDAD_PROVEEDOR);
  registrarEntidad('producto', ENTIDAD_PRODUCTO);
  registrarDeshacedor('liquidacion', deshacerLiquidacion);
  registrarDeshacedor('liquidacion_fin', deshacerFinLiquidacion);
  registrarDeshacedor('liquidacion_suma', deshacerSumaLiquidacion);
  registrarDeshacedor('liquidacion_quita', deshacerQuitaLiquidacion);
  registrarDeshacedor('aumento_precios', deshacerAumento);
  registrarDeshacedor('apertura_bolsa', deshacerAperturaBolsa);
  registrarDeshacedor('retazo', deshacerRetazo);
  registrarDeshacedor('prueba', deshacerPrueba);
  registrarDeshacedor('prueba_item', deshacerItemPrueba);
  registrarDeshacedor('prueba_plazo', deshacerPlazoPrueba);
  registrarDeshacedor('recuento', deshacerRecuento);
  registrarDeshacedor('ajuste_stock', deshacerAjusteStock);
  registrarDeshacedor('lote', deshacerLote);
}
