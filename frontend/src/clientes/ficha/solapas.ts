/*
 * Defines which tabs can follow Datos in a customer's record, and in what order. Each row joins a
 * title, a component and a test on the session and the customer. The record runs the tests each
 * time it renders and creates only the components that pass.
 */
import type { ComponentType } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { Cuenta, veSuCuenta } from '@/clientes/cuenta/Solapa.tsx';
import { puedeFicha } from '@/clientes/direccion.ts';
import { Puntos, vePuntos } from '@/clientes/frecuentes/Solapa.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';
import { Archivos } from './Archivos.tsx';
import { Historial } from './Historial.tsx';

/**
 * Called once, when the module loads, like the calls inside SOLAPAS. That keeps one component
 * identity between renders; made while rendering, each call would give React a different component
 * to mount. The dynamic import lets the tab's code load separately.
 */
const Envases = diferido(() => import('@/distribucion/envases/Solapa.tsx'));
const Local = diferido(() => import('./Local.tsx'));

interface Solapa {
  /**
   * Also the key of the tab in the record, so two rows can't share one. The record names 'Cuenta'
   * literally to open on it, so a change of that title has to be made there too.
   */
  titulo: string;
  /** It reads what it shows, when it is opened. */
  Contenido: ComponentType<{ cliente: Cliente }>;
  /**
   * Answers at once, since it is called during a render. Envases and Local need both tiene and
   * puede to agree, while rows such as Vehículos rely on abre alone.
   */
  seOfrece(sesion: Sesion, cliente: Cliente): boolean;
}

/** The tabs of a customer's record, after "Datos". */
// biome-ignore format: one tab to a line
export const SOLAPAS: readonly Solapa[] = [
  { titulo: 'Cuenta', Contenido: Cuenta, seOfrece: veSuCuenta },
  { titulo: 'Historial', Contenido: Historial, seOfrece: (sesion) => puedeFicha(sesion) },
  { titulo: 'Puntos', Contenido: Puntos, seOfrece: vePuntos },
  { titulo: 'Vehículos', Contenido: diferido(() => import('@/oficios/vehiculos/Solapa.tsx')), seOfrece: ({ abre }) => abre('vehiculos') },
  { titulo: 'Abonos', Contenido: diferido(() => import('@/oficios/abonos/Solapa.tsx')), seOfrece: ({ abre }) => abre('abonos') },
  { titulo: 'Mascotas', Contenido: diferido(() => import('@/oficios/mascotas/Solapa.tsx')), seOfrece: ({ abre }) => abre('mascotas') },
  { titulo: 'Bicis', Contenido: diferido(() => import('@/oficios/bicis/Solapa.tsx')), seOfrece: ({ abre }) => abre('bicis') },
  { titulo: 'Cuotas', Contenido: diferido(() => import('@/oficios/cuotas/Solapa.tsx')), seOfrece: ({ abre }) => abre('cuotas') },
  { titulo: 'Unidades', Contenido: diferido(() => import('@/rodados/operaciones/Solapa.tsx')), seOfrece: ({ abre }) => abre('operaciones') },
  { titulo: 'Envases', Contenido: Envases, seOfrece: ({ puede, tiene }) => tiene('envases') && puede('clientes') },
  { titulo: 'Local', Contenido: Local, seOfrece: ({ puede, tiene }) => tiene('reparto', 'preventistas') && puede('clientes') },
  { titulo: 'Archivos', Contenido: Archivos, seOfrece: ({ puede }) => puede('clientes') },
];
