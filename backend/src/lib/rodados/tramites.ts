/*
 * Keeps the paperwork that follows a sale: its steps, its lien dates, its costs and the
 * business-day term that runs from one of the steps. The term is never stored; each read derives
 * it from the steps, today's date and the holidays, so changing the holidays moves open terms at
 * once. Lists first rank every row by term alone and then load in full only those that fit. Writes
 * run in a transaction, are audited with what the row held before, and return the paperwork read
 * afresh.
 */
import {
  AVISO_TRAMITE_DIAS,
  FERIADOS_LOCALES_MAXIMO,
  FERIADOS_NACIONALES,
  habilesEntre,
  PASOS_TRAMITE,
  type PasosHechos,
  PLAZO_TRAMITE_DIAS,
  sumarHabiles,
} from '#shared/agencia.ts';
import { IMPORTE_MAXIMO_RODADOS } from '#shared/limites.ts';
import { gastosDelComprador, LIMITE, type Moneda, type Nombrable, nombreUnidad } from '#shared/rodados.ts';
import { esRegistro } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { actualizar, conjunto, fila, filas, insertar, type Sql, sql, transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos, enteroOpcional, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { ahora, conCambios, esFecha, fechaONada, hoy } from './entrada.ts';
import { devolverFila } from './instantanea.ts';
import { type Operacion, operacionAbierta } from './operaciones/ficha.ts';
import { unidadActiva } from './unidades/fila.ts';

/** Putting a sold unit in its buyer's name: the steps, and the term that runs from the signature of the 08. */

export interface Tramite {
  id: number;
  operacionId: number;
  operacionNumero: number;
  unidad: string;
  dominio: string | null;
  comprador: string;
  telefono: string | null;
  tipo: 'transferencia' | 'inscripcion';
  /**
   * Step id to the day it was done; a step not done has no key.
   */
  pasos: PasosHechos;
  /** null when the sale has no lien. */
  prenda: { inscripta: string | null; levantada: string | null } | null;
  gestor: string | null;
  costoGestorCentavos: number;
  gastosCentavos: number;
  /** What the buyer was charged for the transfer. */
  cobradoCentavos: number;
  moneda: Moneda;
  notas: string | null;
  /**
   * The column holds the moment it was finished, or NULL; readers get only whether it is set.
   */
  terminado: boolean;
  plazo: Plazo | null;
}

/**
 * `vence` is the last day in time: `vencido` needs a day strictly after it. `aviso` looks only at
 * the days used and does not switch off on expiry, so whoever wants "due soon" must also exclude
 * `vencido`.
 */
export interface Plazo {
  vence: string;
  diasHabilesUsados: number;
  aviso: boolean;
  vencido: boolean;
}

/** The nearest term first; those without one last, newest first. */
export function listarTramites(db: Base, soloPendientes = true): Tramite[] {
  // Dates compare as text, and a letter sorts after any digit, so 'nunca' puts those without a
  // term at the end.
  const vence = (t: ConPlazo) => t.plazo?.vence ?? 'nunca';
  const plazoDe = calculadorDePlazos(db);
  // The cut has to come after the sort over all the rows; limiting the query instead could drop an
  // urgent one.
  const ids = plazosDe(db, soloPendientes, plazoDe)
    .sort((a, b) => (vence(a) === vence(b) ? b.id - a.id : vence(a) < vence(b) ? -1 : 1))
    .slice(0, LIMITE.tramites)
    .map((t) => t.id);
  // `IN` promises no order, so the rows are put back in the order of `ids`. The same `plazoDe`
  // serves both passes, which keeps today and the holidays equal in them.
  const porId = new Map(leerTramites(db, sql`t.id IN ${conjunto(ids)}`, plazoDe).map((t) => [t.id, t]));
  return ids.flatMap((id) => porId.get(id) ?? []);
}

export function resumenTramites(db: Base) {
  // Counts over every pending row, not over the cut list; `?? []` makes those without a term
  // vanish.
  const plazos = plazosDe(db, true, calculadorDePlazos(db)).flatMap((t) => t.plazo ?? []);
  return {
    tramitesPorVencer: plazos.filter((p) => p.aviso && !p.vencido).length,
    tramitesVencidos: plazos.filter((p) => p.vencido).length,
  };
}

export function tramiteDeOperacion(db: Base, operacionId: number): Tramite | null {
  // The ORDER BY can ride along because `leerTramites` puts this fragment at the very end of its
  // query.
  return leerTramites(db, sql`t.operacion_id = ${operacionId} ORDER BY t.id DESC`)[0] ?? null;
}

/** `datos` is {tipo, firma08, gestor}. */
export function iniciarTramite(db: Base, operacionId: number, datos: Campos, autorId: number): Tramite {
  return transaccion(db, () => {
    const { numero, unidad, unidadId, plan, creditoTerceroCentavos } = operacionAbierta(db, operacionId);
    // Checked inside the transaction, before the insert, so that an operation has one active
    // paperwork at most.
    if (tramiteDeOperacion(db, operacionId)) throw new ErrorUsuario('Esa operación ya tiene su trámite.');
    // Without a type the unit's condition decides; any given type other than 'inscripcion' means a
    // transfer.
    const esInscripcion =
      datos.tipo == null ? unidadActiva(db, unidadId).condicion === '0km' : datos.tipo === 'inscripcion';
    // Only a transfer keeps the signature, and something that is no date is dropped without an
    // error, so the paperwork starts with no steps.
    const pasos: PasosHechos = !esInscripcion && esFecha(datos.firma08) ? { firma08: datos.firma08 } : {};
    const creado = ahora();
    // A plan or any third-party credit, even of 1 centavo, gives the sale a lien with both dates
    // still empty. Otherwise the column stays NULL.
    const id = insertar(db, 'tramites', {
      operacion_id: operacionId,
      tipo: esInscripcion ? 'inscripcion' : 'transferencia',
      pasos: JSON.stringify(pasos),
      prenda: plan || creditoTerceroCentavos > 0 ? JSON.stringify(leerPrenda(null, {})) : null,
      gestor: textoOpcional(datos.gestor, 80),
      creado,
      actualizado: creado,
    });
    // `fila: null` records that there was no row before; an edit keeps the whole earlier row
    // there.
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'tramite',
      entidadId: id,
      descripcion: `Empezó el trámite de ${unidad} (operación N.º ${numero})`,
      antes: { id, fila: null },
    });
    return obtenerTramite(db, id);
  });
}

