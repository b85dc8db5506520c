/*
 * Exercises linking, listing and unlinking of phones through the shop's HTTP routes, against a
 * fake online service whose answers a test can replace through `servicio.intervenir`. Each test
 * builds its own shop; helpers then hire people, link a phone and act as that phone, so a message
 * can be followed from the phone to the shop and back. Outcomes are read from the route's answer,
 * from the stored state that `leerPreventa` gives and from the calls that the service recorded.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { mayoristaConCelulares, PIN_PROPIO, telefonoDe } from '#pruebas/preventa.ts';
import type { Contestacion } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, type Respuesta } from '#pruebas/servidor.ts';
import { type CatalogoPreventista, PREVENTA_VINCULOS_MAX } from '#shared/preventa.ts';
import { sellar } from '../../nucleo/sellado.ts';
import { enviarPreventa } from './enviar.ts';
import { programarPreventa } from './programar.ts';
import { cambiarPreventa, leerPreventa } from './vinculos.ts';

/**
 * Joins status and message so that one comparison covers both. A success has no `error` and ends
 * in `undefined`, so it can't match an expected sentence.
 */
const dice = ({ estado, cuerpo }: Respuesta) => `${estado} ${cuerpo.error?.mensaje}`;

test("the owner links a preseller's phone, which opens its catalogue; the key is in the link alone", async () => {
  const { db, dueno, contratar, servicio, registrado } = await mayoristaConCelulares();
  const beto = await contratar('Beto Ruiz', { preventa: 'ver', pedidos: 'ver' });
  // The accent makes the type an unknown one, and the name has stray blanks and 50 trailing
  // letters. The answer shows the fallback to `preventista` and a name squeezed and cut to 40
  // characters: `El nuevo` takes 8, so 32 of the letters stay.
  const alta = {
    tipo: 'chófer',
    usuarioId: beto.id,
    pin: PIN_PROPIO,
    nombre: ` El   nuevo${'o'.repeat(50)}`,
  };
  const { cuerpo } = await dueno.post('/preventa', alta);
  // The 43 characters are 32 bytes in base64url without padding. They stand after the `#`, the
  // part of an address that a browser doesn't send to the server.
  expect(cuerpo.link).toMatch(new RegExp(`^${servicio.url}/preventa#v=\\d+&c=[\\w-]+&k=[\\w-]{43}$`));
  expect(cuerpo.vinculo).toMatchObject({
    tipo: 'preventista',
    nombre: 'El nuevo'.padEnd(40, 'o'),
    persona: 'BETO RUIZ',
    vinculado: false,
  });
  // Linking starts an upload without waiting for it. Awaiting one here puts the catalogue at the
  // service before the phone asks for it.
  await enviarPreventa(db);

  await expect((await telefonoDe(cuerpo.link, '1357')).catalogo()).rejects.toThrow('Ese no es tu PIN');
  const telefono = await telefonoDe<CatalogoPreventista>(cuerpo.link);
  expect(await telefono.catalogo()).toMatchObject({ comercio: 'Kiosco La Esquina', persona: 'BETO RUIZ' });
  // Even an empty message counts as waiting at the service, which gives the `pendientes: 1` below.
  await telefono.mandar({});
  // Two phones for the owner, as no `usuarioId` is sent: the blank name becomes `Celular`, and the
  // driver's phone must stay out of the presellers' list.
  await dueno.post('/preventa', { pin: '1234', nombre: '  ' });
  await dueno.post('/preventa', { pin: '1234', tipo: 'chofer' });
  const suyo = { id: telefono.id, vinculado: true, pendientes: 1, ultimoUso: expect.any(String) };
  const lista = (await dueno.get('/preventa')).cuerpo;
  expect(lista).toMatchObject({
    vinculos: [suyo, { nombre: 'Celular' }],
    sinConexion: false,
    ultimoError: null,
  });
  expect((await beto.get('/preventa')).cuerpo.vinculos).toMatchObject([suyo]);
  expect((await dueno.get('/preventa?tipo=chofer')).cuerpo.vinculos).toMatchObject([{ tipo: 'chofer' }]);

  // The link ends in the key. Listing, log, service calls and the raw database are searched for it
  // in four encodings; `latin1` turns each byte into one character, so binary content can be
  // searched as text.
  const clave = Buffer.from(cuerpo.link.slice(-43), 'base64url');
  const aLaVista =
    JSON.stringify([lista, registrado(), servicio.llamadas]) + db.serialize().toString('latin1');
  for (const forma of ['hex', 'base64', 'base64url', 'latin1'] as const) {
    expect(aLaVista.includes(clave.toString(forma)), forma).toBe(false);
  }
});

