import type { FichaProducto, ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { CodigoLeido } from '#servidor/lib/catalogo/productos/leerCodigo.ts';
import { normalizarBusqueda } from '#shared/formato.ts';
import { esDeColor } from '#shared/palabras.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';

export type Variante = FichaProducto['variantes'][number];
type ConNombre = Pick<FichaProducto, 'nombre' | 'variantes'>;

/** One size and colour of a product: what is sold, counted and labelled. */
export interface Articulo {
  producto: FichaProducto;
  variante: Variante;
  /** "Remera lisa · M · Negro" */
  nombre: string;
  /** The variant's own, or else the product's. */
  precioCentavos: number;
  /** It is the product in whatever size: the variant is one of them. */
  sinTalle?: boolean;
}

export function articuloDe(producto: FichaProducto, variante: Variante): Articulo {
  return {
    producto,
    variante,
    nombre: etiquetaVariante(producto.nombre, variante.talle, variante.color),
    precioCentavos: variante.precioCentavos ?? producto.precioCentavos,
  };
}

export function articuloEntero(producto: FichaProducto): Articulo | undefined {
  const [una] = variantesActivas(producto);
  return una && { ...articuloDe(producto, una), nombre: producto.nombre, sinTalle: true };
}

/** What was scanned, or picked by what somebody typed. Without a `varianteId` they still have to say the size or colour. */
export interface Leido extends CodigoLeido {
  producto: FichaProducto;
}

export function articuloLeido({ producto, varianteId }: Leido): Articulo | undefined {
  const variante = producto.variantes.find((v) => v.id === varianteId);
  return variante && articuloDe(producto, variante);
}

/**
 * The lines that may be what was scanned. What left the shop before it came in sizes has none there, and may be any.
 */
export function suyosEntre<T extends { varianteId: number }>(
  { producto, varianteId }: { producto: Pick<FichaProducto, 'variantes'>; varianteId: number | null },
  renglones: readonly T[],
): T[] {
  const deEsas = (variantes: readonly Variante[]) =>
    renglones.filter((r) => variantes.some((v) => v.id === r.varianteId));
  if (varianteId === null) return deEsas(producto.variantes);
  const exactos = renglones.filter((r) => r.varianteId === varianteId);
  return exactos.length > 0 ? exactos : deEsas(producto.variantes.filter((v) => !conTalleOColor(v)));
}

const conTalleOColor = ({ talle, color }: Variante) => Boolean(talle || color);

export const variantesActivas = ({ variantes }: Pick<FichaProducto, 'variantes'>) =>
  variantes.filter((v) => v.activo);

/** What can be chosen. What the product was before it came in sizes stays without any, and is there only while some is left. */
export function variantesEnUso(producto: Pick<FichaProducto, 'variantes'>): Variante[] {
  const activas = variantesActivas(producto);
  const enUso = activas.filter((v) => conTalleOColor(v) || v.stock > 0);
  return enUso.length > 0 ? enUso : activas;
}

/** The only variant there is, or the only one that the words name. Otherwise somebody has to choose. */
export function varianteSegura(producto: ConNombre, escrito = ''): Variante | undefined {
  const variantes = variantesEnUso(producto);
  if (variantes.length === 1) return variantes[0];
  const dicho = talleYColorEn(escrito, producto);
  const [primera, ...otras] = dicho ? variantesCon(dicho, variantes) : [];
  return otras.length === 0 ? primera : undefined;
}

/** "m negro" means the size M, not every colour with an m in it. */
export function variantesCon(buscado: string, variantes: readonly Variante[]): Variante[] {
  const palabras = enPalabras(buscado);
  const talle = palabras.find((palabra) => variantes.some((v) => esElTalle(palabra, v)));
  return variantes.filter((v) => {
    const suyo = normalizarBusqueda([v.talle, v.color].join(' '));
    const dice = (palabra: string) => suyo.includes(palabra) || esSuColor(palabra, v);
    return (!talle || esElTalle(talle, v)) && palabras.every(dice);
  });
}

/** What a search for the product said of its sizes and colours: "m blanca" of "remera lisa m blanca". */
export function talleYColorEn(escrito: string, producto: ConNombre): string {
  const variantes = variantesEnUso(producto);
  const delNombre = enPalabras(producto.nombre);
  return enPalabras(escrito)
    .filter((palabra) => !delNombre.includes(palabra))
    .filter((palabra) => variantes.some((v) => esElTalle(palabra, v) || esSuColor(palabra, v)))
    .join(' ');
}

const enPalabras = (texto: string | null) => normalizarBusqueda(texto).split(/\s+/).filter(Boolean);

const esElTalle = (palabra: string, { talle }: Variante) => normalizarBusqueda(talle) === palabra;

/** As a whole, or one of several: "Blanco/Negro". */
const esSuColor = (palabra: string, { color }: Variante) =>
  [color ?? '', ...normalizarBusqueda(color).split(/[^a-z\d]+/)].some((suyo) => esDeColor(palabra, suyo));

/** "Hay 1,25 kg" */
export const decirStock = ({ stock, unidad }: Pick<ResumenProducto, 'stock' | 'unidad'>) =>
  `Hay ${formatearCantidad(stock, unidad)}`;
