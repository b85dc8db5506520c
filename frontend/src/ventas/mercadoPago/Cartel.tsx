/*
 * Loads the current till's sign data and turns it into a printable sheet, shown as a preview in a
 * dialog with a print button in its footer. The query result passes through papelDe, and that one
 * sheet feeds both the preview and the printer, so what is seen is what is printed.
 */
import { useMemo } from 'react';
import type { cartelMp } from '#servidor/lib/enLinea/mercadoPago/cuenta.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { SinDatos } from '@/nucleo/componentes/Estados.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { CodigoQr } from '@/nucleo/impresion/CodigoQr.tsx';
import type { Papel } from '@/nucleo/impresion/papel.tsx';
import { SacarPapel } from '@/nucleo/impresion/SacarPapel.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import estilo from './cartel.css?inline';

type DatosCartel = Awaited<ReturnType<typeof cartelMp>>;

/** The till's own QR, for the counter. It never changes: each charge gives it its amount. */
export function Cartel({ alCerrar }: { alCerrar(): void }) {
  const { nombre } = useSesion().comercio;
  const consulta = useConsulta<DatosCartel>('/mercadopago/cartel');
  const { data } = consulta;
  // Stays undefined until the query has data: the footer then gets no sheet, and the body shows
  // the query's state instead of a preview. The memo keeps the same sheet between renders while
  // the data and the shop name stay the same.
  const papel = useMemo(() => data && papelDe(data, nombre), [data, nombre]);
  return (
    <Dialogo
      titulo="Cartel del QR"
      subtitulo={data?.caja}
      ancho={24}
      alCerrar={alCerrar}
      pie={<SacarPapel principal papel={papel} />}
    >
      {papel ? <VistaPrevia papel={papel} /> : <SinDatos consulta={consulta} />}
    </Dialogo>
  );
}

function papelDe({ caja, qr }: DatosCartel, comercio: string): Papel {
  return {
    titulo: `Cartel del QR - ${caja}`,
    estilo,
    contenido: (
      <main>
        <h1>{comercio}</h1>
        <h2>Pagá con QR</h2>
        <CodigoQr texto={qr} />
        <p>Cuando te digamos el total, escanealo con Mercado Pago.</p>
        <small>{caja}</small>
      </main>
    ),
  };
}
