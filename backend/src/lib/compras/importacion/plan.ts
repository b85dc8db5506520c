import { formatearDinero, formatearNumero, normalizarBusqueda, redondear } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, sql } from '../../../db/sql.ts';
import { limpiarUnidad } from '../../catalogo/productos/datos.ts';
import { cantidad } from '../../catalogo/stock.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { recorrer, type Trabajo } from '../../nucleo/trabajo.ts';
import { recorrerCodigos } from '../importacionCompras/catalogo.ts';
import { columnasDe, type Mapeo } from '../planillas/columnas.ts';
import { type Analisis, estadoSegun, type FilaPlaneada, filasConDatos } from '../planillas/revision.ts';
import { type CampoProducto, type DatosFila, leerFilaDatos } from './campos.ts';

/** What each row of a sheet would do to the catalogue as it is now. */

export interface FilaDelPlan extends FilaPlaneada {
  datos: DatosFila;
  productoId?: number;
  /** Of a product that exists, only when they are to change. */
  nuevaUnidad?: Unidad;
  nuevoStock?: number;
}

type Decision = Omit<FilaDelPlan, 'fila' | 'datos'>;

interface Opciones {
  actualizarStock: boolean;
  funciones: ReadonlySet<Funcion>;
}

export function* planificar(
  db: Base,
  analisis: Analisis<CampoProducto>,
  mapeo: Mapeo<CampoProducto>,
  actualizarStock: boolean,
): Trabajo<FilaDelPlan[]> {
  const opciones = { actualizarStock, funciones: funcionesActivas(db) };
  const { porCodigo, porNombre } = yield* leerActuales(db);
  const codigosVistos = new Map<string | undefined, number>();
  const nombresVistos = new Map<string, number>();

  function decidir(fila: number, datos: DatosFila): Decision {
    const { codigo } = datos;
    const conEseCodigo = codigosVistos.get(codigo);
    if (conEseCodigo) return conError(`El código ${codigo} ya aparece en la fila ${conEseCodigo}.`);
    if (codigo) codigosVistos.set(codigo, fila);

    const nombre = normalizarBusqueda(datos.nombre);
    const actual = porCodigo.get(codigo) ?? porNombre.get(nombre);
    if (actual) return cambiosDe(actual, datos, opciones);
    if (!datos.nombre) return conError('Falta el nombre (no hay ningún producto con ese código).');
    const conEseNombre = nombresVistos.get(nombre);
    if (conEseNombre && !codigo) return conError(`"${datos.nombre}" ya aparece en la fila ${conEseNombre}.`);
    nombresVistos.set(nombre, fila);
    return comoNuevo(datos, opciones);
  }

  const columnas = columnasDe(mapeo);
  const plan: FilaDelPlan[] = [];
  for (const [fila, celdas] of filasConDatos(analisis)) {
    const { datos, error } = leerFilaDatos(celdas, columnas);
    plan.push({ fila, datos, ...(error ? conError(error) : decidir(fila, datos)) });
    yield;
  }
  return plan;
}

const conError = (mensaje: string): Decision => ({ estado: 'error', cambios: [], mensaje });

const losQueHay = (cambios: readonly (string | false | undefined)[]) =>
  cambios.filter((cambio) => typeof cambio === 'string');

function comoNuevo(datos: DatosFila, { actualizarStock, funciones }: Opciones): Decision {
  const { precio, costo, stock, talles = [], colores = [] } = datos;
  if (actualizarStock && stock !== undefined) {
    const real = comoStock(stock, limpiarUnidad(datos.unidad, funciones));
    if (typeof real === 'string') return conError(real);
  }
  const conVariantes = funciones.has('variantes');
  const cambios = losQueHay([
    precio !== undefined && `precio ${formatearDinero(precio)}`,
    costo !== undefined && `costo ${formatearDinero(costo)}`,
    stock !== undefined && `stock ${formatearNumero(stock)}`,
    conVariantes && talles.length > 0 && `talles ${talles.join(', ')}`,
    conVariantes && colores.length > 0 && `colores ${colores.join(', ')}`,
    precio === undefined && 'sin precio: completalo después',
  ]);
  return { estado: 'nuevo', cambios };
}

