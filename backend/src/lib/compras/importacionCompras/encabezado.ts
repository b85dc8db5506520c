import type { CampoCompraImportada } from '#shared/compras.ts';
import type { Fila } from '../../archivos/planilla/index.ts';
import {
  hallarTitulos,
  limpiarEncabezado,
  type Mapeo,
  repartirTitulos,
  type Sinonimos,
  TITULOS_DE_BARRAS,
  TITULOS_DE_DESCUENTO,
} from '../planillas/columnas.ts';

// biome-ignore format: the words read better as paragraphs than one to a line
export const SINONIMOS: Sinonimos<CampoCompraImportada> = [
  ['codigoBarras', TITULOS_DE_BARRAS],
  ['codigoProveedor', ['codigo', 'cod', 'codigo proveedor', 'cod proveedor', 'codigo articulo', 'cod art', 'sku',
    'referencia', 'ref', 'item', 'codigo interno', 'cod int']],
  ['descripcion', ['descripcion', 'detalle', 'producto', 'nombre', 'concepto', 'denominacion', 'desc',
    'nombre articulo', 'nombre producto']],
  ['talle', ['talle', 'talles', 'talla', 'tal', 'size', 'numero calzado', 'nro calzado']],
  ['color', ['color', 'colores', 'col', 'colour']],
  ['vencimiento', ['vencimiento', 'vto', 'venc', 'vence', 'fecha vto', 'fecha venc', 'fecha vencimiento',
    'fecha de vencimiento', 'vto lote']],
  ['cantidad', ['cantidad', 'cant', 'unidades', 'uds', 'cantidad unidades', 'bultos']],
  ['costo', ['precio unitario', 'precio', 'p unitario', 'unitario', 'precio unit', 'costo', 'precio neto',
    'neto unitario', 'p unit', 'importe unitario', 'precio lista', 'lista']],
  ['subtotal', ['importe', 'subtotal', 'total', 'total renglon', 'importe total', 'neto', 'total neto']],
  // "Desc." is a discount beside a description.
  ['descuento', TITULOS_DE_DESCUENTO],
  ['sugerido', ['precio sugerido', 'sugerido', 'pvp', 'p v p', 'psvp', 'precio publico', 'precio al publico',
    'precio venta publico', 'precio de venta al publico', 'precio venta al publico', 'venta al publico', 'publico',
    'precio sugerido de venta', 'precio de venta sugerido', 'p sugerido']],
];

/** For some suppliers it heads the description, for others their code: the other titles tell. */
const AMBIGUOS = ['articulo', 'articulos', 'art', 'art n', 'art nro'];

/** The percent sign stays: it is all that tells "Desc %" from "Desc.". */
export const formaDeTitulo = (celda: unknown) => limpiarEncabezado(celda, /[^a-z0-9%]+/g);

export const detectarEncabezado = (filas: readonly Fila[]) => hallarTitulos(filas, mapear);

function mapear(escritos: readonly string[]): Mapeo<CampoCompraImportada> {
  const titulos = escritos.map(formaDeTitulo);
  const mapeo = repartirTitulos(titulos, SINONIMOS);
  const libres = (['descripcion', 'codigoProveedor'] as const).filter(
    (campo) => !Object.values(mapeo).includes(campo),
  );
  titulos.forEach((titulo, indice) => {
    if (AMBIGUOS.includes(titulo)) mapeo[indice] = libres.shift() ?? null;
  });
  return mapeo;
}
