import { medidaQueTrae } from './compras.ts';
import { normalizarBusqueda } from './formato.ts';
import type { Unidad } from './productos.ts';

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
const POR_CUANTOS = new RegExp(String.raw`\bx\s*(\d{1,3})\b(?![.,]\d|\s*(?:${MEDIDAS})\b)`, 'g');

const cuentasDe = (escrito: string) =>
  Array.from(normalizarBusqueda(escrito).matchAll(POR_CUANTOS), ([, cuantos]) => Number(cuantos));

/**
 * "Caja x 12" brings 12. "X 1,5 L" and "X 5 KILOS" tell how big one is, not how many come; so does a count that stands
 * in the shop's own name for the article, "Tornillo 4 x 50" or "Té x 25".
 */
export function multiplicadorSugerido(descripcion: string, nombrePropio = ''): number {
  const cuentas = cuentasDe(descripcion);
  for (const propia of cuentasDe(nombrePropio)) {
    if (cuentas.includes(propia)) cuentas.splice(cuentas.indexOf(propia), 1);
  }
  const [cuantos = 1] = cuentas;
  return cuantos >= 2 && cuantos <= 200 ? cuantos : 1;
}

/** How much of that article a supplier's row seems to bring: so many in a box, or so many metres or kilos. */
export function cuantoTrae(
  descripcion: string,
  { nombre, unidad }: { nombre: string; unidad: Unidad },
): number {
  // Of what is sold loose, "Cable x 100" is the roll in the shop's name too.
  const cuantos = multiplicadorSugerido(descripcion, unidad === 'u' ? nombre : '');
  return cuantos === 1 ? medidaQueTrae(descripcion, unidad) : cuantos;
}

/** More than double or less than half: a box taken for a unit, most likely. */
export const esCostoDudoso = (actual: number, nuevo: number) =>
  actual > 0 && (nuevo > actual * 2 || nuevo < actual / 2);

/** What stands under "EAN" may be anything. */
export const esCodigoDeBarras = (codigo: string | null): codigo is string => /^\d{8,14}$/.test(codigo ?? '');
