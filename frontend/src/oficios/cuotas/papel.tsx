/*
 * Turns plans, payments and due instalments into what the customer receives: printable papers and
 * chat messages. The functions only build values; printing and sending happen elsewhere. A paper
 * and its message take their figures from the same data, and both forms of a receipt share one
 * calculation of the balance. Amounts are in cents until they are formatted.
 */
import type { AvisoDeCuota } from '#servidor/lib/oficios/cuotasPropias/avisos.ts';
import type { PagoDeCuotas, PlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { calcularPlanVenta, queSePago } from '#shared/bicis.ts';
import { NOMBRE_FRECUENCIA } from '#shared/financiacion.ts';
import { dentroDe, formatearDia, formatearDinero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { tituloVenta } from '@/caja/venta/cuentas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { formatearPorcentaje, nombreAmable } from '@/nucleo/formato.ts';
import {
  Bloque,
  type Comprobante,
  Destacado,
  EnPartes,
  Firma,
  Importe,
  Linea,
} from '@/nucleo/impresion/Comprobante.tsx';
import { lista, redactar } from '@/nucleo/impresion/mensaje.ts';

/**
 * The least a plan needs in order to be printed. It fits a saved plan as well as one rebuilt at
 * the till, which has no number, state or personal data yet; those are the optional fields. Making
 * one of them required would shut out the second kind.
 */
export interface PlanParaFirmar
  extends Partial<Pick<PlanPropio, 'numero' | 'documento' | 'domicilio' | 'telefono' | 'estado'>>,
    Pick<
      PlanPropio,
      | 'ventaNumero'
      | 'fecha'
      | 'cliente'
      | 'articulos'
      | 'cuotas'
      | 'frecuencia'
      | 'interesMensual'
      | 'moraDiaria'
      | 'capitalCentavos'
      | 'interesCentavos'
      | 'totalCentavos'
    > {
  /**
   * Only the three columns that get printed, so a schedule just calculated fits without payment
   * details.
   */
  cuadro: readonly { numero: number; vencimiento: string; importeCentavos: number }[];
}

/**
 * A plan without a number gets the bare title, with no empty "N.º" left hanging.
 */
export const tituloPlan = ({ numero }: { numero?: number }) =>
  `Plan de cuotas${numero ? ` N.º ${numero}` : ''}`;

/**
 * Builds the paper that the customer signs. A void plan gets a large mark in place of the promise
 * and the signature line; one with no state, as when rebuilt at the till, is signed like any
 * other. The sentence on late interest is printed just when a daily rate applies.
 */
export function planParaFirmar(plan: PlanParaFirmar): Comprobante {
  const { capitalCentavos, interesMensual, moraDiaria, cuadro } = plan;
  // Called for the yearly rates alone. The schedule it also works out from this first due date is
  // dropped, and the one printed is the plan's own. The rates are left off the paper when the
  // nominal one is zero.
  const { tna, tea, cft } = calcularPlanVenta(capitalCentavos, { ...plan, primerVencimiento: dentroDe(0) });
  return {
    titulo: tituloPlan(plan),
    fecha: plan.fecha,
    sinSaludo: true,
    contenido: (
      <>
        <Bloque>
          <Linea titulo="Cliente">{plan.cliente}</Linea>
          <Linea titulo="Documento">{plan.documento}</Linea>
          <Linea titulo="Domicilio">{plan.domicilio}</Linea>
          <Linea titulo="Teléfono">{plan.telefono}</Linea>
        </Bloque>
        <Bloque titulo={tituloVenta({ numero: plan.ventaNumero })}>
          <p>{plan.articulos}</p>
        </Bloque>
        <Bloque>
          <Importe titulo="Financiado" centavos={capitalCentavos} />
          <Importe
            titulo={`Interés, ${formatearPorcentaje(interesMensual)} por mes`}
            centavos={plan.interesCentavos}
          />
          <Importe fuerte titulo="Total" centavos={plan.totalCentavos} />
          {tna > 0 && (
            <p className="chico">
              <EnPartes
                texto={`TNA ${formatearPorcentaje(tna)} · TEA ${formatearPorcentaje(tea)} · CFT ${formatearPorcentaje(cft)}`}
              />
            </p>
          )}
        </Bloque>
        <Bloque titulo={`Vencimientos · ${NOMBRE_FRECUENCIA[plan.frecuencia]}`}>
          {cuadro.map(({ numero, vencimiento, importeCentavos }) => (
            <Importe
              key={numero}
              siempre
              titulo={`${numero}. ${formatearDia(vencimiento)}`}
              centavos={importeCentavos}
            />
          ))}
        </Bloque>
      </>
    ),
    final:
      plan.estado === 'anulado' ? (
        <Destacado titulo="ANULADO" />
      ) : (
        <Bloque>
          <p className="chico">
            Me comprometo a pagar cada cuota en su vencimiento.
            {moraDiaria > 0 && ` Lo atrasado lleva un interés de ${formatearPorcentaje(moraDiaria)} por día.`}
          </p>
          <Firma>Firma, aclaración y DNI</Firma>
        </Bloque>
      ),
  };
}

/**
 * One line per instalment with its number, date and amount, marking those already paid. The end
 * date is taken from the last row, so the schedule has to be in order of due date. The amount
 * still missing closes the message just for a running plan.
 */
export function mensajeDelPlan(plan: PlanPropio, comercio: string): string {
  return redactar(
    [`*${comercio}*`, tituloPlan(plan), plan.articulos, plan.estado === 'anulado' && '*Anulado*'],
    lista(
      plan.cuadro.map(
        ({ numero, vencimiento, importeCentavos, estado }) =>
          `${numero}. ${formatearDia(vencimiento)}: ${formatearDinero(importeCentavos)}${estado === 'pagada' ? ' (pagada)' : ''}`,
      ),
      [`${plan.cuotas} cuotas, hasta el ${formatearDia(plan.cuadro.at(-1)?.vencimiento ?? '')}`],
    ),
    [plan.estado === 'vigente' && `*Falta pagar: ${formatearDinero(plan.saldoCentavos)}*`],
  );
}

/** What was left right after that collection: a receipt says the same whenever it is printed. */
function saldoTras({ totalCentavos, pagos }: PlanPropio, { id }: PagoDeCuotas): number {
  // Counts this payment and those with a lower id, so ids must grow with time. On a total of
  // 90.000 with payments 4 of 30.000, 7 of 20.000 and 9 of 40.000, the receipt for 7 says 40.000
  // even after 9 came in, and the one for 9 says 0. Late interest is left out, as it does not pay
  // off instalments.
  return totalCentavos - sumarPor(pagos, (pago) => (pago.id <= id ? pago.importeCentavos : 0));
}

/**
 * Lists which instalments the payment went to, then the total handed over and what was left. The
 * total includes late interest while the balance ignores it, so the two do not add up to the
 * previous balance when there was a delay.
 */
export function reciboDe(plan: PlanPropio, pago: PagoDeCuotas): Comprobante {
  const saldo = saldoTras(plan, pago);
  // Tells a full instalment from a part of one. The schedule is indexed by number minus one, so it
  // must run from 1 without gaps. For an instalment of 10.000, a payment of 10.000 is whole and
  // one of 4.000 is a part; the 6.000 that complete it later are a part as well.
  const esEntera = (numero: number, centavos: number) =>
    plan.cuadro[numero - 1]?.importeCentavos === centavos;
  return {
    titulo: 'Recibo de cuotas',
    archivo: `Recibo ${queSePago(pago.aCuotas)} del plan ${plan.numero}`,
    fecha: pago.fecha,
    sinSaludo: true,
    contenido: (
      <>
        <Bloque titulo={tituloPlan(plan)}>
          <Linea titulo="Cliente">{plan.cliente}</Linea>
        </Bloque>
        <Bloque>
          {pago.aCuotas.map(({ numero, importeCentavos }) => (
            <Importe
              key={numero}
              titulo={`Cuota ${numero} de ${plan.cuotas}${esEntera(numero, importeCentavos) ? '' : ', una parte'}`}
              centavos={importeCentavos}
            />
          ))}
          <Importe titulo="Interés por atraso" centavos={pago.moraCentavos} />
        </Bloque>
      </>
    ),
    final: (
      <>
        <Bloque>
          <Importe fuerte titulo="Pagó" centavos={pago.importeCentavos + pago.moraCentavos} />
          <Linea titulo="Medio">{nombreMedio(pago.medio)}</Linea>
          <Linea titulo="Cobró">{pago.usuario}</Linea>
        </Bloque>
        <Bloque>
          <Importe titulo="Falta pagar" centavos={saldo} />
        </Bloque>
        {saldo === 0 && <Destacado titulo="PLAN PAGADO" />}
      </>
    ),
  };
}

/**
 * Says in one message what the paper receipt says, with the same balance behind it. At zero it
 * thanks the customer for finishing the plan instead of naming an amount.
 */
export function mensajeDelRecibo(plan: PlanPropio, pago: PagoDeCuotas, comercio: string): string {
  const saldo = saldoTras(plan, pago);
  return redactar([
    `*${comercio}*`,
    `Recibimos ${formatearDinero(pago.importeCentavos + pago.moraCentavos)}: ${queSePago(pago.aCuotas)} del plan N.º ${plan.numero}.`,
    saldo > 0 ? `Falta pagar ${formatearDinero(saldo)}.` : 'El plan quedó pagado. ¡Gracias!',
  ]);
}

/** One message for all of a plan's instalments that are near or late. */
export function mensajeDeAviso(cliente: string, cuotas: readonly AvisoDeCuota[], comercio: string): string {
  // Late interest is added up over all the instalments and told once, apart from each one's
  // balance. With one instalment late by 300 and another not yet due, the message mentions 300.
  const mora = sumarPor(cuotas, (c) => c.moraCentavos);
  // Each instalment gets its own line, in the past tense if it is late and in the present if not.
  // A single late one is enough to change the closing from a thank you to asking when the customer
  // can come.
  return redactar(
    [`¡Hola, ${nombreAmable(cliente)}! Te escribimos de ${comercio}.`],
    cuotas.map(
      ({ numero, de, vencimiento, saldoCentavos, diasAtraso }) =>
        `La cuota ${numero} de ${de} ${diasAtraso > 0 ? 'venció' : 'vence'} el ${formatearDia(vencimiento)}: ${formatearDinero(saldoCentavos)}.`,
    ),
    [
      mora > 0 && `El interés por atraso, a hoy, es de ${formatearDinero(mora)}.`,
      cuotas.some((c) => c.diasAtraso > 0) ? '¿Cuándo podés pasar?' : 'Te esperamos. ¡Gracias!',
    ],
  );
}
