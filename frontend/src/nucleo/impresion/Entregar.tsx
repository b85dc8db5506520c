import { useState } from 'react';
import { useAccion } from '@/nucleo/api/accion.ts';
import { leerMembrete } from '@/nucleo/comercio.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { BotonImprimir, BotonPdf, BotonWhatsapp } from './botones.tsx';
import { type Comprobante, comoPapel } from './Comprobante.tsx';
import { Mandar } from './Mandar.tsx';
import { guardarPdf, imprimir } from './papel.tsx';
import { mandarPdf } from './whatsapp.ts';

export async function imprimirComprobante(comprobante: Comprobante): Promise<void> {
  const membrete = await leerMembrete();
  const { ancho, impresora } = membrete.ticket;
  // A sheet doesn't fit the roll printer: the print dialog asks for another.
  const entra = !comprobante.enHoja || ancho === 'a4';
  await imprimir(comoPapel(membrete, comprobante), entra ? impresora : undefined);
}

/** The three ways in which a receipt leaves, each with this PC's settings: `imprimir.hacer(comprobante)`. */
function useEntregar() {
  return {
    imprimir: useAccion((_, comprobante: Comprobante) => imprimirComprobante(comprobante)),
    guardarPdf: useAccion(async (_, comprobante: Comprobante) => {
      const membrete = await leerMembrete();
      const carpeta = membrete.ticket.carpetaPdf;
      const ruta = await guardarPdf(comoPapel(membrete, comprobante), carpeta ? { carpeta } : undefined);
      if (ruta) avisar('PDF guardado', { detalle: ruta });
    }),
    mandarPdf: useAccion(async (_, comprobante: Comprobante) =>
      mandarPdf(comoPapel(await leerMembrete(), comprobante)),
    ),
  };
}

interface Props {
  comprobante: Comprobante;
  /** What WhatsApp can carry in place of the PDF, and to whom. */
  mensaje?: string;
  telefono?: string | null;
  /** It left by WhatsApp, one way or the other. */
  alMandar?(): unknown;
}

/** Print, PDF and WhatsApp, as buttons for the foot of a dialog. */
export function Entregar({ comprobante, mensaje, telefono, alMandar }: Props) {
  const { imprimir, guardarPdf, mandarPdf } = useEntregar();
  const [mandando, setMandando] = useState(false);
  // A browser can't hand a file to WhatsApp.
  const comoPdf = escritorio && (async () => (await mandarPdf.hacer(comprobante)) && alMandar?.());
  const mandar = mensaje === undefined ? comoPdf : () => setMandando(true);
  return (
    <>
      <BotonImprimir loading={imprimir.ocupada} onClick={() => imprimir.hacer(comprobante)} />
      <BotonPdf loading={guardarPdf.ocupada} onClick={() => guardarPdf.hacer(comprobante)} />
      {mandar && <BotonWhatsapp loading={mandarPdf.ocupada} onClick={mandar} />}
      {mandando && mensaje !== undefined && (
        <Mandar
          mensaje={mensaje}
          telefono={telefono}
          alMandar={alMandar}
          otraForma={comoPdf && { texto: 'Como PDF', tecla: 'Ctrl+G', hacer: comoPdf }}
          alCerrar={() => setMandando(false)}
        />
      )}
    </>
  );
}
