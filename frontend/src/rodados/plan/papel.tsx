/*
 * Turns one movement of a financing plan, be it a payment, a cancellation or a refund, into a
 * printable receipt. The heading comes from the kind of movement or the instalments it touched,
 * and the balances are worked out again from the plan's list of payments. Amounts applied to
 * instalments are in the plan's currency, while the money handed over is in the payment's own,
 * with its equivalent when the two differ.
 */
import type { PagoPlan, Plan } from '#servidor/lib/rodados/financiacion/ficha.ts';
import { enMayuscula } from '#shared/formato.ts';
import { textoCuotas } from '#shared/rodados.ts';
import { sumarPor } from '#shared/tablas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { Bloque, type Comprobante, Destacado, Importe, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { conDominio } from '@/rodados/comun.tsx';
import { pesosPorDolar } from '@/rodados/dolar.tsx';

export function conceptoDe({ tipo, aplicado }: PagoPlan, { cuotas }: Plan): string {
  if (tipo === 'cancelacion') return 'Cancelación del plan';
  if (tipo === 'devolucion') return 'Devolución de lo pagado';
  return enMayuscula(
    textoCuotas(
      aplicado.map((a) => a.cuota),
      cuotas,
    ),
  );
}

/** As things stood right after it, whenever it is printed. */
export function reciboDe(pago: PagoPlan, plan: Plan): Comprobante {
  // The pago must be one of plan.pagos: its own share of the balances is found there by id.
  const { numero, fecha, aplicado, moraCentavos, cotizacion } = pago;
  const { moneda } = plan;
  const devuelto = pago.tipo === 'devolucion';
  // Earlier payments count if they are still active, and this one counts even when annulled. With
  // payments 1, 2 (annulled), 3 and 4, the receipt of 3 adds up 1 and 3. This relies on ids
  // growing in the order of payment.
  const hastaEste = plan.pagos
    .filter((p) => (p.activo && p.id < pago.id) || p.id === pago.id)
    .flatMap((p) => p.aplicado);
  // Interest that was taken off settles debt just as money does: 8000 paid plus 2000 taken off
  // settle 10000. Without a number it adds up the whole plan.
  const saldado = (cuota?: number) =>
    sumarPor(hastaEste, (a) =>
      cuota === undefined || a.cuota === cuota ? a.importeCentavos + a.quitaCentavos : 0,
    );
  // Instalments are numbered from 1, and detalle must be in that order. For one of 10000, a
  // receipt that brings it to 6000 says "(a cuenta)", and the one that brings it to 10000 doesn't.
  const aCuenta = (cuota: number) => saldado(cuota) < (plan.detalle[cuota - 1]?.importeCentavos ?? 0);
  return {
    titulo: `Recibo N.º ${numero}`,
    fecha,
    sinSaludo: true,
    contenido: (
      <>
        {!pago.activo && <Destacado titulo="ANULADO" />}
        <Bloque>
          <Linea titulo="Cliente">{plan.cliente}</Linea>
          <Linea titulo="Operación">N.º {plan.operacionNumero}</Linea>
          <p>{conDominio(plan)}</p>
        </Bloque>
        <Bloque titulo={conceptoDe(pago, plan)}>
          {aplicado.map(({ cuota, importeCentavos }) => (
            <Importe
              key={cuota}
              titulo={`Cuota ${cuota}${aCuenta(cuota) ? ' (a cuenta)' : ''}`}
              centavos={importeCentavos}
              moneda={moneda}
            />
          ))}
          <Importe titulo="Interés por mora" centavos={devuelto ? 0 : moraCentavos} moneda={moneda} />
        </Bloque>
      </>
    ),
    final: (
      <>
        <Bloque>
          <Importe
            fuerte
            titulo={devuelto ? 'Se le devolvió' : 'Pagó'}
            centavos={pago.importeCentavos}
            moneda={pago.moneda}
          />
          <Linea titulo="Medio">{nombreMedio(pago.medio)}</Linea>
          <Linea titulo="Cotización del dólar">{cotizacion !== null && pesosPorDolar(cotizacion)}</Linea>
          {pago.moneda !== moneda && (
            <Importe titulo="Equivale a" centavos={pago.equivalenteCentavos} moneda={moneda} />
          )}
        </Bloque>
        <Bloque>
          <Importe
            titulo="Mora perdonada"
            centavos={devuelto ? 0 : pago.moraPropuestaCentavos - moraCentavos}
            moneda={moneda}
          />
          <Importe
            titulo="Intereses que se le quitan"
            centavos={sumarPor(aplicado, (a) => a.quitaCentavos)}
            moneda={moneda}
          />
          {pago.activo && !devuelto && (
            <Importe
              siempre
              titulo="Falta del plan"
              centavos={plan.totalCentavos - saldado()}
              moneda={moneda}
            />
          )}
          <Linea titulo={devuelto ? 'Devolvió' : 'Cobró'}>{pago.usuario}</Linea>
        </Bloque>
      </>
    ),
  };
}
