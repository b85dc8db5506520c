import { celda } from '@/nucleo/celda.ts';
import type { ErrorApi } from './cliente.ts';

/** What the screen knows of a problem, before the person says anything. */
export interface Problema {
  titulo?: string;
  /** For the maker, and never shown as such. */
  tecnico?: string;
}

/** The one that is being reported. */
export const problema = celda<Problema | null>(null);

export const reportar = (cual: Problema = {}) => problema.poner(cual);

/** A fault is worth a report. A refusal already says what to do. */
export function problemaDe({ estado, message, cause }: ErrorApi): Problema | undefined {
  if (estado !== 500) return undefined;
  // A stack names addresses, which may hold what somebody searched for.
  const tecnico = cause instanceof Error ? cause.stack?.replace(/\?[^\s:)]*=[^\s:)]*/g, '') : undefined;
  return { titulo: message, tecnico };
}
