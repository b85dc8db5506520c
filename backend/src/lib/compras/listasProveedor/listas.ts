/*
 * Keeps what a supplier sends as one row in proveedor_listas plus its lines in
 * proveedor_lista_items, and sums up each supplier's newest list. guardarLista takes rows from a
 * spreadsheet analysis or from a reading, pairs them with the costs of the list before, and writes
 * everything in one transaction. It and listarListas both end in resumir, which gets the counts of
 * a list from cuantosCambios. The work is done by generators that yield between steps, but never
 * inside the transaction, whose callback is a plain function.
 */
import { esDia, normalizarBusqueda } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, ejecutar, filas, type Sql, sql, transaccion } from '../../../db/sql.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { recorrer, type Trabajo } from '../../nucleo/trabajo.ts';
import {
  guardarFormato,
  proveedorValido,
  type RenglonResuelto,
  renglonesDeAnalisis,
} from '../importacionCompras/analisis.ts';
import { renglonesDeLectura } from '../importacionCompras/lectura.ts';
import { cuantosCambios } from './aplicar.ts';
import { listaVigente, VIGENTES } from './tablas.ts';

/** The price lists and quotes that suppliers send, kept whole. */

export interface ResumenLista {
  proveedorId: number;
  proveedor: string;
  /** null while the supplier has none. */
  listaId: number | null;
  fecha: string | null;
  archivo: string | null;
  renglones: number;
  unidos: number;
  aplicada: string | null;
  tipo: 'lista' | 'presupuesto';
  valeHasta: string | null;
  /** Products whose cost or price it would change. */
  aRevisar: number;
}

/** Every supplier, those with a list first. */
export function listarListas(db: Base): Trabajo<ResumenLista[]> {
  // Inactive suppliers are left out here, while resumenDe asks by id alone and so answers for an
  // inactive one too.
  return resumir(db, sql`pr.activo = 1`);
}

/** `datos` is {id (of an analysis or a reading), origen, mapeo, sumarIva, decimales, restarDescuento, tipo, valeHasta}. */
export function* guardarLista(db: Base, datos: Campos, autorId: number): Trabajo<ResumenLista> {
  // Anything other than 'lectura' counts as a spreadsheet, a missing value included.
  const origen = datos.origen === 'lectura' ? 'lectura' : 'planilla';
  const planilla = origen === 'planilla' ? yield* renglonesDeAnalisis(db, datos) : undefined;
  const { proveedorId, archivo, renglones } =
    planilla ?? (yield* renglonesDeLectura(db, datos.id, datos.sumarIva));
  if (renglones.length === 0) {
    throw new ErrorUsuario('La lista no tiene renglones con precio.', 'Revisá qué columna es el precio.');
  }
  // This has to run before the insert below: from then on listaVigente gives the new list, and its
  // rows would be compared with themselves.
  const anteriores = yield* costosAnteriores(db, proveedorId);

  transaccion(db, () => {
    const { nombre } = proveedorValido(db, proveedorId);
    const esPresupuesto = datos.tipo === 'presupuesto';
    // Only a quote with a proper day gets vale_hasta; otherwise it stays null, which paraComparar
    // reads as '~', later than any date, so such a quote doesn't expire.
    const { id } = ejecutar(
      db,
      sql`INSERT INTO proveedor_listas
            (proveedor_id, fecha, archivo, origen, sumar_iva, renglones, usuario_id, tipo, vale_hasta)
          VALUES
            (${proveedorId}, ${new Date().toISOString()}, ${archivo.slice(0, 160)}, ${origen},
             ${Number(datos.sumarIva === true)}, ${renglones.length}, ${autorId},
             ${esPresupuesto ? 'presupuesto' : 'lista'},
             ${esPresupuesto && esDia(datos.valeHasta) ? datos.valeHasta : null})`,
    );
    for (const renglon of renglones) {
      // A row that the list before didn't have gets null and not 0, so it doesn't pass for a
      // change of cost.
      insertarRenglon(db, id, proveedorId, renglon, anteriores.get(claveRenglon(renglon)) ?? null);
    }
    // Only a spreadsheet has titles and a mapping to remember; with a reading `planilla` is
    // undefined.
    if (planilla)
      guardarFormato(db, proveedorId, planilla.titulos, planilla.mapeo, datos.sumarIva, { lista: true });
    const unidos = renglones.filter((r) => r.articulo ?? r.entero).length;
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'lista_proveedor',
      entidadId: id,
      descripcion: `Importó ${esPresupuesto ? 'el presupuesto' : 'la lista de precios'} de ${nombre}: ${renglones.length} renglones, ${unidos} reconocidos`,
    });
  });
  yield;
  return yield* resumenDe(db, proveedorId);
}

