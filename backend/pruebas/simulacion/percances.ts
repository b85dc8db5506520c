import { type Intervenir, PORTAL } from '../suplente.ts';

/** What a bad line does to a call: it never arrives, or it is done and its answer is lost or garbled. */
export const PERCANCES: readonly Intervenir[] = [
  () => 'corte',
  () => ({ estado: 502 }),
  (_, pasar) => pasar().then(() => 'a medias'),
  (_, pasar) => pasar().then(() => PORTAL),
];
