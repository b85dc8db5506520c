/**
 * A clock of the example's own: inside `conReloj`, `new Date()` and `Date.now()` give the instant that was last set,
 * so that the system's operations live through past months. Afterwards the real one is back.
 */
export function conReloj<T>(f: (poner: (instante: number) => void) => T): T {
  const Real = globalThis.Date;
  let ahora = Real.now();
  globalThis.Date = new Proxy(Real, {
    construct: (real, partes, nuevo) =>
      Reflect.construct(real, partes.length === 0 ? [ahora] : partes, nuevo),
    get: (real, clave) => (clave === 'now' ? () => ahora : Reflect.get(real, clave)),
  });
  const devolver = () => {
    globalThis.Date = Real;
  };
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
