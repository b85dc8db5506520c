import type { Base } from './conexion.ts';
import { copiaRecienteAntesDeActualizar, copiarBaseSincronico } from './copias.ts';
import { herramientas, type Migracion } from './herramientas.ts';
import { MIGRACIONES } from './migraciones/indice.ts';
import { columna, ejecutar, sql, transaccion } from './sql.ts';

export interface Actualizacion {
  /** The ids of the migrations applied now, in order. */
  aplicadas: string[];
  /** The copy of the database as it was before them. */
  copia: string | null;
}

/** Brings a database to the current schema, be it new, from an earlier version or just restored. */
export function correrMigraciones(
  db: Base,
  carpetaCopias: string | null = null,
  migraciones: readonly Migracion[] = MIGRACIONES,
): Actualizacion {
  const h = herramientas(db);
  const esNueva = !h.existeTabla('_migraciones');
  h.crearTabla(
    '_migraciones',
    `id TEXT PRIMARY KEY,
     descripcion TEXT NOT NULL,
     aplicada TEXT NOT NULL`,
  );

  const anteriores = new Set(columna<string>(db, sql`SELECT id FROM _migraciones`));
  const pendientes = migraciones.filter((m) => !anteriores.has(m.id));
  if (pendientes.length === 0) return { aplicadas: [], copia: null };

  const copia = esNueva || !carpetaCopias ? null : copiaPrevia(db, carpetaCopias);
  for (const migracion of pendientes) {
    transaccion(db, () => {
      migracion.aplicar(db, h);
      anotar(db, migracion);
    });
  }
  return { aplicadas: pendientes.map((m) => m.id), copia };
}

/** Whether a later version than this one has written it. */
export function vieneDeUnaMasNueva(db: Base): boolean {
  const conocidas = new Set(MIGRACIONES.map((m) => m.id));
  return columna<string>(db, sql`SELECT id FROM _migraciones`).some((id) => !conocidas.has(id));
}

/** When no copy can be made, the one taken minutes ago to install this update will do. */
function copiaPrevia(db: Base, carpeta: string): string {
  try {
    return copiarBaseSincronico(db, carpeta, 'antes-de-actualizar');
  } catch (error) {
    const reciente = copiaRecienteAntesDeActualizar(carpeta);
    if (reciente) return reciente;
    throw error;
  }
}

function anotar(db: Base, { id, descripcion }: Migracion): void {
  const ahora = new Date().toISOString();
  ejecutar(
    db,
    sql`INSERT INTO _migraciones (id, descripcion, aplicada) VALUES (${id}, ${descripcion}, ${ahora})
        ON CONFLICT (id) DO NOTHING`,
  );
}
