import { enMayuscula } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import {
  type Columnas,
  dato,
  ejecutar,
  fila,
  filas,
  lista,
  nombre,
  type Sql,
  sql,
  transaccion,
  unir,
  type Valor,
} from '../../db/sql.ts';
import { leerJson } from './ajustes.ts';
import { type Campos, campos } from './entrada.ts';
import { cambiadoDespues, ErrorUsuario, noEncontrado } from './errores.ts';
import { anotarCambio } from './peticion.ts';
import { decir } from './rubro.ts';
import type { Usuario } from './usuarios.ts';

export type Accion = 'crear' | 'modificar' | 'borrar' | 'restaurar' | 'ingresar' | 'deshacer';

interface Cambio {
  /** null: the system did it by itself. Only a `Deshacedor` takes that back. */
  usuarioId: number | null;
  accion: Accion;
  entidad: string;
  entidadId?: number | null;
  /** In the past tense, as the activity list shows it. */
  descripcion: string;
  antes?: unknown;
  despues?: unknown;
  deshaceId?: number;
}

/** How the log reads an entity and writes it back. */
export interface Adaptador {
  /** With its article: "el usuario". */
  nombreVisible: string;
  leer(db: Base, id: number): Campos | undefined;
  escribir(db: Base, id: number, estado: Campos, existe: boolean, quien?: number): void;
  desactivar?(estado: Campos): Campos;
  /** Its creation is logged with a snapshot: a `crear` row without one tells of something else, and can't be undone. */
  seCreaConFoto?: true;
  /** Columns that tell when and not what: a later change that was itself undone leaves them different. */
  instantes?: readonly string[];
  /** Columns that stand for themselves: a change of these alone is undone whatever became of the others. */
  sueltas?: readonly string[];
  /** Columns that something else fills where nobody did: filled since, they spoil no undo. */
  seLlenan?: readonly string[];
  /** Refuses an undo that would leave `resultado`. */
  validarDeshacer?(db: Base, resultado: Campos, actual: Campos | undefined, id: number, quien: number): void;
}

export interface EspecificacionTabla {
  nombreVisible: string;
  tabla: string;
  columnas: readonly string[];
  columnaActivo?: string;
  validarDeshacer?: Adaptador['validarDeshacer'];
}

export interface CambioDeshecho {
  /** Its row of the log. */
  id: number;
  fecha: string;
  entidad: string;
  antes: unknown;
  despues: unknown;
  entidadId: number | null;
  descripcion: string;
}

/** Whether somebody may undo a change: whoever may make it. */
export type Derecho = (
  quien: Pick<Usuario, 'esDueno' | 'permisos'>,
  cambio: { id: number; accion: Accion; entidadId: number | null },
  db: Base,
) => boolean;

/** Refuses to take a change back over what was done since. */
export type Control = (db: Base, cambio: CambioDeshecho) => void;

/** Reverses its own kind of change, or refuses; the text it gives is shown in parentheses. */
export type Deshacedor = (db: Base, cambio: CambioDeshecho, quien: number) => string | undefined;

/**
 * Who may undo a kind of change, what becomes of later ones, and how it is done. Later changes stay, where the undo
 * takes back its own part alone ("quedan"); are written over on purpose ("se pierden"); or have to be undone first (a
 * `Control`). An entity's own record is only ever written back while it is as the change left it.
 */
export type Vuelta =
  | readonly [Derecho, Adaptador | EspecificacionTabla]
  | readonly [Derecho, 'quedan' | 'se pierden' | Control, Deshacedor];

interface Registrada {
  derecho: Derecho;
  adaptador?: Adaptador;
  deshacedor?: Deshacedor;
}

const VUELTAS = new Map<string, Registrada>();

/** By the entity that the changes' rows name. */
export function registrarVueltas(vueltas: Readonly<Record<string, Vuelta>>): void {
  for (const [entidad, vuelta] of Object.entries(vueltas)) VUELTAS.set(entidad, comoRegistrada(vuelta));
}

function comoRegistrada(vuelta: Vuelta): Registrada {
  if (vuelta.length === 2) {
    const [derecho, como] = vuelta;
    return { derecho, adaptador: 'tabla' in como ? adaptadorTabla(como) : como };
  }
  const [derecho, posteriores, deshacedor] = vuelta;
  if (typeof posteriores === 'string') return { derecho, deshacedor };
  return {
    derecho,
    deshacedor(db, cambio, quien) {
      posteriores(db, cambio);
      return deshacedor(db, cambio, quien);
    },
  };
}

export const entidadesConVuelta = () => [...VUELTAS.keys()];

