/*
 * Lists, totals and exports the cheques held, records what becomes of them, and validates and
 * stores a cheque that comes with a payment. A state change runs in one transaction: the new state
 * is checked, the entries in the supplier's or the customer's account are written, then the cheque
 * row, then an audit record with the former state and the ids of those entries. deshacerCheque
 * works from that record to put things back. Cheques are switched off through activo, not deleted,
 * so that an undone payment can bring its cheque back.
 */
import {
  cualCheque,
  type DatosCheque,
  type EstadoCheque,
  NOMBRE_ESTADO_CHEQUE,
  NOMBRE_TIPO_CHEQUE,
  plazoDeCheque,
  TOPE_DE_LISTA,
} from '#shared/distribuidora.ts';
import {
  cuitValido,
  dentroDe,
  esDia,
  formatearImporte,
  normalizarBusqueda,
  soloDigitos,
  texto,
} from '#shared/formato.ts';
import { esClaveDe, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, fila, filas, Sql, sql, transaccion, unir } from '../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../archivos/planilla/index.ts';
import { anotarMovimiento } from '../clientes/cuenta.ts';
import { obtenerCliente } from '../clientes/ficha.ts';
import { anotarEnCuenta, apagarAsiento } from '../compras/cuentas.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  diaONada,
  idDe,
  leerImporte,
  leerImporteONada,
  mayusculasOpcional,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { cambiarFila } from './filas.ts';

/** The portfolio: a cheque comes in with a customer's payment, and leaves for the bank or for a supplier. */

export interface Cheque extends DatosCheque {
  id: number;
  clienteId: number | null;
  cliente: string | null;
  estado: EstadoCheque;
  estadoFecha: string | null;
  proveedorId: number | null;
  proveedor: string | null;
  destino: string | null;
  motivo: string | null;
  notas: string | null;
  recibido: string;
  /** From today to its payment day. */
  dias: number;
}

/**
 * With nothing given, the list is the portfolio. Values that do not parse as days, and a plazo
 * that is not a known key, narrow nothing instead of failing.
 */
export interface FiltroCheques {
  /** A state, or "todos". */
  estado?: string | undefined;
  /** Only those in that part of their time: see `plazoDeCheque`. */
  plazo?: string | undefined;
  q?: string | undefined;
  /** Payment days, both included. */
  desde?: string | undefined;
  hasta?: string | undefined;
}

/** The portfolio from the next to deposit on, any other list from the last that moved back. */
export function listarCheques(
  db: Base,
  { estado = 'cartera', plazo, q = '', desde, hasta }: FiltroCheques = {},
): Cheque[] {
  // A condition that does not apply leaves false in the array, and the filter on Sql drops it. The
  // first one is unconditional, so the WHERE is never empty.
  const condiciones = [
    sql`ch.activo = 1`,
    estado !== 'todos' && sql`ch.estado = ${estado}`,
    esDia(desde) && sql`ch.pago >= ${desde}`,
    esDia(hasta) && sql`ch.pago <= ${hasta}`,
  ].filter((condicion) => condicion instanceof Sql);
  const orden =
    estado === 'cartera' ? sql`ch.pago, ch.id` : sql`COALESCE(ch.estado_fecha, ch.creado) DESC, ch.id DESC`;
  const cheques = leerCheques(
    db,
    sql`${unir(condiciones, ' AND ')} ORDER BY ${orden} LIMIT ${TOPE_DE_LISTA.cheques}`,
  ).filter(({ dias }) => {
    const plazos = plazoDeCheque(dias);
    return !esClaveDe(plazos, plazo) || plazos[plazo];
  });
  if (q.trim() === '') return cheques;
  const buscado = normalizarBusqueda(q);
  return cheques.filter((c) =>
    normalizarBusqueda([c.banco, c.numero, c.librador, c.cliente, c.proveedor].join(' ')).includes(buscado),
  );
}

export function obtenerCheque(db: Base, id: number): Cheque {
  // A cheque whose payment was undone has activo 0 and counts as not found, so it can neither be
  // changed nor have a change undone.
  const [cheque] = leerCheques(db, sql`ch.id = ${id} AND ch.activo = 1`);
  if (!cheque) throw noEncontrado('ese cheque');
  return cheque;
}

