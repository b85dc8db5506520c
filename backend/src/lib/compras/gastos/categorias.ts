/*
 * Keeps the categories of expenses: lists them, adds one or brings it back, renames it or puts it
 * out of use, and undoes such a change from the log. A change runs in one transaction with its log
 * entry, whose `antes` is what the undo later reads. Creating, changing and undoing all end in
 * `escribir`, and what they check or return comes from `leerCategorias`. A name that a category in
 * use already has is refused on creating and on renaming.
 */
import { enMayuscula } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, ejecutar, filas, type Sql, sql, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';

/** What expenses are grouped by. None is ever deleted: out of use, it stays with its expenses. */

export interface CategoriaGasto {
  id: number;
  nombre: string;
  activa: boolean;
  /** How many expenses it has. */
  usos: number;
}

export function listarCategorias(db: Base, todas = false): CategoriaGasto[] {
  return leerCategorias(db, todas ? sql`1` : sql`c.activa = 1`);
}

/** One of that name that was out of use comes back as it was. */
export function crearCategoria(db: Base, datos: Campos, autorId: number): CategoriaGasto {
  const nombre = nombreCategoria(datos.nombre);
  return transaccion(db, () => {
    // Rows in use come first, so if one of that name is in use it is the one taken here, even when
    // others are not.
    const [existente] = llamadas(db, nombre);
    if (existente?.activa) throw yaExiste(nombre);
    // A row out of use lends its id; otherwise one is inserted at the end of the order. With no
    // rows yet, MAX gives null and the first gets 0 + 1 = 1.
    const { id } =
      existente ??
      ejecutar(
        db,
        sql`INSERT INTO gasto_categorias (nombre, orden, creado)
            SELECT ${nombre}, COALESCE(MAX(orden), 0) + 1, ${new Date().toISOString()} FROM gasto_categorias`,
      );
    // The null keeps the stored spelling: typing "LUZ" brings "Luz" back as "Luz".
    escribir(db, id, null, true);
    // `antes` carries no name, so undoing puts the category out of use and leaves its name alone.
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'gasto_categoria',
      entidadId: id,
      descripcion: `Agregó la categoría de gastos "${nombre}"`,
      antes: { activa: false },
    });
    return obtenerCategoria(db, id);
  });
}

/** `datos` is {nombre, activa}; what is absent stays. */
export function cambiarCategoria(db: Base, id: number, datos: Campos, autorId: number): CategoriaGasto {
  return transaccion(db, () => {
    const antes = obtenerCategoria(db, id);
    const nombre = datos.nombre === undefined ? antes.nombre : nombreCategoria(datos.nombre);
    // A value that is present but isn't exactly `true` puts it out of use.
    const activa = datos.activa === undefined ? antes.activa : datos.activa === true;
    // A change of capitals alone isn't another name, or a category would clash with itself.
    const esOtroNombre = nombre.toLowerCase() !== antes.nombre.toLowerCase();
    if (esOtroNombre && llamadas(db, nombre).some((c) => c.activa)) throw yaExiste(nombre);
    escribir(db, id, nombre, activa);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'gasto_categoria',
      entidadId: id,
      descripcion:
        activa === antes.activa
          ? `Cambió la categoría de gastos "${antes.nombre}" por "${nombre}"`
          : `${activa ? 'Volvió a usar' : 'Sacó'} la categoría de gastos "${nombre}"`,
      antes: { nombre: antes.nombre, activa: antes.activa },
    });
    return { ...antes, nombre, activa };
  });
}

/**
 * After a creation the log holds no name, so the present one serves for the clash check. Coming
 * back into use is refused if another category in use has taken the name since.
 */
export const deshacerCategoria: Deshacedor = (db, { antes, entidadId }) => {
  const { nombre, activa } = campos(antes);
  const suNombre = typeof nombre === 'string' ? nombre : obtenerCategoria(db, idDe(entidadId)).nombre;
  if (activa === true && llamadas(db, suNombre).some((c) => c.activa && c.id !== entidadId)) {
    throw yaExiste(suNombre, 'Cambiale el nombre a esa categoría y volvé a deshacer.');
  }
  escribir(db, entidadId, typeof nombre === 'string' ? nombre : null, activa === true);
};

function nombreCategoria(valor: unknown): string {
  const nombre = textoOpcional(valor, 40);
  if (!nombre) throw new ErrorUsuario('Escribí el nombre de la categoría.');
  return enMayuscula(nombre);
}

const yaExiste = (nombre: string, comoSeguir?: string) =>
  new ErrorUsuario(`Ya tenés la categoría "${nombre}".`, comoSeguir);

/**
 * NOCASE ignores the case of A to Z, so "LUZ" finds "Luz".
 */
const llamadas = (db: Base, nombre: string) => leerCategorias(db, sql`c.nombre = ${nombre} COLLATE NOCASE`);

function obtenerCategoria(db: Base, id: number): CategoriaGasto {
  const [categoria] = leerCategorias(db, sql`c.id = ${id}`);
  if (!categoria) throw noEncontrado('esa categoría');
  return categoria;
}

/** Those in use first. */
function leerCategorias(db: Base, cuales: Sql): CategoriaGasto[] {
  // `usos` counts expenses in force, not removed ones; a category without any gets 0 from the
  // COALESCE. The database gives `activa` as 0 or 1, which becomes a boolean here.
  return filas<Omit<CategoriaGasto, 'activa'> & { activa: 0 | 1 }>(
    db,
    sql`SELECT c.id, c.nombre, c.activa, COALESCE(g.usos, 0) AS usos
        FROM gasto_categorias c
        LEFT JOIN (SELECT categoria_id, COUNT(*) AS usos FROM gastos WHERE activo = 1 GROUP BY categoria_id) g
          ON g.categoria_id = c.id
        WHERE ${cuales} ORDER BY c.activa DESC, c.orden, ${alfabetico(sql`c.nombre`)}`,
  ).map((c) => ({ ...c, activa: c.activa === 1 }));
}

/**
 * A null name keeps the stored one. A null id matches no row, since `id = NULL` is never true in
 * SQL.
 */
function escribir(db: Base, id: number | null, nombre: string | null, activa: boolean): void {
  ejecutar(
    db,
    sql`UPDATE gasto_categorias SET nombre = COALESCE(${nombre}, nombre), activa = ${Number(activa)} WHERE id = ${id}`,
  );
}
