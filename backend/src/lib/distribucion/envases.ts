/*
 * Keeps the kinds of returnable containers, what each article carries, and a ledger of movements
 * per customer from which balances are summed on demand. A positive quantity means the customer
 * holds more, a negative one that it holds less. Sales add rows through envasesDeVenta, the
 * counter through anotarEnvases, and both count just while activo is 1, so annulling and undoing
 * switch rows off instead of deleting them. Changes to kinds, articles and counter entries are
 * audited in the same transaction.
 */
import { type TipoMovimientoEnvase, TOPE_DE_LISTA } from '#shared/distribuidora.ts';
import { cuantos, LOCALE, redondear } from '#shared/formato.ts';
import { CANTIDAD_MAXIMA } from '#shared/limites.ts';
import { esClaveDe, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import {
  alfabetico,
  columna,
  conjunto,
  dato,
  ejecutar,
  fila,
  filas,
  filasDeCada,
  type Sql,
  sql,
  transaccion,
} from '../../db/sql.ts';
import { type Deshacedor, type EspecificacionTabla, leerFila, registrar } from '../nucleo/auditoria.ts';
import {
  CANTIDAD_MINIMA,
  type Campos,
  campos,
  cantidadDe,
  estaVacio,
  idDe,
  idsDe,
  leerCantidad,
  listaDe,
  loEscrito,
  notaOpcional,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { conComa } from './entrada.ts';

/** Returnable containers: their kinds, and a ledger of how many each customer holds. Sales write in it by themselves. */

export interface Envase {
  id: number;
  nombre: string;
  activo: boolean;
  /** Held by customers. Whoever gave back too many takes none off it. */
  enLaCalle: number;
  clientes: number;
  articulos: { productoId: number; nombre: string; porUnidad: number }[];
}

export function listarEnvases(db: Base, incluirInactivos = false): Envase[] {
  // Articles are read once and grouped by kind, while balances take one query per kind below.
  const articulos = filasDeCada<Envase['articulos'][number]>(
    db,
    sql`SELECT envase_id AS de, id AS productoId, nombre, envases_por_unidad AS porUnidad FROM productos
        WHERE envase_id IS NOT NULL AND activo = 1 ORDER BY ${alfabetico(sql`nombre`)}`,
  );
  // With 0 the comparison lets both values of activo through, with 1 just the kinds in use.
  return filas<{ id: number; nombre: string; activo: 0 | 1 }>(
    db,
    sql`SELECT id, nombre, activo FROM envases WHERE activo >= ${incluirInactivos ? 0 : 1}
        ORDER BY activo DESC, ${alfabetico(sql`nombre`)}`,
  ).map(({ id, nombre, activo }) => {
    const saldos = columna<number>(db, sql`SELECT saldo FROM (${quienesTienen(id)})`);
    const enLaCalle = redondear(sumarPor(saldos, (saldo) => saldo));
    return {
      id,
      nombre,
      activo: activo === 1,
      enLaCalle,
      clientes: saldos.length,
      articulos: articulos.get(id) ?? [],
    };
  });
}

export function envasesEnLaCalle(db: Base): { nombre: string; cantidad: number; clientes: number }[] {
  // Kinds no longer in use are left out, as listarEnvases omits them by default.
  return listarEnvases(db)
    .filter((e) => e.enLaCalle > 0)
    .map(({ nombre, enLaCalle, clientes }) => ({ nombre, cantidad: enLaCalle, clientes }));
}

/** `datos` is {nombre, activo}. */
export function guardarEnvase(db: Base, id: number | null, datos: Campos, usuarioId: number): Envase {
  const nombre = textoOpcional(datos.nombre, 60) ?? '';
  if (nombre.length < 2) {
    throw new ErrorUsuario(
      'Escribí el nombre del envase.',
      'Por ejemplo: Cajón de cerveza 1 L, Bidón de 20 L.',
    );
  }
  return transaccion(db, () => {
    controlarNombre(db, nombre, id);
    const guardado =
      id === null
        ? crearEnvase(db, nombre, usuarioId)
        : cambiarEnvase(db, id, nombre, datos.activo, usuarioId);
    // Read again with the inactive kinds included, since this very change may have switched it
    // off.
    const envase = listarEnvases(db, true).find((e) => e.id === guardado);
    if (!envase) throw new Error(`El envase ${guardado} no se guardó`);
    return envase;
  });
}

function crearEnvase(db: Base, nombre: string, usuarioId: number): number {
  const { id } = ejecutar(
    db,
    sql`INSERT INTO envases (nombre, creado) VALUES (${nombre}, ${new Date().toISOString()})`,
  );
  const descripcion = `Agregó el envase ${nombre}`;
  registrar(db, {
    usuarioId,
    accion: 'crear',
    entidad: 'envase',
    entidadId: id,
    descripcion,
    despues: { nombre, activo: 1 },
  });
  return id;
}

function cambiarEnvase(db: Base, id: number, nombre: string, seUsa: unknown, usuarioId: number): number {
  const antes = leerFila(db, 'envase', id);
  if (!antes) throw noEncontrado('ese envase');
  // A missing activo keeps the present value; an explicit false retires the kind.
  const activo = (seUsa ?? antes.activo) ? 1 : 0;
  ejecutar(db, sql`UPDATE envases SET nombre = ${nombre}, activo = ${activo} WHERE id = ${id}`);
  const descripcion = `${activo ? 'Cambió' : 'Dejó de usar'} el envase ${nombre}`;
  const despues = { nombre, activo };
  registrar(db, {
    usuarioId,
    accion: 'modificar',
    entidad: 'envase',
    entidadId: id,
    descripcion,
    antes,
    despues,
  });
  return id;
}

function controlarNombre(db: Base, nombre: string, id: number | null): void {
  // IS NOT also works for a new kind: with a null id it keeps all rows, where <> would give NULL
  // and keep none. Case is folded in JavaScript because SQLite's built-in lower() handles just
  // ASCII by default, so CAJÓN and Cajón would differ.
  const otros = columna<string>(db, sql`SELECT nombre FROM envases WHERE activo = 1 AND id IS NOT ${id}`);
  if (otros.some((otro) => otro.toLocaleLowerCase(LOCALE) === nombre.toLocaleLowerCase(LOCALE))) {
    throw new ErrorUsuario('Ya hay un envase con ese nombre.');
  }
}

export const ENTIDAD_ENVASE: EspecificacionTabla = {
  nombreVisible: 'el envase',
  tabla: 'envases',
  columnas: ['nombre', 'activo'],
  columnaActivo: 'activo',
  validarDeshacer(db, { nombre, activo }, _actual, id) {
    // Undoing back to a kind in use needs its name to be free, as another may have taken it since.
    // Retired kinds may share names, so they skip the check.
    if (activo === 1) controlarNombre(db, String(nombre), id);
  },
};

// --- What each article carries -------------------------------------------------------------------

interface Lleva {
  envaseId: number | null;
  porUnidad: number;
}

/** For the sales from now on. `datos` is {envaseId, porUnidad}. */
export function asignarEnvase(db: Base, productoId: number, datos: Campos, usuarioId: number): void {
  const producto = fila<Lleva & { articulo: string }>(
    db,
    sql`SELECT nombre AS articulo, envase_id AS envaseId, envases_por_unidad AS porUnidad
        FROM productos WHERE id = ${productoId} AND activo = 1`,
  );
  if (!producto) throw noEncontrado('ese {producto}');
  // Taking the article's name out leaves exactly the two columns that deshacerEnvaseDeProducto
  // puts back.
  const { articulo, ...antes } = producto;
  // Blank means the article stops carrying a container; anything else has to be a kind in use.
  const envaseId = estaVacio(datos.envaseId) ? null : idDe(datos.envaseId);
  const envase = dato<string>(db, sql`SELECT nombre FROM envases WHERE id = ${envaseId} AND activo = 1`);
  if (envaseId !== null && !envase) throw noEncontrado('ese envase');
  // Blank counts as 1; 1000 is the most accepted, so 1001 fails.
  const porUnidad = leerCantidad(
    loEscrito(datos.porUnidad) ?? 1,
    [CANTIDAD_MINIMA, 1000],
    'Escribí cuántos envases lleva cada unidad.',
    'Por ejemplo: 1 si se vende por cajón, 12 si se vende el pack de 12 botellas.',
  );
  transaccion(db, () => {
    ponerEnvase(db, productoId, { envaseId, porUnidad });
    const lleva = envase
      ? `lleva ${cuantos(porUnidad, 'envase')} (${envase})`
      : 'ya no lleva envase retornable';
    const descripcion = `${articulo} ${lleva}`;
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'producto_envase',
      entidadId: productoId,
      descripcion,
      antes,
    });
  });
}

