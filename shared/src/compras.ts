import { enMayuscula, LOCALE, normalizarBusqueda } from './formato.ts';
import { PRECIO_MAXIMO } from './limites.ts';
import type { Unidad } from './productos.ts';
import { type Redondeo, redondearPrecio } from './redondeos.ts';
import { esClaveDe } from './tablas.ts';

/** The words and the small sums of buying: the screens work them out exactly as the service does. */

// --- What the supplier hands over with the goods -------------------------------------------------

export const TIPOS_COMPROBANTE_COMPRA = ['A', 'B', 'C', 'M', 'ticket', 'remito', 'otro'] as const;

type TipoComprobanteCompra = (typeof TIPOS_COMPROBANTE_COMPRA)[number];

export const NOMBRE_COMPROBANTE_COMPRA: Readonly<Record<TipoComprobanteCompra, string>> = {
  A: 'Factura A',
  B: 'Factura B',
  C: 'Factura C',
  M: 'Factura M',
  ticket: 'Ticket',
  remito: 'Remito',
  otro: 'Otro',
};

export function esTipoComprobanteCompra(valor: unknown): valor is TipoComprobanteCompra {
  return esClaveDe(NOMBRE_COMPROBANTE_COMPRA, valor);
}

export function conIvaDiscriminado(tipo: TipoComprobanteCompra | null): boolean {
  return tipo === 'A' || tipo === 'M';
}

/** The amounts are for the accountant, and are kept only of a voucher that itemises VAT. */
export interface FacturaCompra {
  tipo: TipoComprobanteCompra | null;
  neto21Centavos: number;
  iva21Centavos: number;
  neto105Centavos: number;
  iva105Centavos: number;
  /** Perceptions and other taxes. */
  otrosCentavos: number;
  exentoCentavos: number;
}

export const FACTURA_COMPRA_VACIA: Readonly<FacturaCompra> = {
  tipo: null,
  neto21Centavos: 0,
  iva21Centavos: 0,
  neto105Centavos: 0,
  iva105Centavos: 0,
  otrosCentavos: 0,
  exentoCentavos: 0,
};

/** What the supplier's paper says, which need not be what its lines add up to. */
export function totalFacturaCompra(factura: FacturaCompra, totalCentavos: number): number {
  const { tipo, ...importes } = factura;
  return conIvaDiscriminado(tipo) ? Object.values(importes).reduce((suma, i) => suma + i, 0) : totalCentavos;
}

/** What a column of a supplier's sheet may hold. */
export const CAMPOS_COMPRA_IMPORTADA = {
  codigoBarras: 'Código de barras',
  codigoProveedor: 'Código del proveedor',
  descripcion: 'Descripción',
  medida: 'Sigue al nombre',
  talle: 'Talle',
  color: 'Color',
  vencimiento: 'Vencimiento',
  cantidad: 'Cantidad',
  costo: 'Precio unitario',
  moneda: 'Moneda',
  subtotal: 'Importe del renglón',
  descuento: 'Descuento (%)',
  sugerido: 'Precio sugerido al público',
} as const;

export type CampoCompraImportada = keyof typeof CAMPOS_COMPRA_IMPORTADA;

/** "Dto 1 · Dto 2" come off one after the other, and "Marca · Presentación" both go on with the name. */
const EN_VARIAS_COLUMNAS: readonly unknown[] = ['descuento', 'medida'] satisfies CampoCompraImportada[];

/** Any other field has one column. */
export const vaEnVariasColumnas = (campo: unknown) => EN_VARIAS_COLUMNAS.includes(campo);

// --- Sums ----------------------------------------------------------------------------------------

export const MAXIMO_RENGLONES_COMPRA = 500;

interface Comprado {
  cantidad: number;
  costoCentavos: number;
}

export function importeComprado({ cantidad, costoCentavos }: Comprado): number {
  return Math.round(cantidad * costoCentavos);
}

/** Each line is rounded by itself, as on the supplier's paper. */
export function totalComprado(renglones: readonly Comprado[]): number {
  return renglones.reduce((total, renglon) => total + importeComprado(renglon), 0);
}

/**
 * The sale price that keeps the profit at a new cost. `costoDelPrecio` is what the product cost when its price was
 * decided. Where it doesn't cost more than that, rounding up doesn't raise the price.
 */
export function precioSugeridoPorCosto(
  costoDelPrecio: number,
  precioActual: number,
  costoNuevo: number,
  redondeo: Redondeo = 'peso',
): number {
  if (costoDelPrecio <= 0 || precioActual <= 0) return precioActual;
  const sugerido = redondearPrecio(Math.round((precioActual * costoNuevo) / costoDelPrecio), redondeo);
  if (costoNuevo <= costoDelPrecio) return Math.min(sugerido, precioActual);
  return sugerido <= PRECIO_MAXIMO ? sugerido : precioActual;
}

/** Since the price was decided, in percent; 0 for what had no cost. */
export function subaDelCosto(p: { costoDelPrecioCentavos: number; costoNuevoCentavos: number }): number {
  const { costoDelPrecioCentavos: antes, costoNuevoCentavos: ahora } = p;
  return antes > 0 ? ((ahora - antes) * 100) / antes : 0;
}

