/**
 * Which rows of a database changed, one after another, so that a copy of it can follow without being made anew. Triggers
 * write the list: whoever changes a row, and however, it is part of the same transaction.
 */
import { randomUUID } from 'node:crypto';
import type { Base } from './conexion.ts';
import { esDerivada } from './derivadas.ts';
import { columna, dato, ejecutar, filas, insertar, sql, transaccion } from './sql.ts';

/** The list itself, and the sign-ins, which are each PC's own. */
const NO_SE_SIGUEN = ['cambios', 'seguimiento', 'sesiones'];

const PREFIJO = 'cambia_';

/** A copy that is further behind is made anew. It is what a large shop changes in ten days. */
const SE_RECUERDAN = 300_000;

export interface Cambio {
  id: number;
  tabla: string;
  fila: number;
}

/**
 * From now on at the latest, changes are listed. Gives the name of the list: another one says that changes are missing
 * between the two, since the tables themselves were changed.
 */
export function seguirCambios(db: Base): string {
  const serie = dato<string>(db, sql`SELECT serie FROM seguimiento WHERE esquema = ${esquemaActual(db)}`);
  return serie ?? transaccion(db, () => empezarSerie(db));
}

function empezarSerie(db: Base): string {
  for (const tabla of tablasQueViajan(db, 'table')) {
    for (const [cuando, cual] of [
      ['INSERT', 'NEW'],
      ['UPDATE', 'NEW'],
      ['DELETE', 'OLD'],
    ]) {
      db.exec(`CREATE TRIGGER IF NOT EXISTS ${PREFIJO}${tabla}_${cuando?.toLowerCase()} AFTER ${cuando} ON ${tabla}
               BEGIN INSERT INTO cambios (tabla, fila) VALUES ('${tabla}', ${cual}.rowid); END`);
    }
  }
  const serie = randomUUID();
  ejecutar(db, sql`DELETE FROM seguimiento`);
  insertar(db, 'seguimiento', { serie, esquema: esquemaActual(db) });
  return serie;
}

/** Whoever followed has to begin anew. */
export function dejarDeSeguir(db: Base): void {
  if (dato(db, sql`SELECT 1 FROM seguimiento`) === undefined) return;
  transaccion(db, () => {
    const disparadores = columna<string>(
      db,
      sql`SELECT name FROM sqlite_master WHERE type = 'trigger' AND name GLOB ${`${PREFIJO}*`}`,
    );
    for (const nombre of disparadores) db.exec(`DROP TRIGGER ${nombre}`);
    ejecutar(db, sql`DELETE FROM cambios`);
    ejecutar(db, sql`DELETE FROM seguimiento`);
  });
}

/** For what can have no triggers. */
export function notarCambio(db: Base, tabla: string, fila: number): void {
  // Asked first: a statement that may write takes several times as long, and an import comes by here for each article.
  if (dato(db, sql`SELECT 1 FROM seguimiento`) !== undefined) insertar(db, 'cambios', { tabla, fila });
}

export const ultimoCambio = (db: Base) => dato<number>(db, sql`SELECT MAX(id) FROM cambios`) ?? 0;

/** The next ones after that, or nothing if some of them are forgotten. */
export function cambiosDesde(db: Base, cambio: number, cuantos: number): Cambio[] | undefined {
  const primero = dato<number>(db, sql`SELECT MIN(id) FROM cambios`) ?? 1;
  if (!(cambio >= primero - 1 && cambio <= ultimoCambio(db))) return undefined;
  return filas(
    db,
    sql`SELECT id, tabla, fila FROM cambios WHERE id > ${cambio} ORDER BY id LIMIT ${cuantos}`,
  );
}

export function olvidarCambiosViejos(db: Base): void {
  ejecutar(db, sql`DELETE FROM cambios WHERE id <= ${ultimoCambio(db) - SE_RECUERDAN}`);
}

/** The tables of a copy, in a fixed order. Those of a search index belong to it, and aren't counted. */
export function tablasQueViajan(db: Base, tipo?: 'table'): string[] {
  return filas<{ name: string; type: string }>(
    db,
    sql`SELECT name, type FROM pragma_table_list WHERE schema = 'main' AND type IN ('table', 'virtual') ORDER BY name`,
  )
    .filter(({ name, type }) => !name.startsWith('sqlite_') && type === (tipo ?? type))
    .map(({ name }) => name)
    .filter((name) => !NO_SE_SIGUEN.includes(name) && !esDerivada(name));
}

const esquemaActual = (db: Base) => dato<number>(db, sql`PRAGMA schema_version`) ?? 0;
