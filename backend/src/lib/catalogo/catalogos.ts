/*
 * Keeps the categories, suppliers and price lists that products refer to. Nothing here is erased:
 * deleting sets `activo` to 0, so reads and name searches look only at active rows, and a name is
 * free again once its owner is gone. Categories and suppliers share the code that finds them by
 * normalised name or creates them, and both leave an audit entry when created. The two table
 * specifications tell the audit which columns to restore and what to check before an undo. Price
 * lists are simpler: they have no audit entry and accept repeated names.
 */
import { cuantos, normalizarBusqueda, normalizarEspacios, texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import {
  alfabetico,
  conjunto,
  dato,
  ejecutar,
  fila,
  filas,
  nombre,
  type Sql,
  sql,
  transaccion,
  unir,
} from '../../db/sql.ts';
import {
  type Adaptador,
  adaptadorTabla,
  type EspecificacionTabla,
  leerFila,
  registrar,
} from '../nucleo/auditoria.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { vocabularioDe } from '../nucleo/rubro.ts';
import { verificarNumeroLibre } from './codigos.ts';

/** What products are grouped by, bought from and priced in. */

export const ENTIDAD_CATEGORIA: EspecificacionTabla = {
  nombreVisible: 'la categoría',
  tabla: 'categorias',
  columnas: ['nombre', 'activo', 'actualizado'],
  columnaActivo: 'activo',
  // While it was deleted or had another name, a different category may have taken this one. Its
  // own id is left out of the search, and an undo that leaves it inactive needs no check.
  validarDeshacer(db, { activo, nombre: suNombre }, _actual, id) {
    if (activo && buscarPorNombre(db, 'categorias', texto(suNombre), id) !== undefined) {
      throw new ErrorUsuario(
        `Ya hay otra categoría llamada ${suNombre}.`,
        'Cambiale el nombre a esa categoría y volvé a deshacer.',
      );
    }
  },
};

export const ENTIDAD_PROVEEDOR: Adaptador = {
  ...adaptadorTabla({
    nombreVisible: 'el proveedor',
    tabla: 'proveedores',
    columnas: ['nombre', 'codigo', 'cuit', 'telefono', 'contacto', 'notas', 'activo', 'actualizado'],
    columnaActivo: 'activo',
  }),
  instantes: ['actualizado'],
  validarDeshacer(db, { activo, nombre: suNombre, codigo }, actual, id) {
    // A supplier that ends up inactive can't clash with those in use.
    if (!activo) return;
    const cambiale = (que: string) => `Cambiale el ${que} a ese proveedor y volvé a deshacer.`;
    // The name is checked only if the undo brings the supplier back or really changes its name.
    // Going from "SUR" to "Sur" counts as the same name, so undoing a change of telephone isn't
    // stopped by it.
    if (!actual?.activo || !mismoNombre(suNombre, actual.nombre))
      verificarNombreDeProveedor(db, id, texto(suNombre), cambiale('nombre'));
    // Unlike the name, the number is checked on every undo that leaves the supplier active.
    verificarNumeroLibre(db, 'proveedores', id, texto(codigo), cambiale('número'));
  },
};

export interface Catalogos {
  categorias: { id: number; nombre: string }[];
  proveedores: { id: number; nombre: string }[];
  listas: { id: number; nombre: string; principal: boolean }[];
}

export function leerCatalogos(db: Base): Catalogos {
  // A table name can't be a bound value, so `nombre` puts it into the query as an identifier.
  const porNombre = (tabla: string) =>
    filas<{ id: number; nombre: string }>(
      db,
      sql`SELECT id, nombre FROM ${nombre(tabla)} WHERE activo = 1 ORDER BY ${alfabetico(sql`nombre`)}, id`,
    );
  return {
    categorias: porNombre('categorias'),
    proveedores: porNombre('proveedores'),
    listas: leerListas(db),
  };
}

export function leerListas(db: Base): Catalogos['listas'] {
  // SQLite has no booleans: `principal` arrives as 0 or 1 and is converted below.
  return filas<{ id: number; nombre: string; principal: 0 | 1 }>(
    db,
    sql`SELECT id, nombre, principal FROM listas_precio WHERE activo = 1 ORDER BY orden, id`,
  ).map((l) => ({ ...l, principal: l.principal === 1 }));
}

// --- Found by name, or created on the spot -------------------------------------------------------

export function obtenerOCrearCategoria(db: Base, escrito: unknown, autorId: number): number {
  return obtenerOCrear(db, 'categorias', escrito, autorId);
}

export function obtenerOCrearProveedor(db: Base, escrito: unknown, autorId: number): number {
  return obtenerOCrear(db, 'proveedores', escrito, autorId);
}

type ConNombre = 'categorias' | 'proveedores';

/** The same for whoever names thousands: those in use are read once. */
export function buscadorPorNombre(db: Base, tabla: ConNombre, autorId: number): (escrito: string) => number {
  // Descending, because a later entry replaces an earlier one in the map: if 9 and 4 share a
  // normalised name, 4 is written last and wins, the lowest id.
  const enUso = filas<{ id: number; nombre: string }>(
    db,
    sql`SELECT id, nombre FROM ${nombre(tabla)} WHERE activo = 1 ORDER BY id DESC`,
  );
  const ids = new Map(enUso.map((uno) => [normalizarBusqueda(uno.nombre), uno.id]));
  // Names are read once, so what others create or rename later isn't seen by this function. A new
  // name is stored exactly as given, without the trimming and length check of `obtenerOCrear`.
  return (escrito) => {
    const clave = normalizarBusqueda(escrito);
    const id = ids.get(clave) ?? crear(db, tabla, escrito, autorId);
    // Remembers the one just created, so that its next mention, even with other capitals, doesn't
    // create it twice.
    ids.set(clave, id);
    return id;
  };
}

function obtenerOCrear(db: Base, tabla: ConNombre, escrito: unknown, autorId: number): number {
  const suNombre = limpiarNombre(escrito, conArticulo(db, tabla));
  // Search and creation share a transaction, so no other connection can add the same name between
  // them.
  return transaccion(db, () => buscarPorNombre(db, tabla, suNombre) ?? crear(db, tabla, suNombre, autorId));
}

function crear(db: Base, tabla: ConNombre, suNombre: string, autorId: number): number {
  // One instant for both columns: `olvidarSinUso` takes `actualizado = creado` to mean that nobody
  // has touched the row since.
  const ahora = new Date().toISOString();
  const { id } = ejecutar(
    db,
    sql`INSERT INTO ${nombre(tabla)} (nombre, creado, actualizado) VALUES (${suNombre}, ${ahora}, ${ahora})`,
  );
  // The audit knows these by their singular names, not by their tables.
  const entidad = tabla === 'categorias' ? 'categoria' : 'proveedor';
  registrar(db, {
    usuarioId: autorId,
    accion: 'crear',
    entidad,
    entidadId: id,
    descripcion: `Creó ${entidad === 'categoria' ? 'la categoría' : 'el proveedor'} ${suNombre}`,
    despues: leerFila(db, entidad, id),
  });
  return id;
}

/** A refusal speaks in the shop's own words: "la categoría", "el rubro". */
export function conArticulo(db: Base, tabla: ConNombre): string {
  if (tabla === 'proveedores') return 'el proveedor';
  // The shop may call its categories something else. Only "rubro" takes the masculine article; any
  // other word gets "la".
  const { categoria } = vocabularioDe(db);
  return `${categoria === 'rubro' ? 'el' : 'la'} ${categoria}`;
}

/** "esa categoría", "ese rubro" */
export const esaCategoria = (db: Base) =>
  conArticulo(db, 'categorias').replace(/^el /, 'ese ').replace(/^la /, 'esa ');

export const mismoNombre = (uno: unknown, otro: unknown) =>
  normalizarBusqueda(uno) === normalizarBusqueda(otro);

/** Whatever its capitals and accents. */
function buscarPorNombre(db: Base, tabla: string, buscado: string, menosId = 0): number | undefined {
  // `nombre <> buscado` is 0 for an exact match, which therefore comes first: with "Bebidas" as 3
  // and "BEBIDAS" as 8, looking for "BEBIDAS" gives 8. Otherwise the lowest id wins. `menosId`
  // leaves out the row being edited; its default of 0 is meant to exclude none.
  return dato<number>(
    db,
    sql`SELECT id FROM ${nombre(tabla)}
        WHERE normalizar(nombre) = ${normalizarBusqueda(buscado)} AND activo = 1 AND id <> ${menosId}
        ORDER BY nombre <> ${buscado}, id LIMIT 1`,
  );
}

/** For an undo: of those that were created by their name, the ones that nothing came to use go away. */
export function olvidarSinUso(db: Base, tabla: ConNombre, ids: readonly number[]): void {
  if (ids.length === 0) return;
  // Asks the schema which columns refer to this table, so a table added later with a foreign key
  // to it is taken into account without changing this code.
  const quienesLosNombran = filas<{ tabla: string; columna: string }>(
    db,
    sql`SELECT t.name AS tabla, f."from" AS columna FROM sqlite_schema t, pragma_foreign_key_list(t.name) f
        WHERE t.type = 'table' AND f."table" = ${tabla}`,
  );
  const nadieLosNombra = quienesLosNombran.map(({ tabla: otra, columna }) => {
    // A product that was switched off doesn't keep the name alive; in other tables any row that
    // refers to it does.
    const enUso = otra === 'productos' ? sql`AND activo = 1` : sql``;
    // The NULLs must go: a single one inside NOT IN makes the condition unknown for every id not
    // found, and nothing would be retired.
    return sql`AND id NOT IN (SELECT ${nombre(columna)} FROM ${nombre(otra)} WHERE ${nombre(columna)} IS NOT NULL ${enUso})`;
  });
  // Rows edited since their creation stay, even if unused, because `actualizado` no longer equals
  // `creado`.
  ejecutar(
    db,
    sql`UPDATE ${nombre(tabla)} SET activo = 0, actualizado = ${new Date().toISOString()}
        WHERE id IN ${conjunto(ids)} AND activo = 1 AND actualizado = creado ${unir(nadieLosNombra, ' ')}`,
  );
}

/** Refuses a name that another supplier in use has. */
export function verificarNombreDeProveedor(
  db: Base,
  id: number,
  suNombre: string,
  comoSeguir?: string,
): void {
  // The supplier's own id is left out, so saving it with its name unchanged passes.
  if (buscarPorNombre(db, 'proveedores', suNombre, id) === undefined) return;
  throw new ErrorUsuario(`Ya hay un proveedor llamado ${suNombre}.`, comoSeguir);
}

/** `que` has its article: "el proveedor". */
export function limpiarNombre(escrito: unknown, que: string): string {
  const limpio = normalizarEspacios(escrito).slice(0, 60);
  // Spanish contracts "de el", so "de el proveedor" reads "del proveedor"; "de la categoría" is
  // left as it is. Longer names aren't refused but cut to 60 characters.
  if (limpio.length < 2) throw new ErrorUsuario(`Escribí el nombre de ${que}.`.replace('de el ', 'del '));
  return limpio;
}

// --- Categories ----------------------------------------------------------------------------------

export interface CategoriaConUso {
  id: number;
  nombre: string;
  /** How many active products are in it. */
  productos: number;
}

export function listarCategorias(db: Base): CategoriaConUso[] {
  // The condition on `p.activo` belongs to the join: in the WHERE it would drop categories without
  // active products. `COUNT(p.id)` skips the NULL that the join gives them, so they show 0 and not
  // 1.
  return filas<CategoriaConUso>(
    db,
    sql`SELECT c.id, c.nombre, COUNT(p.id) AS productos
        FROM categorias c LEFT JOIN productos p ON p.categoria_id = c.id AND p.activo = 1
        WHERE c.activo = 1 GROUP BY c.id ORDER BY ${alfabetico(sql`c.nombre`)}, c.id`,
  );
}

/** The products keep the old name in their search text until each one is changed. */
export function renombrarCategoria(db: Base, id: number, escrito: unknown, autorId: number): void {
  // The change and its audit entry go in together or not at all.
  transaccion(db, () => {
    const { antes, nombre: anterior } = categoriaActiva(db, id);
    const nuevo = limpiarNombre(escrito, conArticulo(db, 'categorias'));
    // Leaving out its own id lets a category change only its capitals or accents, as from
    // "bebidas" to "Bebidas".
    if (buscarPorNombre(db, 'categorias', nuevo, id) !== undefined) {
      throw new ErrorUsuario(`Ya existe ${nuevo}.`);
    }
    const ahora = new Date().toISOString();
    ejecutar(db, sql`UPDATE categorias SET nombre = ${nuevo}, actualizado = ${ahora} WHERE id = ${id}`);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'categoria',
      entidadId: id,
      descripcion: `Cambió el nombre de ${anterior} a ${nuevo}`,
      antes,
      despues: leerFila(db, 'categoria', id),
    });
  });
}

