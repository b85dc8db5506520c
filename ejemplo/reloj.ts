import { cambiarReloj } from '#pruebas/reloj.ts';

/** The afternoon that the tests' examples end in. */
export const VIERNES = new Date(2026, 11, 18, 14, 30);

/**
 * A clock of the example's own: inside `conReloj`, `new Date()` and `Date.now()` give the instant that was last set,
 * so that the system's operations live through past months. Afterwards the real one is back.
 */
export function conReloj<T>(f: (poner: (instante: number) => void) => T): T {
  let ahora = Date.now();
  const devolver = cambiarReloj(() => ahora);
  let resultado: T | undefined;
  try {
    return (resultado = f((instante) => {
      ahora = instante;
    }));
  } finally {
    if (resultado instanceof Promise) resultado.then(devolver, devolver);
    else devolver();
  }
}
