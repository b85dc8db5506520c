/*
 * Two hooks that wrap posts to `/caja-conectada` in `useAccion`: one has the link checked and
 * passes the state it gets back to `notarPuesto`, the other disconnects this register.
 */
import type { CajaConectada } from '#servidor/red/terminal/tipos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { token } from '@/nucleo/api/cliente.ts';
import { empezarDeNuevo } from '@/nucleo/api/restauracion.ts';
import type { Pregunta } from '@/nucleo/componentes/preguntar.ts';
import { notarPuesto } from '@/nucleo/puesto/estado.ts';

/** Checks the main PC now, at another address if one is given. */
export const useRevisar = (direccion?: string) =>
  useAccion((api) => api.post<CajaConectada>('/caja-conectada/revisar', { direccion }), {
    enFormulario: true,
    alTerminar: notarPuesto,
  });

export const useDesconectar = (pregunta?: Pregunta) =>
  useAccion((api) => api.post('/caja-conectada/desconectar'), {
    pregunta,
    enFormulario: true,
    alTerminar() {
      // The token goes first, so whatever `empezarDeNuevo` sets off no longer finds it.
      token.poner(null);
      empezarDeNuevo();
    },
  });
