import { formatearImporte, formatearMoneda } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../db/conexion.ts';
import { fila, sql, transaccion } from '../../db/sql.ts';
import { type Derecho, type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, controlarMostrado, idDe, numeroDe } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado, sinPermiso } from '../nucleo/errores.ts';
import { obtenerUsuario } from '../nucleo/usuarios.ts';
import {
  activarCobro,
  type CobroNuevo,
  estaDevuelto,
  registrarCobro,
  textoMedio,
  validarCobro,
  yaSeDevolvio,
} from './cobros.ts';

/**
 * Money that goes back after the till that took it was counted: out of today's, and off the paper that it was paid for,
 * in one step. A paper is whatever somebody pays on: a gift card, a layaway, a plan.
 */

/** How a paper lets go of what was paid on it, or refuses to. */
export interface Devolvible {
  tipo: CobroNuevo['tipo'];
  /** For plans, of which there are two kinds. */
  es?(db: Base, cobro: CobroHecho): boolean;
  /** Who may give it back. */
  derecho: Derecho;
  /** What becomes of the paper, told beforehand. */
  efecto: string;
  /** What a cheque paid goes back as that cheque, since it is kept with what it paid. */
  conCheque?: true;
  /** Of a deposit: how much of it nobody has used. That much can go back; of anything else, all or nothing. */
  disponible?(db: Base, id: number): number;
  quitar?(db: Base, cobro: CobroHecho, centavos: number, usuarioId: number): void;
  reponer?(db: Base, cobro: CobroHecho, centavos: number): void;
}

export interface CobroHecho {
  id: number;
  tipo: CobroNuevo['tipo'];
  /** The paper's. */
  refId: number;
  concepto: string;
  medio: CobroNuevo['medio'];
  importe: number;
  ganancia: number;
  moneda: 'ARS' | 'USD';
  importeMoneda: number | null;
  cotizacion: number | null;
}

const DEVOLVIBLES = new Map<string, Devolvible>();

export function registrarDevolvibles(papeles: Readonly<Record<string, Devolvible>>): void {
  for (const [nombre, pagado] of Object.entries(papeles)) DEVOLVIBLES.set(nombre, pagado);
}

/** What whoever gives it back should know first. */
export interface PorDevolver {
  concepto: string;
  medio: CobroNuevo['medio'];
  moneda: 'ARS' | 'USD';
  importeCentavos: number;
  /** Of a deposit, which may be more than that collection: any part of it goes back. */
  disponibleCentavos: number | null;
  /** No money leaves the till, but the cheque that came in. */
  esSuCheque: boolean;
  efecto: string;
}

export function cobroPorDevolver(db: Base, id: number, usuarioId: number): PorDevolver {
  const { cobro, pagado, disponible = null } = leerDevolvible(db, id, usuarioId);
  const { concepto, medio, moneda, importe, importeMoneda } = cobro;
  return {
    concepto,
    medio,
    moneda,
    importeCentavos: Math.min(importeMoneda ?? importe, disponible ?? Infinity),
    disponibleCentavos: disponible,
    esSuCheque: esSuCheque(pagado, cobro),
    efecto: pagado.efecto,
  };
}

/**
 * `datos` is {medio, importeCentavos, disponibleCentavos}. The last two count for deposits alone: how much of one goes
 * back, and how much the screen said that there was. Gives the change that can be undone.
 */
