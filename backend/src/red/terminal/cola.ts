/*
 * Holds the sales that a register booked while it could not reach the main PC, and follows each
 * until it is sent or given up. `anotarPendiente` puts a sale in `pendientes`; `mandarPendientes`
 * sends them by age, and moves each accepted one to `enviadas` or writes the refusal in its
 * `error`. From there a person can load a refused sale again by hand or move it to `descartadas`.
 * The table `en_duda` runs beside these and marks the ids that may have reached the main PC
 * without the register hearing of it. The functions share one open database, which has to come
 * from `abrirCola`, since that is where the tables are made and a damaged file is replaced.
 */
import { juntar } from '#shared/formato.ts';
/** The sales made without connection, from the copy to the main PC. They have a database apart, which no copy replaces. */

import { join } from 'node:path';
import Database from 'better-sqlite3';
import { haceDias, texto } from '#shared/formato.ts';
import { etiquetaVariante, unidadDe } from '#shared/productos.ts';
import { esMedio, esMedioEspecial } from '#shared/ventas.ts';
import { abrirBase, type Base } from '../../db/conexion.ts';
import {
  type Columnas,
  columna,
  dato,
  ejecutar,
  fila,
  filas,
  lista,
  nombre,
  sql,
  transaccion,
  unir,
} from '../../db/sql.ts';
import { apartar, rutaApartada } from '../../lib/copias/apartar.ts';
import { leerJson } from '../../lib/nucleo/ajustes.ts';
import {
  type Campos,
  campos,
  decimalDe,
  idDe,
  listaDe,
  numeroDe,
  textoONulo,
} from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario, esDano, siSeLee } from '../../lib/nucleo/errores.ts';
import { registro } from '../../lib/nucleo/registro.ts';
import { claveDeFila } from '../../lib/ventas/altas.ts';
import { obtenerVenta, type Venta } from '../../lib/ventas/ficha.ts';
import type { RespuestaDeLaPrincipal } from '../cifrado.ts';
import type { VentaSinConexion } from '../protocolo.ts';
import { DIAS_GUARDADA, olvidarLosIds, TABLA_ESPERAS } from './esperas.ts';
import { CAJA_QUITADA, datosDe, ErrorDeRed, motivoDe, salioBien } from './linea.ts';
import { TABLA_SIN_CONFIRMAR } from './sinConfirmar.ts';
import type { RenglonParaCargar, VentaParaCargar, VentaPendiente } from './tipos.ts';

/**
 * Shared by `pendientes`, `descartadas` and `enviadas`, so that a sale can go from one to another
 * with a plain INSERT from SELECT. The tables are made with IF NOT EXISTS, so a column added here
 * does not reach a file that already has them. `error` stays NULL until the main PC refuses the
 * sale.
 */
const COLUMNAS = `
  id_local TEXT PRIMARY KEY,
  creado TEXT NOT NULL,
  usuario_id INTEGER NOT NULL,
  fecha TEXT NOT NULL,
  entrada TEXT NOT NULL,
  total_centavos INTEGER NOT NULL,
  error TEXT`;

/**
 * Only an error that `esDano` takes for damage leads to a new file. Anything else is thrown on
 * with the file left in its place, because the sales in it may be whole.
 */
export function abrirCola(carpeta: string): Base {
  const archivo = join(carpeta, 'pendientes.db');
  try {
    return abrirSana(archivo);
  } catch (error) {
    if (!esDano(error)) throw error;
    registro.error('Las ventas que esperan en esta caja están dañadas', error);
    return rehacerCola(archivo, rutaApartada(carpeta));
  }
}

/**
 * Creates what is lacking and then checks the file, so that damage shows at opening and not in the
 * middle of a sale. On failure the handle is closed before the error goes up, since `rehacerCola`
 * sets the same file aside next, and Windows does not let an open file be moved.
 */
