import { ErrorUsuario } from '#servidor/lib/nucleo/errores.ts';

/** Picks at random, the same way every time. With nothing to pick, the step is refused. */
export function eleccion(semilla: number): <T>(opciones: readonly T[]) => T {
  let estado = semilla | 0;
  // Mixes the whole state at each pick: neighbouring seeds have nothing in common.
  const azar = () => {
    estado = (estado + 0x6d2b79f5) | 0;
    let mezcla = Math.imul(estado ^ (estado >>> 15), estado | 1);
    mezcla ^= mezcla + Math.imul(mezcla ^ (mezcla >>> 7), mezcla | 61);
    return ((mezcla ^ (mezcla >>> 14)) >>> 0) / 2 ** 32;
  };
  return <T>(opciones: readonly T[]) => {
    const elegida = opciones[Math.floor(azar() * opciones.length)];
    if (elegida === undefined) throw new ErrorUsuario('No hay qué elegir.');
    return elegida;
  };
}
