import type { CampoCompraImportada } from '#shared/compras.ts';
import { aCentavos, esDia, formatearDinero, formatearNumero, redondear, texto } from '#shared/formato.ts';
import { PRECIO_MAXIMO } from '#shared/limites.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import type { Celda } from '../../archivos/planilla/index.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import {
  citar,
  codigoDeCelda,
  conMedida,
  diceNada,
  enDolares,
  esSubtotal,
  esTotal,
  textoDeCelda,
} from '../planillas/celdas.ts';
import { type Duda, leerCifras, porElIva } from '../planillas/cifras.ts';
import {
  columnasDe,
  filasConDatos,
  type HojaConTitulos,
  limpiarEncabezado,
  type Mapeo,
} from '../planillas/columnas.ts';
import { claveDescripcion, LARGO_DESCRIPCION, limpiarCodigoProveedor } from './equivalencias.ts';
import { da, type Escrito, pideDescuento, precioDe, quedaTras } from './precio.ts';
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
  /** Its prices are of a kilo: they say nothing of a piece. */
  porKilo?: true;
  /** It came to less or more than so many kilos: its cost is that of a piece. */
  deLaPieza?: true;
  /** What of it should be looked at. */
  aviso?: string;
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

export interface Hoja extends HojaConTitulos {
  /** A price list: it has no quantities. */
  lista: boolean;
}

/** How a sheet is read. */
export interface Formato {
  mapeo: Mapeo<CampoCompraImportada>;
  sumarIva: boolean;
  /** What the person answered about each column's decimals. */
  decimales?: unknown;
  /** Rows that begin with "Total" are articles, also those that the shop doesn't have. */
  conTotales?: boolean;
  /** Whether the prices still lack their discount; the sheet tells where the person doesn't. */
  restarDescuento?: boolean | undefined;
}

const DE_DINERO: readonly CampoCompraImportada[] = ['costo', 'subtotal', 'sugerido'];
const CIFRAS: readonly CampoCompraImportada[] = [...DE_DINERO, 'cantidad'];

export function* leerRenglones(
  hoja: Hoja,
  { mapeo, sumarIva, decimales, restarDescuento }: Formato,
): Trabajo<Leidos & { dudas: readonly Duda[]; restarDescuento: boolean | null }> {
  const faltan = columnasQueFaltan(hoja, mapeo);
  if (faltan) throw faltan;
  const columnas = new Map(columnasDe(mapeo));
  const conCifras = columnasDe(mapeo)
    .filter(([campo]) => CIFRAS.includes(campo))
    .map(([campo, indice]) => ({ indice, deDinero: DE_DINERO.includes(campo) }));
  const todasDe = (cual: CampoCompraImportada) =>
    columnasDe(mapeo).flatMap(([campo, indice]) => (campo === cual ? indice : []));
  const [deDescuento, delNombre] = [todasDe('descuento'), todasDe('medida')];
  const cifras = yield* leerCifras(hoja, conCifras, decimales);
  function enFila(i: number): EnFila {
    const en = (indice: number) => hoja.filas[i]?.[indice] ?? null;
    const celda = (campo: CampoCompraImportada) => en(columnas.get(campo) ?? -1);
    const cifra = (campo: CampoCompraImportada) => cifras.leer(columnas.get(campo) ?? -1, celda(campo));
    return {
      fila: i + 1,
      celda,
      cifra,
      porKilo: cifras.porKilo.size > 0,
      descuentos: deDescuento.map(en),
      // "Playadito 500 g", also where the columns come the other way round this time.
      medidas: delNombre.map(en).toSorted((una, otra) => diceCuanto(una) - diceCuanto(otra)),
    };
  }

  // Of a purchase's amounts nothing comes off.
  const hayDeQue = columnas.has('descuento') && (hoja.lista || columnas.has('costo'));
  const resta = hayDeQue ? (restarDescuento ?? (yield* faltaDescontar(hoja, columnas, enFila))) : null;
  const leidos: Leidos = { renglones: [], omitidas: [] };
  const veces = new Map<string, number>();
  for (const [fila, celdas] of filasConDatos(hoja)) {
    const nombre = claveDescripcion(
      textoDeCelda(celdas[columnas.get('descripcion') ?? -1], LARGO_DESCRIPCION),
    );
    veces.set(nombre, (veces.get(nombre) ?? 0) + 1);
    const leido = !esSubtotal(celdas) && leerRenglon(enFila(fila - 1), hoja.lista, sumarIva, resta === true);
    if (typeof leido === 'string') leidos.omitidas.push({ fila, motivo: leido });
    else if (leido) leidos.renglones.push(leido);
    yield;
  }
  for (const leido of leidos.renglones)
    if (leido.soloNombre && veces.get(claveDescripcion(leido.soloNombre)) !== 1) delete leido.soloNombre;
  return { ...leidos, dudas: cifras.dudas, restarDescuento: resta };
}

const diceCuanto = (celda: Celda) => Number(/^\d/.test(textoDeCelda(celda, 40)));

interface EnFila {
  fila: number;
  celda(campo: CampoCompraImportada): Celda;
  cifra(campo: CampoCompraImportada): number;
  /** Its prices are of a kilo. */
  porKilo: boolean;
  /** Each comes off what the ones before it left. */
  descuentos: readonly Celda[];
  /** What else belongs to its name. */
  medidas: readonly Celda[];
}

