/*
 * Writes a voucher for the customer, as a printed receipt and as a text message. Both ask sirve
 * whether it can still be spent: if so they give its value, expiry and instructions, and otherwise
 * its state in capitals.
 */
import type { Vale } from '#servidor/lib/ventas/vales.ts';
import { formatearDia, formatearDinero } from '#shared/formato.ts';
import { estadoDeVale, TIPOS_VALE } from '#shared/papeles.ts';
import { Bloque, type Comprobante, Destacado, Importe, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { BarrasDeVale } from './BarrasDeVale.tsx';

/**
 * Ends without a full stop, since the receipt shows it alone and the message adds its own.
 */
export function vigenciaDe({ vence, vencido }: Vale): string {
  return vence ? `${vencido ? 'Venció el' : 'Vale hasta el'} ${formatearDia(vence)}` : 'No vence';
}

/**
 * All three are needed: an annulled or expired voucher may still have a balance.
 */
const sirve = ({ activo, vencido, saldoCentavos }: Vale) => activo && !vencido && saldoCentavos > 0;

const COMO_SE_USA = 'Presentá el código en la caja. Podés usarlo en una compra o en varias.';

/**
 * The original amount appears only once part of it is spent: with 400000 cents left of 1000000,
 * "Era de" gives the 1000000 and "Vale por" the 400000. The barcode is drawn only while the
 * voucher can be used.
 */
export function comprobanteDe(vale: Vale): Comprobante {
  const { tipo, codigo, importeCentavos, saldoCentavos } = vale;
  return {
    titulo: `${TIPOS_VALE[tipo]} ${codigo}`,
    fecha: vale.emitido,
    contenido: (
      <>
        <Bloque>
          <Linea titulo="Para">{vale.cliente}</Linea>
          {saldoCentavos < importeCentavos && <Importe titulo="Era de" centavos={importeCentavos} />}
          <Importe fuerte titulo={sirve(vale) ? 'Vale por' : 'Saldo'} centavos={saldoCentavos} />
        </Bloque>
        {sirve(vale) ? (
          <Destacado titulo={codigo}>
            <BarrasDeVale codigo={codigo} altoMm={14} />
            <b>{vigenciaDe(vale)}</b>
            <p className="chico">{COMO_SE_USA}</p>
          </Destacado>
        ) : (
          <Destacado titulo={estadoDeVale(vale).toUpperCase()}>{vale.vencido && vigenciaDe(vale)}</Destacado>
        )}
      </>
    ),
  };
}

/**
 * The closing lines depend on the state: expiry and instructions for a usable voucher, only the
 * date for an expired one.
 */
export function mensajeDe(vale: Vale, comercio: string): string {
  const { tipo, cliente, codigo, saldoCentavos } = vale;
  return redactar(
    [`*${comercio}*`, TIPOS_VALE[tipo] + (cliente ? ` para ${cliente}` : '')],
    [
      `Código: *${codigo}*`,
      sirve(vale) ? `Vale por *${formatearDinero(saldoCentavos)}*` : `*${estadoDeVale(vale).toUpperCase()}*`,
    ],
    sirve(vale) ? [`${vigenciaDe(vale)}.`, COMO_SE_USA] : [vale.vencido && `${vigenciaDe(vale)}.`],
  );
}
