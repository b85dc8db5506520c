import { juntar } from '#shared/formato.ts';
import {
  enMayuscula,
  formatearNumero,
  leerMedida,
  leerNumero,
  normalizarBusqueda,
  normalizarEspacios,
  redondear,
} from './formato.ts';
import { esClaveDe } from './tablas.ts';

/** The small tables of the catalogue, and the arithmetic of codes and rolls. */

export const UNIDADES = {
  u: { nombre: 'Unidad', corto: 'u.', decimales: 0 },
  m: { nombre: 'Metro', corto: 'm', decimales: 2 },
  kg: { nombre: 'Kilo', corto: 'kg', decimales: 3 },
  l: { nombre: 'Litro', corto: 'l', decimales: 3 },
} as const;

export type Unidad = keyof typeof UNIDADES;

export function esUnidad(valor: unknown): valor is Unidad {
  return esClaveDe(UNIDADES, valor);
}

/** A stored unit; one that nobody knows is read as `u`. */
export function unidadDe(guardada: unknown): Unidad {
  return esUnidad(guardada) ? guardada : 'u';
}

/** Nobody takes half a piece. */
export const esCantidadDe = (unidad: Unidad, cantidad: number) =>
  cantidad > 0 && (unidad !== 'u' || Number.isInteger(cantidad));

/** " kg" after a figure; nothing after pieces. */
export function sufijoUnidad(unidad: Unidad): string {
  return unidad === 'u' ? '' : ` ${unidad}`;
}

/** "3", "1,25 kg" */
export function formatearCantidad(cantidad: number, unidad: Unidad = 'u'): string {
  return formatearNumero(cantidad) + sufijoUnidad(unidad);
}

// biome-ignore format: the words read better as paragraphs than one to a line
const UNIDADES_ESCRITAS: readonly (readonly [Unidad, readonly string[]])[] = [
  ['u', ['u', 'un', 'uni', 'unid', 'unidad', 'unidades', 'unids', 'uds', 'ud', 'c/u', 'cu', 'pieza', 'piezas', 'pza', 'pzas', 'pz']],
  ['m', ['m', 'mt', 'mts', 'mtr', 'mtrs', 'metro', 'metros', 'metro lineal', 'metros lineales']],
  ['kg', ['kg', 'kgs', 'kgr', 'kgrs', 'kilo', 'kilos', 'k', 'ks', 'kilogramo', 'kilogramos']],
  ['l', ['l', 'lt', 'lts', 'ltr', 'ltrs', 'litro', 'litros']],
];

/** "Mts.", "kilo" */
export function leerUnidad(escrita: string): Unidad | undefined {
  const palabra = normalizarBusqueda(escrita).replace(/\.$/, '');
  return UNIDADES_ESCRITAS.find(([, palabras]) => palabras.includes(palabra))?.[0];
}

/** How much of an article a note asks for: "20m", "x3", "2,5". 0 for what only people know, such as "2 cajas". */
export function cuantoPide(escrito: string, unidad: Unidad): number {
  const [, cifra, medida = ''] = /^x?\s*([\d.,]+)\s*(\D*)$/i.exec(escrito.trim()) ?? [];
  if (medida && leerUnidad(medida) !== unidad) return 0;
  return (unidad === 'u' ? leerNumero(cifra) : leerMedida(cifra)) || 0;
}

/** "Remera lisa · M · Negro". */
export function etiquetaVariante(producto: string, talle: string | null, color: string | null): string {
  return juntar(producto, talle, color);
}

export const TIPOS_CODIGO = ['barras', 'interno', 'balanza', 'proveedor'] as const;

export type TipoCodigo = (typeof TIPOS_CODIGO)[number];

export function esTipoCodigo(valor: unknown): valor is TipoCodigo {
  return TIPOS_CODIGO.some((tipo) => tipo === valor);
}

/** GS1: weights 3 and 1 in turn, from the right. */
export function digitoVerificadorEan(sinVerificador: string): number {
  const suma = [...sinVerificador].reduceRight(
    (total, digito, i) => total + Number(digito) * ((sinVerificador.length - 1 - i) % 2 === 0 ? 3 : 1),
    0,
  );
  return (10 - (suma % 10)) % 10;
}

