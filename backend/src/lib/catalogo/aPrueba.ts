/*
 * Keeps the garments customers take home on trial, from going out until each one is returned,
 * bought or annulled. Each garment has its own state, and a trial's `cerrada` is worked out again
 * from those states by `cerrarSiCorresponde` whenever they change. Stock moves when garments go
 * out, when they come back and when either is undone, but not on a purchase. Changes made here by
 * people are registered with the data that the `deshacer...` functions at the end need to reverse
 * them. Sales use `itemAfuera`, `venderItemDePrueba` and the pair around `volverAPrueba` instead,
 * which register nothing themselves.
 */
import { cuantos, haceDias, nombrePersona, texto } from '#shared/formato.ts';
import { etiquetaVariante } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, dato, ejecutar, fila, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  decimalDe,
  estaVacio,
  idDe,
  leerDecimal,
  leerEntero,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { type Causa, cantidad, leerStock, moverStock } from './stock.ts';
import { nombreVariante, PRECIO } from './variantes.ts';

/**
 * Garments that customers take home to try on. They leave the stock at once, so a bought one moves none.
 * A trial is closed exactly when none of its garments is out.
 */

type EstadoPrenda = 'afuera' | 'devuelta' | 'vendida' | 'anulada';

export interface PrendaAPrueba {
  id: number;
  varianteId: number;
  productoId: number;
  nombre: string;
  cantidad: number;
  /**
   * Not stored with the trial: `leerPruebas` works it out on every read, so it can change while
   * the garment is out.
   */
  precioCentavos: number;
  estado: EstadoPrenda;
}

interface FilaPrueba {
  id: number;
  cliente: string;
  telefono: string | null;
  /**
   * This and the other instants written here are ISO strings in UTC, so comparing them as text, as
   * the queries do, compares them in time.
   */
  sale: string;
  vence: string;
  cerrada: string | null;
  notas: string | null;
  usuario_id: number | null;
}

export interface Prueba extends FilaPrueba {
  /**
   * Worked out on reading against the current time. A closed trial is not overdue, however late it
   * was closed.
   */
  vencida: boolean;
  items: PrendaAPrueba[];
}

/** `datos` is {cliente, telefono, horas, items: [{varianteId, cantidad}], notas}. */
export function crearPrueba(db: Base, datos: Campos, autorId: number): Prueba {
  const cliente = nombrePersona(datos.cliente);
  if (cliente.length < 3) {
    throw new ErrorUsuario('Escribí el nombre del cliente.', 'Nombre y apellido, así lo encontrás después.');
  }
  const plazo = estaVacio(datos.horas) ? horasPorDefecto(db) : leerDecimal(datos.horas, ...PLAZO);
  // Reads and checks the whole list before the transaction opens, so malformed input is refused
  // before anything is written.
  const prendas = leerPrendas(db, datos.items);
  const sale = new Date();

  return transaccion(db, () => {
    const { id } = ejecutar(
      db,
      sql`INSERT INTO pruebas (cliente, telefono, sale, vence, notas, usuario_id)
          VALUES (${cliente}, ${textoOpcional(datos.telefono, 40)}, ${sale.toISOString()},
                  ${masHoras(sale, plazo)}, ${textoOpcional(datos.notas, 300)}, ${autorId})`,
    );
    const motivo = `A prueba: ${cliente}`;
    const causa: Causa = { tipo: 'prueba', motivo, usuarioId: autorId, referencia: `prueba:${id}` };
    for (const prenda of prendas) {
      // Must run inside the loop, after the garments before it have left the stock. With 3 in
      // stock and two lines of 2 of the same variant, the first leaves 1 and the second is
      // refused.
      verificarStock(db, prenda);
      ejecutar(
        db,
        sql`INSERT INTO prueba_items (prueba_id, variante_id, cantidad)
            VALUES (${id}, ${prenda.varianteId}, ${prenda.lleva})`,
      );
      moverStock(db, prenda.varianteId, -prenda.lleva, causa);
    }
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'prueba',
      entidadId: id,
      descripcion: `${cliente} se llevó ${cuantos(prendas.length, 'prenda')} a prueba`,
      antes: { pruebaId: id },
    });
    return leerPrueba(db, id);
  });
}

