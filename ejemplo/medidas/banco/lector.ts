import { fork } from 'node:child_process';
import { once } from 'node:events';
import type { Acceso } from './http.ts';
import type { Orden } from './lectorAparte.ts';

/** Somebody who scans without a pause, from another process: no job can stop the clock of their wait. */
export interface Lector {
  /** Resolves once the scans are coming. */
  empezar(): Promise<unknown>;
  /** Gives the longest wait since the start. */
  parar(): Promise<number>;
  apagar(): void;
}

export async function encenderLector(acceso: Acceso, codigos: readonly string[]): Promise<Lector> {
  const proceso = fork(new URL('./lectorAparte.ts', import.meta.url), { execArgv: ['--import', 'tsx'] });
  const cortado = new AbortController();
  proceso.once('exit', () => cortado.abort('El lector se cortó'));
  const respuesta = async (): Promise<number> => {
    const [espera] = await once(proceso, 'message', { signal: cortado.signal });
    return espera;
  };
  const ordenar = (orden: Orden) => {
    proceso.send(orden);
    return respuesta();
  };
  await respuesta();
  await ordenar({ acceso, codigos });
  return { empezar: () => ordenar('empezar'), parar: () => ordenar('parar'), apagar: () => proceso.kill() };
}