/** `cambios` is {pasos, prenda, gestor, costoGestorCentavos, gastosCentavos, notas, terminado}; what doesn't come stays. */
export function guardarTramite(db: Base, id: number, cambios: Campos, autorId: number): Tramite {
  return transaccion(db, () => {
    const tramite = obtenerTramite(db, id);
    // The raw row, next to the parsed `tramite`: the undo needs the columns as they were stored,
    // and `terminado` its original moment.
    const antes = fila<{ terminado: string | null }>(db, sql`SELECT * FROM tramites WHERE id = ${id}`);
    const datos = conCambios(tramite, cambios);
    const pasos = leerPasos(tramite.pasos, campos(cambios.pasos));
    // Only an object touches the lien, and it creates one on paperwork that had none. A null sent
    // here does not remove it.
    const prenda = esRegistro(cambios.prenda) ? leerPrenda(tramite.prenda, cambios.prenda) : tramite.prenda;
    // A delivery date finishes the paperwork unless the request says otherwise. `{pasos:
    // {entregado: '2026-03-02'}}` gives true; a later `{pasos: {entregado: null}}` gives
    // undefined, and the next line then keeps the stored state.
    const indicado = cambios.terminado === undefined && pasos.entregado ? true : cambios.terminado;
    const termina = typeof indicado === 'boolean' ? indicado : tramite.terminado;
    // Saving finished paperwork again keeps its first finishing moment; reopening clears it, so
    // finishing later stamps a new one.
    actualizar(db, 'tramites', id, {
      pasos: JSON.stringify(pasos),
      prenda: prenda && JSON.stringify(prenda),
      gestor: textoOpcional(datos.gestor, 80),
      costo_gestor_centavos:
        enteroOpcional(datos.costoGestorCentavos, 'lo que cobra el gestor', IMPORTE_MAXIMO_RODADOS) ?? 0,
      gastos_centavos: enteroOpcional(datos.gastosCentavos, 'los gastos', IMPORTE_MAXIMO_RODADOS) ?? 0,
      notas: textoOpcional(datos.notas, 400),
      terminado: termina ? (antes?.terminado ?? ahora()) : null,
      actualizado: ahora(),
    });
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'tramite',
      entidadId: id,
      descripcion: `Actualizó el trámite de ${tramite.unidad}${termina && !tramite.terminado ? ' (terminado)' : ''}`,
      antes: { id, fila: antes },
    });
    return obtenerTramite(db, id);
  });
}