export function resumenCheques(db: Base) {
  // Reads without the list's row cap, so the totals cover the whole portfolio. The three flags are
  // counted independently: a cheque with two of them set would count in both, while
  // carteraCentavos adds each amount once.
  const cartera = filas<{ importe: number; dias: number }>(
    db,
    sql`SELECT importe_centavos AS importe, ${diasHastaElPago()} AS dias FROM cheques
        WHERE activo = 1 AND estado = 'cartera'`,
  ).map(({ importe, dias }) => ({ importe, ...plazoDeCheque(dias) }));
  const paraDepositar = cartera.filter((c) => c.paraDepositar);
  return {
    paraDepositar: paraDepositar.length,
    paraDepositarCentavos: sumarPor(paraDepositar, (c) => c.importe),
    porVencer: cartera.filter((c) => c.porVencer).length,
    vencidos: cartera.filter((c) => c.vencido).length,
    carteraCentavos: sumarPor(cartera, (c) => c.importe),
  };
}

export function exportarCheques(db: Base, filtro: FiltroCheques): HojaXlsx {
  return armarHoja('Cheques', COLUMNAS, listarCheques(db, filtro));
}

const COLUMNAS: readonly Columna<Cheque>[] = [
  ['Recibido', 'fechaHora', 16, (c) => c.recibido],
  ['Cliente', 'texto', 26, (c) => c.cliente],
  ['Banco', 'texto', 18, (c) => c.banco],
  ['Tipo', 'texto', 8, (c) => NOMBRE_TIPO_CHEQUE[c.tipo]],
  ['Número', 'texto', 14, (c) => c.numero],
  ['Librador', 'texto', 26, (c) => c.librador],
  ['CUIT', 'texto', 14, (c) => c.cuit],
  ['Emisión', 'fecha', 11, (c) => c.emision],
  ['Fecha de cobro', 'fecha', 13, (c) => c.pago],
  ['Importe', 'dinero', 14, (c) => pesosXlsx(c.importeCentavos)],
  ['Estado', 'texto', 20, (c) => NOMBRE_ESTADO_CHEQUE[c.estado]],
  ['Desde', 'fecha', 11, (c) => c.estadoFecha],
  ['Proveedor o destino', 'texto', 24, (c) => c.proveedor ?? c.destino],
  ['Motivo', 'texto', 24, (c) => c.motivo],
];

/**
 * Whole days: 3 for a payment day three days ahead, -1 for yesterday's. ROUND comes first because
 * the cast alone would cut off a fraction left by floating point. It is a function so that today
 * is taken at each query, not once at load. The column pago is unqualified to serve both the
 * joined and the plain query, so no joined table may have a column of that name.
 */
const diasHastaElPago = () => sql`CAST(ROUND(julianday(pago) - julianday(${dentroDe(0)})) AS INTEGER)`;

/** `cuales` is the query's end, after its WHERE. */
function leerCheques(db: Base, cuales: Sql): Cheque[] {
  return filas(
    db,
    sql`SELECT ch.id, ch.tipo, ch.banco, ch.numero, ch.emision, ch.pago, ch.librador, ch.cuit,
               ch.importe_centavos AS importeCentavos, ch.cliente_id AS clienteId, c.nombre AS cliente, ch.estado,
               ch.estado_fecha AS estadoFecha, ch.proveedor_id AS proveedorId, p.nombre AS proveedor, ch.destino,
               ch.motivo, ch.notas, ch.creado AS recibido, ${diasHastaElPago()} AS dias
        FROM cheques ch LEFT JOIN clientes c ON c.id = ch.cliente_id LEFT JOIN proveedores p ON p.id = ch.proveedor_id
        WHERE ${cuales}`,
  );
}

// --- What becomes of it --------------------------------------------------------------------------

interface FilaEstado {
  /**
   * The keys are column names, because the object goes as it is to cambiarFila, both when a change
   * is written and when deshacerCheque restores it.
   */
  estado: EstadoCheque;
  estado_fecha: string | null;
  proveedor_id: number | null;
  destino: string | null;
  motivo: string | null;
}

/** The rows that a change wrote in other accounts. */
interface Movimientos {
  proveedorMovId?: number;
  cuentaMovId?: number;
  gastosMovId?: number;
}

/**
 * What entregar and rechazar hand back to cambiarEstadoCheque: cambios holds the extra columns to
 * write, and the ids go into the audit record for the undo.
 */
