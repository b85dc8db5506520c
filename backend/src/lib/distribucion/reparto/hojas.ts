/*
 * Keeps route sheets in hojas_ruta, their stops in hoja_paradas, and the hold that pedidos.hoja_id
 * gives a sheet over an order. A sheet can be rewritten or annulled while it is armando;
 * cerrarCarga turns its orders into sales and moves it to en_calle, after which neither is
 * accepted. Saving, annulling and loading each run in a transaction, so one rejected order leaves
 * the rows untouched. Saving and annulling hand the audit a picture of the sheet as it was, and
 * deshacerHoja puts that picture back.
 */
import type { EstadoHoja } from '#shared/distribuidora.ts';
import { cuantos, dentroDe, esDia, formatearDia } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../../db/conexion.ts';
import {
  columna,
  conjunto,
  dato,
  ejecutar,
  fila,
  filas,
  sql,
  transaccion,
  transaccionGrande,
} from '../../../db/sql.ts';
import type { Salida } from '../../catalogo/salidas.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import {
  type Campos,
  idDe,
  idsDe,
  mayusculasOpcional,
  notaOpcional,
  textoOpcional,
} from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { siguienteNumero } from '../../nucleo/numeros.ts';
import { obtenerFilaUsuario } from '../../nucleo/usuarios.ts';
import { salidasDeVenta } from '../../ventas/salidas.ts';
import { cambiarFila } from '../filas.ts';
import { ventaDePedido } from '../pedidos/entregar.ts';
import { leerPedido } from '../pedidos/ficha.ts';
import { cambiarPedido, filaPedido, yaSiguioSuCamino } from '../pedidos/filas.ts';
import type { Quien } from '../pedidos/guardar.ts';
import { type HojaDeRuta, obtenerHoja } from './ficha.ts';

/** Building a route sheet, and closing its load: from then on its orders are sales on their customers' accounts. */

export interface FilaHoja {
  id: number;
  numero: number;
  fecha: string;
  /**
   * leerChofer fills either this or `chofer`, and sets the other to null.
   */
  chofer_id: number | null;
  chofer: string | null;
  vehiculo: string | null;
  estado: EstadoHoja;
  /**
   * ISO instant written when the load closes; null until then.
   */
  salida: string | null;
  rendida: string | null;
  /**
   * Both cash columns are filled when the settlement closes, and go back to null if that closing
   * is undone.
   */
  efectivo_esperado_centavos: number | null;
  efectivo_entregado_centavos: number | null;
  notas: string | null;
  /**
   * 0 once the creation was undone; filaHoja then no longer finds the sheet.
   */
  activo: 0 | 1;
}

/**
 * What the audit stores as `antes`: enough to rebuild the sheet's own columns and its list of
 * stops.
 */
interface FotoHoja {
  id: number;
  /** null before it was created. */
  fila: FilaHoja | null;
  /**
   * deshacerHoja uses just the order of this list; ponerParadas numbers the stops afresh from 1.
   */
  paradas: { pedido_id: number; orden: number }[];
}

const SE_ANOTA_EN_LA_RENDICION = 'Lo que no se entregó se anota en la rendición.';

