/*
 * Holds the wording and rules for steps and deadlines that the list and the panel share, so both
 * read a paperwork alike.
 */
import { Badge } from '@mantine/core';
import type { Plazo, Tramite } from '#servidor/lib/rodados/tramites.ts';
import { PASOS_TRAMITE, PLAZO_TRAMITE_DIAS, ULTIMO_ANIO_CON_FERIADOS } from '#shared/agencia.ts';

export const NOMBRE_TIPO = { transferencia: 'Transferencia', inscripcion: 'Inscripción de 0 km' } as const;

/**
 * A transfer takes every step; a registration leaves out those marked soloTransferencia. The
 * shared order is kept.
 */
export const pasosDe = ({ tipo }: Tramite) =>
  PASOS_TRAMITE.filter((p) => tipo === 'transferencia' || !p.soloTransferencia);

export const diasUsados = ({ diasHabilesUsados }: Plazo) =>
  `${diasHabilesUsados} de ${PLAZO_TRAMITE_DIAS} días hábiles`;

/** Counted without the national holidays that the system doesn't know yet: it may really end later. */
export const sinFeriados = ({ vence }: Plazo) => Number(vence.slice(0, 4)) > ULTIMO_ANIO_CON_FERIADOS;

/**
 * The order matters: finished hides any deadline, and overdue wins over the warning.
 */
export function Urgencia({ terminado, plazo }: Tramite) {
  if (terminado) return <Badge color="green">Terminado</Badge>;
  if (plazo?.vencido) return <Badge color="red">Fuera de plazo</Badge>;
  return plazo?.aviso ? <Badge color="orange">Por vencer</Badge> : <Badge>En trámite</Badge>;
}
