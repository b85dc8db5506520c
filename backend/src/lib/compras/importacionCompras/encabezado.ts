import type { CampoCompraImportada } from '#shared/compras.ts';
import type { Fila } from '../../archivos/planilla/index.ts';
import {
  hallarTitulos,
  limpiarEncabezado,
  repartirTitulos,
  type Sinonimos,
  TITULOS_DE_BARRAS,
  TITULOS_DE_DESCUENTO,
} from '../planillas/columnas.ts';

/** For some suppliers it heads the description, for others their code: the other titles tell. */
const ARTICULO = ['=articulo', '=articulos', '=art', '=art n', '=art nro'];

// biome-ignore format: the words read better as paragraphs than one to a line
export const SINONIMOS: Sinonimos<CampoCompraImportada> = [
  ['codigoBarras', TITULOS_DE_BARRAS],
  ['descripcion', ['descripcion', 'detalle', 'producto', 'nombre', 'concepto', 'denominacion', '=desc',
    'nombre articulo', 'nombre producto', ...ARTICULO]],
  ['codigoProveedor', ['codigo', 'cod', 'codigo proveedor', 'cod proveedor', 'codigo articulo', 'cod art', 'sku',
    'referencia', 'ref', 'item', 'codigo interno', 'cod int', ...ARTICULO]],
  ['talle', ['talle', 'talles', 'talla', 'tal', 'size', 'numero calzado', 'nro calzado']],
  ['color', ['color', 'colores', 'col', 'colour']],
  ['vencimiento', ['vencimiento', 'vto', 'venc', 'vence', 'fecha vto', 'fecha venc', 'fecha vencimiento',
    'fecha de vencimiento', 'vto lote']],
  ['cantidad', ['cantidad', 'cant', 'unidades', 'uds', 'cantidad unidades', 'bultos']],
  ['costo', ['precio unitario', 'precio', 'p unitario', 'unitario', 'precio unit', 'costo', 'precio neto',
    'neto unitario', 'p unit', 'importe unitario', 'precio lista', 'lista', 'p lista']],
  ['subtotal', ['importe', 'subtotal', 'total', 'total renglon', 'importe total', 'neto', 'total neto']],
  ['descuento', TITULOS_DE_DESCUENTO],
  ['sugerido', ['precio sugerido', 'sugerido', 'pvp', 'p v p', 'psvp', 'precio publico', 'precio al publico',
    'precio venta publico', 'precio de venta al publico', 'precio venta al publico', 'venta al publico', 'publico',
    'precio sugerido de venta', 'precio de venta sugerido', 'p sugerido']],
];

/** The percent sign stays: it is all that tells "Desc %" from "Desc.". */
export const formaDeTitulo = (celda: unknown) => limpiarEncabezado(celda, /[^a-z0-9%]+/g);

export const detectarEncabezado = (filas: readonly Fila[]) =>
  hallarTitulos(filas, (titulos) => repartirTitulos(titulos.map(formaDeTitulo), SINONIMOS));
