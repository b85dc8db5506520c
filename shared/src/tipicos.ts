import { normalizarBusqueda } from './formato.ts';
import type { Unidad } from './productos.ts';
import { RUBROS_DISPONIBLES, type Rubro } from './rubros.ts';
import { KIOSCO } from './tipicos/kiosco.ts';
import { SUPERMERCADO_EXTRA } from './tipicos/supermercado.ts';

/** An everyday product that every shop of the type names alike. */
export interface ArticuloTipico {
  readonly nombre: string;
  readonly categoria: string;
  readonly unidad: Unidad;
}

/** Products of one category that are sold by the same unit: pieces, when it gives none. */
export interface Estante {
  readonly categoria: string;
  readonly unidad?: Unidad;
  readonly nombres: readonly string[];
}

const LISTAS: { readonly [R in Rubro]?: readonly ArticuloTipico[] } = {
  kiosco: KIOSCO.flatMap(aTipicos),
  supermercado: [...KIOSCO, ...SUPERMERCADO_EXTRA].flatMap(aTipicos),
};

export function articulosTipicos(rubro: Rubro): readonly ArticuloTipico[] {
  return LISTAS[rubro] ?? [];
}

// The search runs on every key typed: names are normalised and put in order of length once.
const INDICES = new Map(RUBROS_DISPONIBLES.map((rubro) => [rubro, indexar(articulosTipicos(rubro))]));

/** Products whose name has every word typed, those that start with the first one before the others. */
export function buscarTipicos(rubro: Rubro, escrito: string, maximo = 6): ArticuloTipico[] {
  const palabras = normalizarBusqueda(escrito)
    .split(/\s+/)
    .filter((palabra) => palabra.length >= 2);
  const [primera] = palabras;
  if (!primera) return [];
  const hallados = (INDICES.get(rubro) ?? []).filter(({ buscado }) =>
    palabras.every((palabra) => buscado.includes(palabra)),
  );
  const empieza = ({ buscado }: { buscado: string }) => buscado.startsWith(primera);
  return [...hallados.filter(empieza), ...hallados.filter((hallado) => !empieza(hallado))]
    .slice(0, maximo)
    .map(({ articulo }) => articulo);
}

function aTipicos({ categoria, unidad = 'u', nombres }: Estante): ArticuloTipico[] {
  return nombres.map((nombre) => ({ nombre, categoria, unidad }));
}

function indexar(articulos: readonly ArticuloTipico[]) {
  return articulos
    .map((articulo) => ({ articulo, buscado: normalizarBusqueda(articulo.nombre) }))
    .sort((a, b) => a.articulo.nombre.length - b.articulo.nombre.length);
}
