/** What the suppliers' price lists and the files that people import mean to the service and the screens alike. */

/** Of the shop's units in one of the supplier's. */
export const MULTIPLICADOR_MAXIMO = 10_000;

/** Rows of a list that become products in one step. */
export const MAXIMO_A_CREAR = 2000;

/** Photos that one review gathers. */
export const MAXIMO_ARCHIVOS_ARTICULOS = 10;
export const MAXIMO_ARCHIVOS_CUADERNO = 10;

/** One offer alone is cheaper than nothing; among equals, the first is marked. */
export function marcarMasBarato<Opcion extends { costoCentavos: number }>(
  opciones: readonly Opcion[],
): (Opcion & { masBarato: boolean })[] {
  const menor = Math.min(...opciones.map((opcion) => opcion.costoCentavos));
  const elegida = opciones.length > 1 ? opciones.findIndex((opcion) => opcion.costoCentavos === menor) : -1;
  return opciones.map((opcion, i) => ({ ...opcion, masBarato: i === elegida }));
}