/** "Precio neto", "P. unit. c/dto": as the title is cleaned. */
const YA_DESCONTADO = /\b(neto|bonificado|con desc|c desc|con dto|c dto|con bonif|c bonif)/;

/** What most rows come to tells, or else the title of the prices. */
function* faltaDescontar(
  hoja: Hoja,
  columnas: ReadonlyMap<CampoCompraImportada, number>,
  enFila: (i: number) => EnFila,
): Trabajo<boolean> {
  let piden = 0;
  for (let i = hoja.filaEncabezado + 1; i < hoja.filas.length; i++) {
    piden += pideDescuento(loEscrito(enFila(i), hoja.lista));
    yield;
  }
  if (piden !== 0) return piden > 0;
  return !YA_DESCONTADO.test(limpiarEncabezado(hoja.titulos[columnas.get('costo') ?? -1]));
}

function loEscrito({ cifra, descuentos }: EnFila, lista: boolean): Escrito {
  const [cuantos, precio, importe] = [cifra('cantidad'), cifra('costo'), cifra('subtotal')];
  const queda = descuentos.reduce<number>((resto, descuento) => resto * quedaTras(descuento), 1);
  // What a list says beside a price with its discount is what is left of it: "Lista · Dto 1 · Dto 2 · Neto".
  const cantidad = lista && queda < 1 && Number.isNaN(cuantos) ? 1 : cuantos;
  // Nothing is owed for a list: its only amount is a price.
  return lista && Number.isNaN(precio)
    ? { cantidad, precio: importe, importe: Number.NaN, queda }
    : { cantidad, precio, importe, queda };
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
  enFila: EnFila,
  lista: boolean,
  sumarIva: boolean,
  restarDescuento: boolean,
): RenglonLeido | string | undefined {
  const { fila, celda, cifra, porKilo, descuentos, medidas } = enFila;
  const codigoBarras = limpiarCodigoProveedor(codigoDeCelda(celda('codigoBarras')));
  const codigoProveedor = limpiarCodigoProveedor(codigoDeCelda(celda('codigoProveedor')));
  const codigo = codigoProveedor ?? codigoBarras;
  const soloNombre = textoDeCelda(celda('descripcion'), LARGO_DESCRIPCION);
  const nombre = medidas.reduce<string>(conMedida, soloNombre);
  const nombres = describir(nombre, celda('talle'), celda('color'), codigo);
  if ([nombres.descripcion, codigoProveedor, codigoBarras].some(esTotal)) return undefined;
  const escrito = loEscrito(enFila, lista);
  const cantidad = lista ? 1 : escrito.cantidad;
  const descripcion = nombres.descripcion || codigo;
  if (!descripcion) return undefined;
  if (!hayCantidad(cantidad)) {
    // "12+1", or what went back. A heading says nothing there.
    const dicha = textoDeCelda(celda('cantidad'), 40);
    if (dicha && !diceNada(dicha) && redondear(cantidad) !== 0)
      return `${descripcion}: no entendemos la cantidad ${citar(dicha)}.`;
    return codigo ? `${descripcion}: no tiene cantidad.` : undefined;
  }

  if (enDolares(celda('moneda')) || enDolares(celda('costo')))
    return `${descripcion}: está en dólares. Pasalo a pesos en la planilla.`;
  const raro = descuentos.find((descuento) => Number.isNaN(quedaTras(descuento)));
  const iva = porElIva(sumarIva);
  const dicho = precioDe(escrito, restarDescuento && raro === undefined);
  const sePuedeControlar = escrito.cantidad > 0 && !Number.isNaN(escrito.importe);
  const noDa = sePuedeControlar && !da(escrito, dicho) && !da(escrito, dicho * iva);
  // So many pieces don't come to as many kilos: what they did come to tells what each cost.
  const deLaPieza = porKilo && !lista && noDa;
  const pesos = deLaPieza ? escrito.importe / escrito.cantidad : dicho;
  const costoCentavos = precioPosible(pesos * iva);
  if (costoCentavos === undefined) return `${descripcion}: no tiene precio.`;

  const vencimiento = fechaDeCelda(celda('vencimiento'));
  const sugeridoCentavos = precioPosible(cifra('sugerido'));
  const avisos = [
    restarDescuento && raro !== undefined && `No entendemos el descuento ${citar(raro)}: va sin él.`,
    noDa && !deLaPieza && decirQueNoDa(escrito, pesos),
  ].filter(Boolean);
  return {
    fila,
    codigoBarras,
    codigoProveedor,
    ...nombres,
    descripcion,
    ...(soloNombre && descripcion !== soloNombre && nombres.base === undefined && { soloNombre }),
    ...(vencimiento && { vencimiento }),
    cantidad: redondear(cantidad),
    costoCentavos,
    ...(sugeridoCentavos && { sugeridoCentavos }),
    ...(porKilo && (deLaPieza ? { deLaPieza } : { porKilo })),
    ...(avisos.length > 0 && { aviso: avisos.join(' ') }),
  };
}

function decirQueNoDa({ cantidad, importe }: Escrito, pesos: number): string {
  const [uno, todos, dicho] = [pesos, cantidad * pesos, importe].map((p) => formatearDinero(aCentavos(p)));
  return `${formatearNumero(cantidad)} × ${uno} son ${todos}, y el importe dice ${dicho}.`;
}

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
