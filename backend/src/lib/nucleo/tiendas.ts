import type { Base } from '../../db/conexion.ts';
import { dato, sql } from '../../db/sql.ts';
import { leerAjuste } from './ajustes.ts';
import { campos } from './entrada.ts';

/** Is an online store connected, or was one, so that there are orders to see? */
export function tiendasEnUso(db: Base): boolean {
  const estados = Object.values(campos(campos(leerAjuste(db, 'tiendas')).ultimo));
  if (estados.some((estado) => campos(estado).conectada === true)) return true;
  return dato(db, sql`SELECT 1 FROM ventas_online LIMIT 1`) !== undefined;
}
