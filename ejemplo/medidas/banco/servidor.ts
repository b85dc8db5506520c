import { AISLADO } from '#pruebas/aislado.ts';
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
  const servidor = crearServidor({ ...AISLADO, carpetaDatos });
  const { db, config } = servidor;
  const { url } = await servidor.iniciar();
  return { ...servidor, acceso: { url, token: new Sesiones(db, config.secreto).crear(duenoDe(db).id) } };
}
