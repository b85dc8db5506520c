import type { Statement } from 'better-sqlite3';
import type { Base } from './conexion.ts';

export type Valor = string | number | null;

/** A piece of SQL whose values are always bound, never written into the text. */
export class Sql {
  readonly texto: string;
  readonly valores: readonly Valor[];

  constructor(texto: string, valores: readonly Valor[]) {
    this.texto = texto;
    this.valores = valores;
  }
}

/**
 * sql`SELECT * FROM usuarios WHERE id = ${id}` binds `id`.
 * A fragment made with `sql` may stand inside another: its text is spliced in and its values are bound in order.
 */
export function sql(partes: TemplateStringsArray, ...huecos: readonly (Valor | Sql)[]): Sql {
  let texto = partes[0] ?? '';
  const valores: Valor[] = [];
  huecos.forEach((hueco, i) => {
    if (hueco instanceof Sql) {
      texto += hueco.texto;
      valores.push(...hueco.valores);
    } else {
      texto += '?';
      valores.push(hueco);
    }
    texto += partes[i + 1] ?? '';
  });
  return new Sql(texto, valores);
}

/** Joins fragments: unir(condiciones, ' AND '). The separator is code, never input. */
export function unir(fragmentos: readonly Sql[], separador: string): Sql {
  return new Sql(
    fragmentos.map((f) => f.texto).join(separador),
    fragmentos.flatMap((f) => f.valores),
  );
}

/** Binds a list: sql`WHERE id IN (${lista(ids)})`. */
export function lista(valores: readonly Valor[]): Sql {
  return new Sql(valores.map(() => '?').join(', '), valores);
}

/**
 * A set of any size: sql`WHERE id IN ${conjunto(ids)}`. Unlike that of `lista`, its text doesn't depend on how many
 * there are, so it is prepared once.
 */
export function conjunto(valores: readonly Valor[]): Sql {
  return sql`(SELECT value FROM json_each(${JSON.stringify(valores)}))`;
}

/** Names cannot be bound, so only plain ones may enter a statement. */
export const NOMBRE_SIMPLE = /^[a-z_][a-z0-9_]*$/;

/** A table or column named by the code. */
export function nombre(tablaOColumna: string): Sql {
  if (!NOMBRE_SIMPLE.test(tablaOColumna)) throw new Error(`Nombre inválido: ${tablaOColumna}`);
  return new Sql(tablaOColumna, []);
}

const SIN_ACENTO = Object.entries({
  ...{ á: 'a', é: 'e', í: 'i', ó: 'o', ú: 'u', ü: 'u', ñ: 'n~' },
  ...{ Á: 'A', É: 'E', Í: 'I', Ó: 'O', Ú: 'U', Ü: 'U', Ñ: 'N~' },
});

/**
 * What a list by name is ordered by: ÁLVAREZ stands among the A's and ÑANDÚ after the N's, where SQLite's own orders
 * put both after ZAPATA. Only a text with letters beyond ASCII, which takes more bytes than letters, pays for it.
 * Indexes hold this very expression, made of what any SQLite has: to change it is to make them again.
 */
export function alfabetico({ texto, valores }: Sql): Sql {
  if (valores.length > 0) throw new Error('Se ordena por una columna');
  const llano = SIN_ACENTO.reduce((t, [letra, otra]) => `replace(${t}, '${letra}', '${otra}')`, texto);
  return new Sql(
    `CASE WHEN length(${texto}) = length(CAST(${texto} AS BLOB)) THEN ${texto} ELSE ${llano} END COLLATE NOCASE`,
    [],
  );
}

export function filas<Fila>(db: Base, consulta: Sql): Fila[] {
  return preparar(db, consulta).all(...consulta.valores) as Fila[];
}

/**
 * What belongs to each record of a list, in one query: its rows say to which with a column `de`, and come by it, in
 * their order.
 */
