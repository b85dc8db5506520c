/*
 * Sends a receipt out as paper, a PDF or a WhatsApp message. Each action reads the letterhead
 * settings anew when it runs, lays the receipt out with `comoPapel` and passes that on to be
 * printed, saved or sent. The buttons show while their action is busy. The WhatsApp one sends the
 * PDF straight away, unless there is a text to send: then it opens a dialog that asks for the
 * number first.
 */
import { Text, TextInput } from '@mantine/core';
import { IconBrandWhatsapp, IconFileTypePdf, IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { useAccion } from '@/api/accion.ts';
import { avisar } from '@/componentes/Avisos.tsx';
import { Boton } from '@/componentes/Boton.tsx';
import { Dialogo } from '@/componentes/Dialogo.tsx';
import { escritorio } from '@/escritorio.ts';
import { leerMembrete } from '@/venta/config.ts';
import { type Comprobante, comoPapel } from './Comprobante.tsx';
import { guardarPdf, imprimir } from './papel.tsx';
import { numeroWhatsapp } from './telefono.ts';
import { mandarMensaje, mandarPdf } from './whatsapp.ts';

/** The three ways in which a receipt leaves, each with this PC's settings: `imprimir.hacer(comprobante)`. */
export function useEntregar() {
  return {
    imprimir: useAccion(async (_, comprobante: Comprobante) => {
      const membrete = await leerMembrete();
      const { ancho, impresora } = membrete.ticket;
      // A sheet doesn't fit the roll printer: the print dialog asks for another.
      const entra = !comprobante.enHoja || ancho === 'a4';
      // With `ancho` at 'a4' a sheet goes to `impresora`; at any other width `undefined` goes in
      // its place. A receipt that isn't `enHoja` keeps the printer whatever the width.
      await imprimir(comoPapel(membrete, comprobante), entra ? impresora : undefined);
    }),
    guardarPdf: useAccion(async (_, comprobante: Comprobante) => {
      const membrete = await leerMembrete();
      const carpeta = membrete.ticket.carpetaPdf;
      // An empty folder setting leaves the options out altogether, so an empty path is never
      // passed on.
      const ruta = await guardarPdf(comoPapel(membrete, comprobante), carpeta ? { carpeta } : undefined);
      // Without a path there is no place to name, and nothing is announced.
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
}

/** Print, PDF and WhatsApp, as buttons for the foot of a dialog. */
export function Entregar({ comprobante, mensaje, telefono }: Props) {
  const { imprimir, guardarPdf, mandarPdf } = useEntregar();
  const [mandando, setMandando] = useState(false);
  // A browser can't hand a file to WhatsApp.
  const comoPdf = escritorio && (() => mandarPdf.hacer(comprobante));
  // Only `undefined` falls back to the PDF: an empty text still opens the dialog. In a browser
  // with no message there is nothing to call, and the button isn't drawn.
  const mandar = mensaje === undefined ? comoPdf : () => setMandando(true);
  return (
    <>
      <Boton
        icono={IconPrinter}
        tecla="Ctrl+P"
        loading={imprimir.ocupada}
        onClick={() => imprimir.hacer(comprobante)}
      >
        Imprimir
      </Boton>
      <Boton
        icono={IconFileTypePdf}
        tecla="Ctrl+G"
        loading={guardarPdf.ocupada}
        onClick={() => guardarPdf.hacer(comprobante)}
      >
        PDF
      </Boton>
      {mandar && (
        <Boton icono={IconBrandWhatsapp} tecla="Alt+W" loading={mandarPdf.ocupada} onClick={mandar}>
          WhatsApp
        </Boton>
      )}
      {mandando && mensaje !== undefined && (
        <Mandar mensaje={mensaje} telefono={telefono} comoPdf={comoPdf} alCerrar={() => setMandando(false)} />
      )}
    </>
  );
}

interface PropsMandar extends Pick<Props, 'telefono'> {
  mensaje: string;
  comoPdf?(): unknown;
  alCerrar(): void;
}

function Mandar({ mensaje, telefono, comoPdf, alCerrar }: PropsMandar) {
  // Undefined until someone types, so the customer's own number shows until then, even if it
  // arrives late. A field that was emptied holds '' and, with `??`, doesn't bring that number
  // back.
  const [escrito, setEscrito] = useState<string>();
  const numero = escrito ?? telefono ?? '';
  // Closes without waiting for what it started. The PDF action lives in `Entregar`, so it outlasts
  // this dialog and its button there goes on showing that it is busy.
  const yCerrar = (mandar: () => unknown) => () => {
    mandar();
    alCerrar();
  };
  // A number that `numeroWhatsapp` doesn't take only brings up the hint below the field: nothing
  // here holds back the sending.
  return (
    <Dialogo
      titulo="Mandar por WhatsApp"
      ancho={32}
      alCerrar={alCerrar}
      enviar={{ texto: 'Mandar', hacer: yCerrar(() => mandarMensaje(numero, mensaje)) }}
      pie={
        comoPdf && (
          <Boton tecla="Ctrl+G" onClick={yCerrar(comoPdf)}>
            Como PDF
          </Boton>
        )
      }
    >
      <TextInput
        label="Celular"
        inputMode="tel"
        placeholder="11 5555 1234"
        description={!numeroWhatsapp(numero) && 'Con el código de área. Si no, elegís el chat en WhatsApp.'}
        value={numero}
        onChange={(evento) => setEscrito(evento.currentTarget.value)}
      />
      <Text size="sm" c="dimmed" style={{ whiteSpace: 'pre-line' }}>
        {mensaje}
      </Text>
    </Dialogo>
  );
}
