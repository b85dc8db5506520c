import type { Menu } from '#shared/menu.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { consultas } from '@/nucleo/api/consultas.ts';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { type Contexto, contexto } from '@/nucleo/sesion/sesion.ts';

/** What each person sets for themselves. It shows at once, and is stored behind, in the order it was set. */

type Usuario = Contexto['usuario'];

export function cambiarMenu(cambios: Partial<Menu>): void {
  const actual = contexto.leer()?.usuario.menu;
  if (!actual) return;
  const menu = { ...actual, ...cambios };
  guardar({ menu }, '/mi-menu', menu);
}

export function cambiarVista(vista: Usuario['vista']): void {
  guardar({ vista }, '/mi-vista', { vista });
}

export function mostrarRecorrido(recorridoPendiente: boolean): void {
  guardar({ recorridoPendiente }, '/mi-recorrido', { terminado: !recorridoPendiente });
}

let envios: Promise<unknown> = Promise.resolve();

function guardar(cambios: Partial<Usuario>, camino: string, cuerpo: unknown): void {
  const actual = contexto.leer();
  if (!actual) return;
  // An answer that is on its way still tells how things were.
  consultas.cancelQueries({ queryKey: ['/contexto'] });
  contexto.poner({ ...actual, usuario: { ...actual.usuario, ...cambios } });
  envios = envios
    .then(() => api.post(camino, cuerpo))
    .catch((error) => {
      avisarFalla(error);
      contexto.poner(actual);
    });
}
