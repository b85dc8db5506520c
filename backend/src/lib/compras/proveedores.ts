/*
 * Lists and exports the suppliers in use, and creates, changes and deletes them. Deleting just
 * sets `activo` to 0, and the lookups here pass over such rows. Writes enter through the exported
 * functions, which open the transaction that the private ones rely on. Creating and changing
 * follow one order: name, remaining fields, code, and last the audit entry, because it reads the
 * row back and must find it complete.
 */
import { nombrePersona } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, nombre as columna, ejecutar, fila, filas, sql, transaccion } from '../../db/sql.ts';
import { armarHoja, type HojaXlsx, pesosXlsx } from '../archivos/planilla/index.ts';
import { limpiarNombre, mismoNombre, verificarNombreDeProveedor } from '../catalogo/catalogos.ts';
import { ponerCodigo } from '../catalogo/codigos.ts';
import { leerFila, registrar } from '../nucleo/auditoria.ts';
import { type Campos, estaVacio, idDe, soloLas, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { vocabularioDe } from '../nucleo/rubro.ts';
import { cuitOpcional } from './entrada.ts';

export interface Proveedor {
  id: number;
  nombre: string;
  codigo: string | null;
  cuit: string | null;
  telefono: string | null;
  contacto: string | null;
  notas: string | null;
}

export interface ProveedorListado extends Proveedor {
  /** How many active products are bought from it. */
  productos: number;
  /** Positive: the shop owes. */
  saldoCentavos: number;
}

/** Of a supplier `p`: what it is owed. */
export const SALDO_PROVEEDOR = sql`COALESCE((SELECT saldo_centavos FROM saldos_proveedores WHERE proveedor_id = p.id), 0)`;

/**
 * Without a table prefix, so that it serves queries with and without the alias `p`.
 * `SALDO_PROVEEDOR` does need that alias.
 */
const COLUMNAS = sql`id, nombre, codigo, cuit, telefono, contacto, notas`;

export function listarProveedores(db: Base): ProveedorListado[] {
  return filas<ProveedorListado>(
    db,
    sql`SELECT ${COLUMNAS},
               (SELECT COUNT(*) FROM productos WHERE proveedor_id = p.id AND activo = 1) AS productos,
               ${SALDO_PROVEEDOR} AS saldoCentavos
        FROM proveedores p WHERE activo = 1 ORDER BY ${alfabetico(sql`nombre`)}, id`,
  );
}

/** The supplier in use that a request names. */
export function proveedorActivo(db: Base, id: unknown): Proveedor | undefined {
  // Undefined both for an unknown id and for a deleted supplier, so the caller decides whether
  // that is an error.
  return fila<Proveedor>(db, sql`SELECT ${COLUMNAS} FROM proveedores WHERE id = ${idDe(id)} AND activo = 1`);
}

/** The supplier that somebody picked from a list; null when the field was left empty. */
export function proveedorElegido(db: Base, id: unknown): Proveedor | null {
  // An empty choice and 0 mean "no supplier"; any other id that finds none in use is refused, so
  // that a purchase doesn't silently lose its supplier.
  if (estaVacio(id) || id === 0) return null;
  const proveedor = proveedorActivo(db, id);
  if (!proveedor) throw new ErrorUsuario('No encontramos ese proveedor.', 'Elegilo de nuevo de la lista.');
  return proveedor;
}

/** Creates a supplier when `id` is null. A change leaves alone whatever is absent. */
export function guardarProveedor(db: Base, id: number | null, datos: Campos, autorId: number): number {
  // The row, its code and the audit entry are separate statements: if one of them throws, none may
  // stay.
  return transaccion(db, () => (id === null ? crear(db, datos, autorId) : modificar(db, id, datos, autorId)));
}

/** Its products, its purchases and what it is owed stay. */
export function borrarProveedor(db: Base, id: number, autorId: number): void {
  transaccion(db, () => {
    // Throws before anything is written if the supplier is missing or already deleted, so a second
    // deletion leaves no audit entry.
    const antes = fotoDelActivo(db, id);
    ejecutar(
      db,
      sql`UPDATE proveedores SET activo = 0, actualizado = ${new Date().toISOString()} WHERE id = ${id}`,
    );
    registrar(db, {
      usuarioId: autorId,
      accion: 'borrar',
      entidad: 'proveedor',
      entidadId: id,
      descripcion: `Borró el proveedor ${antes.nombre}`,
      antes,
      despues: leerFila(db, 'proveedor', id),
    });
  });
}

/**
 * Takes its rows from `listarProveedores`, so deleted suppliers are left out, and `solo` can
 * narrow the list but not widen it.
 */
export function exportarProveedores(db: Base, solo?: unknown): HojaXlsx[] {
  return [
    armarHoja(
      'Proveedores',
      [
        ['N.º', 'texto', 9, (p) => p.codigo],
        ['Nombre', 'texto', 30, (p) => p.nombre],
        ['CUIT', 'texto', 16, (p) => p.cuit],
        ['Contacto', 'texto', 22, (p) => p.contacto],
        ['Teléfono', 'texto', 16, (p) => p.telefono],
        [vocabularioDe(db).Productos, 'numero', 11, (p) => p.productos],
        ['Le debés', 'dinero', 14, (p) => pesosXlsx(p.saldoCentavos)],
        ['Notas', 'texto', 40, (p) => p.notas],
      ],
      soloLas(solo, listarProveedores(db), (p) => p.id),
    ),
  ];
}

function crear(db: Base, datos: Campos, autorId: number): number {
  // There is no row yet to leave out of the comparison, hence the id 0.
  const nombre = nombreLibre(db, 0, datos.nombre);
  const ahora = new Date().toISOString();
  const { id } = ejecutar(
    db,
    sql`INSERT INTO proveedores (nombre, creado, actualizado) VALUES (${nombre}, ${ahora}, ${ahora})`,
  );
  escribirDatos(db, id, datos);
  // On creation an empty code is passed over; in `modificar` an empty one does reach
  // `ponerCodigo`, and just an absent one is skipped.
  if (!estaVacio(datos.codigo)) ponerCodigo(db, 'proveedores', id, datos.codigo);
  registrar(db, {
    usuarioId: autorId,
    accion: 'crear',
    entidad: 'proveedor',
    entidadId: id,
    descripcion: `Cargó el proveedor ${nombre}`,
    despues: leerFila(db, 'proveedor', id),
  });
  return id;
}

function modificar(db: Base, id: number, datos: Campos, autorId: number): number {
  const antes = fotoDelActivo(db, id);
  // An absent name becomes the present one, which then counts as unchanged and skips the check for
  // namesakes.
  const escrito = datos.nombre === undefined ? antes.nombre : datos.nombre;
  // Older shops have namesakes, whose other data must still be changeable.
  const nombre = mismoNombre(escrito, antes.nombre)
    ? limpiarNombre(escrito, 'el proveedor')
    : nombreLibre(db, id, escrito);
  ejecutar(
    db,
    sql`UPDATE proveedores SET nombre = ${nombre}, actualizado = ${new Date().toISOString()} WHERE id = ${id}`,
  );
  escribirDatos(db, id, datos);
  if (datos.codigo !== undefined) ponerCodigo(db, 'proveedores', id, datos.codigo);

  // `actualizado` moves with each save, so it is left out of the comparison: saving a form with
  // nothing changed adds no audit entry.
  const despues = fotoDelActivo(db, id);
  if (Object.keys(antes).some((clave) => clave !== 'actualizado' && antes[clave] !== despues[clave])) {
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'proveedor',
      entidadId: id,
      descripcion: `Cambió los datos de ${nombre}`,
      antes,
      despues,
    });
  }
  return id;
}

