/*
 * Carries a sale through reservation, signing, delivery and collection, one stage per pass. Each
 * function finds its candidates in the database by state and date, and calls the program's own
 * operations to move them on. Signing pays or finances what is owed and opens the transfer
 * paperwork, which then advances by itself, as do instalments and bank credits. Remainders of ids
 * decide who withdraws, pays late or is held up, so a given record behaves the same way on each
 * pass.
 */
import { sql } from '#servidor/db/sql.ts';
import { obtenerCliente } from '#servidor/lib/clientes/ficha.ts';
import { marcarAvisos } from '#servidor/lib/rodados/financiacion/cobranza.ts';
import { cancelarPlan, cobrarCuotas } from '#servidor/lib/rodados/financiacion/cobrar.ts';
import { GARANTIA_POR_LIBERAR, obtenerPlan } from '#servidor/lib/rodados/financiacion/ficha.ts';
import { crearPlan, guardarGarantia } from '#servidor/lib/rodados/financiacion/planes.ts';
import { anularOperacion } from '#servidor/lib/rodados/operaciones/anular.ts';
import { entregarUnidad, firmarBoleto } from '#servidor/lib/rodados/operaciones/avance.ts';
import { type Operacion, obtenerOperacion } from '#servidor/lib/rodados/operaciones/ficha.ts';
import { ENTREGADA_SIN_COBRAR } from '#servidor/lib/rodados/operaciones/lista.ts';
import { registrarPagoOperacion } from '#servidor/lib/rodados/operaciones/pagos.ts';
import { crearOperacion } from '#servidor/lib/rodados/operaciones/reservar.ts';
import { guardarTramite, iniciarTramite, listarTramites } from '#servidor/lib/rodados/tramites.ts';
import { obtenerUnidad } from '#servidor/lib/rodados/unidades/ficha.ts';
import { PASOS_TRAMITE } from '#shared/agencia.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import { estaLibre } from '#shared/rodados.ts';
import { quienPuede, type Tienda } from '../../tienda.ts';
import { alguno, dolar, faltanDias, pago, proximoId, todos } from './comun.ts';
import { precioRedondo, vehiculo } from './modelos.ts';

/** A sale from its deposit to its last instalment. How each one goes follows from its number. */

const desiste = (operacionId: number) => operacionId % 6 === 2;
/**
 * Plans 1, 5, 9 and so on are the late payers.
 */
const seAtrasa = (planId: number) => planId % 4 === 1;
const seDemora = (tramiteId: number) => tramiteId % 4 === 0;

export function reservar(t: Tienda, reservaHasta?: string): Operacion | undefined {
  const { db, azar, funciones } = t;
  // A unit has to have been on the lot for more than a week before it is sold.
  const unidadId = alguno(t, sql`unidades WHERE estado = 'disponible' AND ingreso < ${dentroDe(-7)}`);
  // Clients of the last 70 deals are left out, so buyers don't repeat too soon.
  const clienteId = alguno(
    t,
    sql`clientes WHERE activo = 1 AND id NOT IN (SELECT cliente_id FROM operaciones ORDER BY id DESC LIMIT 70)`,
  );
  if (!unidadId || !clienteId) return;
  const { precioCentavos, precioMinimoCentavos, moneda } = obtenerUnidad(db, unidadId, true);
  const parte = (cuanta: number) => precioRedondo(precioCentavos * cuanta, moneda);
  // The possible trade-in is drawn even when it won't be used. It takes the next unit id for its
  // plate, as a unit received now would.
  const usado = vehiculo(azar, proximoId(t, sql`unidades`));
  const valorCentavos = precioRedondo(usado.dolares * 80 * (moneda === 'USD' ? 1 : dolar(t)), moneda);
  // The price is the listed one or 3% less, but not under the minimum. A trade-in is taken only
  // below 55% of the price: for 2,600,000 centavos in dollars, below 1,430,000. The deposit is 100
  // dollars, whatever the currency of the sale, or 3%, here 80,000 after rounding.
  const datos = {
    unidadId,
    clienteId,
    reservaHasta,
    precioCentavos: Math.max(parte(azar.elegir([1, 1, 0.97])), precioMinimoCentavos ?? 0),
    gastosTransferenciaCentavos: parte(0.025),
    gastosACargo: azar.segun({ comprador: 5, agencia: 1 }),
    ...(azar.pasa(0.15) && {
      creditoTerceroCentavos: parte(0.25),
      creditoTerceroEntidad: 'Banco de la Provincia',
    }),
    tomas: valorCentavos < parte(0.55) && azar.pasa(0.7) ? [{ ...usado.datos, valorCentavos }] : [],
    sena: azar.pasa(0.2) ? pago(t, 'USD', 10_000) : pago(t, moneda, parte(0.03)),
  };
  return crearOperacion(db, datos, quienPuede(t, 'operaciones').id, funciones, true);
}

