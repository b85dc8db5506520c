/*
 * Turns the counts of customer matters to look at into entries for the start screen, each with its
 * link and its singular and plural wording. The session decides which section the links lead to,
 * and the entries keep the order written here.
 */
import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, dato, importe, pendiente, urgente } from '@/nucleo/asunto.ts';
import { formatearMes } from '@/nucleo/formato.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';

export function asuntosDeClientes(c: ParaRevisar, { abre }: Sesion): Asunto[] {
  const { fiado, resumenFiado: resumenes } = c;
  const cuentas = abre('fiado') ? '/fiado' : '/cuenta-corriente';
  // Falls back to the accounts section chosen just above, so that line has to come first.
  const clientes = abre('frecuentes') ? '/frecuentes' : cuentas;
  // The empty name stands in when there are no summaries; the count passed beside it is undefined
  // in that same case.
  const mes = resumenes ? formatearMes(resumenes.mes) : '';
  // biome-ignore format: one to a line
  return [
    urgente(fiado?.pasados, `${cuentas}?solo=pasados`, 'cliente que pasó su tope', 'clientes que pasaron su tope'),
    pendiente(c.clientesCelular, `${clientes}?ver=celular`, 'cliente nuevo de un preventista, para revisar', 'clientes nuevos de los preventistas, para revisar'),
    pendiente(c.recordatorios, `${cuentas}/recordatorios`, 'cliente para recordarle lo que debe', 'clientes para recordarles lo que deben'),
    pendiente(resumenes?.clientes, `${cuentas}/resumenes`, `resumen de ${mes} para mandar`, `resúmenes de ${mes} para mandar`),
    pendiente(c.cumpleanos, '/frecuentes/cumpleanos?solo=pronto', 'cliente que cumple años en estos días', 'clientes que cumplen años en estos días'),
    dato(fiado?.clientes, cuentas, 'cliente te debe', 'clientes te deben', importe('En total,', fiado?.totalCentavos)),
  ];
}