export function borrarCategoria(db: Base, id: number, autorId: number): void {
  transaccion(db, () => {
    const { antes, nombre: suNombre } = categoriaActiva(db, id);
    // Inactive products aren't counted, and they go on pointing to the category after it is
    // deleted.
    const enUso =
      dato<number>(db, sql`SELECT COUNT(*) FROM productos WHERE categoria_id = ${id} AND activo = 1`) ?? 0;
    if (enUso > 0) {
      throw new ErrorUsuario(
        `Todavía se usa en ${cuantos(enUso, 'ficha')}.`,
        'Cambiá ese dato en cada ficha y después volvé a borrar.',
      );
    }
    const ahora = new Date().toISOString();
    ejecutar(db, sql`UPDATE categorias SET activo = 0, actualizado = ${ahora} WHERE id = ${id}`);
    registrar(db, {
      usuarioId: autorId,
      accion: 'borrar',
      entidad: 'categoria',
      entidadId: id,
      descripcion: `Borró la categoría ${suNombre}`,
      antes,
      despues: leerFila(db, 'categoria', id),
    });
  });
}

/**
 * Gives the row as it was, which callers must ask for before they write, since it becomes the
 * `antes` of the audit entry. A missing category and a deleted one get the same refusal.
 */
function categoriaActiva(db: Base, id: number) {
  const antes = leerFila(db, 'categoria', id);
  if (antes?.activo !== 1) throw noEncontrado(esaCategoria(db));
  return { antes, nombre: String(antes.nombre) };
}

