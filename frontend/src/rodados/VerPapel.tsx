/*
 * Shows a paper in a dialog before it is handed over. The preview and the delivery buttons receive
 * the same `comprobante`, so what is seen and what goes out come from the same data.
 */
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import type { Comprobante } from '@/nucleo/impresion/Comprobante.tsx';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { VistaComprobante } from '@/nucleo/impresion/VistaComprobante.tsx';

/** A paper as it will print, and its ways out. */
export function VerPapel({ comprobante, alCerrar }: { comprobante: Comprobante; alCerrar(): void }) {
  // A paper meant for a full sheet gets the wider dialog, 48 against 38. Enter is tied to the
  // button that closes, not to any of the ways of delivering.
  return (
    <Dialogo
      titulo={comprobante.titulo}
      ancho={comprobante.enHoja ? 48 : 38}
      alCerrar={alCerrar}
      pie={
        <>
          <Entregar comprobante={comprobante} />
          <Boton variant="filled" tecla="Enter" onClick={alCerrar}>
            Listo
          </Boton>
        </>
      }
    >
      <VistaComprobante comprobante={comprobante} />
    </Dialogo>
  );
}