export const deshacerEnvaseDeProducto: Deshacedor = (db, { entidadId, antes }) => {
  ponerEnvase(db, entidadId, antes as Lleva);
  return undefined;
};

/**
 * Shared by the change and its undo, and writes both columns at once. It leaves no audit record of
 * its own.
 */
function ponerEnvase(db: Base, productoId: number | null, { envaseId, porUnidad }: Lleva): void {
  ejecutar(
    db,
    sql`UPDATE productos SET envase_id = ${envaseId}, envases_por_unidad = ${porUnidad} WHERE id = ${productoId}`,
  );
}

// --- What each customer holds --------------------------------------------------------------------

export interface SaldoEnvase {
  envaseId: number;
  nombre: string;
  /** Negative when more came back than the ledger knew of. */
  saldo: number;
}

export function saldoEnvases(db: Base, clienteId: number): SaldoEnvase[] {
  return saldosDeEnvases(db, [clienteId]).get(clienteId) ?? [];
}

export function saldosDeEnvases(db: Base, clienteIds: readonly number[]): ReadonlyMap<number, SaldoEnvase[]> {
  // Zero balances are dropped and negative ones kept, unlike in quienesTienen. INDEXED BY makes
  // SQLite refuse the query if ix_envase_mov_cliente is missing, so that index cannot be renamed
  // or dropped without changing this.
  return filasDeCada<SaldoEnvase>(
    db,
    sql`SELECT m.cliente_id AS de, e.id AS envaseId, e.nombre, ROUND(SUM(m.cantidad), 3) AS saldo
        FROM envase_movimientos m INDEXED BY ix_envase_mov_cliente JOIN envases e ON e.id = m.envase_id
        WHERE m.cliente_id IN ${conjunto(clienteIds)} AND m.activo = 1
        GROUP BY m.cliente_id, e.id HAVING saldo <> 0 ORDER BY ${alfabetico(sql`e.nombre`)}`,
  );
}