/**
 * For what writes back a whole snapshot. `que` opens the refusal: "El cheque". Where one entity has several parts, each
 * with changes of its own, `parte` is what names them in `despues`.
 */
export function siNoCambio(que: string, parte?: string): Control {
  return (db, { id, entidad, entidadId, despues }) => {
    // Rows of earlier versions may not say which part it was: then any later change counts.
    const cual = parte && campos(despues)[parte];
    const laMisma = parte && cual ? sql`AND despues ->> ${parte} = ${comoValor(cual)}` : sql``;
    const posterior = sql`SELECT 1 FROM ${enPieDespuesDe(id, entidad)} AND entidad_id IS ${entidadId} ${laMisma}`;
    if (dato(db, posterior) !== undefined) throw cambiadoDespues(que);
  };
}

/** The later changes of that kind that nobody undid, as a table with its conditions; more may follow with AND. */
export function enPieDespuesDe(cambioId: number, entidad: string): Sql {
  return sql`auditoria WHERE entidad = ${entidad} AND id > ${cambioId} AND accion <> 'deshacer' AND deshecha_por IS NULL`;
}

/** Writes the row of a change. Called inside the change's own transaction, after it. */
export function registrar(db: Base, cambio: Cambio): number {
  const { id } = ejecutar(
    db,
    sql`INSERT INTO auditoria
          (fecha, usuario_id, accion, entidad, entidad_id, descripcion, antes, despues, deshace_id)
        VALUES
          (${new Date().toISOString()}, ${cambio.usuarioId}, ${cambio.accion}, ${cambio.entidad},
           ${cambio.entidadId ?? null}, ${decir(db, cambio.descripcion)}, ${comoJson(cambio.antes)},
           ${comoJson(cambio.despues)}, ${cambio.deshaceId ?? null})`,
  );
  // Whoever happens to ask when the system does something by itself isn't offered to undo it.
  const esSuyo = cambio.usuarioId !== null && cambio.accion !== 'ingresar' && cambio.accion !== 'deshacer';
  if (esSuyo) anotarCambio(id);
  return id;
}

/** The entity as the log keeps it, for `antes` and `despues`. */
export function leerFila(db: Base, entidad: string, id: number): Campos | undefined {
  const adaptador = VUELTAS.get(entidad)?.adaptador;
  if (!adaptador) throw new Error(`Entidad sin adaptador de auditoría: ${entidad}`);
  return adaptador.leer(db, id);
}

interface FilaAuditoria {
  id: number;
  fecha: string;
  usuario_id: number | null;
  accion: Accion;
  entidad: string;
  entidad_id: number | null;
  descripcion: string;
  antes: string | null;
  despues: string | null;
  deshecha_por: number | null;
}

type Deshacible = Pick<
  FilaAuditoria,
  'accion' | 'usuario_id' | 'entidad' | 'entidad_id' | 'antes' | 'despues'
>;

export function sePuedeDeshacer(cambio: Deshacible): boolean {
  const { accion, usuario_id, entidad, entidad_id, antes, despues } = cambio;
  if (accion === 'deshacer' || accion === 'ingresar') return false;
  const { deshacedor, adaptador } = VUELTAS.get(entidad) ?? {};
  if (deshacedor) return true;
  if (!adaptador || usuario_id === null || entidad_id === null) return false;
  if (antes !== null) return true;
  // Only what was created is switched off; any other change needs the state to go back to.
  return accion === 'crear' && !!adaptador.desactivar && (despues !== null || !adaptador.seCreaConFoto);
}

/** Undoing something asks for what doing it asks for: else it would give back what the owner took away. */
export function controlarDerecho(db: Base, auditoriaId: number, quien: Usuario): void {
  const cambio = fila<FilaAuditoria>(db, sql`SELECT * FROM auditoria WHERE id = ${auditoriaId}`);
  if (!cambio || tieneDerecho(db, cambio, quien)) return;
  throw new ErrorUsuario(
    'No tenés permiso para deshacer ese cambio.',
    'Lo deshace quien tiene permiso para hacerlo.',
    403,
  );
}

function tieneDerecho(
  db: Base,
  { id, accion, entidad, entidad_id }: Pick<FilaAuditoria, 'id' | 'accion' | 'entidad' | 'entidad_id'>,
  quien: Usuario,
): boolean {
  return VUELTAS.get(entidad)?.derecho(quien, { id, accion, entidadId: entidad_id }, db) ?? true;
}