/** `datos` is {pedidos, fecha, choferId, chofer, vehiculo, notas}. What a change leaves out stays as it was. */
export function guardarHoja(db: Base, id: number | null, datos: Campos, usuarioId: number): HojaDeRuta {
  return transaccion(db, () => {
    // Read before any write, both to check the state and to serve as the picture for the undo.
    const antes = id === null ? null : filaHoja(db, id);
    if (antes && antes.estado !== 'armando') {
      throw new ErrorUsuario('La carga ya salió: la hoja no se puede cambiar.', SE_ANOTA_EN_LA_RENDICION);
    }
    const paradas = antes ? paradasEnOrden(db, antes.id) : [];
    // Without a given list the present stops stay, and their orders aren't checked again. For a
    // new sheet that means an empty list, which the next check rejects.
    const pedidos =
      datos.pedidos === undefined ? paradas.map((p) => p.pedido_id) : pedidosParaHoja(db, datos.pedidos, id);
    if (pedidos.length === 0) throw new ErrorUsuario('Elegí los pedidos que van en la hoja.');
    // A missing or malformed date isn't an error: the sheet keeps its own, and a new one takes
    // dentroDe(0).
    const fecha = esDia(datos.fecha) ? datos.fecha : (antes?.fecha ?? dentroDe(0));
    // Spreading `false` adds no key, so a field that wasn't sent stays out of the update. The
    // driver's two columns go together: sending either field rewrites both.
    const cambios = {
      fecha,
      ...((datos.choferId !== undefined || datos.chofer !== undefined) && leerChofer(db, datos)),
      ...(datos.vehiculo !== undefined && { vehiculo: textoOpcional(datos.vehiculo, 60) }),
      ...(datos.notas !== undefined && { notas: notaOpcional(datos.notas, 300) }),
    };

    // The row must exist first, because the stops need its id. It starts with number, date, user
    // and timestamps; the rest comes from `cambios`.
    const hojaId = id ?? crearFila(db, fecha, usuarioId);
    cambiarHoja(db, hojaId, cambios);
    ponerParadas(db, hojaId, pedidos);
    // Read after the writes, so that the description tells the driver as saved.
    const hoja = obtenerHoja(db, hojaId);
    const para = hoja.chofer ? ` para ${hoja.chofer}` : '';
    const cual = `la hoja de ruta N.º ${hoja.numero} del ${formatearDia(fecha)}${para} con ${cuantos(pedidos.length, 'pedido')}`;
    registrarCambio(
      db,
      { id: hojaId, fila: antes, paradas },
      `${antes ? 'Cambió' : 'Armó'} ${cual}`,
      usuarioId,
    );
    return hoja;
  });
}

/** Its orders are free again; its stops stay, to tell what it had. */
export function anularHoja(db: Base, id: number, usuarioId: number): HojaDeRuta {
  return transaccion(db, () => {
    const antes = filaHoja(db, id);
    if (antes.estado !== 'armando') {
      throw new ErrorUsuario('La carga ya salió: no se puede anular la hoja.', SE_ANOTA_EN_LA_RENDICION);
    }
    // Without a list of orders to keep, this lets go of all that the sheet holds.
    soltarPedidos(db, id);
    cambiarHoja(db, id, { estado: 'anulada' });
    // The stops can be read this late because letting go touches only `pedidos`. `antes` still
    // says armando, which is the state an undo restores.
    const foto = { id, fila: antes, paradas: paradasEnOrden(db, id) };
    registrarCambio(db, foto, `Anuló la hoja de ruta N.º ${antes.numero}`, usuarioId);
    return obtenerHoja(db, id);
  });
}

/** The truck leaves: every stop is sold, or none. It can't be undone. */
export function cerrarCarga(db: Base, id: number, quien: Quien, funciones: ReadonlySet<Funcion>): HojaDeRuta {
  return transaccionGrande(db, () => {
    const { numero, estado } = filaHoja(db, id);
    if (estado !== 'armando') throw new ErrorUsuario('La carga de esa hoja ya salió.');
    const paradas = paradasEnOrden(db, id);
    if (paradas.length === 0) throw new ErrorUsuario('La hoja no tiene pedidos.');
    // A failure on the third stop throws out of the loop, and the sales of the first two are
    // rolled back with it.
    for (const { pedido_id } of paradas) cargarPedido(db, id, pedido_id, quien, funciones);
    cambiarHoja(db, id, { estado: 'en_calle', salida: new Date().toISOString() });
    const descripcion = `Cerró la carga de la hoja de ruta N.º ${numero}: salieron ${cuantos(paradas.length, 'pedido')}`;
    registrar(db, {
      usuarioId: quien.id,
      accion: 'modificar',
      entidad: 'hoja_salida',
      entidadId: id,
      descripcion,
    });
    return obtenerHoja(db, id);
  });
}

