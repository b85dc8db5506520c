import type { Menu } from '#shared/menu.ts';
import type { Contexto } from '@/nucleo/sesion/sesion.ts';

export type PantallaDelMenu = Contexto['pantallas'][number];

export const GRUPOS = { principal: 'Día a día', gestion: 'Gestión', sistema: 'Sistema' } as const;

/** By groups, and within each as the person put them. What they never placed follows, in the usual order. */
export function ordenarMenu<P extends Pick<PantallaDelMenu, 'id' | 'grupo'>>(
  pantallas: readonly P[],
  orden: Menu['orden'],
): P[] {
  const grupo = (p: P) => Object.keys(GRUPOS).indexOf(p.grupo);
  const lugar = (p: P) => (orden.includes(p.id) ? orden.indexOf(p.id) : orden.length);
  return pantallas.toSorted((a, b) => grupo(a) - grupo(b) || lugar(a) - lugar(b));
}

/** The menu as the person sees it: a screen without a key of its own gets Alt and a digit, while there are any. */
export function armarMenu<P extends Pick<PantallaDelMenu, 'id' | 'grupo' | 'esencial' | 'tecla'>>(
  pantallas: readonly P[],
  { menu, vista }: Pick<Contexto['usuario'], 'menu' | 'vista'>,
): P[] {
  const elegidas = pantallas.filter((p) => !menu.ocultas.includes(p.id));
  const cortas = elegidas.filter((p) => p.esencial);
  // The short menu leaves nobody without one.
  const visibles = vista === 'completa' || cortas.length === 0 ? elegidas : cortas;
  const digitos = [...'123456789'].map((digito) => `Alt+${digito}`);
  return ordenarMenu(visibles, menu.orden).map((p) => ({ ...p, tecla: p.tecla ?? digitos.shift() }));
}
