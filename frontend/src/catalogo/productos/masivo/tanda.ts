import { useState } from 'react';
import { ErrorApi } from '@/nucleo/api/cliente.ts';

interface Tanda {
  hechos: number;
  /** The first refusal, with the name of its product. */
  rechazo?: string;
}

/** One request for each product, counting them. A refusal of one doesn't stop the others, nor undo them. */
export function useTanda() {
  const [avance, setAvance] = useState(0);
  async function recorrer<T extends { nombre: string }>(
    todos: readonly T[],
    hacer: (uno: T) => Promise<unknown>,
  ): Promise<Tanda> {
    const tanda: Tanda = { hechos: 0 };
    for (const [i, uno] of todos.entries()) {
      // In steps: each new value draws the whole preview again.
      setAvance(5 * Math.floor((20 * i) / todos.length));
      try {
        await hacer(uno);
        tanda.hechos++;
      } catch (error) {
        if (!(error instanceof ErrorApi)) throw error;
        tanda.rechazo ??= `${uno.nombre}: ${error.message}`;
        if (error.estado !== 400) break;
      }
    }
    if (tanda.hechos === 0 && tanda.rechazo) throw new ErrorApi(tanda.rechazo);
    return tanda;
  }
  return { avance, recorrer };
}