function cargarPedido(
  db: Base,
  hojaId: number,
  id: number,
  quien: Quien,
  funciones: ReadonlySet<Funcion>,
): void {
  // Sells the whole order and ties the three rows together: the stop and the order get the sale's
  // id, and the order moves to reparto.
  const pedido = leerPedido(db, id);
  const { numero, cliente, items } = pedido;
  const sacalo = 'Sacalo de la hoja.';
  if (pedido.estado !== 'preparado')
    throw new ErrorUsuario(`El pedido N.º ${numero} ya no está preparado.`, sacalo);
  // The annulment of a sale frees its order, and leaves the stop that it had.
  if ((pedido.hojaId ?? hojaId) !== hojaId) throw enOtraHoja(numero, sacalo);
  try {
    // Each line goes with its full quantity; whatever comes back is credited later, when the stop
    // is settled.
    const todo = items.map(({ id: itemId, cantidad }) => ({ itemId, cantidad }));
    const { id: ventaId } = ventaDePedido(db, pedido, todo, undefined, quien, funciones);
    ejecutar(
      db,
      sql`UPDATE hoja_paradas SET venta_id = ${ventaId} WHERE hoja_id = ${hojaId} AND pedido_id = ${id}`,
    );
    // The sheet is written again because the order may have lost it, being accepted above with a
    // null hojaId.
    cambiarPedido(db, id, { estado: 'reparto', venta_id: ventaId, hoja_id: hojaId });
  } catch (error) {
    // Only errors meant for the user get the order's number and customer in front, to tell which
    // of many stops failed; others pass through unchanged.
    if (!(error instanceof ErrorUsuario)) throw error;
    throw new ErrorUsuario(`Pedido N.º ${numero} (${cliente}): ${error.message}`, error.comoSeguir);
  }
}

/** Building, changing and annulling. */
export const deshacerHoja: Deshacedor = (db, cambio) => {
  const { id, fila: antes, paradas } = cambio.antes as FotoHoja;
  const { estado } = filaHoja(db, id);
  // An annulled sheet can come back, since annulling it sold nothing and kept its stops.
  if (estado !== 'armando' && estado !== 'anulada')
    throw new ErrorUsuario('No se puede deshacer: la carga ya salió.');
  const pedidos = paradas.map((p) => p.pedido_id);
  // In SQL `NULL <> id` isn't true, so free orders pass and only one held by another sheet stops
  // the undo.
  const enOtra = dato<number>(
    db,
    sql`SELECT numero FROM pedidos WHERE id IN ${conjunto(pedidos)} AND hoja_id <> ${id}`,
  );
  if (enOtra !== undefined) throw yaSiguioSuCamino(enOtra);
  // An order that is no longer prepared returns as a stop but isn't held; cargarPedido would then
  // reject it.
  ponerParadas(db, id, pedidos);
  if (antes) {
    // The columns that saving and annulling may have changed; the number stays as it is.
    const { fecha, chofer_id, chofer, vehiculo, notas } = antes;
    cambiarHoja(db, id, { fecha, chofer_id, chofer, vehiculo, notas, estado: antes.estado });
  } else {
    // Undoing the creation: the picture had no stops, so the orders are already free and the row
    // only has to be hidden.
    cambiarHoja(db, id, { activo: 0 });
  }
  return undefined;
};

/** On the trucks at that instant, and in the stock all the same: their sales were annulled on the way. */
export function enLaCalle(db: Base, instante: string): Salida[] {
  // A sale annulled at 10:00 whose stop was settled at 15:00 counts for 12:00, but not for 9:00 or
  // 16:00. The test on h.rendida also finds sheets that were closed after the instant asked for.
  return columna<number>(
    db,
    sql`SELECT v.id FROM hojas_ruta h CROSS JOIN hoja_paradas s ON s.hoja_id = h.id JOIN ventas v ON v.id = s.venta_id
        WHERE (h.estado = 'en_calle' OR h.rendida > ${instante}) AND v.anulada_fecha <= ${instante}
          AND (s.rendida IS NULL OR s.rendida > ${instante})`,
  ).flatMap((ventaId) => salidasDeVenta(db, ventaId));
}

export function filaHoja(db: Base, id: number): FilaHoja {
  const hoja = fila<FilaHoja>(db, sql`SELECT * FROM hojas_ruta WHERE id = ${id} AND activo = 1`);
  if (!hoja) throw noEncontrado('esa hoja de ruta');
  return hoja;
}

/**
 * Doesn't look at the state: each caller must first check that the sheet may change.
 */
export function cambiarHoja(db: Base, id: number, cambios: Partial<FilaHoja>): void {
  cambiarFila(db, 'hojas_ruta', id, cambios);
}

// --- What a request gives ------------------------------------------------------------------------

