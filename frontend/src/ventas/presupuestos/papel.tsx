/*
 * Turns a quote into what the customer receives, on paper or as a chat message. comprobanteDe and
 * mensajeDe take the same quote and share tituloDe and validez, so both carry the same number and
 * the same wording about the dates.
 */
import type { Presupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import {
  Bloque,
  type Comprobante,
  Destacado,
  Importe,
  Linea,
  Renglones,
} from '@/nucleo/impresion/Comprobante.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { comoImpreso, enLineas } from '@/ventas/papeles/textos.ts';

export const tituloDe = ({ numero }: Presupuesto) => `Presupuesto N.º ${numero}`;

/**
 * Goes by vencido alone; the date itself is added by the callers.
 */
const validez = ({ vencido }: Presupuesto) =>
  vencido ? 'Los precios eran válidos hasta el' : 'Precios válidos hasta el';

export function comprobanteDe(presupuesto: Presupuesto, enHoja: boolean): Comprobante {
  // totalCentavos already has the discount taken off, so the subtotal is got by adding it back:
  // 18000 with a discount of 2000 prints 20000, -2000 and 18000. Without a discount no subtotal is
  // shown.
  const { fecha, vence, estado, descuentoCentavos, totalCentavos, notas } = presupuesto;
  return {
    titulo: tituloDe(presupuesto),
    fecha,
    enHoja,
    sinSaludo: true,
    contenido: (
      <>
        {estado === 'anulado' && <Destacado titulo="ANULADO" />}
        <Bloque>
          <Linea titulo="Cliente">{presupuesto.cliente}</Linea>
          <Linea titulo="Teléfono">{presupuesto.telefono}</Linea>
          <Linea titulo="Te atendió">{presupuesto.usuario}</Linea>
        </Bloque>
        <Renglones renglones={presupuesto.items.map(comoImpreso)} />
      </>
    ),
    final: (
      <>
        <Bloque>
          {descuentoCentavos > 0 && (
            <Importe titulo="Subtotal" centavos={totalCentavos + descuentoCentavos} />
          )}
          <Importe titulo="Descuento" centavos={-descuentoCentavos} />
          <Importe fuerte titulo="Total" centavos={totalCentavos} />
        </Bloque>
        <Bloque>
          <p>
            {validez(presupuesto)} <b>{formatearDia(vence)}</b>.
          </p>
          {notas && <p className="texto">{notas}</p>}
        </Bloque>
      </>
    ),
  };
}

/**
 * The parts go from heading to items, amounts and validity. One that doesn't apply, such as a
 * discount of 0, goes in as false instead of text. The asterisks are WhatsApp's marks for bold.
 */
export function mensajeDe(presupuesto: Presupuesto, comercio: string): string {
  const { estado, items, descuentoCentavos, totalCentavos, vence, notas } = presupuesto;
  return redactar(
    [`*${comercio}*`, tituloDe(presupuesto), estado === 'anulado' && '*ANULADO*'],
    enLineas(items),
    [
      descuentoCentavos > 0 && `Descuento: ${formatearDinero(descuentoCentavos)}`,
      `*Total: ${formatearDinero(totalCentavos)}*`,
    ],
    [`${validez(presupuesto)} ${formatearDia(vence)}.`, notas],
  );
}
