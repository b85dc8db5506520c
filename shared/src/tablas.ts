/** Whether a value from outside names an entry of the table; "constructor" and its like never do. */
export function esClaveDe<Tabla extends object>(tabla: Tabla, valor: unknown): valor is keyof Tabla & string {
  return typeof valor === 'string' && Object.hasOwn(tabla, valor);
}