function abrirSana(archivo: string): Base {
  const cola = abrirBase(archivo);
  try {
    cola.exec(`
      CREATE TABLE IF NOT EXISTS pendientes (${COLUMNAS}, intentos INTEGER NOT NULL DEFAULT 0);
      CREATE TABLE IF NOT EXISTS descartadas (${COLUMNAS}, motivo TEXT, descartada TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS enviadas (${COLUMNAS}, enviada TEXT NOT NULL);
      CREATE TABLE IF NOT EXISTS en_duda (id_local TEXT PRIMARY KEY);
      CREATE TABLE IF NOT EXISTS danos (fecha TEXT NOT NULL, recuperadas INTEGER NOT NULL);
      ${TABLA_SIN_CONFIRMAR};
      ${TABLA_ESPERAS}`);
    // The 1 makes SQLite stop at the first problem it finds. A failed check comes back as a row of
    // text and not as an exception, so it is turned into an error with the code that SQLite uses
    // for corruption.
    const revision = cola.pragma('quick_check(1)', { simple: true });
    if (revision !== 'ok') throw Object.assign(new Error(String(revision)), { code: 'SQLITE_CORRUPT' });
    return cola;
  } catch (error) {
    cola.close();
    throw error;
  }
}

/**
 * The order in which the tables are rescued: the marks of `en_duda` are in place before the sales
 * of `pendientes` that they speak of. `danos` is not listed, so the note of an earlier damage does
 * not pass to the new file.
 */
const TABLAS = ['en_duda', 'sin_confirmar', 'esperas', 'enviadas', 'descartadas', 'pendientes'];

/** The damaged file is kept beside the folder, which goes when the register is unlinked. */
function rehacerCola(archivo: string, apartada: string): Base {
  // This has to come first: with the path free, `abrirSana` starts an empty file there instead of
  // opening the damaged one again.
  apartar(archivo, apartada);
  const cola = abrirSana(archivo);
  const vieja = new Database(apartada, { readonly: true });
  try {
    // When not even the list of tables can be read, nothing is rescued and the queue starts empty.
    // The list also avoids asking an older file for a table that it didn't have.
    const quedan = siSeLee(() => columna<string>(vieja, sql`SELECT name FROM sqlite_master`)) ?? [];
    for (const tabla of TABLAS) if (quedan.includes(tabla)) rescatar(vieja, cola, tabla);
  } finally {
    vieja.close();
  }
  // Noted after the rescue because it counts what reached `pendientes`. A row is written even when
  // that is 0, and sales rescued into `enviadas` or `descartadas` don't enter the figure.
  ejecutar(cola, sql`INSERT INTO danos VALUES (${new Date().toISOString()}, ${contarPendientes(cola)})`);
  return cola;
}

/** From both ends, each up to the damage. */
function rescatar(vieja: Base, cola: Base, tabla: string): void {
  for (const sentido of [sql`ASC`, sql`DESC`]) {
    // Each direction has its own `siSeLee`, so the damage that stops the first pass doesn't
    // prevent the second. With ten rows and the fifth unreadable, ASC gives 1 to 4 and DESC gives
    // 10 to 6.
    siSeLee(() => {
      const { texto } = sql`SELECT * FROM ${nombre(tabla)} ORDER BY rowid ${sentido}`;
      // Rows are read one at a time, and each is stored before the next is asked for. Reading them
      // all at once would lose the good ones along with the first bad one.
      for (const leida of vieja.prepare<[], Columnas>(texto).iterate()) {
        const columnas = unir(Object.keys(leida).map(nombre), ', ');
        const valores = lista(Object.values(leida));
        // OR IGNORE skips what the first pass already copied, which in a table that reads whole is
        // the entire second pass. The column names come from the row itself, so an old table with
        // fewer columns still fits where the missing ones have a default or admit NULL.
        ejecutar(cola, sql`INSERT OR IGNORE INTO ${nombre(tabla)} (${columnas}) VALUES (${valores})`);
      }
    });
  }
}

const DIAS_DE_AVISO = 3;

/** Which sales are missing only the tickets tell. */
export function avisoDeDano(cola: Base): string | null {
  // Both sides of the comparison are UTC texts from `toISOString`, whose alphabetical order is
  // also their order in time.
  const desde = new Date(Date.now() - DIAS_DE_AVISO * 86_400_000).toISOString();
  const recuperadas = dato<number>(
    cola,
    sql`SELECT recuperadas FROM danos WHERE fecha > ${desde} ORDER BY rowid DESC LIMIT 1`,
  );
  // Compared with `undefined` and not by truthiness: 0 recovered sales is the case that needs the
  // warning most.
  if (recuperadas === undefined) return null;
  const cuantas =
    { 0: 'no se recuperó ninguna', 1: 'se recuperó 1' }[recuperadas] ?? `se recuperaron ${recuperadas}`;
  return `Se dañaron las ventas que esperaban en esta caja (${cuantas}). Compará los tickets con Ventas en la PC principal y cargá las que falten`;
}

