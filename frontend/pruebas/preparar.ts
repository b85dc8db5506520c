import { construirPantallas } from '../construir.ts';

/** The browser tests use the screens as they ship. */
export const setup = construirPantallas;