function cambiosDe(actual: Actual, datos: DatosFila, { actualizarStock, funciones }: Opciones): Decision {
  const stock = redondear(actual.stock);
  // Without a feature for loose sale the catalogue wouldn't take the unit.
  const puedeCambiar = stock === 0 && limpiarUnidad(datos.unidad, funciones) === datos.unidad;
  const nuevaUnidad = puedeCambiar && datos.unidad !== actual.unidad ? datos.unidad : undefined;

  let nuevoStock: number | undefined;
  // The stock of a pack or a kit is that of what it holds.
  const tieneStock = !actual.esKit && !actual.esPack && actual.variantes > 0;
  if (actualizarStock && tieneStock && datos.stock !== undefined && datos.stock !== stock) {
    if (actual.variantes > 1) return conError('Tiene talles y colores: el stock se corrige desde la ficha.');
    const real = comoStock(datos.stock, nuevaUnidad ?? unidadDe(actual.unidad));
    if (typeof real === 'string') return conError(real);
    if (real !== stock) nuevoStock = real;
  }

  const pasa = (que: string, de: number, a: number | undefined, escribir: (cifra: number) => string) =>
    a !== undefined && a !== de && `${que} ${escribir(de)} → ${escribir(a)}`;
  const otro = (que: string, de: string | null, a: string | undefined) =>
    a !== undefined && normalizarBusqueda(a) !== normalizarBusqueda(de) && `${que} ${a}`;
  const cambios = losQueHay([
    pasa('precio', actual.precio, datos.precio, formatearDinero),
    // A kit costs what its parts cost.
    !actual.esKit && pasa('costo', actual.costo, datos.costo, formatearDinero),
    pasa('mínimo', actual.minimo, datos.minimo, formatearNumero),
    datos.marca !== undefined && datos.marca !== actual.marca && `marca ${datos.marca}`,
    otro('categoría', actual.categoria, datos.categoria),
    otro('proveedor', actual.proveedor, datos.proveedor),
    nuevaUnidad && `se vende por ${nuevaUnidad}`,
    pasa('stock', stock, nuevoStock, formatearNumero),
  ]);
  return { estado: estadoSegun(cambios), cambios, productoId: actual.id, nuevaUnidad, nuevoStock };
}

/** As a correction by hand would take it, or what that would answer. */
function comoStock(escrito: number, unidad: Unidad): number | string {
  try {
    return cantidad(escrito, unidad, 'el stock');
  } catch (error) {
    if (error instanceof ErrorUsuario) return error.message;
    throw error;
  }
}

interface Actual {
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
  stock: number;
  variantes: number;
}

function* leerActuales(db: Base) {
  const porId = new Map<number, Actual>();
  const porNombre = new Map<string, Actual>();
  yield* recorrer(
    (ultimo, cuantas) =>
      filas<Actual>(
        db,
        sql`SELECT p.id, p.nombre, p.precio_centavos AS precio, p.costo_centavos AS costo, p.stock_minimo AS minimo,
                   p.marca, p.unidad, c.nombre AS categoria, pr.nombre AS proveedor, p.es_kit AS esKit,
                   p.pack_variante_id IS NOT NULL AS esPack, TOTAL(v.stock) AS stock, COUNT(v.id) AS variantes
            FROM productos p
            LEFT JOIN categorias c ON c.id = p.categoria_id LEFT JOIN proveedores pr ON pr.id = p.proveedor_id
            LEFT JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
            WHERE p.id > ${ultimo} AND +p.activo = 1 GROUP BY p.id ORDER BY p.id LIMIT ${cuantas}`,
      ),
    (producto) => {
      porId.set(producto.id, producto);
      porNombre.set(normalizarBusqueda(producto.nombre), producto);
    },
  );
  const porCodigo = new Map<string | undefined, Actual | undefined>();
  yield* recorrerCodigos(db, ({ codigo, productoId }) => porCodigo.set(codigo, porId.get(productoId)));
  return { porCodigo, porNombre };
}