/**
 * A row as `PENDIENTES` names its columns. `entrada` is still JSON text here, and `entradaDe`
 * reads it.
 */
interface Pendiente {
  id: string;
  usuarioId: number;
  fecha: string;
  entrada: string;
  totalCentavos: number;
  error: string | null;
  intentos: number;
}

const PENDIENTES = sql`
  SELECT id_local AS id, usuario_id AS usuarioId, fecha, entrada, total_centavos AS totalCentavos, error, intentos
  FROM pendientes`;

/**
 * `rowid` settles the order of two sales noted in the same millisecond.
 */
const EN_ORDEN = sql`ORDER BY creado, rowid`;

function buscarPendiente(cola: Base, id: string): Pendiente | undefined {
  return fila<Pendiente>(cola, sql`${PENDIENTES} WHERE id_local = ${id}`);
}

/** A sale stays `rechazada` once it has been discarded. Nothing for one that the queue doesn't know. */
export function situacionEnLaCola(cola: Base, id: string): 'en camino' | 'rechazada' | undefined {
  return dato(
    cola,
    sql`SELECT IIF(error IS NULL, 'en camino', 'rechazada') FROM pendientes WHERE id_local = ${id}
        UNION ALL SELECT 'rechazada' FROM descartadas WHERE id_local = ${id}`,
  );
}

/**
 * Refused sales count too, since they stay in `pendientes` until they are accepted or discarded.
 */
export function contarPendientes(cola: Base): number {
  return dato<number>(cola, sql`SELECT COUNT(*) FROM pendientes`) ?? 0;
}

// --- In doubt: only the main PC knows whether it has the sale ------------------------------------

export function estaEnDuda(cola: Base, id: string): boolean {
  return dato(cola, sql`SELECT 1 FROM en_duda WHERE id_local = ${id}`) !== undefined;
}

function anotarDuda(cola: Base, id: string): void {
  ejecutar(cola, sql`INSERT OR IGNORE INTO en_duda (id_local) VALUES (${id})`);
}

function quitarDuda(cola: Base, id: string): void {
  ejecutar(cola, sql`DELETE FROM en_duda WHERE id_local = ${id}`);
}

/**
 * Every sale goes to the main PC through here, and is in doubt from a lost answer until the next one. A refused one
 * could be discarded, so it is from before it leaves.
 */
export async function mandarVenta(
  cola: Base,
  id: string,
  mandar: () => Promise<RespuestaDeLaPrincipal>,
): Promise<RespuestaDeLaPrincipal> {
  // True only when this call is the one that adds the mark. A doubt left by an earlier attempt
  // must outlive a failed connection now, so the `catch` below removes just what was added here.
  const nueva = situacionEnLaCola(cola, id) === 'rechazada' && !estaEnDuda(cola, id);
  // Not wrapped in `siSePuede`: if the mark can't be written, the sale doesn't leave. Otherwise it
  // could be discarded while on its way, with no trace that it may have arrived.
  if (nueva) anotarDuda(cola, id);
  try {
    const respuesta = await mandar();
    // A 401 is about whoever asked: the main PC didn't look for the sale.
    if (respuesta.estado !== 401) siSePuede(() => quitarDuda(cola, id));
    return respuesta;
  } catch (error) {
    // Closed meanwhile, the queue stays as a kill would leave it.
    if (!cola.open || error instanceof ErrorUsuario) throw error;
    // Any error that doesn't prove the sale stayed here counts as a possible arrival, including
    // one that is no `ErrorDeRed`. When `pudoLlegar` is false, a refused sale loses the mark set
    // above and any other is left as it was.
    if (!(error instanceof ErrorDeRed) || error.pudoLlegar) siSePuede(() => anotarDuda(cola, id));
    else if (nueva) siSePuede(() => quitarDuda(cola, id));
    throw error;
  }
}

