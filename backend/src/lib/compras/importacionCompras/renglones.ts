import type { CampoCompraImportada } from '#shared/compras.ts';
import { aCentavos, esDia, leerNumero, redondear, texto } from '#shared/formato.ts';
import { PRECIO_MAXIMO } from '#shared/limites.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import type { Celda, Fila } from '../../archivos/planilla/index.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { codigoDeCelda, esTotal, textoDeCelda } from '../planillas/celdas.ts';
import { type Duda, leerCifras } from '../planillas/cifras.ts';
import { columnasDe, type Mapeo } from '../planillas/columnas.ts';
import { LARGO_DESCRIPCION, limpiarCodigoProveedor } from './equivalencias.ts';
import type { RenglonAResolver } from './resolver.ts';

/** The rows of a supplier's sheet, in the supplier's own words and units. */

export interface RenglonLeido extends RenglonAResolver {
  /** As the spreadsheet numbers it. */
  fila: number;
  vencimiento?: string;
  cantidad: number;
  costoCentavos: number;
  /** The supplier's price for the public. */
  sugeridoCentavos?: number;
}

/** It looked like an article, and couldn't be read. */
export interface Omitida {
  fila: number;
  motivo: string;
}

export interface Leidos {
  renglones: RenglonLeido[];
  omitidas: Omitida[];
}

export interface Hoja {
  filas: readonly Fila[];
  filaEncabezado: number;
  /** A price list: it has no quantities. */
  lista: boolean;
}

interface Formato {
  mapeo: Mapeo<CampoCompraImportada>;
  sumarIva: boolean;
  decimales?: unknown;
}

const DE_DINERO: readonly CampoCompraImportada[] = ['costo', 'subtotal', 'sugerido'];
const CIFRAS: readonly CampoCompraImportada[] = [...DE_DINERO, 'cantidad'];

export function* leerRenglones(
  hoja: Hoja,
  { mapeo, sumarIva, decimales }: Formato,
): Trabajo<Leidos & { dudas: readonly Duda[] }> {
  const faltan = columnasQueFaltan(hoja, mapeo);
  if (faltan) throw faltan;
  const columnas = new Map(columnasDe(mapeo));
  const conCifras = columnasDe(mapeo)
    .filter(([campo]) => CIFRAS.includes(campo))
    .map(([campo, indice]) => ({ indice, deDinero: DE_DINERO.includes(campo) }));
  const desde = hoja.filaEncabezado + 1;
  const cifras = yield* leerCifras(hoja.filas, desde, conCifras, decimales);
  const leidos: Leidos = { renglones: [], omitidas: [] };
  for (let i = desde; i < hoja.filas.length; i++) {
    const celda = (campo: CampoCompraImportada) => hoja.filas[i]?.[columnas.get(campo) ?? -1] ?? null;
    const cifra = (campo: CampoCompraImportada) => cifras.leer(columnas.get(campo) ?? -1, celda(campo));
    const leido = leerRenglon(i + 1, celda, cifra, hoja.lista, sumarIva);
    if (typeof leido === 'string') leidos.omitidas.push({ fila: i + 1, motivo: leido });
    else if (leido) leidos.renglones.push(leido);
    yield;
  }
  return { ...leidos, dudas: cifras.dudas };
}

function columnasQueFaltan({ lista }: Hoja, mapeo: Mapeo<CampoCompraImportada>): ErrorUsuario | undefined {
  const hay = (...cuales: CampoCompraImportada[]) =>
    columnasDe(mapeo).some(([campo]) => cuales.includes(campo));
  const alcanzan = hay('costo', 'subtotal') && hay('descripcion', 'codigoBarras', 'codigoProveedor');
  if (alcanzan && (lista || hay('cantidad'))) return undefined;
  return lista
    ? new ErrorUsuario(
        'Faltan columnas para leer la lista.',
        'Indicá cuál es el precio y la descripción o el código.',
      )
    : new ErrorUsuario(
        'Faltan columnas para armar la compra.',
        'Indicá cuál es la cantidad, el precio (o el importe del renglón) y la descripción o el código.',
      );
}

