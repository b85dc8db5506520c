/*
 * Supplies the pet matters for the list of what is waiting, each tied to a function the business
 * may have switched on.
 */
import { api } from '@/api/cliente.ts';
import type { Asunto } from '@/pantallas/inicio/pendientes.ts';
import type { Sesion } from '@/sesion/sesion.ts';

/**
 * Returns the counter without calling it. A row counts while its avisado is empty, so the number
 * goes down as notices are given.
 */
const sinAvisar = (camino: string) => async () =>
  (await api.get<{ avisado: string | null }[]>(camino, { dias: 3 })).filter((aviso) => !aviso.avisado).length;

export const asuntosDeMascotas = (tiene: Sesion['tiene']): Asunto[] => [
  {
    direccion: '/mascotas/dosis',
    textos: ['dosis para avisar', 'dosis para avisar'],
    contar: sinAvisar('/mascotas/recordatorios'),
    corresponde: tiene('recordatorios_sanitarios'),
  },
  {
    direccion: '/mascotas/alimento',
    textos: ['bolsa de alimento que se termina', 'bolsas de alimento que se terminan'],
    contar: sinAvisar('/mascotas/recompras'),
    corresponde: tiene('aviso_recompra'),
  },
];
