/*
 * Writes and reads delivery notes. A note is a header row in remitos plus lines that keep their
 * own copy of name, unit and quantity, so reading them back doesn't depend on the products.
 * crearRemitoVenta covers the plain sale from checks to audit, inside one transaction;
 * anotarRemito and anotarRenglonDeRemito are the bare inserts it is built on, and open no
 * transaction themselves.
 */
import { type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, fila, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import type { Salida } from '../catalogo/salidas.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { type Campos, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { siguienteNumero } from '../nucleo/numeros.ts';
import { obtenerVenta } from '../ventas/ficha.ts';

/** Delivery notes: the paper that somebody signs for goods, of a work or of a plain sale. */

export interface ResumenRemito {
  id: number;
  numero: number;
  fecha: string;
  recibe: string | null;
  renglones: number;
  anulado: boolean;
}

export interface RenglonDeRemito {
  nombre: string;
  unidad: Unidad;
  cantidad: number;
  /** Of a work: what was left to deliver after this note. */
  faltaDespues: number | null;
}

export interface Remito {
  id: number;
  numero: number;
  fecha: string;
  /**
   * Null for the note of a plain sale, which still has its ventaId.
   */
  obraId: number | null;
  obra: string | null;
  ventaId: number;
  ventaNumero: number;
  cliente: string | null;
  direccion: string | null;
  recibe: string | null;
  notas: string | null;
  usuario: string;
  /**
   * Null while the note stands; the summary has just a yes or no instead.
   */
  anulado: { fecha: string } | null;
  renglones: RenglonDeRemito[];
}

/**
 * Finds annulled notes as well. The left joins keep a note whose work or user has no row; the
 * user's name is then an empty string.
 */
export function obtenerRemito(db: Base, id: number): Remito {
  const remito = fila<Omit<Remito, 'anulado' | 'renglones'> & { anulado: string | null }>(
    db,
    sql`SELECT r.id, r.numero, r.fecha, r.obra_id AS obraId, o.nombre AS obra, r.venta_id AS ventaId,
               v.numero AS ventaNumero, r.cliente, r.direccion, r.recibe, r.notas, COALESCE(u.nombre, '') AS usuario,
               r.anulado
        FROM remitos r LEFT JOIN obras o ON o.id = r.obra_id LEFT JOIN ventas v ON v.id = r.venta_id
        LEFT JOIN usuarios u ON u.id = r.usuario_id WHERE r.id = ${id}`,
  );
  if (!remito) throw noEncontrado('ese remito');
  const renglones = filas<RenglonDeRemito>(
    db,
    sql`SELECT nombre, unidad, cantidad, falta_despues AS faltaDespues FROM remito_items
        WHERE remito_id = ${id} ORDER BY id`,
  ).map((r) => ({ ...r, unidad: unidadDe(r.unidad) }));
  return { ...remito, anulado: remito.anulado === null ? null : { fecha: remito.anulado }, renglones };
}

export function remitosDeVenta(db: Base, ventaId: number): ResumenRemito[] {
  // The + keeps SQLite from using an index on obra_id, which leaves the search to the sale. Notes
  // made for a work are left out here.
  return listarRemitos(db, sql`r.venta_id = ${ventaId} AND +r.obra_id IS NULL`);
}

/** Newest first, the annulled ones too. */
export function listarRemitos(db: Base, cuales: Sql): ResumenRemito[] {
  // The condition is put in as it is, so it must call the table `r`. Lines are counted in a
  // subquery, so a note with none still appears, with 0.
  return filas<Omit<ResumenRemito, 'anulado'> & { anulado: string | null }>(
    db,
    sql`SELECT r.id, r.numero, r.fecha, r.recibe, r.anulado,
               (SELECT COUNT(*) FROM remito_items WHERE remito_id = r.id) AS renglones
        FROM remitos r WHERE ${cuales} ORDER BY r.id DESC`,
  ).map((r) => ({ ...r, anulado: r.anulado !== null }));
}

/** Lists everything that the sale took out already. `datos` is {direccion, recibe, notas}. */
export function crearRemitoVenta(db: Base, ventaId: number, datos: Campos, usuarioId: number): Remito {
  const venta = obtenerVenta(db, ventaId);
  if (venta.estado !== 'cerrada') throw new ErrorUsuario('Esa venta está anulada.');
  if (venta.obra) throw new ErrorUsuario('Esta venta es una obra.', 'Las entregas se hacen desde Obras.');
  // Lines of zero or less are no goods to hand over: of quantities 3, 0 and -1, only the 3 gets on
  // the note. A sale with none above zero is refused before a number is taken.
  const renglones = venta.renglones.filter((r) => r.cantidad > 0);
  if (renglones.length === 0) throw new ErrorUsuario('La venta no tiene nada para entregar.');
  return transaccion(db, () => {
    const { id, numero } = anotarRemito(
      db,
      { ventaId, cliente: venta.cliente, obraId: null, direccion: null },
      datos,
      usuarioId,
    );
    for (const renglon of renglones) anotarRenglonDeRemito(db, id, renglon);
    const descripcion = `Hizo el remito N.º ${numero} de la venta N.º ${venta.numero}`;
    registrar(db, { usuarioId, accion: 'crear', entidad: 'remito_venta', entidadId: id, descripcion });
    return obtenerRemito(db, id);
  });
}

/**
 * An address in `datos` wins over the caller's. The number is taken before the insert, so call
 * this inside the transaction that also writes the lines.
 */
export function anotarRemito(
  db: Base,
  { ventaId, obraId, cliente, direccion }: Pick<Remito, 'ventaId' | 'obraId' | 'cliente' | 'direccion'>,
  datos: Campos,
  usuarioId: number,
): { id: number; numero: number } {
  const numero = siguienteNumero(db, 'remitos');
  const { id } = ejecutar(
    db,
    sql`INSERT INTO remitos (numero, fecha, obra_id, venta_id, cliente, direccion, recibe, notas, usuario_id)
        VALUES (${numero}, ${new Date().toISOString()}, ${obraId}, ${ventaId}, ${cliente},
                ${textoOpcional(datos.direccion, 160) ?? direccion}, ${textoOpcional(datos.recibe, 80)},
                ${textoOpcional(datos.notas, 300)}, ${usuarioId})`,
  );
  return { id, numero };
}

/**
 * Without `deLaObra` the three columns of a work stay null. With it, a faltaDespues of 0 is stored
 * as 0, not null: nothing is left to deliver, which differs from a plain sale's line. An empty
 * list of movements is likewise stored as [].
 */
export function anotarRenglonDeRemito(
  db: Base,
  remitoId: number,
  { nombre, unidad, cantidad }: Omit<RenglonDeRemito, 'faltaDespues'>,
  deLaObra?: { obraItemId: number; faltaDespues: number; movimientos: readonly Salida[] },
): void {
  ejecutar(
    db,
    sql`INSERT INTO remito_items (remito_id, obra_item_id, nombre, unidad, cantidad, falta_despues, movimientos)
        VALUES (${remitoId}, ${deLaObra?.obraItemId ?? null}, ${nombre}, ${unidad}, ${cantidad},
                ${deLaObra?.faltaDespues ?? null}, ${deLaObra ? JSON.stringify(deLaObra.movimientos) : null})`,
  );
}
