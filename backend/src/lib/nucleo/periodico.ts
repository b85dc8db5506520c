import type { Base } from '../../db/conexion.ts';
import { deAUnaPor } from './deAUna.ts';
import { registro } from './registro.ts';
import { estaRestaurando, sobreLosMismosDatos } from './restaurando.ts';
import { configServicio } from './servicioEnLinea.ts';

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
  const { nombre, primeraMs, cadaMs } = horario;
  const primera =
    primeraMs === undefined ? undefined : setTimeout(turno, primeraMs, db, tarea, nombre).unref();
  const siguientes = setInterval(turno, cadaMs, db, tarea, nombre).unref();
  return () => {
    clearTimeout(primera);
    clearInterval(siguientes);
  };
}

/** The same for a job that is nothing without the online service, or where nothing is to go there by itself. */
export function programarEnLinea(db: Base, horario: Horario, tarea: () => unknown): () => void {
  const config = configServicio(db);
  return config && !config.sinServicioAutomatico ? programarPeriodico(db, horario, tarea) : () => {};
}

const turno = deAUnaPor(async (db, tarea: () => unknown, nombre: string) => {
  if (!db.open || estaRestaurando(db)) return;
  try {
    await sobreLosMismosDatos(tarea);
  } catch (error) {
    registro.error(`Falló ${nombre}`, error);
  }
});
