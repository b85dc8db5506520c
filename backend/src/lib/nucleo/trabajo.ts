import type { Base } from '../../db/conexion.ts';
import { crearRespiro } from './respiro.ts';
import { ErrorRestaurando, vigilarBase } from './restaurando.ts';

/**
 * Long work that is written once and run either way: in turns for a request, at one go inside a transaction.
 * It yields wherever the till may be served, and so never inside a transaction of its own.
 */
export type Trabajo<Resultado> = Generator<void, Resultado, void>;

export async function enTurnos<Resultado>(db: Base, trabajo: Trabajo<Resultado>): Promise<Resultado> {
  const respirar = crearRespiro();
  const mismosDatos = vigilarBase(db);
  for (;;) {
    const paso = trabajo.next();
    if (paso.done) return paso.value;
    const turno = respirar();
    if (!turno) continue;
    await turno;
    if (!mismosDatos()) throw new ErrorRestaurando();
  }
}

export function deCorrido<Resultado>(trabajo: Trabajo<Resultado>): Resultado {
  for (;;) {
    const paso = trabajo.next();
    if (paso.done) return paso.value;
  }
}

const TANDA = 1000;

/** Goes through many rows by their id. `leer` gives, in order, at most `cuantas` of those after `ultimo`. */
export function* recorrer<Fila extends { id: number }>(
  leer: (ultimo: number, cuantas: number) => readonly Fila[],
  hacer: (fila: Fila) => void,
): Trabajo<void> {
  for (let ultimo = 0; ; yield) {
    const tanda = leer(ultimo, TANDA);
    for (const fila of tanda) {
      hacer(fila);
      ultimo = fila.id;
    }
    if (tanda.length < TANDA) return;
  }
}
