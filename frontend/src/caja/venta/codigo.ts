/** What the bars at the foot of a ticket say. The letter and the length keep it apart from articles and vouchers. */
export const codigoDeVenta = (ventaId: number) => `V${String(ventaId).padStart(10, '0')}`;

/** The sale whose ticket was scanned, for `/ventas/<id>`; null for any other code. */
export function ventaDelCodigo(codigo: string): number | null {
  // With Caps Lock on, a reader types its letters in lower case.
  return Number(/^V(\d{10})$/i.exec(codigo.trim())?.[1]) || null;
}
