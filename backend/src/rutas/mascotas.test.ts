/*
 * Exercises the pet routes of a test shop over HTTP: keeping and finding pets, refusing bad input,
 * chaining doses and listing the ones to come. Each test starts from `conMascota`, which signs in
 * the owner and registers one pet, and then reads the results back through the same routes.
 * Undoing plays a large part: a change can be undone only while nothing newer rests on it, so the
 * order of the calls matters.
 */
import { expect, test } from 'vitest';
import { cliente } from '#pruebas/clientes.ts';
import { comercioDePrueba } from '#pruebas/servidor.ts';
import { foto } from '#pruebas/ventas.ts';
import { dentroDe } from '#shared/formato.ts';
import { ejecutar, sql } from '../db/sql.ts';

/**
 * Spaces and lower case, a day-first date and a decimal comma all have to be tidied on the way in.
 * `constructor` exists on any plain object, so a bare lookup of the species would find it; it must
 * fall back to `perro`.
 */
async function conMascota() {
  const comercio = await comercioDePrueba('petshop');
  const { db, dueno } = comercio;
  const clienteId = cliente(db, 'MARÍA NÚÑEZ');
  const alta = await dueno.post('/mascotas', {
    clienteId,
    nombre: ' ñato ',
    especie: 'constructor',
    raza: 'Dogo de Córdoba',
    nacimiento: '5/3/2024',
    pesoKg: '12,36',
  });
  const pendientes = async (consulta = '') =>
    (await dueno.get(`/mascotas/recordatorios${consulta}`)).cuerpo.map((r: { id: number }) => r.id);
  return { ...comercio, clienteId, alta, mascotaId: alta.cuerpo.id, pendientes };
}

test('a pet is kept as typed, found by whatever is known of it, and never changes owner', async () => {
  const { db, dueno, alta, clienteId, mascotaId } = await conMascota();
  expect(alta.estado).toBe(201);
  expect(alta.cuerpo).toMatchObject({
    nombre: 'ÑATO',
    especie: 'perro',
    nacimiento: '2024-03-05',
    pesoKg: 12.4,
  });
  const halladas = async (consulta: string) => (await dueno.get(`/mascotas?${consulta}`)).cuerpo.length;
  // The text is matched against the pet's name, its owner's without accents, and its breed; an
  // empty one filters nothing. `%25` arrives as `%`, a LIKE wildcard that must be taken literally.
  for (const q of ['ñat', 'nunez', 'córdoba', ''])
    expect(await halladas(`q=${encodeURIComponent(q)}`)).toBe(1);
  expect(await halladas('q=%25')).toBe(0);

  // The other `clienteId` is ignored, and `raza`, which isn't sent, is cleared rather than kept.
  const cambio = await dueno.put(`/mascotas/${mascotaId}`, {
    clienteId: cliente(db, 'OTRO'),
    nombre: 'Toby',
  });
  expect(cambio.cuerpo).toMatchObject({ clienteId, nombre: 'TOBY', raza: null });
  expect((await dueno.deshacer(alta.cambio)).cuerpo.error.mensaje).toBe(
    'La mascota se cambió después de esto.',
  );
  // Brings the name back to ÑATO. Left as TOBY, the search for `ato` below would find nothing
  // whatever the customer's state.
  await dueno.deshacer(cambio.cambio);

  ejecutar(db, sql`UPDATE clientes SET activo = 0 WHERE id = ${clienteId}`);
  expect([await halladas('q=ato'), await halladas(`clienteId=${clienteId}`)]).toEqual([0, 1]);
});

test('what is wrong with a pet, a dose or a notice is said, and nothing is written', async () => {
  const { db, dueno, clienteId, mascotaId } = await conMascota();
  const luna = { clienteId, nombre: 'Luna' };
  const antes = foto(db);
  // A weight of 0.04 would round to 0 at one decimal. `1/2/2026` is read day first, so it is the
  // same day as `2026-02-01`, and the next date has to be strictly later.
  for (const [camino, cuerpo, mensaje] of [
    ['', { clienteId, nombre: {} }, 'Escribí el nombre de la mascota.'],
    ['', { ...luna, nacimiento: '31/02/2024' }, 'Revisá la fecha de nacimiento.'],
    ['', { ...luna, nacimiento: dentroDe(1) }, 'La fecha de nacimiento no puede ser futura.'],
    ['', { ...luna, pesoKg: 0.04 }, 'Revisá el peso.'],
    ['', { ...luna, pesoKg: 151 }, 'Revisá el peso.'],
    ['', { ...luna, clienteId: [1] }, 'No encontramos ese cliente.'],
    ['/1e99/baja', {}, 'No encontramos esa mascota.'],
    ['/recordatorios', { mascotaId: 99 }, 'No encontramos esa mascota.'],
    ['/recordatorios', { mascotaId, aplicada: '2024-13-01' }, 'Revisá la fecha en que se aplicó.'],
    ['/recordatorios', { mascotaId, proxima: {} }, 'Revisá la próxima fecha.'],
    [
      '/recordatorios',
      { mascotaId, aplicada: '1/2/2026', proxima: '2026-02-01' },
      'La próxima fecha tiene que ser después de la aplicación.',
    ],
    ['/recordatorios/7/aplicado', {}, 'No encontramos ese recordatorio.'],
    ['/recompras/avisado', { productoId: 1 }, 'No encontramos ese cliente.'],
    ['/recompras/avisado', { clienteId, productoId: 999 }, 'No encontramos ese producto.'],
  ] as const) {
    expect((await dueno.post(`/mascotas${camino}`, cuerpo)).cuerpo.error?.mensaje).toBe(mensaje);
  }
  expect(foto(db)).toBe(antes);
});