export function deshacer(db: Base, auditoriaId: number, quien: number): { id: number; descripcion: string } {
  return transaccion(db, () => {
    const cambio = fila<FilaAuditoria>(db, sql`SELECT * FROM auditoria WHERE id = ${auditoriaId}`);
    if (!cambio) throw noEncontrado('ese cambio');
    if (cambio.deshecha_por !== null) throw new ErrorUsuario('Ese cambio ya se deshizo.');
    if (!sePuedeDeshacer(cambio)) {
      throw new ErrorUsuario(
        'Ese movimiento no se puede deshacer.',
        'Si hace falta, hacé el cambio contrario a mano.',
      );
    }

    const deshacedor = VUELTAS.get(cambio.entidad)?.deshacedor;
    const { aclaracion, antes, despues } = deshacedor
      ? deshacerAMano(db, deshacedor, cambio, quien)
      : devolverEstado(db, cambio, quien);

    const descripcion = `Deshizo: ${cambio.descripcion}${aclaracion ? ` (${aclaracion})` : ''}`;
    const id = registrar(db, {
      usuarioId: quien,
      accion: 'deshacer',
      entidad: cambio.entidad,
      entidadId: cambio.entidad_id,
      descripcion,
      antes,
      despues,
      deshaceId: cambio.id,
    });
    ejecutar(db, sql`UPDATE auditoria SET deshecha_por = ${id} WHERE id = ${cambio.id}`);
    return { id, descripcion };
  });
}

interface Deshecho {
  aclaracion?: string | undefined;
  antes?: Campos | undefined;
  despues?: Campos;
}

function deshacerAMano(db: Base, deshacedor: Deshacedor, cambio: FilaAuditoria, quien: number): Deshecho {
  const aclaracion = deshacedor(
    db,
    {
      id: cambio.id,
      fecha: cambio.fecha,
      entidad: cambio.entidad,
      antes: leerJson(cambio.antes),
      despues: leerJson(cambio.despues),
      entidadId: cambio.entidad_id,
      descripcion: cambio.descripcion,
    },
    quien,
  );
  return { aclaracion: aclaracion ?? undefined };
}

/** Puts the entity back as it was, as long as it still is what the change left. */
function devolverEstado(db: Base, cambio: FilaAuditoria, quien: number): Deshecho {
  const adaptador = VUELTAS.get(cambio.entidad)?.adaptador;
  const id = cambio.entidad_id;
  if (!adaptador || id === null) throw new Error(`Entidad sin adaptador de auditoría: ${cambio.entidad}`);

  const actual = adaptador.leer(db, id);
  const antes = cambio.antes === null ? undefined : campos(leerJson(cambio.antes));
  const despues = cambio.despues === null ? undefined : campos(leerJson(cambio.despues));
  if (despues && !sigueIgual(despues, actual, noSeMiran(adaptador, antes, despues))) {
    throw cambiadoDespues(enMayuscula(adaptador.nombreVisible));
  }

  const resultado = antes ? loQueVuelve(antes, despues, actual) : actual && adaptador.desactivar?.(actual);
  if (!resultado) throw new ErrorUsuario('Ese movimiento no se puede deshacer.');

  adaptador.validarDeshacer?.(db, resultado, actual, id, quien);
  adaptador.escribir(db, id, resultado, actual !== undefined, quien);
  return { antes: actual, despues: resultado };
}

/** What may have changed since, by another hand or by itself. */
function noSeMiran(
  { instantes: cuando = [], sueltas = [], seLlenan = [] }: Adaptador,
  antes: Campos | undefined,
  despues: Campos,
): readonly string[] {
  const instantes = [...cuando, ...seLlenan.filter((clave) => despues[clave] === null)];
  if (!antes) return instantes;
  const ajenas = Object.keys(despues).filter((clave) => mismoValor(antes[clave], despues[clave]));
  const propias = Object.keys(despues).filter(
    (clave) => !ajenas.includes(clave) && !instantes.includes(clave),
  );
  return propias.every((clave) => sueltas.includes(clave)) ? [...instantes, ...ajenas] : instantes;
}

/** The state before, but for what the change didn't touch or isn't any more what it left. */
function loQueVuelve(antes: Campos, despues: Campos | undefined, actual: Campos | undefined): Campos {
  if (!despues || !actual) return antes;
  const esSuyo = (clave: string) =>
    !mismoValor(antes[clave], despues[clave]) && mismoValor(actual[clave], despues[clave]);
  return Object.fromEntries(
    Object.keys(antes).map((clave) => [clave, (clave in despues && !esSuyo(clave) ? actual : antes)[clave]]),
  );
}

// Only what the change wrote counts: columns added since then don't spoil an old undo.
export function sigueIgual(
  despues: Campos,
  actual: Campos | undefined,
  instantes: readonly string[] = [],
): boolean {
  if (!actual) return false;
  return Object.keys(despues)
    .filter((clave) => !instantes.includes(clave))
    .every((clave) => mismoValor(actual[clave], despues[clave]));
}

