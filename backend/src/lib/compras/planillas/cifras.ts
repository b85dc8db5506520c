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
  const indicios = columnas.map(({ indice }) => ({ indice, suyo: new Indicio() }));
  for (let i = filaEncabezado + 1; i < filas.length; i++) {
    for (const { indice, suyo } of indicios) {
      const celda = filas[i]?.[indice];
      if (typeof celda === 'string') suyo.mirar(celda);
    }
    yield;
  }

  const [suyo = ',', otro] = new Set(indicios.flatMap((indicio) => indicio.suyo.decidido ?? []));
  const deLaHoja = otro ? ',' : suyo;
  const decimales = new Map<number, Decimal>();
  const dudas: Duda[] = [];
  columnas.forEach(({ indice, deDinero }, i) => {
    const { decidido, ejemplo } = indicios[i]?.suyo ?? new Indicio();
    const elegido = campos(elegidos)[indice];
    // No price has thousandths; a kilo has, and is written as the other columns are.
    const habitual = deDinero ? (ejemplo?.includes(',') ? '.' : ',') : deLaHoja;
    const decimal = decidido ?? (elegido === ',' || elegido === '.' ? elegido : habitual);
    decimales.set(indice, decimal);
    if (!decidido && ejemplo) dudas.push({ indice, ejemplo, decimal });
  });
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

/** What the texts of one column say about its decimals. */
class Indicio {
  private readonly seguros = new Set<Decimal>();
  /** How many decimals stand after each sign, where that is certain: "2", and "0" too where they may end in zero. */
  private readonly colas: Record<Decimal, Set<string>> = { ',': new Set(), '.': new Set() };
  private readonly ambiguas = new Map<Decimal, string>();
  private hayFinalEnCero = false;

  mirar(escrito: string): void {
    const cifra = limpiar(escrito);
    const ultimo = Math.max(cifra.lastIndexOf(','), cifra.lastIndexOf('.'));
    const signo = cifra[ultimo];
    if ((signo !== ',' && signo !== '.') || !/^-?[\d.,]+$/.test(cifra)) return;
    const cola = cifra.slice(ultimo + 1);
    if (AMBIGUA.test(cifra)) {
      if (!this.ambiguas.has(signo)) this.ambiguas.set(signo, cifra);
      this.hayFinalEnCero ||= cola.endsWith('0');
      return;
    }
    const otro = signo === ',' ? '.' : ',';
    // 1.234.567 has no decimals: its signs are thousands.
    if (cifra.indexOf(signo) < ultimo) this.seguros.add(otro);
    else {
      this.seguros.add(signo);
      this.colas[signo].add(cola.endsWith('0') ? `${cola.length}0` : String(cola.length));
    }
  }

  get ejemplo(): string | undefined {
    return this.ambiguas.values().next().value;
  }

  /** Nothing when the column speaks with two voices, or with none. */
  get decidido(): Decimal | undefined {
    const [decimal, otro] = this.seguros;
    if (!decimal || otro) return undefined;
    return this.ambiguas.has(decimal) && !this.admiteMilesimos(decimal) ? undefined : decimal;
  }

  /** Whoever writes 850.50 writes 1500.00 and never 1.500: among such values, that is a thousand and a half. */
  private admiteMilesimos(decimal: Decimal): boolean {
    const colas = [...this.colas[decimal]];
    if (colas.every((cola) => cola.startsWith('3'))) return true;
    return !this.hayFinalEnCero && !colas.some((cola) => cola.endsWith('0'));
  }
}
