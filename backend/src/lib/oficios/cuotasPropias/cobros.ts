/*
 * Collects money for an instalment plan and takes it back, keeping the cash record, the row in
 * cuotas_pagos, the paid amount of each instalment and the plan's state in step. A collection is
 * split from the oldest instalment on, and that split is stored with the payment; undoing or
 * restoring reads it back instead of working it out again. An undo starts either from the plan or
 * from the cash side through CUOTA_PROPIA, and both end in activarPago, which serves returns of
 * goods as well.
 */
import { queSePago } from '#shared/bicis.ts';
import { formatearImporte } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, fila, sql, transaccion } from '../../../db/sql.ts';
import { activarCobro, registrarCobro, validarCobro } from '../../caja/cobros.ts';
import { type CobroHecho, type Devolvible, huboOtros } from '../../caja/devueltos.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import { edita } from '../../nucleo/derechos.ts';
import { type Campos, enteroDe, estaVacio, idDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import {
  type EstadoPlanPropio,
  type Imputacion,
  leerImputaciones,
  obtenerPlanPropio,
  type PagoDeCuotas,
  type PlanPropio,
  ultimaVuelta,
} from './planes.ts';

/** `datos` is {importeCentavos, moraCentavos, medio}. The amount goes to the oldest instalments; late interest to none. */
export function cobrarCuotasPropias(
  db: Base,
  id: number,
  datos: Campos,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): PlanPropio {
  // The checks and writes share one transaction, so an error in a later step doesn't leave the
  // money recorded without the instalments, or the reverse.
  return transaccion(db, () => {
    const plan = obtenerPlanPropio(db, id);
    if (plan.estado !== 'vigente') {
      throw new ErrorUsuario(
        plan.estado === 'pagado' ? 'Ese plan ya está pagado.' : 'Ese plan está anulado.',
      );
    }
    // Only `importe` lowers instalments. Late interest is charged in the same collection but
    // leaves the balance as it was.
    const { importe, mora } = leerImportes(plan, datos);
    const cobro = validarCobro(db, funciones, datos.medio, importe + mora);

    const aCuotas = imputar(plan, importe);
    sumarPagado(db, id, aCuotas, 1);
    const concepto = `${plan.cliente}: ${queSePago(aCuotas)} del plan N.º ${plan.numero}`;
    // Late interest is all profit; the rest earns only the share that interest has in the plan's
    // total. With 20000 of interest in a total of 120000, collecting 30000 plus 500 late gives 500
    // + 5000 = 5500.
    const ganancia = mora + Math.round((importe * plan.interesCentavos) / plan.totalCentavos);
    const cobroId = registrarCobro(db, { tipo: 'cuota', refId: id, concepto, ...cobro, ganancia }, usuarioId);
    // The proposed late interest is kept beside the collected one. It comes from `plan`, read
    // before this payment, as it can't be read from the plan once the balance has changed.
    ejecutar(
      db,
      sql`INSERT INTO cuotas_pagos
            (plan_id, fecha, medio, importe_centavos, mora_centavos, mora_propuesta_centavos, a_cuotas, cobro_id,
             usuario_id)
          VALUES (${id}, ${new Date().toISOString()}, ${cobro.medio}, ${importe}, ${mora}, ${plan.moraCentavos},
                  ${JSON.stringify(aCuotas)}, ${cobroId}, ${usuarioId})`,
    );
    // `plan` still holds the balance from before the payment, so equality means that nothing is
    // left. Unpaid late interest doesn't keep a plan open.
    if (importe === plan.saldoCentavos) pasarA(db, id, 'pagado');
    anotar(db, plan, usuarioId, 'crear', `Cobró ${formatearImporte(cobro.importe)}`);
    return obtenerPlanPropio(db, id);
  });
}

/**
 * The newest one, while its shift is open. This is the only way back: the activity list doesn't offer it. `visto` is the
 * one that the screen showed: sent twice, the request mustn't take back the one before it.
 */
export function deshacerCobroCuotas(
  db: Base,
  id: number,
  usuarioId: number,
  visto: unknown = undefined,
): PlanPropio {
  return transaccion(db, () => {
    const plan = obtenerPlanPropio(db, id);
    // `pagos` comes newest first and holds neither undone payments nor returns.
    const [pago] = plan.pagos;
    if (!pago) throw new ErrorUsuario('Ese plan no tiene cobros para deshacer.');
    if (!estaVacio(visto) && idDe(visto) !== pago.id) {
      throw new ErrorUsuario('Ese ya no es el último cobro del plan.', 'Fijate cuál es antes de deshacerlo.');
    }
    // This must come before any change: the return was worked out from what had been paid by then.
    controlarQueNoVolvio(db, plan, pago);
    if (pago.cobroId) activarCobro(db, pago.cobroId, false);
    activarPago(db, plan.id, pago, false);
    const cobrado = formatearImporte(pago.importeCentavos + pago.moraCentavos);
    anotar(db, plan, usuarioId, 'modificar', `Deshizo el cobro de ${cobrado}`);
    return obtenerPlanPropio(db, id);
  });
}

export const CUOTA_PROPIA: Devolvible = {
  tipo: 'cuota',
  // Tells by the payment row, active or not, that points at this cash record.
  es: (db, cobro) => leerPago(db, cobro) !== undefined,
  derecho: edita('cuotas'),
  efecto: 'El cliente vuelve a deberlo.',
  // Changes only the plan's side; unlike deshacerCobroCuotas, it doesn't touch the cash record.
  // Only the plan's newest active payment can be taken out.
  quitar(db, cobro) {
    const plan = obtenerPlanPropio(db, cobro.refId);
    const [pago] = plan.pagos;
    if (pago?.cobroId !== cobro.id) throw huboOtros();
    controlarQueNoVolvio(db, plan, pago);
    activarPago(db, plan.id, pago, false);
  },
  reponer(db, cobro) {
    const pago = leerPago(db, cobro);
    const [ultimo] = obtenerPlanPropio(db, cobro.refId).pagos;
    // An undone payment isn't among `pagos`, so a higher id there means that another was collected
    // after it.
    if (!pago || (ultimo && ultimo.id > pago.id)) throw huboOtros();
    activarPago(db, cobro.refId, pago, true);
  },
};

/**
 * Doesn't filter by `activo`, since `reponer` has to find a payment that was already undone.
 */
function leerPago(db: Base, { id, refId }: CobroHecho): PagoAplicado | undefined {
  const pago = fila<{ id: number; aCuotas: string }>(
    db,
    sql`SELECT id, a_cuotas AS aCuotas FROM cuotas_pagos WHERE plan_id = ${refId} AND cobro_id = ${id}`,
  );
  return pago && { id: pago.id, aCuotas: leerImputaciones(pago.aCuotas) };
}

function controlarQueNoVolvio(db: Base, { ventaId }: PlanPropio, { fecha }: PagoDeCuotas): void {
  const vuelta = ultimaVuelta(db, ventaId);
  // ISO dates compare as text. A return at the very same instant blocks the undo, while one before
  // the payment doesn't.
  if (!vuelta || vuelta.fecha < fecha) return;
  throw new ErrorUsuario(
    'Después de ese cobro volvió mercadería, y se devolvió según lo que había pagado.',
    `Anulá primero la venta N.º ${vuelta.numero}.`,
  );
}

function leerImportes({ saldoCentavos, moraCentavos }: PlanPropio, datos: Campos) {
  const importe = enteroDe(datos.importeCentavos ?? 0);
  const mora = enteroDe(datos.moraCentavos ?? 0);
  // Either amount may be zero, but not both. Written as a negation, the test also refuses NaN.
  // Late interest isn't held to what was proposed.
  if (!(importe >= 0 && mora >= 0 && importe + mora > 0)) throw new ErrorUsuario('Revisá el importe.');
  if (importe <= saldoCentavos) return { importe, mora };
  const conMora = moraCentavos === 0 ? '' : `, más ${formatearImporte(moraCentavos)} de interés por atraso`;
  throw new ErrorUsuario(
    'Es más de lo que debe.',
    `Le quedan ${formatearImporte(saldoCentavos)} del plan${conMora}.`,
  );
}

/**
 * Relies on `cuadro` being in instalment order. With 10000, 0 and 10000 owed, 15000 becomes 10000
 * for the first and 5000 for the third; the second gets no entry. Anything above the total balance
 * would be dropped, which leerImportes prevents.
 */
function imputar({ cuadro }: PlanPropio, importe: number): Imputacion[] {
  let queda = importe;
  return cuadro.flatMap(({ numero, saldoCentavos }) => {
    const importeCentavos = Math.min(queda, saldoCentavos);
    queda -= importeCentavos;
    return importeCentavos > 0 ? [{ numero, importeCentavos }] : [];
  });
}

interface PagoAplicado {
  id: number;
  aCuotas: readonly Imputacion[];
}

/** Of a payment, or of a return that took something off: what it covers is owed again, or isn't. */
export function activarPago(db: Base, planId: number, { id, aCuotas }: PagoAplicado, activo: boolean): void {
  // Has to run before the sums change. Taking a payment off needs no such check.
  if (activo) controlarQueSeDeben(obtenerPlanPropio(db, planId), aCuotas);
  ejecutar(db, sql`UPDATE cuotas_pagos SET activo = ${activo ? 1 : 0} WHERE id = ${id}`);
  sumarPagado(db, planId, aCuotas, activo ? 1 : -1);
  // Read again after the update, so the state follows the new balances: undoing the last payment
  // of a paid plan makes it `vigente` again.
  const { estado, cuadro } = obtenerPlanPropio(db, planId);
  const pagado = cuadro.every((cuota) => cuota.saldoCentavos === 0);
  if ((estado === 'pagado') !== pagado) pasarA(db, planId, pagado ? 'pagado' : 'vigente');
}

function controlarQueSeDeben({ numero, cuadro }: PlanPropio, cuotas: readonly Imputacion[]): void {
  // Each part must still fit whole in its own instalment; otherwise more would count as paid than
  // it amounts to.
  const debe = (cuota: Imputacion) =>
    cuadro.some((c) => c.numero === cuota.numero && c.saldoCentavos >= cuota.importeCentavos);
  if (cuotas.every(debe)) return;
  throw new ErrorUsuario(
    `No se puede deshacer: las cuotas del plan N.º ${numero} que bajó esa devolución ya se pagaron.`,
  );
}

/**
 * Stops at zero on the way down but has no ceiling on the way up, so callers must first limit each
 * part to what its instalment owes.
 */
export function sumarPagado(db: Base, planId: number, aCuotas: readonly Imputacion[], signo: 1 | -1): void {
  for (const { numero, importeCentavos } of aCuotas) {
    ejecutar(
      db,
      sql`UPDATE cuotas_plan_cuotas SET pagado_centavos = MAX(0, pagado_centavos + ${signo * importeCentavos})
          WHERE plan_id = ${planId} AND numero = ${numero}`,
    );
  }
}

/**
 * Doesn't look at the current state; callers decide whether the change makes sense.
 */
export function pasarA(db: Base, id: number, estado: EstadoPlanPropio): void {
  ejecutar(
    db,
    sql`UPDATE cuotas_planes SET estado = ${estado}, actualizado = ${new Date().toISOString()} WHERE id = ${id}`,
  );
}

function anotar(
  db: Base,
  plan: PlanPropio,
  usuarioId: number,
  accion: 'crear' | 'modificar',
  que: string,
): void {
  const descripcion = `${que} del plan de cuotas N.º ${plan.numero} (${plan.cliente})`;
  // `entidadId` is the plan's id, not the payment's.
  registrar(db, { usuarioId, accion, entidad: 'cuotas_cobro', entidadId: plan.id, descripcion });
}