export function filasDeCada<Fila>(db: Base, consulta: Sql): ReadonlyMap<number, Fila[]> {
  const grupos = new Map<number, Fila[]>();
  for (const { de, ...fila } of filas<Fila & { de: number }>(db, consulta)) {
    const suyas = grupos.get(de);
    if (suyas) suyas.push(fila as Fila);
    else grupos.set(de, [fila as Fila]);
  }
  return grupos;
}

export function fila<Fila>(db: Base, consulta: Sql): Fila | undefined {
  const sentencia = preparar(db, consulta);
  // A write with RETURNING is run to its end: stopped at its first row, a commit that fails would go unheard.
  if (!sentencia.readonly) return filas<Fila>(db, consulta)[0];
  return sentencia.get(...consulta.valores) as Fila | undefined;
}

/** The first column of the first row. */
export function dato<Dato extends Valor>(db: Base, consulta: Sql): Dato | undefined {
  const primera = fila<Record<string, Dato>>(db, consulta);
  return primera && Object.values(primera)[0];
}

/** The first column of every row. */
export function columna<Dato extends Valor>(db: Base, consulta: Sql): Dato[] {
  // Thousands of ids at a time come out much sooner than as one object each.
  const sentencia = preparar(db, consulta).pluck();
  try {
    return sentencia.all(...consulta.valores) as Dato[];
  } finally {
    sentencia.pluck(false);
  }
}

export interface Resultado {
  cambios: number;
  id: number;
}

export function ejecutar(db: Base, consulta: Sql): Resultado {
  const { changes, lastInsertRowid } = preparar(db, consulta).run(...consulta.valores);
  return { cambios: changes, id: Number(lastInsertRowid) };
}

/** Values by the name of their column. The names are code, never input. */
export type Columnas = Readonly<Record<string, Valor>>;

/** Gives the id of the new row. */
export function insertar(db: Base, tabla: string, columnas: Columnas): number {
  const cuales = unir(Object.keys(columnas).map(nombre), ', ');
  return ejecutar(
    db,
    sql`INSERT INTO ${nombre(tabla)} (${cuales}) VALUES (${lista(Object.values(columnas))})`,
  ).id;
}

export function actualizar(db: Base, tabla: string, id: number, columnas: Columnas): void {
  const cambios = Object.entries(columnas).map(([clave, valor]) => sql`${nombre(clave)} = ${valor}`);
  ejecutar(db, sql`UPDATE ${nombre(tabla)} SET ${unir(cambios, ', ')} WHERE id = ${id}`);
}

/** Runs `f` as one transaction; inside another it becomes a savepoint of the outer one. */
export function transaccion<T>(db: Base, f: () => T): T {
  return db.transaction(f)();
}

const guardias = new WeakMap<Base, () => void>();

/** From now on `guardia` runs before each statement that writes, and refuses it by throwing. */
export function antesDeEscribir(db: Base, guardia: () => void): void {
  guardias.set(db, guardia);
}

/**
 * The same for a write so large that its commit would also copy the log into the file, and keep the till waiting for
 * both. The next write does the copying, in a turn of its own.
 */
export function transaccionGrande<T>(db: Base, f: () => T): T {
  const paginas = db.pragma('wal_autocheckpoint', { simple: true });
  db.pragma('wal_autocheckpoint = 0');
  try {
    return transaccion(db, f);
  } finally {
    db.pragma(`wal_autocheckpoint = ${Number(paginas)}`);
  }
}

const preparadas = new WeakMap<Base, Map<string, Statement<unknown[]>>>();

// Preparing costs more than most queries, so each text is prepared once per connection.
function preparar(db: Base, { texto }: Sql): Statement<unknown[]> {
  let deLaBase = preparadas.get(db);
  if (!deLaBase) preparadas.set(db, (deLaBase = new Map()));
  let sentencia = deLaBase.get(texto);
  if (!sentencia) deLaBase.set(texto, (sentencia = db.prepare(texto)));
  if (!sentencia.readonly) guardias.get(db)?.();
  return sentencia;
}
