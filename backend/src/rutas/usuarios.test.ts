/*
 * Tries the routes for staff and sign-in: hiring, changing, leaving, who may touch an owner, the
 * lock after wrong PINs and how long a sign-in lasts. `comercioDePrueba` gives a fresh shop with
 * an owner who is signed in, and `empleado` adds people with chosen rights. The last two tests
 * move the clock instead of waiting.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { comercioDePrueba } from '#pruebas/servidor.ts';

// A faked clock stays in place until it is put back, and would otherwise run on into the next
// test.
afterEach(() => vi.useRealTimers());

test('people are hired with a proper name and PIN', async () => {
  const { dueno } = await comercioDePrueba();
  const alta = (nombre: string, pin: unknown = '1234') => dueno.post('/usuarios', { nombre, pin });
  // One fault per row. The long name has 65 characters, the space before a PIN is not trimmed
  // away, and `ana  gómez` is the owner once its spaces and case are evened out.
  const rechazos = [
    ['Beto', '1234', 'Escribí el nombre y el apellido.'],
    [`Beto ${'z'.repeat(60)}`, '1234', 'El nombre es demasiado largo.'],
    ['Beto Ruiz', '000000', 'Ese PIN es muy fácil de adivinar.'],
    ['Beto Ruiz', ' 1234', 'El PIN tiene que ser de 4 a 6 números.'],
    ['ana  gómez', '1234', 'Ya hay una persona llamada ANA GÓMEZ.'],
  ] as const;
  for (const [nombre, pin, mensaje] of rechazos) {
    expect((await alta(nombre, pin)).cuerpo.error.mensaje).toBe(mensaje);
  }
  // The PIN goes in as text, so the leading zeros of `0012` count. Whoever is hired without
  // further data starts with no rights, and has to change the PIN.
  expect((await alta(' beto   ruiz ', '0012')).cuerpo).toMatchObject({
    nombre: 'BETO RUIZ',
    esDueno: false,
    permisos: {},
    vista: 'simple',
    debeCambiarPin: true,
  });
});

test('a change says what changed, ends the sign-ins of who leaves, and can be undone', async () => {
  const { dueno, empleado } = await comercioDePrueba();
  const beto = await empleado({ ventas: 'editar' });
  const cambiar = (cambios: unknown) => dueno.patch(`/usuarios/${beto.id}`, cambios);
  // `constructor` is no section, but every plain JavaScript object inherits a property of that
  // name, so a careless lookup would find it. `nada` is the same as not having the right, and only
  // `ventas` is left.
  const permisos = { ventas: 'ver', constructor: 'editar', caja: 'nada' };

  // The name matches after it is put in capitals and the rights are the ones Beto has, so there is
  // no change to undo.
  expect((await cambiar({ nombre: 'beto ruiz', permisos: { ventas: 'editar' } })).cambio).toBeNull();
  expect((await cambiar({ permisos })).cuerpo.permisos).toEqual({ ventas: 'ver' });
  // Three changes in one request make one entry in the activity and one undo, which below brings
  // back both the name and the person.
  const baja = await cambiar({ nombre: 'Beto Díaz', pin: '2468', activo: false });
  expect((await dueno.get('/actividad?limite=1')).cuerpo[0]).toMatchObject({
    accion: 'borrar',
    descripcion: 'BETO DÍAZ: cambió el nombre a BETO DÍAZ, cambió el PIN, lo dio de baja',
  });
  expect((await beto.get('/contexto')).estado).toBe(401);
  // Who leaves is still listed, now as inactive.
  expect((await dueno.get('/usuarios')).cuerpo).toHaveLength(2);

  await dueno.deshacer(baja.cambio);
  expect((await dueno.get('/usuarios')).cuerpo[1]).toMatchObject({ nombre: 'BETO RUIZ', activo: true });
});

test('the business always keeps an owner', async () => {
  const { dueno } = await comercioDePrueba();
  const yo = `/usuarios/${dueno.id}`;
  expect((await dueno.patch(yo, { esDueno: false })).cuerpo.error.mensaje).toBe(
    'El comercio no puede quedarse sin dueño.',
  );
  const carla = await dueno.post('/usuarios', { nombre: 'Carla Paz', pin: '2468', esDueno: true });
  expect(carla.cuerpo.esDueno).toBe(true);
  // Carla is an owner by now, so the refusal is about leaving by one's own hand and not about the
  // last owner.
  expect((await dueno.patch(yo, { activo: false })).cuerpo.error.mensaje).toBe(
    'No podés darte de baja a vos mismo.',
  );
  // The same request that failed at the start passes once there is a second owner.
  expect((await dueno.patch(yo, { esDueno: false })).estado).toBe(200);
});

test('who is no owner touches no owner, not even by undoing', async () => {
  const { dueno, empleado, entrar } = await comercioDePrueba();
  // Beto may edit people and the activity, so each 403 below comes from the rule on owners and not
  // from a right he lacks.
  const beto = await empleado({ usuarios: 'editar', actividad: 'editar' });
  const prohibido = {
    estado: 403,
    cuerpo: { error: { mensaje: 'No tenés permiso para cambiar los datos de un dueño.' } },
  };

  expect(await beto.patch(`/usuarios/${dueno.id}`, { pin: '2468' })).toMatchObject(prohibido);
  // Asking for an owner is not refused: the person is created, but without the flag.
  const alta = await beto.post('/usuarios', { nombre: 'Carla Paz', pin: '2468', esDueno: true });
  expect(alta.cuerpo.esDueno).toBe(false);

  // Beto was an owner once: undoing his demotion would make him one again.
  await dueno.patch(`/usuarios/${beto.id}`, { esDueno: true });
  const degradado = await dueno.patch(`/usuarios/${beto.id}`, { esDueno: false });
  // Carla is an owner at this point, so undoing this change would take that from her, while
  // undoing the one before would give it back to Beto.
  const ascenso = await dueno.patch(`/usuarios/${alta.cuerpo.id}`, { esDueno: true });
  const otraVez = await entrar(beto.id, '5678');
  for (const { cambio } of [degradado, ascenso]) {
    expect((await otraVez.deshacer(cambio)).estado).toBe(403);
  }
  // The owner can undo the very change that Beto could not.
  expect((await dueno.deshacer(ascenso.cambio)).estado).toBe(200);
});

test('five wrong PINs lock the person for 30 seconds, from the next try on', async () => {
  const { nadie, dueno } = await comercioDePrueba();
  const probar = (pin: string) => nadie.post('/ingresar', { usuarioId: dueno.id, pin });
  // Only the date is faked, so the timers that the requests may rely on keep running.
  vi.useFakeTimers({ toFake: ['Date'] });
  for (let i = 0; i < 4; i++) expect((await probar('9999')).estado).toBe(401);
  // A right PIN clears the count. Otherwise the first of the five wrong ones below would already
  // be the fifth.
  expect((await probar('1234')).estado).toBe(200);
  for (let i = 0; i < 5; i++) expect((await probar('9999')).estado).toBe(401);
  // The fifth wrong PIN itself still got a 401. The lock shows on the next try and holds even for
  // the right PIN.
  expect(await probar('1234')).toMatchObject({
    estado: 429,
    cuerpo: { error: { comoSeguir: 'Esperá 30 segundos y probá de nuevo.' } },
  });
  vi.advanceTimersByTime(30_000);
  // After the wait a single mistake is a plain 401 again and does not bring the lock back.
  expect((await probar('9999')).estado).toBe(401);
  expect((await probar('1234')).estado).toBe(200);
});

test('a sign-in lasts 16 hours, used or not', async () => {
  // The clock has to be faked before the shop is made, so that the sign-in is dated by it.
  vi.useFakeTimers({ toFake: ['Date'] });
  const { dueno } = await comercioDePrueba();
  // One minute short of 16 hours. The request that follows does not extend the sign-in, as it has
  // ended a minute later, at 16 hours exactly.
  vi.advanceTimersByTime(16 * 3_600_000 - 60_000);
  expect((await dueno.get('/contexto')).estado).toBe(200);
  vi.advanceTimersByTime(60_000);
  expect((await dueno.get('/contexto')).estado).toBe(401);
});
