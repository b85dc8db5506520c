/*
 * Takes payments on financing plans, either towards instalments or to cancel the whole plan, and
 * undoes or restores them. Both ways of paying start from the same reading of the plan, check the
 * money, spread it over the pending instalments and end in a till movement, a numbered receipt and
 * a log entry. The receipt stores, as JSON, the instalments' earlier values and what they were
 * given. Undoing writes those values back and restoring applies the payment again, which holds
 * only for the plan's latest active receipt.
 */
import { saldoDeCuota, saldosAcumulados } from '#shared/financiacion.ts';
import { enMayuscula } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import { convertirSiSePuede, formatearMoneda, nombreUnidad, textoCuotas } from '#shared/rodados.ts';
import { sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, dato, fila, filas, insertar, type Sql, sql, transaccion } from '../../../db/sql.ts';
import { activarCobro, yaSeDevolvio } from '../../caja/cobros.ts';
import { type CobroHecho, type Devolvible, huboOtros } from '../../caja/devueltos.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { edita } from '../../nucleo/derechos.ts';
import { type Campos, campos, enteroDe, estaVacio, idDe, numeroDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { siguienteNumero } from '../../nucleo/numeros.ts';
import { diaDe, hoy } from '../entrada.ts';
import type { Operacion } from '../operaciones/ficha.ts';
import { monedaPermitida, type Pago, pagoDevuelto, pasarPorCaja, TOLERANCIA, validarPago } from '../pago.ts';
import {
  cancelacion,
  cuotasDe,
  type EstadoPlan,
  type FilaCuota,
  moraPropuesta,
  paraCancelar,
} from './cuotas.ts';
import { type Aplicado, type FilaPlan, obtenerPlan, type PagoPlan, type Plan } from './ficha.ts';
import { escribirPlan, planSinAnular } from './planes.ts';

/** Collecting a plan. Late interest may be lowered or forgiven, never raised; either way it is settled up to today. */

export interface Cobrado {
  plan: Plan;
  pagoId: number;
}

/** `datos` is a payment and its `moraCentavos`. The rest of the money goes to the oldest instalments. */
export function cobrarCuotas(
  db: Base,
  id: number,
  datos: Campos,
  autorId: number,
  funciones: ReadonlySet<Funcion>,
): Cobrado {
  // The plan is read, checked and written in one transaction, so a refusal at any step leaves
  // instalments, till and receipts as they were.
  return transaccion(db, () => {
    const { plan, dia, pendientes, propuesta, mora, plata } = empezarCobro(db, id, datos);
    const saldo = sumarPor(pendientes, saldoDeCuota);
    const pago = validarPago(db, funciones, datos, {
      moneda: plan.moneda,
      saldan: saldosAcumulados(pendientes.map(saldoDeCuota), mora || 0),
    });
    // Written as a negation so that NaN is refused too; `mora || 0` above lets the payment itself
    // be checked first.
    if (!(mora >= 0)) throw new ErrorUsuario('Revisá la mora.');
    if (mora > propuesta) {
      throw new ErrorUsuario(
        `La mora no puede pasar lo que propone Torvelo (${plata(propuesta)}).`,
        'Se puede bajar o perdonar, no subir.',
      );
    }
    // Late interest is taken first: of 12,000 paid with 2,000 of interest, 10,000 goes to the
    // instalments. A payment may cover the interest alone and leave 0 for them.
    const neto = pago.equivalente - mora;
    if (neto < 0) throw new ErrorUsuario('Lo que paga no alcanza para la mora.', 'Bajá la mora o cobrá más.');
    if (neto > saldo + TOLERANCIA) {
      throw new ErrorUsuario(
        `Eso supera lo que falta del plan (${plata(saldo)}).`,
        'Si quiere pagar todo, usá "Cancelar el plan": se le quitan los intereses que no vencieron.',
      );
    }
    if (pago.equivalente === 0) throw new ErrorUsuario('Escribí cuánto paga.');

    // With 15,000 and two instalments owing 10,000 each, the first gets 10,000 and the second
    // 5,000; later ones get 0. The function passed changes `resto`, so it must run once for an
    // instalment, in order.
    let resto = neto;
    const cambios = aplicar(db, pendientes, dia, (cuota) => {
      const importeCentavos = Math.min(resto, saldoDeCuota(cuota));
      resto -= importeCentavos;
      return { importeCentavos, quitaCentavos: 0 };
    });
    const quedoPagado = neto >= saldo;
    if (quedoPagado) escribirPlan(db, id, { estado: 'terminado' });

    const cuales = textoCuotas(
      cambios.aplicado.map((a) => a.cuota),
      plan.cuotas,
    );
    const recibo = { tipo: 'cuota', pago, mora, propuesta, cambios } as const;
    const descripcion = [
      `Cobró ${formatearMoneda(pago.importe, pago.moneda)} de ${plan.cliente}: ${cuales}`,
      mora > 0 ? `, mora ${plata(mora)}` : '',
      propuesta > mora ? ` (perdonó ${plata(propuesta - mora)} de mora)` : '',
      quedoPagado ? '. El plan quedó pagado' : '',
    ].join('');
    const concepto = `${enMayuscula(cuales)}${mora > 0 ? ' con mora' : ''}`;
    return anotarPagoPlan(db, plan, { ...recibo, concepto, descripcion }, autorId);
  });
}

/** The same `datos`; without an amount, exactly what it takes. The interest that isn't due yet is waived. */
export function cancelarPlan(
  db: Base,
  id: number,
  datos: Campos,
  autorId: number,
  funciones: ReadonlySet<Funcion>,
): Cobrado {
  return transaccion(db, () => {
    const { plan, dia, pendientes, propuesta, mora, plata } = empezarCobro(db, id, datos);
    if (!(mora >= 0 && mora <= propuesta))
      throw new ErrorUsuario(`La mora va de cero a ${plata(propuesta)}.`);
    // `monto` is what has to be paid for the instalments and `quita` the interest let go; late
    // interest is added apart.
    const { monto, quita } = cancelacion(pendientes, dia);
    const total = monto + mora;
    const recibida = monedaPermitida(funciones, datos.moneda);
    // Without a usable quote any amount will do: the payment is refused for the quote.
    const justo = convertirSiSePuede(total, plan.moneda, recibida, numeroDe(datos.cotizacion)) || total;
    const pago = validarPago(
      db,
      funciones,
      { ...datos, importeCentavos: datos.importeCentavos ?? justo },
      { moneda: plan.moneda, saldan: [total] },
    );
    // Unlike a payment of instalments, it has to match the total in both directions, since the
    // plan is closed whatever was paid.
    if (Math.abs(pago.equivalente - total) > TOLERANCIA) {
      throw new ErrorUsuario(
        `Para cancelar tiene que pagar ${plata(total)}.`,
        'Si paga menos, cobralo como un pago de cuotas.',
      );
    }

    // The two parts add up to the whole balance, so nothing stays owed: of 10,000 pending, if
    // 8,000 is enough to cancel, the other 2,000 is waived.
    const cambios = aplicar(db, pendientes, dia, (cuota) => {
      const importeCentavos = paraCancelar(cuota, dia);
      return { importeCentavos, quitaCentavos: saldoDeCuota(cuota) - importeCentavos };
    });
    escribirPlan(db, id, { estado: 'cancelado' });

    const recibo = { tipo: 'cancelacion', pago, mora, propuesta, cambios } as const;
    const descripcion = [
      `Canceló el plan de ${plan.cliente} (operación N.º ${plan.operacion_numero})`,
      ` con ${formatearMoneda(pago.importe, pago.moneda)}`,
      quita > 0 ? `: se le quitaron ${plata(quita)} de intereses` : '',
    ].join('');
    return anotarPagoPlan(db, plan, { ...recibo, concepto: 'Cancelación del plan', descripcion }, autorId);
  });
}

/**
 * Both ways of paying pass through here, which is why `aplicar` can record the earlier state as
 * "vigente" without reading it.
 */
function planVigente(db: Base, id: number): FilaPlan {
  const plan = planSinAnular(db, id);
  if (plan.estado !== 'vigente') throw new ErrorUsuario('El plan ya está pagado.');
  return plan;
}

/** `mora` is as it was typed, for the caller to check. */
function empezarCobro(db: Base, id: number, { moraCentavos }: Campos) {
  const plan = planVigente(db, id);
  const dia = hoy();
  const pendientes = cuotasDe(db, id).filter((c) => saldoDeCuota(c) > 0);
  const propuesta = moraPropuesta(pendientes, plan.mora_diaria, dia);
  // Left blank, the whole proposal is charged; lowering or forgiving it takes an explicit amount.
  const mora = estaVacio(moraCentavos) ? propuesta : enteroDe(moraCentavos);
  return {
    plan,
    dia,
    pendientes,
    propuesta,
    mora,
    plata: (centavos: number) => formatearMoneda(centavos, plan.moneda),
  };
}

/** What a receipt did to its plan, kept with it to undo it. */
interface Cambios {
  aplicado: Aplicado[];
  /**
   * Full values, not differences, of the instalments that were written; `aplicado` names by number
   * just those that received something.
   */
  antes: { id: number; pagado: number; quita: number; moraDesde: string | null }[];
  estadoAntes: EstadoPlan;
}

/** Gives each instalment its part, and restarts the late interest of those past due, reached by the money or not. */
function aplicar(
  db: Base,
  pendientes: readonly FilaCuota[],
  dia: string,
  parteDe: (cuota: FilaCuota) => Omit<Aplicado, 'cuota'>,
): Cambios {
  const cambios: Cambios = { aplicado: [], antes: [], estadoAntes: 'vigente' };
  for (const cuota of pendientes) {
    const { id, pagadoCentavos: pagado, quitaCentavos: quita, moraDesde } = cuota;
    const parte = parteDe(cuota);
    const recibe = parte.importeCentavos + parte.quitaCentavos > 0;
    const vencida = cuota.vencimiento < dia;
    // One that gets nothing and isn't late is neither written nor remembered, so undoing the
    // receipt won't touch it.
    if (!recibe && !vencida) continue;
    // Noted before the write below, as these are the values `quitarRecibo` puts back.
    cambios.antes.push({ id, pagado, quita, moraDesde });
    if (recibe) cambios.aplicado.push({ cuota: cuota.numero, ...parte });
    // Interest up to today is settled by this receipt, so a late instalment counts from today on,
    // even if no money reached it. Otherwise the next payment would charge the same days again.
    escribirCuota(db, {
      id,
      pagado: pagado + parte.importeCentavos,
      quita: quita + parte.quitaCentavos,
      moraDesde: vencida ? dia : moraDesde,
    });
  }
  return cambios;
}

function escribirCuota(db: Base, { id, pagado, quita, moraDesde }: Cambios['antes'][number]): void {
  actualizar(db, 'plan_cuotas', id, {
    pagado_centavos: pagado,
    quita_centavos: quita,
    mora_desde: moraDesde,
  });
}

interface Recibo {
  tipo: PagoPlan['tipo'];
  pago: Pago;
  mora: number;
  propuesta: number;
  cambios: Cambios;
  concepto: string;
  descripcion: string;
}

/** In the till, as a numbered receipt and in the log. */
function anotarPagoPlan(db: Base, plan: FilaPlan, recibo: Recibo, autorId: number): Cobrado {
  const concepto = `${recibo.concepto} · operación N.º ${plan.operacion_numero} (${nombreUnidad(plan)})`;
  // `pasarPorCaja` makes the till movement and gives the receipt its columns for the money. The
  // till gets the plan's id as `refId`, which `suRecibo` later uses to find the receipt.
  const pagoId = insertar(db, 'plan_pagos', {
    plan_id: plan.id,
    numero: siguienteNumero(db, 'plan_pagos'),
    tipo: recibo.tipo,
    ...pasarPorCaja(db, recibo.pago, { tipo: 'cuota', refId: plan.id, concepto }, autorId),
    mora_centavos: recibo.mora,
    mora_propuesta_centavos: recibo.propuesta,
    aplicado: JSON.stringify(recibo.cambios),
  });
  // `antes` carries the receipt's id and not the plan's old values: `deshacerPagoPlan` looks the
  // receipt up by it and finds the rest there.
  registrar(db, {
    usuarioId: autorId,
    accion: 'crear',
    entidad: 'plan_pago',
    entidadId: pagoId,
    descripcion: recibo.descripcion,
    antes: { pagoId },
  });
  // Read again, so the caller gets the plan with this payment already in it.
  return { plan: obtenerPlan(db, plan.id), pagoId };
}

/**
 * For a sale that came to nothing: what each receipt of its plans brought in leaves today's till. Inside the caller's
 * transaction, which audits it.
 */
export function devolverCuotas(db: Base, { id, numero, unidad }: Operacion, autorId: number): void {
  // Receipts already undone are skipped, as their money isn't held any more.
  const recibos = filas<PagoPlan & { planId: number }>(
    db,
    sql`SELECT r.plan_id AS planId, r.medio, r.moneda, r.cotizacion, r.importe_centavos AS importeCentavos,
               r.equivalente_centavos AS equivalenteCentavos, r.mora_centavos AS moraCentavos
        FROM planes_financiacion p JOIN plan_pagos r ON r.plan_id = p.id
        WHERE p.operacion_id = ${id} AND r.activo = 1 ORDER BY r.id`,
  );
  const concepto = `Devolución de cuotas de la operación N.º ${numero} (${unidad})`;
  for (const recibo of recibos) {
    // A return for every receipt, so that each goes back with its own means of payment, currency
    // and quote. It moves no instalment, hence the empty `aplicado`, and the till files it under
    // the operation instead of the plan.
    insertar(db, 'plan_pagos', {
      plan_id: recibo.planId,
      numero: siguienteNumero(db, 'plan_pagos'),
      tipo: 'devolucion',
      ...pasarPorCaja(db, pagoDevuelto(recibo), { tipo: 'unidad_devolucion', refId: id, concepto }, autorId),
      mora_centavos: recibo.moraCentavos,
      aplicado: '{"aplicado":[]}',
    });
  }
}

export const CUOTA_FINANCIADA: Devolvible = {
  tipo: 'cuota',
  es: (db, cobro) => leerRecibo(db, suRecibo(cobro)) !== undefined,
  derecho: edita('cobranza'),
  efecto: 'El comprador vuelve a deberlo.',
  // For a payment given back from the till: this side corrects the plan alone and leaves the
  // till's record to the caller. A receipt already undone is passed over.
  quitar(db, cobro) {
    const recibo = leerRecibo(db, suRecibo(cobro));
    if (recibo?.activo) quitarRecibo(db, recibo);
  },
  reponer(db, cobro) {
    const recibo = leerRecibo(db, suRecibo(cobro));
    if (recibo) reponerRecibo(db, recibo);
  },
};

const suRecibo = ({ id, refId }: CobroHecho) => sql`plan_id = ${refId} AND cobro_id = ${id}`;

/**
 * Undoing from the log has to correct the till as well. The plan goes first, so a later receipt
 * stops it before the till's record is switched off; a receipt with no `cobro_id` has none to
 * switch off.
 */
export const deshacerPagoPlan: Deshacedor = (db, { antes }) => {
  const recibo = leerRecibo(db, sql`id = ${idDe(campos(antes).pagoId)}`);
  if (!recibo) return;
  if (!recibo.activo) throw yaSeDevolvio();
  quitarRecibo(db, recibo);
  if (recibo.cobro_id) activarCobro(db, recibo.cobro_id, false);
};

interface ReciboHecho {
  id: number;
  plan_id: number;
  fecha: string;
  tipo: PagoPlan['tipo'];
  cobro_id: number | null;
  aplicado: string;
  activo: 0 | 1;
}

function leerRecibo(db: Base, cual: Sql): ReciboHecho | undefined {
  return fila(
    db,
    sql`SELECT id, plan_id, fecha, tipo, cobro_id, aplicado, activo FROM plan_pagos WHERE ${cual}`,
  );
}

/** Newest first: each receipt remembers the instalments as the one before left them. */
function quitarRecibo(db: Base, { id, plan_id, aplicado }: ReciboHecho): void {
  // Must come before any write. If one receipt took an instalment from 0 to 10,000 and the next to
  // 15,000, undoing the first alone would write 0 and lose the second.
  controlarQueEsElUltimo(db, plan_id, id);
  const cambios: Cambios = JSON.parse(aplicado);
  for (const cuota of cambios.antes) escribirCuota(db, cuota);
  escribirPlan(db, plan_id, { estado: cambios.estadoAntes });
  actualizar(db, 'plan_pagos', id, { activo: 0 });
}

/** The instalments are as it found them, so it does to them what it did then. */
function reponerRecibo(db: Base, { id, plan_id, fecha, tipo, aplicado }: ReciboHecho): void {
  controlarQueEsElUltimo(db, plan_id, id);
  const cambios: Cambios = JSON.parse(aplicado);
  // Late interest restarts on the day of the receipt, not today, so the days since then are owed
  // again as if it had never been undone.
  const dia = diaDe(fecha);
  const cuotas = cuotasDe(db, plan_id);
  // Amounts start from the remembered values, not from those in the table, so they come out as the
  // receipt first left them.
  for (const antes of cambios.antes) {
    const cuota = cuotas.find((c) => c.id === antes.id);
    const parte = cambios.aplicado.find((a) => a.cuota === cuota?.numero);
    escribirCuota(db, {
      id: antes.id,
      pagado: antes.pagado + (parte?.importeCentavos ?? 0),
      quita: antes.quita + (parte?.quitaCentavos ?? 0),
      moraDesde: cuota && cuota.vencimiento < dia ? dia : antes.moraDesde,
    });
  }
  // Has to be read after the writes above: the balance they leave decides whether the plan is
  // running or paid, and the kind of receipt decides which paid state it takes.
  const saldo = sumarPor(cuotasDe(db, plan_id), saldoDeCuota);
  const pagado = tipo === 'cancelacion' ? 'cancelado' : 'terminado';
  escribirPlan(db, plan_id, { estado: saldo > 0 ? 'vigente' : pagado });
  actualizar(db, 'plan_pagos', id, { activo: 1 });
}

function controlarQueEsElUltimo(db: Base, planId: number, id: number): void {
  // Called just for its check; the plan it returns isn't needed.
  planSinAnular(db, planId);
  // Receipts that were undone don't count, so several can be undone one by one from the newest
  // back, and restored from the oldest on.
  const otros = sql`SELECT 1 FROM plan_pagos WHERE plan_id = ${planId} AND activo = 1 AND id > ${id}`;
  if (dato(db, otros) !== undefined) throw huboOtros();
}
