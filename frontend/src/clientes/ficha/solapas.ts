import type { ComponentType } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { Puntos, vePuntos } from '@/pantallas/frecuentes/Solapa.tsx';
import type { Sesion } from '@/sesion/sesion.ts';
import { Cuenta, veSuCuenta } from '../cuenta/Solapa.tsx';
import { puedeCuenta } from '../direccion.ts';
import { Archivos } from './Archivos.tsx';
import { Historial } from './Historial.tsx';

interface Solapa {
  titulo: string;
  /** It reads what it shows, when it is opened. */
  Contenido: ComponentType<{ cliente: Cliente }>;
  seOfrece(sesion: Sesion, cliente: Cliente): boolean;
}

/** The tabs of a customer's record, after "Datos". */
export const SOLAPAS: readonly Solapa[] = [
  { titulo: 'Cuenta', Contenido: Cuenta, seOfrece: veSuCuenta },
  { titulo: 'Historial', Contenido: Historial, seOfrece: (sesion) => puedeCuenta(sesion) },
  { titulo: 'Puntos', Contenido: Puntos, seOfrece: vePuntos },
  { titulo: 'Archivos', Contenido: Archivos, seOfrece: ({ puede }) => puede('clientes') },
];
