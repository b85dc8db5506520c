/*
 * Keeps prices by vehicle size and the wash bundles of products, and works out what a variant
 * costs for a given vehicle. Prices live in precios_tamano, one row per product and size, while
 * the bundle sits in two columns of productos. Saving validates everything, replaces the rows,
 * updates the columns, leaves an audit entry and returns the state read back, all in one
 * transaction. Price lookups go from variant to product to size, and fall back to the variant's
 * ordinary price when there is no row.
 */
import { TAMANOS_VEHICULO, type Tamano } from '#shared/vehiculos.ts';
import type { Base } from '../../db/conexion.ts';
import {
  actualizar,
  conjunto,
  dato,
  ejecutar,
  fila,
  filas,
  insertar,
  sql,
  transaccion,
} from '../../db/sql.ts';
import { precioDeVariante } from '../catalogo/variantes.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, estaVacio, idOpcional, leerEntero, numeroDe } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';

export type PreciosTamano = Partial<Record<Tamano, number>>;

/** What a product costs for each size of vehicle, and whether it is a bundle of washes. */
export interface EsteticaProducto {
  preciosTamano: PreciosTamano;
  /** Without a service it covers any. */
  abono: { lavados: number; servicioId: number | null } | null;
}

/**
 * Both null and 0 in abono_lavados read as no bundle, and a product without size prices gets an
 * empty object.
 */
export function leerEsteticaProducto(db: Base, productoId: number): EsteticaProducto {
  const producto = fila<{ lavados: number | null; servicioId: number | null }>(
    db,
    sql`SELECT abono_lavados AS lavados, abono_servicio_id AS servicioId FROM productos WHERE id = ${productoId}`,
  );
  if (!producto) throw noEncontrado('ese {producto}');
  const { lavados, servicioId } = producto;
  return {
    preciosTamano: preciosPorTamano(db, [productoId]).get(productoId) ?? {},
    abono: lavados ? { lavados, servicioId } : null,
  };
}

/** Subscriptions that were sold keep the washes and the service that they were sold with. */
export function guardarEsteticaProducto(
  db: Base,
  productoId: number,
  datos: Campos,
  usuarioId: number,
): EsteticaProducto {
  return transaccion(db, () => {
    const producto = productoActivo(db, productoId);
    if (!producto) throw noEncontrado('ese {producto}');
    // Prices and bundle are both read before the DELETE below, so bad input is refused before
    // anything is written.
    const precios = leerPrecios(campos(datos.preciosTamano));
    const abono = leerAbono(db, producto, campos(datos.abono));

    // The whole set is replaced: a size left blank loses its row, and from then on costs the
    // variant's ordinary price.
    ejecutar(db, sql`DELETE FROM precios_tamano WHERE producto_id = ${productoId}`);
    for (const precio of precios) insertar(db, 'precios_tamano', { producto_id: productoId, ...precio });
    actualizar(db, 'productos', productoId, {
      abono_lavados: abono?.lavados ?? null,
      abono_servicio_id: abono?.servicioId ?? null,
    });
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'producto_estetica',
      entidadId: productoId,
      descripcion: `Cambió los precios por tamaño o el abono de ${producto.nombre}`,
    });
    return leerEsteticaProducto(db, productoId);
  });
}

/**
 * A null tamano finds nothing, because in SQL a comparison with NULL is never true. The result is
 * then undefined, as for a size without a price.
 */
export function precioParaTamano(db: Base, varianteId: number, tamano: Tamano | null): number | undefined {
  return dato<number>(
    db,
    sql`SELECT t.precio_centavos FROM variantes v JOIN precios_tamano t ON t.producto_id = v.producto_id
        WHERE v.id = ${varianteId} AND t.tamano = ${tamano}`,
  );
}

export function precioParaVehiculo(db: Base, varianteId: number, vehiculoId: number): number {
  // A vehicle whose size isn't known gives null, which leads to the ordinary price and not to an
  // error.
  const tamano = dato<Tamano>(db, sql`SELECT tamano FROM vehiculos WHERE id = ${vehiculoId}`) ?? null;
  const precio = precioDeHoy(db, varianteId, tamano);
  if (precio === undefined) throw noEncontrado('ese {producto}');
  return precio;
}

/** That of the size, else the variant's own, else its product's. undefined for a variant that doesn't exist. */
export function precioDeHoy(db: Base, varianteId: number, tamano: Tamano | null): number | undefined {
  // The fallback applies to undefined and null but not to 0, so a size priced at 0 stays at 0.
  return precioParaTamano(db, varianteId, tamano) ?? precioDeVariante(db, varianteId);
}

export function preciosPorTamano(db: Base, productoIds: readonly number[]): Map<number, PreciosTamano> {
  const precios = new Map<number, PreciosTamano>();
  for (const { id, tamano, precio } of filas<{ id: number; tamano: Tamano; precio: number }>(
    db,
    sql`SELECT producto_id AS id, tamano, precio_centavos AS precio FROM precios_tamano
        WHERE producto_id IN ${conjunto(productoIds)}`,
  )) {
    // Rows of one product are merged into one object: if product 7 has 100 for one size and 150
    // for another, the second row adds its key and keeps the first. A product without rows never
    // enters the map, so callers must expect undefined.
    precios.set(id, { ...precios.get(id), [tamano]: precio });
  }
  return precios;
}

interface Producto {
  id: number;
  nombre: string;
  controlaStock: 0 | 1;
}

function productoActivo(db: Base, id: number): Producto | undefined {
  return fila(
    db,
    sql`SELECT id, nombre, controla_stock AS controlaStock FROM productos WHERE id = ${id} AND activo = 1`,
  );
}

function leerPrecios(indicados: Campos): { tamano: Tamano; precio_centavos: number }[] {
  // Blank sizes are dropped before validation, so they end up without a row. The limits are in
  // cents: 10,000,000,000 is 100 million in whole units, and 0 is allowed.
  return TAMANOS_VEHICULO.filter((tamano) => !estaVacio(indicados[tamano])).map((tamano) => {
    const precio = leerEntero(indicados[tamano], [0, 10_000_000_000], 'Revisá los precios por tamaño.');
    return { tamano, precio_centavos: precio };
  });
}

function leerAbono(db: Base, producto: Producto, indicado: Campos): EsteticaProducto['abono'] {
  // Missing or 0 washes means that the product isn't a bundle, and whatever service was sent is
  // ignored. A 1 gets past this line but is refused by the range below.
  if (numeroDe(indicado.lavados ?? 0) === 0) return null;
  const lavados = leerEntero(indicado.lavados, [2, 100], 'Un abono trae entre 2 y 100 lavados.');
  if (producto.controlaStock) {
    throw new ErrorUsuario('Un abono no lleva stock.', 'Apagá "Controla stock" en el {producto}.');
  }
  const servicioId = idOpcional(indicado.servicioId);
  // A service that doesn't exist or isn't active gives undefined, which also differs from 0, so
  // this one comparison refuses it along with products that track stock.
  if (servicioId !== null && productoActivo(db, servicioId)?.controlaStock !== 0) {
    throw new ErrorUsuario('Elegí qué servicio cubre el abono.');
  }
  // Needs its own check: the product itself is active and without stock by now, so it would pass
  // the one above.
  if (servicioId === producto.id) {
    throw new ErrorUsuario(
      'El abono no puede cubrirse a sí mismo.',
      'Elegí el servicio que se descuenta, por ejemplo "Lavado completo".',
    );
  }
  return { lavados, servicioId };
}