test('whoever may not, or the service that fails, gets a sentence and links nothing', async () => {
  const { db, dueno, empleado, contratar, servicio } = await mayoristaConCelulares();
  const beto = await contratar('Beto Ruiz', { preventa: 'ver' });
  const nueva = await empleado({ preventa: 'ver' }, 'Caro Sosa');
  const pin = PIN_PROPIO;
  // Each row is who asks, what they send and the refusal. The first sends the owner's real PIN,
  // which doesn't help, for the person is checked before it. The last two send values of the wrong
  // kind, or an array as the body, and still end at the PIN check with a sentence.
  const casos = [
    [beto, { usuarioId: dueno.id, pin: '1234' }, '403 Sólo podés vincular tu celular.'],
    [dueno, { usuarioId: 99 }, '400 Esa persona no está habilitada.'],
    [beto, { tipo: 'chofer', pin }, '403 BETO RUIZ no tiene el permiso para repartir con el celular.'],
    [dueno, { usuarioId: nueva.id, pin: '5678' }, '400 CARO SOSA tiene que elegir su propio PIN primero.'],
    [dueno, { usuarioId: [beto.id], pin: [], nombre: {}, tipo: [] }, '401 Ese PIN no coincide.'],
    [dueno, [], '401 Ese PIN no coincide.'],
  ] as const;
  for (const [quien, datos, frase] of casos) expect(dice(await quien.post('/preventa', datos))).toBe(frase);
  // These refusals all come from the shop itself, before the service is asked for anything.
  expect(servicio.llamadas.filter((l) => l.camino.includes('preventa'))).toEqual([]);

  const noSePudo = '400 No se pudo vincular el celular.';
  // The 500 carries a well-formed body, so the status alone has to refuse it. `../copias` and
  // `1.5` matter because a link's id becomes part of a request's path later on.
  const contestaciones: [Contestacion, string][] = [
    ['corte', '400 No hay conexión a internet.'],
    ['a medias', '400 No hay conexión a internet.'],
    [{ estado: 409 }, `400 Ya hay ${PREVENTA_VINCULOS_MAX} celulares de preventistas.`],
    [{ estado: 500, cuerpo: { id: 1, codigo: 'x' } }, noSePudo],
    [{ cuerpo: Buffer.from('<html>') }, noSePudo],
    [{ cuerpo: { id: '../copias', codigo: 'x' } }, noSePudo],
    [{ cuerpo: { id: 1.5, codigo: 'x' } }, noSePudo],
    [{ cuerpo: { id: 1 } }, noSePudo],
  ];
  for (const [contestacion, frase] of contestaciones) {
    servicio.intervenir = () => contestacion;
    expect(dice(await beto.post('/preventa', { pin }))).toBe(frase);
  }
  expect(leerPreventa(db).vinculos).toEqual([]);
});

test('the routes ask for the feature of the kind, and for the right to see its screen', async () => {
  const { dueno, empleado } = await comercioDePrueba('distribuidora');
  const beto = await empleado({ preventa: 'ver', chofer: 'ver' }, 'Beto Ruiz');
  const apagar = (funcion: string) => dueno.put('/comercio/funciones', { funcion, usar: false });
  // Holding the rights to use a phone isn't enough here: the list and the pull ask for the
  // permission of the screen they belong to.
  expect(dice(await beto.get('/preventa'))).toBe('403 No tenés permiso para ver los pedidos.');
  expect(dice(await beto.post('/preventa/traer', { tipo: 'chofer' }))).toBe(
    '403 No tenés permiso para ver el reparto.',
  );
  // Without a connection linking is refused, yet a pull reports zeros and unlinking an unknown id
  // succeeds, since `desvincularPreventa` returns early when it finds no link.
  expect(dice(await dueno.post('/preventa'))).toBe('400 Esta PC no está conectada al servicio de Torvelo.');
  expect((await dueno.post('/preventa/traer')).cuerpo).toEqual({ cargados: 0, informes: 0 });
  expect((await beto.delete('/preventa/9')).cuerpo).toEqual({ ok: true });
  // The two switches act differently: without `panel_celular` linking gives a 403, and without
  // `reparto` the drivers' routes answer 404 while the presellers' list goes on working.
  await apagar('panel_celular');
  expect((await dueno.post('/preventa')).estado).toBe(403);
  await apagar('reparto');
  expect((await dueno.post('/preventa/traer', { tipo: 'chofer' })).estado).toBe(404);
  expect((await dueno.get('/preventa?tipo=chofer')).estado).toBe(404);
  expect((await dueno.get('/preventa')).estado).toBe(200);
});

