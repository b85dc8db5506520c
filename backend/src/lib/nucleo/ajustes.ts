import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, sql } from '../../db/sql.ts';

/** The stored value, or undefined when the key is missing, null or damaged: each owner merges its defaults. */
export function leerAjuste(db: Base, clave: string): unknown {
  const texto = dato<string>(db, sql`SELECT valor FROM ajustes WHERE clave = ${clave}`);
  return leerJson(texto);
}

export function guardarAjuste(db: Base, clave: string, valor: unknown): void {
  const texto = JSON.stringify(valor);
  if (texto === undefined) throw new Error(`El ajuste ${clave} no tiene valor`);
  const ahora = new Date().toISOString();
  ejecutar(
    db,
    sql`INSERT INTO ajustes (clave, valor, actualizado) VALUES (${clave}, ${texto}, ${ahora})
        ON CONFLICT (clave) DO UPDATE SET valor = excluded.valor, actualizado = excluded.actualizado`,
  );
}

export function borrarAjuste(db: Base, clave: string): void {
  ejecutar(db, sql`DELETE FROM ajustes WHERE clave = ${clave}`);
}

/** Stored JSON that may be missing or damaged. */
export function leerJson(texto: string | null | undefined): unknown {
  if (texto == null) return undefined;
  try {
    return JSON.parse(texto) ?? undefined;
  } catch {
    return undefined;
  }
}
