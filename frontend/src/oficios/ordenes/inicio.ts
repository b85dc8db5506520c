/*
 * Turns the counters of the shop into the list of matters to attend to, each with its amount, the
 * page that shows it and its wording for one or several. The urgent ones come first, then the
 * pending ones, then plain facts.
 */
import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, dato, pendiente, urgente } from '@/nucleo/asunto.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';
import { decirMinutos } from '@/oficios/lavadero/textos.ts';

/**
 * A group of counters may be absent, so they are read with ?. and the amount is then undefined
 * instead of an error. Today's appointments appear in two ways: with 3 pending out of 8 the
 * pending entry adds 'De 8 que hay en el día', and with 8 out of 8 it adds nothing. Once none is
 * pending, the last entry gets the total.
 */
export function asuntosDeTalleres(contadores: ParaRevisar, { tiene }: Sesion): Asunto[] {
  const { taller, lavadero, turnosHoy, abonosPorTerminar } = contadores;
  // Both entries about appointments use this path, and the pending one adds its filter.
  const agenda = tiene('turnos_peluqueria') ? '/turnos' : '/agenda';
  const [uno, varios] = tiene('taller_bicis') ? ['bici', 'bicis'] : ['vehículo', 'vehículos'];
  // biome-ignore format: one to a line
  return [
    urgente(taller?.demoradas, '/ordenes?solo=demoradas', 'orden demorada', 'órdenes demoradas'),
    urgente(taller?.inspeccionesHoy, '/ordenes?solo=inspeccion', 'inspección del seguro hoy', 'inspecciones del seguro hoy'),
    urgente(lavadero?.sinAvisar, '/lavadero', 'auto listo y sin avisar', 'autos listos y sin avisar'),
    pendiente(lavadero?.espera, '/lavadero', 'auto esperando', 'autos esperando', `El primero llegó hace ${decirMinutos(lavadero?.esperaMasLarga ?? 0)}`),
    pendiente(lavadero?.listos, '/lavadero', 'auto listo para entregar', 'autos listos para entregar'),
    pendiente(turnosHoy?.pendientes, `${agenda}?solo=porAtender`, 'turno por atender hoy', 'turnos por atender hoy', turnosHoy?.total !== turnosHoy?.pendientes && `De ${turnosHoy?.total} que hay en el día`),
    pendiente(taller?.paraRetirar, '/ordenes?ver=terminada', 'trabajo listo para retirar', 'trabajos listos para retirar'),
    pendiente(taller?.faltaAprobar, '/ordenes?ver=presupuesto', 'orden que el cliente no aprobó todavía', 'órdenes que el cliente no aprobó todavía'),
    pendiente(taller?.servicePorAvisar, '/vehiculos/service?solo=sinAvisar', 'service para avisar', 'services para avisar'),
    pendiente(abonosPorTerminar, '/abonos/avisar', 'abono al que le queda un lavado', 'abonos a los que les queda un lavado'),
    dato(taller?.enTaller, '/ordenes?ver=en_taller', `${uno} en el taller`, `${varios} en el taller`),
    dato(taller?.esperando, '/ordenes?ver=esperando', 'orden que espera repuestos', 'órdenes que esperan repuestos'),
    dato(lavadero?.lavando, '/lavadero', 'auto lavándose', 'autos lavándose'),
    dato(turnosHoy?.pendientes === 0 && turnosHoy.total, agenda, 'turno en el día', 'turnos en el día', 'No queda ninguno por atender'),
  ];
}