/** What became of a sale at the main PC is for the till to hear, also when this disk is too full to note it. */
export function siSePuede(anotar: () => void): void {
  try {
    anotar();
  } catch (error) {
    // Thrown from here, the failure would take the place of the main PC's answer or, within the
    // `catch` of `mandarVenta`, of the network error that is on its way out.
    registro.aviso('No se pudo anotar cómo quedó una venta en la PC principal', error);
  }
}

// --- In ------------------------------------------------------------------------------------------

/** `pedida` is the sale as the till sent it, and `venta` as the copy booked it. */
export function anotarPendiente(
  cola: Base,
  id: string,
  usuarioId: number,
  pedida: Campos,
  venta: Venta,
): void {
  // An id that is already waiting is replaced whole: `error` goes back to NULL, `intentos` to 0,
  // and the new `creado` sends it to the end of the queue. Its mark in `en_duda` is not touched.
  ejecutar(
    cola,
    sql`INSERT OR REPLACE INTO pendientes (id_local, creado, usuario_id, fecha, entrada, total_centavos)
        VALUES (${id}, ${new Date().toISOString()}, ${usuarioId}, ${venta.fecha},
                ${JSON.stringify(armarEntrada(pedida, venta))}, ${venta.totalCentavos})`,
  );
}

/** All that the till tied to the sale, with the figures that were charged in place of those to be worked out. */
function armarEntrada(pedida: Campos, venta: Venta): Campos {
  // Lines are paired by position, so `venta.renglones` must keep the order of `pedida.items`. What
  // the till sent in each item survives unless a charged figure overrides it.
  const items = listaDe(pedida.items);
  // Payments are paired by position as well. Those with an unknown `medio` are dropped first, or
  // the indexes would stop matching those of `venta.pagos`.
  const pagos = listaDe(pedida.pagos).filter(({ medio }) => esMedio(medio) || esMedioEspecial(medio));
  const promos = venta.promos.map((p) => p.nombre).join(', ');
  // The spread goes first so that the fields below win. An `undefined` one disappears in
  // `JSON.stringify`, which also removes the value that the till had sent. Promotions and discount
  // travel as one sum, so 500 and 200 go as 700, and the names of the promotions are kept in
  // `notas`. Of `autorizacion` only the `usuarioId` is stored.
  return {
    ...pedida,
    items: venta.renglones.map((renglon, i) => ({
      ...items[i],
      varianteId: renglon.varianteId,
      cantidad: renglon.cantidad,
      precioUnitarioCentavos: renglon.precioUnitarioCentavos,
      descuentoCentavos: renglon.descuentoCentavos || undefined,
    })),
    descuentoCentavos: venta.promoCentavos + venta.descuentoCentavos,
    pagos: venta.pagos.map((pago, i) => ({
      ...pagos[i],
      medio: pago.medio,
      importeCentavos: pago.importeCentavos,
      recargoCentavos: pago.recargoCentavos,
      recibidoCentavos: pago.recibidoCentavos || undefined,
      cuotas: pago.cuotas || undefined,
    })),
    cliente: venta.cliente ?? undefined,
    notas: juntar(venta.notas, promos && `Promociones: ${promos}`) || undefined,
    facturar: venta.facturar,
    receptor: venta.facturar ? pedida.receptor : undefined,
    autorizacion:
      pedida.autorizacion == null ? undefined : { usuarioId: campos(pedida.autorizacion).usuarioId },
    nombres: venta.renglones.map(({ cantidad, nombre }) => `${cantidad} × ${nombre}`),
  };
}

// --- Out -----------------------------------------------------------------------------------------

const NO_LA_ACEPTO = 'La PC principal no la aceptó';
const SIN_LUGAR = 'El disco de la PC principal está lleno: liberá espacio en esa PC, sin cerrar Torvelo';

/**
 * One pass, oldest first. A lack of connection ends it by throwing, and leaves the rest as they were. Gives what keeps
 * them all waiting, which is no fault of theirs: nobody is to discard them for it.
 */
