/** What the shell and its script inside a page (./pagina) say to each other. */
import type { Sobre } from '../../puente.ts';
import type { ClicDerecho } from '../index.ts';

/** The function through which the page speaks, and the event through which it listens. */
export const ENLACE = 'tvlEnlace';

export type DeLaPagina =
  | { tipo: 'peticion'; numero: number; canal: string; argumentos: unknown[] }
  | { tipo: 'letra'; factor: number }
  | { tipo: 'ventana'; direccion: string }
  | { tipo: 'clic'; clic: ClicDerecho; x: number; y: number }
  | { tipo: 'eleccion'; menu: Menu; posicion: number }
  | { tipo: 'foco' };

export type ALaPagina =
  | { tipo: 'respuesta'; numero: number; sobre: Sobre }
  | { tipo: 'contextual'; renglones: Renglon[]; x: number; y: number }
  | { tipo: 'barra'; nombre: string; renglones: Renglon[] }
  | { tipo: 'titulo'; titulo: string };

export type Menu = 'contextual' | 'barra';

export type Renglon =
  'separador' | { texto: string; habilitada?: boolean; marcada?: boolean; atajo?: number };

export interface AjustesPagina {
  puente: boolean;
  /** As a data address; a window takes its icon from its page. */
  icono?: string;
}
