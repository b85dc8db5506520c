/*
 * Keeps the customers' accounts: charges sales on credit, takes payments, corrects balances, and
 * gives back or undoes what was taken. New rows go in through `anotarMovimiento`, where a positive
 * amount raises the debt and a negative one lowers it. A payment also makes a `cobro` and a change
 * in the audit, whose `antes` holds the ids that the undo functions need later.
 * `controlarQueSeVea` looks at the balance after the rows were written and throws, so a caller
 * must run it in a transaction that takes them back.
 */
import { cualCheque } from '#shared/distribuidora.ts';
import { formatearImporte } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import { modulosDeCobro } from '#shared/permisos.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, filas, sql, transaccion } from '../../db/sql.ts';
import { activarCobro, registrarCobro, textoMedio, validarCobro } from '../caja/cobros.ts';
import type { CobroHecho, Devolvible } from '../caja/devueltos.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { editaSegun } from '../nucleo/derechos.ts';
import { type Campos, campos, idDe, leerDiferencia, notaOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { type Cliente, obtenerCliente } from './ficha.ts';
import { vecinosDeCuenta } from './vecinos.ts';

/**
 * What each customer owes the shop: the sum of the active rows of its account. A row is never changed or deleted,
 * only switched off and on.
 */

export interface CompraFiada {
  clienteId: number;
  /**
   * In centavos and positive, as it is added to the debt.
   */
  importe: number;
  ventaId: number;
  /**
   * What people see on the sale; it goes in the row's text, while `ventaId` makes the link.
   */
  numero: number;
  /** Somebody chose to go over the customer's limit, */
  superarTope: boolean;
  /** and may. */
  puedeSuperar: boolean;
}

/** Charges a sale to the customer's account, inside the sale's transaction. */
export function anotarCompraFiada(db: Base, compra: CompraFiada, usuarioId: number): void {
  const { clienteId, importe, ventaId, numero, superarTope, puedeSuperar } = compra;
  // Read anew at each call, so that a second charge in the same sale already counts the first.
  const { nombre, activo, saldoCentavos: saldo, topeCentavos: tope } = obtenerCliente(db, clienteId);
  if (!activo) throw new ErrorUsuario(`${nombre} está dado de baja.`);
  // A null limit means none, while 0 lets no debt in. Landing on the limit is allowed: with
  // 8.000,00 owed and a limit of 10.000,00, a purchase of 2.000,00 passes and one of 2.000,01
  // doesn't.
  if (tope !== null && saldo + importe > tope) {
    if (!superarTope) {
      throw new ErrorUsuario(
        `Con esta compra, ${nombre} pasa su tope por ${formatearImporte(saldo + importe - tope)}.`,
        `Debe ${formatearImporte(saldo)} y su tope es ${formatearImporte(tope)}. Cobrá una parte con otro medio, o fiá igual si tenés permiso.`,
      );
    }
    // Asked after the choice, so whoever hasn't chosen to go over hears by how much, and whoever
    // has but may not hears about the permission.
    if (!puedeSuperar) {
      throw new ErrorUsuario(
        'No tenés permiso para fiar por encima del tope.',
        'Pedile al dueño que te habilite el fiado con "ver y cambiar".',
        403,
      );
    }
  }
  anotarMovimiento(db, {
    clienteId,
    tipo: 'compra',
    importe,
    ventaId,
    detalle: `Venta N.º ${numero}`,
    usuarioId,
  });
}

export interface CambioDeCuenta {
  /** As it is after the change. */
  cliente: Cliente;
  /**
   * The change in the audit, with which this can be undone.
   */
  cambioId: number;
}

/**
 * Money that the customer brings, also more than it owes. `datos` is {medio, importeCentavos, cheque, detalle}; a
 * cheque pays its own amount.
 */
export function registrarPagoCliente(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  id: number,
  datos: Campos,
  usuarioId: number,
): CambioDeCuenta {
  const vecinos = vecinosDeCuenta(db);
  // Without the function 'cheques' there is no cheque here, and the medium goes on to
  // `validarCobro` like any other.
  const cheque =
    datos.medio === 'cheque' && funciones.has('cheques') ? vecinos.validarCheque(datos.cheque) : undefined;
  // With a cheque, its own amount is the one that counts, and an `importeCentavos` in `datos` is
  // ignored.
  const { medio, importe } = validarCobro(db, funciones, datos.medio, (cheque ?? datos).importeCentavos);
  const detalle = notaOpcional(datos.detalle, 120) ?? (cheque ? `Cheque ${cualCheque(cheque)}` : null);
  // The till, the cheque, the account and the audit change together or not at all.
  return transaccion(db, () => {
    const { nombre } = obtenerCliente(db, id);
    // Comes first because the cheque and the account row both store its id.
    const cobroId = registrarCobro(
      db,
      { tipo: 'fiado', refId: id, concepto: `Pago de ${nombre}`, medio, importe },
      usuarioId,
    );
    if (cheque) vecinos.anotarCheque(db, cheque, { clienteId: id, cobroId }, usuarioId);
    // Negative, as it lowers the debt. Nothing limits it to what is owed: 3.000,00 paid on a debt
    // of 1.000,00 leaves -2.000,00.
    const movimientoId = anotarMovimiento(db, {
      clienteId: id,
      tipo: 'pago',
      importe: -importe,
      cobroId,
      detalle,
      usuarioId,
    });
    // `deshacerPagoCliente` reads these two ids back from `antes`, so their names must stay the
    // same in both places.
    const cambioId = registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'cuenta_pago',
      entidadId: movimientoId,
      descripcion: `${nombre} pagó ${formatearImporte(importe)} en ${textoMedio(medio)}${detalle ? ` (${detalle})` : ''}`,
      antes: { movimientoId, cobroId },
    });
    // Read again, because the customer that gave the name above still had the old balance.
    return { cliente: obtenerCliente(db, id), cambioId };
  });
}

