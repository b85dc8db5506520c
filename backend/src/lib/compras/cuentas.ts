/*
 * Keeps what the shop owes each supplier as signed entries in `proveedor_movimientos`, and works
 * out from them what is overdue. A payment or an adjustment checks the supplier, writes its entry
 * through `anotarEnCuenta`, leaves an audit row and returns the account read afresh, all in one
 * transaction. The `antes` of that audit row is what `deshacerAsiento` later reads to take the
 * entry back. Due days aren't stored with the entries: `vencimientos` derives them at each
 * reading, by matching the balance with the received purchases.
 */
import { esMedioProveedor, type MedioProveedor, NOMBRE_MEDIO } from '#shared/compras.ts';
import { dentroDe, formatearImporte } from '#shared/formato.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, ejecutar, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import { devolverALaCaja, salidaDeCaja } from '../caja/salidas.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, idDe, leerDiferencia, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { importe } from './entrada.ts';
import { proveedorActivo, SALDO_PROVEEDOR } from './proveedores.ts';

/** Each supplier's account. Its entries are never changed or deleted, only switched off. */

export interface CuentaProveedor {
  proveedorId: number;
  nombre: string;
  telefono: string | null;
  /** Positive: the shop owes. */
  saldoCentavos: number;
  vencidoCentavos: number;
  /** The nearest due day that hasn't passed. */
  proximoVence: string | null;
}

export interface MovimientoProveedor {
  id: number;
  fecha: string;
  tipo: 'compra' | 'pago' | 'ajuste';
  importeCentavos: number;
  compraId: number | null;
  compraNumero: number | null;
  medio: MedioProveedor | null;
  detalle: string | null;
  usuario: string;
}

export interface EstadoDeCuenta {
  cuenta: CuentaProveedor;
  /** The newest 300. */
  movimientos: MovimientoProveedor[];
}

/** Every account that isn't even, also of a deleted supplier: the largest debt first. */
export function cuentasProveedores(db: Base): CuentaProveedor[] {
  // `saldoCentavos` is the alias given in the SELECT of `leerCuentas`; SQLite accepts it in a
  // WHERE, so renaming it there breaks this condition. Negative balances, in the shop's favour,
  // are listed too.
  return leerCuentas(db, sql`saldoCentavos <> 0`);
}

/**
 * Finds deleted suppliers as well, since `resumenDeCuenta` looks only at the id, and throws when
 * there is no such row. Entries that were switched off are left out. The LEFT JOINs keep entries
 * that have no purchase, such as payments, and those without a user.
 */
export function cuentaProveedor(db: Base, id: number): EstadoDeCuenta {
  return {
    cuenta: resumenDeCuenta(db, id),
    movimientos: filas(
      db,
      sql`SELECT m.id, m.fecha, m.tipo, m.importe_centavos AS importeCentavos, m.compra_id AS compraId,
                 c.numero AS compraNumero, m.medio, m.detalle, COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario
          FROM proveedor_movimientos m
          LEFT JOIN compras c ON c.id = m.compra_id
          LEFT JOIN usuarios u ON u.id = m.usuario_id
          WHERE m.proveedor_id = ${id} AND m.activo = 1 ORDER BY m.id DESC LIMIT 300`,
    ),
  };
}

export function saldoProveedor(db: Base, id: number): number {
  return resumenDeCuenta(db, id).saldoCentavos;
}

interface CambioDeCuenta {
  cuenta: CuentaProveedor;
  cambioId: number;
}

