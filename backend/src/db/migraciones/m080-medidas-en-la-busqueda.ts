/*
 * Separates digits from letters in the stored search texts and notes each row that changes.
 */
import { notarCambio } from '../cambios.ts';
import type { Migracion } from '../herramientas.ts';
import { ejecutar, filas, sql } from '../sql.ts';

export const m080: Migracion = {
  id: '080-medidas-en-la-busqueda',
  descripcion: 'Un artículo se encuentra por su medida, escrita junta o separada',
  aplicar(db) {
    // "4x40" was one word of the index.
    for (const { id, texto } of filas<{ id: number; texto: string }>(
      db,
      sql`SELECT rowid AS id, texto FROM productos_busqueda`,
    )) {
      // '4x40' becomes '4 x 40'. Only the places between characters match, so nothing is lost, and
      // a text already separated stays equal and is skipped.
      const separado = texto.replace(/(?<=[0-9])(?=[a-z])|(?<=[a-z])(?=[0-9])/g, ' ');
      if (separado === texto) continue;
      ejecutar(db, sql`UPDATE productos_busqueda SET texto = ${separado} WHERE rowid = ${id}`);
      notarCambio(db, 'productos_busqueda', id);
    }
  },
};
