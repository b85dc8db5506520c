/*
 * Values the goods in stock at cost and at sale price, and lays the result out as a workbook. A
 * single query computes the rounded amounts of each product; everything after it only filters,
 * groups and adds those rows. A request goes through `valuarPor`, which settles the grouping and
 * its wording, into `valuarStock`; the workbook then passes the same rows to `filasValuacion`.
 * Amounts stay in centavos until the sheet rows are built. Vehicles are valued by a query of their
 * own and never enter the total.
 */
import { enMayuscula, normalizarBusqueda } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, columna, conjunto, filas, sql } from '../../db/sql.ts';
import { crearLibro, type Fila, pesosXlsx } from '../archivos/planilla/index.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';
import { vocabularioDe } from '../nucleo/rubro.ts';
import { PRECIO } from './variantes.ts';

/** What the goods in stock are worth. */

export type Agrupacion = 'categoria' | 'proveedor' | 'marca';

/**
 * Both are for the whole quantity, not for one unit.
 */
interface Importes {
  costoCentavos: number;
  ventaCentavos: number;
}

/**
 * `articulos` counts products, not units or variants: a shirt in three sizes is one.
 */
interface Grupo extends Importes {
  nombre: string;
  articulos: number;
}

export interface Valuacion {
  por: Agrupacion;
  total: Grupo & { gananciaCentavos: number };
  /** The dearest first. */
  grupos: Grupo[];
  /**
   * Of the products with stock, those whose cost is zero or less. They still count in `articulos`,
   * so the possible profit includes their whole sale value.
   */
  sinCosto: number;
  /**
   * Also limited to products with stock, and judged by the sale value of the whole quantity.
   */
  sinPrecio: number;
  /** Products with a size or colour below zero. */
  negativos: number;
  /**
   * At most ten products, the highest total cost first.
   */
  mayores: (Importes & { id: number; nombre: string; stock: number; unidad: Unidad })[];
  /** The vehicles of an agency, by currency. */
  unidades?: (Importes & { moneda: 'ARS' | 'USD'; cantidad: number })[];
}

/** As a request names the grouping; by category unless it says otherwise. */
export async function valuacionDelComercio(db: Base, por: unknown): Promise<Valuacion> {
  return valuarPor(db, por, await leerSinFrenar(db));
}

/**
 * Shared by the page and the workbook, so that both read a request alike. `por` comes unchecked:
 * anything but the two other groupings, `undefined` included, means the category.
 */
function valuarPor(db: Base, por: unknown, productos: readonly ProductoValuado[]): Valuacion {
  const agrupacion = por === 'proveedor' || por === 'marca' ? por : 'categoria';
  const sinGrupo = `Sin ${palabraDe(db, agrupacion)}`;
  return valuarStock(db, agrupacion, funcionesActivas(db), sinGrupo, productos);
}

/** The same as a workbook. */
export async function libroValuacion(db: Base, por: unknown): Promise<Buffer> {
  // Read once and used for both sheets, so the detail lists the very rows that the totals were
  // added from.
  const productos = await leerSinFrenar(db);
  const valuacion = valuarPor(db, por, productos);
  const palabra = palabraDe(db, valuacion.por);
  const { resumen, detalle } = filasValuacion(db, valuacion, enMayuscula(palabra), productos);
  // Widths and formats go by position: five columns in the first sheet and seven in the second, in
  // the order in which `filasValuacion` builds them. A column added there needs its entry here.
  return crearLibro([
    {
      nombre: 'Resumen',
      filas: resumen,
      anchos: [30, 18, 18, 20, 18],
      formatos: ['texto', 'numero', 'dinero', 'dinero', 'dinero'],
    },
    {
      nombre: vocabularioDe(db).Productos,
      filas: detalle,
      anchos: [38, 20, 22, 10, 16, 16, 18],
      // The stock isn't a `numero`: 22,85 kg would read as 23.
      formatos: ['texto', 'texto', 'texto', 'texto', 'dinero', 'dinero', 'dinero'],
    },
  ]);
}

/**
 * The other two groupings already are the Spanish words to show; only the category changes its
 * name with the trade.
 */
const palabraDe = (db: Base, por: Agrupacion) => (por === 'categoria' ? vocabularioDe(db).categoria : por);

