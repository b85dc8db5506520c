/** How long a register waits, in milliseconds. For an answer, they count from the last byte that came. */
export const PLAZOS = {
  primeraRevision: 200,
  entreRevisiones: 5000,
  ping: 2500,
  reenvio: 8000,
  /** For what takes its time at the main PC: that is no sign of a cut line. */
  reenvioLargo: 120_000,
  /** A Mercado Pago charge: just over what the main PC waits for it, since a customer is waiting too. */
  reenvioDeCobro: 30_000,
  sesion: 5000,
  ventaPendiente: 15_000,
  /** For each piece of a copy. */
  copia: 30_000,
  entreCopias: 20_000,
  /** How long a person who asks for a check waits for the copy too. */
  alRevisar: 3000,
  /** After a screen's request found no connection, the next ones don't even try. */
  trasUnCorte: 3000,
};

export type Plazos = typeof PLAZOS;

export interface OpcionesTerminal {
  /** It checks the main PC only when it is asked to. */
  sinReloj?: boolean;
  plazos?: Partial<Plazos>;
}
