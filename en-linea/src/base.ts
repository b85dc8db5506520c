import Database, { type Statement } from 'better-sqlite3';
import { ESQUEMA } from './esquema.ts';

type Valor = string | number | Buffer | null;

/** The service's one SQLite file. db.fila`SELECT ... WHERE id = ${id}` binds `id`: no value is ever SQL. */
export class Base {
  readonly #sqlite: Database.Database;
  readonly #preparadas = new WeakMap<TemplateStringsArray, Statement<Valor[]>>();

  constructor(archivo: string) {
    this.#sqlite = new Database(archivo);
    // What was answered survives a power cut: the shop and the phones forget what the service confirms.
    this.#sqlite.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON');
    const hechos = Number(this.#sqlite.pragma('user_version', { simple: true }));
    for (const [i, paso] of ESQUEMA.entries()) {
      if (i >= hechos) this.transaccion(() => this.#sqlite.exec(`${paso}; PRAGMA user_version = ${i + 1}`));
    }
  }

  filas<Fila>(partes: TemplateStringsArray, ...valores: Valor[]): Fila[] {
    return this.#preparar(partes).all(...valores) as Fila[];
  }

  fila<Fila>(partes: TemplateStringsArray, ...valores: Valor[]): Fila | undefined {
    return this.filas<Fila>(partes, ...valores)[0];
  }

  /** The one figure of a count or a sum. */
  cifra(partes: TemplateStringsArray, ...valores: Valor[]): number {
    return Number(
      this.#preparar(partes)
        .pluck()
        .get(...valores) ?? 0,
    );
  }

  ejecutar(partes: TemplateStringsArray, ...valores: Valor[]): { cambios: number; id: number } {
    const { changes, lastInsertRowid } = this.#preparar(partes).run(...valores);
    return { cambios: changes, id: Number(lastInsertRowid) };
  }

  transaccion<T>(hacer: () => T): T {
    return this.#sqlite.transaction(hacer).immediate();
  }

  cerrar(): void {
    this.#sqlite.close();
  }

  #preparar(partes: TemplateStringsArray): Statement<Valor[]> {
    let sentencia = this.#preparadas.get(partes);
    if (!sentencia) this.#preparadas.set(partes, (sentencia = this.#sqlite.prepare(partes.join('?'))));
    return sentencia;
  }
}

/** As the tables keep instants. */
export function instante(dentroDeMinutos = 0): string {
  return new Date(Date.now() + dentroDeMinutos * 60_000).toISOString();
}