function fotoDelActivo(db: Base, id: number): Campos {
  const foto = leerFila(db, 'proveedor', id);
  // A row that doesn't exist gives undefined here, which isn't 1 either, so both cases end in the
  // same 404.
  if (foto?.activo !== 1) throw new ErrorUsuario('No encontramos ese proveedor.', undefined, 404);
  return foto;
}

function nombreLibre(db: Base, id: number, escrito: unknown): string {
  const nombre = limpiarNombre(escrito, 'el proveedor');
  verificarNombreDeProveedor(db, id, nombre);
  return nombre;
}

const cuitInvalido = () =>
  new ErrorUsuario('Revisá el CUIT: no es válido.', 'Son 11 números, por ejemplo 30-71234567-1.');

/** Each field has the name of its column. */
const LECTORES: Readonly<Record<string, (valor: unknown) => string | null>> = {
  // These keys go into the SQL as column names, so a new one must be a real column. Names that
  // come in `datos` are looked up, never written into the statement.
  cuit: (valor) => cuitOpcional(valor, cuitInvalido),
  telefono: (valor) => textoOpcional(valor, 40),
  contacto: (valor) => textoOpcional(nombrePersona(valor), 80),
  notas: (valor) => textoOpcional(valor, 500),
};

function escribirDatos(db: Base, id: number, datos: Campos): void {
  for (const [campo, leer] of Object.entries(LECTORES)) {
    // Absent is not empty: `{ telefono: '' }` rewrites the telephone and leaves the CUIT, the
    // contact and the notes as they were.
    if (datos[campo] === undefined) continue;
    ejecutar(db, sql`UPDATE proveedores SET ${columna(campo)} = ${leer(datos[campo])} WHERE id = ${id}`);
  }
}
