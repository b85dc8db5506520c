import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { type Borrador, renglonActual, sumarAlActual } from '../cuentas/borrador.ts';
import { enOrden, preguntar } from './cola.ts';
import { borrador, cambiar } from './estado.ts';

/**
 * "−" takes one off the current line at once. With "3*" right behind it, three of the next article are sold or, as other
 * programs write that, come back: only people know.
 */

let menos: { antes?: Borrador } | undefined;

/** For each key while nothing is typed. */
export function mirarMenos(key: string): void {
  // The figure itself, which some keyboards have above.
  if (/^([\d.,]|Shift)$/.test(key)) return;
  const este: typeof menos = key === '-' ? {} : undefined;
  menos = este;
  if (este) {
    enOrden(() => {
      este.antes = borrador.leer();
    });
  }
}

/** For the article that comes next, with `veces` before it: what has to be asked first. */
export function preguntaTrasMenos(veces: string | undefined): (() => Promise<boolean>) | undefined {
  const este = menos;
  menos = undefined;
  return este && veces ? () => seVenden(veces, este.antes) : undefined;
}

async function seVenden(veces: string, antes: Borrador | undefined): Promise<boolean> {
  const comoVuelve = tiene('cambios_devoluciones')
    ? 'Lo que vuelve se carga con F6, «Cambio».'
    : 'Si vuelve algo que ya se cobró, anulá esa venta en Ventas.';
  const vende = await preguntar<true>(({ alResponder, alCerrar }) => (
    <Dialogo
      titulo={`No se vendió «−${veces}*»`}
      subtitulo={comoVuelve}
      alCerrar={alCerrar}
      pie={
        <>
          <Boton tecla="F2" onClick={() => alResponder(true)}>
            Vender {veces}
          </Boton>
          <Boton variant="filled" tecla="Enter" onClick={alCerrar}>
            Entendido
          </Boton>
        </>
      }
    />
  ));
  if (!vende) cambiar((b) => conElQuePerdio(b, antes));
  return vende === true;
}

function conElQuePerdio(b: Borrador, antes: Borrador | undefined): Borrador {
  const era = antes && renglonActual(antes);
  const es = renglonActual(b);
  return era && es?.clave === era.clave && es.cantidad < era.cantidad ? sumarAlActual(b, 1) : b;
}
