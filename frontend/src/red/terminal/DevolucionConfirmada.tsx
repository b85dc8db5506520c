/*
 * Tells the cashier what to hand over once a return that had been set aside is confirmed, with its
 * payments and its ticket. The title comes from `queDarle`; closing in either way runs the same
 * steps, so the cash drawer is dealt with too.
 */
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero, juntar } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { esMedio } from '#shared/ventas.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { pagosDe, tituloVenta } from '@/caja/venta/cuentas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Importes } from '@/ventas/Importes.tsx';
import { partesEn } from '@/ventas/vender/pasos.ts';
import { SuTicket } from '@/ventas/vender/SuTicket.tsx';

/** In the cashier's words: "Devolvele $ 1.000,00". */
export function queDarle({ valeEmitido, pagos }: Venta): string {
  if (valeEmitido) return `Dale su vale por ${formatearDinero(valeEmitido.importeCentavos)}`;
  // Payments of a return are negative, so the sign is flipped: -100000 cents adds 100000 to give
  // back. What `esMedio` doesn't accept counts as 0, and a total of 0 means that the debt was
  // reduced instead.
  const plata = sumarPor(pagos, (pago) => (esMedio(pago.medio) ? -pago.cobradoCentavos : 0));
  return plata > 0 ? `Devolvele ${formatearDinero(plata)}` : 'Se descontó de lo que debe';
}

/** The customer may still be at the counter. Enter does nothing: it may have been meant for the next sale. */
export function DevolucionConfirmada({ venta, alCerrar }: { venta: Venta; alCerrar(): void }) {
  const medios = venta.pagos.map((pago) => pago.medio);
  // Serves both the button and the dialog's own closing, so neither can skip `abrirCajonTras`.
  const listo = () => {
    alCerrar();
    abrirCajonTras(medios);
  };
  return (
    <Dialogo
      titulo={queDarle(venta)}
      subtitulo={juntar('Se confirmó la devolución que quedó apartada', tituloVenta(venta), venta.cliente)}
      ancho={36}
      alCerrar={listo}
      pie={
        <Boton variant="filled" tecla="F9" onClick={listo}>
          Listo
        </Boton>
      }
    >
      {venta.pagos.length > 0 && (
        <div>
          <Importes cuentas={pagosDe(venta)} />
        </div>
      )}
      {partesEn('bajoLoCobrado', { venta })}
      <SuTicket venta={venta} aLaVista />
    </Dialogo>
  );
}
