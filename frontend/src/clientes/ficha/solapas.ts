import type { ComponentType } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { diferido } from '@/componentes/diferido.tsx';
import { Puntos, vePuntos } from '@/pantallas/frecuentes/Solapa.tsx';
import type { Sesion } from '@/sesion/sesion.ts';
import { Cuenta, veSuCuenta } from '../cuenta/Solapa.tsx';
import { puedeCuenta } from '../direccion.ts';
import { Archivos } from './Archivos.tsx';
import { Historial } from './Historial.tsx';

const Envases = diferido(() => import('@/envases/Solapa.tsx'));
const Local = diferido(() => import('./Local.tsx'));

interface Solapa {
  titulo: string;
  /** It reads what it shows, when it is opened. */
  Contenido: ComponentType<{ cliente: Cliente }>;
  seOfrece(sesion: Sesion, cliente: Cliente): boolean;
}

/** The tabs of a customer's record, after "Datos". */
// biome-ignore format: one tab to a line
export const SOLAPAS: readonly Solapa[] = [
  { titulo: 'Cuenta', Contenido: Cuenta, seOfrece: veSuCuenta },
  { titulo: 'Historial', Contenido: Historial, seOfrece: (sesion) => puedeCuenta(sesion) },
  { titulo: 'Puntos', Contenido: Puntos, seOfrece: vePuntos },
  { titulo: 'Vehículos', Contenido: diferido(() => import('@/pantallas/vehiculos/Solapa.tsx')), seOfrece: ({ abre }) => abre('vehiculos') },
  { titulo: 'Abonos', Contenido: diferido(() => import('@/pantallas/abonos/Solapa.tsx')), seOfrece: ({ abre }) => abre('abonos') },
  { titulo: 'Mascotas', Contenido: diferido(() => import('@/pantallas/mascotas/Solapa.tsx')), seOfrece: ({ abre }) => abre('mascotas') },
  { titulo: 'Bicis', Contenido: diferido(() => import('@/pantallas/bicis/Solapa.tsx')), seOfrece: ({ abre }) => abre('bicis') },
  { titulo: 'Cuotas', Contenido: diferido(() => import('@/pantallas/cuotas/Solapa.tsx')), seOfrece: ({ abre }) => abre('cuotas') },
  { titulo: 'Envases', Contenido: Envases, seOfrece: ({ puede, tiene }) => tiene('envases') && puede('clientes') },
  { titulo: 'Local', Contenido: Local, seOfrece: ({ puede, tiene }) => tiene('reparto', 'preventistas') && puede('clientes') },
  { titulo: 'Archivos', Contenido: Archivos, seOfrece: ({ puede }) => puede('clientes') },
];
