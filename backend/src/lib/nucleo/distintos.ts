import { crearRespiro } from './respiro.ts';

/** The different values that an index holds, without going through all the rows: each is found from the one before. */
export async function distintos<Valor>(
  siguiente: (anterior: Valor | undefined) => Valor | undefined,
): Promise<Valor[]> {
  const respirar = crearRespiro();
  const todos: Valor[] = [];
  for (let uno = siguiente(undefined); uno !== undefined; uno = siguiente(uno)) {
    todos.push(uno);
    const turno = respirar();
    if (turno) await turno;
  }
  return todos;
}