/** Those of the shop's city or province. */
export function feriadosLocales(db: Base): string[] {
  // What was stored goes through the same filter as what is typed, so a setting that is no list
  // reads as no holidays.
  return leerFeriados(leerAjuste(db, 'feriados_locales'));
}

/** Replaces them all. What is no day is dropped. */
export function guardarFeriadosLocales(db: Base, escritos: unknown, autorId: number): string[] {
  const dias = leerFeriados(escritos);
  transaccion(db, () => {
    guardarAjuste(db, 'feriados_locales', dias);
    registrar(db, {
      usuarioId: autorId,
      accion: 'modificar',
      entidad: 'sistema',
      descripcion: `Cambió los feriados de la ciudad o provincia (${dias.length})`,
    });
  });
  return dias;
}

function leerFeriados(valor: unknown): string[] {
  const dias = (Array.isArray(valor) ? valor : []).filter(esFecha);
  // Sorted before the cut, so over the maximum the latest days are the ones lost.
  return [...new Set(dias)].sort().slice(0, FERIADOS_LOCALES_MAXIMO);
}

/**
 * Null or an empty string deletes a step, a date sets it, and anything else leaves it alone. Keys
 * that are not in `PASOS_TRAMITE` are ignored.
 */
function leerPasos(hechos: PasosHechos, cambios: Campos): PasosHechos {
  const pasos = { ...hechos };
  for (const { id, nombre } of PASOS_TRAMITE) {
    const dia = cambios[id];
    if (dia === null || dia === '') delete pasos[id];
    if (!esFecha(dia)) continue;
    if (dia > hoy()) throw new ErrorUsuario(`La fecha de "${nombre}" no puede ser posterior a hoy.`);
    pasos[id] = dia;
  }
  return pasos;
}

/**
 * Missing dates stay as saved and invalid ones become null. Unlike the steps, these may be later
 * than today.
 */
function leerPrenda(guardada: Tramite['prenda'], cambios: Campos): Tramite['prenda'] {
  const { inscripta, levantada } = conCambios(guardada ?? {}, cambios);
  return { inscripta: fechaONada(inscripta), levantada: fechaONada(levantada) };
}

// --- Terms ---------------------------------------------------------------------------------------

/** The day from which the term of the paperwork `t` runs; NULL when it has none, or no longer. */
const CORRE_DESDE = sql`IIF(t.tipo = 'transferencia' AND t.pasos ->> 'inscripta' IS NULL, t.pasos ->> 'firma08', NULL)`;

type PlazoDe = (desde: string | null) => Plazo | null;

/** For one reading: today and the holidays are read once, and each day's term is worked out once. */
function calculadorDePlazos(db: Base): PlazoDe {
  const dia = hoy();
  const feriados = new Set([...FERIADOS_NACIONALES, ...feriadosLocales(db)]);
  const calculados = new Map<string, Plazo>();
  const calcular = (desde: string): Plazo => {
    // Signed on 2026-03-20, a transfer is due on 2026-05-08; a local holiday on 2026-04-15 makes
    // that 2026-05-11.
    const vence = sumarHabiles(desde, PLAZO_TRAMITE_DIAS, feriados);
    const diasHabilesUsados = habilesEntre(desde, dia, feriados);
    const plazo = {
      vence,
      diasHabilesUsados,
      aviso: diasHabilesUsados >= AVISO_TRAMITE_DIAS,
      vencido: dia > vence,
    };
    calculados.set(desde, plazo);
    return plazo;
  };
  return (desde) => (desde === null ? null : (calculados.get(desde) ?? calcular(desde)));
}

