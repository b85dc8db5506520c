/*
 * Holds the words shown for an order's state, for what is done to a part and for the order's
 * title. Two of them depend on the session: with 'fila_lavado' an order reads as a car wash.
 */
import type { AccionPieza, EstadoOrden } from '#shared/vehiculos.ts';
import type { NombreEstado } from '@/nucleo/componentes/Insignia.tsx';
import { tiene } from '@/nucleo/sesion/sesion.ts';

export const NOMBRE_ESTADO: Readonly<Record<EstadoOrden, NombreEstado>> = {
  presupuesto: 'Falta aprobar',
  en_taller: 'En el taller',
  esperando: 'Espera repuestos',
  terminada: 'Trabajo listo',
  entregada: 'Entregada',
  cancelada: 'Cancelada',
};

/** A car at a car wash isn't in a workshop. */
export const estadoDeVisita = (estado: EstadoOrden): NombreEstado =>
  estado === 'en_taller' && tiene('fila_lavado') ? 'En el lavadero' : NOMBRE_ESTADO[estado];

export const NOMBRE_ACCION: Readonly<Record<AccionPieza, string>> = {
  reparar: 'Reparar',
  cambiar: 'Cambiar',
  pintar: 'Pintar',
};

export function decirPieza({ accion, pintar }: { accion: AccionPieza; pintar: boolean }): string {
  // Painting is added once: 'cambiar' with pintar gives "Cambiar y pintar", while 'pintar' with
  // pintar stays "Pintar".
  return `${NOMBRE_ACCION[accion]}${pintar && accion !== 'pintar' ? ' y pintar' : ''}`;
}

/** A car wash calls its orders what they are. */
export const tituloOrden = ({ numero }: { numero: number }) =>
  `${tiene('fila_lavado') ? 'Lavado' : 'Orden'} N.º ${numero}`;