/** The row, or why it is omitted, or nothing for one that is no article: a heading, a total. */
function leerRenglon(
  fila: number,
  celda: (campo: CampoCompraImportada) => Celda,
  cifra: (campo: CampoCompraImportada) => number,
  lista: boolean,
  sumarIva: boolean,
): RenglonLeido | string | undefined {
  const codigoBarras = limpiarCodigoProveedor(codigoDeCelda(celda('codigoBarras')));
  const codigoProveedor = limpiarCodigoProveedor(codigoDeCelda(celda('codigoProveedor')));
  const codigo = codigoProveedor ?? codigoBarras;
  const nombres = describir(celda('descripcion'), celda('talle'), celda('color'), codigo);
  if (esTotal(nombres.descripcion)) return undefined;
  const cantidad = lista ? 1 : cifra('cantidad');
  if (!hayCantidad(cantidad))
    return codigo ? `${nombres.descripcion || 'Renglón'}: no tiene cantidad.` : undefined;
  const descripcion = nombres.descripcion || codigo;
  if (!descripcion) return undefined;

  const unitario = cifra('costo');
  let pesos = Number.isNaN(unitario) ? cifra('subtotal') / cantidad : unitario;
  const descuento = leerDescuento(celda('descuento'));
  if (descuento > 0 && descuento < 100) pesos *= 1 - descuento / 100;
  const costoCentavos = precioPosible(sumarIva ? pesos * 1.21 : pesos);
  if (costoCentavos === undefined) return `${descripcion}: no tiene precio.`;

  const vencimiento = fechaDeCelda(celda('vencimiento'));
  const sugeridoCentavos = precioPosible(cifra('sugerido'));
  return {
    fila,
    codigoBarras,
    codigoProveedor,
    ...nombres,
    descripcion,
    ...(vencimiento && { vencimiento }),
    cantidad: redondear(cantidad),
    costoCentavos,
    ...(sugeridoCentavos && { sugeridoCentavos }),
  };
}

const leerDescuento = (celda: Celda) =>
  leerNumero(typeof celda === 'string' ? celda.replace('%', '') : celda);

/** `codigo` stands in for the base of a row that has only a size or a colour. */
export function describir(
  nombre: unknown,
  suTalle: unknown,
  suColor: unknown,
  codigo: string | null,
): Pick<RenglonAResolver, 'descripcion' | 'base' | 'talle' | 'color'> {
  const base = textoDeCelda(nombre, LARGO_DESCRIPCION);
  const talle = textoDeCelda(suTalle, 20);
  const color = textoDeCelda(suColor, 30);
  if (!talle && !color) return { descripcion: base };
  return {
    descripcion: etiquetaVariante(base, talle, color),
    base: base || (codigo ?? ''),
    ...(talle && { talle }),
    ...(color && { color }),
  };
}

export const hayCantidad = (cantidad: number) =>
  Number.isFinite(redondear(cantidad)) && redondear(cantidad) > 0;

/** In centavos; undefined for what no article costs, such as a barcode in the column of prices. */
export function precioPosible(pesos: number): number | undefined {
  const centavos = aCentavos(pesos);
  return pesos >= 0 && centavos <= PRECIO_MAXIMO ? centavos : undefined;
}

const DIA_MS = 86_400_000;

/** An expiry day as suppliers write it. One that passed more than a year ago is some other number. */
export function fechaDeCelda(celda: Celda): string | null {
  const dia = typeof celda === 'number' ? diaDeSerie(celda) : diaEscrito(texto(celda).trim());
  if (!esDia(dia) || dia < '2000' || dia > '2100-12-31') return null;
  return Date.parse(dia) < Date.now() - 366 * DIA_MS ? null : dia;
}

function diaDeSerie(serie: number): string | undefined {
  if (!(serie >= 30_000 && serie <= 80_000)) return undefined;
  return new Date(Date.UTC(1899, 11, 30) + Math.round(serie) * DIA_MS).toISOString().slice(0, 10);
}

const FORMAS_DE_FECHA = [
  /^(?<anio>\d{4})-(?<mes>\d{1,2})-(?<dia>\d{1,2})/,
  /^(?<dia>\d{1,2})[/.-](?<mes>\d{1,2})[/.-](?<anio>\d{2,4})$/,
  /^(?<mes>\d{1,2})[/.-](?<anio>\d{4})$/,
];

function diaEscrito(escrito: string): string | undefined {
  const partes = FORMAS_DE_FECHA.find((forma) => forma.test(escrito))?.exec(escrito)?.groups;
  if (!partes) return undefined;
  const anio = Number(partes.anio) + (Number(partes.anio) < 100 ? 2000 : 0);
  const mes = Number(partes.mes);
  // What has no day keeps until the month ends.
  const dia = Number(partes.dia ?? new Date(Date.UTC(anio, mes, 0)).getUTCDate());
  return [anio, mes, dia].map((parte) => String(parte).padStart(2, '0')).join('-');
}
