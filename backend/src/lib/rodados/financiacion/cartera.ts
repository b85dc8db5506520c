import { enMayuscula, LOCALE } from '#shared/formato.ts';
import { type Moneda, NOMBRE_MONEDA } from '#shared/rodados.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, sql } from '../../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../../archivos/planilla/index.ts';
import { crearRespiro } from '../../nucleo/respiro.ts';
import { hoy } from '../entrada.ts';
import { hojaConMonedas } from '../hoja.ts';
import { type CuotaACobrar, cuotasPendientes } from './cobranza.ts';

/** All that the running plans have still to bring in. */

export interface Cartera {
  planesVigentes: number;
  pendiente: { moneda: Moneda; saldoCentavos: number; atrasadoCentavos: number }[];
  /** What is late counts in this month. */
  porMes: MesDeCartera[];
}

export interface MesDeCartera {
  mes: string;
  pesosCentavos: number;
  dolaresCentavos: number;
  cuotas: number;
}

export async function cartera(db: Base): Promise<Cartera> {
  const dia = hoy();
  const cuotas = await cuotasPendientes(db, dia);
  return {
    planesVigentes:
      dato<number>(db, sql`SELECT COUNT(*) FROM planes_financiacion WHERE estado = 'vigente'`) ?? 0,
    pendiente: [...agruparPor(cuotas, (c) => c.moneda)].map(([moneda, suyas]) => ({
      moneda,
      saldoCentavos: sumarPor(suyas, (c) => c.saldoCentavos),
      atrasadoCentavos: sumarPor(suyas, (c) => (c.vencimiento < dia ? c.saldoCentavos : 0)),
    })),
    porMes: porMes(cuotas, dia),
  };
}

export async function exportarCartera(db: Base): Promise<HojaXlsx[]> {
  const dia = hoy();
  const respirar = crearRespiro();
  const cuotas = await cuotasPendientes(db, dia);
  const meses = armarHoja('Por mes', COLUMNAS_POR_MES, porMes(cuotas, dia));
  await respirar();
  return [meses, hojaConMonedas('Cuotas a cobrar', COLUMNAS_DE_CUOTAS, cuotas)];
}

/** The instalments come by due day, so the months come out in order. */
function porMes(cuotas: readonly CuotaACobrar[], dia: string): MesDeCartera[] {
  const meses = agruparPor(cuotas, (c) => (c.vencimiento < dia ? dia : c.vencimiento).slice(0, 7));
  return [...meses].map(([mes, suyas]) => {
    const saldoEn = (moneda: Moneda) => sumarPor(suyas, (c) => (c.moneda === moneda ? c.saldoCentavos : 0));
    return { mes, pesosCentavos: saldoEn('ARS'), dolaresCentavos: saldoEn('USD'), cuotas: suyas.length };
  });
}

const NOMBRE_MES = new Intl.DateTimeFormat(LOCALE, { month: 'long', timeZone: 'UTC' });

/** "Marzo 2026" */
const nombreMes = (mes: string) => `${enMayuscula(NOMBRE_MES.format(new Date(mes)))} ${mes.slice(0, 4)}`;

const COLUMNAS_POR_MES: readonly Columna<MesDeCartera>[] = [
  ['Mes', 'texto', 18, (m) => nombreMes(m.mes)],
  ['Pesos', 'dinero', 16, (m) => pesosXlsx(m.pesosCentavos)],
  ['Dólares', 'dinero', 16, (m) => pesosXlsx(m.dolaresCentavos)],
  ['Cuotas', 'numero', 9, (m) => m.cuotas],
];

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
