import { expect, test } from 'vitest';
import { TODOS_LOS_MODULOS } from '#shared/funciones.ts';
import { COMERCIOS, negocio, recorrer, recorrerNegocio } from './recorrido.ts';

test.each(COMERCIOS)('%s: everything in the menu opens, for the owner and for an employee', recorrerNegocio);

test('whoever may do everything but sell finds nothing in the menu that refuses them', async () => {
  const { servidor, dueno, empleado } = await negocio('distribuidora');
  const permisos = Object.fromEntries(TODOS_LOS_MODULOS.map((m) => [m, 'editar']));
  await dueno.patch(`/usuarios/${empleado.id}`, { permisos: { ...permisos, ventas: 'nada' } });
  expect((await recorrer(servidor, empleado)).mal).toEqual([]);
});