function pedidosParaHoja(db: Base, indicados: unknown, hojaId: number | null): number[] {
  // The list's order becomes the order of the stops. A repeated id keeps its first place: [7, 3,
  // 7] gives [7, 3].
  const ids = [...new Set(idsDe(indicados))];
  for (const id of ids) {
    const { numero, estado, hoja_id } = filaPedido(db, id);
    const cual = `El pedido N.º ${numero}`;
    if (estado === 'espera') {
      throw new ErrorUsuario(
        `${cual} requiere autorización.`,
        'Pasa el tope de la cuenta: autorizalo y preparalo antes de cargarlo.',
      );
    }
    if (estado === 'armar')
      throw new ErrorUsuario(`${cual} todavía no está preparado.`, 'En Pedidos, preparalo primero.');
    if (estado !== 'preparado') throw new ErrorUsuario(`${cual} ya no está preparado.`);
    // An order already on this sheet passes. For a new sheet hojaId is null, so a hold by any
    // sheet rejects it.
    if (hoja_id !== null && hoja_id !== hojaId) throw enOtraHoja(numero);
  }
  return ids;
}

const enOtraHoja = (numero: number, comoSeguir?: string) =>
  new ErrorUsuario(`El pedido N.º ${numero} ya está en otra hoja de ruta.`, comoSeguir);

/** A user, a name, or nobody. */
function leerChofer(db: Base, datos: Campos): Pick<FilaHoja, 'chofer_id' | 'chofer'> {
  // A zero id counts as none, and the driver is then the written name, if there is one.
  const id = idDe(datos.choferId) || null;
  if (id === null) return { chofer_id: null, chofer: mayusculasOpcional(datos.chofer, 60) };
  if (!obtenerFilaUsuario(db, id)?.activo) throw new ErrorUsuario('Ese chofer ya no está.');
  return { chofer_id: id, chofer: null };
}

// --- Rows ----------------------------------------------------------------------------------------

function crearFila(db: Base, fecha: string, usuarioId: number): number {
  const ahora = new Date().toISOString();
  return ejecutar(
    db,
    sql`INSERT INTO hojas_ruta (numero, fecha, usuario_id, creado, actualizado)
        VALUES (${siguienteNumero(db, 'hojas_ruta')}, ${fecha}, ${usuarioId}, ${ahora}, ${ahora})`,
  ).id;
}

/**
 * `id` settles ties, so that equal `orden` values still read in a fixed order.
 */
function paradasEnOrden(db: Base, hojaId: number): FotoHoja['paradas'] {
  return filas(
    db,
    sql`SELECT pedido_id, orden FROM hoja_paradas WHERE hoja_id = ${hojaId} ORDER BY orden, id`,
  );
}

/** Those orders, in that order, are the sheet's stops. It takes hold of the ones that are prepared and free. */
function ponerParadas(db: Base, hojaId: number, pedidoIds: readonly number[]): void {
  // Orders that stay keep their hold; the dropped ones must be freed here, as nothing below clears
  // it.
  soltarPedidos(db, hojaId, pedidoIds);
  // The stop rows are replaced, and with them any sale or result they carried. So this may run
  // only before the load has left.
  ejecutar(db, sql`DELETE FROM hoja_paradas WHERE hoja_id = ${hojaId}`);
  // json_each counts keys from 0: [12, 9] stores order 12 with orden 1 and order 9 with orden 2.
  ejecutar(
    db,
    sql`INSERT INTO hoja_paradas (hoja_id, pedido_id, orden)
        SELECT ${hojaId}, value, key + 1 FROM json_each(${JSON.stringify(pedidoIds)})`,
  );
  // `hoja_id IS NULL` keeps it from taking an order away from another sheet. NOT INDEXED bars
  // SQLite from using an ordinary index here; a lookup by row id remains possible.
  ejecutar(
    db,
    sql`UPDATE pedidos NOT INDEXED SET hoja_id = ${hojaId}
        WHERE id IN ${conjunto(pedidoIds)} AND activo = 1 AND estado = 'preparado' AND hoja_id IS NULL`,
  );
}

/** Whatever became of them while they were on it. */
function soltarPedidos(db: Base, hojaId: number, menos: readonly number[] = []): void {
  ejecutar(
    db,
    sql`UPDATE pedidos SET hoja_id = NULL WHERE hoja_id = ${hojaId} AND id NOT IN ${conjunto(menos)}`,
  );
}

/**
 * A null `fila` marks a creation. The id comes from the picture, which has it even for a new
 * sheet.
 */
function registrarCambio(db: Base, antes: FotoHoja, descripcion: string, usuarioId: number): void {
  const accion = antes.fila ? 'modificar' : 'crear';
  registrar(db, { usuarioId, accion, entidad: 'hoja_ruta', entidadId: antes.id, descripcion, antes });
}
