import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { tiene } from '@/nucleo/sesion/sesion.ts';
import { PARA_LEER_MS } from '@/nucleo/teclado/gesto.ts';
import { type Borrador, renglonActual, sumarAlActual } from '../cuentas/borrador.ts';
import { editar, enOrden } from './cola.ts';
import { borrador } from './estado.ts';

/** "-1*" typed in one go is a number, though its "−" was a key of the till's: it took one off the current line. */

let menos: { instante: number; antes?: Borrador } | undefined;

/** For each key while nothing is typed. */
export function mirarMenos({ key, timeStamp }: KeyboardEvent): void {
  if (key === '-') {
    const este: typeof menos = { instante: timeStamp };
    menos = este;
    enOrden(() => {
      este.antes = borrador.leer();
    });
  } else if (menos && timeStamp - menos.instante > PARA_LEER_MS) menos = undefined;
}

/** Whether the figure that was typed belongs to one. Then its line gets back what it lost. */
export function siguioAlMenos(): boolean {
  const este = menos;
  menos = undefined;
  if (!este) return false;
  editar((b) => {
    const era = este.antes && renglonActual(este.antes);
    const es = renglonActual(b);
    return era && es?.clave === era.clave && es.cantidad < era.cantidad ? sumarAlActual(b, 1) : b;
  });
  return true;
}

export const esNegativo = (escrito: string) => /^-[\d.,]+\*/.test(escrito);

export function avisarQueVuelve(escrito: string): void {
  const detalle = tiene('cambios_devoluciones')
    ? 'Lo que vuelve se carga con F6, «Cambio».'
    : 'Si vuelve algo que ya se cobró, anulá esa venta en Ventas.';
  avisar(`No se vendió «${escrito}»`, { detalle, falla: true });
}
