import { normalizarBusqueda } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, sql } from '../../../db/sql.ts';
import { PRECIO_NORMAL } from '../../catalogo/productos/precios.ts';
import { recorrer, type Trabajo } from '../../nucleo/trabajo.ts';
import { recorrerCodigos } from '../importacionCompras/catalogo.ts';

/** The catalogue as the rows of a sheet are held against it: read once for all of them. */

export interface Actual {
  id: number;
  nombre: string;
  precio: number;
  costo: number;
  minimo: number;
  marca: string | null;
  unidad: string;
  categoria: string | null;
  proveedor: string | null;
  esKit: 0 | 1;
  esPack: 0 | 1;
  llevaStock: 0 | 1;
  /** Somebody decided that it keeps none, as a service. */
  sinStock: 0 | 1;
  /** Of all its sizes. */
  stock: number;
  cuantas: number;
  /** The only one, or one of them. */
  varianteId: number;
  /** Only where there are several. */
  variantes: Variante[] | null;
  /** Which kinds of codes it goes by. Those that the shop gave it for its labels count as none. */
  deFabrica: 0 | 1;
  propio: 0 | 1;
}

export interface Variante {
  id: number;
  talle: string | null;
  color: string | null;
  stock: number;
  deFabrica: 0 | 1;
  propio: 0 | 1;
}

export interface Actuales {
  /** Not those that only deleted articles have. */
  porCodigo: ReadonlyMap<string | undefined, Actual>;
  /** The size that a code says, of the articles in several. */
  dichas: ReadonlyMap<string | undefined, number>;
  porNombre: ReadonlyMap<string, readonly Actual[]>;
  /** As the shop writes each brand, by its search form. */
  marcas: Map<string, string>;
}

/** A maker's code, which no two articles share. */
export const esDeFabrica = (codigo: string) => /^(\d{8}|\d{12,14})$/.test(codigo);

export function* leerActuales(db: Base): Trabajo<Actuales> {
  const porId = new Map<number, Actual>();
  const porNombre = new Map<string, Actual[]>();
  const marcas = new Map<string, string>();
  yield* recorrer(
    (ultimo, cuantas) =>
      filas<Actual>(
        db,
        sql`SELECT p.id, p.nombre, ${PRECIO_NORMAL} AS precio, p.costo_centavos AS costo, p.stock_minimo AS minimo,
                   p.marca, p.unidad, c.nombre AS categoria, pr.nombre AS proveedor, p.es_kit AS esKit,
                   p.pack_variante_id IS NOT NULL AS esPack, p.controla_stock AS llevaStock, p.sin_stock AS sinStock, TOTAL(v.stock) AS stock, COUNT(v.id) AS cuantas,
                   MIN(v.id) AS varianteId, NULL AS variantes, 0 AS deFabrica, 0 AS propio
            FROM productos p
            LEFT JOIN categorias c ON c.id = p.categoria_id LEFT JOIN proveedores pr ON pr.id = p.proveedor_id
            LEFT JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
            WHERE p.id > ${ultimo} AND +p.activo = 1 GROUP BY p.id ORDER BY p.id LIMIT ${cuantas}`,
      ),
    (actual) => {
      porId.set(actual.id, actual);
      const nombre = normalizarBusqueda(actual.nombre);
      const homonimos = porNombre.get(nombre);
      if (homonimos) homonimos.push(actual);
      else porNombre.set(nombre, [actual]);
      if (!actual.marca) return;
      const marca = normalizarBusqueda(actual.marca);
      if (!marcas.has(marca)) marcas.set(marca, actual.marca);
    },
  );

  const porVariante = new Map<number, Variante>();
  yield* recorrer(
    (ultimo, cuantas) =>
      filas<Variante & { productoId: number }>(
        db,
        sql`SELECT id, talle, color, stock, 0 AS deFabrica, 0 AS propio, producto_id AS productoId FROM variantes v
            WHERE id > ${ultimo} AND activo = 1 AND (talle <> '' OR color <> '' OR EXISTS (
              SELECT 1 FROM variantes WHERE producto_id = v.producto_id AND activo = 1 AND id <> v.id))
            ORDER BY id LIMIT ${cuantas}`,
      ),
    (variante) => {
      const actual = porId.get(variante.productoId);
      if (!actual) return;
      (actual.variantes ??= []).push(variante);
      porVariante.set(variante.id, variante);
    },
  );

  const porCodigo = new Map<string | undefined, Actual>();
  const dichas = new Map<string | undefined, number>();
  yield* recorrerCodigos(db, ({ codigo, tipo, varianteId, productoId, dicha }) => {
    const actual = porId.get(productoId);
    if (!actual) return;
    porCodigo.set(codigo, actual);
    if (actual.variantes && dicha !== null) dichas.set(codigo, dicha);
    if (tipo === 'interno' && !esDeFabrica(codigo)) return;
    const clase = esDeFabrica(codigo) ? 'deFabrica' : 'propio';
    actual[clase] = 1;
    const variante = actual.variantes && porVariante.get(varianteId);
    if (variante) variante[clase] = 1;
  });
  return { porCodigo, dichas, porNombre, marcas };
}

/** Those with a size or a colour, and the one without any that an article may have beside them. */
export function variantesDe(actual: Actual): readonly Variante[] {
  if (actual.variantes || actual.cuantas === 0) return actual.variantes ?? [];
  const { varianteId: id, stock, deFabrica, propio } = actual;
  return [{ id, talle: null, color: null, stock, deFabrica, propio }];
}
