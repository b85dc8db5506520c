/*
 * Supplies the workshop matters: late orders, the wash queue, appointments, services and wash
 * passes. Most counters fetch an array and count the rows that pass a test, through cuantos.
 * Asunto is imported as a type only, so the mutual import with the list that uses these leaves
 * nothing circular at run time.
 */
import type { Abono } from '#servidor/lib/oficios/abonos.ts';
import type { FilaLavadero } from '#servidor/lib/oficios/lavadero/fila.ts';
import type { ResumenOrden } from '#servidor/lib/oficios/ordenes/ficha.ts';
import type { AvisoService } from '#servidor/lib/oficios/service.ts';
import type { Turno } from '#servidor/lib/oficios/turnos.ts';
import { dentroDe } from '#shared/formato.ts';
import { estaDemorada } from '#shared/vehiculos.ts';
import { api } from '@/api/cliente.ts';
import type { Asunto } from '@/pantallas/inicio/pendientes.ts';
import type { Sesion } from '@/sesion/sesion.ts';

/**
 * Fetches at once when called, so each contar has to wrap it in a function.
 */
const cuantos = async <T>(camino: string, cuenta: (fila: T) => boolean) =>
  (await api.get<T[]>(camino)).filter(cuenta).length;

export const asuntosDeTalleres = (tiene: Sesion['tiene']): Asunto[] => [
  {
    direccion: '/ordenes',
    textos: ['orden demorada', 'órdenes demoradas'],
    // dentroDe(0) is worked out inside the counter, so a later refetch uses the date of that
    // moment.
    contar: () => cuantos<ResumenOrden>('/ordenes', (o) => estaDemorada(o, dentroDe(0))),
    urgente: true,
  },
  {
    direccion: '/lavadero',
    textos: ['auto en la fila', 'autos en la fila'],
    // The answer is an object with the queue in lavados, and every row in it counts.
    contar: async () => (await api.get<FilaLavadero>('/lavadero')).lavados.length,
  },
  {
    direccion: tiene('turnos_peluqueria') ? '/turnos' : '/agenda',
    textos: ['turno por atender hoy', 'turnos por atender hoy'],
    // Both addresses above share this count. Appointments in any state other than reservado are
    // left out.
    contar: () => cuantos<Turno>(`/turnos?desde=${dentroDe(0)}`, (t) => t.estado === 'reservado'),
  },
  {
    direccion: '/vehiculos/service',
    textos: ['service para avisar', 'services para avisar'],
    // The route receives the span of days, and those already notified are taken out here.
    contar: () => cuantos<AvisoService>('/vehiculos/avisos?dias=7', (a) => !a.avisado),
    corresponde: tiene('aviso_service'),
  },
  {
    direccion: '/abonos/avisar',
    textos: ['abono al que le queda un lavado', 'abonos a los que les queda un lavado'],
    // Only passes with exactly one wash left count: at 2 it is early, and at 0 this matter no
    // longer applies.
    contar: () => cuantos<Abono>('/vehiculos/abonos', (a) => a.quedan === 1 && !a.avisado),
  },
];