export async function mandarPendientes(
  cola: Base,
  mandar: (venta: VentaSinConexion) => Promise<RespuestaDeLaPrincipal>,
): Promise<string | null> {
  // The ids are taken once, and each row is read again when its turn comes, because the queue can
  // change during every wait. Refused sales are in the list too, so each pass tries them again.
  for (const idLocal of columna<string>(cola, sql`SELECT id_local FROM pendientes ${EN_ORDEN}`)) {
    const pendiente = buscarPendiente(cola, idLocal);
    // It was entered again while those before it went.
    if (!pendiente) continue;
    const { usuarioId, fecha } = pendiente;
    // The doubt is read before `mandarVenta`, which may add a mark of its own for a refused sale.
    // Read later, a first retry would go out as if an earlier answer had been lost.
    const entrada: Campos = {
      ...entradaDe(pendiente),
      enDudaDesde: estaEnDuda(cola, idLocal) ? fecha : undefined,
    };
    const respuesta = await mandarVenta(cola, idLocal, () => mandar({ idLocal, usuarioId, fecha, entrada }));
    if (salioBien(respuesta)) {
      guardarEnviada(cola, idLocal);
      continue;
    }
    // Returned before the UPDATE, so the sale keeps its `error` and `intentos` as they were and a
    // full disk doesn't turn it into a refused one.
    if (respuesta.estado === 507) return SIN_LUGAR;
    // The list in the answer replaces the stored one; an answer without it keeps the earlier one.
    // It is saved within `entrada` for `renglonesPendiente`.
    const { ajenos = entrada.ajenos } = datosDe(respuesta);
    ejecutar(
      cola,
      sql`UPDATE pendientes SET error = ${motivoDe(respuesta) || NO_LA_ACEPTO}, intentos = intentos + 1,
                                entrada = ${JSON.stringify({ ...entrada, ajenos })}
          WHERE id_local = ${idLocal}`,
    );
    // An answer of 500 or more is noted on this sale and ends the pass, leaving the younger ones
    // untouched. With a lower one the loop goes on, so one refused sale doesn't hold back the
    // rest.
    if (respuesta.estado >= 500) break;
  }
  return null;
}

/**
 * Copy and removal share a transaction, so a failure halfway can't lose the sale or leave it in
 * both tables. Rows older than `DIAS_GUARDADA` are cleared on the way; the others stay for
 * `ofrecerDeNuevo`.
 */
function guardarEnviada(cola: Base, id: string): void {
  transaccion(cola, () => {
    ejecutar(cola, sql`DELETE FROM enviadas WHERE enviada < ${haceDias(DIAS_GUARDADA)}`);
    ejecutar(
      cola,
      sql`INSERT OR REPLACE INTO enviadas
            (id_local, creado, usuario_id, fecha, entrada, total_centavos, error, enviada)
          SELECT id_local, creado, usuario_id, fecha, entrada, total_centavos, NULL, ${new Date().toISOString()}
          FROM pendientes WHERE id_local = ${id}`,
    );
    quitarPendiente(cola, id);
  });
}

/**
 * The main PC has other data, which may lack them. Those that it has are booked no second time, and an invoice that the
 * others may have had waits for a person.
 */
export function ofrecerDeNuevo(cola: Base): void {
  // In one transaction, since `enviadas` is emptied at the end. `creado` is copied, so the sales
  // return to their old place in the order, with no error and 0 attempts. A sale with the same id
  // that is already waiting is left as it is.
  transaccion(cola, () => {
    ejecutar(cola, sql`INSERT OR IGNORE INTO en_duda (id_local) SELECT id_local FROM enviadas`);
    ejecutar(
      cola,
      sql`INSERT OR IGNORE INTO pendientes (id_local, creado, usuario_id, fecha, entrada, total_centavos)
          SELECT id_local, creado, usuario_id, fecha, entrada, total_centavos FROM enviadas`,
    );
    ejecutar(cola, sql`DELETE FROM enviadas`);
    olvidarLosIds(cola);
  });
}

/**
 * Leaves `en_duda` alone. Within this module it runs in the same transaction that has just copied
 * the row to another table.
 */
export function quitarPendiente(cola: Base, id: string): void {
  ejecutar(cola, sql`DELETE FROM pendientes WHERE id_local = ${id}`);
}

/** What the register says of itself while a refused sale waits. */
export function avisoDeRechazo(cola: Base): string | null {
  const error = dato<string>(
    cola,
    sql`SELECT error FROM pendientes WHERE error IS NOT NULL ORDER BY creado DESC, rowid DESC LIMIT 1`,
  );
  if (error === undefined) return null;
  // The same reason with a small letter, because here it follows a colon.
  const motivo = error === NO_LA_ACEPTO ? 'la PC principal no la aceptó' : error;
  return `Una venta hecha sin conexión no se pudo pasar: ${motivo}`;
}

