/*
 * Picks and reads the products for two listings meant for customers. The catalogue takes one
 * limited query for the products and a second for their variants, then joins both in memory by
 * product id. The price list has no such limit: it first fixes the ids in their final order and
 * then reads the details in batches, which is why it gives a promise. Both sort by category and
 * name, but the catalogue puts products without a category first and the price list puts them
 * last.
 */
import { CATALOGO_MAXIMO } from '#shared/limites.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, columna, conjunto, filas, type Sql, sql, unir } from '../../db/sql.ts';
import { fotoPrincipal } from '../archivos/adjuntos.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';
import { ACTIVO_POR_CATEGORIA, STOCK } from './productos/ficha.ts';

/** What customers choose from: the catalogue with photos, and the price list of the counter. */

// --- The catalogue -------------------------------------------------------------------------------

export interface FiltroCatalogo {
  /** Only these products, whatever their category. */
  ids?: readonly number[];
  /**
   * Ignored when `ids` has any. An empty `ids` counts as none given, so this one applies then.
   */
  categoriaId?: number | undefined;
  soloConStock?: boolean;
}

interface VarianteCatalogo {
  talle: string | null;
  color: string | null;
  stock: number;
}

export interface ProductoCatalogo {
  id: number;
  nombre: string;
  marca: string | null;
  categoria: string | null;
  precioCentavos: number;
  /**
   * Null when the product has no main photo.
   */
  foto: string | null;
  /** Of all its sizes and colours. */
  stock: number;
  /**
   * Empty for a product whose variants have neither size nor colour.
   */
  variantes: VarianteCatalogo[];
}

/** `enlaceFoto` gives the address of a photo. */
export function datosCatalogo(
  db: Base,
  filtro: FiltroCatalogo,
  enlaceFoto: (adjuntoId: number) => string,
): ProductoCatalogo[] {
  const productos = elegirProductos(db, filtro);
  const variantes = leerVariantes(
    db,
    productos.map((p) => p.id),
    filtro.soloConStock,
  );
  // `fotoId` is taken out here so that the result carries only the address made from it.
  return productos.map(({ fotoId, ...producto }) => ({
    ...producto,
    foto: fotoId === null ? null : enlaceFoto(fotoId),
    variantes: variantes.get(producto.id) ?? [],
  }));
}

/**
 * A row as the query gives it, with the photo's id still in place of its address.
 */
type Elegido = Omit<ProductoCatalogo, 'foto' | 'variantes'> & { fotoId: number | null };

function elegirProductos(db: Base, { ids = [], categoriaId, soloConStock }: FiltroCatalogo): Elegido[] {
  // Packs of another product's variant never enter the catalogue, not even when asked for by id.
  const condiciones: Sql[] = [sql`p.activo = 1`, sql`p.pack_variante_id IS NULL`];
  if (ids.length > 0) condiciones.push(sql`p.id IN ${conjunto(ids)}`);
  else if (categoriaId !== undefined) condiciones.push(sql`p.categoria_id = ${categoriaId}`);
  // What has no stock control can't run out, so it passes whatever its count. Being part of the
  // WHERE, this filter acts before the LIMIT.
  if (soloConStock) condiciones.push(sql`(p.controla_stock = 0 OR ${STOCK} > 0)`);
  return filas<Elegido>(
    db,
    sql`SELECT p.id, p.nombre, p.marca, c.nombre AS categoria, p.precio_centavos AS precioCentavos,
               ${STOCK} AS stock, ${fotoPrincipal('producto', sql`p.id`)} AS fotoId
        FROM productos p LEFT JOIN categorias c ON c.id = p.categoria_id
        WHERE ${unir(condiciones, ' AND ')}
        ORDER BY ${alfabetico(sql`c.nombre`)}, ${alfabetico(sql`p.nombre`)}, p.id LIMIT ${CATALOGO_MAXIMO}`,
  );
}

/** The sizes and colours of each product. Without stock control nobody knows which ones ran out, so all stay. */
function leerVariantes(
  db: Base,
  productoIds: readonly number[],
  soloConStock = false,
): Map<number, VarianteCatalogo[]> {
  // Each product starts with an empty list, so one without variants to show still has its entry.
  const deCada = new Map<number, VarianteCatalogo[]>(productoIds.map((id) => [id, []]));
  const conStock = soloConStock ? sql`AND (v.stock > 0 OR p.controla_stock = 0)` : sql``;
  // A comparison with NULL is not true, so a variant with neither size nor colour drops out, while
  // one with a null size and colour "Negro" stays. Ordering by variant id keeps them as they were
  // created, not alphabetically.
  for (const { productoId, ...variante } of filas<VarianteCatalogo & { productoId: number }>(
    db,
    sql`SELECT p.id AS productoId, v.talle, v.color, v.stock
        FROM json_each(${JSON.stringify(productoIds)}) elegido
        JOIN productos p ON p.id = elegido.value
        JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
        WHERE (v.talle <> '' OR v.color <> '') ${conStock}
        ORDER BY v.id`,
  )) {
    deCada.get(productoId)?.push(variante);
  }
  return deCada;
}

// --- The counter's price list --------------------------------------------------------------------

export interface PrecioMostrador {
  id: number;
  nombre: string;
  unidad: Unidad;
  /** Centavos. */
  precio: number;
  categoria: string | null;
}

/** Everything that has a price; with `categorias`, those and, if asked for, what has none. */
export function listaMostrador(
  db: Base,
  { categorias, sinCategoria }: { categorias: readonly number[]; sinCategoria: boolean },
): Promise<PrecioMostrador[]> {
  // The parentheses keep the OR inside the AND; without them, products without a category would
  // skip the other conditions. It is used only when there are categories: with an empty list,
  // `sinCategoria` has no effect.
  const deEllas = sql`AND (p.categoria_id IN ${conjunto(categorias)}${sinCategoria ? sql` OR p.categoria_id IS NULL` : sql``})`;
  const enOrden = columna<number>(
    db,
    sql`SELECT p.id FROM productos p LEFT JOIN categorias c ON c.id = p.categoria_id
        WHERE ${ACTIVO_POR_CATEGORIA} ${categorias.length > 0 ? deEllas : sql``}
        ORDER BY ${alfabetico(sql`c.nombre`)} NULLS LAST, ${alfabetico(sql`p.nombre`)}, p.id`,
  );
  return leerPorTandas(enOrden, (ids) => leerPrecios(db, ids));
}

/** In the order of the ids. */
function leerPrecios(db: Base, ids: readonly number[]): PrecioMostrador[] {
  // `elegido.key` is the position in the JSON array, so sorting by it restores the order of the
  // ids, which an IN would lose. The price filter is here, so a batch may give fewer rows than the
  // ids it received.
  return filas<PrecioMostrador>(
    db,
    sql`SELECT p.id, p.nombre, p.unidad, p.precio_centavos AS precio, c.nombre AS categoria
        FROM json_each(${JSON.stringify(ids)}) elegido
        JOIN productos p ON p.id = elegido.value LEFT JOIN categorias c ON c.id = p.categoria_id
        WHERE p.precio_centavos > 0 ORDER BY elegido.key`,
  ).map((producto) => ({ ...producto, unidad: unidadDe(producto.unidad) }));
}