/** The garment came back, or the customer bought it without passing by the till. */
export function resolverItem(db: Base, itemId: number, estado: unknown, autorId: number): Prueba {
  if (estado !== 'devuelta' && estado !== 'vendida') {
    throw new ErrorUsuario('Elegí si la prenda volvió o si la compró.');
  }
  return transaccion(db, () => {
    const item = leerItem(db, itemId);
    if (!item) throw noEncontrado('esa prenda');
    // Without this a garment could come back twice and add its quantity to the stock twice.
    if (item.estado !== 'afuera') throw new ErrorUsuario('Esa prenda ya se cerró.');
    const { pruebaId, varianteId, cliente } = item;
    cambiarEstado(db, item, estado);
    if (estado === 'devuelta') {
      moverStock(db, varianteId, item.cantidad, {
        tipo: 'vuelve_prueba',
        motivo: `Volvió de prueba: ${cliente}`,
        usuarioId: autorId,
        referencia: `prueba:${pruebaId}`,
      });
    }
    const { etiqueta } = nombreVariante(db, varianteId);
    // `antes.estado` holds the state just set, not the earlier one, which was 'afuera'.
    // `deshacerItemPrueba` uses it to see that the garment hasn't changed since, and to know
    // whether stock must leave again.
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'prueba_item',
      entidadId: itemId,
      descripcion:
        estado === 'devuelta'
          ? `${etiqueta} volvió de prueba (${cliente})`
          : `${cliente} compró ${etiqueta}, que tenía a prueba`,
      antes: { itemId, estado },
    });
    return leerPrueba(db, pruebaId);
  });
}

export function extenderPrueba(db: Base, id: number, horas: unknown, autorId: number): Prueba {
  const plazo = leerDecimal(horas, ...PLAZO);
  return transaccion(db, () => {
    const { cliente, vence, cerrada } = leerPrueba(db, id);
    if (cerrada !== null) throw new ErrorUsuario('Esa salida ya está cerrada.');
    // Counts from whichever is later, now or the current deadline. With 10 hours left, 24 more
    // give 34 from now; when it is already overdue, they give 24 from now.
    const desde = new Date(Math.max(Date.now(), Date.parse(vence)));
    const nuevo = masHoras(desde, plazo);
    ejecutar(db, sql`UPDATE pruebas SET vence = ${nuevo} WHERE id = ${id}`);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'prueba_plazo',
      entidadId: id,
      descripcion: `Le dio más tiempo a ${cliente} para devolver las prendas a prueba`,
      antes: { pruebaId: id, vence, nuevo },
    });
    return leerPrueba(db, id);
  });
}

/**
 * Open trials come with the earliest deadline first, so overdue ones lead. Closed ones are limited
 * to the last 30 days and to 100 rows.
 */
export function listarPruebas(db: Base): { abiertas: Prueba[]; cerradas: Prueba[] } {
  const haceUnMes = haceDias(30);
  return {
    abiertas: leerPruebas(db, sql`WHERE cerrada IS NULL ORDER BY vence, id`),
    cerradas: leerPruebas(db, sql`WHERE cerrada >= ${haceUnMes} ORDER BY cerrada DESC, id DESC LIMIT 100`),
  };
}

export function leerPrueba(db: Base, id: number): Prueba {
  const [prueba] = leerPruebas(db, sql`WHERE id = ${id}`);
  if (!prueba) throw noEncontrado('esa salida a prueba');
  return prueba;
}

/**
 * Follows the same rule as `vencida` in `leerPruebas`; change both together, or the count and the
 * list will disagree.
 */
export function contarVencidas(db: Base): number {
  const ahora = new Date().toISOString();
  return dato<number>(db, sql`SELECT COUNT(*) FROM pruebas WHERE cerrada IS NULL AND vence < ${ahora}`) ?? 0;
}