/** As the log keeps them. */
export const mismoValor = (uno: unknown, otro: unknown) =>
  uno === otro || JSON.stringify(uno ?? null) === JSON.stringify(otro ?? null);

export interface Actividad {
  id: number;
  fecha: string;
  usuario: string;
  accion: Accion;
  entidad: string;
  entidadId: number | null;
  descripcion: string;
  deshecha: boolean;
  /** By whoever reads the list. */
  sePuedeDeshacer: boolean;
  /** It could be undone, by somebody who may make such a change. */
  faltaPermiso: boolean;
  adjuntos: number;
}

interface ParaQuien {
  /** Without one, the rights of nobody count. */
  quien?: Usuario;
  /** Which rows `a` are left out. */
  ocultas?: Sql;
}

/** Newest first; the next page starts before the smallest id of this one. */
export function listarActividad(
  db: Base,
  limite = 100,
  antesDeId?: number,
  { quien, ocultas = sql`FALSE` }: ParaQuien = {},
): Actividad[] {
  const desde = antesDeId ? sql`AND a.id < ${antesDeId}` : sql``;
  // The snapshots of a count or a price increase weigh hundreds of kilobytes: only whether there is one matters.
  return filas<FilaAuditoria & { usuario: string | null; adjuntos: number }>(
    db,
    sql`SELECT a.id, a.fecha, a.usuario_id, a.accion, a.entidad, a.entidad_id, a.descripcion, a.deshecha_por,
               IIF(a.antes IS NULL, NULL, '') AS antes, IIF(a.despues IS NULL, NULL, '') AS despues, u.nombre AS usuario,
               (SELECT COUNT(*) FROM adjuntos j
                WHERE j.entidad = 'aumento' AND j.entidad_id = a.id AND j.activo = 1) AS adjuntos
        FROM auditoria a LEFT JOIN usuarios u ON u.id = a.usuario_id
        WHERE (${ocultas}) IS NOT TRUE ${desde} ORDER BY a.id DESC LIMIT ${limite}`,
  ).map((a) => {
    const tieneVuelta = a.deshecha_por === null && sePuedeDeshacer(a);
    const puede = tieneVuelta && (!quien || tieneDerecho(db, a, quien));
    return {
      id: a.id,
      fecha: a.fecha,
      usuario: a.usuario ?? 'AUTOMÁTICO',
      accion: a.accion,
      entidad: a.entidad,
      entidadId: a.entidad_id,
      descripcion: a.descripcion,
      deshecha: a.deshecha_por !== null,
      sePuedeDeshacer: puede,
      faltaPermiso: tieneVuelta && !puede,
      adjuntos: a.adjuntos,
    };
  });
}

export function adaptadorTabla(e: EspecificacionTabla): Adaptador {
  const tabla = nombre(e.tabla);
  const columnas = unir(e.columnas.map(nombre), ', ');
  const activo = e.columnaActivo;
  if (activo !== undefined) nombre(activo);

  const asignar = (columna: string, estado: Campos) =>
    sql`${nombre(columna)} = ${comoValor(estado[columna])}`;

  return {
    nombreVisible: e.nombreVisible,
    leer: (db, id) => fila<Record<string, Valor>>(db, sql`SELECT ${columnas} FROM ${tabla} WHERE id = ${id}`),
    escribir(db, id, estado, existe) {
      if (existe) {
        const asignaciones = e.columnas.map((c) => asignar(c, estado));
        ejecutar(db, sql`UPDATE ${tabla} SET ${unir(asignaciones, ', ')} WHERE id = ${id}`);
      } else {
        const valores = lista(e.columnas.map((c) => comoValor(estado[c])));
        ejecutar(db, sql`INSERT INTO ${tabla} (id, ${columnas}) VALUES (${id}, ${valores})`);
      }
    },
    ...(activo !== undefined && { desactivar: (estado: Campos) => ({ ...estado, [activo]: 0 }) }),
    ...(e.validarDeshacer && { validarDeshacer: e.validarDeshacer }),
  };
}

/** Those columns of a snapshot, ready to be written back. One that it lacks is empty. */
export function columnasDe(foto: Campos, columnas: readonly string[]): Columnas {
  return Object.fromEntries(columnas.map((c) => [c, comoValor(foto[c])]));
}

function comoValor(valor: unknown): Valor {
  return typeof valor === 'string' || typeof valor === 'number' ? valor : null;
}

function comoJson(valor: unknown): string | null {
  return valor == null ? null : JSON.stringify(valor);
}
