/** A charge, from the till that starts it to the one payment that it pays. The service says how it goes. */

import { formatearDinero } from '#shared/formato.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import {
  type CobroMp,
  type MarcaMp,
  MINIMO_MP,
  MINIMO_QR_MP,
  sinConfirmar,
  tipoDeCobro,
} from '#shared/mercadoPago.ts';
import type { Base } from '../../../db/conexion.ts';
import { conjunto, ejecutar, fila, filas, sql } from '../../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { type Campos, campos, idDe, idsDe, leerEntero, textoONulo } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { puestoActual } from '../../nucleo/peticion.ts';
import { COBROS_EN_ESPERA } from '../../ventas/mostrador.ts';
import { deEstaCaja, leerMp, nombreCaja, numeroCaja } from './ajuste.ts';
import { pedir } from './cliente.ts';

// --- At the till ---------------------------------------------------------------------------------

export async function cobrarMp(db: Base, usuarioId: number, datos: Campos): Promise<CobroMp> {
  // Whatever isn't 'point' is taken as a QR charge.
  const tipo = datos.tipo === 'point' ? 'point' : 'qr';
  const importeCentavos = leerImporte(datos.importeCentavos, tipo);
  const { modo, point } = deEstaCaja(leerMp(db));
  if (tipo === 'point' && !point) {
    throw new ErrorUsuario(
      'Esta caja no tiene un Point elegido.',
      'Se elige en Configuración → Ventas y precios.',
    );
  }
  const terminal = tipo === 'point' ? point?.id : undefined;
  // The amount and the Point are checked before this request, so a refusal there leaves no charge
  // started at the service. `terminal` stays undefined for a QR.
  const cobro = await pedir(db, '/cobros', {
    metodo: 'POST',
    datos: { tipo, importeCentavos, caja: numeroCaja(), cajaNombre: nombreCaja(db), modo, terminal },
    leer: (cuerpo) => leerCobro(cuerpo, { tipo, importeCentavos }),
  });
  // Noted as soon as the service answers, since later questions, the cancelling and the sale
  // itself all start from the stored row.
  return anotar(db, cobro, usuarioId);
}

/**
 * The upper limit is checked apart, with Infinity as the range's end, so that too large an amount
 * doesn't get the message about the minimum. QR has a minimum of its own besides the general one.
 */
function leerImporte(valor: unknown, tipo: CobroMp['tipo']): number {
  const importe = leerEntero(valor, [MINIMO_MP, Infinity], 'Con Mercado Pago se cobra desde $ 1.');
  if (importe > IMPORTE_MAXIMO) throw new ErrorUsuario('Revisá el importe.');
  if (tipo === 'qr' && importe < MINIMO_QR_MP) {
    throw new ErrorUsuario(
      `Con QR de Mercado Pago se cobra desde ${formatearDinero(MINIMO_QR_MP)}.`,
      'Para menos, cobrá con "Otro QR", transferencia o efectivo.',
    );
  }
  return importe;
}

/** With `ahora` the service checks with Mercado Pago at once. */
export async function consultarCobroMp(db: Base, id: number, ahora: boolean): Promise<CobroMp> {
  const local = cobroLocal(db, id);
  // A charge that ended without payment is answered from the record, with no request. A paid one
  // is still asked about, because it can later become 'devuelto'.
  if (local.estado !== 'pagado' && !sinConfirmar(local.estado)) return comoQuedo(local);
  const ruta = `/cobros/${id}${ahora ? '?ahora=1' : ''}`;
  return anotar(db, await pedir(db, ruta, { segundos: 10, leer: elMismo(local) }));
}

/** The customer may have been quicker: the answer is how the charge stands. */
export async function cancelarCobroMp(db: Base, id: number): Promise<CobroMp> {
  // An unknown id stops here with a 404, before anything is sent.
  const leer = elMismo(cobroLocal(db, id));
  return anotar(db, await pedir(db, `/cobros/${id}/cancelar`, { metodo: 'POST', leer }));
}

export interface CobroSuelto extends Pick<CobroMp, 'id' | 'tipo' | 'importeCentavos'> {
  creado: string;
}

const HORAS_SUELTO = 3;

/**
 * Paid at this till, and in no sale, not even in one on hold. After a cut the shop may learn of one long after it was
 * started.
 */