test('only a list from the service unlinks, and never what was linked while it came', async () => {
  const { db, dueno, conTelefono, servicio } = await mayoristaConCelulares();
  const { id } = await conTelefono('preventista');
  const listar = async (contestacion: Contestacion) => {
    // Only the listing's answer is replaced. With `undefined` the fake service answers for itself,
    // so the deletes that a listing sets off go through and are recorded.
    servicio.intervenir = ({ metodo }) => (metodo === 'GET' ? contestacion : undefined);
    return (await dueno.get('/preventa')).cuerpo;
  };
  const sinEstado = [{ id, vinculado: false, ultimoUso: null, bloqueado: false, pendientes: 0 }];
  // None of these counts as a list. If the last one did, the linked phone would be missing from it
  // and would be unlinked by mistake.
  for (const mala of [
    'corte',
    { estado: 500, cuerpo: { vinculos: [] } },
    { cuerpo: { vinculos: {} } },
    { cuerpo: { vinculos: [{ id: '7/../..' }, null] } },
  ] as const) {
    expect(await listar(mala)).toMatchObject({ vinculos: sinEstado, sinConexion: true });
  }

  // Two links that the shop doesn't know, 6 and 4 minutes old. Only the older is deleted: a recent
  // one may belong to a linking whose id the shop hasn't stored yet.
  const hace = (minutos: number) => new Date(Date.now() - minutos * 60_000).toISOString();
  const ajenos = [
    { id: 70, creado: hace(6) },
    { id: 71, creado: hace(4) },
  ];
  // `ayer` is no date, so `ultimoUso` comes out as null.
  expect(await listar({ cuerpo: { vinculos: [{ id, ultimoUso: 'ayer' }, ...ajenos] } })).toMatchObject({
    vinculos: sinEstado,
    sinConexion: false,
  });
  expect(servicio.llamadas.filter((l) => l.metodo === 'DELETE').map((l) => l.camino)).toEqual([
    '/api/v1/preventa/vinculos/70',
  ]);

  // Links a second phone while the list is on its way, then answers with an empty one. The first
  // phone was known before the request and is unlinked; the second must stay, as the list couldn't
  // have told of it.
  servicio.intervenir = async ({ metodo }) => {
    if (metodo !== 'GET') return undefined;
    await dueno.post('/preventa', { pin: '1234', nombre: 'Recién' });
    return { cuerpo: { vinculos: [] } };
  };
  expect((await dueno.get('/preventa')).cuerpo.vinculos).toMatchObject([{ nombre: 'Recién' }]);
  expect(leerPreventa(db)).toMatchObject({ vinculos: [{ nombre: 'Recién' }], pendientesBorrar: [] });
});

test('an unlinked phone is deleted at the service, at the next upload if not at once', async () => {
  const { db, conTelefono, servicio } = await mayoristaConCelulares();
  const [beto, caro] = [await conTelefono('preventista'), await conTelefono('chofer', 'Caro Sosa')];
  expect(dice(await caro.persona.delete(`/preventa/${beto.id}`))).toBe(
    '403 Sólo podés desvincular tu celular.',
  );
  // With the service failing, the route still answers ok: the link leaves the shop's list at once
  // and its id waits in `pendientesBorrar`.
  servicio.intervenir = () => ({ estado: 503 });
  expect((await beto.persona.delete(`/preventa/${beto.id}`)).cuerpo).toEqual({ ok: true });
  expect(leerPreventa(db)).toMatchObject({ vinculos: [{ id: caro.id }], pendientesBorrar: [beto.id] });
  servicio.intervenir = () => undefined;
  // The upload repeats the waiting delete. After it the service turns the phone away and the queue
  // is empty.
  await enviarPreventa(db);
  await expect(beto.catalogo()).rejects.toThrow('ya no está vinculado');
  expect(leerPreventa(db).pendientesBorrar).toEqual([]);
});

