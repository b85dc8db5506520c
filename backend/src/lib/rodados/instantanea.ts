import { actualizar, type Columnas } from '../../db/sql.ts';
import { columnasDe, type Deshacedor } from '../nucleo/auditoria.ts';
import { campos, idDe } from '../nucleo/entrada.ts';

/** A row that the log kept as it was, to write it back. */
export function filaGuardada(guardada: unknown): { id: number; columnas: Columnas } {
  const { id, ...resto } = campos(guardada);
  return { id: idDe(id), columnas: columnasDe(resto, Object.keys(resto)) };
}

/** Undoes a change that kept {id, fila}. A creation, which had no row, is switched off. */
export function devolverFila(tabla: string, cuales: readonly string[]): Deshacedor {
  return (db, { antes }) => {
    const { id, fila } = campos(antes);
    actualizar(db, tabla, idDe(id), fila ? columnasDe(campos(fila), cuales) : { activo: 0 });
  };
}
