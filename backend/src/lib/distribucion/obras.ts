/*
 * Follows a work from its sale to its last delivery, keeping what was delivered of each line and
 * the state that results. A sale creates the work with a copy of its lines; deliveries then write
 * a note, move the stock and raise `entregada`, and annulling a note reverses those steps from
 * what the note stored. Cancelled quantities are not kept on the work's lines but worked out from
 * the sale lines that returned them. The work's state is therefore derived again after deliveries,
 * reversals and changes to related sales. The functions that serve the sales side open no
 * transaction here, so their writes belong to the caller's.
 */
import { redondear } from '#shared/formato.ts';
import { type EstadoObra, TOPE_DE_OBRAS } from '#shared/obras.ts';
import { type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, fila, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import { type Salida, salidasDeStock } from '../catalogo/salidas.ts';
import { type Causa, moverStock } from '../catalogo/stock.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, cantidadDe, idDe, listaDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { canceladoDe, devueltoDe } from '../ventas/renglones.ts';
import { multiplicar } from '../ventas/salidas.ts';
import type { Obra as DatosObra, ObraDeVenta, RenglonDeObra } from '../ventas/vecinos.ts';
import {
  anotarRemito,
  anotarRenglonDeRemito,
  listarRemitos,
  obtenerRemito,
  type Remito,
  type ResumenRemito,
} from './remitos.ts';

/** Building works: everything is sold and charged at once, and leaves the stock with each delivery. */

export interface ResumenObra {
  id: number;
  nombre: string;
  estado: EstadoObra;
  fecha: string;
  cliente: string | null;
  ventaId: number;
  ventaNumero: number;
  /**
   * Includes the surcharge, so it is what the customer was charged and not just the price of the
   * goods.
   */
  totalCentavos: number;
  /** From 0 to 1. */
  avance: number;
  /**
   * Annulled notes don't count; null when no valid one is left.
   */
  ultimaEntrega: string | null;
}

interface ItemDeObra {
  id: number;
  varianteId: number;
  nombre: string;
  unidad: Unidad;
  cantidad: number;
  /**
   * Sum of the notes in force. Goods that come back later in an exchange don't lower it; annulling
   * a note does.
   */
  entregada: number;
  /** What was cancelled before it was delivered, and given back. */
  cancelada: number;
  /**
   * Not stored: sold less delivered less cancelled, never below zero.
   */
  falta: number;
}

export interface Obra extends ResumenObra {
  clienteId: number | null;
  direccion: string | null;
  notas: string | null;
  items: ItemDeObra[];
  remitos: ResumenRemito[];
}

/** Newest first; the open ones, unless another state is asked for. */
export function listarObras(db: Base, estado?: unknown): ResumenObra[] {
  // Any other value, even an unknown one, falls back to the open works.
  const cual = estado === 'entregada' || estado === 'anulada' ? estado : 'abierta';
  return filas(
    db,
    sql`SELECT ${RESUMEN} FROM obras o JOIN ventas v ON v.id = o.venta_id
        WHERE o.estado = ${cual} ORDER BY o.id DESC LIMIT ${TOPE_DE_OBRAS}`,
  );
}

export function obtenerObra(db: Base, id: number): Obra {
  const obra = fila<Omit<Obra, 'items' | 'remitos'>>(
    db,
    sql`SELECT ${RESUMEN}, v.cliente_id AS clienteId, o.direccion, o.notas
        FROM obras o JOIN ventas v ON v.id = o.venta_id WHERE o.id = ${id}`,
  );
  if (!obra) throw noEncontrado('esa obra');
  const items = filas<Omit<ItemDeObra, 'falta'>>(
    db,
    sql`SELECT id, variante_id AS varianteId, nombre, unidad, cantidad, entregada, ${CANCELADA} AS cancelada
        FROM obra_items o WHERE obra_id = ${id} ORDER BY id`,
  ).map((i) => ({
    ...i,
    unidad: unidadDe(i.unidad),
    falta: Math.max(0, redondear(i.cantidad - i.entregada - i.cancelada)),
  }));
  return { ...obra, items, remitos: listarRemitos(db, sql`r.obra_id = ${id}`) };
}

/** Of a work's line `o`. */
const CANCELADA = canceladoDe(sql`o.venta_item_id`);

/**
 * Needs the work as `o` and its sale as `v`. Inside the progress subquery `o` is a work line
 * instead, which is what CANCELADA expects. Progress adds up quantities whatever their unit: 3
 * packs and 2 kilos out of 4 and 6 give 0.5. When everything was cancelled the divisor is 0,
 * SQLite yields NULL and COALESCE turns it into 0. CANCELADA must be declared first, since this is
 * built when the module loads.
 */
const RESUMEN = sql`
  o.id, o.nombre, o.estado, o.creado AS fecha, v.cliente, v.id AS ventaId, v.numero AS ventaNumero,
  v.total_centavos + v.recargo_centavos AS totalCentavos,
  (SELECT COALESCE(SUM(MIN(entregada, cantidad)) / SUM(cantidad - cancelada), 0)
   FROM (SELECT o.*, ${CANCELADA} AS cancelada FROM obra_items o) WHERE obra_id = o.id) AS avance,
  (SELECT MAX(fecha) FROM remitos WHERE obra_id = o.id AND anulado IS NULL) AS ultimaEntrega`;

// --- Deliveries ----------------------------------------------------------------------------------

/** `datos` is {items: [{obraItemId, cantidad}], direccion, recibe, notas}. */
export function entregarObra(
  db: Base,
  id: number,
  datos: Campos,
  usuarioId: number,
): { remito: Remito; obra: Obra } {
  // The pending quantities are read and lowered in one transaction, so a failure halfway leaves no
  // note, stock movement or delivered quantity behind.
  return transaccion(db, () => {
    const obra = obtenerObra(db, id);
    if (obra.estado === 'anulada') {
      // A work also ends up annulled when all of it was cancelled while its sale still stands; the
      // cancelled lines tell the two cases apart.
      const seCancelo = obra.items.some((i) => i.cancelada > 0);
      throw new ErrorUsuario(seCancelo ? 'Esta obra se canceló.' : 'La venta de esta obra está anulada.');
    }
    const entrega = leerEntrega(obra, datos.items);
    // Written before the lines because its id and number go into the stock movements and the
    // note's lines.
    const remito = anotarRemito(db, { ...obra, obraId: id }, datos, usuarioId);
    const causa: Causa = {
      tipo: 'venta',
      motivo: `Entrega de la obra ${obra.nombre} (remito N.º ${remito.numero})`,
      usuarioId,
      referencia: `remito:${remito.id}`,
    };
    for (const [item, cantidad] of entrega) {
      // Resolves the line into the variants that really leave, by today's catalogue: 3 packs of 12
      // become 36 units. The same list is stored with the note's line, so a reversal doesn't
      // depend on the catalogue.
      const movimientos = salidasDeStock(db, item.varianteId, cantidad);
      for (const s of movimientos) moverStock(db, s.varianteId, -s.cantidad, causa);
      sumarEntregado(db, item.id, cantidad);
      // `item.falta` was read before the delivery, and each line comes up once here, so one
      // subtraction is enough: 6 pending less 2 leaves 4.
      const deLaObra = { obraItemId: item.id, faltaDespues: redondear(item.falta - cantidad), movimientos };
      anotarRenglonDeRemito(db, remito.id, { ...item, cantidad }, deLaObra);
    }
    actualizarEstado(db, id);
    const descripcion = `Entregó parte de la obra ${obra.nombre}: remito N.º ${remito.numero}`;
    registrar(db, { usuarioId, accion: 'crear', entidad: 'remito', entidadId: remito.id, descripcion });
    return { remito: obtenerRemito(db, remito.id), obra: obtenerObra(db, id) };
  });
}

/** How much of each line goes; one that is named twice goes once, with the sum. */
function leerEntrega({ items }: Obra, indicados: unknown): Map<ItemDeObra, number> {
  // Keyed by the line object itself, which works because `find` returns the same object for a
  // repeated id.
  const entrega = new Map<ItemDeObra, number>();
  for (const indicado of listaDe(indicados)) {
    const item = items.find((i) => i.id === idDe(indicado.obraItemId));
    const cantidad = cantidadDe(indicado.cantidad);
    // Unknown lines and quantities of zero are skipped without an error; the check for an empty
    // delivery catches the case where nothing remains.
    if (item && cantidad > 0) entrega.set(item, redondear((entrega.get(item) ?? 0) + cantidad));
  }
  // Checked only after adding up, or 3 and 2 of a line with 4 pending would each pass.
  for (const [{ nombre, unidad, falta }, cantidad] of entrega) {
    if (cantidad > falta) throw new ErrorUsuario(`De ${nombre} quedan por entregar ${falta}.`);
    if (unidad === 'u' && !Number.isInteger(cantidad))
      throw new ErrorUsuario(`${nombre} se entrega por unidad.`);
  }
  if (entrega.size === 0) {
    throw new ErrorUsuario(
      'Elegí qué se entrega.',
      'Poné la cantidad de cada cosa que se lleva en esta entrega.',
    );
  }
  return entrega;
}

/** Of a work or of a plain sale. There is no way back from it. */
export function anularRemito(db: Base, id: number, usuarioId: number): Remito {
  return transaccion(db, () => {
    // `obra` is null for a plain sale's note, which shortens the description.
    const { numero, obra } = devolverRemito(db, id, usuarioId);
    const descripcion = `Anuló el remito N.º ${numero}${obra === null ? '' : ` de la obra ${obra}`}`;
    registrar(db, { usuarioId, accion: 'modificar', entidad: 'remito_anulado', entidadId: id, descripcion });
    return obtenerRemito(db, id);
  });
}

export const deshacerRemito: Deshacedor = (db, { entidadId }, quien) => {
  // Shares the reversal with anularRemito but adds no audit entry of its own.
  devolverRemito(db, idDe(entidadId), quien);
  return undefined;
};

/** Puts back what the note took, as the note recorded it: the catalogue may have changed since. */
function devolverRemito(db: Base, id: number, usuarioId: number): Remito {
  const remito = obtenerRemito(db, id);
  if (remito.anulado) throw new ErrorUsuario('Ese remito ya está anulado.');
  // The inner join leaves out lines with no work line, so a plain sale's note moves no stock.
  // `enLaObra` is what was delivered and hasn't come back; cancelled goods are added because the
  // returned total includes them. With 2 delivered and 1 returned it is 1, too little to annul a
  // note of 2.
  const renglones = filas<{ itemId: number; cantidad: number; movimientos: string; enLaObra: number }>(
    db,
    sql`SELECT o.id AS itemId, r.cantidad, r.movimientos,
               ROUND(o.entregada + ${CANCELADA} - ${devueltoDe(sql`o.venta_item_id`)}, 3) AS enLaObra
        FROM remito_items r JOIN obra_items o ON o.id = r.obra_item_id WHERE r.remito_id = ${id} ORDER BY r.id`,
  );
  const motivo = `Anulación del remito N.º ${remito.numero}`;
  const causa: Causa = { tipo: 'devolucion', motivo, usuarioId, referencia: `remito:${id}` };
  for (const { itemId, cantidad, movimientos, enLaObra } of renglones) {
    // Earlier lines may already have moved stock when this throws, so the reversal relies on
    // running inside a transaction.
    if (cantidad > enLaObra) throw new ErrorUsuario('Parte de este remito ya volvió en un cambio.');
    for (const s of salidasAnotadas(movimientos)) moverStock(db, s.varianteId, s.cantidad, causa);
    sumarEntregado(db, itemId, -cantidad);
  }
  ejecutar(db, sql`UPDATE remitos SET anulado = ${new Date().toISOString()} WHERE id = ${id}`);
  // Comes after the quantities are lowered, since the state is worked out from them; a delivered
  // work can become open again.
  if (remito.obraId !== null) actualizarEstado(db, remito.obraId);
  return remito;
}

const salidasAnotadas = (movimientos: string): Salida[] => JSON.parse(movimientos);

function sumarEntregado(db: Base, itemId: number, cantidad: number): void {
  // Takes a negative quantity to reverse a delivery. Rounding to three decimals keeps fractions of
  // a kilo from drifting.
  ejecutar(
    db,
    sql`UPDATE obra_items SET entregada = MAX(0, ROUND(entregada + ${cantidad}, 3)) WHERE id = ${itemId}`,
  );
}

/** A work ends with what is delivered, and with what is cancelled. */
function actualizarEstado(db: Base, id: number): void {
  const algun = (cual: Sql) => sql`EXISTS (SELECT 1 FROM obra_items o WHERE obra_id = ${id} AND ${cual})`;
  // The order of the cases matters. An annulled sale wins over everything; then any line not yet
  // covered keeps the work open, with half a thousandth of slack for rounding. Once all are
  // covered, one delivery is enough for 'entregada': 2 kilos delivered and 4 cancelled of 6
  // qualify. If nothing was delivered, everything was cancelled and the work is annulled.
  ejecutar(
    db,
    sql`UPDATE obras SET estado = CASE
          WHEN (SELECT estado FROM ventas WHERE id = venta_id) = 'anulada' THEN 'anulada'
          WHEN ${algun(sql`entregada + ${CANCELADA} < cantidad - 0.0005`)} THEN 'abierta'
          WHEN ${algun(sql`entregada > 0`)} THEN 'entregada'
          ELSE 'anulada' END
        WHERE id = ${id}`,
  );
}

// --- As a sale's neighbour -----------------------------------------------------------------------

export function validarObra(valor: unknown): DatosObra {
  const datos = campos(valor);
  const nombre = textoOpcional(datos.nombre, 80);
  // A name made only of spaces counts as missing.
  if (!nombre)
    throw new ErrorUsuario(
      'Escribí el nombre de la obra.',
      'Por ejemplo, la dirección o el apellido del cliente.',
    );
  return { nombre, direccion: textoOpcional(datos.direccion, 160) };
}

export function crearObra(
  db: Base,
  ventaId: number,
  { nombre, direccion }: DatosObra,
  renglones: readonly RenglonDeObra[],
  usuarioId: number,
): number {
  if (renglones.length === 0) throw new ErrorUsuario('La obra no tiene nada para entregar.');
  const { id } = ejecutar(
    db,
    sql`INSERT INTO obras (venta_id, nombre, direccion, creado, usuario_id)
        VALUES (${ventaId}, ${nombre}, ${direccion}, ${new Date().toISOString()}, ${usuarioId})`,
  );
  // Name, unit and quantity are copied, so the work keeps them as sold. Reads sort by id, so the
  // order of insertion is the order shown.
  for (const r of renglones) {
    ejecutar(
      db,
      sql`INSERT INTO obra_items (obra_id, venta_item_id, variante_id, nombre, unidad, cantidad)
          VALUES (${id}, ${r.itemId}, ${r.varianteId}, ${r.nombre}, ${r.unidad}, ${r.cantidad})`,
    );
  }
  return id;
}

export function controlarSinEntregas(db: Base, ventaId: number): void {
  // Only notes in force of the work block the annulment; once they are annulled the goods are back
  // in stock and the sale can go.
  if (
    dato(
      db,
      sql`SELECT 1 FROM remitos WHERE venta_id = ${ventaId} AND obra_id IS NOT NULL AND anulado IS NULL`,
    )
  ) {
    throw new ErrorUsuario(
      'Esta obra ya tiene entregas.',
      'Primero anulá sus remitos en Obras; después se puede anular la venta.',
    );
  }
}

export function actualizarObras(db: Base, ventaId: number): void {
  // A sale can touch works in two ways: as the one that sold the work, or as a later one whose
  // lines cancel undelivered goods of it. Both kinds are gathered, so the sale's changes must
  // already be written when this runs.
  const obras = columna<number>(
    db,
    sql`SELECT id FROM obras WHERE venta_id = ${ventaId}
        UNION
        SELECT o.obra_id FROM venta_items d JOIN obra_items o ON o.venta_item_id = d.devuelve_item_id
        WHERE d.venta_id = ${ventaId} AND d.sin_entregar = 1`,
  );
  const deMas = sql`SELECT 1 FROM obra_items o
    WHERE obra_id IN ${conjunto(obras)} AND entregada + ${CANCELADA} > cantidad + 0.0005`;
  // Catches a cancellation restored after its goods were delivered: 1 delivered plus 4 cancelled
  // exceeds the 4 sold. The slack matches the one used for the state.
  if (dato(db, deMas) !== undefined) {
    throw new ErrorUsuario('No se puede deshacer: lo que se había cancelado de la obra ya se entregó.');
  }
  for (const id of obras) actualizarEstado(db, id);
}

/** What the notes took for the next so many of a sold line to come back, the oldest note first. */
export function salidasEntregadas(db: Base, ventaItemId: number, cuantas: number): Salida[] | undefined {
  const entregas = filas<{ cantidad: number; movimientos: string }>(
    db,
    sql`SELECT ri.cantidad, ri.movimientos FROM venta_items i
        JOIN remitos r ON r.venta_id = i.venta_id JOIN remito_items ri ON ri.remito_id = r.id
        JOIN obra_items o ON o.id = ri.obra_item_id AND o.venta_item_id = i.id
        WHERE i.id = ${ventaItemId} AND r.anulado IS NULL ORDER BY r.id`,
  );
  // Undefined tells the caller that no note in force covers this line, which differs from an empty
  // list.
  if (entregas.length === 0) return undefined;
  // How many delivered ones had come back before; cancelled ones are subtracted because they never
  // left. The return being worked out must not be recorded yet, or its own units would be skipped.
  let desde = dato<number>(db, sql`SELECT ${devueltoDe(ventaItemId)} - ${canceladoDe(ventaItemId)}`) ?? 0;
  return entregas.flatMap(({ cantidad, movimientos }) => {
    // Overlap of this note with the stretch that comes back, measured from the note's start. With
    // notes of 2 and 1 packs, 1 already back and 2 more coming, `desde` is 1 and the first note
    // gives min(3, 2) - 1 = 1. It then drops to -1, and the second gives min(1, 1) - 0 = 1. Each
    // share scales the recorded movements, so half of 24 units is 12.
    const suyas = Math.min(desde + cuantas, cantidad) - Math.max(desde, 0);
    desde -= cantidad;
    return suyas > 0 ? multiplicar(salidasAnotadas(movimientos), suyas / cantidad) : [];
  });
}

export function obrasDeVentas(db: Base, ventaIds: readonly number[]): ReadonlyMap<number, ObraDeVenta> {
  const obras = filas<ObraDeVenta & { ventaId: number }>(
    db,
    sql`SELECT venta_id AS ventaId, id, nombre, estado FROM obras WHERE venta_id IN ${conjunto(ventaIds)} ORDER BY id`,
  );
  // Sales without a work have no entry in the map.
  return new Map(obras.map(({ ventaId, ...obra }) => [ventaId, obra]));
}
