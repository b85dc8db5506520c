/*
 * Shows the rows of a supplier's newest list page by page, and lets a person tie a row to an
 * article or untie it. Reads for the screen go through RENGLONES, which joins the article's names,
 * while changes start from itemDe, which gives the bare row with its list and supplier. unir and
 * separar write the row and also the supplier's remembered equivalences, so both must run inside a
 * transaction, as unirRenglon and desunirRenglon do. Each of those also leaves an audit entry
 * through anotar.
 */
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, dato, ejecutar, fila, filas, sql, transaccion } from '../../../db/sql.ts';
import { varianteALaVenta } from '../../catalogo/variantes.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { enteroEntre, idDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import type { Articulo } from '../importacionCompras/catalogo.ts';
import {
  type Equivalencia,
  guardarEquivalencias,
  leerMultiplicador,
  olvidarEquivalencias,
} from '../importacionCompras/equivalencias.ts';
import { type Como, resolverRenglones, type Sugerencia } from '../importacionCompras/resolver.ts';
import { ARTICULO, conLasPalabras, listaVigente } from './tablas.ts';

/** The rows of a list, and the article that each one is. */

export interface RenglonLista {
  id: number;
  fila: number;
  codigoProveedor: string | null;
  codigoBarras: string | null;
  descripcion: string;
  /** Of one of the supplier's units. */
  costoCentavos: number;
  /**
   * null when the list before had no row with the same code or description.
   */
  costoAnteriorCentavos: number | null;
  /**
   * Taken from the joined variant, so it goes together with productoId and articulo: without a
   * variant all three are null.
   */
  varianteId: number | null;
  productoId: number | null;
  articulo: string | null;
  /** It is the article in whatever size: `varianteId` is one of them. */
  sinTalle: 0 | 1;
  multiplicador: number;
  como: Como | null;
}

export interface PaginaDeLista {
  renglones: RenglonLista[];
  total: number;
  pagina: number;
  porPagina: number;
}

const POR_PAGINA = 50;

/**
 * Conditions over a row `i`. In `cambiaron`, a row with no earlier cost compares as NULL and is
 * therefore not shown as changed.
 */
const FILTROS = {
  todos: sql`1`,
  sin_unir: sql`i.variante_id IS NULL`,
  unidos: sql`i.variante_id IS NOT NULL`,
  cambiaron: sql`i.costo_anterior_centavos <> i.costo_centavos`,
};

export type FiltroLista = keyof typeof FILTROS;

const RENGLONES = sql`
  SELECT i.id, i.fila, i.codigo_proveedor AS codigoProveedor, i.codigo_barras AS codigoBarras, i.descripcion,
         i.costo_centavos AS costoCentavos, i.costo_anterior_centavos AS costoAnteriorCentavos,
         v.id AS varianteId, p.id AS productoId, ${ARTICULO} AS articulo,
         i.sin_talle AS sinTalle, i.multiplicador, i.como
  FROM proveedor_lista_items i
  LEFT JOIN variantes v ON v.id = i.variante_id LEFT JOIN productos p ON p.id = v.producto_id`;

/** `consulta` is {pagina, filtro, buscar}. Rows were stored in the order of their sheet. */
export function renglonesLista(db: Base, proveedorId: number, consulta: Campos): PaginaDeLista {
  const pagina = enteroEntre(consulta.pagina, 1, 1e9, 1);
  const cuales = sql`
    i.lista_id = ${listaVigente(db, proveedorId) ?? 0} AND ${conLasPalabras(consulta.buscar)}
    AND (${FILTROS[esClaveDe(FILTROS, consulta.filtro) ? consulta.filtro : 'todos']}) IS TRUE`;
  // The inner query picks the ids of one page before any join: page 3 skips (3 - 1) × 50 = 100
  // rows. The order is repeated outside because IN doesn't keep that of the subquery.
  return {
    renglones: filas<RenglonLista>(
      db,
      sql`${RENGLONES} WHERE i.id IN (
            SELECT i.id FROM proveedor_lista_items i WHERE ${cuales}
            ORDER BY i.id LIMIT ${POR_PAGINA} OFFSET ${(pagina - 1) * POR_PAGINA})
          ORDER BY i.id`,
    ),
    total: dato<number>(db, sql`SELECT COUNT(*) FROM proveedor_lista_items i WHERE ${cuales}`) ?? 0,
    pagina,
    porPagina: POR_PAGINA,
  };
}

/** An article that is certain by now, with its `como`, or else guesses, each with its `parecido`. */
export type ArticuloPosible = Articulo & { como?: Como } & Partial<Pick<Sugerencia, 'parecido' | 'probable'>>;

