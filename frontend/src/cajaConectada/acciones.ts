/*
 * Gives the screens two actions on the register's link with its main PC. One asks for its state
 * and hands the answer to `notarPuesto`; the other cuts the link and restarts the app.
 */
import type { CajaConectada } from '#servidor/red/terminal/tipos.ts';
import { useAccion } from '@/api/accion.ts';
import { token } from '@/api/cliente.ts';
import { empezarDeNuevo } from '@/api/restauracion.ts';
import type { Pregunta } from '@/componentes/Preguntas.tsx';
import { notarPuesto } from './estado.ts';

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
      // The session's token goes before the restart, which then doesn't find it.
      token.poner(null);
      empezarDeNuevo();
    },
  });