/** `sinGrupo` names the group of the products that belong to none. */
export function valuarStock(
  db: Base,
  por: Agrupacion,
  funciones: ReadonlySet<Funcion>,
  sinGrupo: string,
  productos: readonly ProductoValuado[] = leerProductos(db),
): Valuacion {
  // Everything but `negativos` is worked out from these. A product with all its sizes below zero
  // has a stock of 0 and drops out here, so the negatives are counted over the full list.
  const conStock = productos.filter((p) => p.stock > 0);
  const total = sumar('Total', conStock);
  return {
    por,
    total: { ...total, gananciaCentavos: total.ventaCentavos - total.costoCentavos },
    grupos: agrupar(conStock, (p) => p[por] || sinGrupo),
    sinCosto: conStock.filter((p) => p.costoUnitario <= 0).length,
    sinPrecio: conStock.filter((p) => p.ventaCentavos <= 0).length,
    negativos: productos.filter((p) => p.hayNegativo).length,
    mayores: conStock
      .toSorted((a, b) => b.costoCentavos - a.costoCentavos)
      .slice(0, 10)
      .map(({ id, nombre, stock, unidad, costoCentavos, ventaCentavos }) => ({
        id,
        nombre,
        stock,
        unidad: unidadDe(unidad),
        costoCentavos,
        ventaCentavos,
      })),
    ...(funciones.has('unidades') && { unidades: valuarUnidades(db) }),
  };
}

/**
 * A row just as the query returns it. `unidad` is still plain text, which `unidadDe` narrows
 * later.
 */
interface ProductoValuado extends Importes {
  id: number;
  nombre: string;
  unidad: string;
  categoria: string | null;
  proveedor: string | null;
  marca: string | null;
  /**
   * Centavos for one unit or one kilo, while `costoCentavos` is for all the stock.
   */
  costoUnitario: number;
  stock: number;
  /**
   * SQLite gives a comparison back as 0 or 1, not as a boolean.
   */
  hayNegativo: 0 | 1;
}

/** The products that keep stock of their own, by name. A size below zero takes nothing from the others. */
function leerProductos(db: Base, cuales = sql``): ProductoValuado[] {
  // `MAX(v.stock, 0)` with two arguments works row by row, so sizes of 5, -2 and 1 add up to 6.
  // Cost belongs to the product, but price can differ by variant and is multiplied inside the sum.
  // Rounding comes once per product: 0.5 × 333 gives 167. Packs, kits and products without stock
  // control are left out, as their stock columns may hold leftovers. `cuales` is appended to the
  // WHERE, so it must begin with AND.
  return filas<ProductoValuado>(
    db,
    sql`SELECT p.id, p.nombre, p.unidad, c.nombre AS categoria, pr.nombre AS proveedor, TRIM(p.marca) AS marca,
               p.costo_centavos AS costoUnitario, ROUND(SUM(MAX(v.stock, 0)), 3) AS stock,
               ROUND(SUM(MAX(v.stock, 0)) * p.costo_centavos) AS costoCentavos,
               ROUND(SUM(MAX(v.stock, 0) * ${PRECIO})) AS ventaCentavos,
               MIN(v.stock) < 0 AS hayNegativo
        FROM productos p
        JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
        LEFT JOIN categorias c ON c.id = p.categoria_id
        LEFT JOIN proveedores pr ON pr.id = p.proveedor_id
        WHERE p.activo = 1 AND p.controla_stock = 1 AND p.es_kit = 0 AND p.pack_variante_id IS NULL ${cuales}
        GROUP BY p.id ORDER BY ${alfabetico(sql`p.nombre`)}, p.id`,
  );
}

/**
 * Reads the same rows in batches of ids. The ids are listed in the order that `leerProductos`
 * uses, so batches joined one after another stay sorted by name. Ids of kits, packs and the like
 * are in the list too; the query drops them.
 */
function leerSinFrenar(db: Base): Promise<ProductoValuado[]> {
  const porNombre = columna<number>(
    db,
    sql`SELECT id FROM productos WHERE activo = 1 ORDER BY ${alfabetico(sql`nombre`)}, id`,
  );
  return leerPorTandas(porNombre, (ids) => leerProductos(db, sql`AND p.id IN ${conjunto(ids)}`));
}