// --- For the owner. On a register that was removed (`quitada`), every sale counts as refused ------

const QUIZAS_LLEGO = `${CAJA_QUITADA} Esta venta pudo haber llegado: buscala allá, en Ventas, antes de cargarla a mano.`;

/**
 * `error` is null for a sale that can still go by itself. On a removed register, a sale in doubt
 * shows the warning to look for it first, even if it has a refusal of its own.
 */
export function listarPendientes(cola: Base, quitada: boolean): VentaPendiente[] {
  return filas<Pendiente>(cola, sql`${PENDIENTES} ${EN_ORDEN}`).map((pendiente) => {
    const { id, fecha, totalCentavos, intentos } = pendiente;
    const articulos = articulosDe(entradaDe(pendiente));
    const error = quitada && estaEnDuda(cola, id) ? QUIZAS_LLEGO : rechazoDe(pendiente, quitada);
    return { id, fecha, totalCentavos, error, intentos, articulos };
  });
}

/** One for each of its lines. */
const articulosDe = ({ nombres, items }: Campos): string[] =>
  Array.isArray(nombres)
    ? nombres.map(texto)
    : listaDe(items).map((i) => `${texto(i.cantidad)} × artículo ${texto(i.varianteId)}`);

/**
 * Turns a refused sale into what is needed to load it by hand. Lines that can't be sold now are
 * told apart from the rest: with three items and one article inactive, `renglones` has two,
 * `faltan` is 1 and `faltantes` names the third. Without a `copia` all of them are missing.
 */
export function renglonesPendiente(
  cola: Base,
  id: string,
  quitada: boolean,
  copia: Base | undefined,
): VentaParaCargar {
  const pendiente = pedirRechazada(cola, id, quitada, 'Se manda sola cuando vuelve la conexión.');
  const entrada = entradaDe(pendiente);
  const items = listaDe(entrada.items);
  const enLaCopia = copia && ventaDeLaCopia(copia, id);
  const clienteId = enLaCopia?.clienteId;
  const ajenos = Array.isArray(entrada.ajenos) ? entrada.ajenos : [];
  // A key listed in `ajenos` is not to be used from the copy: its article counts as missing, and
  // its customer id is left out while the written name stays.
  const vale = (tabla: string, id: number) => !ajenos.includes(claveDeFila(tabla, id));
  // Unreadable lines stay as `undefined` in their place, because `faltantes` matches them by index
  // with the names from `articulosDe`. They are filtered out only for `renglones`.
  const leidos = items.map((item) =>
    copia && vale('variantes', idDe(item.varianteId)) ? renglonParaCargar(copia, item) : undefined,
  );
  const renglones = leidos.filter((renglon) => renglon !== undefined);
  return {
    renglones,
    cliente: textoONulo(entrada.cliente),
    clienteId: clienteId && vale('clientes', clienteId) ? clienteId : undefined,
    receptor: enLaCopia?.comprobantes[0]?.receptor,
    pagos: listaDe(entrada.pagos).map((p) => ({
      medio: texto(p.medio),
      importeCentavos: numeroDe(p.importeCentavos),
      ...(numeroDe(p.cuotas) > 0 && { cuotas: numeroDe(p.cuotas) }),
      ...(texto(p.codigo) && { codigo: texto(p.codigo) }),
    })),
    fecha: pendiente.fecha,
    faltan: items.length - renglones.length,
    faltantes: articulosDe(entrada).filter((_, i) => !leidos[i]),
    papel: papelDe(entrada),
  };
}

/**
 * What the sale was tied to, if anything. The first match wins, so one with both `ordenId` and
 * `turnoId` is given as a work order.
 */
function papelDe({ ordenId, pedidoId, turnoId, items, pagos }: Campos): string | undefined {
  if (ordenId) return 'una orden de trabajo';
  if (pedidoId) return 'un pedido';
  if (turnoId) return 'un turno';
  if (listaDe(items).some((item) => item.senaItemId)) return 'una reserva';
  return listaDe(pagos).some(({ medio }) => medio === 'sena_encargo') ? 'un encargo' : undefined;
}

/**
 * Only a sale that counts as refused can be discarded. The `error` stored comes from
 * `pedirRechazada` and not from the row, where it may be NULL on a removed register.
 */
