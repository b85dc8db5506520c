/*
 * Takes one promotion through its life over HTTP: created, changed, paused, restored by an undo
 * and downloaded. The owner writes while an employee who may only view products reads the results
 * back and is refused each write. The last step switches the feature off, so it has to stay at the
 * end.
 */
import { expect, test } from 'vitest';
import { comercioDePrueba } from '#pruebas/servidor.ts';

test('promotions are made, changed, paused and downloaded from the screens', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  const cajero = await empleado({ productos: 'ver' });
  const { cuerpo: pan } = await dueno.post('/productos', { nombre: 'Pan', precioCentavos: 1000 });
  const datos = { nombre: '2x1', tipo: 'nxm', lleva: 2, paga: 1, productos: [{ productoId: pan.id }] };

  const alta = await dueno.post('/promociones', datos);
  expect([alta.estado, alta.cambio]).toEqual([201, expect.any(String)]);
  const camino = `/promociones/${alta.cuerpo.id}`;
  const cambiada = await dueno.put(camino, { ...datos, nombre: '3x2', lleva: 3, paga: 2 });
  // The id survives the replacement, and only the name and the two quantities differ.
  expect(cambiada.cuerpo).toEqual({ ...alta.cuerpo, nombre: '3x2', lleva: 3, paga: 2 });
  const pausada = await dueno.post(`${camino}/activa`, { activa: false });
  // Pausing does not hide the promotion: it stays listed with activa false, and the undo below
  // brings back the earlier state.
  expect((await cajero.get('/promociones')).cuerpo).toEqual([{ ...cambiada.cuerpo, activa: false }]);
  await dueno.deshacer(pausada.cambio);
  expect((await cajero.get('/promociones')).cuerpo).toEqual([cambiada.cuerpo]);

  const planilla = await cajero.get('/promociones/exportar');
  expect(planilla.encabezados.get('content-disposition')).toMatch(/Promociones%20\d\d-\d\d-\d{4}\.xlsx$/);

  for (const respuesta of [
    await cajero.post('/promociones', datos),
    await cajero.put(camino, datos),
    await cajero.post(`${camino}/activa`, { activa: false }),
  ]) {
    // The view permission reads and downloads, but creating, replacing and pausing all need the
    // edit one.
    expect(respuesta.cuerpo.error.mensaje).toBe('No tenés permiso para armar promociones.');
  }
  expect((await dueno.post('/promociones/99/activa', { activa: true })).estado).toBe(404);
  // With the feature off, even the owner is turned away.
  await dueno.put('/comercio/funciones', { funcion: 'promociones', usar: false });
  expect((await dueno.get('/promociones')).cuerpo.error.mensaje).toBe('Esa pantalla no está disponible.');
});
