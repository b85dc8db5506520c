/*
 * Works out what customers owe on account, how old that debt is and who has stopped buying. The
 * customers with a balance are read once, and that list feeds both their unpaid items and their
 * purchases of the last 90 days. Ages are counted back from the start of the local day, so they
 * don't change with the hour at which it is asked. With neither debts nor lost customers the
 * result is null, before the purchases are read.
 */
import { dentroDe, inicioDiaLocal } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, sql } from '../../../db/sql.ts';
import { type Impago, impagosDeCada } from '../../clientes/deuda.ts';
import { leerPorTandas } from '../../nucleo/respiro.ts';
import { type ClienteQueDejo, dejaronDeComprar } from '../../ventas/sumas.ts';

/** What customers owe, and since when. It is as of today, whatever the period. */
export interface Cuentas {
  deudaCentavos: number;
  /**
   * A customer with debts of different ages counts in each of those stretches, so `clientes` can't
   * be added up across them.
   */
  tramos: { tramo: string; totalCentavos: number; clientes: number }[];
  /** How many days of selling on account the debt amounts to. */
  diasCobro: number | null;
  /**
   * Ten at most.
   */
  dejaronDeComprar: ClienteQueDejo[];
}

export async function cuentas(db: Base): Promise<Cuentas | null> {
  const hoy = Date.parse(inicioDiaLocal(dentroDe(0)));
  const hace = (dias: number) => new Date(hoy - dias * DIA).toISOString();
  const conCuenta = columna<number>(db, sql`SELECT cliente_id FROM saldos`);
  const deudas = await leerPorTandas(conCuenta, (tanda) => [...impagosDeCada(db, tanda).values()]);
  const dejaron = await dejaronDeComprar(db, { desde: hace(120), hasta: hace(30) });
  if (deudas.length === 0 && dejaron.length === 0) return null;

  const deudaCentavos = sumarPor(deudas.flat(), (i) => i.importeCentavos);
  // Each batch gives a single total, and these are added up.
  const compras = sumarPor(
    await leerPorTandas(conCuenta, (tanda) => compradoDesde(db, tanda, hace(90))),
    (importe) => importe,
  );
  // Days of selling are the debt over the average daily purchases: 300.000 owed with 900.000
  // bought in 90 days makes 30. It is null without debt or without purchases, which also avoids
  // dividing by zero.
  return {
    deudaCentavos,
    tramos: TRAMOS.map(([tramo, desde, hasta]) => {
      const esDeEntonces = ({ fecha }: Impago) => {
        // Can have decimals, and is negative for something bought today. That is why the first
        // stretch has no lower bound, and why each ends just where the next begins: 30,5 days
        // belongs to the first and 31 to the second.
        const dias = (hoy - Date.parse(fecha)) / DIA;
        return dias >= desde && dias < hasta;
      };
      const partes = deudas.map((impagos) => impagos.filter(esDeEntonces));
      return {
        tramo,
        totalCentavos: sumarPor(partes.flat(), (i) => i.importeCentavos),
        clientes: partes.filter((impagos) => impagos.length > 0).length,
      };
    }),
    diasCobro: deudaCentavos > 0 && compras > 0 ? entero((deudaCentavos * 90) / compras) : null,
    dejaronDeComprar: dejaron.slice(0, 10),
  };
}

const DIA = 86_400_000;

/** From so many days before today to less than so many. */
const TRAMOS: readonly [string, desde: number, hasta: number][] = [
  ['Hasta 30 días', -Infinity, 31],
  ['De 31 a 60 días', 31, 61],
  ['De 61 a 90 días', 61, 91],
  ['Más de 90 días', 91, Infinity],
];

/** On account, less what came back. */
function compradoDesde(db: Base, clientes: readonly number[], desde: string): number[] {
  return columna(
    db,
    sql`SELECT TOTAL(importe_centavos) FROM cuenta_movimientos INDEXED BY ix_cuenta_saldo
        WHERE activo = 1 AND cliente_id IN ${conjunto(clientes)} AND fecha >= ${desde} AND tipo = 'compra'`,
  );
}
