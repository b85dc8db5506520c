import type { EstadoTurno } from '#servidor/lib/oficios/turnos.ts';
import type { NombreEstado } from '@/nucleo/componentes/Insignia.tsx';
import { diaEnPalabras } from '@/nucleo/formato.ts';
import { tiene } from '@/nucleo/sesion/sesion.ts';

export const NOMBRE_ESTADO: Readonly<Record<EstadoTurno, NombreEstado>> = {
  reservado: 'Reservado',
  atendido: 'Atendido',
  cancelado: 'Cancelado',
  no_vino: 'No vino',
  cobrado: 'Cobrado',
};

/** A groomer books pets and charges the appointment; a workshop books vehicles and charges their order. */
export const esPeluqueria = () => tiene('turnos_peluqueria');

export const mediodiaDe = (dia: string) => new Date(`${dia}T12:00:00`);

/** "martes 31 de marzo" */
export const decirDia = (dia: string) => diaEnPalabras(mediodiaDe(dia));

/** When it ends, to show beside its hour. */
export function horaDeFin({ hora, duracionMin }: { hora: string; duracionMin: number }): string {
  return new Date(Date.parse(`2000-01-01T${hora}:00Z`) + duracionMin * 60_000).toISOString().slice(11, 16);
}
