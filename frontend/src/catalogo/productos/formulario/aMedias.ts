import { celdaGuardada } from '@/nucleo/celda.ts';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import type { AMedias } from '@/nucleo/componentes/salida.ts';
import type { Borrador } from './borrador.ts';

type Dejados = Readonly<Record<string, Partial<Borrador>>>;

/** Half-filled forms that were left for the till, until they are opened again. */
const dejados = celdaGuardada<Dejados>(
  'productos-a-medias',
  {},
  (leido): leido is Dejados => typeof leido === 'object' && leido !== null,
);

/** What makes a form outlive a visit to the till. */
export function aMediasDe(clave: string, f: Formulario<Borrador>, escrito: Partial<Borrador>): AMedias {
  return {
    guardar: () => dejados.poner({ ...dejados.leer(), [clave]: escrito }),
    retomar() {
      const { [clave]: dejado = {}, ...resto } = dejados.leer();
      dejados.poner(resto);
      f.cambiar(dejado);
      return Object.keys(dejado).length;
    },
  };
}
