import type { CampoCompraImportada } from '#shared/compras.ts';
import { MONEDA, type Sinonimos, TITULOS_DE_BARRAS } from '../planillas/columnas.ts';

/** For some suppliers it heads the description, for others their code: the other titles tell. */
const ARTICULO = ['=articulo', '=articulos', '=art', '=art n', '=art nro', '=item'];

// biome-ignore format: the words read better as paragraphs than one to a line
export const SINONIMOS: Sinonimos<CampoCompraImportada> = [
  ['codigoBarras', TITULOS_DE_BARRAS],
  ['descripcion', ['descri', 'detalle', 'producto', 'nombre', 'concepto', 'denominacion', '=desc', ...ARTICULO]],
  ['medida', ['medida']],
  ['codigoProveedor', ['codigo', 'cod', 'cod proveedor', 'cod art', 'codart', 'cod int', 'sku', 'referencia', 'ref', ...ARTICULO]],
  ['talle', ['talle', 'talla', 'tal', 'size', 'numero calzado', 'nro calzado']],
  ['color', ['color', 'col', 'colour']],
  ['vencimiento', ['vencimiento', 'vto', 'vto lote', 'venc', 'fecha vto', 'fecha venc']],
  ['cantidad', ['cant', 'unidades', 'uds', 'bultos', 'total unid']],
  ['costo', ['precio', 'unitario', 'costo', 'p unit', 'neto unitario', 'importe unitario', 'lista', 'p lista']],
  ['moneda', MONEDA],
  ['subtotal', ['importe', 'subtotal', 'total', 'neto']],
  ['descuento', ['desc', 'bon', 'bonif', 'dto', 'dto ', 'dto1', 'dto2', 'dto3', 'dcto', 'd%', 'd %', '% desc', '% bon', '% dto',
    '% dcto']],
  ['sugerido', ['sugerido', 'precio sugerido', 'p sugerido', 'pvp', 'pvp ', 'psvp', 'publico', 'precio publico',
    'venta publico', 'precio venta publico', 'precio venta sugerido']],
];
