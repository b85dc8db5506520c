/*
 * Lists the services that can be booked and creates new ones as products without stock. The active
 * functions decide whether the business counts as a workshop, and with that both which products
 * are listed and the category a new one gets. `crearServicio` checks what a request brings and
 * leaves the writing to `altaDeServicio`, which takes data already checked.
 */
import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, filas, sql, transaccion } from '../../db/sql.ts';
import { obtenerOCrearCategoria } from '../catalogo/catalogos.ts';
import { crearProducto } from '../catalogo/productos/guardar.ts';
import { type Campos, leerImporte, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

/** A job that can be booked: a product without stock. */
export interface ServicioOfrecido {
  productoId: number;
  /**
   * Null when the product has no active variant, since MIN over no rows gives NULL.
   */
  varianteId: number | null;
  nombre: string;
  precioCentavos: number;
}

/**
 * The workshop's list leaves this product out by its exact name, so a change of the text here has
 * to match the stored products.
 */
export const MANO_DE_OBRA = 'Mano de obra';

/** A groomer offers those of one category; a workshop, all its jobs. */
export function serviciosPeluqueria(db: Base, funciones: ReadonlySet<Funcion>): ServicioOfrecido[] {
  // Jobs with subscription washes are left out of a workshop's list; a missing count is read as 0.
  const cuales = esDeTaller(funciones)
    ? sql`p.controla_stock = 0 AND p.nombre <> ${MANO_DE_OBRA} AND COALESCE(p.abono_lavados, 0) = 0`
    : sql`p.categoria_id IN (SELECT id FROM categorias WHERE activo = 1 AND normalizar(nombre) = 'peluqueria')`;
  return filas(
    db,
    sql`SELECT p.id AS productoId, (SELECT MIN(id) FROM variantes WHERE producto_id = p.id AND activo = 1) AS varianteId,
               p.nombre, p.precio_centavos AS precioCentavos
        FROM productos p WHERE p.activo = 1 AND ${cuales} ORDER BY ${alfabetico(sql`p.nombre`)}`,
  );
}

export function crearServicio(
  db: Base,
  datos: Campos,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): ServicioOfrecido {
  const nombre = textoOpcional(datos.nombre, 80);
  if (!nombre) throw new ErrorUsuario('Escribí el nombre del servicio.', 'Por ejemplo "Baño perro chico".');
  // The minimum is 1, so a free service can't be created, although an appointment may cost 0.
  const precioCentavos = leerImporte(datos.precioCentavos, 1, 'Escribí el precio del servicio.');
  const categoria = esDeTaller(funciones) ? 'Servicios' : 'Peluquería';
  return altaDeServicio(db, { nombre, precioCentavos, categoria }, usuarioId, funciones);
}

export function altaDeServicio(
  db: Base,
  { categoria, ...datos }: { nombre: string; precioCentavos: number; categoria: string },
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): ServicioOfrecido & { varianteId: number } {
  // Category and product go in together: if the variant turns out to be missing, the throw below
  // takes both back.
  return transaccion(db, () => {
    const categoriaId = obtenerOCrearCategoria(db, categoria, usuarioId);
    const alta = { ...datos, categoriaId, controlaStock: false };
    const { id, nombre, precioCentavos, variantes } = crearProducto(db, alta, usuarioId, funciones);
    const [variante] = variantes;
    if (!variante) throw new Error(`El servicio ${nombre} se creó sin variante`);
    return { productoId: id, varianteId: variante.id, nombre, precioCentavos };
  });
}

/**
 * With both functions on, the business is treated as a groomer.
 */
function esDeTaller(funciones: ReadonlySet<Funcion>): boolean {
  return funciones.has('turnos_taller') && !funciones.has('turnos_peluqueria');
}
