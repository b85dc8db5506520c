import type { Opciones } from '#servidor/config.ts';

/** A service that nobody outside this PC meets, on ports of its own. */
export const AISLADO: Opciones = {
  modo: 'desarrollo',
  urlServicio: null,
  puerto: 0,
  hostRed: '127.0.0.1',
  puertoRed: 0,
  puertoBusqueda: 0,
  sinCopiasAutomaticas: true,
};
