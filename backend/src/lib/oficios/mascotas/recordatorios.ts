/*
 * Keeps the doses that pets are due, as a chain of rows in mascota_recordatorios.
 * crearRecordatorio opens a chain, and aplicarRecordatorio closes the pending row and opens its
 * successor in one transaction. Nothing here deletes a row: removing and undoing only switch
 * activo. Creating, giving and removing leave an audit entry whose antes holds the ids that the
 * undo functions read back. All reads share one SELECT, and the days of every new row pass through
 * leerDias.
 */
import { dentroDe, formatearDia, LOCALE, sumarDias } from '#shared/formato.ts';
import { type Especie, TIPOS_RECORDATORIO, type TipoRecordatorio } from '#shared/mascotas.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, ejecutar, fila, filas, sql, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, textoOpcional } from '../../nucleo/entrada.ts';
import { cambiadoDespues, ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { diaEscrito, obtenerMascota } from './mascotas.ts';

/** One dose that is due. Giving it closes the row and opens the next, so that a pet's rows are its history. */
export interface Recordatorio {
  id: number;
  mascotaId: number;
  mascota: string;
  especie: Especie;
  clienteId: number;
  cliente: string;
  telefono: string | null;
  tipo: TipoRecordatorio;
  nombre: string;
  /** The day of the dose before this one. */
  aplicada: string | null;
  /**
   * Later than aplicada whenever that is known; leerDias refuses anything else.
   */
  proxima: string;
  avisado: string | null;
  notas: string | null;
  /** When this one was given. */
  hecho: string | null;
}

/**
 * It filters nothing by itself: each query that extends it must add its own conditions on activo,
 * through the aliases r, m and c.
 */
const RECORDATORIOS = sql`
  SELECT r.id, m.id AS mascotaId, m.nombre AS mascota, m.especie, c.id AS clienteId, c.nombre AS cliente, c.telefono,
         r.tipo, r.nombre, r.aplicada, r.proxima, r.avisado, r.notas, r.hecho
  FROM mascota_recordatorios r JOIN mascotas m ON m.id = r.mascota_id JOIN clientes c ON c.id = m.cliente_id`;

/** Those due up to that many days from now, the overdue ones too. */
export function recordatoriosProximos(db: Base, dias = 7): Recordatorio[] {
  // There is no lower bound, so an overdue dose stays listed until it is given or removed.
  // Switching off the pet or the customer hides its rows without changing them.
  return filas(
    db,
    sql`${RECORDATORIOS}
        WHERE r.activo = 1 AND r.hecho IS NULL AND r.proxima <= ${dentroDe(dias)}
          AND m.activo = 1 AND c.activo = 1
        ORDER BY r.proxima, ${alfabetico(sql`c.nombre`)}, r.id`,
  );
}

/**
 * Pending doses come first, since IS NOT NULL is 0 for them, so the limit of 60 cuts given ones
 * before pending ones. The plus sign before r.activo keeps SQLite from choosing an index on that
 * column.
 */
export function recordatoriosDe(db: Base, mascotaId: number): Recordatorio[] {
  return filas(
    db,
    sql`${RECORDATORIOS} WHERE m.id = ${mascotaId} AND +r.activo = 1
        ORDER BY r.hecho IS NOT NULL, r.proxima DESC, r.id DESC LIMIT 60`,
  );
}

export function crearRecordatorio(db: Base, datos: Campos, usuarioId: number): number {
  const mascota = obtenerMascota(db, idDe(datos.mascotaId));
  // An unknown type is not an error: it becomes 'otro', which also decides the default name and
  // interval.
  const tipo = esClaveDe(TIPOS_RECORDATORIO, datos.tipo) ? datos.tipo : 'otro';
  const nombre = textoOpcional(datos.nombre, 80) ?? TIPOS_RECORDATORIO[tipo].nombre;
  // With null, a missing date of application stays unknown and the next dose is counted from
  // today.
  const dias = leerDias(datos, tipo, null);
  const notas = textoOpcional(datos.notas, 300);

  return transaccion(db, () => {
    const id = insertar(db, { mascotaId: mascota.id, tipo, nombre, ...dias, notas }, usuarioId);
    registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'recordatorio',
      entidadId: id,
      descripcion: `Anotó para ${mascota.nombre}: ${nombre}, próxima el ${formatearDia(dias.proxima)}`,
      antes: { id },
    });
    return id;
  });
}