/**
 * Resolves the row again from what it says, without reading what it is tied to now. A certain
 * article comes alone and marked as probable; otherwise the guesses come as they are.
 */
export function* sugerenciasRenglon(db: Base, id: number): Trabajo<ArticuloPosible[]> {
  const item = itemDe(db, id);
  const resueltos = yield* resolverRenglones(db, item.proveedorId, [item]);
  return resueltos.flatMap<ArticuloPosible>(({ articulo, entero, sugerencias }) => {
    const seguro = articulo ?? entero;
    return seguro ? { ...seguro, probable: true } : sugerencias;
  });
}

/** `datos` is {varianteId, multiplicador, sinTalle}. */
export function unirRenglon(db: Base, id: number, datos: Campos, autorId: number): RenglonLista | undefined {
  return transaccion(db, () => {
    const item = itemDe(db, id);
    const variante = varianteALaVenta(db, idDe(datos.varianteId));
    if (!variante) throw new ErrorUsuario('Elegí el {producto}.');
    // A falsy result is refused before anything is written; COSTO_UNITARIO divides by this number.
    const multiplicador = leerMultiplicador(datos.multiplicador);
    if (!multiplicador) throw new ErrorUsuario('Revisá cuántas unidades trae cada uno.');
    unir(db, item, { varianteId: variante.id, sinTalle: datos.sinTalle === true, multiplicador });
    anotar(db, item, `Unió "${item.descripcion}" de la lista con ${variante.producto}`, autorId);
    // Read again after the update, so the caller gets the row with the names of its new article.
    return fila<RenglonLista>(db, sql`${RENGLONES} WHERE i.id = ${id}`);
  });
}

export function desunirRenglon(db: Base, id: number, autorId: number): void {
  transaccion(db, () => {
    const item = itemDe(db, id);
    separar(db, [item]);
    anotar(db, item, `Separó "${item.descripcion}" de la lista de su {producto}`, autorId);
  });
}

export interface Item {
  id: number;
  listaId: number;
  proveedorId: number;
  codigoProveedor: string | null;
  codigoBarras: string | null;
  descripcion: string;
  costoCentavos: number;
  /** That is what a kilo costs. */
  porKilo: 0 | 1;
}

export const ITEMS = sql`
  SELECT i.id, i.lista_id AS listaId, i.proveedor_id AS proveedorId, i.codigo_proveedor AS codigoProveedor,
         i.codigo_barras AS codigoBarras, i.descripcion, i.costo_centavos AS costoCentavos,
         i.por_kilo AS porKilo
  FROM proveedor_lista_items i`;

/**
 * Throws a 404 for an unknown id, so callers needn't check for a missing row.
 */
export function itemDe(db: Base, id: number): Item {
  const item = fila<Item>(db, sql`${ITEMS} WHERE i.id = ${id}`);
  if (!item) throw new ErrorUsuario('No encontramos ese renglón de la lista.', undefined, 404);
  return item;
}

type Union = Pick<Equivalencia, 'varianteId' | 'sinTalle' | 'multiplicador'>;

/** The supplier's next file is recognised by it. */
export function unir(db: Base, item: Item, a: Union): void {
  ejecutar(
    db,
    sql`UPDATE proveedor_lista_items
        SET variante_id = ${a.varianteId}, sin_talle = ${Number(a.sinTalle)}, multiplicador = ${a.multiplicador},
            como = 'a_mano'
        WHERE id = ${item.id}`,
  );
  // Joins what the supplier wrote in the row with the article chosen. The two objects share no
  // field, so the spread overwrites nothing.
  guardarEquivalencias(db, item.proveedorId, [{ ...item, ...a }]);
}

/**
 * The items must all be of one supplier: the equivalences are forgotten under that of the first.
 * An empty list returns before any query.
 */
export function separar(db: Base, items: readonly Item[]): void {
  const [primero] = items;
  if (!primero) return;
  ejecutar(
    db,
    sql`UPDATE proveedor_lista_items SET variante_id = NULL, sin_talle = 0, multiplicador = 1, como = NULL
        WHERE id IN ${conjunto(items.map((i) => i.id))}`,
  );
  olvidarEquivalencias(db, primero.proveedorId, items);
}

/**
 * The entry is filed under the list and not under the row, which only the text names.
 */
function anotar(db: Base, { listaId }: Item, descripcion: string, usuarioId: number): void {
  registrar(db, {
    usuarioId,
    accion: 'modificar',
    entidad: 'lista_proveedor',
    entidadId: listaId,
    descripcion,
  });
}