export function seguirOperaciones(t: Tienda): void {
  if (!faltanDias(t, 4)) return;
  // The five days without changes space out the stages, and as each id takes a single branch, a
  // deal signed in this pass is delivered in a later one at the earliest.
  for (const id of todos(
    t,
    sql`operaciones WHERE estado IN ('reservada', 'boleto') AND actualizado < ${haceDias(5)}`,
  )) {
    // Deal 8 leaves 2 when divided by 6, so its buyer withdraws, though only after 12 days and not
    // near the end; until then it stays reserved. Deal 9 is signed.
    const operacion = obtenerOperacion(t.db, id);
    if (operacion.estado === 'boleto') entregar(t, operacion);
    else if (!desiste(id)) firmar(t, operacion);
    else if (operacion.fecha < haceDias(12) && faltanDias(t, 15)) anular(t, operacion);
  }
}

/** The bank takes its time, and always owes the last one. */
export function cobrarCreditos(t: Tienda): void {
  const { db, funciones } = t;
  const sinCobrar = sql`operaciones o WHERE ${ENTREGADA_SIN_COBRAR} ORDER BY id`;
  // Sorted by id, the last is the newest. With a single debt nothing is collected.
  for (const id of todos(t, sinCobrar).slice(0, -1)) {
    const { moneda, creditoPendienteCentavos } = obtenerOperacion(db, id);
    // The method and type come after the spread because they must replace what pago chose.
    const datos = { ...pago(t, moneda, creditoPendienteCentavos), medio: 'transferencia', tipo: 'credito' };
    if (creditoPendienteCentavos > 0)
      registrarPagoOperacion(db, id, datos, quienPuede(t, 'operaciones').id, funciones, true);
  }
}

export function firmar(
  t: Tienda,
  { id, clienteId, moneda, faltaCentavos }: Operacion,
  firma08 = dentroDe(0),
): void {
  const { db, azar, funciones } = t;
  const autorId = quienPuede(t, 'operaciones').id;
  // The rounded 60% can exceed a small debt, since precioRedondo gives at least one step: of 5,000
  // centavos in dollars it would finance 10,000, so the debt is the limit. With nothing owed this
  // is 0, and neither payment nor plan follows.
  const financiado = azar.pasa(0.55)
    ? Math.min(faltaCentavos, precioRedondo(faltaCentavos * 0.6, moneda))
    : 0;
  // The plan below carries no amount, so the part paid now has to be recorded first for the plan
  // to cover just the rest.
  if (financiado < faltaCentavos)
    registrarPagoOperacion(db, id, pago(t, moneda, faltaCentavos - financiado), autorId, funciones, true);
  if (financiado > 0) {
    // The first ones are short, to be over before the example is.
    const cuotas = proximoId(t, sql`planes_financiacion`) <= 4 ? 3 : azar.elegir([3, 6, 12, 12, 18, 24]);
    // Three instalments fall every fortnight, longer plans monthly. Above six the guarantee is a
    // pledge instead of promissory notes.
    const plan = {
      operacionId: id,
      cuotas,
      frecuencia: cuotas === 3 ? 'quincenal' : 'mensual',
      primerVencimiento: dentroDe(azar.entre(12, 30)),
      ...(moneda === 'USD' ? { tasa: 12 } : azar.elegir([{ tasa: 58 }, { metodo: 'directo', tasa: 3 }])),
      garantia: cuotas > 6 ? 'prenda' : 'pagares',
      prendaInscripcion: dentroDe(0),
      pagaresCantidad: cuotas,
      pagaresNumeracion: `1 a ${cuotas}`,
    };
    crearPlan(db, plan, autorId);
  }
  // The contract needs an identity number, so one is made up for a client who has none on file.
  const documento = obtenerCliente(db, clienteId).documento ?? String(azar.entre(14_000_000, 47_999_999));
  firmarBoleto(db, id, { comprador: { documento } }, autorId, true);
  iniciarTramite(db, id, { firma08, gestor: azar.elegir(['Gestoría Bianchi', 'Mónica Ferraro']) }, autorId);
}

function entregar(t: Tienda, { id, unidadId }: Operacion): void {
  // The mileage and keys are handed over as the unit's record has them, so delivery doesn't
  // contradict it.
  const { km, papeles } = obtenerUnidad(t.db, unidadId, true);
  entregarUnidad(
    t.db,
    id,
    { km, llaves: papeles.llaves, conPapeles: t.azar.pasa(0.5) },
    t.dueno.id,
    true,
    true,
  );
}