/** `datos` is {importeCentavos, medio, detalle}. It is tied to no purchase, and may be more than is owed. */
export function pagarProveedor(db: Base, id: number, datos: Campos, autorId: number): CambioDeCuenta {
  // Till movement, account entry and audit row go together: without the transaction, a failure
  // halfway could take cash from the till and leave the debt as it was.
  return transaccion(db, () => {
    const { nombre } = proveedorConCuenta(db, id);
    // At least 1, so the entry below, with its sign turned, is sure to be negative.
    const centavos = importe(datos.importeCentavos, 'el importe del pago');
    const { medio } = datos;
    // Also narrows `medio` to its type, which the lookup in `NOMBRE_MEDIO` needs.
    if (!esMedioProveedor(medio)) throw new ErrorUsuario('Elegí cómo le pagás.');
    const detalle = textoOpcional(datos.detalle, 120);
    const porQue = detalle ? ` (${detalle})` : '';

    // Comes before the entry because the entry and the audit row both keep its id. Means other
    // than cash don't touch the till and leave null.
    const cajaMovimientoId =
      medio === 'efectivo' ? salidaDeCaja(db, centavos, `Pago a ${nombre}${porQue}`, autorId) : null;
    const pago = { importeCentavos: -centavos, medio, cajaMovimientoId, detalle };
    const movimientoId = anotarEnCuenta(db, id, { tipo: 'pago', ...pago }, autorId);
    // `entidad` must match the key in `registrarDeshacerCompras`, and the names inside `antes`
    // those that `deshacerAsiento` reads.
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'proveedor_pago',
      entidadId: movimientoId,
      descripcion: `Le pagó ${formatearImporte(centavos)} a ${nombre} en ${NOMBRE_MEDIO[medio]}${porQue}`,
      antes: { movimientoId, cajaMovimientoId },
    });
    return { cuenta: resumenDeCuenta(db, id), cambioId };
  });
}

/** `datos` is {importeCentavos, detalle}: an opening balance, a credit note. */
export function ajusteProveedor(db: Base, id: number, datos: Campos, autorId: number): CambioDeCuenta {
  return transaccion(db, () => {
    const { nombre } = proveedorConCuenta(db, id);
    // The sign is kept as typed: positive adds to the debt, negative lowers it.
    const importeCentavos = leerDiferencia(
      datos.importeCentavos,
      IMPORTE_MAXIMO,
      'Revisá el importe.',
      'Positivo si le debés más, negativo si te hizo una nota de crédito.',
    );
    const detalle = textoOpcional(datos.detalle, 120);
    // Required here, though optional for a payment: nothing else in the entry would tell why the
    // balance moved.
    if (!detalle) {
      throw new ErrorUsuario(
        'Escribí el motivo.',
        'Por ejemplo: "Lo que le debía antes de usar el sistema".',
      );
    }
    const movimientoId = anotarEnCuenta(db, id, { tipo: 'ajuste', importeCentavos, detalle }, autorId);
    // The word carries the direction: -500 reads "resta $ 5,00".
    const cuanto = `${importeCentavos > 0 ? 'suma' : 'resta'} ${formatearImporte(importeCentavos)}`;
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'proveedor_ajuste',
      entidadId: movimientoId,
      descripcion: `Ajustó la cuenta de ${nombre}: ${cuanto} (${detalle})`,
      antes: { movimientoId },
    });
    return { cuenta: resumenDeCuenta(db, id), cambioId };
  });
}

/**
 * The fields a kind of entry doesn't use may be left out; `anotarEnCuenta` stores them as null.
 */
interface Asiento {
  tipo: MovimientoProveedor['tipo'];
  /** What the shop owes more: a payment is negative. */
  importeCentavos: number;
  detalle: string | null;
  compraId?: number;
  medio?: MedioProveedor;
  cajaMovimientoId?: number | null;
}

/** The one writer of the account, inside the caller's transaction. Gives the id of the entry. */
export function anotarEnCuenta(db: Base, proveedorId: number, asiento: Asiento, autorId: number): number {
  const { tipo, importeCentavos, detalle, compraId = null, medio = null, cajaMovimientoId = null } = asiento;
  return ejecutar(
    db,
    sql`INSERT INTO proveedor_movimientos
          (proveedor_id, fecha, tipo, importe_centavos, compra_id, medio, caja_movimiento_id, detalle, usuario_id)
        VALUES (${proveedorId}, ${new Date().toISOString()}, ${tipo}, ${importeCentavos}, ${compraId}, ${medio},
                ${cajaMovimientoId}, ${detalle}, ${autorId})`,
  ).id;
}

/**
 * Only the entry: cash that left the till with it has to be given back by the caller, as
 * `deshacerAsiento` does.
 */
export function apagarAsiento(db: Base, movimientoId: number): void {
  ejecutar(db, sql`UPDATE proveedor_movimientos SET activo = 0 WHERE id = ${movimientoId}`);
}

