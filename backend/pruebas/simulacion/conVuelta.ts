import { sql } from '#servidor/db/sql.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { AUTOR } from '../catalogo.ts';
import type { Paso, Tienda } from './ala.ts';
import { ultimoId, unaDeCada } from './elegir.ts';

/** A step that now and then is undone at once, and must then leave no trace in `hay`. */
export function conVuelta(nombre: string, peso: number, hacer: (t: Tienda) => unknown): Paso {
  return { nombre, peso, hacer: (t) => aVecesConVuelta(t, () => hacer(t)) };
}

export function aVecesConVuelta({ db, uno, idaYVuelta }: Tienda, hacer: () => unknown): unknown {
  if (!unaDeCada(uno, 5)) return hacer();
  return idaYVuelta(hacer, () => deshacer(db, ultimoId(db, sql`auditoria`), AUTOR));
}
