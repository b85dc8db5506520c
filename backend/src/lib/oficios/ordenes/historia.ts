/*
 * Keeps the history of an order and undoes changes from it. fotoOrden takes a picture of the
 * order, and auditarOrden logs one from before a change beside one from after. For an undo,
 * siLaOrdenSigueIgual compares the order with the later picture, and deshacerOrden puts the
 * earlier one back. Pictures hold the ids of lines and panels, not their contents, so this depends
 * on those rows never being deleted.
 */
import { estaAbierta } from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import {
  actualizar,
  type Columnas,
  columna,
  conjunto,
  ejecutar,
  fila,
  nombre,
  sql,
  type Valor,
} from '../../../db/sql.ts';
import { type Control, columnasDe, type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { type Campos, campos, idDe, textoONulo } from '../../nucleo/entrada.ts';
import { cambiadoDespues, ErrorUsuario } from '../../nucleo/errores.ts';
import { funcionesActivas } from '../../nucleo/funciones.ts';
import { controlarAbonosDeOrden } from '../abonos.ts';
import { controlarGratisDeOrden } from '../lavadero/patente.ts';
import { vehiculoQueVuelve, verificarFueraDeLaFila, verificarFueraDelTaller } from './ocupado.ts';

/** An order as the log keeps it: its row, and the ids of its lines, in their order, and panels. */
interface FotoOrden {
  /**
   * The whole row under its column names, though only part of it is compared or restored.
   */
  orden: Campos;
  renglones: number[];
  /** Of each line. Earlier versions kept none. */
  mecanicos?: readonly unknown[] | undefined;
  piezas: number[];
}

/**
 * Reads the row whether or not the order is active, but only the active lines and panels.
 */
export function fotoOrden(db: Base, id: number): FotoOrden {
  // The ids and the mechanics come from two queries with the same filter and sorting, so that the
  // same index means the same line in both.
  const deCada = <T extends Valor>(que: string, tabla: string) =>
    columna<T>(
      db,
      sql`SELECT ${nombre(que)} FROM ${nombre(tabla)} WHERE orden_id = ${id} AND activo = 1 ORDER BY orden, id`,
    );
  return {
    orden: fila<Columnas>(db, sql`SELECT * FROM ordenes_trabajo WHERE id = ${id}`) ?? {},
    renglones: deCada('id', 'orden_items'),
    mecanicos: deCada('mecanico', 'orden_items'),
    piezas: deCada('id', 'orden_piezas'),
  };
}

/** Without `antes`, the order was just opened. */
export function auditarOrden(
  db: Base,
  id: number,
  antes: FotoOrden | null,
  descripcion: string,
  usuarioId: number,
): void {
  // The second picture is taken here, so callers must have finished writing the order before they
  // call.
  registrar(db, {
    usuarioId,
    accion: antes ? 'modificar' : 'crear',
    entidad: 'orden_trabajo',
    entidadId: id,
    descripcion,
    antes,
    despues: fotoOrden(db, id),
  });
}

/** What an undo writes back, and so what must still be as the change left it. */
const RESTAURABLES = [
  'estado',
  'km',
  'pedido',
  'observaciones',
  'prometido',
  'terminado',
  'proximo_km',
  'proxima_fecha',
  'diagnostico',
  'aprobado',
  'aprobado_como',
  'garantia_dias',
  'garantia_km',
  'activo',
  'aseguradora_id',
  'siniestro',
  'perito',
  'inspeccion',
  'franquicia_centavos',
  'recepcion',
];

/**
 * A function, so that each use throws an error of its own.
 */
export const ordenYaCobrada = () =>
  new ErrorUsuario('Esa orden ya se cobró.', 'Si hace falta, anulá la venta primero.');

export const siLaOrdenSigueIgual: Control = (db, { despues, entidadId }) => {
  const actual = fotoOrden(db, idDe(entidadId));
  // The loose != also covers undefined, which is what a missing row would give.
  if (actual.orden.venta_id != null) throw ordenYaCobrada();
  const quedo = leerFoto(despues);
  // If the logged picture has no mechanics, the present ones are dropped too; otherwise every such
  // entry would look changed.
  const mecanicos = quedo.mecanicos && actual.mecanicos;
  if (huella({ ...actual, mecanicos }) !== huella(quedo)) throw cambiadoDespues('La orden');
};

export const deshacerOrden: Deshacedor = (db, { antes, entidadId }) => {
  const id = idDe(entidadId);
  const actualizado = new Date().toISOString();
  // There is nothing to go back to, so undoing the opening switches the order off and keeps its
  // row.
  if (antes === undefined) {
    actualizar(db, 'ordenes_trabajo', id, { activo: 0, actualizado });
    return;
  }
  const { orden, renglones, mecanicos, piezas } = leerFoto(antes);
  const quedaAbierta = estaAbierta(orden.estado);
  // Only needed when the undo reopens a closed order, and must run before the update, while the
  // stored state is still the present one.
  if (quedaAbierta && !estaAbierta(fotoOrden(db, id).orden.estado))
    verificarQueVuelva(db, id, idDe(orden.vehiculo_id));
  actualizar(db, 'ordenes_trabajo', id, {
    // The free wash goes with its line. It isn't compared: it is marked only after the opening was logged.
    ...columnasDe(orden, [...RESTAURABLES, 'lavado_gratis']),
    actualizado,
  });
  // One statement does both halves: lines in the picture come back on, and those added since go
  // off.
  ejecutar(db, sql`UPDATE orden_items SET activo = id IN ${conjunto(renglones)} WHERE orden_id = ${id}`);
  // The index is the position in the picture. Where no mechanics were kept, the spread adds
  // nothing and the column stays as it is.
  for (const [i, renglon] of renglones.entries()) {
    const mecanico = mecanicos && { mecanico: textoONulo(mecanicos[i]) };
    actualizar(db, 'orden_items', renglon, { orden: i, ...mecanico });
  }
  ejecutar(db, sql`UPDATE orden_piezas SET activo = id IN ${conjunto(piezas)} WHERE orden_id = ${id}`);
  // Comes last because the check needs the restored lines to be active again.
  if (quedaAbierta) controlarAbonosDeOrden(db, id);
};

/**
 * Reopening puts the vehicle back in use, so it must be free: of the queue where the business
 * works with one, of the workshop otherwise.
 */
function verificarQueVuelva(db: Base, id: number, vehiculoId: number): void {
  const vehiculo = vehiculoQueVuelve(db, vehiculoId);
  if (funcionesActivas(db).has('fila_lavado')) verificarFueraDeLaFila(db, vehiculo);
  else verificarFueraDelTaller(db, vehiculoId);
  controlarGratisDeOrden(db, id);
}

function leerFoto(guardada: unknown): FotoOrden {
  const { orden, renglones, mecanicos, piezas } = campos(guardada);
  const ids = (valor: unknown) => (Array.isArray(valor) ? valor.map(idDe) : []);
  // The two zeros fill in for pictures that lack those columns, and a value the picture does hold
  // replaces them.
  return {
    orden: { franquicia_centavos: 0, lavado_gratis: 0, ...campos(orden) },
    renglones: ids(renglones),
    mecanicos: Array.isArray(mecanicos) ? mecanicos : undefined,
    piezas: ids(piezas),
  };
}

/**
 * Only the columns an undo restores take part, so a new actualizado alone changes nothing. The ids
 * are compared in order, which makes moving a line count as a change.
 */
function huella({ orden, renglones, mecanicos, piezas }: FotoOrden): string {
  return JSON.stringify([columnasDe(orden, RESTAURABLES), renglones, mecanicos, piezas]);
}
