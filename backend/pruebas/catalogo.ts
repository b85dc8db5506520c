import type { Base } from '#servidor/db/conexion.ts';
import { dato, ejecutar, sql } from '#servidor/db/sql.ts';
import type { DatosProducto } from '#servidor/lib/catalogo/productos/datos.ts';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { crearProducto } from '#servidor/lib/catalogo/productos/guardar.ts';
import type { Causa } from '#servidor/lib/catalogo/stock.ts';
import { FUNCIONES, type Funcion } from '#shared/funciones.ts';
import { baseDePrueba } from './base.ts';

export const TODAS: ReadonlySet<Funcion> = new Set(Object.values(FUNCIONES).map((f) => f.id));

/** Whoever does the changes of a test. */
export const AUTOR = 1;

/** A database with somebody who can change it. */
export function baseConDueno(): Base {
  const db = baseDePrueba();
  const ahora = new Date().toISOString();
  ejecutar(
    db,
    sql`INSERT INTO usuarios (id, nombre, pin_hash, es_dueno, permisos, creado, actualizado)
        VALUES (${AUTOR}, 'ANA', '', 1, '{}', ${ahora}, ${ahora})`,
  );
  return db;
}

/** The id of what was written last into the log of changes. */
export function ultimoCambio(db: Base): number {
  return dato<number>(db, sql`SELECT MAX(id) FROM auditoria`) ?? 0;
}

/** For a movement of stock that a test needs. */
export function causa(tipo: Causa['tipo'], referencia?: Causa['referencia']): Causa {
  return { tipo, motivo: 'De prueba', usuarioId: AUTOR, referencia };
}

/** A product with every feature on. */
export function producto(db: Base, nombre: string, datos: DatosProducto = {}): FichaProducto {
  return crearProducto(db, { nombre, ...datos }, AUTOR, TODAS);
}

/** The id of the only variant of a product without sizes. */
export function unica({ variantes }: FichaProducto): number {
  const [primera] = variantes;
  if (!primera) throw new Error('El producto no tiene variantes');
  return primera.id;
}
