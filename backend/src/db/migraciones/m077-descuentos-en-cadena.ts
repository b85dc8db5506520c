/*
 * Completes remembered formats in which one of several numbered discount columns was chosen.
 */
import type { Migracion } from '../herramientas.ts';
import { filas, sql } from '../sql.ts';

/**
 * One digit must follow the word: 'Dto. 2 %' matches, 'Descuento' alone doesn't.
 */
const NUMERADO = /^\s*%?\s*(dto|desc|descuento|bonif|bonificaci[oó]n)\.?\s*\d\s*%?\s*$/i;

export const m077: Migracion = {
  id: '077-descuentos-en-cadena',
  descripcion: 'De las listas con varios descuentos se recuerdan todos',
  aplicar(db) {
    // Only one of their columns could be chosen, and that was remembered.
    const guardar = db.prepare('UPDATE proveedor_formatos SET mapeo = ? WHERE proveedor_id = ?');
    const recordados = filas<{ id: number; titulos: string; mapeo: string }>(
      db,
      sql`SELECT proveedor_id AS id, titulos, mapeo FROM proveedor_formatos
          WHERE json_valid(titulos) AND json_type(titulos) = 'array' AND json_valid(mapeo) AND json_type(mapeo) = 'object'`,
    );
    for (const { id, titulos, mapeo } of recordados) {
      const campos: Record<number, unknown> = JSON.parse(mapeo);
      const numerados = JSON.parse(titulos).flatMap((titulo: unknown, i: number) =>
        NUMERADO.test(String(titulo)) ? i : [],
      );
      // If none of the numbered columns was taken as a discount, the format stays as it is.
      if (!numerados.some((i: number) => campos[i] === 'descuento')) continue;
      // Fills only positions that are missing or null; one with another field keeps it. With
      // discounts at 4 and 5 and only 4 chosen, 5 is added.
      for (const i of numerados) campos[i] ??= 'descuento';
      guardar.run(JSON.stringify(campos), id);
    }
  },
};