/** The dose was given. Gives the id of the next one. */
export function aplicarRecordatorio(db: Base, anterior: number, datos: Campos, usuarioId: number): number {
  const dosis = obtenerRecordatorio(db, anterior);
  // A second application would open a second successor for the same dose.
  if (dosis.hecho !== null) throw new ErrorUsuario('Esa dosis ya figura aplicada.');
  const dias = leerDias(datos, dosis.tipo, dentroDe(0));

  return transaccion(db, () => {
    // hecho takes the present instant. The day written in datos goes into the aplicada of the next
    // row.
    ejecutar(
      db,
      sql`UPDATE mascota_recordatorios SET hecho = ${new Date().toISOString()} WHERE id = ${anterior}`,
    );
    // The order of the spreads matters: the new days must replace those of the closed dose. Pet,
    // type and name carry over, the notes do not.
    const id = insertar(db, { ...dosis, ...dias, notas: null }, usuarioId);
    const que = dosis.nombre.toLocaleLowerCase(LOCALE);
    registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'recordatorio',
      entidadId: id,
      descripcion: `${dosis.mascota}: se aplicó ${que}, la próxima es el ${formatearDia(dias.proxima)}`,
      antes: { id, anterior },
    });
    return id;
  });
}

/**
 * A reminder that is already removed is not found, so it fails before anything is written or
 * logged. The entry has an entity of its own because undoing it switches the row on, while undoing
 * a 'recordatorio' switches it off.
 */
export function quitarRecordatorio(db: Base, id: number, usuarioId: number): void {
  transaccion(db, () => {
    const { mascota, nombre } = obtenerRecordatorio(db, id);
    ejecutar(db, sql`UPDATE mascota_recordatorios SET activo = 0 WHERE id = ${id}`);
    registrar(db, {
      usuarioId,
      accion: 'borrar',
      entidad: 'recordatorio_quitado',
      entidadId: id,
      descripcion: `Quitó el recordatorio de ${mascota}: ${nombre}`,
      antes: { id },
    });
  });
}

/**
 * A repeated notice overwrites the instant, and an unknown id changes nothing. It leaves no audit
 * entry.
 */
export function avisoRecordatorio(db: Base, id: number): void {
  ejecutar(db, sql`UPDATE mascota_recordatorios SET avisado = ${new Date().toISOString()} WHERE id = ${id}`);
}

/** Only while the row that it opened is still pending: otherwise two doses would be. */
export const deshacerRecordatorio: Deshacedor = (db, { antes }) => {
  const { id, anterior } = campos(antes);
  // The conditions sit in the UPDATE itself, so check and change are one step. No row changed
  // means that the dose was given or removed meanwhile, and the error comes before the earlier
  // dose is reopened.
  const { cambios } = ejecutar(
    db,
    sql`UPDATE mascota_recordatorios SET activo = 0 WHERE id = ${idDe(id)} AND activo = 1 AND hecho IS NULL`,
  );
  if (cambios === 0) throw cambiadoDespues('El recordatorio');
  ejecutar(db, sql`UPDATE mascota_recordatorios SET hecho = NULL WHERE id = ${idDe(anterior)}`);
  return undefined;
};

export const deshacerRecordatorioQuitado: Deshacedor = (db, { antes }) => {
  ejecutar(db, sql`UPDATE mascota_recordatorios SET activo = 1 WHERE id = ${idDe(campos(antes).id)}`);
  return undefined;
};

/**
 * Finds given doses too, as long as they are active, which lets aplicarRecordatorio refuse them
 * with its own message.
 */
function obtenerRecordatorio(db: Base, id: number): Recordatorio {
  const recordatorio = fila<Recordatorio>(db, sql`${RECORDATORIOS} WHERE r.id = ${id} AND r.activo = 1`);
  if (!recordatorio) throw noEncontrado('ese recordatorio');
  return recordatorio;
}

type Dias = Pick<Recordatorio, 'aplicada' | 'proxima'>;

/**
 * A written next date wins. Without one, the interval of the type is added to the day of
 * application, or to today if there is none: with an interval of 30 days and a dose given 10 days
 * ago, the next falls 20 days from now.
 */
function leerDias(datos: Campos, tipo: TipoRecordatorio, siNoDice: string | null): Dias {
  const aplicada = diaEscrito(datos.aplicada, 'la fecha en que se aplicó') ?? siNoDice;
  const proxima =
    diaEscrito(datos.proxima, 'la próxima fecha') ??
    sumarDias(aplicada ?? dentroDe(0), TIPOS_RECORDATORIO[tipo].dias);
  // The same day is refused too.
  if (aplicada !== null && proxima <= aplicada) {
    throw new ErrorUsuario('La próxima fecha tiene que ser después de la aplicación.');
  }
  return { aplicada, proxima };
}

/**
 * Writes only the columns it names, so a whole Recordatorio can be passed without copying its id,
 * avisado or hecho.
 */
function insertar(
  db: Base,
  r: Dias & Pick<Recordatorio, 'mascotaId' | 'tipo' | 'nombre' | 'notas'>,
  usuarioId: number,
): number {
  return ejecutar(
    db,
    sql`INSERT INTO mascota_recordatorios (mascota_id, tipo, nombre, aplicada, proxima, notas, usuario_id, creado)
        VALUES (${r.mascotaId}, ${r.tipo}, ${r.nombre}, ${r.aplicada}, ${r.proxima}, ${r.notas}, ${usuarioId},
                ${new Date().toISOString()})`,
  ).id;
}
