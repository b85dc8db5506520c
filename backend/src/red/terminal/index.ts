/** A connected register: a PC that works on the main PC's data, and on a copy of them while it can't be reached. */
export { atender } from './atender.ts';
export { cajaConectadaGuardada } from './enlace.ts';
export { rutasConectarCaja } from './rutas.ts';
export { Terminal } from './terminal.ts';
