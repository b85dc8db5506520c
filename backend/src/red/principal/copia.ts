/** What a register's copy of the database is made of, a few rows at a time. */
import type { Statement } from 'better-sqlite3';
import { texto } from '#shared/formato.ts';
import {
  type Cambio,
  cambiosDesde,
  olvidarCambiosViejos,
  seguirCambios,
  tablasQueViajan,
  ultimoCambio,
} from '../../db/cambios.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, filas, sql, type Valor } from '../../db/sql.ts';
import { type Campos, idDe } from '../../lib/nucleo/entrada.ts';
import { leerPosicion, versionBase } from '../posicion.ts';
import type { PedidoDeCopia, PosicionDeCopia, TramoDeCopia, TrozoDeTabla } from '../protocolo.ts';

/** Whole rows that selling doesn't need: keys, and the mark of the last restore, which a register knows better. */
const NO_VIAJAN: Readonly<Record<string, string>> = {
  ajustes: `clave IN ('copias_nube', 'celular', 'calcos_vehiculos', 'preventa', 'arca_acceso', 'desbloqueo',
                      'restaurada')`,
};

/** What stands for the keys inside the other rows. */
const SIN_SECRETOS: Readonly<Record<string, string>> = {
  'ajustes.valor': `CASE WHEN clave NOT IN ('rescate', 'arca') THEN valor
                         WHEN json_valid(valor) THEN json_remove(valor, '$.huella', '$.clavePem')
                         ELSE 'null' END`,
  'puestos.clave': `''`,
};

/** What is read in one turn, in characters more or less. A change costs the register more than a row of a new copy. */
const LARGO = 512 * 1024;
const CAMBIOS = 1000;

/** It keeps nothing between one call and the next: a register may go on whenever it comes back. */
export function siguienteTramo(db: Base, { posicion, propias = [] }: PedidoDeCopia): TramoDeCopia {
  const serie = seguirCambios(db);
  const cambios = posicion?.serie === serie ? cambiosDesde(db, posicion.cambio, CAMBIOS) : undefined;
  if (!posicion || !cambios) {
    const comienzo = { serie, cambio: ultimoCambio(db) };
    return { esquema: leerEsquema(db), ...copiarTablas(db, comienzo, { tabla: '', fila: 0 }) };
  }
  if (posicion.tras) return copiarTablas(db, posicion, posicion.tras);
  return ponerAlDia(db, posicion, cambios, propias);
}

/** Table after table. What changes behind the place that the copy has reached is in the list of changes. */
function copiarTablas(
  db: Base,
  { serie, cambio }: PosicionDeCopia,
  tras: { tabla: string; fila: number },
): TramoDeCopia {
  const tramo = new Tramo(db);
  for (const tabla of tramo.tablas) {
    if (tabla < tras.tabla) continue;
    const desde = tabla === tras.tabla ? tras.fila : Number.MIN_SAFE_INTEGER;
    for (const fila of tramo.agregarTras(tabla, desde)) {
      if (tramo.lleno) return tramo.hasta({ serie, cambio, tras: { tabla, fila } });
    }
  }
  return tramo.hasta({ serie, cambio });
}

function ponerAlDia(
  db: Base,
  { serie, cambio }: PosicionDeCopia,
  cambios: readonly Cambio[],
  propias: readonly [string, number][],
): TramoDeCopia {
  const tramo = new Tramo(db);
  for (const [tabla, fila] of propias) tramo.agregar(tabla, fila);
  let hasta = cambio;
  for (const { id, tabla, fila } of cambios) {
    if (tramo.lleno) break;
    tramo.agregar(tabla, fila);
    hasta = id;
  }
  if (hasta < ultimoCambio(db)) return tramo.hasta({ serie, cambio: hasta });
  olvidarCambiosViejos(db);
  return { ...tramo.hasta({ serie, cambio: hasta }), version: versionBase(db) };
}

/** A piece that is being filled. */
class Tramo {
  readonly tablas: ReadonlySet<string>;
  readonly #db: Base;
  readonly #trozos = new Map<string, TrozoDeTabla & { una: Statement<[number], Leida> }>();
  readonly #agregadas = new Set<string>();
  #largo = 0;

  constructor(db: Base) {
    this.#db = db;
    this.tablas = new Set(tablasQueViajan(db));
  }

  get lleno(): boolean {
    return this.#largo >= LARGO;
  }

  hasta(posicion: PosicionDeCopia): TramoDeCopia {
    const tablas = [...this.#trozos.values()].map(({ una: _, ...trozo }) => trozo);
    return { tablas, posicion, version: null };
  }

  /** Adds the rows of a table after that one, and says after each how far it is. */
  *agregarTras(tabla: string, tras: number): Generator<number> {
    const trozo = this.#trozoDe(tabla);
    for (const fila of this.#leer(tabla, trozo.columnas, 'rowid > ? ORDER BY rowid').iterate(tras)) {
      this.#sumar(trozo, fila);
      yield fila[0];
    }
  }

  /** Adds a row as it is now, also if it is gone. */
  agregar(tabla: string, cual: number): void {
    const clave = `${tabla} ${cual}`;
    if (this.#agregadas.has(clave) || !this.tablas.has(tabla)) return;
    this.#agregadas.add(clave);
    const trozo = this.#trozoDe(tabla);
    const fila = trozo.una.get(cual);
    if (fila) this.#sumar(trozo, fila);
    else trozo.borradas.push(cual);
  }

  #sumar(trozo: TrozoDeTabla, fila: Leida): void {
    trozo.filas.push(fila);
    for (const valor of fila) this.#largo += typeof valor === 'string' ? valor.length : 8;
  }

  #trozoDe(tabla: string) {
    let trozo = this.#trozos.get(tabla);
    if (!trozo) {
      const suyas = columna<string>(this.#db, sql`SELECT name FROM pragma_table_info(${tabla})`);
      const columnas = ['rowid', ...suyas];
      const una = this.#leer(tabla, columnas, 'rowid = ?');
      this.#trozos.set(tabla, (trozo = { tabla, columnas, filas: [], borradas: [], una }));
    }
    return trozo;
  }

  #leer(tabla: string, columnas: readonly string[], cuales: string): Statement<[number], Leida> {
    const valores = columnas.map((c) => SIN_SECRETOS[`${tabla}.${c}`] ?? c);
    const viaja = `NOT (${NO_VIAJAN[tabla] ?? 'FALSE'})`;
    return this.#db
      .prepare<[number], Leida>(`SELECT ${valores} FROM ${tabla} WHERE ${viaja} AND ${cuales}`)
      .raw();
  }
}

type Leida = [fila: number, ...valores: Valor[]];

/** What a copy of this database is made with: its search index makes its own tables, and nobody follows a copy. */
function leerEsquema(db: Base): TramoDeCopia['esquema'] {
  return filas(
    db,
    sql`SELECT type AS tipo, name AS nombre, sql FROM sqlite_master
        WHERE sql IS NOT NULL AND name NOT GLOB 'cambia_*'
          AND name NOT IN (SELECT name FROM pragma_table_list WHERE type = 'shadow')`,
  );
}

export function leerPedidoDeCopia({ posicion, propias }: Campos): PedidoDeCopia {
  const filas = Array.isArray(propias) ? propias.filter(Array.isArray) : [];
  return {
    posicion: leerPosicion(posicion),
    propias: filas.map(([tabla, fila]) => [texto(tabla), idDe(fila)]),
  };
}
