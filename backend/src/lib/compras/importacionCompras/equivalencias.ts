import { normalizarBusqueda, normalizarEspacios } from '#shared/formato.ts';
import { MULTIPLICADOR_MAXIMO } from '#shared/listas.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, ejecutar, filas, sql } from '../../../db/sql.ts';
import { campos, idDe, numeroDe } from '../../nucleo/entrada.ts';

/** What people confirmed of a supplier's way of writing: this code, or this description, is that variant so many times. */

export interface Equivalencia {
  varianteId: number;
  /** It says the article, in whatever size. */
  sinTalle: boolean;
  descripcion: string;
  codigoProveedor: string | null;
  multiplicador: number;
}

export interface EquivalenciaGuardada {
  id: number;
  codigo: string | null;
  descripcion: string;
  multiplicador: number;
  veces: number;
  usado: string;
  varianteId: number;
  articulo: string;
}

export const LARGO_DESCRIPCION = 160;

/** Of a variant `v` and its product `p`: "Remera lisa · M Negro". */
export const NOMBRE_VARIANTE = sql`
  p.nombre || COALESCE(' · ' || NULLIF(TRIM(COALESCE(v.talle, '') || ' ' || COALESCE(v.color, '')), ''), '')`;

/** The form in which a description is kept and looked up. */
export const claveDescripcion = (descripcion: string) =>
  normalizarBusqueda(descripcion.slice(0, LARGO_DESCRIPCION));

export function limpiarCodigoProveedor(valor: unknown): string | null {
  return normalizarEspacios(valor).replaceAll(' ', '').slice(0, 40) || null;
}

/** 1 when absent; NaN when it is none. */
export function leerMultiplicador(valor: unknown): number {
  const multiplicador = numeroDe(valor ?? 1);
  return multiplicador > 0 && multiplicador <= MULTIPLICADOR_MAXIMO ? multiplicador : Number.NaN;
}

/** Those that come with a purchase. A bad one is dropped: it must not keep the goods out. */
export function leerEquivalencias(valor: unknown): Equivalencia[] {
  if (!Array.isArray(valor)) return [];
  return valor.slice(0, 1000).flatMap((elemento) => {
    const datos = campos(elemento);
    const varianteId = idDe(datos.varianteId);
    const codigoProveedor = limpiarCodigoProveedor(datos.codigoProveedor);
    const descripcion = normalizarEspacios(datos.descripcion).slice(0, LARGO_DESCRIPCION) || codigoProveedor;
    const multiplicador = leerMultiplicador(datos.multiplicador);
    return varianteId > 0 && descripcion && multiplicador
      ? [{ varianteId, sinTalle: datos.sinTalle === true, descripcion, codigoProveedor, multiplicador }]
      : [];
  });
}

/** Inside the caller's transaction. One whose variant is switched off is passed over. */
export function guardarEquivalencias(db: Base, proveedorId: number, nuevas: readonly Equivalencia[]): void {
  const ahora = new Date().toISOString();
  for (const { varianteId, sinTalle, descripcion, codigoProveedor, multiplicador } of nuevas) {
    // A row that says nothing would stand for every other that says nothing.
    if (!descripcion && !codigoProveedor) continue;
    ejecutar(
      db,
      sql`INSERT INTO proveedor_equivalencias
            (proveedor_id, codigo, descripcion, variante_id, sin_talle, multiplicador, creado, usado)
          SELECT ${proveedorId}, ${codigoProveedor}, ${claveDescripcion(descripcion)}, id, ${Number(sinTalle)},
                 ${multiplicador}, ${ahora}, ${ahora}
          FROM variantes WHERE id = ${varianteId} AND activo = 1
          ON CONFLICT DO UPDATE SET
            descripcion = excluded.descripcion, variante_id = excluded.variante_id, sin_talle = excluded.sin_talle,
            multiplicador = excluded.multiplicador, veces = veces + 1, usado = excluded.usado`,
    );
  }
}

export function listarEquivalencias(db: Base, proveedorId: number): EquivalenciaGuardada[] {
  return filas<EquivalenciaGuardada>(
    db,
    sql`SELECT e.id, e.codigo, e.descripcion, e.multiplicador, e.veces, e.usado, v.id AS varianteId,
               IIF(e.sin_talle, p.nombre, ${NOMBRE_VARIANTE}) AS articulo
        FROM proveedor_equivalencias e
        JOIN variantes v ON v.id = e.variante_id JOIN productos p ON p.id = v.producto_id
        WHERE e.proveedor_id = ${proveedorId} ORDER BY e.usado DESC, e.id DESC LIMIT 500`,
  );
}

export function borrarEquivalencia(db: Base, proveedorId: number, id: number): void {
  ejecutar(db, sql`DELETE FROM proveedor_equivalencias WHERE id = ${id} AND proveedor_id = ${proveedorId}`);
}

/** Forgets what rows of the supplier's stood for. All at once: no index knows a code without its zeros. */
export function olvidarEquivalencias(
  db: Base,
  proveedorId: number,
  renglones: readonly Pick<Equivalencia, 'codigoProveedor' | 'descripcion'>[],
): void {
  const codigos = renglones.flatMap((r) => r.codigoProveedor || []);
  const sinCodigo = renglones.filter((r) => !r.codigoProveedor).map((r) => claveDescripcion(r.descripcion));
  ejecutar(
    db,
    sql`DELETE FROM proveedor_equivalencias
        WHERE proveedor_id = ${proveedorId}
          AND (LTRIM(codigo, '0') IN (SELECT LTRIM(value, '0') FROM ${conjunto(codigos)})
            OR (codigo IS NULL AND descripcion IN ${conjunto(sinCodigo)}))`,
  );
}
