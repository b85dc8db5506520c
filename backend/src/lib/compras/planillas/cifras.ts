import { leerNumero } from '#shared/formato.ts';
import type { Celda } from '../../archivos/planilla/index.ts';
import { campos } from '../../nucleo/entrada.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { ES_DE_100_GRAMOS, type HojaConTitulos } from './columnas.ts';

/** Amounts written as text: in Argentina 1.234,50 and in many programs 1,234.50, so that 1.234 may be either. */

/** What stands before the decimals of a column. */
export type Decimal = ',' | '.';

/** A column that doesn't say how it writes its decimals. The review asks. */
export interface Duda {
  indice: number;
  /** As it is written: "1.234". */
  ejemplo: string;
  decimal: Decimal;
}

/** The shop's costs have VAT. Those of a supplier or an old program may lack it: by how much they are multiplied. */
export const porElIva = (sumarIva: boolean) => (sumarIva ? 1.21 : 1);

export interface Cifras {
  leer(indice: number, celda: Celda): number;
  /** The columns that say what 100 grams cost: a kilo's price is read. */
  porKilo: ReadonlySet<number>;
  dudas: Duda[];
}

/** `elegidos` is what the person answered, by column: {3: "."}. `deDinero` says whether a column holds money. */
export function* leerCifras(
  { filas, filaEncabezado, titulos }: HojaConTitulos,
  columnas: readonly { indice: number; deDinero: boolean }[],
  elegidos: unknown,
): Trabajo<Cifras> {
  const escritas = columnas.map((columna) => ({ ...columna, formas: new Map<string, string>() }));
  for (let i = filaEncabezado + 1; i < filas.length; i++) {
    for (const { indice, formas } of escritas) {
      const celda = filas[i]?.[indice];
      const cifra = typeof celda === 'string' ? limpiar(celda) : '';
      const forma = cifra.replace(/[1-9]/g, '9');
      if (/^-?\d*([.,]\d+)+$/.test(cifra) && !formas.has(forma)) formas.set(forma, cifra);
    }
    yield;
  }

  const leidas = escritas.map((columna) => ({
    ...columna,
    decidido: decimalSegun([...columna.formas.keys()]),
  }));
  const [suyo = ',', otro] = new Set(leidas.flatMap(({ decidido }) => decidido ?? []));
  const deLaHoja = otro ? ',' : suyo;
  const decimales = new Map<number, Decimal>();
  const dudas: Duda[] = [];
  for (const { indice, deDinero, formas, decidido } of leidas) {
    const ejemplo = [...formas.values()].find((cifra) => AMBIGUA.test(cifra));
    const elegido = campos(elegidos)[indice];
    // No price has thousandths; a kilo has, and is written as the other columns are.
    const habitual = deDinero ? (ejemplo?.includes(',') ? '.' : ',') : deLaHoja;
    const decimal = decidido ?? (elegido === ',' || elegido === '.' ? elegido : habitual);
    decimales.set(indice, decimal);
    if (!decidido && ejemplo) dudas.push({ indice, ejemplo, decimal });
  }
  const sonDe100 = columnas.filter((c) => c.deDinero && ES_DE_100_GRAMOS.test(titulos[c.indice] ?? ''));
  const porKilo = new Set(sonDe100.map((c) => c.indice));
  const veces = (indice: number) => (porKilo.has(indice) ? 10 : 1);
  return { dudas, porKilo, leer: (i, celda) => leerCifra(celda, decimales.get(i) ?? ',') * veces(i) };
}

function limpiar(escrito: string): string {
  const cifra = escrito.slice(0, 60).replace(/[$\s]/g, '');
  return cifra.endsWith('-') ? sinRaya(cifra) : cifra;
}

/** "1.350.-" and "1.350,-" have no centavos, so that what stands before the thousands is known as well: 1.350,00. */
function sinRaya(cifra: string): string {
  const pesos = cifra.replace(/[.,]-+$/, '');
  return pesos !== cifra && AMBIGUA.test(pesos) ? `${pesos}${pesos.includes('.') ? ',' : '.'}00` : pesos;
}

/** One sign, and three digits after it. */
const AMBIGUA = /^-?[1-9]\d{0,2}[.,]\d{3}$/;

function leerCifra(celda: Celda, decimal: Decimal): number {
  if (typeof celda !== 'string') return leerNumero(celda);
  const cifra = limpiar(celda);
  if (!/^-?\d+[.,]\d{3}$/.test(cifra)) return leerNumero(cifra);
  const esDecimal = !AMBIGUA.test(cifra) || cifra.includes(decimal);
  return Number(cifra.replace(/[.,]/, esDecimal ? '.' : ''));
}

/**
 * What a column's figures say about its decimals, each written with 9 for whatever isn't 0: "990.90". Nothing when they
 * speak with two voices, or with none.
 */
function decimalSegun(formas: readonly string[]): Decimal | undefined {
  const ambiguas = formas.filter((forma) => AMBIGUA.test(forma));
  const claras = formas.filter((forma) => !AMBIGUA.test(forma));
  const [decimal, otro] = new Set(claras.map(decimalDe));
  if (!decimal || otro) return undefined;
  if (!ambiguas.some((forma) => forma.includes(decimal))) return decimal;
  // Whoever writes 850.50 writes 1500.00 and never 1.500: among such values, that is a thousand and a half.
  const colas = claras.flatMap((forma) => forma.split(decimal)[1] ?? []);
  const cortaCeros = ![...ambiguas, ...colas].some((cola) => cola.endsWith('0'));
  return cortaCeros || colas.every((cola) => cola.length === 3) ? decimal : undefined;
}

function decimalDe(forma: string): Decimal {
  const esComa = /,\d*$/.test(forma);
  // 1.234.567 has no decimals: its signs are thousands.
  const sonMiles = forma.split(esComa ? ',' : '.').length > 2;
  return esComa === sonMiles ? '.' : ',';
}
