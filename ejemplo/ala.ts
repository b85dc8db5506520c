import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Tienda } from './tienda.ts';

/** What a wing brings to the life of an example business. */
export interface Ala {
  /** Before the first day, once the shop has its people, its goods and its customers. */
  preparar?(t: Tienda): void;
  alAbrir?(t: Tienda): void;
  sucesos: readonly Suceso[];
  /** Once, as the last day stops, for what a visitor should find under way. The till may be closed by then. */
  enElPresente?(t: Tienda): void;
  /** The register at which somebody who walks in pays; null is the main PC. */
  dondeSeVende?(t: Tienda): number | null;
  /** The fields that it sets in a sale that is about to be charged, whoever put that sale together. */
  enLaVenta?(t: Tienda, entrada: Campos): Campos;
  /** Not on the last day, if the example ends in the middle of it. */
  alCerrar?(t: Tienda): void;
  /** After the last day, for what has to wait and so can't be done inside one. It sets the clock as it needs. */
  alTerminar?(t: Tienda, ponerReloj: (instante: number) => void): Promise<void>;
}

/** What happens in a day besides selling. */
export interface Suceso {
  hacer: (t: Tienda) => void;
  /** How often: on an average day, for each sale, */
  porDia?: number;
  porVenta?: number;
  /** or for each sale on credit. */
  porFiado?: number;
  /** Only in shops that have it. */
  si?: Funcion;
}
