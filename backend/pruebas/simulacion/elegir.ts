import type { Base } from '#servidor/db/conexion.ts';
import { columna, dato, filas, type Sql, sql } from '#servidor/db/sql.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import type { eleccion } from '../azar.ts';

/** How steps choose, and what they choose from. */

export type Uno = ReturnType<typeof eleccion>;

export function segunPeso<T extends { peso: number }>(uno: Uno, opciones: readonly T[]): T {
  return uno(opciones.flatMap((opcion) => Array<T>(opcion.peso).fill(opcion)));
}

export const unaDeCada = (uno: Uno, veces: number) => uno(Array.from({ length: veces }, (_, i) => i === 0));

export const importe = (uno: Uno) => uno([1, 99, 12_345, 50_000, 100_000, 999_999]);
export const cantidad = (uno: Uno) => uno([0, 1, 1, 2, 3, 5, 12, 0.5, 2.125]);
export const medio = (uno: Uno) => uno(['efectivo', 'efectivo', 'debito', 'credito', 'qr']);
export const persona = (uno: Uno) => uno(['Ana Paz', 'Beto Ruiz', 'Caro Sosa', 'Dani Gil', 'Eva Luna']);

/** `cuales` is a table, with its conditions if it has any. */
export const ids = (db: Base, cuales: Sql) => columna<number>(db, sql`SELECT id FROM ${cuales}`);
export const ultimos = (db: Base, cuales: Sql, cuantos = 15) =>
  ids(db, sql`${cuales} ORDER BY id DESC LIMIT ${cuantos}`);
export const ultimoId = (db: Base, tabla: Sql) => dato<number>(db, sql`SELECT MAX(id) FROM ${tabla}`) ?? 0;

export const variantes = (db: Base) => ids(db, sql`variantes`);
export const productos = (db: Base) => ids(db, sql`productos`);
/** Customers who keep their own books: nobody else buys, pays or brings back in their name. */
export const CON_CUADERNO = sql`notas IS 'Con cuaderno'`;
export const clientes = (db: Base) => ids(db, sql`clientes WHERE NOT ${CON_CUADERNO}`);
export const clientesActivos = (db: Base) => ids(db, sql`clientes WHERE activo = 1 AND NOT ${CON_CUADERNO}`);
/** The sales to them. */
export const ANOTADAS = sql`(SELECT id FROM ventas WHERE cliente_id IN (SELECT id FROM clientes WHERE ${CON_CUADERNO}))`;

/** Earlier lines that a line of a sale can go on with, by naming one in `campo`. */
export interface Anteriores {
  tabla: Sql;
  /** Those that it may go on with. */
  vigentes: Sql;
  campo: string;
}

/** Mostly one that can be: now and then one that was taken home, came back or was cancelled already. */
export function renglonQueSigue(db: Base, uno: Uno, { tabla, vigentes, campo }: Anteriores): Campos {
  const cuales = unaDeCada(uno, 4) ? sql`1` : vigentes;
  const ajeno = campo === 'devuelveItemId' ? sql`venta_id NOT IN ${ANOTADAS}` : sql`1`;
  const hay = filas<{ id: number; varianteId: number; cantidad: number }>(
    db,
    sql`SELECT id, variante_id AS varianteId, cantidad FROM ${tabla} WHERE ${cuales} AND ${ajeno} ORDER BY id DESC LIMIT 8`,
  );
  if (hay.length === 0) return { varianteId: uno(variantes(db)), cantidad: 1 };
  const { id, ...renglon } = uno(hay);
  return { ...renglon, [campo]: id };
}
