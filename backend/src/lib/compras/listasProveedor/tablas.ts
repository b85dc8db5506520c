import { diaArgentino, normalizarBusqueda } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, type Sql, sql, unir } from '../../../db/sql.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { NOMBRE_VARIANTE } from '../importacionCompras/equivalencias.ts';

/** The rules over a list `l` and its rows `i` that every query of this folder shares. */

/** Each supplier's newest list, be it a quote. */
export const VIGENTES = sql`l.id IN (SELECT MAX(id) FROM proveedor_listas GROUP BY proveedor_id)`;

/** A quote still counts on its last day. */
export const paraComparar = (): Sql =>
  sql`${VIGENTES} AND (l.tipo <> 'presupuesto' OR COALESCE(l.vale_hasta, '~') >= ${diaArgentino(new Date())})`;

/** What it is tied to: the product with its size, or in all of them. */
export const ARTICULO = sql`IIF(i.sin_talle, p.nombre, ${NOMBRE_VARIANTE})`;

export const COSTO_UNITARIO = sql`ROUND(i.costo_centavos / i.multiplicador)`;

export function listaVigente(db: Base, proveedorId: number): number | undefined {
  return dato<number>(
    db,
    sql`SELECT id FROM proveedor_listas WHERE proveedor_id = ${proveedorId} ORDER BY id DESC LIMIT 1`,
  );
}

export function listaImportada(db: Base, proveedorId: number): number {
  const id = listaVigente(db, proveedorId);
  if (id === undefined) throw new ErrorUsuario('Ese proveedor no tiene una lista importada.');
  return id;
}

/** The rows that hold each of the first words of what was typed. */
export function conLasPalabras(buscado: unknown): Sql {
  const palabras = normalizarBusqueda(buscado).trim().split(/\s+/, 6);
  return unir(
    palabras.map((palabra) => sql`instr(i.busqueda, ${palabra}) > 0`),
    ' AND ',
  );
}
