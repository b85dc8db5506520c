import { actualizar, type Columnas, type Valor } from '../../db/sql.ts';
import type { Deshacedor } from '../nucleo/auditoria.ts';
import { campos, idDe } from '../nucleo/entrada.ts';

/** A row that the log kept as it was, to write it back: all its columns, or those named. */
export function filaGuardada(
  guardada: unknown,
  cuales?: readonly string[],
): { id: number; columnas: Columnas } {
  const { id, ...resto } = campos(guardada);
  const valorDe = (valor: unknown): Valor =>
    typeof valor === 'string' || typeof valor === 'number' ? valor : null;
  const columnas = (cuales ?? Object.keys(resto)).map((columna) => [columna, valorDe(resto[columna])]);
  return { id: idDe(id), columnas: Object.fromEntries(columnas) };
}

/** Undoes a change that kept {id, fila}, whatever was changed after it. A creation, which had no row, is switched off. */
export function devolverFila(tabla: string, cuales: readonly string[]): Deshacedor {
  return (db, { antes }) => {
    const { id, fila } = campos(antes);
    actualizar(db, tabla, idDe(id), fila ? filaGuardada(fila, cuales).columnas : { activo: 0 });
  };
}
