import { diasEntreFechas, sumarDias } from './formato.ts';

/**
 * The arithmetic of instalment plans. A screen previews with it and the service stores with it, so both get the same
 * schedule to the centavo. Signed schedules depend on the order of its floating-point operations: keep it.
 */

const PERIODOS_POR_ANIO = { mensual: 12, quincenal: 24, semanal: 52 } as const;
export type Frecuencia = keyof typeof PERIODOS_POR_ANIO;

export const NOMBRE_FRECUENCIA: Readonly<Record<Frecuencia, string>> = {
  mensual: 'Mensual',
  quincenal: 'Quincenal',
  semanal: 'Semanal',
};

/** `frances`: level instalments, at a nominal annual rate. `directo`: a monthly rate on the whole capital. */
export type Metodo = 'frances' | 'directo';

export const NOMBRE_ESTADO_PLAN = {
  vigente: 'En curso',
  terminado: 'Pagado',
  cancelado: 'Cancelado antes',
  anulado: 'Anulado',
} as const;

export const NOMBRE_GARANTIA = {
  prenda: 'Prenda sobre la unidad',
  pagares: 'Pagarés',
  ninguna: 'Sin garantía',
} as const;

/** Percent a day. */
export const MORA_DIARIA_POR_DEFECTO = 0.1;
export const DIAS_AVISO_CUOTA_POR_DEFECTO = 3;
export const DIAS_ENTRE_AVISOS_ATRASO = 7;

export interface DatosPlan {
  capitalCentavos: number;
  cuotas: number;
  frecuencia: Frecuencia;
  primerVencimiento: string;
  metodo: Metodo;
  /** In percent. */
  tasa: number;
}

export interface CuotaCalculada {
  numero: number;
  vencimiento: string;
  capitalCentavos: number;
  interesCentavos: number;
  importeCentavos: number;
}

export interface PlanCalculado {
  cuotas: CuotaCalculada[];
  /** Of the first one; the last takes what the rounding left. */
  cuotaCentavos: number;
  interesCentavos: number;
  totalCentavos: number;
  /** Nominal rate, effective rate and total financial cost: percent a year. */
  tna: number;
  tea: number;
  cft: number;
}

/** Never refuses: each kind of plan has its own limits, and checks them first. */
export function calcularPlan(datos: DatosPlan): PlanCalculado {
  const { frecuencia, primerVencimiento, metodo } = datos;
  const n = Math.max(1, Math.round(datos.cuotas));
  const capital = Math.max(0, Math.round(datos.capitalCentavos));
  const periodos = PERIODOS_POR_ANIO[frecuencia];
  const tasa = Math.max(0, datos.tasa);

  const partes =
    metodo === 'directo'
      ? partesDirectas(capital, n, Math.round(((capital * tasa) / 100) * (12 / periodos)))
      : partesFrancesas(capital, n, tasa / 100 / periodos);
  const cuotas = partes.map((parte, k) => ({
    numero: k + 1,
    vencimiento: sumarPeriodos(primerVencimiento, frecuencia, k),
    ...parte,
    importeCentavos: parte.capitalCentavos + parte.interesCentavos,
  }));

  const importes = cuotas.map((c) => c.importeCentavos);
  const totalCentavos = importes.reduce((total, importe) => total + importe, 0);
  const porPeriodo = metodo === 'directo' ? tasaPorPeriodo(capital, importes) : tasa / 100 / periodos;
  const tea = dosDecimales(((1 + porPeriodo) ** periodos - 1) * 100);
  return {
    cuotas,
    cuotaCentavos: importes[0] ?? 0,
    interesCentavos: totalCentavos - capital,
    totalCentavos,
    tna: dosDecimales(porPeriodo * periodos * 100),
    tea,
    cft: tea,
  };
}

type Parte = Pick<CuotaCalculada, 'capitalCentavos' | 'interesCentavos'>;

function partesDirectas(capital: number, n: number, interesCentavos: number): Parte[] {
  const cadaUna = Math.floor(capital / n);
  return Array.from({ length: n }, (_, k) => ({
    capitalCentavos: k < n - 1 ? cadaUna : capital - cadaUna * (n - 1),
    interesCentavos,
  }));
}

