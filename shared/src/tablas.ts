/** Whether a value from outside names an entry of the table; "constructor" and its like never do. */
export function esClaveDe<Tabla extends object>(tabla: Tabla, valor: unknown): valor is keyof Tabla & string {
  return typeof valor === 'string' && Object.hasOwn(tabla, valor);
}

/** Rows by their key, each group in the order in which they came: one query serves a whole list. */
export function agruparPor<Fila, Clave>(
  filas: Iterable<Fila>,
  claveDe: (fila: Fila) => Clave,
): Map<Clave, Fila[]> {
  const grupos = new Map<Clave, Fila[]>();
  for (const fila of filas) {
    const clave = claveDe(fila);
    const grupo = grupos.get(clave);
    if (grupo) grupo.push(fila);
    else grupos.set(clave, [fila]);
  }
  return grupos;
}

export function sumarPor<Fila>(filas: readonly Fila[], cuantoDe: (fila: Fila) => number): number {
  return filas.reduce((total, fila) => total + cuantoDe(fila), 0);
}

export type Campos = Readonly<Record<string, unknown>>;

/** The fields of an object; of anything else, none. */
export function campos(valor: unknown): Campos {
  return esRegistro(valor) ? valor : {};
}

export function esRegistro(valor: unknown): valor is Campos {
  return typeof valor === 'object' && valor !== null && !Array.isArray(valor);
}
