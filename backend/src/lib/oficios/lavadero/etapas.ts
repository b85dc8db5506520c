/*
 * Moves a car's order between washing stages, hands it over or cancels it, and undoes stage
 * changes and handovers. A stage isn't stored as such: columnasEn expresses it through estado,
 * lavado_inicio and terminado. Changes run in a transaction along one path: autoEnFila refuses
 * orders that have left the queue, foto keeps the old values, escribir saves the new ones and
 * auditar records both. For an undo, siElLavadoSigueIgual compares the order with the later photo
 * and deshacerLavado restores the earlier one.
 */
import type { Funcion } from '#shared/funciones.ts';
import { ETAPAS, type Etapa } from '#shared/lavadero.ts';
import { type EstadoOrden, mostrarPatente } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, type Columnas, ejecutar, fila, filas, sql, transaccion } from '../../../db/sql.ts';
import { type Control, columnasDe, type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, listaDe, mayusculasOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { cambiarEstadoOrden } from '../ordenes/estados.ts';
import { ordenYaCobrada } from '../ordenes/historia.ts';
import { vehiculoQueVuelve, verificarFueraDeLaFila } from '../ordenes/ocupado.ts';
import { type Lavado, obtenerLavado } from './fila.ts';

/** Any stage may follow any other, charged or not. The washer changes only when one is sent. */
export function cambiarEtapaLavado(
  db: Base,
  id: number,
  datos: Campos,
  usuarioId: number,
): { lavado: Lavado; cambioId: number } {
  const etapa = ETAPAS.find((e) => e === datos.etapa);
  if (!etapa) throw new ErrorUsuario('Elegí a qué etapa pasa.');
  const lavador = mayusculasOpcional(datos.lavador, 60);
  return transaccion(db, () => {
    const auto = autoEnFila(db, id);
    // Must come before both updates below, or an undo would restore the new values.
    const antes = foto(db, id);
    escribir(db, id, columnasEn(etapa, auto));
    // Undefined means that no washer was sent, so the lines keep theirs. When one was sent, it
    // goes only to active lines of tipo 'trabajo'.
    if (datos.lavador !== undefined) {
      ejecutar(
        db,
        sql`UPDATE orden_items SET mecanico = ${lavador} WHERE orden_id = ${id} AND activo = 1 AND tipo = 'trabajo'`,
      );
    }
    // auto was read before the write and still shows the previous stage. A waiting car is
    // 'en_taller' too, so only a non-null lavado_inicio tells that it was already being washed.
    const yaSeLavaba = etapa === 'lavando' && auto.estado === 'en_taller' && auto.lavado_inicio !== null;
    const verbo = yaSeLavaba ? 'Cambió el lavador de' : VERBOS[etapa];
    const cambioId = auditar(
      db,
      id,
      antes,
      `${verbo} el ${comoSeLlama(auto)}${lavador ? ` (${lavador})` : ''}`,
      usuarioId,
    );
    return { lavado: obtenerLavado(db, id), cambioId };
  });
}

/** For a car that was paid as it came in: any other leaves by being charged. */
export function retirarLavado(db: Base, id: number, usuarioId: number): { cambioId: number } {
  return transaccion(db, () => {
    const auto = autoEnFila(db, id);
    if (auto.ventaId === null) {
      throw new ErrorUsuario(
        'Ese lavado todavía no se cobró.',
        'Tocá "Cobrar": al cobrarlo, sale de la fila.',
      );
    }
    const antes = foto(db, id);
    // The spread has to come first, since columnasEn gives 'terminada' and the estado after it
    // must win. It also fills in start and end times for a car that skipped stages.
    escribir(db, id, {
      ...columnasEn('listo', auto),
      estado: 'entregada',
      entregado: new Date().toISOString(),
    });
    return { cambioId: auditar(db, id, antes, `Entregó el ${comoSeLlama(auto)}`, usuarioId) };
  });
}

export function cancelarLavado(
  db: Base,
  id: number,
  usuarioId: number,
  funciones: ReadonlySet<Funcion>,
): void {
  // Called only for its refusals: a car already handed over or cancelled stops here, before
  // cambiarEstadoOrden.
  autoEnFila(db, id);
  cambiarEstadoOrden(db, id, { estado: 'cancelada' }, usuarioId, funciones);
}

export const siElLavadoSigueIgual: Control = (db, { entidadId, antes, despues }) => {
  const auto = leerAuto(db, idDe(entidadId));
  const { estado, lavado_inicio } = campos(despues);
  // Both fields are needed. After 'lavando', a move to 'listo' changes estado, while a move back
  // to 'espera' leaves 'en_taller' and only clears lavado_inicio. An order that is no longer
  // active is refused too.
  if (!auto || auto.estado !== estado || auto.lavado_inicio !== lavado_inicio) {
    throw new ErrorUsuario('El lavado cambió después de esto.', 'Deshacé primero lo más nuevo.');
  }
  // A stage also takes a quote into the queue, where it may have been paid since.
  if (auto.ventaId !== null && campos(antes).estado === 'presupuesto') throw ordenYaCobrada();
};

export const deshacerLavado: Deshacedor = (db, cambio) => {
  const id = idDe(cambio.entidadId);
  const antes = campos(cambio.antes);
  const auto = leerAuto(db, id);
  // Undoing a handover is what brings a car back, so the queue check runs only then, and before
  // the order is written.
  if (auto?.estado === 'entregada') verificarFueraDeLaFila(db, vehiculoQueVuelve(db, auto.vehiculoId));
  escribir(db, id, columnasDe(antes, ['estado', 'lavado_inicio', 'terminado', 'entregado']));
  // Washers go back line by line, by the ids in the photo; nothing else on the lines is touched.
  for (const item of listaDe(antes.items))
    actualizar(db, 'orden_items', idDe(item.id), columnasDe(item, ['mecanico']));
};

const VERBOS: Readonly<Record<Etapa, string>> = {
  espera: 'Volvió a la espera',
  lavando: 'Empezó a lavar',
  listo: 'Terminó de lavar',
};

interface Auto {
  estado: EstadoOrden;
  lavado_inicio: string | null;
  terminado: string | null;
  ventaId: number | null;
  vehiculoId: number;
  patente: string | null;
}

function leerAuto(db: Base, id: number): Auto | undefined {
  return fila(
    db,
    sql`SELECT o.estado, o.lavado_inicio, o.terminado, o.venta_id AS ventaId, v.id AS vehiculoId, v.patente
        FROM ordenes_trabajo o JOIN vehiculos v ON v.id = o.vehiculo_id WHERE o.id = ${id} AND o.activo = 1`,
  );
}

/**
 * Waiting, washing, finished and quoted orders all pass; those handed over, cancelled, inactive or
 * unknown don't.
 */
function autoEnFila(db: Base, id: number): Auto {
  const auto = leerAuto(db, id);
  if (!auto) throw noEncontrado('ese lavado');
  if (auto.estado === 'entregada') throw new ErrorUsuario('Ese auto ya se retiró.');
  if (auto.estado === 'cancelada') throw new ErrorUsuario('Ese lavado está cancelado.');
  return auto;
}

/**
 * Times already set are kept. From 'espera' straight to 'listo', start and end get the same
 * instant; from 'listo' back to 'lavando', the start stays and the end is cleared; 'espera' clears
 * both.
 */
function columnasEn(etapa: Etapa, auto: Auto): Columnas {
  const ahora = new Date().toISOString();
  return {
    estado: etapa === 'listo' ? 'terminada' : 'en_taller',
    lavado_inicio: etapa === 'espera' ? null : (auto.lavado_inicio ?? ahora),
    terminado: etapa === 'listo' ? (auto.terminado ?? ahora) : null,
  };
}

const comoSeLlama = ({ patente }: Auto) => mostrarPatente(patente) || 'auto';

function escribir(db: Base, id: number, columnas: Columnas): void {
  actualizar(db, 'ordenes_trabajo', id, { ...columnas, actualizado: new Date().toISOString() });
}

/**
 * The keys are the column names that deshacerLavado reads back, so a column added to the stages
 * has to be added here and there.
 */
function foto(db: Base, id: number): Campos {
  return {
    ...fila<Columnas>(
      db,
      sql`SELECT estado, lavado_inicio, terminado, entregado FROM ordenes_trabajo WHERE id = ${id}`,
    ),
    items: filas(db, sql`SELECT id, mecanico FROM orden_items WHERE orden_id = ${id} AND activo = 1`),
  };
}

/**
 * Takes the later photo itself, so it must be called after the writes. The id it returns is the
 * cambioId handed to the caller.
 */
function auditar(db: Base, id: number, antes: Campos, descripcion: string, usuarioId: number): number {
  return registrar(db, {
    usuarioId,
    accion: 'modificar',
    entidad: 'lavado',
    entidadId: id,
    descripcion,
    antes,
    despues: foto(db, id),
  });
}
