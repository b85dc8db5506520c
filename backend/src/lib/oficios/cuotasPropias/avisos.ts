/*
 * Finds the instalments of running plans that call for a message to the customer, records that the
 * message went out, and totals what is owed. The list and the summary are built on the same
 * conditions, DEBIDAS and porAvisar, so a change to either moves both; the summary's count also
 * asks for a phone. Marking writes ultimo_aviso, which porAvisar reads, so a marked instalment
 * drops out for some days.
 */
import { dentroDe, inicioDiaLocal, sumarDias } from '#shared/formato.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, ejecutar, fila, filas, type Sql, sql } from '../../../db/sql.ts';
import { leerPorTandas } from '../../nucleo/respiro.ts';
import { leerConfigBicis } from '../bicis/config.ts';
import { aCuota, COLUMNAS_CUOTA, type CuotaPropia, type FilaCuota } from './planes.ts';

export interface AvisoDeCuota
  extends Pick<
    CuotaPropia,
    'numero' | 'vencimiento' | 'saldoCentavos' | 'diasAtraso' | 'moraCentavos' | 'ultimoAviso'
  > {
  planId: number;
  cuotaId: number;
  cliente: string;
  telefono: string | null;
  /** How many instalments its plan has. */
  de: number;
}

/**
 * Whole local days: told at any hour on the 10th, an instalment is listed again on the 13th.
 */
const DIAS_ENTRE_AVISOS = 3;

/**
 * Ends inside its WHERE, so whoever uses it can append more conditions with AND. In SQLite, CROSS
 * JOIN also fixes the order: plans first, then their instalments.
 */
const DEBIDAS = sql`
  FROM cuotas_planes p CROSS JOIN cuotas_plan_cuotas k ON k.plan_id = p.id
  WHERE p.estado = 'vigente' AND k.pagado_centavos < k.importe_centavos`;

/** The instalments that are late or about to be, of which the customer hasn't just been told. */
export function avisosCuotas(db: Base): Promise<AvisoDeCuota[]> {
  const hoy = dentroDe(0);
  // Both queries need the same ORDER BY, since IN doesn't keep the order of the ids within a
  // batch.
  const ids = columna<number>(
    db,
    sql`SELECT k.id ${DEBIDAS} AND ${porAvisar(db, hoy)} ORDER BY k.vencimiento, k.id`,
  );
  return leerPorTandas(ids, (tanda) =>
    filas<FilaCuota & Pick<AvisoDeCuota, 'cliente' | 'telefono' | 'de'> & { moraDiaria: number }>(
      db,
      sql`SELECT ${COLUMNAS_CUOTA}, c.nombre AS cliente, c.telefono, p.cuotas AS de, p.mora_diaria AS moraDiaria
          FROM cuotas_plan_cuotas k JOIN cuotas_planes p ON p.id = k.plan_id JOIN clientes c ON c.id = p.cliente_id
          WHERE k.id IN ${conjunto(tanda)} ORDER BY k.vencimiento, k.id`,
    ).map((cuota) => {
      const { planId, id: cuotaId, cliente, telefono, numero, de, vencimiento, ultimoAviso } = cuota;
      const { saldoCentavos, diasAtraso, moraCentavos } = aCuota(cuota, cuota.moraDiaria, hoy);
      return {
        planId,
        cuotaId,
        cliente,
        telefono,
        numero,
        de,
        vencimiento,
        saldoCentavos,
        diasAtraso,
        moraCentavos,
        ultimoAviso,
      };
    }),
  );
}

export function marcarAvisosCuotas(db: Base, cuotas: readonly number[]): number {
  // Ids past the first 500 stay unmarked. The result counts the ids taken, not the rows changed.
  const ids = cuotas.slice(0, 500);
  ejecutar(
    db,
    sql`UPDATE cuotas_plan_cuotas SET ultimo_aviso = ${new Date().toISOString()} WHERE id IN ${conjunto(ids)}`,
  );
  return ids.length;
}

export interface ResumenCuotasPropias {
  /** Plans with a late instalment. */
  atrasadas: number;
  atrasadoCentavos: number;
  /** Only those that can be sent: the customer has a phone. */
  avisos: number;
  /** All that is still to be collected. */
  cartera: number;
}

export function resumenCuotasPropias(db: Base): ResumenCuotasPropias {
  const hoy = dentroDe(0);
  const saldo = sql`k.importe_centavos - k.pagado_centavos`;
  // A NULL phone fails this too, because NULL <> '' isn't true.
  const conTelefono = sql`(SELECT telefono FROM clientes WHERE id = p.cliente_id) <> ''`;
  const resumen = fila<ResumenCuotasPropias>(
    db,
    sql`SELECT COUNT(DISTINCT p.id) FILTER (WHERE k.vencimiento < ${hoy}) AS atrasadas,
               TOTAL(${saldo}) FILTER (WHERE k.vencimiento < ${hoy}) AS atrasadoCentavos,
               COUNT(*) FILTER (WHERE ${porAvisar(db, hoy)} AND ${conTelefono}) AS avisos,
               TOTAL(${saldo}) AS cartera
        ${DEBIDAS}`,
  );
  return resumen ?? { atrasadas: 0, atrasadoCentavos: 0, avisos: 0, cartera: 0 };
}

function porAvisar(db: Base, hoy: string): Sql {
  // There is no lower limit, so late instalments stay in. One that was never told counts as '',
  // which sorts before any date.
  return sql`k.vencimiento <= ${sumarDias(hoy, leerConfigBicis(db).cuotas.diasAviso)}
    AND COALESCE(k.ultimo_aviso, '') < ${inicioDiaLocal(sumarDias(hoy, 1 - DIAS_ENTRE_AVISOS))}`;
}
