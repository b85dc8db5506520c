/*
 * Checks over HTTP how supplier records are cleaned, numbered, refused, deleted and restored. Each
 * test starts from its own shop, so the first supplier has id 1 and number 1000, and later
 * assertions rely on both. Undo gets special attention because a deleted supplier gives up its
 * name and number.
 */
import { expect, test } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';

/**
 * Untidy on purpose: stray spaces, an oddly punctuated CUIT and a lowercase name, all of which
 * must come back normalised.
 */
const SUR = {
  nombre: ' Distribuidora  Sur ',
  cuit: '30.712.345.67 1',
  telefono: '341 555',
  contacto: 'josé',
};

test('a supplier is kept clean, changed field by field, and a save that changes nothing leaves no trace', async () => {
  const { db, dueno } = await comercioDePrueba();
  const { estado, cuerpo } = await dueno.post('/proveedores', SUR);
  expect([estado, cuerpo]).toEqual([201, { id: 1 }]);
  // Gives the supplier one product, which the listing below has to count.
  producto(db, 'Yerba', { proveedorId: 1 });

  // Only the fields sent may change; the line break in the notes comes back as a space.
  const cambio = await dueno.patch('/proveedores/1', { telefono: '', notas: 'Pasa los\nmartes' });
  expect((await dueno.get('/proveedores')).cuerpo).toEqual([
    {
      id: 1,
      nombre: 'Distribuidora Sur',
      codigo: '1000',
      cuit: '30-71234567-1',
      telefono: null,
      contacto: 'JOSÉ',
      notas: 'Pasa los martes',
      productos: 1,
      saldoCentavos: 0,
    },
  ]);

  // "José" is stored as "JOSÉ" and 1000 is already the number, so nothing differs after cleaning
  // and no change is recorded.
  expect((await dueno.patch('/proveedores/1', { contacto: 'José', codigo: '1000' })).cambio).toBeNull();
  const deshecho = await dueno.deshacer(cambio.cambio);
  expect(deshecho.cuerpo.descripcion).toBe('Deshizo: Cambió los datos de Distribuidora Sur');

  await dueno.patch('/proveedores/1', { codigo: '' });
  // The number moves on from 1000 to 1001, and the phone is back thanks to the undo.
  expect((await dueno.get('/proveedores')).cuerpo[0]).toMatchObject({ codigo: '1001', telefono: '341 555' });
});

test('what a supplier is refused for', async () => {
  const { dueno, empleado } = await comercioDePrueba();
  await dueno.post('/proveedores', SUR);
  // Names clash regardless of case. The CUIT fails on its check digit: the weighted sum of
  // 3071234567 is 142, which leaves 10 modulo 11, so the digit must be 1 and not 8.
  for (const [datos, mensaje] of [
    [{ nombre: ' x ' }, 'Escribí el nombre del proveedor.'],
    [{ nombre: 'DISTRIBUIDORA SUR' }, 'Ya hay un proveedor llamado DISTRIBUIDORA SUR.'],
    [{ nombre: 'Norte', cuit: '30-71234567-8' }, 'Revisá el CUIT: no es válido.'],
    [{ nombre: 'Norte', codigo: '#1' }, 'Revisá el número.'],
    [{ nombre: 'Norte', codigo: '1000' }, 'El número 1000 ya es de Distribuidora Sur.'],
  ] as const) {
    expect((await dueno.post('/proveedores', datos)).cuerpo.error.mensaje).toBe(mensaje);
  }
  // None of the refused attempts left a record behind.
  expect((await dueno.get('/proveedores')).cuerpo).toHaveLength(1);

  await dueno.post('/proveedores/1/borrar');
  // A deleted supplier, an unknown id and a non-number must look the same from outside.
  for (const id of ['1', '9', 'abc']) {
    const { estado, cuerpo } = await dueno.patch(`/proveedores/${id}`, {});
    expect([estado, cuerpo]).toEqual([404, { error: { mensaje: 'No encontramos ese proveedor.' } }]);
  }
  const mira = await empleado({ proveedores: 'ver' });
  expect((await mira.get('/proveedores/exportar')).estado).toBe(200);
  expect((await mira.post('/proveedores', SUR)).estado).toBe(403);
});

test.each([
  [{ nombre: 'distribuidora sur' }, 'Ya hay un proveedor llamado Distribuidora Sur.'],
  [{ nombre: 'Norte', codigo: '1000' }, 'El número 1000 ya es de Norte.'],
])('an undo never brings back a supplier whose name or number is taken by %j', async (otro, mensaje) => {
  const { dueno } = await comercioDePrueba();
  await dueno.post('/proveedores', SUR);
  const { cambio } = await dueno.post('/proveedores/1/borrar');
  // Accepted because the deleted supplier no longer holds its name or number.
  expect((await dueno.post('/proveedores', otro)).estado).toBe(201);
  expect((await dueno.deshacer(cambio)).cuerpo.error.mensaje).toBe(mensaje);

  // Once the newcomer is gone too, the same undo works: the refusal did not use it up.
  await dueno.post('/proveedores/2/borrar');
  expect((await dueno.deshacer(cambio)).estado).toBe(200);
});