/** Corrects what a customer owes. `datos` is {importeCentavos, detalle}; a positive amount is owed. */
export function ajusteCliente(db: Base, id: number, datos: Campos, usuarioId: number): CambioDeCuenta {
  const importe = leerDiferencia(
    datos.importeCentavos,
    IMPORTE_MAXIMO,
    'Revisá el importe.',
    'Positivo si te debe más, negativo si le perdonás o tiene a favor.',
  );
  const detalle = notaOpcional(datos.detalle, 120);
  // The reason is required here, unlike in a payment: no sale or money explains the row.
  if (!detalle) {
    throw new ErrorUsuario(
      'Escribí el motivo del ajuste.',
      'Por ejemplo: "Lo que debía en la libreta de papel".',
    );
  }
  return transaccion(db, () => {
    const { nombre } = obtenerCliente(db, id);
    const movimientoId = anotarMovimiento(db, { clienteId: id, tipo: 'ajuste', importe, detalle, usuarioId });
    // There is no `cobroId` in `antes`, since an adjustment doesn't touch the till.
    const cambioId = registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'cuenta_ajuste',
      entidadId: movimientoId,
      descripcion: `Ajustó la cuenta de ${nombre}: ${importe > 0 ? 'suma' : 'resta'} ${formatearImporte(importe)} (${detalle})`,
      antes: { movimientoId },
    });
    return { cliente: obtenerCliente(db, id), cambioId };
  });
}

/**
 * In this module a 'compra' adds to the debt, a 'pago' takes from it and an 'ajuste' may do
 * either.
 */
type TipoMovimiento = 'compra' | 'pago' | 'ajuste';

export interface MovimientoCuenta {
  id: number;
  fecha: string;
  tipo: TipoMovimiento;
  importeCentavos: number;
  ventaId: number | null;
  ventaNumero: number | null;
  detalle: string | null;
  usuario: string;
  /** What the customer owed right after it. */
  saldoCentavos: number;
}

/** The whole account, newest first. */
export function movimientosCliente(db: Base, id: number): MovimientoCuenta[] {
  // The sum runs from the oldest row to the newest, though the list comes out the other way: 1000,
  // -400 and 200 give 1000, 600 and 800. Ordering by id as well settles equal dates, and must
  // match in both places. Rows switched off are left out before adding, so undoing one changes the
  // later balances. The LEFT JOINs keep rows that have no sale or no user.
  return filas<MovimientoCuenta>(
    db,
    sql`SELECT m.id, m.fecha, m.tipo, m.importe_centavos AS importeCentavos, m.venta_id AS ventaId,
               v.numero AS ventaNumero, m.detalle, COALESCE(u.nombre, 'AUTOMÁTICO') AS usuario,
               SUM(m.importe_centavos) OVER (ORDER BY m.fecha, m.id ROWS UNBOUNDED PRECEDING) AS saldoCentavos
        FROM cuenta_movimientos m
        LEFT JOIN ventas v ON v.id = m.venta_id
        LEFT JOIN usuarios u ON u.id = m.usuario_id
        WHERE m.cliente_id = ${id} AND m.activo = 1
        ORDER BY m.fecha DESC, m.id DESC`,
  );
}

interface MovimientoNuevo {
  clienteId: number;
  tipo: TipoMovimiento;
  /**
   * Signed, in centavos: above zero the customer owes more.
   */
  importe: number;
  ventaId?: number;
  /** The sale whose goods came back: what it charged is owed no more. */
  deVentaId?: number | undefined;
  /**
   * Shared by a payment and the adjustment that gives it back, which is how `deSuCobro` finds
   * both.
   */
  cobroId?: number;
  detalle: string | null;
  usuarioId: number;
}

/**
 * Writes the row and returns its id, without looking at the limit or at whether the customer is
 * active: that is up to the caller. The date is an ISO text in UTC, which sorts by time as it is.
 */
