/*
 * Hands the activity log one table that says, for each kind of catalogue change, which right its
 * undo asks for and how the undo is done. Nothing is registered on import: the table goes in when
 * registrarDeshacerCatalogo runs, so an undo of these kinds depends on that call having come
 * first. The undo work itself stays in the modules that made the changes.
 */
import { registrarVueltas, siNoCambio } from '../nucleo/auditoria.ts';
import { alCrear, alguno, edita, ve } from '../nucleo/derechos.ts';
import { deshacerItemPrueba, deshacerPlazoPrueba, deshacerPrueba } from './aPrueba.ts';
import { ENTIDAD_CATEGORIA, ENTIDAD_PROVEEDOR } from './catalogos.ts';
import { deshacerAjusteStock } from './cuantosHay.ts';
import {
  deshacerFinLiquidacion,
  deshacerLiquidacion,
  deshacerQuitaLiquidacion,
  deshacerSumaLiquidacion,
} from './liquidacion.ts';
import { deshacerAperturaBolsa } from './productos/bolsas.ts';
import { ENTIDAD_PRODUCTO } from './productos/historia.ts';
import { deshacerPrecios } from './productos/precios.ts';
import { deshacerRetazo } from './productos/retazos.ts';
import { deshacerRecuento, siNadieSeSumo } from './recuentos/aplicar.ts';
import { deshacerLote } from './vencimientos.ts';

/**
 * Reads agregaProveedores, a const declared below it, so call it after this module has loaded; a
 * call during loading would throw.
 */
export function registrarDeshacerCatalogo(): void {
  // Entries of two parts pass an entity description, while those of three bring their own undo
  // function. The keys are stored names: variantesConPrecioNuevo finds an increase in the log by
  // 'aumento_precios'.
  registrarVueltas({
    categoria: [edita('productos'), ENTIDAD_CATEGORIA],
    proveedor: [alCrear(agregaProveedores, edita('proveedores')), ENTIDAD_PROVEEDOR],
    producto: [edita('productos'), ENTIDAD_PRODUCTO],
    liquidacion: [edita('temporadas'), 'quedan', deshacerLiquidacion],
    liquidacion_fin: [edita('temporadas'), 'quedan', deshacerFinLiquidacion],
    liquidacion_suma: [edita('temporadas'), 'quedan', deshacerSumaLiquidacion],
    liquidacion_quita: [edita('temporadas'), 'quedan', deshacerQuitaLiquidacion],
    aumento_precios: [edita('productos'), 'quedan', deshacerPrecios],
    apertura_bolsa: [ve('ventas'), 'quedan', deshacerAperturaBolsa],
    retazo: [edita('productos'), 'quedan', deshacerRetazo],
    prueba: [edita('a_prueba'), 'quedan', deshacerPrueba],
    prueba_item: [edita('a_prueba'), 'quedan', deshacerItemPrueba],
    prueba_plazo: [edita('a_prueba'), siNoCambio('El plazo de la prueba'), deshacerPlazoPrueba],
    recuento: [edita('productos'), siNadieSeSumo, deshacerRecuento],
    ajuste_stock: [edita('productos'), 'quedan', deshacerAjusteStock],
    lote: [edita('productos'), 'quedan', deshacerLote],
  });
}

/** Also whoever loads an article names a new supplier. */
const agregaProveedores = alguno(edita('proveedores'), edita('productos'));