export function horasPorDefecto(db: Base): number {
  const guardadas = leerAjuste(db, 'prueba_horas');
  // A setting that is missing, not a number or below 1 gives way to 48 hours.
  return typeof guardadas === 'number' && guardadas >= 1 ? guardadas : 48;
}

export function guardarHoras(db: Base, valor: unknown): number {
  // The default must be a whole number of hours, while the term given for a single trial is read
  // as a decimal.
  const horas = leerEntero(valor, ...PLAZO);
  guardarAjuste(db, 'prueba_horas', horas);
  return horas;
}

/** Charges a garment that is out, inside the sale's transaction. */
export function venderItemDePrueba(
  db: Base,
  itemId: number,
  varianteId: number,
  cuantas: number,
  instante: string,
): void {
  // `itemAfuera` throws before anything is written if the line doesn't match. The sale's
  // `instante` is kept as the moment the garment was settled and, if it was the last one out, as
  // the moment the trial closed.
  cambiarEstado(db, itemAfuera(db, itemId, varianteId, cuantas), 'vendida', instante);
}

/**
 * The garment that a sale's line charges. The line must be for exactly what went out: it moves no stock, so any other
 * quantity would make garments appear or vanish.
 */
export function itemAfuera(db: Base, itemId: number, varianteId: number, cuantas: number): Item {
  const item = leerItem(db, itemId);
  // An item that doesn't exist fails the first comparison and goes on to the error. The quantity
  // must be equal, not merely enough: a line for 1 can't charge a garment of 1.1.
  if (item?.estado === 'afuera' && item.varianteId === varianteId && item.cantidad === cuantas) return item;
  throw new ErrorUsuario(
    `${nombreVariante(db, varianteId).etiqueta} ya no figura como prenda a prueba.`,
    QUE_HACER[item?.estado ?? 'afuera'],
  );
}

/** Scanned anew, what is settled already would be paid twice, or by somebody who gave it back. */
const QUE_HACER: Readonly<Record<EstadoPrenda, string>> = {
  afuera: 'Sacala de la venta y pasala de nuevo con el lector.',
  devuelta: 'Ya volvió: sacala de la venta.',
  anulada: 'Ya volvió: sacala de la venta.',
  vendida: 'Ya se cobró en otra venta: sacala de esta.',
};

/** The sale that charged the garment is annulled: the customer has it on trial again. */
export function volverAPrueba(db: Base, itemId: number): void {
  // Clears the moment it was settled and opens the trial again if it was closed. No stock moves,
  // as the sale moved none for this garment.
  cambiarEstado(db, itemSinCambios(db, itemId, 'vendida'), 'afuera');
}

/** That annulment is undone. The garment may have come back, or been bought, since. */
export function deshacerVolverAPrueba(db: Base, itemId: number): void {
  // Refused unless the garment is still out, so one returned or bought in the meantime isn't
  // marked as sold again. It is settled as of now, not as of the original sale.
  cambiarEstado(db, itemSinCambios(db, itemId, 'afuera'), 'vendida');
}

/**
 * Works in both directions: it closes the trial when nothing is out and reopens it when something
 * is. It reads the garments as they are in the table, so call it after updating them.
 */
export function cerrarSiCorresponde(db: Base, pruebaId: number, instante = new Date().toISOString()): void {
  const afuera = sql`SELECT 1 FROM prueba_items WHERE prueba_id = ${pruebaId} AND estado = 'afuera'`;
  ejecutar(
    db,
    sql`UPDATE pruebas SET cerrada = CASE WHEN EXISTS (${afuera}) THEN NULL ELSE ${instante} END
        WHERE id = ${pruebaId}`,
  );
}

interface PrendaIndicada {
  varianteId: number;
  etiqueta: string;
  lleva: number;
}