export function descartarPendiente(cola: Base, id: string, quitada: boolean, escrito: unknown): void {
  const { error } = pedirRechazada(
    cola,
    id,
    quitada,
    'Sólo se puede descartar una venta que la PC principal no aceptó.',
  );
  // Spaces at the ends don't count towards the minimum of 3: " ok " is left with 2 and is turned
  // down. A long reason is cut to 200 characters when stored.
  const motivo = textoONulo(escrito)?.trim() ?? '';
  if (motivo.length < 3) {
    throw new ErrorUsuario(
      'Escribí por qué la descartás.',
      'Por ejemplo: "la cargué a mano en la PC principal".',
    );
  }
  transaccion(cola, () => {
    ejecutar(
      cola,
      sql`INSERT OR REPLACE INTO descartadas
            (id_local, creado, usuario_id, fecha, entrada, total_centavos, error, motivo, descartada)
          SELECT id_local, creado, usuario_id, fecha, entrada, total_centavos, ${error}, ${motivo.slice(0, 200)},
                 ${new Date().toISOString()}
          FROM pendientes WHERE id_local = ${id}`,
    );
    quitarPendiente(cola, id);
  });
}

/**
 * Gate for the actions on a refused sale: 404 if it is no longer waiting, an error with
 * `siNoLoFue` as advice if it was not refused. What it returns has a non-null `error`.
 */
function pedirRechazada(cola: Base, id: string, quitada: boolean, siNoLoFue: string): Pendiente {
  const pendiente = buscarPendiente(cola, id);
  if (!pendiente) throw new ErrorUsuario('Esa venta ya no está esperando.', undefined, 404);
  const error = rechazoDe(pendiente, quitada);
  if (error === null) throw new ErrorUsuario('Esa venta todavía no se intentó pasar.', siNoLoFue);
  return { ...pendiente, error };
}

/**
 * The sale's own refusal comes before the one for a removed register. Null means that it is not
 * refused.
 */
const rechazoDe = ({ error }: Pendiente, quitada: boolean) => error ?? (quitada ? CAJA_QUITADA : null);

const entradaDe = ({ entrada }: Pendiente) => campos(leerJson(entrada));

/**
 * The copy books the sale under a number of its own, so the way from `id_local` to it goes through
 * `puesto_ventas_recibidas`.
 */
function ventaDeLaCopia(copia: Base, id: string): Venta | undefined {
  const ventaId = dato<number>(
    copia,
    sql`SELECT venta_id FROM puesto_ventas_recibidas WHERE id_local = ${id}`,
  );
  return ventaId === undefined ? undefined : obtenerVenta(copia, ventaId);
}

/**
 * Gives nothing when the variant or its product is gone or inactive, and the caller counts that
 * line as missing.
 */
function renglonParaCargar(copia: Base, item: Campos): RenglonParaCargar | undefined {
  const varianteId = idDe(item.varianteId);
  const articulo = fila<{
    productoId: number;
    producto: string;
    talle: string | null;
    color: string | null;
    unidad: string;
    precio: number;
    controlaStock: 0 | 1;
  }>(
    copia,
    sql`SELECT p.id AS productoId, p.nombre AS producto, v.talle, v.color, p.unidad,
               COALESCE(v.precio_centavos, p.precio_centavos) AS precio, p.controla_stock AS controlaStock
        FROM variantes v JOIN productos p ON p.id = v.producto_id
        WHERE v.id = ${varianteId} AND v.activo = 1 AND p.activo = 1`,
  );
  if (!articulo) return undefined;
  const descuento = numeroDe(item.descuentoCentavos);
  // The price charged wins over the present one, and `??` lets a charged 0 stand. Only without it
  // does the variant's price apply, or the product's when the variant has none.
  return {
    varianteId,
    productoId: articulo.productoId,
    nombre: etiquetaVariante(articulo.producto, articulo.talle, articulo.color),
    unidad: unidadDe(articulo.unidad),
    precioCentavos: numeroDe(item.precioUnitarioCentavos ?? articulo.precio),
    cantidad: decimalDe(item.cantidad),
    ...(descuento > 0 && { descuento }),
    precioFijo: true,
    controlaStock: articulo.controlaStock === 1,
  };
}