export interface MovimientoEnvase {
  id: number;
  fecha: string;
  envase: string;
  cantidad: number;
  tipo: TipoMovimientoEnvase;
  detalle: string | null;
  usuario: string | null;
  ventaNumero: number | null;
}

/** Newest first. */
export function movimientosEnvases(db: Base, clienteId: number, limite: number = TOPE_DE_LISTA.envases) {
  // Left joins keep movements that have no sale or user. The id orders those written at the same
  // moment.
  return filas<MovimientoEnvase>(
    db,
    sql`SELECT m.id, m.fecha, e.nombre AS envase, m.cantidad, m.tipo, m.detalle, u.nombre AS usuario,
               v.numero AS ventaNumero
        FROM envase_movimientos m JOIN envases e ON e.id = m.envase_id
        LEFT JOIN usuarios u ON u.id = m.usuario_id LEFT JOIN ventas v ON v.id = m.venta_id
        WHERE m.cliente_id = ${clienteId} AND m.activo = 1 ORDER BY m.fecha DESC, m.id DESC LIMIT ${limite}`,
  );
}

export interface Tenedor {
  clienteId: number;
  nombre: string;
  saldo: number;
}

/** Those who hold most come first. */
export function clientesConEnvases(db: Base, envaseId: number, limite: number = TOPE_DE_LISTA.tenedores) {
  return filas<Tenedor>(
    db,
    sql`SELECT c.id AS clienteId, c.nombre, t.saldo FROM (${quienesTienen(envaseId)}) t
        JOIN clientes c ON c.id = t.cliente_id ORDER BY t.saldo DESC, ${alfabetico(sql`c.nombre`)} LIMIT ${limite}`,
  );
}

/**
 * One row per customer with a balance above zero. Both the totals and the list of holders build on
 * it, so they agree on who counts; they rely on the column names cliente_id and saldo. Balances of
 * 33 and -2 give a single row, and the total stays 33.
 */
function quienesTienen(envaseId: number): Sql {
  return sql`SELECT cliente_id, ROUND(SUM(cantidad), 3) AS saldo FROM envase_movimientos
             WHERE activo = 1 AND envase_id = ${envaseId} GROUP BY cliente_id HAVING saldo > 0`;
}

// --- The ledger ----------------------------------------------------------------------------------

const VERBOS = { devuelve: 'devolvió', entrega: 'se llevó', ajuste: 'ajuste de' } as const;

/** At the counter. `datos` is {tipo, items: [{envaseId, cantidad}], detalle}. Gives the change, if there was one. */
export function anotarEnvases(db: Base, clienteId: number, datos: Campos, usuarioId: number): number | null {
  // No activo condition: a customer who was switched off can still give containers back.
  const cliente = dato<string>(db, sql`SELECT nombre FROM clientes WHERE id = ${clienteId}`);
  if (cliente === undefined) throw noEncontrado('ese cliente');
  const { items, detalle } = datos;
  const tipo = leerTipo(datos.tipo);
  return transaccion(db, () => {
    const { ids, partes } = insertarEnvases(db, clienteId, { tipo, items, detalle }, usuarioId);
    if (ids.length === 0) return null;
    const descripcion = `${cliente} ${VERBOS[tipo]} envases: ${partes.join(', ')}`;
    return registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'envases_cliente',
      entidadId: clienteId,
      descripcion,
      antes: { ids },
    });
  });
}