function leerPrendas(db: Base, items: unknown): PrendaIndicada[] {
  if (!Array.isArray(items) || items.length === 0) {
    throw new ErrorUsuario(
      'Agregá al menos una prenda.',
      'Pasá el lector por la etiqueta o buscala por el nombre.',
    );
  }
  return items.map(campos).map((item) => {
    const varianteId = idDe(item.varianteId);
    // A line without a quantity means one.
    const pedida = decimalDe(item.cantidad ?? 1);
    // Written as a negation because a quantity that isn't a number compares false with 0. `pedida
    // <= 0` would let it through.
    if (Number.isNaN(varianteId) || !(pedida > 0)) throw faltaCantidad();
    const { etiqueta, unidad } = nombreVariante(db, varianteId);
    const lleva = cantidad(pedida, unidad, 'la cantidad');
    // Less than the smallest measure of its unit.
    if (lleva === 0) throw faltaCantidad();
    return { varianteId, etiqueta, lleva };
  });
}

const faltaCantidad = () => new ErrorUsuario('Revisá las prendas: falta alguna cantidad.');

/** Of an article that keeps no stock nobody knows how many there are: the one in their hands is there. */
function verificarStock(db: Base, { varianteId, etiqueta, lleva }: PrendaIndicada): void {
  // Here `lleva` says whether the product keeps stock; the parameter of the same name is the
  // quantity being taken.
  const variante = fila<{ activa: 0 | 1; lleva: 0 | 1 }>(
    db,
    sql`SELECT v.activo AS activa, p.controla_stock AS lleva
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  // An inactive or unknown variant counts as having none. It is refused even when its product
  // keeps no stock, since the exception below asks for an active one too.
  const hay = variante?.activa ? leerStock(db, varianteId) : 0;
  if (hay >= lleva || (variante?.activa && !variante.lleva)) return;
  throw new ErrorUsuario(
    `No hay stock de ${etiqueta}.`,
    hay > 0 ? `Quedan ${hay}.` : 'Revisá el talle y el color, o corregí su stock en Artículos.',
  );
}

/** In hours. */
const PLAZO = [[1, 720], 'Revisá el plazo.', 'Entre 1 hora y 30 días.'] as const;

/**
 * Adds elapsed time, so 1.5 hours are 5,400,000 ms, and a change of the clocks in between makes no
 * difference.
 */
function masHoras(desde: Date, horas: number): string {
  return new Date(desde.getTime() + horas * 3_600_000).toISOString();
}

interface Item {
  id: number;
  pruebaId: number;
  varianteId: number;
  cantidad: number;
  estado: EstadoPrenda;
  cliente: string;
}

function leerItem(db: Base, id: number): Item | undefined {
  return fila<Item>(
    db,
    sql`SELECT i.id, i.prueba_id AS pruebaId, i.variante_id AS varianteId, i.cantidad, i.estado, p.cliente
        FROM prueba_items i JOIN pruebas p ON p.id = i.prueba_id WHERE i.id = ${id}`,
  );
}

/** The garment, as long as it still is what the change to undo left. */
function itemSinCambios(db: Base, id: number, estado: unknown): Item {
  const item = leerItem(db, id);
  if (!item || item.estado !== estado) {
    throw new ErrorUsuario('No se puede deshacer: la prenda cambió después.');
  }
  return item;
}

/**
 * Neither checks the present state nor moves stock: callers must do the first beforehand and see
 * to the second themselves.
 */
function cambiarEstado(
  db: Base,
  { id, pruebaId }: Item,
  estado: EstadoPrenda,
  instante = new Date().toISOString(),
): void {
  // A garment that is out has no settling moment, so going back to 'afuera' erases the earlier
  // one.
  const resuelto = estado === 'afuera' ? null : instante;
  ejecutar(db, sql`UPDATE prueba_items SET estado = ${estado}, resuelto = ${resuelto} WHERE id = ${id}`);
  cerrarSiCorresponde(db, pruebaId, instante);
}

/** `cuales` is the query's end, from its WHERE on. */
function leerPruebas(db: Base, cuales: Sql): Prueba[] {
  const ahora = new Date().toISOString();
  const pruebas = filas<FilaPrueba>(
    db,
    sql`SELECT id, cliente, telefono, sale, vence, cerrada, notas, usuario_id FROM pruebas ${cuales}`,
  ).map((p): Prueba => ({ ...p, vencida: p.cerrada === null && p.vence < ahora, items: [] }));

  // The map holds the same objects as `pruebas`, so adding garments through it fills the result
  // without disturbing the order the query gave. One query then serves the garments of all the
  // trials.
  const porId = new Map(pruebas.map((p) => [p.id, p]));
  const items = filas<
    Omit<PrendaAPrueba, 'nombre'> & {
      pruebaId: number;
      producto: string;
      talle: string | null;
      color: string | null;
    }
  >(
    db,
    sql`SELECT i.id, i.prueba_id AS pruebaId, v.id AS varianteId, p.id AS productoId, i.cantidad, i.estado,
               ${PRECIO} AS precioCentavos,
               p.nombre AS producto, v.talle, v.color
        FROM prueba_items i JOIN variantes v ON v.id = i.variante_id JOIN productos p ON p.id = v.producto_id
        WHERE i.prueba_id IN ${conjunto([...porId.keys()])}
        ORDER BY i.id`,
  );
  // Takes out the columns that only serve to find the trial and build the name, so that what
  // remains fits `PrendaAPrueba`.
  for (const { pruebaId, producto, talle, color, ...item } of items) {
    porId.get(pruebaId)?.items.push({ ...item, nombre: etiquetaVariante(producto, talle, color) });
  }
  return pruebas;
}

export const deshacerPrueba: Deshacedor = (db, { antes }, quien) => {
  const { id, items } = leerPrueba(db, idDe(campos(antes).pruebaId));
  // A trial is undone whole or not at all. Putting back a garment that had already returned would
  // count it twice in the stock.
  if (items.some((i) => i.estado !== 'afuera')) {
    throw new ErrorUsuario(
      'No se puede deshacer: alguna prenda ya volvió o se vendió.',
      'Deshacé primero eso, desde Actividad.',
    );
  }
  const ahora = new Date().toISOString();
  // The rows stay, marked as annulled, so the trial keeps its list of garments. With none out any
  // more, `cerrarSiCorresponde` below closes it at this same instant.
  ejecutar(db, sql`UPDATE prueba_items SET estado = 'anulada', resuelto = ${ahora} WHERE prueba_id = ${id}`);
  const motivo = 'Deshacer salida a prueba';
  const causa: Causa = { tipo: 'vuelve_prueba', motivo, usuarioId: quien, referencia: `prueba:${id}` };
  for (const { varianteId, cantidad } of items) moverStock(db, varianteId, cantidad, causa);
  cerrarSiCorresponde(db, id, ahora);
  return undefined;
};

export const deshacerItemPrueba: Deshacedor = (db, { antes }, quien) => {
  const { itemId, estado } = campos(antes);
  const item = itemSinCambios(db, idDe(itemId), estado);
  cambiarEstado(db, item, 'afuera');
  // Only a return had moved stock. Of 20, taking 1 leaves 19, its return makes 20, and undoing
  // that return makes 19 again. Undoing a purchase changes just the state.
  if (estado === 'devuelta') {
    moverStock(db, item.varianteId, -item.cantidad, {
      tipo: 'prueba',
      motivo: 'Deshacer devolución de prueba',
      usuarioId: quien,
      referencia: `prueba:${item.pruebaId}`,
    });
  }
  return undefined;
};

/**
 * Extending changed nothing but the deadline, so putting back the recorded one is enough: no
 * garment, stock or closing is touched.
 */
export const deshacerPlazoPrueba: Deshacedor = (db, { antes }) => {
  const { pruebaId, vence } = campos(antes);
  ejecutar(db, sql`UPDATE pruebas SET vence = ${texto(vence)} WHERE id = ${idDe(pruebaId)}`);
  return undefined;
};