export function devolverCobro(
  db: Base,
  funciones: ReadonlySet<Funcion>,
  id: number,
  datos: Campos,
  usuarioId: number,
): number {
  return transaccion(db, () => {
    const { cobro, pagado, disponible } = leerDevolvible(db, id, usuarioId);
    const { tipo, refId, concepto, moneda, importeMoneda, cotizacion } = cobro;
    const pedido = disponible === undefined ? cobro.importe : (datos.importeCentavos ?? disponible);
    const suCheque = esSuCheque(pagado, cobro);
    const { medio, importe } = suCheque ? cobro : validarCobro(db, funciones, datos.medio, pedido);
    if (disponible !== undefined) {
      const quedan = `Quedan ${formatearImporte(disponible)} para devolver.`;
      controlarMostrado(datos.disponibleCentavos, disponible, quedan);
      if (importe > disponible) throw new ErrorUsuario(quedan);
    }
    pagado.quitar?.(db, cobro, importe, usuarioId);
    const devolucionId = registrarCobro(
      db,
      {
        tipo: TIPO_DEVUELTO[tipo] ?? tipo,
        refId,
        concepto: `Devolución: ${concepto}`,
        medio,
        importe: -importe,
        ganancia: -cobro.ganancia,
        moneda,
        importeMoneda: -(importeMoneda ?? 0),
        cotizacion: cotizacion ?? undefined,
      },
      usuarioId,
    );
    const plata = formatearMoneda(importeMoneda ?? importe, moneda);
    return registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'cobro_devuelto',
      entidadId: id,
      descripcion: suCheque
        ? `Sacó el cheque de ${plata}: ${concepto}`
        : `Devolvió ${plata} de la caja (${textoMedio(medio)}): ${concepto}`,
      antes: { devolucionId, importe },
    });
  });
}

/** The kinds that the till adds up apart from what came in. */
const TIPO_DEVUELTO: Partial<Record<CobroNuevo['tipo'], CobroNuevo['tipo']>> = {
  sena: 'sena_devolucion',
  unidad: 'unidad_devolucion',
};

const esSuCheque = ({ conCheque }: Devolvible, { medio }: CobroHecho) =>
  conCheque === true && medio === 'cheque';

/** Refuses what nobody could give back any more. */
function leerDevolvible(db: Base, id: number, usuarioId: number) {
  const quien = obtenerUsuario(db, usuarioId);
  const cobro = leerCobro(db, id);
  const pagado = cobro && devolvibleDe(db, cobro);
  if (!pagado) throw noEncontrado('ese cobro');
  if (!quien || !pagado.derecho(quien, { id: 0, accion: 'crear', entidadId: id }, db)) {
    throw sinPermiso('devolver esa plata');
  }
  const disponible = pagado.disponible?.(db, cobro.refId);
  if (disponible === 0 || (disponible === undefined && estaDevuelto(db, id))) throw yaSeDevolvio();
  return { cobro, pagado, disponible };
}

function leerCobro(db: Base, id: number | null): CobroHecho | undefined {
  return fila(
    db,
    sql`SELECT id, tipo, COALESCE(ref_id, 0) AS refId, concepto, medio, importe_centavos AS importe,
               ganancia_centavos AS ganancia, moneda, importe_moneda_centavos AS importeMoneda, cotizacion
        FROM cobros WHERE id = ${id} AND activo = 1 AND importe_centavos > 0`,
  );
}

const devolvibleDe = (db: Base, cobro: CobroHecho) =>
  [...DEVOLVIBLES.values()].find((pagado) => pagado.tipo === cobro.tipo && (pagado.es?.(db, cobro) ?? true));

/** Each payment of a plan stands on those before it. */
export const huboOtros = () =>
  new ErrorUsuario('Después de ese cobro hubo otros del mismo plan.', 'Deshacé primero los más nuevos.');

/** Whoever may give it back may also take that back. */
export const devuelveElCobro: Derecho = (quien, cambio, db) => {
  const cobro = leerCobro(db, cambio.entidadId);
  return (cobro && devolvibleDe(db, cobro)?.derecho(quien, cambio, db)) ?? false;
};

export const deshacerCobroDevuelto: Deshacedor = (db, { entidadId, antes }) => {
  const { devolucionId, importe } = campos(antes);
  const cobro = leerCobro(db, entidadId);
  const pagado = cobro && devolvibleDe(db, cobro);
  if (!pagado) throw noEncontrado('ese cobro');
  activarCobro(db, idDe(devolucionId), false);
  pagado.reponer?.(db, cobro, numeroDe(importe));
  return undefined;
};
