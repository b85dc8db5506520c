import { Sesiones } from '#servidor/lib/nucleo/sesiones.ts';
import { crearServidor, type Servidor } from '#servidor/servidor.ts';
import { duenoDe } from '../comun.ts';
import type { Acceso } from './http.ts';

/** With its owner's sign-in. */
export interface EnMarcha extends Servidor {
  acceso: Acceso;
}

/** The real service on this process's thread. Its shop network, if somebody opens it, stays inside this PC. */
export async function encenderServidor(carpetaDatos: string): Promise<EnMarcha> {
  const servidor = crearServidor({
    carpetaDatos,
    urlServicio: null,
    modo: 'desarrollo',
    puerto: 0,
    hostRed: '127.0.0.1',
    puertoRed: 0,
    puertoBusqueda: 0,
    sinCopiasAutomaticas: true,
  });
  const { db, config } = servidor;
  const { url } = await servidor.iniciar();
  return { ...servidor, acceso: { url, token: new Sesiones(db, config.secreto).crear(duenoDe(db).id) } };
}
