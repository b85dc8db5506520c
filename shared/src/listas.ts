import { envaseDe, medidaQueTrae } from './compras.ts';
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
/** A number, perhaps, and behind an "x" another one that no measure follows. */
const POR_CUANTOS = new RegExp(
  String.raw`((?<![a-z\d])[\d.,/]+\s*)?(?<![a-z])x(?=\s*(\d{1,4})\b(?![.,]\d|\s*(?:${MEDIDAS})\b))`,
  'g',
);

interface Cuenta {
  cuantos: number;
  /** It follows a number: "4 x 40" is a measure, and "2,25 x 8" a pack. */
  trasNumero: boolean;
}

/** How many may come, by those words. What stands in the shop's own name for the article, "Té x 25", counts nothing. */
function cuentasDe(escrito: string, nombrePropio = ''): Cuenta[] {
  const cuentas = Array.from(
    normalizarBusqueda(escrito).matchAll(POR_CUANTOS),
    ([, numero, cuantos]): Cuenta => ({ cuantos: Number(cuantos), trasNumero: numero !== undefined }),
  );
  if (!nombrePropio) return cuentas;
  for (const propia of cuentasDe(nombrePropio)) {
    const lugar = cuentas.findIndex((cuenta) => cuenta.cuantos === propia.cuantos);
    if (lugar !== -1) cuentas.splice(lugar, 1);
  }
  return cuentas;
}

/** "Caja x 12" brings 12. "X 1,5 L", "X 5 KILOS" and "6 X 110" tell how big one is, as far as words can say. */
export function multiplicadorSugerido(descripcion: string, nombrePropio = ''): number {
  const { cuantos = 1 } = cuentasDe(descripcion, nombrePropio).find((cuenta) => !cuenta.trasNumero) ?? {};
  return cuantos >= 2 && cuantos <= 200 ? cuantos : 1;
}

/** What is certain without an article to hold it against, "Caja x 12", and else what somebody has to tell: "2,25 x 8". */
export function cuantosVienen(descripcion: string): { seguro: number; quizas: number | null } {
  const seguro = multiplicadorSugerido(envaseDe(descripcion));
  const { cuantos = 1 } = cuentasDe(descripcion).at(-1) ?? {};
  return { seguro, quizas: seguro === 1 && cuantos > 1 ? cuantos : null };
}

/**
 * How much of that article a supplier's row brings: so many in a box, or so many metres or kilos. Of all that its words
 * may mean, what makes one cost the nearest to what it does by now.
 */
export function cuantoTrae(
  { descripcion, costoCentavos }: { descripcion: string; costoCentavos: number },
  articulo: { nombre: string; unidad: Unidad; costoCentavos: number; precioCentavos: number },
): number {
  const { unidad } = articulo;
  // Of what is sold loose, "Cable x 100" is the roll in the shop's name too.
  const nombre = unidad === 'u' ? articulo.nombre : '';
  const medida = medidaQueTrae(descripcion, unidad);
  const vale = articulo.costoCentavos || articulo.precioCentavos;
  if (!vale || !costoCentavos) return medida === 1 ? multiplicadorSugerido(descripcion, nombre) : medida;
  const cuentas = cuentasDe(descripcion, nombre).map(({ cuantos }) => cuantos || 1);
  const lejos = (cuantos: number) => Math.abs(Math.log(costoCentavos / cuantos / vale));
  return [medida, ...cuentas].reduce((mejor, otro) => (lejos(otro) < lejos(mejor) ? otro : mejor), 1);
}

/** What becomes of a supplier's article that the shop hasn't tied to one of its own. */
export function destinoDe(grupo: {
  existente: string | null;
  parecido: string | null;
  costoCentavos: number;
}): 'se_une' | 'sin_precio' | 'se_parece' | 'se_crea' {
  if (grupo.existente !== null) return 'se_une';
  if (grupo.costoCentavos === 0) return 'sin_precio';
  return grupo.parecido === null ? 'se_crea' : 'se_parece';
}

/** More than double or less than half: a box taken for a unit, most likely. */
export const esCostoDudoso = (actual: number, nuevo: number) =>
  actual > 0 && (nuevo > actual * 2 || nuevo < actual / 2);

/** What stands under "EAN" may be anything. */
export const esCodigoDeBarras = (codigo: string | null): codigo is string => /^\d{8,14}$/.test(codigo ?? '');
