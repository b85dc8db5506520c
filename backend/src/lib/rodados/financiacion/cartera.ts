/*
 * Adds up what running plans still have to collect, by currency and by month, and lays it out as
 * two spreadsheet sheets. Plans are summed in the database in batches, giving partial sums by
 * currency and month that are then joined in memory. The export takes its monthly sheet from those
 * totals and its detail from the list the collections board also uses. Amounts in pesos and
 * dollars are kept apart throughout, and long work is split into turns.
 */
import { enMayuscula } from '#shared/formato.ts';
import { nombreDeMes } from '#shared/reportes.ts';
import { type Moneda, NOMBRE_MONEDA } from '#shared/rodados.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, filas, sql } from '../../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../../archivos/planilla/index.ts';
import { crearRespiro, leerPorTandas } from '../../nucleo/respiro.ts';
import { hoy } from '../entrada.ts';
import { hojaConMonedas } from '../hoja.ts';
import { type CuotaACobrar, cuotasPendientes, PENDIENTE } from './cobranza.ts';
import { sumasDeCuotas } from './cuotas.ts';
import { PLANES } from './ficha.ts';

/** All that the running plans have still to bring in. */

export interface Cartera {
  planesVigentes: number;
  pendiente: { moneda: Moneda; saldoCentavos: number; atrasadoCentavos: number }[];
  /** What is late counts in this month. */
  porMes: MesDeCartera[];
}

/**
 * A month, as "2024-05", with something to collect; one with nothing pending has no entry.
 * `cuotas` counts instalments of both currencies together.
 */
interface MesDeCartera {
  mes: string;
  pesosCentavos: number;
  dolaresCentavos: number;
  cuotas: number;
}

export async function cartera(db: Base): Promise<Cartera> {
  const dia = hoy();
  const planes = columna<number>(db, sql`SELECT id FROM planes_financiacion WHERE estado = 'vigente'`);
  // A batch of 100 plans gives its own row for a currency and month, so the same pair can come
  // back several times; the grouping below adds them up.
  const sumas = await leerPorTandas(planes, (ids) => sumarPendientes(db, ids, dia), 100);
  // Sorted before grouping, so that the groups can follow the earliest instalment and not the
  // order of the batches.
  sumas.sort((a, b) => (a.primera < b.primera ? -1 : 1));
  return {
    planesVigentes: planes.length,
    pendiente: [...agruparPor(sumas, (s) => s.moneda)].map(([moneda, suyas]) => ({
      moneda,
      saldoCentavos: sumarPor(suyas, (s) => s.saldoCentavos),
      atrasadoCentavos: sumarPor(suyas, (s) => s.atrasadoCentavos),
    })),
    porMes: [...agruparPor(sumas, (s) => s.mes)].map(([mes, suyas]) => {
      const saldoEn = (moneda: Moneda) => sumarPor(suyas, (s) => (s.moneda === moneda ? s.saldoCentavos : 0));
      return {
        mes,
        pesosCentavos: saldoEn('ARS'),
        dolaresCentavos: saldoEn('USD'),
        cuotas: sumarPor(suyas, (s) => s.cuotas),
      };
    }),
  };
}

export async function exportarCartera(db: Base): Promise<HojaXlsx[]> {
  const { porMes } = await cartera(db);
  const cuotas = await cuotasPendientes(db, hoy());
  // Tens of thousands of rows, so they are made in turns too.
  const hojaDe = (algunas: CuotaACobrar[]) => hojaConMonedas('Cuotas a cobrar', COLUMNAS_DE_CUOTAS, algunas);
  // Made from no instalments, it gives the heading and the sheet's other properties for the rows
  // to be added to.
  const hoja = hojaDe([]);
  const renglones = [...hoja.filas];
  const respirar = crearRespiro();
  // With 2,500 instalments it takes three turns, of 1,000, 1,000 and 500. Every partial sheet
  // brings its own heading, which `slice(1)` drops.
  for (let desde = 0; desde < cuotas.length; desde += 1000) {
    await respirar();
    renglones.push(...hojaDe(cuotas.slice(desde, desde + 1000)).filas.slice(1));
  }
  // `monedas` has one entry for an instalment and none for the heading, so it must keep the order
  // in which the rows were added.
  return [
    armarHoja('Por mes', COLUMNAS_POR_MES, porMes),
    { ...hoja, filas: renglones, monedas: cuotas.map((c) => c.moneda) },
  ];
}

interface Suma {
  moneda: Moneda;
  mes: string;
  saldoCentavos: number;
  atrasadoCentavos: number;
  cuotas: number;
  /** Where its first instalment stands among all: by due day and customer. */
  primera: string;
}

/**
 * With two arguments MAX picks the later text: on 2024-03-05, an instalment due 2024-01-10 falls
 * in "2024-03" and one due 2024-04-10 in "2024-04". `primera` keeps the real due day, so late ones
 * still sort first.
 */
function sumarPendientes(db: Base, planes: readonly number[], dia: string): Suma[] {
  return filas(
    db,
    sql`SELECT p.moneda, substr(MAX(q.vencimiento, ${dia}), 1, 7) AS mes, ${sumasDeCuotas(dia)}, COUNT(*) AS cuotas,
               MIN(q.vencimiento || c.nombre) AS primera
        FROM ${PLANES} CROSS JOIN plan_cuotas q ON q.plan_id = p.id
        WHERE p.id IN ${conjunto(planes)} AND ${PENDIENTE} GROUP BY p.moneda, mes`,
  );
}

const COLUMNAS_POR_MES: readonly Columna<MesDeCartera>[] = [
  ['Mes', 'texto', 18, (m) => enMayuscula(nombreDeMes(m.mes))],
  ['Pesos', 'dinero', 16, (m) => pesosXlsx(m.pesosCentavos)],
  ['Dólares', 'dinero', 16, (m) => pesosXlsx(m.dolaresCentavos)],
  ['Cuotas', 'numero', 9, (m) => m.cuotas],
];

/**
 * The order here is the order of the columns in the sheet. An instalment that isn't late leaves
 * its days blank, since 0 becomes null.
 */
const COLUMNAS_DE_CUOTAS: readonly Columna<CuotaACobrar>[] = [
  ['Vence', 'fecha', 11, (c) => c.vencimiento],
  ['Cliente', 'texto', 28, (c) => c.cliente],
  ['Teléfono', 'texto', 16, (c) => c.telefono],
  ['Operación', 'numero', 10, (c) => c.operacionNumero],
  ['Unidad', 'texto', 30, (c) => c.unidad],
  ['Cuota', 'texto', 9, (c) => `${c.numero} de ${c.de}`],
  ['Moneda', 'texto', 9, (c) => NOMBRE_MONEDA[c.moneda]],
  ['Importe de la cuota', 'dinero', 15, (c) => pesosXlsx(c.importeCentavos)],
  ['Falta cobrar', 'dinero', 15, (c) => pesosXlsx(c.saldoCentavos)],
  ['Días de atraso', 'numero', 10, (c) => c.diasAtraso || null],
  ['Mora a hoy', 'dinero', 13, (c) => pesosXlsx(c.moraCentavos)],
];
