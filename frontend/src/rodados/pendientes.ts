/*
 * Turns the agency's summary counters into subjects for the home screen, each with its link, its
 * wording and a function that counts it. Two fixed tables hold the lines, the urgent ones and the
 * rest, and asuntosDeLaAgencia joins them in that order for the session it is given. Building the
 * list requests nothing: the summary is read when a contar runs, and each contar picks its own
 * counter from it.
 */
import type { ResumenRodados } from '#servidor/lib/rodados/resumen.ts';
import { api } from '@/api/cliente.ts';
import { consultas } from '@/api/consultas.ts';
import type { Asunto } from '@/pantallas/inicio/pendientes.ts';
import type { Sesion } from '@/sesion/sesion.ts';

/**
 * A key added to the summary becomes a valid Contador by itself, but shows nowhere until a line in
 * one of the tables names it.
 */
type Contador = Exclude<keyof ResumenRodados, 'dolar' | 'diasAviso'>;
/**
 * The order matters: asuntosDeLaAgencia takes the first two entries by position and passes the
 * remaining two on as the singular and plural texts.
 */
type Linea = readonly [Contador, direccion: string, uno: string, varios: string];

// biome-ignore format: one to a line
const URGENTES: readonly Linea[] = [
  ['reservasVencidas', '/operaciones?ver=vencida', 'reserva de una unidad vencida', 'reservas de unidades vencidas'],
  ['cuotasAtrasadas', '/cobranza', 'cuota atrasada de un plan', 'cuotas atrasadas de los planes'],
  ['tramitesVencidos', '/tramites', 'trámite fuera de plazo', 'trámites fuera de plazo'],
  ['interesadosHoy', '/interesados?ver=hoy', 'interesado para llamar hoy', 'interesados para llamar hoy'],
  ['porEntregar', '/operaciones?ver=boleto', 'unidad vendida para entregar', 'unidades vendidas para entregar'],
  ['liquidacionesPendientes', '/unidades?ver=liquidar', 'consignación para pagarle al dueño', 'consignaciones para pagarles a sus dueños'],
];

// biome-ignore format: as above
const OTROS: readonly Linea[] = [
  ['avisosCuotas', '/cobranza?ver=avisos', 'aviso de cuotas para mandar', 'avisos de cuotas para mandar'],
  ['reservasPorVencer', '/operaciones?ver=porVencer', 'reserva de una unidad por vencer', 'reservas de unidades por vencer'],
  ['tramitesPorVencer', '/tramites', 'trámite cerca de su plazo', 'trámites cerca de su plazo'],
  ['garantiasPorLiberar', '/cobranza?ver=garantias', 'garantía para liberar', 'garantías para liberar'],
  ['coincidenciasNuevas', '/interesados?ver=conUnidades', 'unidad nueva que le sirve a un interesado', 'unidades nuevas que les sirven a interesados'],
  ['verificacionesPorVencer', '/unidades?ver=verificacion', 'verificación policial vencida o por vencer', 'verificaciones policiales vencidas o por vencer'],
  ['consignacionesPorVencer', '/unidades?ver=consignacion', 'consignación vencida o por vencer', 'consignaciones vencidas o por vencer'],
  ['sinVenderHaceMucho', '/unidades?ver=sinVender', 'unidad sin vender hace mucho', 'unidades sin vender hace mucho'],
  ['reservadas', '/operaciones?ver=reservada', 'unidad reservada', 'unidades reservadas'],
  ['enPreparacion', '/unidades?ver=preparacion', 'unidad en preparación', 'unidades en preparación'],
  ['disponibles', '/unidades?ver=disponible', 'unidad a la venta', 'unidades a la venta'],
];

/** One request answers them all. */
const leerResumen = () =>
  consultas.fetchQuery({
    queryKey: ['/rodados/resumen'],
    queryFn: () => api.get<ResumenRodados>('/rodados/resumen'),
  });

export function asuntosDeLaAgencia({ abre, tiene, puede }: Sesion): Asunto[] {
  if (!abre('unidades')) return [];
  // The two consignment lines need both the feature and the reports permission; lacking either,
  // they stay in the list with corresponde false.
  const liquida = tiene('consignaciones') && puede('reportes');
  // The spread keeps the same tuple objects, so URGENTES.includes(linea) can tell by identity
  // which table a line came from; copies would all count as not urgent.
  return [...URGENTES, ...OTROS].map((linea) => {
    const [contador, direccion, ...textos] = linea;
    return {
      direccion,
      textos,
      contar: async () => (await leerResumen())[contador],
      urgente: URGENTES.includes(linea),
      corresponde:
        liquida || (contador !== 'liquidacionesPendientes' && contador !== 'consignacionesPorVencer'),
    };
  });
}