test('each dose opens the next, and undoing never leaves two pending', async () => {
  const { dueno, mascotaId, pendientes } = await conMascota();
  const anotada = await dueno.post('/mascotas/recordatorios', {
    mascotaId,
    tipo: 'vacuna',
    aplicada: '15/03/2022',
  });
  expect((await dueno.get('/mascotas')).cuerpo[0].proxima).toEqual({ nombre: 'Vacuna', fecha: '2023-03-15' });
  const aplicar = (id: number, cuerpo = {}) => dueno.post(`/mascotas/recordatorios/${id}/aplicado`, cuerpo);
  const primera = await aplicar(anotada.cuerpo.id, { aplicada: '2023-03-20' });
  expect((await aplicar(anotada.cuerpo.id)).cuerpo.error.mensaje).toBe('Esa dosis ya figura aplicada.');
  const segunda = await aplicar(primera.cuerpo.id);
  const { cuerpo: historia } = await dueno.get(`/mascotas/${mascotaId}/recordatorios`);
  // The next vaccine falls 365 days on, not on the same calendar date: 2023-03-20 gives 2024-03-19
  // across a leap day. A dose sent without a date counts as applied today, hence `dentroDe(365)`.
  expect(historia.map((r: { proxima: string }) => r.proxima)).toEqual([
    dentroDe(365),
    '2024-03-19',
    '2023-03-15',
  ]);

  const quitada = await dueno.post(`/mascotas/recordatorios/${segunda.cuerpo.id}/quitar`);
  for (const { cambio } of [anotada, primera, segunda]) {
    expect((await dueno.deshacer(cambio)).cuerpo.error.mensaje).toBe(
      'El recordatorio se cambió después de esto.',
    );
  }
  // Undone newest first, each step succeeds; in the loop above, each of the three still had a
  // later change on top.
  for (const { cambio } of [quitada, segunda, primera])
    expect((await dueno.deshacer(cambio)).estado).toBe(200);
  expect(await pendientes()).toEqual([anotada.cuerpo.id]);
});

test('the doses to come look a week ahead, two months at most, and leave a removed pet out', async () => {
  const { dueno, empleado, mascotaId, pendientes } = await conMascota();
  // Ids follow the order of creation, so 1 to 4 are due in 61, 60, 8 and 7 days. Zero, text or a
  // repeated parameter falls back to 7 days, and 90 is cut to 60, which drops id 1.
  for (const dias of [61, 60, 8, 7])
    await dueno.post('/mascotas/recordatorios', { mascotaId, proxima: dentroDe(dias) });
  for (const consulta of ['', '?dias=0', '?dias=x', '?dias=9&dias=9'])
    expect(await pendientes(consulta)).toEqual([4]);
  expect(await pendientes('?dias=90')).toEqual([4, 3, 2]);
  expect(await pendientes('?dias=-999999999999')).toEqual([]);

  const beto = await empleado({ clientes: 'ver' });
  expect((await beto.post('/mascotas/recordatorios/4/avisado')).estado).toBe(200);
  expect((await beto.get('/mascotas/recordatorios')).cuerpo[0].avisado).not.toBeNull();
  expect((await beto.post(`/mascotas/${mascotaId}/baja`)).cuerpo.error.mensaje).toBe(
    'No tenés permiso para cambiar las mascotas.',
  );
  await dueno.post(`/mascotas/${mascotaId}/baja`);
  expect(await pendientes()).toEqual([]);
  expect((await dueno.get(`/mascotas/${mascotaId}/recordatorios`)).cuerpo).toHaveLength(4);
});