export function cobrosSueltosMp(db: Base): CobroSuelto[] {
  // Counted from the row's last change, not from its creation. A charge started at 10:00 and noted
  // as paid at 14:00 is still offered until 17:00.
  const desde = new Date(Date.now() - HORAS_SUELTO * 3_600_000).toISOString();
  // `IS` and not `=`, because the main till has a null `puesto_id` and `=` would never match it.
  // Charges set apart for offline sales and those of sales on hold are left out too.
  return filas(
    db,
    sql`SELECT id, tipo, importe_centavos AS importeCentavos, creado FROM mp_cobros
        WHERE venta_id IS NULL AND estado = 'pagado' AND puesto_id IS ${puestoActual()} AND actualizado >= ${desde}
          AND id NOT IN ${conjunto(apartados(db))} AND id NOT IN (${COBROS_EN_ESPERA})
        ORDER BY id DESC LIMIT 10`,
  );
}

// --- Inside the sale's transaction ---------------------------------------------------------------

/** By the stored state: a sale waits for nobody. */
export function validarPagoMp(
  db: Base,
  { medio, cobradoCentavos, mercadoPago }: { medio: string; cobradoCentavos: number; mercadoPago: unknown },
): { cobroId: number | null; marca: MarcaMp } | null {
  // Null means that the payment says nothing of Mercado Pago, so there is no charge to tie.
  if (!mercadoPago) return null;
  const { aMano, cobroId } = campos(mercadoPago);
  // Marked by hand there is no charge to look up: only the payment method is checked, and
  // `cobroId` stays null.
  if (aMano) {
    if (!tipoDeCobro(medio)) throw new ErrorUsuario('Ese pago no es de Mercado Pago.');
    return { cobroId: null, marca: 'a_mano' };
  }
  const cobro = buscarCobro(db, idDe(cobroId));
  if (!cobro) throw new ErrorUsuario('No se encontró el cobro de Mercado Pago.');
  if (cobro.estado !== 'pagado') throw new ErrorUsuario('Mercado Pago todavía no confirmó ese pago.');
  // Covers both ways of being used: tied to a sale, or set apart for one made without connection.
  if (yaPago(db, cobro)) throw new ErrorUsuario('Ese pago de Mercado Pago ya se usó en otra venta.');
  // Both amounts are in cents and must be equal: a charge of 10,000 doesn't cover a payment of
  // 9,999.
  if (cobro.importeCentavos !== cobradoCentavos) {
    throw new ErrorUsuario('El importe cobrado por Mercado Pago no coincide con el de la venta.');
  }
  if (cobro.tipo !== tipoDeCobro(medio)) {
    throw new ErrorUsuario('El medio de pago no coincide con el cobro de Mercado Pago.');
  }
  return { cobroId: cobro.id, marca: 'pagado' };
}

/**
 * Checks nothing itself, so `validarPagoMp` has to come first, in the same transaction. From here
 * on the charge counts as used and is no longer offered as loose.
 */
export function atarCobroMp(db: Base, cobroId: number, ventaId: number): void {
  ejecutar(
    db,
    sql`UPDATE mp_cobros SET venta_id = ${ventaId}, actualizado = ${new Date().toISOString()} WHERE id = ${cobroId}`,
  );
}

/**
 * Hands charges over to the till that makes the request. Those already tied to a sale stay where
 * they were, and `actualizado` isn't touched, so the hours of a loose charge don't start again.
 */
export function pasarCobrosMp(db: Base, cobroIds: readonly number[]): void {
  ejecutar(
    db,
    sql`UPDATE mp_cobros SET puesto_id = ${puestoActual()} WHERE venta_id IS NULL AND id IN ${conjunto(cobroIds)}`,
  );
}

/** The latest charges that paid a sale made without connection: tied to none, and free for none. */
const AJUSTE = 'mercado_pago_sin_conexion';
/**
 * The oldest go first: with 500 stored, one more pushes out the first of the list.
 */
const APARTADOS = 500;

const apartados = (db: Base) => idsDe(leerAjuste(db, AJUSTE));

const yaPago = (db: Base, { id, ventaId }: CobroLocal) => ventaId !== null || apartados(db).includes(id);

/**
 * False when the charge has already paid something. One with no row here is set apart all the
 * same, so it counts as used if its row arrives later.
 */
