/*
 * Records '1.24.0' as the news already seen, but just for databases that have users.
 */
import type { Migracion } from '../herramientas.ts';
import { dato, sql } from '../sql.ts';

export const m014: Migracion = {
  id: '014-novedades',
  descripcion: 'Mostrar las novedades a los comercios que ya usaban el programa',
  aplicar(db, { ajustePorDefecto }) {
    // A single row in usuarios is enough; dato gives undefined when there is none.
    const yaSeUsaba = dato(db, sql`SELECT 1 FROM usuarios`) !== undefined;
    if (yaSeUsaba) ajustePorDefecto('novedades_vistas', '1.24.0');
  },
};