/** People write a brand with and without capitals and accents: the first way names its group. */
function agrupar(productos: readonly ProductoValuado[], grupoDe: (p: ProductoValuado) => string): Grupo[] {
  // Keyed by the normalized name, while `nombre` keeps the spelling met first. As products come by
  // name, that is the spelling of the alphabetically first one.
  const grupos = new Map<string, { nombre: string; suyos: ProductoValuado[] }>();
  for (const p of productos) {
    const nombre = grupoDe(p);
    const clave = normalizarBusqueda(nombre);
    const grupo = grupos.get(clave);
    if (grupo) grupo.suyos.push(p);
    else grupos.set(clave, { nombre, suyos: [p] });
  }
  // Groups with equal cost, such as several without any cost loaded, go by sale value.
  return [...grupos.values()]
    .map(({ nombre, suyos }) => sumar(nombre, suyos))
    .sort((a, b) => b.costoCentavos - a.costoCentavos || b.ventaCentavos - a.ventaCentavos);
}

/**
 * Adds amounts that were already rounded per product, so the groups always add up to the total:
 * 6000 + 167 = 6167. An empty list gives zeros.
 */
function sumar(nombre: string, productos: readonly ProductoValuado[]): Grupo {
  const grupo = { nombre, articulos: productos.length, costoCentavos: 0, ventaCentavos: 0 };
  for (const p of productos) {
    grupo.costoCentavos += p.costoCentavos;
    grupo.ventaCentavos += p.ventaCentavos;
  }
  return grupo;
}

/** Those that the agency still has. What was spent on one in the other currency can't be added to its cost. */
function valuarUnidades(db: Base): Valuacion['unidades'] {
  // Expenses count only if active and in the vehicle's own currency: two in pesos at 1000, each
  // with 50 spent, cost 2100. Without the COALESCE, a vehicle with no expenses would have a NULL
  // cost and vanish from the SUM, though not from the count. Grouping and order go by the CASE, so
  // pesos come first.
  return filas(
    db,
    sql`SELECT CASE u.moneda WHEN 'USD' THEN 'USD' ELSE 'ARS' END AS moneda, COUNT(*) AS cantidad,
               SUM(u.costo_centavos + (
                 SELECT COALESCE(SUM(importe_centavos), 0) FROM unidad_gastos
                 WHERE unidad_id = u.id AND activo = 1 AND moneda = u.moneda)) AS costoCentavos,
               SUM(u.precio_centavos) AS ventaCentavos
        FROM unidades u
        WHERE u.activo = 1 AND u.estado IN ('preparacion', 'disponible', 'reservada')
        GROUP BY 1 ORDER BY 1`,
  );
}

/** The rows of the workbook's two sheets: the groups, and each product. */
export function filasValuacion(
  db: Base,
  { grupos, total, unidades = [] }: Valuacion,
  tituloGrupo: string,
  productos: readonly ProductoValuado[] = leerProductos(db),
): { resumen: Fila[]; detalle: Fila[] } {
  // `unidades` is absent when the shop doesn't have that function, and then the summary ends with
  // the total.
  const { Producto, Productos } = vocabularioDe(db);
  // Works out the profit from the two amounts, so one function serves the groups, the total and
  // the vehicles. Dollar centavos are divided the same way: 1000 becomes 10.
  const renglon = ({ nombre, articulos, costoCentavos, ventaCentavos }: Grupo): Fila => [
    nombre,
    articulos,
    pesosXlsx(costoCentavos),
    pesosXlsx(ventaCentavos),
    pesosXlsx(ventaCentavos - costoCentavos),
  ];
  return {
    resumen: [
      [tituloGrupo, `${Productos} con stock`, 'Al costo', 'A precio de venta', 'Ganancia posible'],
      ...grupos.map(renglon),
      renglon(total),
      ...unidades.map((u) =>
        renglon({
          ...u,
          nombre: u.moneda === 'USD' ? 'Unidades en dólares' : 'Unidades en pesos',
          articulos: u.cantidad,
        }),
      ),
    ],
    detalle: [
      [Producto, 'Categoría', 'Proveedor', 'Stock', 'Costo por unidad', 'Al costo', 'A precio de venta'],
      ...productos
        .filter((p) => p.stock > 0)
        .map((p) => [
          p.nombre,
          p.categoria,
          p.proveedor,
          p.stock,
          pesosXlsx(p.costoUnitario),
          pesosXlsx(p.costoCentavos),
          pesosXlsx(p.ventaCentavos),
        ]),
    ],
  };
}
