/*
 * Runs the routes around the sign-in against a test server: first configuration, sessions,
 * personal settings, business type, rescue code and suggestions. `nadie` sends requests without a
 * session, while `dueno` and the people made by `empleado` or `entrar` each carry their own. Most
 * tests change something through one route and confirm it through another, often `/contexto` or
 * `/estado`.
 */
import { expect, test } from 'vitest';
import { sobreEntregado } from '#pruebas/copias.ts';
import { servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { retener } from '#pruebas/suplente.ts';
import { crearSugerencia, sincronizarSugerencias } from '../lib/enLinea/sugerencias.ts';

/**
 * Spaces and lower case are deliberate: the shop must come out as `Kiosco La Esquina` and the
 * owner as `ANA GÓMEZ`.
 */
const PRIMERA = { comercio: '  Kiosco   La Esquina ', rubro: 'kiosco', dueno: 'ana gómez', pin: '1234' };

test('the first configuration happens once, whole or not at all', async () => {
  const { nadie } = await servidorDePrueba();
  const vacio = { configurado: false, comercio: null, usuarios: [], copiaNube: false, logo: null };
  expect((await nadie.get('/estado')).cuerpo).toEqual(vacio);

  // `constructor` is a name that every plain object inherits, so a careless lookup by key would
  // accept it as a business type.
  const rechazos = [
    [{ comercio: 'A' }, 'Escribí el nombre del comercio.'],
    [{ rubro: 'constructor' }, 'Elegí el rubro de tu comercio.'],
    [{ dueno: 'Ana' }, 'Escribí el nombre y el apellido.'],
    [{ pin: '1111' }, 'Ese PIN es muy fácil de adivinar.'],
  ] as const;
  for (const [cambio, mensaje] of rechazos) {
    const { estado, cuerpo } = await nadie.post('/primera-configuracion', { ...PRIMERA, ...cambio });
    expect([estado, cuerpo.error.mensaje]).toEqual([400, mensaje]);
  }
  // The rejected attempts must leave no half-made shop or user behind.
  expect((await nadie.get('/estado')).cuerpo).toEqual(vacio);

  const { estado, cuerpo } = await nadie.post('/primera-configuracion', PRIMERA);
  expect(estado).toBe(201);
  // Three groups of four characters, without I, O, 0 and 1, which are easily confused when copied
  // by hand.
  expect(cuerpo.codigoRescate).toMatch(/^([A-HJ-NP-Z2-9]{4}-){2}[A-HJ-NP-Z2-9]{4}$/);
  expect(cuerpo.contexto).toMatchObject({
    usuario: {
      nombre: 'ANA GÓMEZ',
      esDueno: true,
      debeCambiarPin: false,
      vista: 'completa',
      recorridoPendiente: true,
    },
    comercio: { nombre: 'Kiosco La Esquina', cuit: null },
    rubro: 'kiosco',
    rubroNombre: 'Kiosco y almacén',
    vocabulario: { productos: 'productos' },
  });
  // The same valid data is refused the second time, because the shop already exists.
  expect((await nadie.post('/primera-configuracion', PRIMERA)).estado).toBe(409);
  expect((await nadie.get('/estado')).cuerpo).toMatchObject({
    configurado: true,
    usuarios: [{ nombre: 'ANA GÓMEZ', esDueno: true, activo: true }],
  });

  // The PIN is sent as a number here and is accepted like the text `1234`. Signing in yields no
  // change that could be undone.
  const dueno = await nadie.post('/ingresar', { usuarioId: cuerpo.contexto.usuario.id, pin: 1234 });
  expect([dueno.estado, dueno.cambio]).toEqual([200, null]);
});

test('the log of a new business starts with what nobody can undo', async () => {
  const { dueno } = await comercioDePrueba();
  const { cuerpo } = await dueno.get('/actividad');
  expect(cuerpo.map((a: Record<string, unknown>) => [a.usuario, a.descripcion, a.sePuedeDeshacer])).toEqual([
    ['ANA GÓMEZ', 'Configuró Torvelo para Kiosco La Esquina', false],
    ['AUTOMÁTICO', 'Dio de alta a ANA GÓMEZ', false],
    ['AUTOMÁTICO', 'Cargó los datos de Kiosco La Esquina', false],
  ]);
});

test('signing out ends that sign-in alone', async () => {
  // A second session of the same owner; signing it out must leave the first one working.
  const { dueno, entrar } = await comercioDePrueba();
  const otra = await entrar(dueno.id, '1234');
  expect((await otra.post('/salir')).cuerpo).toEqual({ ok: true });
  expect((await otra.get('/contexto')).estado).toBe(401);
  expect((await dueno.get('/contexto')).estado).toBe(200);
});

test('each person keeps their own view, menu, tour and PIN', async () => {
  const { empleado, entrar } = await comercioDePrueba();
  const beto = await empleado({ ventas: 'editar' });
  // What an employee starts with: the simple view, and a PIN given by somebody else that has to be
  // replaced.
  expect((await beto.get('/contexto')).cuerpo.usuario).toMatchObject({
    vista: 'simple',
    debeCambiarPin: true,
  });

  // An unknown view is not refused but becomes `completa`.
  expect((await beto.post('/mi-vista', { vista: 'otra' })).cuerpo.usuario.vista).toBe('completa');
  // An empty body counts as finished; only an explicit `false` makes the tour pending again.
  expect((await beto.post('/mi-recorrido', {})).cuerpo.usuario.recorridoPendiente).toBe(false);
  expect((await beto.post('/mi-recorrido', { terminado: false })).cuerpo.usuario.recorridoPendiente).toBe(
    true,
  );
  const menu = { ocultas: ['inicio', 'caja'], orden: ['vender'], angosto: true };
  // `inicio` cannot be hidden, so it is dropped from the list while the rest of the menu is kept
  // as sent.
  expect((await beto.post('/mi-menu', menu)).cuerpo.usuario.menu).toEqual({ ...menu, ocultas: ['caja'] });

  // `5678` is the PIN this employee was given, so it does not count as a new one.
  const mismo = await beto.post('/mi-pin', { pin: '5678' });
  expect(mismo.cuerpo.error.mensaje).toBe('Elegí un PIN distinto al que te dieron.');
  const nuevo = await beto.post('/mi-pin', { pin: '4321' });
  expect(nuevo.cuerpo.usuario.debeCambiarPin).toBe(false);
  expect((await (await entrar(beto.id, '4321')).get('/contexto')).estado).toBe(200);
});

test('a new business type brings its screens, and employees what they need for them', async () => {
  const { dueno, empleado } = await comercioDePrueba('kiosco');
  const beto = await empleado({ ordenes: 'ver' });
  expect((await beto.post('/rubro', { rubro: 'taller' })).cuerpo.error.mensaje).toBe(
    'Sólo el dueño puede cambiar el rubro.',
  );
  // Like `constructor` above, `toString` exists on every plain object and must not pass for a
  // business type.
  expect((await dueno.post('/rubro', { rubro: 'toString' })).estado).toBe(400);
  // Choosing the type that is already set records no change.
  expect((await dueno.post('/rubro', { rubro: 'kiosco' })).cambio).toBeNull();

  const { cuerpo, cambio } = await dueno.post('/rubro', { rubro: 'taller' });
  expect(cambio).not.toBeNull();
  expect([cuerpo.rubro, cuerpo.vocabulario.productos]).toEqual(['taller', 'artículos']);
  // The employee had only `ordenes`, and keeps it at `ver`. The other permissions come with the
  // new type.
  expect((await beto.get('/contexto')).cuerpo.usuario.permisos).toEqual({
    ordenes: 'ver',
    turnos: 'editar',
    encargos: 'editar',
    cuenta_corriente: 'ver',
  });
});

test('an owner who forgot the PIN comes back in with the rescue code', async () => {
  const { nadie, dueno, empleado, entrar, codigoRescate } = await comercioDePrueba();
  const beto = await empleado({ ventas: 'editar' });
  expect((await nadie.get('/rescate')).cuerpo).toEqual({ tieneCodigo: true, soporte: true });
  // Only the form of the two codes is checked, since they differ between installations and
  // requests.
  expect((await nadie.post('/rescate/pedido')).cuerpo).toEqual({
    comercio: 'Kiosco La Esquina',
    instalacion: expect.stringMatching(/^\w{5}-\w{5}$/),
    pedido: expect.stringMatching(/^\w{4}-\w{4}$/),
  });

  // The code is sent in lower case and must still be recognised.
  const datos = { usuarioId: dueno.id, pin: '8642', codigo: codigoRescate.toLowerCase() };
  const vuelta = await nadie.post('/rescate/codigo', datos);
  expect(vuelta.cuerpo).toMatchObject({ token: expect.any(String), contexto: { usuario: { id: dueno.id } } });
  // Recovery ends the sessions that the owner had open before.
  expect((await dueno.get('/contexto')).estado).toBe(401);
  // A code works once: the same data is refused the second time. The first answer already brought
  // the replacement.
  expect((await nadie.post('/rescate/codigo', datos)).estado).toBe(400);

  const otraVez = await entrar(dueno.id, '8642');
  const { codigo, creado } = (await otraVez.post('/rescate/generar')).cuerpo;
  // Generating a code by hand gives a different one from the replacement received during recovery.
  expect(codigo).not.toBe(vuelta.cuerpo.codigoRescate);
  // The state tells when the code was created, never the code itself.
  expect((await otraVez.get('/rescate/estado')).cuerpo).toEqual({ creado });
  expect((await beto.post('/rescate/generar')).estado).toBe(403);
  expect((await beto.get('/rescate/estado')).estado).toBe(403);
});

test('a service that is slow to answer holds up nobody who has an idea', async () => {
  const torvelo = await servicioEnLineaIntervenido();
  const { db, dueno } = await comercioDePrueba('kiosco', {
    urlServicio: torvelo.url,
    sinServicioAutomatico: true,
  });
  // Comes first so that the suggestion has a service to be sent to.
  await sobreEntregado(db);
  crearSugerencia(db, { id: dueno.id, nombre: 'Ana Gómez' }, { texto: 'Letras más grandes' });
  // Holds the answer of the service back until `soltar`. Waiting for `llego` makes sure that the
  // call is really under way before the routes are tried.
  const lento = retener(torvelo);
  const pasada = sincronizarSugerencias(db);
  await lento.llego;

  const idea = { texto: 'Que avise cuando falta cambio', pantalla: 'Caja' };
  // Sent together, so either may be handled first. That is why the list is checked only by its
  // last entry, the older suggestion, which is there in both orders.
  const [alta, lista] = await Promise.all([dueno.post('/sugerencias', idea), dueno.get('/sugerencias')]);
  expect(alta).toMatchObject({ estado: 201, cuerpo: { ...idea, quien: 'ANA GÓMEZ', enviada: false } });
  expect(lista.cuerpo.at(-1)).toMatchObject({ texto: 'Letras más grandes', enviada: false });
  // Both were answered with the call still open.
  lento.soltar();
  // Once released, the pass that was held up finishes successfully.
  expect(await pasada).toBe(true);
});
