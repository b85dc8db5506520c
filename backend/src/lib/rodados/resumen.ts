/*
 * Gathers the dealership's counters in one object and turns two of the computed ones into list
 * filters. Most counts are a `COUNT(*)` over a condition, and several of those conditions are
 * imported from the list modules, so a counter and its list share one definition. `conSuAviso`
 * covers the notices that no condition expresses, by handing the list the ids themselves.
 */
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, type Sql, sql } from '../../db/sql.ts';
import type { Campos } from '../nucleo/entrada.ts';
import { cotizacionDolar, diasAvisoStock } from './config.ts';
import { liquidacionesPendientes, unidadesParaPagar } from './consignaciones.ts';
import { resumenCobranza } from './financiacion/cobranza.ts';
import { resumenInteresados, unidadesBuscadas } from './interesados.ts';
import { ENTREGADA_SIN_COBRAR, reservasConAviso } from './operaciones/lista.ts';
import { resumenTramites } from './tramites.ts';
import { unidadesConAviso } from './unidades/lista.ts';

/** All the dealership's counters. Who may see which is for the caller to say. */
export async function resumenRodados(db: Base) {
  // `cuales` is spliced in right after FROM, so it must bring the table, its alias and any WHERE.
  const contar = (cuales: Sql) => dato<number>(db, sql`SELECT COUNT(*) FROM ${cuales}`) ?? 0;
  // Conditions must name the table by the alias `u`, or `o` for operations. Inactive units are
  // left out here once for all unit counters.
  const unidades = (cuales: Sql) => contar(sql`unidades u WHERE u.activo = 1 AND ${cuales}`);
  const operaciones = (cuales: Sql) => contar(sql`operaciones o WHERE ${cuales}`);
  const { sinVender, verificacion, consignacion } = unidadesConAviso(db);
  const { vencida, porVencer } = reservasConAviso();
  return {
    disponibles: unidades(sql`u.estado = 'disponible'`),
    enPreparacion: unidades(sql`u.estado = 'preparacion'`),
    reservadas: operaciones(sql`o.estado = 'reservada'`),
    porEntregar: operaciones(sql`o.estado = 'boleto'`),
    entregadasSinCobrar: operaciones(ENTREGADA_SIN_COBRAR),
    reservasVencidas: operaciones(vencida),
    sinVenderHaceMucho: unidades(sinVender),
    diasAviso: diasAvisoStock(db),
    verificacionesPorVencer: unidades(verificacion),
    reservasPorVencer: operaciones(porVencer),
    dolar: cotizacionDolar(db),
    ...(await resumenCobranza(db)),
    ...resumenInteresados(db),
    ...resumenTramites(db),
    liquidacionesPendientes: liquidacionesPendientes(db),
    consignacionesPorVencer: unidades(consignacion),
  };
}

/**
 * The keys are the values of `aviso` that a request may send.
 */
const AVISOS_CALCULADOS = { paraPagar: unidadesParaPagar, buscadas: unidadesBuscadas };

/** Two counters are worked out and not asked of the tables: a list of units that names one gets its ids. */
export function conSuAviso(db: Base, filtro: Campos): Campos {
  const { aviso } = filtro;
  if (!esClaveDe(AVISOS_CALCULADOS, aviso)) return filtro;
  // `estado` and `ids` come after the spread and replace the request's own: `{aviso: 'buscadas',
  // estado: 'disponible'}` goes on with `estado: 'todas'` and the ids worked out.
  return { ...filtro, estado: 'todas', ids: AVISOS_CALCULADOS[aviso](db) };
}