/**
 * The keys of VERBOS are the kinds accepted by hand. "venta" is not among them, since those rows
 * belong to a sale and follow its annulment.
 */
function leerTipo(tipo: unknown): keyof typeof VERBOS {
  if (!esClaveDe(VERBOS, tipo)) throw new ErrorUsuario('Elegí qué pasó con los envases.');
  return tipo;
}

/** Inside the caller's transaction. Gives the new rows, and each one in words: "3 Cajón de cerveza". */
export function insertarEnvases(
  db: Base,
  clienteId: number,
  {
    tipo,
    items,
    detalle,
    hojaId,
  }: { tipo: keyof typeof VERBOS; items: unknown; detalle?: unknown; hojaId?: number },
  usuarioId: number,
): { ids: number[]; partes: string[] } {
  const ids: number[] = [];
  const partes: string[] = [];
  for (const item of listaDe(items)) {
    const cantidad = cantidadDe(item.cantidad);
    // Lines without a quantity are skipped, so a form may send one for each kind.
    if (!cantidad) continue;
    // The direction comes from tipo, so a minus sign is refused except in a correction, which can
    // go both ways.
    if (Math.abs(cantidad) > CANTIDAD_MAXIMA || (cantidad < 0 && tipo !== 'ajuste')) {
      throw new ErrorUsuario('Revisá la cantidad de envases.');
    }
    const envaseId = idDe(item.envaseId);
    // Retired kinds are accepted too, as customers may still hold them.
    const envase = dato<string>(db, sql`SELECT nombre FROM envases WHERE id = ${envaseId}`);
    if (envase === undefined) throw noEncontrado('ese envase');
    // A return is stored with its sign turned: 5 given back becomes -5, while a correction of -2
    // stays -2. If a later item fails, the rows already inserted depend on the caller's
    // transaction to be taken back.
    const { id } = ejecutar(
      db,
      sql`INSERT INTO envase_movimientos (cliente_id, envase_id, cantidad, tipo, hoja_id, detalle, usuario_id, fecha)
          VALUES (${clienteId}, ${envaseId}, ${tipo === 'devuelve' ? -cantidad : cantidad}, ${tipo}, ${hojaId ?? null},
                  ${notaOpcional(detalle, 200)}, ${usuarioId}, ${new Date().toISOString()})`,
    );
    ids.push(id);
    // The text keeps the quantity as entered, since the verb already tells the direction.
    partes.push(`${conComa(cantidad)} ${envase}`);
  }
  return { ids, partes };
}

export function quitarMovimientosEnvases(db: Base, ids: readonly number[]): void {
  // Switched off, not deleted; the balance queries skip rows with activo 0.
  ejecutar(db, sql`UPDATE envase_movimientos SET activo = 0 WHERE id IN ${conjunto(ids)}`);
}

export const deshacerEnvasesDeCliente: Deshacedor = (db, { antes }) => {
  quitarMovimientosEnvases(db, idsDe(campos(antes).ids));
  return undefined;
};

// --- As a sale's neighbour -----------------------------------------------------------------------

export function envasesDeVenta(db: Base, ventaId: number, clienteId: number, usuarioId: number): void {
  // One row per kind of container, adding up the sale's lines: 2 units carrying 1 each and 3 packs
  // carrying 12 give 38. The result is stored, so changing an article's container later does not
  // alter past sales. Kinds that add up to zero get no row.
  ejecutar(
    db,
    sql`INSERT INTO envase_movimientos (cliente_id, envase_id, cantidad, tipo, venta_id, usuario_id, fecha)
        SELECT ${clienteId}, p.envase_id, ROUND(SUM(i.cantidad * p.envases_por_unidad), 3) AS suma, 'venta',
               i.venta_id, ${usuarioId}, ${new Date().toISOString()}
        FROM venta_items i JOIN productos p ON p.id = i.producto_id
        WHERE i.venta_id = ${ventaId} AND p.envase_id IS NOT NULL GROUP BY p.envase_id HAVING suma <> 0`,
  );
}

export function envasesAlAnular(db: Base, ventaId: number, reaplicar: boolean): void {
  // Reaches just the rows the sale itself wrote; what the customer returned later stays, so its
  // balance may turn negative. With reaplicar true the same rows count again, with no new ones
  // added.
  ejecutar(
    db,
    sql`UPDATE envase_movimientos SET activo = ${reaplicar ? 1 : 0} WHERE venta_id = ${ventaId} AND tipo = 'venta'`,
  );
}
