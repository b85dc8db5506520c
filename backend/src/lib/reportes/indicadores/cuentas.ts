import { dentroDe, inicioDiaLocal } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, filas, sql } from '../../../db/sql.ts';
import { leerPorTandas } from '../../nucleo/respiro.ts';
import { type ClienteQueDejo, dejaronDeComprar } from '../../ventas/sumas.ts';

/** What customers owe, and since when. It is as of today, whatever the period. */
export interface Cuentas {
  deudaCentavos: number;
  tramos: { tramo: string; totalCentavos: number; clientes: number }[];
  /** How many days of selling on account the debt amounts to. */
  diasCobro: number | null;
  dejaronDeComprar: ClienteQueDejo[];
}

export async function cuentas(db: Base): Promise<Cuentas | null> {
  const hoy = Date.parse(inicioDiaLocal(dentroDe(0)));
  const hace = (dias: number) => new Date(hoy - dias * 86_400_000).toISOString();
  const todas = await leerCuentas(db, hace);
  const deudores = todas.filter((c) => c.saldo > 0);
  const dejaron = await dejaronDeComprar(db, { desde: hace(120), hasta: hace(30) });
  if (deudores.length === 0 && dejaron.length === 0) return null;

  const deudaCentavos = sumarPor(deudores, (c) => c.saldo);
  const compras = sumarPor(todas, (c) => c.compras);
  return {
    deudaCentavos,
    tramos: TRAMOS.map(([tramo, parteDe]) => {
      const partes = deudores.map(parteDe).filter((parte) => parte > 0);
      return { tramo, totalCentavos: sumarPor(partes, (parte) => parte), clientes: partes.length };
    }),
    diasCobro: deudaCentavos > 0 && compras > 0 ? entero((deudaCentavos * 90) / compras) : null,
    dejaronDeComprar: dejaron.slice(0, 10),
  };
}

interface Cuenta {
  saldo: number;
  /** What was charged to it no more than so many whole days ago. */
  hasta30: number;
  hasta60: number;
  hasta90: number;
  /** On account in the last 90 days, less what came back. */
  compras: number;
}

/** Payments settle the oldest charges, so a debt is made of the newest. */
const TRAMOS: readonly [string, (cuenta: Cuenta) => number][] = [
  ['Hasta 30 días', (c) => Math.min(c.saldo, c.hasta30)],
  ['De 31 a 60 días', (c) => Math.min(c.saldo, c.hasta60) - c.hasta30],
  ['De 61 a 90 días', (c) => Math.min(c.saldo, c.hasta90) - c.hasta60],
  ['Más de 90 días', (c) => c.saldo - c.hasta90],
];

function leerCuentas(db: Base, hace: (dias: number) => string): Promise<Cuenta[]> {
  const cargado = (dias: number) =>
    sql`TOTAL(importe_centavos) FILTER (WHERE importe_centavos > 0 AND fecha > ${hace(dias + 1)})`;
  return leerPorTandas(
    columna<number>(db, sql`SELECT id FROM clientes`),
    (tanda) =>
      filas<Cuenta>(
        db,
        sql`SELECT SUM(importe_centavos) AS saldo, ${cargado(30)} AS hasta30, ${cargado(60)} AS hasta60,
                   ${cargado(90)} AS hasta90,
                   TOTAL(importe_centavos) FILTER (WHERE fecha >= ${hace(90)} AND tipo = 'compra') AS compras
            FROM cuenta_movimientos WHERE activo = 1 AND cliente_id IN ${conjunto(tanda)} GROUP BY cliente_id`,
      ),
    25,
  );
}
