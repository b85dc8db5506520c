import type { Base } from '../../db/conexion.ts';
import { abrirLector, baseViva, cerrarLector } from '../../db/lectores.ts';
import { ErrorRestaurando, estaRestaurando } from './restaurando.ts';

/**
 * For long reading whose figures must agree with each other. `leer` gets the database as it is now, read-only, and
 * sees nothing of what the till writes between its turns; it still has to take them (`respiro`). Inside another
 * such reading it is of that one's moment. A restore or the service's stop cuts it short.
 */
export async function enUnMomento<T>(db: Base, leer: (momento: Base) => Promise<T>): Promise<T> {
  if (baseViva(db) !== db) return leer(db);
  if (estaRestaurando(db)) throw new ErrorRestaurando();
  const momento = abrirLector(db);
  try {
    const leido = await leer(momento);
    if (momento.open) return leido;
  } catch (error) {
    if (momento.open) throw error;
  } finally {
    cerrarLector(momento);
  }
  throw new ErrorRestaurando();
}
