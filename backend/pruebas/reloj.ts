/**
 * From now on `new Date()` and `Date.now()` give what `ahora` makes of the real instant. Gives the way back. Pages are
 * given its source: it needs nothing from outside, nor what a compiler wraps around arrow functions to keep their names.
 */
export function cambiarReloj(ahora: (real: number) => number): () => void {
  const Real = globalThis.Date;
  const suyo = {
    now() {
      return ahora(Real.now());
    },
  };
  const movido: DateConstructor = new Proxy(Real, {
    construct(real, partes, nuevo) {
      return Reflect.construct(real, partes.length === 0 ? [suyo.now()] : partes, nuevo);
    },
    get(real, clave) {
      return Reflect.get(clave === 'now' ? suyo : real, clave);
    },
    // A clock that is made of this one keeps its own marks.
    set(real, clave, valor, quien) {
      const deQuien = quien !== movido ? quien : clave === 'now' ? suyo : real;
      return Reflect.set(real, clave, valor, deQuien);
    },
  });
  globalThis.Date = movido;
  return () => {
    globalThis.Date = Real;
  };
}
