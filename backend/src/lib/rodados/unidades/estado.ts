/*
 * Moves a unit from one state to another by hand, and takes such a step back. A change runs in a
 * single transaction: the row is read, the requested state is checked against the moves that
 * `MANUALES` lists for the present one, the step goes to the row and the history, and the audit
 * entry keeps the former state. The undo reads that entry and writes the former state as a further
 * step, so the history gains a line and loses none.
 */
import {
  ESTADOS_EN_STOCK,
  type EstadoManual,
  type EstadoUnidad,
  MANUALES,
  NOMBRE_ESTADO_UNIDAD,
  nombreUnidad,
} from '#shared/rodados.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, insertar, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, textoOpcional } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { controlarQueNoCobro } from '../consignaciones.ts';
import { ahora } from '../entrada.ts';
import { verificarDominioLibre } from './datos.ts';
import { type FilaUnidad, filaUnidad, unidadActiva } from './fila.ts';

/**
 * The one writer of a unit's state, and so of its history. Whether the step is allowed is the caller's matter, but for
 * this: a unit doesn't come back into stock while another there has its plate.
 */
export function anotarEstado(
  db: Base,
  id: number,
  estado: EstadoUnidad,
  detalle: string | null,
  autorId: number,
): void {
  const unidad = filaUnidad(db, id);
  // Read before the update, since the check compares the stored state with the new one. A move
  // within stock, or one of a unit that is switched off, needs no look at the plate.
  const vuelve =
    unidad?.activo && !ESTADOS_EN_STOCK.includes(unidad.estado) && ESTADOS_EN_STOCK.includes(estado);
  if (vuelve) verificarDominioLibre(db, unidad.dominio, id);
  // One instant for both writes, so the row and its last history line agree.
  const fecha = ahora();
  actualizar(db, 'unidades', id, { estado, actualizado: fecha });
  insertar(db, 'unidad_historial', { unidad_id: id, fecha, estado, detalle, usuario_id: autorId });
}

const FRASE: Readonly<Record<EstadoManual, string>> = {
  disponible: 'pasó a disponible',
  preparacion: 'volvió a preparación',
  baja: 'dada de baja',
  devuelta: 'devuelta a su dueño',
};

/** `datos` is {estado, detalle}. */
export function cambiarEstadoUnidad(db: Base, id: number, datos: Campos, autorId: number): void {
  transaccion(db, () => {
    const unidad = unidadActiva(db, id);
    const estado = leerDestino(unidad, datos.estado);
    // Its result isn't used, so it can stop the return only by throwing, and it has to run before
    // the state is written.
    if (estado === 'devuelta') controlarQueNoCobro(db, unidad, autorId);
    const motivo = textoOpcional(datos.detalle, 200);
    anotarEstado(db, id, estado, motivo, autorId);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'unidad_estado',
      entidadId: id,
      descripcion: `${nombreUnidad(unidad)}: ${FRASE[estado]}${motivo ? ` (${motivo})` : ''}`,
      antes: { id, estado: unidad.estado },
    });
  });
}

function leerDestino(unidad: FilaUnidad, valor: unknown): EstadoManual {
  if (unidad.estado === 'reservada' || unidad.estado === 'vendida') {
    throw new ErrorUsuario(
      'Esa unidad está en una operación.',
      'Se cambia desde la operación (entregar o anular).',
    );
  }
  // Compared strictly, so a missing value or one that isn't text finds nothing and ends in the
  // error below.
  const estado = MANUALES[unidad.estado].find((e) => e === valor);
  if (!estado) throw new ErrorUsuario('No se puede pasar la unidad a ese estado.');
  if (estado === 'devuelta' && unidad.origen !== 'consignacion') {
    throw new ErrorUsuario('Sólo se devuelven las unidades en consignación.');
  }
  if (estado === 'disponible' && unidad.precio_centavos <= 0) {
    throw new ErrorUsuario('Ponele precio de venta antes de pasarla a disponible.');
  }
  return estado;
}

export const deshacerEstado: Deshacedor = (db, { antes }, quien) => {
  const { id, estado } = campos(antes);
  const unidad = filaUnidad(db, idDe(id));
  // A state without manual moves belongs to an operation, so undoing an older step would pull the
  // unit out from under it.
  if (!unidad || MANUALES[unidad.estado].length === 0) {
    throw new ErrorUsuario('Esa unidad ya está en una operación.');
  }
  // The value comes from the audit entry and not from a form, hence a plain error instead of one
  // for the user.
  if (!esClaveDe(NOMBRE_ESTADO_UNIDAD, estado)) throw new Error(`Estado de unidad desconocido: ${estado}`);
  if (estado === 'devuelta') controlarQueNoCobro(db, unidad, quien);
  anotarEstado(db, unidad.id, estado, 'Deshacer', quien);
};