function partesFrancesas(capital: number, n: number, i: number): Parte[] {
  // A rate too small to show beside 1 would divide by zero: it is no interest.
  const cuota = Math.round(1 + i === 1 ? capital / n : (capital * i) / (1 - (1 + i) ** -n));
  let saldo = capital;
  return Array.from({ length: n }, (_, k) => {
    const interesCentavos = Math.round(saldo * i);
    const capitalCentavos = k < n - 1 ? Math.min(saldo, cuota - interesCentavos) : saldo;
    saldo -= capitalCentavos;
    return { capitalCentavos, interesCentavos };
  });
}

/** The rate of one period, as a fraction, at which these instalments repay the capital. Found by bisection. */
function tasaPorPeriodo(capital: number, importes: readonly number[]): number {
  const valorActual = (tasa: number) =>
    importes.reduce((total, importe, k) => total + importe / (1 + tasa) ** (k + 1), 0);
  if (valorActual(0) <= capital) return 0;
  let baja = 0;
  let alta = 1;
  while (valorActual(alta) > capital && alta < 100) alta *= 2;
  for (let vuelta = 0; vuelta < 200; vuelta++) {
    const media = (baja + alta) / 2;
    if (valorActual(media) > capital) baja = media;
    else alta = media;
  }
  return (baja + alta) / 2;
}

/** A month keeps the day, or takes its own last one: from 31 January, 28 February and then 31 March. */
export function sumarPeriodos(dia: string, frecuencia: Frecuencia, n: number): string {
  if (frecuencia !== 'mensual') return sumarDias(dia, n * (frecuencia === 'quincenal' ? 15 : 7));
  const fecha = new Date(`${dia}T00:00:00Z`);
  const delMes = fecha.getUTCDate();
  fecha.setUTCMonth(fecha.getUTCMonth() + n + 1, 0);
  fecha.setUTCDate(Math.min(delMes, fecha.getUTCDate()));
  return fecha.toISOString().slice(0, 10);
}

/** Simple interest on what is owed, at a rate in percent a day. */
export function calcularMora(saldoCentavos: number, tasaDiaria: number, dias: number): number {
  if (saldoCentavos <= 0 || tasaDiaria <= 0 || dias <= 0) return 0;
  return Math.round((saldoCentavos * tasaDiaria * dias) / 100);
}

interface CuotaPactada {
  vencimiento: string;
  importeCentavos: number;
  pagadoCentavos: number;
  /** Interest that a payoff waived. */
  quitaCentavos?: number;
  /** The day until which its late interest is settled. */
  moraDesde?: string | null;
}

export interface DeudaDeCuota {
  saldoCentavos: number;
  estado: 'pagada' | 'vencida' | 'parcial' | 'pendiente';
  diasAtraso: number;
  moraCentavos: number;
}

export function saldoDeCuota({ importeCentavos, pagadoCentavos, quitaCentavos = 0 }: CuotaPactada): number {
  return Math.max(0, importeCentavos - pagadoCentavos - quitaCentavos);
}

/** What settles the late interest, then the first instalment too, and so on to the last. */
export function saldosAcumulados(saldos: readonly number[], mora: number): number[] {
  let suma = mora;
  return [mora, ...saldos.map((saldo) => (suma += saldo))];
}

/** What an instalment of any plan owes on a day. `moraDiaria` is in percent. */
export function deudaDeCuota(cuota: CuotaPactada, moraDiaria: number, dia: string): DeudaDeCuota {
  const { vencimiento, pagadoCentavos, moraDesde } = cuota;
  const saldoCentavos = saldoDeCuota(cuota);
  if (saldoCentavos === 0) return { saldoCentavos, estado: 'pagada', diasAtraso: 0, moraCentavos: 0 };
  if (vencimiento >= dia) {
    const estado = pagadoCentavos > 0 ? 'parcial' : 'pendiente';
    return { saldoCentavos, estado, diasAtraso: 0, moraCentavos: 0 };
  }
  const desde = moraDesde && moraDesde > vencimiento ? moraDesde : vencimiento;
  return {
    saldoCentavos,
    estado: 'vencida',
    diasAtraso: diasEntreFechas(vencimiento, dia),
    moraCentavos: calcularMora(saldoCentavos, moraDiaria, diasEntreFechas(desde, dia)),
  };
}

/** As a request names it; whatever else it says is monthly. */
export function frecuenciaDe(valor: unknown): Frecuencia {
  return valor === 'quincenal' || valor === 'semanal' ? valor : 'mensual';
}

function dosDecimales(valor: number): number {
  return Math.round(valor * 100) / 100;
}
