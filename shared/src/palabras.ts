import { normalizarBusqueda } from './formato.ts';

/** "1.1/2" is one and a half. */
const PALABRA = /[a-z]+|\d+\/\d+|\d+(?:[.,]\d+(?![\d/]))?/g;

/** What is compared of a name, however it was typed: "4X40" is "4 x 40", and "2.5" is "2,5". */
export const enPalabras = (escrito: unknown): string[] =>
  (normalizarBusqueda(escrito).match(PALABRA) ?? []).map((palabra) => palabra.replace('.', ','));

/** What people say and no name has to: "yerba de 500", "remera talle M". */
export const DE_PASO: ReadonlySet<string> = new Set(['de', 'del', 'talle']);

/** Those that have to be found. The last one may be the beginning of another: "crema de" is a dental one too. */
export const queNombran = (escritas: readonly string[]): string[] =>
  escritas.filter((palabra, i) => i === escritas.length - 1 || !DE_PASO.has(palabra));

/** What one of them may be called: "pincel" of "pinceles", "luz" of "luces". None for what isn't several. */
export function singularesDe(palabra: string): readonly string[] {
  if (!palabra.endsWith('s')) return [];
  const [una, sinE] = [palabra.slice(0, -1), palabra.slice(0, -2)];
  return una.endsWith('e') ? [una, sinE, sinE.replace(/c$/, 'z')] : [una];
}

/**
 * How far a name is from what was typed: 0 words of it are elsewhere, all are whole words of the name, and the name says
 * little else. Whoever searches gets the nearest first. `largo` is how much it counts for saying more.
 */
export function distancia(
  escritas: readonly string[],
  nombre: readonly string[],
  largo = nombre.length,
): number {
  // Each word of the name answers for one: "20 x 20" isn't "20 x 25".
  const quedan = [...nombre];
  let incompletas = 0;
  let ajenas = 0;
  for (const palabra of escritas) {
    const cual = quedan.indexOf(palabra);
    if (cual >= 0) quedan[cual] = '';
    else {
      incompletas++;
      const esta = nombre.some((suya) => suya.startsWith(palabra));
      if (!esta && !singularesDe(palabra).some((una) => nombre.includes(una))) ajenas++;
    }
  }
  const aMedias = !escritas.includes('x') && nombre.some((_, i) => esMitad(nombre, quedan, i));
  let enOrden = 0;
  for (const suya of nombre) if (suya.startsWith(escritas[enOrden] ?? ' ')) enOrden++;
  return ((ajenas * 100 + incompletas * 2 + Number(aMedias)) * 100 + largo) * 100 - enOrden;
}

/**
 * The 1,5 of "2 x 1,5" and the 1/2 of "2 1/2", asked for without the other: they say less than one that stands alone, and
 * more than a longer figure that begins so.
 */
const esMitad = (nombre: readonly string[], quedan: readonly string[], i: number) =>
  quedan[i] === '' &&
  esCifra(nombre[i]) &&
  ((nombre[i]?.includes('/') && esCifra(quedan[i - 1])) ||
    (nombre[i - 1] === 'x' && esCifra(quedan[i - 2])) ||
    (nombre[i + 1] === 'x' && esCifra(quedan[i + 2])));

const esCifra = (palabra = '') => /^\d/.test(palabra);

/** A colour's ending is that of what has it: "negra", "negros" and "Negro" are one. An article's isn't: a "gorra" is no "gorro". */
export const raizDeColor = (color: unknown): string =>
  limpio(color).replace(/([a-z]{3})[aeo]s?(?![a-z])/g, '$1');

/** Whether a colour is what was written of it: "azules" is "Azul marino", and so is "azul mar". */
export function esDeColor(escrito: string, color: string): boolean {
  const dicho = limpio(escrito);
  const suyo = limpio(color);
  if (dicho.length < 3) return dicho === suyo;
  return suyo.startsWith(dicho) || `${raizDeColor(suyo)} `.startsWith(`${raizDeColor(dicho)} `);
}

const limpio = (color: unknown) => normalizarBusqueda(color).trim();