// --- Price lists ---------------------------------------------------------------------------------

/**
 * That list while there is one, and customers have their own: they, their orders and quotes go on naming it after it was
 * deleted or the feature switched off.
 */
export const listaVigente = (db: Base, id: Sql | number | null) =>
  funcionesActivas(db).has('listas_por_cliente')
    ? sql`(SELECT id FROM listas_precio WHERE id = ${id} AND activo = 1)`
    : sql`NULL`;

export function crearListaPrecio(db: Base, escrito: unknown): number {
  const suNombre = limpiarNombre(escrito, 'la lista');
  // MAX without GROUP BY gives one row even on an empty table, so the first list gets 0 + 1 = 1.
  // Deleted lists count too, and a new one always goes after them.
  return ejecutar(
    db,
    sql`INSERT INTO listas_precio (nombre, orden)
        SELECT ${suNombre}, COALESCE(MAX(orden), 0) + 1 FROM listas_precio`,
  ).id;
}

export function renombrarLista(db: Base, id: number, escrito: unknown): void {
  const suNombre = limpiarNombre(escrito, 'la lista');
  const { cambios } = ejecutar(
    db,
    sql`UPDATE listas_precio SET nombre = ${suNombre} WHERE id = ${id} AND activo = 1`,
  );
  // No row changed means that the list doesn't exist or was deleted.
  if (cambios === 0) throw noEncontrado('esa lista');
}

/** Its prices stay where they are, for whoever sold with them. */
export function borrarLista(db: Base, id: number): void {
  const lista = fila<{ principal: 0 | 1 }>(
    db,
    sql`SELECT principal FROM listas_precio WHERE id = ${id} AND activo = 1`,
  );
  if (!lista) throw noEncontrado('esa lista');
  // Checked after existence, so the principal list is refused for what it is and not as missing.
  if (lista.principal) throw new ErrorUsuario('La lista principal no se puede borrar.');
  ejecutar(db, sql`UPDATE listas_precio SET activo = 0 WHERE id = ${id}`);
}