/** Enough to sell as much again and stay at the minimum; of what didn't sell, up to twice the minimum. */
export function cantidadSugerida(stock: number, minimo: number, vendido: number): number {
  const objetivo = vendido > 0 ? vendido + minimo : 2 * minimo;
  // 2.2 + 1.1 - 0.3 is a hair above 3.
  return Math.max(1, Math.ceil(objetivo - Math.max(stock, 0) - 1e-9));
}

// --- How suppliers describe their articles -------------------------------------------------------

const porMedida = (palabras: string) =>
  new RegExp(
    String.raw`(?<![\p{L}\d])(?:x|de|rollo|bobina)\s*(\d{1,4}(?:[.,]\d{1,3})?)\s*(?:${palabras})(?![\p{L}\d])`,
    'iu',
  );

const MEDIDAS: Readonly<Partial<Record<Unidad, RegExp>>> = {
  m: porMedida('m|mts?|metros?'),
  kg: porMedida('kgs?|kilos?'),
  l: porMedida('l|lts?|litros?'),
};

/** How many metres, kilos or litres one article brings: 100 for "CABLE X 100 MTS" and "CABLE ROLLO 100 MTS". */
export function medidaQueTrae(descripcion: string, unidad: Unidad): number {
  const medida = Number(MEDIDAS[unidad]?.exec(descripcion)?.[1]?.replace(',', '.'));
  return medida > 1 && medida <= 5000 ? medida : 1;
}

/** How a product made from a supplier's row would be sold. */
export function unidadSugerida(descripcion: string, multiplicador: number): Unidad {
  const dice = normalizarBusqueda(descripcion);
  const porMetro =
    /\b(rollo|bobina)\b.*\b\d+\s*(m|mts?|metros)\b|\bx\s*(m|mts?|metro)\b|\bpor metro\b/.test(dice) ||
    (multiplicador >= 50 && /\bcable\b/.test(dice));
  if (porMetro) return 'm';
  return /\bx\s*(kg|kilo)\b|\bpor kilo\b|\ba granel\b/.test(dice) ? 'kg' : 'u';
}

const ENVASE =
  /\b(rollo|bobina|caja|cja|pack|bolsa|bulto|display|blister|paquete|pqte|bidon|fardo)\s*(de|x)?\s*\d+([.,]\d+)?\s*(u|un|unid|unidades|mts?|metros|kgs?|kilos|l|lts?|litros)?\.?(?=\s|$)/gi;
const CANTIDAD_AL_FINAL = /\sx\s*\d+\s*(u|un|unid|unidades)?\.?\s*$/i;

/** "CAJA X 12", of a supplier's "CAJA X 12 ALFAJOR TRIPLE". */
export const envaseDe = (descripcion: string): string => descripcion.match(ENVASE)?.join(' ') ?? '';

/** "Alfajor triple", for one of a supplier's "CAJA X 12 ALFAJOR TRIPLE". Any other number is of the name. */
export function nombreSugerido(descripcion: string, trae: number): string {
  const sinCuantos = (escrito: string) =>
    Number(/\d+([.,]\d+)?/.exec(escrito)?.[0].replace(',', '.')) === trae ? ' ' : escrito;
  const sinEnvase = descripcion.replace(ENVASE, sinCuantos);
  const queda = (sinEnvase === descripcion ? descripcion.replace(CANTIDAD_AL_FINAL, sinCuantos) : sinEnvase)
    .replace(/\s{2,}/g, ' ')
    .trim();
  return enMayuscula((queda.length >= 3 ? queda : descripcion).toLocaleLowerCase(LOCALE)).slice(0, 120);
}

// --- Ways of paying. Only cash touches the till. -------------------------------------------------

export const MEDIOS = ['efectivo', 'transferencia', 'cheque', 'otro'] as const;

export type MedioProveedor = (typeof MEDIOS)[number];

/** They complete "pagada en ". */
export const NOMBRE_MEDIO: Readonly<Record<MedioProveedor, string>> = {
  efectivo: 'efectivo de la caja',
  transferencia: 'transferencia',
  cheque: 'cheque',
  otro: 'otro medio',
};

export function esMedioProveedor(valor: unknown): valor is MedioProveedor {
  return esClaveDe(NOMBRE_MEDIO, valor);
}

export const MEDIOS_GASTO = {
  efectivo: 'Efectivo de la caja',
  transferencia: 'Transferencia o débito',
  tarjeta: 'Tarjeta',
  otro: 'Otro',
} as const;

export type MedioGasto = keyof typeof MEDIOS_GASTO;

// --- How a purchase stands -----------------------------------------------------------------------

export type EstadoCompra = 'pedida' | 'recibida' | 'anulada';

/** A cancelled order and an annulled purchase share their state: only the second was ever received. */
export function nombreEstadoCompra(compra: { estado: EstadoCompra; recibida: string | null }) {
  if (compra.estado === 'pedida') return 'Pedido sin recibir';
  if (compra.estado === 'recibida') return 'Recibida';
  return compra.recibida ? 'Anulada' : 'Pedido cancelado';
}