/** EAN-8, UPC-A, EAN-13 and GTIN-14. */
export function eanValido(codigo: string): boolean {
  if (!/^(\d{8}|\d{12,14})$/.test(codigo)) return false;
  return digitoVerificadorEan(codigo.slice(0, -1)) === Number(codigo.at(-1));
}

/** How the shop's weighing scale lays out its labels. */
export interface Balanza {
  /** The first two digits of a label. */
  prefijos: readonly string[];
  digitosCodigo: number;
  /** "peso": the label carries grams; anything else: an amount of money. */
  modo: string;
  /** 2: the amount is in centavos; anything else: in pesos. */
  decimalesImporte: number;
}

export const BALANZA_POR_DEFECTO: Balanza = {
  prefijos: ['20', '21', '22', '23', '24', '25', '26', '27', '28', '29'],
  digitosCodigo: 5,
  modo: 'peso',
  decimalesImporte: 0,
};

export type LecturaBalanza =
  { codigoArticulo: string; cantidad: number } | { codigoArticulo: string; importeCentavos: number };

/** What a scale's label says, or undefined when the code is none. */
export function leerCodigoBalanza(codigo: string, balanza = BALANZA_POR_DEFECTO): LecturaBalanza | undefined {
  if (codigo.length !== 13 || !balanza.prefijos.includes(codigo.slice(0, 2)) || !eanValido(codigo)) {
    return undefined;
  }
  const finDelArticulo = 2 + balanza.digitosCodigo;
  const codigoArticulo = codigo.slice(2, finDelArticulo);
  const valor = Number(codigo.slice(finDelArticulo, 12));
  if (balanza.modo === 'peso') return { codigoArticulo, cantidad: valor / 1000 };
  return { codigoArticulo, importeCentavos: balanza.decimalesImporte === 2 ? valor : valor * 100 };
}

/** What a scale's label weighs. An amount is turned back into the weight that it was worked out from. */
export const pesoDe = (etiqueta: LecturaBalanza, precioCentavos: number): number =>
  'cantidad' in etiqueta ? etiqueta.cantidad : redondear(etiqueta.importeCentavos / precioCentavos);

/** How much of an article one scan is. */
export function cuantoLeyo(
  etiqueta: LecturaBalanza | undefined,
  unidad: Unidad,
  precioCentavos: number,
): number {
  const peso = etiqueta && unidad !== 'u' ? pesoDe(etiqueta, precioCentavos) : 1;
  return Number.isFinite(peso) ? peso : 1;
}

/** A roll product's stock as the shop sees it: whole rolls, and what is left of the one that was started. */
export function partirRollos(stock: number, largo: number): { rollosEnteros: number; empezado: number } {
  if (!(largo > 0 && stock > 0)) return { rollosEnteros: 0, empezado: 0 };
  const rollosEnteros = Math.floor((stock + 1e-9) / largo);
  return { rollosEnteros, empezado: redondear(stock - rollosEnteros * largo) };
}

export function limpiarTalle(valor: unknown): string | null {
  const talle = normalizarEspacios(valor).slice(0, 20);
  return (/^[A-Za-z0-9]{1,4}$/.test(talle) ? talle.toUpperCase() : enMayuscula(talle)) || null;
}

export function limpiarColor(valor: unknown): string | null {
  return enMayuscula(normalizarEspacios(valor).slice(0, 30)) || null;
}

const ORDEN_LETRAS = ['XXS', 'XS', 'S', 'M', 'L', 'XL', 'XXL', 'XXXL'];

/** Letter sizes in their own order, then numbers by value, then the rest by the alphabet. */
export function ordenarTalles(talles: readonly string[]): string[] {
  return [...talles].sort((a, b) => pesoTalle(a) - pesoTalle(b) || porAlfabeto(a, b));
}

export function ordenarColores(colores: readonly string[]): string[] {
  return [...colores].sort(porAlfabeto);
}

function pesoTalle(talle: string): number {
  const letra = ORDEN_LETRAS.indexOf(talle.toUpperCase());
  if (letra >= 0) return letra;
  return /^\d+([.,]\d+)?$/.test(talle) ? 100 + Number(talle.replace(',', '.')) : 10_000;
}

const porAlfabeto = new Intl.Collator('es').compare;
