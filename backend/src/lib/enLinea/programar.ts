import type { Base } from '../../db/conexion.ts';
import { programarEnLinea } from '../nucleo/periodico.ts';
import { enviarReportes } from './reportesDeError.ts';
import { sincronizarSugerencias } from './sugerencias.ts';

/** Every hour, what waits for the system's maker: reports of a problem, and ideas. */
export function programarReportes(db: Base): () => void {
  const horario = { nombre: 'el envío de reportes y sugerencias', primeraMs: 3 * 60_000, cadaMs: 3_600_000 };
  return programarEnLinea(db, horario, () => Promise.all([enviarReportes(db), sincronizarSugerencias(db)]));
}