interface Efecto extends Movimientos {
  descripcion: string;
  cambios?: Partial<FilaEstado>;
}

/**
 * No change moves the till. `datos` is {estado, fecha}; to hand it over also {proveedorId, destino, restarCuenta},
 * and for a rejection {motivo, gastosCentavos}.
 */
export function cambiarEstadoCheque(db: Base, id: number, datos: Campos, usuarioId: number): Cheque {
  // Account entries, cheque row and audit record stand or fall together: an error thrown at a
  // later step also takes back an entry already made in an account.
  return transaccion(db, () => {
    const cheque = obtenerCheque(db, id);
    const estado = leerEstadoNuevo(cheque, datos.estado);
    const hoy = dentroDe(0);
    const dia = esDia(datos.fecha) ? datos.fecha : hoy;
    if (dia > hoy) throw new ErrorUsuario('La fecha no puede ser posterior a hoy.');

    // The account entries come first because their ids are needed for the record. States other
    // than these two touch no account. The rest pattern leaves just the ids in movimientos.
    const { descripcion, cambios, ...movimientos }: Efecto =
      estado === 'entregado'
        ? entregar(db, cheque, datos, usuarioId)
        : estado === 'rechazado'
          ? rechazar(db, cheque, datos, usuarioId)
          : { descripcion: `Anotó ${estado} el ${nombrar(cheque)}` };
    // Columns that cambios does not name keep their value: a cheque given to a supplier and then
    // rejected still shows who had it.
    cambiarFila(db, 'cheques', id, { estado, estado_fecha: dia, ...cambios });
    const { estadoFecha, proveedorId, destino, motivo } = cheque;
    // Built from the cheque as read before the update, so the record holds the old values. For a
    // portfolio cheque handed to supplier 4 it keeps estado cartera, next to the proveedorMovId if
    // the account was lowered.
    const eraAsi: FilaEstado = {
      estado: cheque.estado,
      estado_fecha: estadoFecha,
      proveedor_id: proveedorId,
      destino,
      motivo,
    };
    const antes = { id, fila: eraAsi, ...movimientos };
    registrar(db, { usuarioId, accion: 'modificar', entidad: 'cheque', entidadId: id, descripcion, antes });
    return obtenerCheque(db, id);
  });
}

/**
 * Allowed moves: from the portfolio to any other state, and from any state but rechazado to
 * rechazado. A rejected cheque therefore accepts no further change, and going back to cartera is
 * left to the undo, which also takes back the account entries.
 */
function leerEstadoNuevo({ estado }: Cheque, nuevo: unknown): EstadoCheque {
  if (!esClaveDe(NOMBRE_ESTADO_CHEQUE, nuevo)) throw new ErrorUsuario('Elegí qué pasó con el cheque.');
  if (nuevo === estado) throw new ErrorUsuario(`El cheque ya figura ${enMinuscula(estado)}.`);
  if (nuevo === 'cartera') throw new ErrorUsuario('Para volverlo a la cartera, deshacé el último cambio.');
  if (nuevo !== 'rechazado' && estado !== 'cartera') {
    throw new ErrorUsuario(
      `El cheque está ${enMinuscula(estado)}.`,
      'Sólo se puede cambiar un cheque que está en cartera.',
    );
  }
  return nuevo;
}

function entregar(db: Base, cheque: Cheque, datos: Campos, usuarioId: number): Efecto {
  const proveedorId = idDe(datos.proveedorId) || null;
  // With no supplier given, the comparison with NULL finds no row, so the check below looks at
  // proveedorId first to tell "none chosen" from "no longer active".
  const proveedor = dato<string>(
    db,
    sql`SELECT nombre FROM proveedores WHERE id = ${proveedorId} AND activo = 1`,
  );
  if (proveedorId !== null && proveedor === undefined) throw new ErrorUsuario('Ese proveedor ya no está.');
  const destino = textoOpcional(datos.destino, 80);
  if (proveedorId === null && !destino)
    throw new ErrorUsuario('Elegí a qué proveedor se lo diste, o escribí a quién.');

  const cambios = { proveedor_id: proveedorId, destino };
  const descripcion = `Le dio el ${nombrar(cheque)} a ${proveedor ?? destino}`;
  // Only an explicit false leaves the supplier's account as it is; a missing restarCuenta lowers
  // it, so a cheque of 50000 centavos is entered as -50000.
  if (proveedorId === null || datos.restarCuenta === false) return { descripcion, cambios };
  const pago = {
    tipo: 'pago',
    importeCentavos: -cheque.importeCentavos,
    medio: 'cheque',
    detalle: `Cheque ${cualCheque(cheque)}`,
  } as const;
  const proveedorMovId = anotarEnCuenta(db, proveedorId, pago, usuarioId);
  return { descripcion: `${descripcion} (baja su cuenta)`, cambios, proveedorMovId };
}

