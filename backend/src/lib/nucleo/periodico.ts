import type { Base } from '../../db/conexion.ts';
import { registro } from './registro.ts';
import { estaRestaurando, sobreLosMismosDatos } from './restaurando.ts';

interface Horario {
  /** For the log: "la copia diaria". */
  nombre: string;
  /** From the start to the first turn; without it, one period. */
  primeraMs?: number;
  /** Counted from the start too. */
  cadaMs: number;
}

/**
 * A job that the service does by itself. It skips its turn during a restore and while its last one still runs, a
 * fault costs it that turn only, and it never keeps the process alive. Gives what stops it.
 */
export function programarPeriodico(db: Base, horario: Horario, tarea: () => unknown): () => void {
  let enCurso = false;

  async function turno(): Promise<void> {
    if (enCurso || !db.open || estaRestaurando(db)) return;
    enCurso = true;
    try {
      await sobreLosMismosDatos(tarea);
    } catch (error) {
      registro.error(`Falló ${horario.nombre}`, error);
    } finally {
      enCurso = false;
    }
  }

  const primera = horario.primeraMs === undefined ? undefined : setTimeout(turno, horario.primeraMs).unref();
  const siguientes = setInterval(turno, horario.cadaMs).unref();
  return () => {
    clearTimeout(primera);
    clearInterval(siguientes);
  };
}
