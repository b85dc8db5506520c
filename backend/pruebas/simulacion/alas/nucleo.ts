import { sql } from '#servidor/db/sql.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { AUTOR } from '../../catalogo.ts';
import { sumasQueNoDan } from '../../sumas.ts';
import type { Ala } from '../ala.ts';
import { ultimos } from '../elegir.ts';

export const NUCLEO: Ala = {
  pasos: [
    { nombre: 'pasar unos días', peso: 2, hacer: ({ uno, pasarDias }) => pasarDias(uno([1, 1, 2, 9, 30])) },
    {
      // Of any wing: whatever is audited with a way back gets tried.
      nombre: 'deshacer algo reciente',
      peso: 6,
      hacer: ({ db, uno }) =>
        deshacer(db, uno(ultimos(db, sql`auditoria WHERE accion <> 'deshacer'`, 12)), AUTOR),
    },
  ],

  invariantes: {
    'un cambio se deshace una sola vez, y queda marcado': sql`
      SELECT c.id, c.descripcion, c.deshecha_por, d.id AS deshizo
      FROM auditoria d JOIN auditoria c ON c.id = d.deshace_id WHERE c.deshecha_por IS NOT d.id`,
    'las sumas que se llevan son las de las tablas': sumasQueNoDan,
  },
};
