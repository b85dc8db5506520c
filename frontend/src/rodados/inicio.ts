/*
 * Turns the dealership's counts into the subjects this person is shown, each with a count, the
 * path that leads to it, and its wording for one and for several. The array's order is the order
 * given: urgent matters first, then pending ones, then plain facts. Permissions from the session
 * hold back some of the counts. Paths carry the view to open, so names such as `avisos` and
 * `garantias` in them have to match the views of the collections screen.
 */
import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, dato, pendiente, urgente } from '@/nucleo/asunto.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';

/**
 * A count may arrive as false instead of a number where a permission guards it with `&&`.
 * `diasAviso` is not a count but part of the wording: 60 gives "unidades sin vender en 60 días".
 */
export function asuntosDeLaAgencia({ rodados: r }: ParaRevisar, { tiene, puede, abre }: Sesion): Asunto[] {
  // Without dealership data there are no subjects at all, and the reads of `r` below depend on
  // this exit.
  if (!r) return [];
  // Both are required, the consignments feature and permission on reports, and it guards the two
  // consignment subjects: those to settle and those about to expire.
  const liquida = tiene('consignaciones') && puede('reportes');
  // biome-ignore format: one to a line
  return [
    urgente(r.reservasVencidas, '/operaciones?ver=vencida', 'reserva vencida de una unidad', 'reservas vencidas de unidades'),
    urgente(r.cuotasAtrasadas, '/cobranza', 'cuota atrasada de un plan', 'cuotas atrasadas de los planes'),
    urgente(r.entregadasSinCobrar, '/operaciones?ver=sinCobrar', 'unidad entregada que no terminaron de pagarte', 'unidades entregadas que no terminaron de pagarte'),
    urgente(r.tramitesVencidos, '/tramites?solo=vencidos', 'trámite fuera de plazo', 'trámites fuera de plazo'),
    urgente(r.interesadosHoy, '/interesados?ver=hoy', 'interesado para llamar hoy', 'interesados para llamar hoy'),
    pendiente(r.porEntregar, '/operaciones?ver=boleto', 'unidad vendida para entregar', 'unidades vendidas para entregar'),
    pendiente(liquida && r.liquidacionesPendientes, '/unidades?ver=paraPagar', 'consignación para arreglar con su dueño', 'consignaciones para arreglar con sus dueños'),
    pendiente(r.avisosCuotas, '/cobranza?ver=avisos', 'aviso de cuotas para mandar', 'avisos de cuotas para mandar'),
    pendiente(r.reservasPorVencer, '/operaciones?ver=porVencer', 'reserva por vencer de una unidad', 'reservas por vencer de unidades'),
    pendiente(r.tramitesPorVencer, '/tramites?solo=porVencer', 'trámite cerca de su plazo', 'trámites cerca de su plazo'),
    pendiente(r.garantiasPorLiberar, '/cobranza?ver=garantias', 'garantía para liberar', 'garantías para liberar'),
    pendiente(abre('interesados') && r.coincidenciasNuevas, '/unidades?ver=buscadas', 'unidad nueva que le sirve a un interesado', 'unidades nuevas que les sirven a interesados'),
    pendiente(r.verificacionesPorVencer, '/unidades?ver=verificacion', 'verificación policial vencida o por vencer', 'verificaciones policiales vencidas o por vencer'),
    pendiente(liquida && r.consignacionesPorVencer, '/unidades?ver=consignacion', 'consignación vencida o por vencer', 'consignaciones vencidas o por vencer'),
    dato(r.sinVenderHaceMucho, '/unidades?ver=sinVender', `unidad sin vender en ${r.diasAviso} días`, `unidades sin vender en ${r.diasAviso} días`),
    dato(r.reservadas, '/operaciones?ver=reservada', 'unidad reservada', 'unidades reservadas'),
    dato(r.enPreparacion, '/unidades?ver=preparacion', 'unidad en preparación', 'unidades en preparación'),
    dato(r.disponibles, '/unidades?ver=disponible', 'unidad a la venta', 'unidades a la venta'),
  ];
}
