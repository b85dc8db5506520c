import { dentroDe } from '#shared/formato.ts';
import { DIAS_DE_ANTICIPACION, ESTADOS_EN_STOCK } from '#shared/rodados.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, lista, type Sql, sql } from '../../db/sql.ts';
import { cotizacionDolar, diasAvisoStock } from './config.ts';
import { consignacionesPorVencer, liquidacionesPendientes } from './consignaciones.ts';
import { hoy } from './entrada.ts';
import { resumenCobranza } from './financiacion/cobranza.ts';
import { resumenInteresados } from './interesados.ts';
import { resumenTramites } from './tramites.ts';

export type ResumenRodados = Awaited<ReturnType<typeof resumenRodados>>;

/** All the dealership's counters. Who may see which is for the caller to say. */
export async function resumenRodados(db: Base) {
  const dia = hoy();
  const diasAviso = diasAvisoStock(db);
  const contar = (cuales: Sql) => dato<number>(db, sql`SELECT COUNT(*) FROM ${cuales}`) ?? 0;
  const unidades = (cuales: Sql) => contar(sql`unidades WHERE activo = 1 AND ${cuales}`);
  const reservas = (cuales: Sql) => contar(sql`operaciones WHERE estado = 'reservada' AND ${cuales}`);
  return {
    disponibles: unidades(sql`estado = 'disponible'`),
    enPreparacion: unidades(sql`estado = 'preparacion'`),
    reservadas: reservas(sql`TRUE`),
    porEntregar: contar(sql`operaciones WHERE estado = 'boleto'`),
    reservasVencidas: reservas(sql`reserva_hasta < ${dia}`),
    sinVenderHaceMucho: unidades(
      sql`estado IN ('preparacion', 'disponible') AND ingreso <= ${dentroDe(-diasAviso)}`,
    ),
    diasAviso,
    verificacionesPorVencer: unidades(
      sql`estado IN (${lista(ESTADOS_EN_STOCK)})
          AND papeles ->> '$.verificacion.vence' <= ${dentroDe(DIAS_DE_ANTICIPACION.verificacion)}`,
    ),
    reservasPorVencer: reservas(
      sql`reserva_hasta BETWEEN ${dia} AND ${dentroDe(DIAS_DE_ANTICIPACION.reserva)}`,
    ),
    dolar: cotizacionDolar(db),
    ...(await resumenCobranza(db)),
    ...resumenInteresados(db),
    ...resumenTramites(db),
    liquidacionesPendientes: liquidacionesPendientes(db),
    consignacionesPorVencer: consignacionesPorVencer(db),
  };
}
