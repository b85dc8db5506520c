import { ErrorUsuario } from '../src/lib/errores.ts';

/** Picks at random, the same way every time. With nothing to pick, the step is refused. */
export function eleccion(semilla: number): <T>(opciones: readonly T[]) => T {
  let estado = semilla;
  return <T>(opciones: readonly T[]) => {
    estado = (estado * 1_664_525 + 1_013_904_223) % 2 ** 32;
    const elegida = opciones[Math.floor((estado / 2 ** 32) * opciones.length)];
    if (elegida === undefined) throw new ErrorUsuario('No hay qué elegir.');
    return elegida;
  };
}