/**
 * What identifies a row from one list to the next. The code wins where there is one, and the
 * prefixes keep the code "10" (c:10) apart from a description "10" (d:10).
 */
interface Escrito {
  codigoProveedor: string | null;
  descripcion: string;
}

/** Pairs a row with the same one of the list before. */
const claveRenglon = ({ codigoProveedor, descripcion }: Escrito) =>
  codigoProveedor ? `c:${codigoProveedor}` : `d:${normalizarBusqueda(descripcion)}`;

/**
 * Walks the newest list by ascending id, a page at a time. When a key repeats, the later row wins:
 * "A1" at 100 and then at 120 leaves 120. A supplier without a list gives an empty map.
 */
function* costosAnteriores(db: Base, proveedorId: number): Trabajo<Map<string, number>> {
  const listaId = listaVigente(db, proveedorId) ?? 0;
  const costos = new Map<string, number>();
  yield* recorrer(
    (ultimo, cuantas) =>
      filas<Escrito & { id: number; costo: number }>(
        db,
        sql`SELECT id, codigo_proveedor AS codigoProveedor, descripcion, costo_centavos AS costo
            FROM proveedor_lista_items WHERE lista_id = ${listaId} AND id > ${ultimo} ORDER BY id LIMIT ${cuantas}`,
      ),
    (renglon) => costos.set(claveRenglon(renglon), renglon.costo),
  );
  return costos;
}

function insertarRenglon(
  db: Base,
  listaId: number,
  proveedorId: number,
  renglon: RenglonResuelto,
  costoAnterior: number | null,
): void {
  const { fila, codigoProveedor, codigoBarras, descripcion, entero } = renglon;
  const articulo = renglon.articulo ?? entero;
  // conLasPalabras looks for its words inside this text, and it normalises them with the same
  // function; the two have to stay alike or searches stop matching.
  const busqueda = normalizarBusqueda([descripcion, codigoProveedor, codigoBarras].filter(Boolean).join(' '));
  // An unrecognised row is stored with multiplier 1 and no article, the same state in which
  // separar leaves a row.
  ejecutar(
    db,
    sql`INSERT INTO proveedor_lista_items
          (lista_id, proveedor_id, fila, codigo_proveedor, codigo_barras, descripcion, busqueda, costo_centavos,
           costo_anterior_centavos, variante_id, sin_talle, multiplicador, como, sugerido_centavos,
           por_kilo)
        VALUES
          (${listaId}, ${proveedorId}, ${fila}, ${codigoProveedor}, ${codigoBarras}, ${descripcion}, ${busqueda},
           ${renglon.costoCentavos}, ${costoAnterior}, ${articulo?.varianteId ?? null}, ${Number(entero !== undefined)},
           ${articulo ? renglon.multiplicador : 1}, ${articulo?.como ?? null}, ${renglon.sugeridoCentavos ?? null},
           ${Number(renglon.porKilo === true)})`,
  );
}

function* resumenDe(db: Base, proveedorId: number): Trabajo<ResumenLista> {
  const [resumen] = yield* resumir(db, sql`pr.id = ${proveedorId}`);
  if (!resumen) throw new Error(`No existe el proveedor ${proveedorId}`);
  return resumen;
}

/**
 * VIGENTES filters inside the joined subquery, so a supplier without a list keeps its row, with
 * nulls. Outside, in the WHERE, it would drop that supplier. `l.id IS NULL` is 0 for those with a
 * list, which puts them first.
 */
function* resumir(db: Base, cuales: Sql): Trabajo<ResumenLista[]> {
  const listas = filas<Omit<ResumenLista, 'unidos' | 'aRevisar'>>(
    db,
    sql`SELECT pr.id AS proveedorId, pr.nombre AS proveedor, l.id AS listaId, l.fecha, l.archivo,
               COALESCE(l.renglones, 0) AS renglones, l.aplicada, COALESCE(l.tipo, 'lista') AS tipo,
               l.vale_hasta AS valeHasta
        FROM proveedores pr
        LEFT JOIN (SELECT * FROM proveedor_listas l WHERE ${VIGENTES}) l ON l.proveedor_id = pr.id
        WHERE ${cuales} ORDER BY l.id IS NULL, ${alfabetico(sql`pr.nombre`)}, pr.id`,
  );
  const resumenes: ResumenLista[] = [];
  for (const lista of listas) {
    const cuentas =
      lista.listaId === null ? { unidos: 0, aRevisar: 0 } : yield* cuantosCambios(db, lista.listaId);
    resumenes.push({ ...lista, ...cuentas });
    yield;
  }
  return resumenes;
}