/**
 * The customer owes again what it paid, since when it did, and the bank's costs from today on. What a supplier was paid
 * with it stays as it is.
 */
function rechazar(db: Base, cheque: Cheque, datos: Campos, usuarioId: number): Efecto {
  const motivo = textoOpcional(datos.motivo, 120);
  const gastos = leerImporteONada(datos.gastosCentavos, 'Revisá los gastos del rechazo.');
  const { clienteId } = cheque;
  const descripcion = `Anotó rechazado el ${nombrar(cheque)}${clienteId === null ? '' : ': vuelve a la cuenta del cliente'}${
    motivo ? ` (${motivo})` : ''
  }`;
  if (clienteId === null) return { descripcion, cambios: { motivo } };

  const { nombre, activo } = obtenerCliente(db, clienteId);
  // No list shows what a switched-off customer owes.
  if (!activo) {
    throw new ErrorUsuario(
      `${nombre} está dado de baja.`,
      'Deshacé su baja en Actividad, para que vuelva a deber el cheque.',
    );
  }
  const ajuste = { clienteId, tipo: 'ajuste', usuarioId } as const;
  // Positive amounts raise the debt: a cheque of 100000 centavos with 2500 in costs adds 102500 in
  // two entries. This one carries the payment's cobroId, read from the row because Cheque does not
  // have it; the costs below carry none.
  const cuentaMovId = anotarMovimiento(db, {
    ...ajuste,
    importe: cheque.importeCentavos,
    cobroId: dato<number>(db, sql`SELECT cobro_id FROM cheques WHERE id = ${cheque.id}`),
    detalle: `Cheque rechazado ${cualCheque(cheque)}${motivo ? `: ${motivo}` : ''}`,
  });
  if (gastos === 0) return { descripcion, cambios: { motivo }, cuentaMovId };
  const detalle = `Gastos del cheque rechazado ${cualCheque(cheque)}`;
  const gastosMovId = anotarMovimiento(db, { ...ajuste, importe: gastos, detalle });
  return { descripcion, cambios: { motivo }, cuentaMovId, gastosMovId };
}

/** Also the only way back into the portfolio. */
export const deshacerCheque: Deshacedor = (db, cambio) => {
  const {
    id,
    fila: antes,
    proveedorMovId,
    cuentaMovId,
    gastosMovId,
  } = cambio.antes as Movimientos & { id: number; fila: FilaEstado };
  const cheque = obtenerCheque(db, id);
  // While rejected, the cheque does not block its bank and number, so the same one may have been
  // brought again since. The check must come before cambiarFila: afterwards this row would match
  // itself.
  if (cheque.estado === 'rechazado') controlarQueNoEste(db, cheque);
  cambiarFila(db, 'cheques', id, { ...antes });
  if (proveedorMovId) apagarAsiento(db, proveedorMovId);
  // An id that was not recorded becomes NULL, which matches no row in IN, so the statement does
  // nothing for a handover.
  ejecutar(
    db,
    sql`UPDATE cuenta_movimientos SET activo = 0 WHERE id IN (${cuentaMovId ?? null}, ${gastosMovId ?? null})`,
  );
  return undefined;
};

const enMinuscula = (estado: EstadoCheque) => NOMBRE_ESTADO_CHEQUE[estado].toLowerCase();
const nombrar = (cheque: DatosCheque) =>
  `cheque ${cualCheque(cheque)} (${formatearImporte(cheque.importeCentavos)})`;

// --- As a payment's neighbour --------------------------------------------------------------------

