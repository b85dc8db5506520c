/*
 * Reads and stores how a product bought in rolls is divided: the length of a roll and the length
 * below which what is left of one counts as a remnant. The state of the rolls isn't stored but
 * worked out from stock each time it is asked for. A product without a roll length is treated as
 * not sold this way.
 */
import { redondear } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { partirRollos } from '#shared/productos.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, fila, filas, sql } from '../../../db/sql.ts';
import { CANTIDAD_MINIMA, campos, leerCantidad } from '../../nucleo/entrada.ts';
import type { DatosProducto } from './datos.ts';

export interface DetalleRollo {
  largo: number;
  retazoMinimo: number;
  rollosEnteros: number;
  empezado: number;
  /** What is left of the started roll is too short to go on selling it as one. */
  esRetazo: boolean;
  /** The product that remnants go to. */
  retazos: { productoId: number; stock: number; precioCentavos: number } | null;
}

export function detalleRollo(db: Base, productoId: number): DetalleRollo | null {
  const rollo = fila<{ largo: number | null; retazoMinimo: number | null; retazosId: number | null }>(
    db,
    sql`SELECT rollo_largo AS largo, retazo_minimo AS retazoMinimo, retazos_producto_id AS retazosId
        FROM productos WHERE id = ${productoId}`,
  );
  if (!rollo?.largo) return null;
  // No minimum stored counts as 0, with which nothing is ever a remnant.
  const retazoMinimo = rollo.retazoMinimo ?? 0;
  const partes = partirRollos(varianteDelRollo(db, productoId)?.stock ?? 0, rollo.largo);
  // No row comes back when the roll has no remnants product or that one is inactive, and `retazos`
  // is then null.
  const retazos = fila<{ productoId: number; stock: number; precioCentavos: number }>(
    db,
    sql`SELECT p.id AS productoId, p.precio_centavos AS precioCentavos,
               (SELECT COALESCE(SUM(stock), 0) FROM variantes WHERE producto_id = p.id AND activo = 1) AS stock
        FROM productos p WHERE p.id = ${rollo.retazosId} AND p.activo = 1`,
  );
  return {
    largo: rollo.largo,
    retazoMinimo,
    ...partes,
    esRetazo: esRetazo(partes.empezado, retazoMinimo),
    retazos: retazos ? { ...retazos, stock: redondear(retazos.stock) } : null,
  };
}

/** The first that there is any of: one that came in colours later has none left without. */
export function varianteDelRollo(db: Base, productoId: number): { id: number; stock: number } | undefined {
  // The comparison sorts as 1 or 0, so variants with stock come first and the lowest id decides
  // among equals: of variant 5 with 0 and variant 8 with 30, it gives 8. If all are empty it gives
  // the first.
  return fila(
    db,
    sql`SELECT id, stock FROM variantes WHERE producto_id = ${productoId} AND activo = 1
        ORDER BY stock > 0 DESC, id LIMIT 1`,
  );
}

/**
 * Both ends are excluded: with a minimum of 2, a piece of 1.5 is a remnant, while one of 2 or an
 * empty roll isn't.
 */
const esRetazo = (empezado: number, minimo: number) => empezado > 0 && empezado < minimo;

/** The products whose started roll became a remnant. */
export function rollosConRetazo(db: Base): number[] {
  // The query drops products without a minimum, which could never pass the filter; the started
  // part is then worked out here because partirRollos is not SQL.
  return filas<{ id: number; largo: number; minimo: number; stock: number }>(
    db,
    sql`SELECT p.id, p.rollo_largo AS largo, p.retazo_minimo AS minimo, SUM(v.stock) AS stock
        FROM productos p JOIN variantes v ON v.producto_id = p.id AND v.activo = 1
        WHERE p.activo = 1 AND p.rollo_largo > 0 AND p.retazo_minimo > 0 GROUP BY p.id`,
  )
    .filter((p) => esRetazo(partirRollos(p.stock, p.largo).empezado, p.minimo))
    .map((p) => p.id);
}

/** Bought in rolls and sold by length. */
export function aplicarRollo(
  db: Base,
  productoId: number,
  { rollo }: DatosProducto,
  funciones: ReadonlySet<Funcion>,
): void {
  if (rollo === undefined || !funciones.has('fracciones_kits')) return;
  // Null clears both columns but not the link to the remnants product, so setting the roll up
  // again finds the same one.
  const { largo, retazoMinimo } = rollo === null ? { largo: null, retazoMinimo: null } : leerRollo(rollo);
  ejecutar(
    db,
    sql`UPDATE productos SET rollo_largo = ${largo}, retazo_minimo = ${retazoMinimo} WHERE id = ${productoId}`,
  );
}

function leerRollo(valor: unknown): { largo: number; retazoMinimo: number } {
  const rollo = campos(valor);
  const largo = leerCantidad(
    rollo.largo,
    [CANTIDAD_MINIMA, 100_000],
    'Escribí cuánto trae cada rollo.',
    'Por ejemplo 100 para un rollo de 100 metros.',
  );
  // Read after the length because that sets its top: a minimum must stay at least CANTIDAD_MINIMA
  // below a whole roll. Left out, it is 0.
  const retazoMinimo = leerCantidad(
    rollo.retazoMinimo ?? 0,
    [0, redondear(largo - CANTIDAD_MINIMA)],
    'Revisá desde cuánto es un retazo.',
    'Tiene que ser menos de lo que trae el rollo, por ejemplo 2.',
  );
  return { largo, retazoMinimo };
}