type ConPlazo = Pick<Tramite, 'id' | 'plazo'>;

/** Of all the paperwork whose sale stands, however much there is. */
function plazosDe(db: Base, soloPendientes: boolean, plazoDe: PlazoDe): ConPlazo[] {
  // In SQLite, CROSS JOIN also fixes the order of the tables, so the paperwork is walked first and
  // each sale looked up from it. Cancelled sales are left out here, whereas `leerTramites` has no
  // such filter of its own.
  return filas<{ id: number; desde: string | null }>(
    db,
    sql`SELECT t.id, ${CORRE_DESDE} AS desde FROM tramites t CROSS JOIN operaciones o ON o.id = t.operacion_id
        WHERE t.activo = 1 AND ${soloPendientes ? sql`t.terminado IS NULL` : sql`TRUE`} AND o.estado <> 'anulada'`,
  ).map(({ id, desde }) => ({ id, plazo: plazoDe(desde) }));
}

// --- Rows ----------------------------------------------------------------------------------------

function obtenerTramite(db: Base, id: number): Tramite {
  const [tramite] = leerTramites(db, sql`t.id = ${id}`);
  if (!tramite) throw noEncontrado('ese trámite');
  return tramite;
}

/**
 * A row before parsing: JSON still as text, the moment of finishing, and the pieces from which the
 * name, the charge and the term are worked out.
 */
type FilaTramite = Omit<Tramite, 'unidad' | 'pasos' | 'prenda' | 'cobradoCentavos' | 'terminado' | 'plazo'> &
  Nombrable &
  Pick<Operacion, 'gastosACargo' | 'gastosTransferenciaCentavos'> & {
    pasos: string;
    prenda: string | null;
    terminado: string | null;
    desde: string | null;
  };

/** `cuales` is the query's end, from one more condition on. */
function leerTramites(db: Base, cuales: Sql, plazoDe = calculadorDePlazos(db)): Tramite[] {
  return filas<FilaTramite>(
    db,
    sql`SELECT t.id, o.id AS operacionId, o.numero AS operacionNumero, u.marca, u.modelo, u.version, u.anio, u.dominio,
               c.nombre AS comprador, c.telefono, t.tipo, t.pasos, t.prenda, t.gestor,
               t.costo_gestor_centavos AS costoGestorCentavos, t.gastos_centavos AS gastosCentavos,
               o.gastos_a_cargo AS gastosACargo, o.gastos_transferencia_centavos AS gastosTransferenciaCentavos,
               o.moneda, t.notas, t.terminado, ${CORRE_DESDE} AS desde
        FROM tramites t
        CROSS JOIN operaciones o ON o.id = t.operacion_id
        CROSS JOIN unidades u ON u.id = o.unidad_id
        CROSS JOIN clientes c ON c.id = o.cliente_id
        WHERE t.activo = 1 AND ${cuales}`,
  ).map(({ marca, modelo, version, anio, gastosACargo, gastosTransferenciaCentavos, desde, ...t }) => ({
    ...t,
    unidad: nombreUnidad({ marca, modelo, version, anio }),
    pasos: JSON.parse(t.pasos),
    prenda: t.prenda && JSON.parse(t.prenda),
    cobradoCentavos: gastosDelComprador({ gastosACargo, gastosTransferenciaCentavos }),
    terminado: t.terminado !== null,
    plazo: plazoDe(desde),
  }));
}

/**
 * The columns an undo gives back. The type and the operation are fixed at the start, so no edit
 * has to restore them.
 */
export const deshacerTramite = devolverFila('tramites', [
  'pasos',
  'prenda',
  'gestor',
  'costo_gestor_centavos',
  'gastos_centavos',
  'notas',
  'terminado',
]);
