import { columna, dato, type Sql, sql } from '#servidor/db/sql.ts';
import { cotizacionDolar } from '#servidor/lib/rodados/config.ts';
import type { Moneda } from '#shared/rodados.ts';
import type { Tienda } from '../../tienda.ts';
import { DOLAR } from './modelos.ts';

/** `cuales` is a table with its conditions. */
export const todos = ({ db }: Tienda, cuales: Sql) => columna<number>(db, sql`SELECT id FROM ${cuales}`);

export function alguno(t: Tienda, cuales: Sql): number | undefined {
  const ids = todos(t, cuales);
  return ids.length > 0 ? t.azar.elegir(ids) : undefined;
}

export const proximoId = ({ db }: Tienda, tabla: Sql) =>
  (dato<number>(db, sql`SELECT MAX(id) FROM ${tabla}`) ?? 0) + 1;

export const dolar = ({ db }: Tienda) => cotizacionDolar(db)?.valor ?? DOLAR;

/** What is left for the last days to find undone, so that whoever opens the example has something to see to. */
export const faltanDias = ({ hasta }: Tienda, dias: number) => hasta - Date.now() > dias * 86_400_000;

/** Dollars come in cash; of pesos, only small sums do. */
export function pago(t: Tienda, moneda: Moneda, importeCentavos: number) {
  const enMano = moneda === 'USD' || (importeCentavos < 80_000_000 && t.azar.pasa(0.5));
  return { medio: enMano ? 'efectivo' : 'transferencia', moneda, importeCentavos, cotizacion: dolar(t) };
}
