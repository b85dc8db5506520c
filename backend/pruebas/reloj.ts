/** From now on `new Date()` and `Date.now()` give what `ahora` makes of the real instant. Gives the way back. */
export function cambiarReloj(ahora: (real: number) => number): () => void {
  const Real = globalThis.Date;
  const leer = () => ahora(Real.now());
  globalThis.Date = new Proxy(Real, {
    construct: (real, partes, nuevo) =>
      Reflect.construct(real, partes.length === 0 ? [leer()] : partes, nuevo),
    get: (real, clave) => (clave === 'now' ? leer : Reflect.get(real, clave)),
  });
  return () => {
    globalThis.Date = Real;
  };
}