export function anotarMovimiento(db: Base, movimiento: MovimientoNuevo): number {
  const { clienteId, tipo, importe, ventaId = null, deVentaId = null } = movimiento;
  const { cobroId = null, detalle, usuarioId } = movimiento;
  return ejecutar(
    db,
    sql`INSERT INTO cuenta_movimientos
          (cliente_id, fecha, tipo, importe_centavos, venta_id, de_venta_id, cobro_id, detalle, usuario_id)
        VALUES
          (${clienteId}, ${new Date().toISOString()}, ${tipo}, ${importe}, ${ventaId}, ${deVentaId},
           ${cobroId}, ${detalle}, ${usuarioId})`,
  ).id;
}

export const PAGO_A_CUENTA: Devolvible = {
  tipo: 'fiado',
  derecho: editaSegun(modulosDeCobro),
  efecto: 'El cliente vuelve a deberlo.',
  conCheque: true,
  /** The payment stays where it was: the customer may have that month's statement. */
  quitar(db, cobro, _centavos, usuarioId) {
    // Instead of switching the payment off, this adds an adjustment that cancels it: -1000 and
    // +1000 leave the debt as it was before.
    const { id: cobroId, refId: clienteId, importe } = cobro;
    const vecinos = vecinosDeCuenta(db);
    // The change that recorded this payment, found through its account row. The type is needed
    // because an adjustment may carry the same `cobro_id`.
    const cambio = sql`SELECT id FROM auditoria WHERE entidad = 'cuenta_pago' AND entidad_id IN (
      SELECT id FROM cuenta_movimientos WHERE ${deSuCobro(cobro)} AND tipo = 'pago')`;
    vecinos.controlarPagoDelReparto(db, dato<number>(db, cambio) ?? 0);
    vecinos.quitarChequeDeCobro(db, cobroId);
    anotarMovimiento(db, {
      clienteId,
      tipo: 'ajuste',
      importe,
      cobroId,
      detalle: 'Pago devuelto',
      usuarioId,
    });
    // After the new row, so that the balance it looks at already includes it.
    controlarQueSeVea(db, clienteId);
  },
  reponer(db, cobro) {
    vecinosDeCuenta(db).reponerChequeDeCobro(db, cobro.id);
    // The comparison gives 1 or 0, so one update switches the payment on again and the adjustment
    // that had cancelled it off.
    ejecutar(db, sql`UPDATE cuenta_movimientos SET activo = (tipo = 'pago') WHERE ${deSuCobro(cobro)}`);
  },
};

/**
 * Matches the payment and whatever gave it back, so a caller that wants one of them must also ask
 * for the type.
 */
const deSuCobro = ({ id, refId }: CobroHecho) => sql`cliente_id = ${refId} AND cobro_id = ${id}`;

export const deshacerPagoCliente: Deshacedor = (db, { id, antes }) => {
  const vecinos = vecinosDeCuenta(db);
  const { movimientoId, cobroId } = campos(antes);
  // Goes first, so that a refusal comes before anything is touched.
  vecinos.controlarPagoDelReparto(db, id);
  // Before a till that was counted offers to give it back.
  vecinos.quitarChequeDeCobro(db, idDe(cobroId));
  activarCobro(db, idDe(cobroId), false);
  // Comes last, since it is this step that checks what the customer is left owing.
  quitarMovimiento(db, idDe(movimientoId));
  return undefined;
};

export const deshacerAjusteCliente: Deshacedor = (db, { antes }) => {
  quitarMovimiento(db, idDe(campos(antes).movimientoId));
  return undefined;
};

/**
 * Switches a row off and, if that raised the debt, makes sure that the customer is still active.
 */
export function quitarMovimiento(db: Base, movimientoId: number): void {
  ejecutar(db, sql`UPDATE cuenta_movimientos SET activo = 0 WHERE id = ${movimientoId}`);
  // Finds somebody just when the row was negative. Without a row of -1000 the customer owes 1000
  // more, while without one of 300 it owes less, and that needs no check.
  const pagadoPor = dato<number>(
    db,
    sql`SELECT cliente_id FROM cuenta_movimientos WHERE id = ${movimientoId} AND importe_centavos < 0`,
  );
  if (pagadoPor !== undefined) controlarQueSeVea(db, pagadoPor);
}

/** No list shows what a switched-off customer owes. */
function controlarQueSeVea(db: Base, clienteId: number): void {
  // Has to be read after the account was changed: the balance is that of the rows now active.
  const { nombre, activo, saldoCentavos } = obtenerCliente(db, clienteId);
  // A balance of 0 or in the customer's favour passes, even when switched off.
  if (!activo && saldoCentavos > 0) {
    throw new ErrorUsuario(`No se puede deshacer: ${nombre} está dado de baja.`);
  }
}
