/*
 * These tools change a database's structure and default settings through the one connection they
 * are made for. `correrMigraciones` makes a single set and hands it to each pending migration
 * inside that migration's transaction. Names of tables, columns and indexes become part of the SQL
 * text, so they pass `nombreValido` first; definitions and column lists go in as written by the
 * caller.
 */
import type { Base } from './conexion.ts';
import { dato, ejecutar, NOMBRE_SIMPLE, sql } from './sql.ts';

export interface Migracion {
  /** Never changes once released: it is what a database remembers. */
  id: string;
  descripcion: string;
  aplicar(db: Base, h: Herramientas): void;
}

export type Herramientas = ReturnType<typeof herramientas>;

/** What a migration works with. Every tool leaves a database that already has the effect as it is. */
export function herramientas(db: Base) {
  const existeTabla = (tabla: string) =>
    dato(db, sql`SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ${tabla}`) !== undefined;

  const existeColumna = (tabla: string, columna: string) =>
    dato(db, sql`SELECT 1 FROM pragma_table_info(${nombreValido(tabla)}) WHERE name = ${columna}`) !==
    undefined;

  return {
    existeTabla,
    existeColumna,

    crearTabla(tabla: string, definicion: string): void {
      db.exec(`CREATE TABLE IF NOT EXISTS ${nombreValido(tabla)} (${definicion})`);
    },

    agregarColumna(tabla: string, columna: string, definicion: string): void {
      // SQLite's `ADD COLUMN` has no `IF NOT EXISTS`, and a second run would fail on a duplicate
      // column.
      if (existeColumna(tabla, columna)) return;
      db.exec(`ALTER TABLE ${nombreValido(tabla)} ADD COLUMN ${nombreValido(columna)} ${definicion}`);
    },

    crearIndice(nombre: string, tabla: string, columnas: string, unico = false): void {
      const tipo = unico ? 'UNIQUE INDEX' : 'INDEX';
      db.exec(`CREATE ${tipo} IF NOT EXISTS ${nombreValido(nombre)} ON ${nombreValido(tabla)} (${columnas})`);
    },

    // Stored as JSON text, so 35 is kept as `35`. A key that already has a row keeps its value.
    ajustePorDefecto(clave: string, valor: unknown): void {
      const ahora = new Date().toISOString();
      ejecutar(
        db,
        sql`INSERT INTO ajustes (clave, valor, actualizado) VALUES (${clave}, ${JSON.stringify(valor)}, ${ahora})
            ON CONFLICT (clave) DO NOTHING`,
      );
    },
  };
}

function nombreValido(nombre: string): string {
  if (!NOMBRE_SIMPLE.test(nombre)) throw new Error(`Nombre inválido en migración: ${nombre}`);
  return nombre;
}
