import { normalizarBusqueda } from './formato.ts';

/** "1.1/2" is one and a half. */
const PALABRA = /[a-z]+|\d+\/\d+|\d+(?:[.,]\d+(?![\d/]))?/g;

/** What is compared of a name, however it was typed: "4X40" is "4 x 40", and "2.5" is "2,5". */
export const enPalabras = (escrito: unknown): string[] =>
  (normalizarBusqueda(escrito).match(PALABRA) ?? []).map((palabra) => palabra.replace('.', ','));

/**
 * How far a name is from what was typed: 0 words of it are elsewhere, all are whole words of the name, and the name says
 * little else. Whoever searches gets the nearest first.
 */
export function distancia(escritas: readonly string[], nombre: readonly string[]): number {
  // Each word of the name answers for one: "20 x 20" isn't "20 x 25".
  const quedan = [...nombre];
  let incompletas = 0;
  let ajenas = 0;
  for (const palabra of escritas) {
    const cual = quedan.indexOf(palabra);
    if (cual >= 0) quedan[cual] = '';
    else {
      incompletas++;
      if (!nombre.some((suya) => suya.startsWith(palabra))) ajenas++;
    }
  }
  let enOrden = 0;
  for (const suya of nombre) if (suya.startsWith(escritas[enOrden] ?? ' ')) enOrden++;
  return ((ajenas * 100 + incompletas) * 100 + nombre.length) * 100 - enOrden;
}

/** A colour's ending is that of what has it: "negra", "negros" and "Negro" are one. An article's isn't: a "gorra" is no "gorro". */
export const raizDeColor = (color: unknown): string =>
  limpio(color).replace(/(?<=[a-z]{3})[aeo]s?(?![a-z])/g, '');

/** Whether a colour is what was written of it: "azules" is "Azul marino", and so is "azul mar". */
export function esDeColor(escrito: string, color: string): boolean {
  const dicho = limpio(escrito);
  const suyo = limpio(color);
  if (dicho.length < 3) return dicho === suyo;
  return suyo.startsWith(dicho) || `${raizDeColor(suyo)} `.startsWith(`${raizDeColor(dicho)} `);
}

const limpio = (color: unknown) => normalizarBusqueda(color).trim();
