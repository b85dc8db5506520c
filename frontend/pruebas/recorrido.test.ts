/*
 * Holds the checks that belong to no single screen. The walks in the browser give back what was
 * wrong as lines of text, so they pass on an empty list and a failure shows the lines themselves.
 */
import { readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { servidorDePrueba } from '#pruebas/servidor.ts';
import { TODOS_LOS_MODULOS } from '#shared/funciones.ts';
import { RUBROS_DISPONIBLES } from '#shared/rubros.ts';
import { CARPETA_PANTALLA } from '../construir.ts';
import { comercioConPantallas } from './puesto.ts';
import { negocio, recorrer } from './recorrido.ts';
import { loQueNoCumple } from './rubro.ts';

test('the screens of every type of business are tried', () => {
  const archivos = RUBROS_DISPONIBLES.map((rubro) => `${rubro}.test.ts`);
  // Both sides are sorted, so only the names count: a type of business without its test fails, and
  // so does a test without its type.
  expect(readdirSync(`${import.meta.dirname}/rubros`).sort()).toEqual(archivos.sort());
});

test('the forms of a new PC, and those of the way in, keep the rules too', async () => {
  const nuevo = await servidorDePrueba({ carpetaPantalla: CARPETA_PANTALLA });
  const configurado = await comercioConPantallas();
  const vistos = new Set<string>();
  for (const servidor of [nuevo, configurado])
    expect(await loQueNoCumple(servidor, servidor.nadie, vistos)).toEqual([]);
});

test('whoever may do everything but sell finds nothing in the menu that refuses them', async () => {
  const { servidor, dueno, empleado } = await negocio('distribuidora');
  const permisos = Object.fromEntries(TODOS_LOS_MODULOS.map((m) => [m, 'editar']));
  // `ventas` comes after the spread, so it overrides the 'editar' it got there.
  await dueno.patch(`/usuarios/${empleado.id}`, { permisos: { ...permisos, ventas: 'nada' } });
  expect((await recorrer(servidor, empleado)).mal).toEqual([]);
});