export function validarCheque(valor: unknown): DatosCheque {
  const datos = campos(valor);
  const banco = textoOpcional(datos.banco, 60);
  if (!banco) throw new ErrorUsuario('Escribí el banco del cheque.');
  // Spaces go before the cut, so "12 345 678" is stored as 12345678. controlarQueNoEste compares
  // the number exactly, and a spaced copy would otherwise pass as another cheque.
  const numero = texto(datos.numero).replace(/\s/g, '').slice(0, 30);
  if (!numero) throw new ErrorUsuario('Escribí el número del cheque.');
  const { pago } = datos;
  if (!esDia(pago))
    throw new ErrorUsuario('Elegí la fecha de cobro del cheque.', 'Si es al día, la de hoy o la de emisión.');
  const emision = diaONada(datos.emision);
  if (emision && emision > pago)
    throw new ErrorUsuario('La fecha de cobro no puede ser anterior a la de emisión.');
  const librador = mayusculasOpcional(datos.librador, 80);
  if (!librador) throw new ErrorUsuario('Escribí quién firma el cheque (el librador).');
  const cuit = soloDigitos(texto(datos.cuit)) || null;
  if (cuit && !cuitValido(cuit))
    throw new ErrorUsuario('El CUIT del librador no es válido: revisá los números.');
  const importeCentavos = leerImporte(datos.importeCentavos, 1, 'Revisá el importe del cheque.');
  // Whatever is not exactly "echeq" is stored as "fisico", without an error.
  return {
    tipo: datos.tipo === 'echeq' ? 'echeq' : 'fisico',
    banco,
    numero,
    emision,
    pago,
    librador,
    cuit,
    importeCentavos,
  };
}

/** Inside the payment's transaction, whose audit row covers it. */
export function anotarCheque(
  db: Base,
  cheque: DatosCheque,
  { clienteId, cobroId }: { clienteId: number; cobroId: number },
  usuarioId: number,
): number {
  controlarQueNoEste(db, cheque);
  const { tipo, banco, numero, emision, pago, librador, cuit, importeCentavos } = cheque;
  const ahora = new Date().toISOString();
  // The insert does not name estado or activo, so the table's defaults set them.
  return ejecutar(
    db,
    sql`INSERT INTO cheques
          (tipo, banco, numero, emision, pago, librador, cuit, importe_centavos, cliente_id, cobro_id, usuario_id,
           creado, actualizado)
        VALUES
          (${tipo}, ${banco}, ${numero}, ${emision}, ${pago}, ${librador}, ${cuit}, ${importeCentavos}, ${clienteId},
           ${cobroId}, ${usuarioId}, ${ahora}, ${ahora})`,
  ).id;
}

/** The payment that brought it is undone. */
export function quitarChequeDeCobro(db: Base, cobroId: number): void {
  const cheque = fila<{ id: number; estado: EstadoCheque }>(
    db,
    sql`SELECT id, estado FROM cheques WHERE cobro_id = ${cobroId} AND activo = 1`,
  );
  if (!cheque) return;
  // Once out of the portfolio, the cheque has a later change of its own, possibly with account
  // entries, that must be undone first.
  if (cheque.estado !== 'cartera') {
    throw new ErrorUsuario(
      `No se puede deshacer: el cheque ya figura ${enMinuscula(cheque.estado)}.`,
      'Si era de otro cliente, deshacé antes ese cambio en Actividad.',
    );
  }
  cambiarFila(db, 'cheques', cheque.id, { activo: 0 });
}

/** It counts again, unless somebody brought it anew since. */
export function reponerChequeDeCobro(db: Base, cobroId: number): void {
  const cheque = fila<{ id: number; banco: string; numero: string }>(
    db,
    sql`SELECT id, banco, numero FROM cheques WHERE cobro_id = ${cobroId}`,
  );
  if (!cheque) return;
  // Being off, this row does not match itself; the check has to run before it is switched on.
  controlarQueNoEste(db, cheque);
  cambiarFila(db, 'cheques', cheque.id, { activo: 1 });
}

/** One that bounced may be brought again. */
function controlarQueNoEste(db: Base, cheque: Pick<DatosCheque, 'banco' | 'numero'>): void {
  // Bank and number are compared as stored, whatever the drawer or the amount. Cheques that left
  // the portfolio without bouncing still block a repeat.
  const igual = sql`SELECT 1 FROM cheques
                    WHERE banco = ${cheque.banco} AND numero = ${cheque.numero} AND activo = 1 AND estado <> 'rechazado'`;
  if (dato(db, igual)) throw new ErrorUsuario(`El cheque ${cualCheque(cheque)} ya está en la cartera.`);
}