export function apartarCobroMp(db: Base, cobroId: number): boolean {
  const cobro = buscarCobro(db, cobroId);
  if (cobro && yaPago(db, cobro)) return false;
  guardarAjuste(db, AJUSTE, [...apartados(db), cobroId].slice(-APARTADOS));
  return true;
}

// --- The shop's own record -----------------------------------------------------------------------

interface CobroLocal extends Pick<CobroMp, 'id' | 'tipo' | 'importeCentavos' | 'estado'> {
  ventaId: number | null;
}

/** Answers come in any order, and a late one takes nothing back. Gives the charge as it stands afterwards. */
export function anotar(db: Base, cobro: CobroMp, usuarioId: number | null = null): CobroMp {
  const local = buscarCobro(db, cobro.id);
  // The stored charge is returned instead of the late answer, so the caller sees 'pagado' even if
  // a pending state has just arrived.
  if (local && !reemplaza(cobro.estado, local.estado)) return comoQuedo(local);
  const ahora = new Date().toISOString();
  // On a second answer only the state and `actualizado` change. The till, the user and the
  // creation time stay those of the first insert, so a question from another till doesn't take the
  // charge over.
  ejecutar(
    db,
    sql`INSERT INTO mp_cobros (id, tipo, importe_centavos, estado, puesto_id, usuario_id, creado, actualizado)
        VALUES (${cobro.id}, ${cobro.tipo}, ${cobro.importeCentavos}, ${cobro.estado}, ${puestoActual()}, ${usuarioId},
                ${ahora}, ${ahora})
        ON CONFLICT (id) DO UPDATE SET estado = excluded.estado, actualizado = excluded.actualizado`,
  );
  return cobro;
}

/**
 * An unconfirmed state gives way to any other, a settled one only to another settled one, and
 * 'devuelto' to none.
 */
const reemplaza = (nuevo: string, guardado: string) =>
  guardado !== 'devuelto' && (sinConfirmar(guardado) || !sinConfirmar(nuevo));

function cobroLocal(db: Base, id: number): CobroLocal {
  const cobro = buscarCobro(db, id);
  if (!cobro) throw new ErrorUsuario('Ese cobro no existe.', undefined, 404);
  return cobro;
}

function buscarCobro(db: Base, id: number): CobroLocal | undefined {
  return fila(
    db,
    sql`SELECT id, tipo, importe_centavos AS importeCentavos, estado, venta_id AS ventaId FROM mp_cobros WHERE id = ${id}`,
  );
}

/**
 * The table doesn't hold the QR data, the detail or the expiry, so a charge answered from the
 * record has them null.
 */
function comoQuedo({ ventaId: _, ...cobro }: CobroLocal): CobroMp {
  return { ...cobro, qrData: null, detalle: null, vence: null };
}

// --- The service's record ------------------------------------------------------------------------

/** An answer about another charge says nothing of this one. */
const elMismo = (local: CobroLocal) => (cuerpo: Campos) =>
  cuerpo.id === local.id ? leerCobro(cuerpo, local) : undefined;

/** What it leaves unsaid is as it was asked for. */
function leerCobro(cuerpo: Campos, sabido: Pick<CobroMp, 'tipo' | 'importeCentavos'>): CobroMp | undefined {
  // Only a missing or null field takes the known value. One that is present but of the wrong type
  // makes the whole answer unreadable, which is what undefined stands for.
  const { id, estado } = cuerpo;
  const tipo = cuerpo.tipo ?? sabido.tipo;
  const importeCentavos = cuerpo.importeCentavos ?? sabido.importeCentavos;
  if (!esEntero(id) || typeof estado !== 'string' || estado === '') return undefined;
  if ((tipo !== 'qr' && tipo !== 'point') || !esEntero(importeCentavos)) return undefined;
  return {
    id,
    tipo,
    importeCentavos,
    estado,
    qrData: textoONulo(cuerpo.qrData),
    detalle: textoONulo(cuerpo.detalle),
    vence: textoONulo(cuerpo.vence),
  };
}

/** Ids and amounts alike: whole, and above zero. */
export function esEntero(valor: unknown): valor is number {
  // `isSafeInteger` leaves out fractions, NaN and infinities. The text "5" is refused as well,
  // since nothing is converted.
  return typeof valor === 'number' && Number.isSafeInteger(valor) && valor > 0;
}