test.each([
  ['changed the PIN', { pin: '9753' }, 'Cambió el PIN después de vincular el celular.'],
  ['was switched off', { activo: false }, 'Esa persona no está habilitada.'],
  ['lost the right', { permisos: { chofer: 'ver' } }, 'Ya no tiene el permiso para usar el celular.'],
])('nothing is loaded from somebody who %s, and their phone is unlinked', async (_, cambio, motivo) => {
  const { db, dueno, conTelefono, traer, actividad, almacen, cerveza } = await mayoristaConCelulares();
  const beto = await conTelefono('preventista');
  // An order, a new customer and data about a known one. None may be loaded, and the order has to
  // log its refusal with the reason.
  await beto.mandar({ clienteId: almacen, items: [{ varianteId: cerveza, cantidad: 1 }] });
  await beto.mandar({ cliente: { ref: 'a', nombre: 'Bar Sur' } });
  await beto.mandar({ datosCliente: { clienteId: almacen, ubicacion: { lat: -30, lng: -60 } } });
  await dueno.patch(`/usuarios/${beto.persona.id}`, cambio);
  expect(await traer()).toEqual({ cargados: 0, informes: 0 });
  expect(actividad('pedido_celular_rechazado')).toEqual([
    `No se pudo cargar un pedido que mandó BETO RUIZ desde el celular: ${motivo}`,
  ]);
  expect(['pedido', 'cliente', 'cliente_celular_datos'].flatMap(actividad)).toEqual([]);
  expect(leerPreventa(db)).toMatchObject({ vinculos: [], pendientesBorrar: [] });
  await expect(beto.catalogo()).rejects.toThrow('ya no está vinculado');
});

test('an upload unlinks such a phone only once its orders have left word, and sends it nothing meanwhile', async () => {
  const { db, dueno, conTelefono, servicio, actividad, pedir, almacen, cerveza } =
    await mayoristaConCelulares();
  const beto = await conTelefono('preventista');
  await beto.mandar({ clienteId: almacen, items: [{ varianteId: cerveza, cantidad: 1 }] });
  await dueno.patch(`/usuarios/${beto.persona.id}`, { pin: '9753' });
  // An order taken in the shop would lower the free stock in a new catalogue, so the 100 that the
  // phone still reads shows that nothing was sent to it.
  pedir();
  // While the pull fails, orders may still be waiting at the service. Unlinking now would lose
  // them without a word.
  servicio.intervenir = ({ camino }) => (camino.endsWith('/pedidos') ? { estado: 503 } : undefined);
  await enviarPreventa(db);
  expect((await beto.catalogo()).articulos[0]?.libre).toBe(100);
  servicio.intervenir = () => undefined;
  await enviarPreventa(db);
  expect(actividad('pedido_celular_rechazado')).toHaveLength(1);
  await expect(beto.catalogo()).rejects.toThrow('ya no está vinculado');
});

test('a link whose key was sealed by another installation is dropped', async () => {
  const { db, conTelefono } = await mayoristaConCelulares();
  await conTelefono('preventista');
  // A key sealed under another secret can't be opened here, so the link can serve nobody and the
  // upload removes it.
  const clave = sellar('el secreto de otra PC', 'vinculo', 'ab'.repeat(32));
  cambiarPreventa(db, ({ vinculos }) => ({ vinculos: vinculos.map((v) => ({ ...v, clave })) }));
  await enviarPreventa(db);
  expect(leerPreventa(db).vinculos).toEqual([]);
});

test('by itself, the shop brings the orders and sends the catalogue', async () => {
  const { db, config, conTelefono, servicio, actividad, enLaCalle, almacen, cerveza } =
    await mayoristaConCelulares();
  const beto = await conTelefono('preventista');
  await beto.mandar({ clienteId: almacen, items: [{ varianteId: cerveza, cantidad: 1 }] });
  const caro = await conTelefono('chofer', 'Caro Sosa');
  enLaCalle(caro.persona.id);
  const conLaHoja = async () => (await caro.catalogo()).hojas.length > 0;
  // What a pull takes forces an upload too: this one waits until the timer's has gone up.
  servicio.intervenir = async ({ camino }) => {
    if (camino.endsWith('/pedidos')) await vi.waitUntil(conLaHoja, 15_000);
    return undefined;
  };
  config.sinServicioAutomatico = false;
  // Timers are faked only while they are set and moved on by 45 seconds; the polling below needs
  // real ones. `onTestFinished` runs the function that `programarPreventa` gives back.
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] });
  onTestFinished(programarPreventa(db));
  vi.advanceTimersByTime(45_000);
  vi.useRealTimers();
  await expect.poll(conLaHoja).toBe(true);
  // One is the phone's order, the other comes from `enLaCalle`.
  await expect.poll(() => actividad('pedido')).toHaveLength(2);
});

// Last: the lock-out is the process's, and outlives the shop.
test("wrong PINs count toward the person's lock-out", async () => {
  const { dueno, contratar, nadie } = await mayoristaConCelulares();
  const { id: usuarioId } = await contratar('Beto Ruiz', { preventa: 'ver' });
  // The owner types the wrong PINs, but they count against the phone's person: after five, logging
  // in with the right PIN gets a 429.
  for (let i = 0; i < 5; i++) await dueno.post('/preventa', { usuarioId, pin: '0000' });
  expect((await nadie.post('/ingresar', { usuarioId, pin: PIN_PROPIO })).estado).toBe(429);
});
