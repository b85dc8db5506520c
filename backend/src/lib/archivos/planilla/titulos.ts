import type { Fila } from './grilla.ts';

/** How many of the titles that somebody looks for stand in the first rows of a sheet; 0 when they aren't there. */
export type ContarTitulos = (primeras: readonly Fila[]) => number;

/** Titles may stand under a letterhead, which is never longer. */
export const FILAS_DE_TITULOS = 15;