/** Of a payment or an adjustment. */
export const deshacerAsiento: Deshacedor = (db, { antes }) => {
  const { movimientoId, cajaMovimientoId } = campos(antes);
  // Goes first, so that if the cash can't be given back and this throws, the entry hasn't been
  // switched off.
  devolverALaCaja(db, idDe(cajaMovimientoId));
  apagarAsiento(db, idDe(movimientoId));
};

/** One that was deleted stays in "A pagar" until nothing is owed, and is paid from there. */
function proveedorConCuenta(db: Base, id: number): { nombre: string } {
  const proveedor = proveedorActivo(db, id);
  if (proveedor) return proveedor;
  const cuenta = resumenDeCuenta(db, id);
  // Compares with exactly zero, so a deleted supplier with a balance in the shop's favour can
  // still be adjusted.
  if (cuenta.saldoCentavos === 0) throw noEncontrado('ese proveedor');
  return cuenta;
}

function resumenDeCuenta(db: Base, id: number): CuentaProveedor {
  const [cuenta] = leerCuentas(db, sql`p.id = ${id}`);
  if (!cuenta) throw noEncontrado('ese proveedor');
  return cuenta;
}

type Vencimientos = Pick<CuentaProveedor, 'vencidoCentavos' | 'proximoVence'>;

/**
 * The whole total of a purchase, whatever was paid on receipt: that payment, like later ones,
 * counts against the oldest debt.
 */
interface Deuda {
  totalCentavos: number;
  vence: string | null;
}

function leerCuentas(db: Base, cuales: Sql): CuentaProveedor[] {
  const cuentas = filas<Omit<CuentaProveedor, keyof Vencimientos>>(
    db,
    sql`SELECT p.id AS proveedorId, p.nombre, p.telefono, ${SALDO_PROVEEDOR} AS saldoCentavos
        FROM proveedores p WHERE ${cuales} ORDER BY saldoCentavos DESC, ${alfabetico(sql`p.nombre`)}`,
  );
  // `compras` is a generator, so for a balance of zero or less, where `vencimientos` returns
  // before iterating, no purchase is queried.
  return cuentas.map((c) => ({ ...c, ...vencimientos(compras(db, c.proveedorId), c.saldoCentavos) }));
}

/** What was received from a supplier, the newest first. Few of them are read: what is owed is seldom old. */
function* compras(db: Base, proveedorId: number): Generator<Deuda> {
  let tanda: (Deuda & { id: number })[] = [];
  do {
    // The last id of the previous batch is the cursor for the next; the first batch has none and
    // starts from the largest integer. The id must stay in the SELECT and the order descending, or
    // batches would repeat or skip purchases. SQLite refuses the query if the index named in
    // INDEXED BY is missing or can't serve it.
    tanda = filas(
      db,
      sql`SELECT id, total_centavos AS totalCentavos, vence FROM compras INDEXED BY ix_compras_recibidas
          WHERE proveedor_id = ${proveedorId} AND estado = 'recibida' AND id < ${tanda.at(-1)?.id ?? Number.MAX_SAFE_INTEGER}
          ORDER BY id DESC LIMIT 20`,
    );
    yield* tanda;
  } while (tanda.length > 0);
}

/** Payments settle the oldest purchases first, so the balance is made of the newest, which come first here. */
function vencimientos(compras: Iterable<Deuda>, saldoCentavos: number): Vencimientos {
  // Days are compared as text, so they must be in a form that sorts by date.
  const hoy = dentroDe(0);
  let resto = saldoCentavos;
  let vencidoCentavos = 0;
  let proximoVence: string | null = null;
  if (resto <= 0) return { vencidoCentavos, proximoVence };
  // With 150 owed and purchases of 100 due yesterday, in 7 days and on no day, newest first: the
  // first takes 100 as overdue, the second the last 50 and gives `proximoVence`, and the third
  // isn't reached.
  for (const { totalCentavos, vence } of compras) {
    const parte = Math.min(resto, totalCentavos);
    resto -= parte;
    if (vence !== null && vence < hoy) vencidoCentavos += parte;
    else if (vence !== null && (proximoVence === null || vence < proximoVence)) proximoVence = vence;
    // Leaving the loop also ends the generator, so older batches aren't read.
    if (resto <= 0) break;
  }
  // `resto` may still be above zero when adjustments raised the debt beyond the purchases; that
  // part has no due day and isn't counted as overdue.
  return { vencidoCentavos, proximoVence };
}