function anular(t: Tienda, { id, tomas, pagos }: Operacion): void {
  const { db, azar, dueno } = t;
  // Money and trade-ins are each returned all or not at all: one cash payment, or one trade-in no
  // longer free, makes its field false. An empty list passes, as every holds for it.
  const datos = {
    motivo: azar.elegir(['El comprador desistió', 'No le salió el crédito']),
    // The drawer doesn't hold yesterday's cash.
    pagos: pagos.every((p) => p.medio !== 'efectivo') && 'devolver',
    tomas: tomas.every(({ unidadId }) => estaLibre(obtenerUnidad(db, unidadId, true).estado)) && 'devolver',
  };
  anularOperacion(db, id, datos, dueno.id, true, true);
}

export function cobrarPlanes(t: Tienda): void {
  const { db, azar, funciones } = t;
  // Only active plans with an instalment due by today and not fully paid are looked at.
  const conVencidas = sql`planes_financiacion WHERE estado = 'vigente' AND id IN (
    SELECT plan_id FROM plan_cuotas WHERE vencimiento <= ${dentroDe(0)} AND pagado_centavos < importe_centavos)`;
  for (const id of todos(t, conVencidas)) {
    const { detalle, moneda, cuotasPagadas, moraPropuestaCentavos } = obtenerPlan(db, id);
    // The count of paid instalments is also the index of the next one: with 2 paid, position 2 is
    // the third.
    const cuota = detalle[cuotasPagadas];
    const autorId = quienPuede(t, 'cobranza').id;
    if (!cuota) continue;
    // Late payers hold out until 20 days overdue, and towards the end they stop paying altogether,
    // which leaves arrears to show. This goes before the early payoff, so plan 17, which fits
    // both, waits too.
    if (seAtrasa(id) && (cuota.diasAtraso < 20 || !faltanDias(t, 25))) {
      // One reminder per instalment, and none in the last week, so some overdue ones are still
      // without notice.
      if (!cuota.ultimoAviso && cuota.diasAtraso > 0 && faltanDias(t, 7)) marcarAvisos(db, [cuota.id]);
    } else if (id % 5 === 2 && cuotasPagadas > 0) {
      cancelarPlan(db, id, { medio: 'transferencia', moneda, cotizacion: dolar(t) }, autorId, funciones);
    } else {
      // Up to five days late no interest is charged.
      const moraCentavos = cuota.diasAtraso > 5 ? moraPropuestaCentavos : 0;
      // A late payer may bring half, rounded up so that an odd centavo isn't lost: 1,001 gives
      // 501.
      const parte = seAtrasa(id) && azar.pasa(0.4) ? Math.ceil(cuota.saldoCentavos / 2) : cuota.saldoCentavos;
      // The interest goes inside the payment and is also stated apart, so that the rest counts
      // towards the instalment.
      cobrarCuotas(db, id, { ...pago(t, moneda, parte + moraCentavos), moraCentavos }, autorId, funciones);
    }
  }
  // The most recently updated plan keeps its guarantee, so one release stays pending.
  const [, ...anteriores] = todos(
    t,
    sql`planes_financiacion p WHERE ${GARANTIA_POR_LIBERAR} ORDER BY actualizado DESC`,
  );
  for (const id of anteriores) guardarGarantia(db, id, { garantiaLiberada: dentroDe(0) }, t.dueno.id);
}

export function seguirTramites(t: Tienda): void {
  const { db, azar } = t;
  for (const { id, tipo, pasos, cobradoCentavos } of listarTramites(db)) {
    // The first step still undone, in the order of the list; steps meant for transfers are passed
    // over in other procedures.
    const paso = PASOS_TRAMITE.find(
      (p) => !pasos[p.id] && (tipo === 'transferencia' || !p.soloTransferencia),
    );
    // Registration stops early for one procedure in four, such as number 8, and for the others
    // only in the last days, so some end the example unfinished.
    const trabado = paso?.id === 'inscripta' && !faltanDias(t, seDemora(id) ? 50 : 4);
    if (!paso || trabado || !azar.pasa(0.2)) continue;
    // Of 100,000 centavos charged, 20,000 go to the agent and 70,000 to expenses, leaving 10,000.
    // They are saved only with the step of presenting the papers.
    const costos = {
      costoGestorCentavos: Math.round(cobradoCentavos * 0.2),
      gastosCentavos: Math.round(cobradoCentavos * 0.7),
    };
    guardarTramite(
      db,
      id,
      { pasos: { [paso.id]: dentroDe(0) }, ...(paso.id === 'presentada' && costos) },
      quienPuede(t, 'tramites').id,
    );
  }
}
