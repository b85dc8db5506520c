export function mostrar(texto: string): void {
  process.stdout.write(`${texto}\n`);
}

export function renglon(que: string, ...cifras: readonly string[]): string {
  return que.padEnd(54) + cifras.map((cifra) => cifra.padStart(10)).join('');
}

/** A line of the table, and how long the fastest took: what else runs on this PC only adds to it. */
export interface Medicion {
  que: string;
  cifras: readonly string[];
  tardo: number;
  nota?: string | undefined;
}

export const ms = (tiempo: number) => `${tiempo.toFixed(tiempo < 10 ? 2 : 0)} ms`;

export function mediana(tiempos: readonly number[]): number {
  return tiempos.toSorted((a, b) => a - b)[Math.floor(tiempos.length / 2)] ?? 0;
}
