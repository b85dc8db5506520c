/*
 * Loads units and edits them, with an audit entry for each real change, and sets the rules for
 * undoing one. `guardarUnidad` wraps it all in a transaction: it drops the cost fields for whoever
 * can't see them, then creates or modifies, and reads the finished record back. The state stays
 * out of the edit: a new unit gets its first one through `anotarEstado`, which also begins its
 * history. The specification at the end is what the audit uses to compare and restore rows.
 */
import { texto } from '#shared/formato.ts';
import { ESTADOS_EN_STOCK, formatearDominio, formatearMoneda, nombreUnidad } from '#shared/rodados.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, dato, insertar, sql, transaccion } from '../../../db/sql.ts';
import { type EspecificacionTabla, leerFila, registrar } from '../../nucleo/auditoria.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { deshaceConCostos } from '../costos.ts';
import { ahora, moneda } from '../entrada.ts';
import { validarUnidad, verificarDominioLibre } from './datos.ts';
import { anotarEstado } from './estado.ts';
import { obtenerUnidad, SU_OPERACION, type UnidadCompleta } from './ficha.ts';
import { contratoDe, type FilaUnidad, unidadActiva, type ValoresUnidad } from './fila.ts';

/** Loads a unit when `id` is null. An edit never changes the state. */
export function guardarUnidad(
  db: Base,
  id: number | null,
  datos: Campos,
  autorId: number,
  conCostos: boolean,
): UnidadCompleta {
  return transaccion(db, () => {
    // Dropped rather than rejected: the stored cost and floor survive, because the edit validates
    // against the saved row and keeps what the request leaves out.
    const permitidos = conCostos ? datos : sinCostos(datos);
    if (id === null) return obtenerUnidad(db, cargar(db, permitidos, autorId), conCostos);
    const guardada = unidadActiva(db, id);
    // Needs the row as it was, so it comes before the change.
    if (!conCostos) verificarMoneda(guardada, datos.moneda);
    modificar(db, guardada, permitidos, autorId);
    return obtenerUnidad(db, id, conCostos);
  });
}

/** What a person who sees no costs may say of a unit. */
export function sinCostos({ costoCentavos, precioMinimoCentavos, ...resto }: Campos): Campos {
  return resto;
}

/** Inside the caller's transaction, which audits it. */
export function insertarUnidad(
  db: Base,
  valores: ValoresUnidad,
  estado: 'preparacion' | 'disponible',
  autorId: number,
  operacionTomaId: number | null = null,
): number {
  const creado = ahora();
  // The row has to exist first, since the history line refers to its id.
  const id = insertar(db, 'unidades', {
    ...valores,
    operacion_toma_id: operacionTomaId,
    usuario_id: autorId,
    creado,
    actualizado: creado,
  });
  anotarEstado(db, id, estado, operacionTomaId ? 'Tomada en parte de pago' : 'Ingresó', autorId);
  return id;
}

function cargar(db: Base, datos: Campos, autorId: number): number {
  const valores = validarUnidad(db, datos);
  // Asking for a unit to be available without a price isn't an error here: it enters in
  // preparation instead.
  const aLaVenta = datos.estado === 'disponible' && valores.precio_centavos > 0;
  const id = insertarUnidad(db, valores, aLaVenta ? 'disponible' : 'preparacion', autorId);
  const dominio = valores.dominio ? ` (${formatearDominio(valores.dominio)})` : '';
  registrar(db, {
    usuarioId: autorId,
    accion: 'crear',
    entidad: 'unidad',
    entidadId: id,
    descripcion: `Cargó la unidad ${nombreUnidad(valores)}${dominio}`,
    despues: leerFila(db, 'unidad', id),
  });
  return id;
}

function modificar(db: Base, guardada: FilaUnidad, datos: Campos, autorId: number): void {
  const { id } = guardada;
  const valores = validarUnidad(db, datos, guardada);
  // Read before and after the write in the same way, so the two can be compared as text and kept
  // in the audit entry.
  const antes = leerFila(db, 'unidad', id);
  actualizar(db, 'unidades', id, { ...valores, actualizado: ahora() });
  const despues = leerFila(db, 'unidad', id);
  // Saving a form without changes leaves no entry. The new `actualizado` doesn't count, as it
  // isn't among the audited columns.
  if (JSON.stringify(antes) === JSON.stringify(despues)) return;

  // The price is named in the text only if its figure changed; a change of currency alone doesn't
  // add it.
  const otroPrecio = valores.precio_centavos !== guardada.precio_centavos;
  const precio = otroPrecio ? ` (precio ${formatearMoneda(valores.precio_centavos, valores.moneda)})` : '';
  registrar(db, {
    usuarioId: autorId,
    accion: 'modificar',
    entidad: 'unidad',
    entidadId: id,
    descripcion: `Cambió la unidad ${nombreUnidad(valores)}${precio}`,
    antes,
    despues,
  });
}

/** The cost, the floor and a fixed commission keep their figures, so another currency would rewrite them all. */
function verificarMoneda(unidad: FilaUnidad, pedida: unknown): void {
  // A request that leaves the currency out, or repeats the present one, is no change.
  if (pedida === undefined || moneda(pedida) === unidad.moneda) return;
  if (unidad.costo_centavos > 0 || unidad.precio_minimo_centavos !== null || contratoDe(unidad)) {
    throw new ErrorUsuario('La moneda de esta unidad la cambia el dueño.', undefined, 403);
  }
}

/**
 * What an undo can restore. The state and the consignment terms aren't here, so undoing an edit
 * doesn't touch them. `satisfies` makes a misspelt column a type error.
 */
const COLUMNAS_UNIDAD = [
  'tipo',
  'marca',
  'modelo',
  'version',
  'anio',
  'dominio',
  'chasis',
  'motor',
  'color',
  'km',
  'combustible',
  'transmision',
  'puertas',
  'cilindrada',
  'condicion',
  'origen',
  'origen_cliente_id',
  'origen_proveedor_id',
  'origen_nombre',
  'origen_documento',
  'moneda',
  'costo_centavos',
  'precio_centavos',
  'precio_minimo_centavos',
  'ingreso',
  'papeles',
  'notas',
  'activo',
] satisfies (keyof FilaUnidad)[];

export const ENTIDAD_UNIDAD: EspecificacionTabla = {
  nombreVisible: 'la unidad',
  tabla: 'unidades',
  columnas: COLUMNAS_UNIDAD,
  columnaActivo: 'activo',
  validarDeshacer(db, resultado, _actual, id, quien) {
    // The undo would switch the unit off, as when its loading is taken back. That is refused while
    // an operation that isn't annulled holds it.
    if (resultado.activo === 0) {
      if (!dato(db, sql`SELECT ${SU_OPERACION} FROM unidades u WHERE u.id = ${id}`)) return;
      throw new ErrorUsuario('Esa unidad ya está en una operación.', 'Primero anulá la operación.');
    }
    const unidad = unidadActiva(db, id);
    // An undo could otherwise be a way round the currency rule that applies to an edit.
    if (!deshaceConCostos(db, quien)) verificarMoneda(unidad, resultado.moneda);
    // Restoring an old plate may clash with a unit loaded since. Outside stock the clash doesn't
    // matter yet: `anotarEstado` checks again on the way back.
    if (ESTADOS_EN_STOCK.includes(unidad.estado)) verificarDominioLibre(db, texto(resultado.dominio), id);
  },
};
