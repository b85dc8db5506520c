/** Chance that repeats itself: the same seed gives the same business. */
export interface Azar {
  /** From 0 to 1, never 1. */
  numero(): number;
  /** A whole number; both ends count. */
  entre(desde: number, hasta: number): number;
  /** Whether something of this probability happens. */
  pasa(probabilidad: number): boolean;
  elegir<T>(opciones: readonly T[]): T;
  /** By weight: {efectivo: 6, debito: 3}. */
  segun<T extends string>(pesos: Readonly<Partial<Record<T, number>>>): T;
  /** Around 0, rarely beyond 2. */
  campana(): number;
}

export function crearAzar(semilla: number): Azar {
  let estado = semilla >>> 0;
  // Mulberry32: 32 bits of state are plenty for a shop.
  const numero = () => {
    estado = (estado + 0x6d2b79f5) >>> 0;
    let t = Math.imul(estado ^ (estado >>> 15), estado | 1);
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61);
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
  const entre = (desde: number, hasta: number) => desde + Math.floor(numero() * (hasta - desde + 1));
  const elegir = <T>(opciones: readonly T[]): T => {
    const elegida = opciones[Math.floor(numero() * opciones.length)];
    if (elegida === undefined) throw new Error('No hay de dónde elegir');
    return elegida;
  };
  return {
    numero,
    entre,
    elegir,
    pasa: (probabilidad) => numero() < probabilidad,
    segun<T extends string>(pesos: Readonly<Partial<Record<T, number>>>): T {
      const opciones = Object.entries<number | undefined>(pesos) as [T, number][];
      let queda = numero() * opciones.reduce((total, [, peso]) => total + peso, 0);
      for (const [opcion, peso] of opciones) if ((queda -= peso) < 0) return opcion;
      return elegir(opciones)[0];
    },
    campana: () => (numero() + numero() + numero() + numero() - 2) * Math.sqrt(3),
  };
}
