/*
 * Walks each business in TALLERES in a test of its own.
 */
import { test } from 'vitest';
import { recorrerNegocio, TALLERES } from './recorrido.ts';

test.each(TALLERES)('%s: everything in the menu opens, for the owner and for an employee', recorrerNegocio);
