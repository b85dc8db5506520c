import { normalizarBusqueda } from './formato.ts';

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

/** Of weight, volume, length and power, in every way that suppliers spell them. */
const MEDIDAS = 'g|grs?|grm|gramos|kgs?|kilos?|ml|cc|cm3|l|lts?|litros?|cm|mm|m2?|mts?|metros?|w|v';
const POR_CUANTOS = new RegExp(String.raw`\bx\s*(\d{1,3})\b(?![.,]\d|\s*(?:${MEDIDAS})\b)`);

/** "Caja x 12" brings 12. "X 1,5 L" and "X 5 KILOS" tell how big one is, not how many come. */
export function multiplicadorSugerido(descripcion: string): number {
  const cuantos = Number(POR_CUANTOS.exec(normalizarBusqueda(descripcion))?.[1]);
  return cuantos >= 2 && cuantos <= 200 ? cuantos : 1;
}

/** More than double or less than half: a box taken for a unit, most likely. */
export const esCostoDudoso = (actual: number, nuevo: number) =>
  actual > 0 && (nuevo > actual * 2 || nuevo < actual / 2);
