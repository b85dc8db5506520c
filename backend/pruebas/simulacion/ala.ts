import type { Base } from '#servidor/db/conexion.ts';
import type { Sql } from '#servidor/db/sql.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import type { Uno } from './elegir.ts';

/** What a wing brings to the simulation. */
export interface Ala {
  /** Its settings, before the first step. */
  preparar?(db: Base): void;
  /**
   * For what it keeps outside the database and compares with it, such as the tax agency's books: called when a copy
   * is made, it gives what sets that back when the copy is restored.
   */
  recordarAfuera?(db: Base): () => void;
  pasos: readonly Paso[];
  enLaVenta?: EnLaVenta;
  /**
   * What shelves, drawers and customers have, without the history of how it came to be: a thing that is done and
   * taken back leaves it as it was. Each query gives an `id` and `cuanto`; a 0 is the same as no row.
   */
  hay?: Readonly<Record<string, Sql>>;
  /** What must hold at any moment, whatever people did, each with what finds the rows that contradict it. */
  invariantes?: Readonly<Record<string, Sql | ((db: Base) => unknown[])>>;
  /** What must hold after the last step, once the work that was left waiting has been done: each does it, and looks. */
  alFinal?: Readonly<Record<string, (db: Base) => Promise<unknown[]>>>;
}

/** Something that people do. The system may refuse it, as long as it leaves nothing written. */
export interface Paso {
  nombre: string;
  /** How often, compared with the steps of all wings. */
  peso: number;
  /** The next step waits for one that gives a promise. */
  hacer(tienda: Tienda): unknown;
}

/** What any sale may get from a wing. Weights compare with those of the other wings' lines and payments. */
export interface EnLaVenta {
  renglones?: readonly { peso: number; elegir(tienda: Tienda): Campos }[];
  /** Set over the lines and the fields that the wings below chose, before the sale is priced. */
  campos?(tienda: Tienda, entrada: Campos): Campos;
  /** Without their amount. */
  pagos?: readonly {
    peso: number;
    si?(entrada: Campos): boolean;
    elegir(tienda: Tienda, entrada: Campos): Campos;
  }[];
}

/** The shop, as a step finds it. */
export interface Tienda {
  db: Base;
  uno: Uno;
  /** Any sale, with something of every wing. Now and then it is made without connection, unless said. */
  vender(opciones?: { sinConexion: boolean }): void;
  /** Every wing's `recordarAfuera` as one. */
  recordarAfuera(): () => void;
  /** Sets the shop's clock forward for good. */
  pasarDias(dias: number): void;
  /** What could be done can be taken back, and then everything is as it was. */
  idaYVuelta(ida: () => unknown, vuelta: () => unknown): void;
}
