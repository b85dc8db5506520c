import { expect, onTestFinished, test, vi } from 'vitest';
import { producto } from '#pruebas/catalogo.ts';
import { compuerta, negativa, sobreEntregado } from '#pruebas/copias.ts';
import { type Contestacion, servicioEnLineaIntervenido } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { PORTAL } from '#pruebas/suplente.ts';
import { celularDe } from '#pruebas/telefono.ts';
import { foto } from '#pruebas/ventas.ts';
import { registro } from '../../nucleo/registro.ts';
import { sellar } from '../../nucleo/sellado.ts';
import { cambiarVinculados } from '../../nucleo/telefonos/vinculos.ts';
import { cambiarMiPin } from '../../nucleo/usuarios.ts';
import { enviarCelular, programarCelular } from './enviar.ts';
import { CELULAR, leerCelular } from './vinculos.ts';

const PIN = '2468';

async function kiosco() {
  const servicio = await servicioEnLineaIntervenido();
  // With the automatic job off, no timed run slips in between the steps of a test and alters the
  // calls it counts.
  const comercio = await comercioDePrueba('kiosco', {
    urlServicio: servicio.url,
    sinServicioAutomatico: true,
  });
  const { db, dueno } = comercio;
  await sobreEntregado(db);
  onTestFinished(() => void vi.useRealTimers());
  return {
    ...comercio,
    servicio,
    // The PIN is changed before entering because linking is refused to whoever hasn't chosen their
    // own. The session returned is the one opened with the new PIN.
    async contratar(permisos: Record<string, 'ver' | 'editar'> = {}, nombre?: string) {
      const { id } = await comercio.empleado({ celular: 'ver', ...permisos }, nombre);
      cambiarMiPin(db, id, PIN);
      return comercio.entrar(id, PIN);
    },
    /** With its first summary up. */
    async vincular(quien: Persona = dueno, nombre?: string) {
      const pin = quien === dueno ? '1234' : PIN;
      const { cuerpo } = await quien.post('/celular', { nombre, pin });
      await enviarCelular(db);
      return celularDe(cuerpo.link, pin);
    },
    /** The links of each upload of one run. */
    async subidos(forzar = false) {
      // One inner list per upload: [[1, 2]] is a single upload with two links, [[1], [2]] would be
      // two uploads, and [] none. Uploads that the service failed count too, since the calls are
      // what is read.
      const antes = servicio.llamadas.length;
      await enviarCelular(db, forzar);
      return servicio.llamadas
        .slice(antes)
        .filter(({ camino }) => camino.endsWith('/celular/datos'))
        .map(({ cuerpo }) => cuerpo.vinculos.map(({ id }: { id: number }) => id));
    },
    /** Holds back the answer to the next such call, once the service has given it. */
    demorar(metodo: string, camino: string) {
      // Two gates: `llego` opens once the service has done its part, and `paso` keeps the answer
      // from the shop until the test lets it go. What happens in between falls in the gap where
      // the service already knows and the shop doesn't.
      const [llego, paso] = [compuerta(), compuerta()];
      servicio.intervenir = async (llamada, pasar) => {
        if (llamada.metodo !== metodo || !llamada.camino.endsWith(camino)) return undefined;
        // Disarmed before the wait, so later calls go straight through, and the test may set
        // another intervention while this answer is held.
        servicio.intervenir = () => undefined;
        const respuesta = await pasar();
        llego.abrir();
        await paso.abierta;
        return respuesta;
      };
      return { llego: llego.abierta, soltar: paso.abrir };
    },
    ids: () => leerCelular(db).vinculos.map(({ id }) => id),
    // Only the date is faked: real timers go on running, so waits and polls still end. The faked
    // date stands still between calls and each one adds to it, so 29 minutes and then 1 make 30.
    pasanMinutos: (minutos: number) => {
      const ahora = Date.now() + minutos * 60_000;
      vi.useFakeTimers({ toFake: ['Date'], now: ahora });
    },
  };
}

test('the link alone has the key, and with the PIN it opens the summary that went up at once', async () => {
  const { db, dueno, servicio } = await kiosco();
  const { cuerpo } = await dueno.post('/celular', { nombre: '  El   de Ana ', pin: '1234' });
  expect(cuerpo).toEqual({
    vinculo: {
      id: 1,
      nombre: 'El de Ana',
      persona: 'ANA GÓMEZ',
      usuarioId: dueno.id,
      mio: true,
      creado: expect.any(String),
      vinculado: false,
      ultimoUso: null,
      bloqueado: false,
    },
    link: expect.stringMatching(/^http:[^#]+\/celular#v=1&c=[\w-]+&k=[\w-]{43}$/),
    vence: expect.any(String),
  });
  const celular = await celularDe(cuerpo.link, '1234');
  // Nothing here starts a run, so the summary can only come from the one that linking sets off.
  // That one isn't awaited by the answer, hence the poll.
  await expect.poll(celular.resumen).toMatchObject({ comercio: 'Kiosco La Esquina', persona: 'ANA GÓMEZ' });

  const lista = (await dueno.get('/celular')).cuerpo;
  expect(lista).toMatchObject({
    vinculos: [{ vinculado: true, ultimoUso: expect.any(String) }],
    sinConexion: false,
  });
  // The key is the link's last 43 characters: at 6 bits each they hold the 256 bits of 32 bytes.
  const clave = Buffer.from(cuerpo.link.slice(-43), 'base64url');
  // The search covers what the database holds, what the list route answers and all that was sent
  // to the service. The key is looked for in both its spellings, and the PIN with its quotes, so
  // that the same digits inside a longer number don't count.
  const todo = foto(db) + JSON.stringify([lista, servicio.llamadas.map((l) => l.cuerpo)]);
  for (const secreto of [clave.toString('hex'), clave.toString('base64url'), '"1234"'])
    expect(todo).not.toContain(secreto);
});

test('linking is refused, with nothing stored, to whoever may not and whenever the service gives no link', async () => {
  const { dueno, empleado, contratar, servicio, vincular, ids } = await kiosco();
  // The name is an object in every request, yet none of the refusals is about it.
  const pedir = async (quien = dueno, pin: unknown = '1234') =>
    negativa(await quien.post('/celular', { pin, nombre: {} }));
  expect(await pedir(await empleado({}, 'Sin Permiso'))).toBe(
    '403 No tenés permiso para ver el comercio desde el celular.',
  );
  expect(await pedir(await empleado({ celular: 'ver' }, 'Recién Llegada'), '5678')).toBe(
    '400 Primero elegí tu propio PIN.',
  );
  expect(await pedir(dueno, [{}])).toBe('401 Ese PIN no coincide.');
  expect(await pedir((await comercioDePrueba()).dueno)).toBe(
    '400 Esta PC no está conectada al servicio de Torvelo.',
  );
  // The last two have a successful answer with unusable contents: an id that isn't whole, and a
  // link without its code.
  const casos: [Contestacion, string][] = [
    ['corte', 'No hay conexión a internet.'],
    [{ estado: 409 }, 'Ya hay 10 celulares vinculados.'],
    [{ estado: 500 }, 'No se pudo vincular el celular.'],
    [PORTAL, 'No se pudo vincular el celular.'],
    [{ cuerpo: { id: 1.5, codigo: 'abc' } }, 'No se pudo vincular el celular.'],
    [{ cuerpo: { id: 1 } }, 'No se pudo vincular el celular.'],
  ];
  for (const [respuesta, frase] of casos) {
    servicio.intervenir = () => respuesta;
    expect(await pedir()).toBe(`400 ${frase}`);
  }
  expect(ids()).toEqual([]);

  servicio.intervenir = () => undefined;
  const beto = await contratar();
  // Five links each for the owner and the employee, so the limit of ten is shown to be the shop's
  // and not each person's.
  for (let i = 0; i < 10; i++) await vincular(i % 2 ? beto : dueno);
  const llamadas = servicio.llamadas.length;
  // The count of calls doesn't move: the eleventh is refused from the shop's own record, without
  // asking the service.
  expect([await pedir(), servicio.llamadas.length]).toEqual([
    '400 Ya hay 10 celulares vinculados.',
    llamadas,
  ]);
});

test("one sees and unlinks one's own phones; whoever changes users, everybody's", async () => {
  const { db, dueno, contratar, vincular, servicio } = await kiosco();
  const [beto, caro] = [await contratar(), await contratar({ usuarios: 'editar' }, 'Caro Sosa')];
  const deAna = await vincular(dueno, 'De Ana');
  const deBeto = await vincular(beto);
  await vincular(caro, 'De Caro');
  const ve = async (quien: Persona) => {
    const { vinculos, sinConexion } = (await quien.get('/celular')).cuerpo;
    return [vinculos.map((v: { nombre: string }) => v.nombre).join(', '), sinConexion];
  };
  // One's own phones come first, even for somebody who sees them all.
  expect([await ve(beto), await ve(caro)]).toEqual([
    ['Mi celular', false],
    ['De Caro, De Ana, Mi celular', false],
  ]);
  expect(negativa(await beto.delete(`/celular/${deAna.id}`))).toBe(
    '403 Sólo podés desvincular tus celulares.',
  );
  // Unlinking an id that doesn't exist succeeds, so repeating it does no harm; an id that isn't a
  // number matches no route.
  expect([(await beto.delete('/celular/99')).cuerpo, (await beto.delete('/celular/x')).estado]).toEqual([
    { ok: true },
    404,
  ]);

  // Nothing is dropped, or counted as deleted, on an answer that isn't the service's whole word.
  const rotas: Contestacion[] = ['corte', { cuerpo: {} }, { cuerpo: { vinculos: [{ id: 'x' }] } }, PORTAL];
  for (const respuesta of rotas) {
    servicio.intervenir = () => respuesta;
    expect(await ve(beto)).toEqual(['Mi celular', true]);
  }
  // The last broken answer is still in force. The phone leaves the list all the same, and its id
  // waits in the queue until a run gets through.
  await caro.delete(`/celular/${deBeto.id}`);
  expect([await ve(beto), leerCelular(db).pendientesBorrar]).toEqual([['', false], [deBeto.id]]);
  servicio.intervenir = () => undefined;
  await enviarCelular(db);
  expect(leerCelular(db).pendientesBorrar).toEqual([]);
  await expect(deBeto.resumen()).rejects.toThrow('ya no está vinculado');
});

test('each side drops what the other lacks, but not a link that was made during the wait', async () => {
  const { db, dueno, vincular, demorar, ids, servicio, pasanMinutos } = await kiosco();
  const huerfano = await vincular();
  // Renumbering the link leaves the two sides at odds: the service has 1, which the shop lacks,
  // and the shop has 77, which the service lacks.
  cambiarVinculados(db, CELULAR, ({ vinculos }) => ({ vinculos: vinculos.map((v) => ({ ...v, id: 77 })) }));
  const { llego, soltar } = demorar('GET', '/vinculos');
  const lista = dueno.get('/celular');
  await llego;
  // With uploads cut, an upload's answer can't be what removes 77; it has to be the list that is
  // being held.
  servicio.intervenir = ({ camino }) => (camino.endsWith('/datos') ? 'corte' : undefined);
  const nuevo = await vincular();
  expect(ids()).toEqual([77, nuevo.id]);
  soltar();
  await lista;
  // The held list was drawn up before the new link and lacks both ids. 77 goes because it was
  // there when the list was asked for; the new one stays because it wasn't.
  expect(ids()).toEqual([nuevo.id]);

  servicio.intervenir = () => undefined;
  await huerfano.resumen();
  // The link that the shop lacks can still be read at first; the run six minutes later is the one
  // that deletes it.
  pasanMinutos(6);
  await enviarCelular(db);
  await expect(huerfano.resumen()).rejects.toThrow('ya no está vinculado');
  await nuevo.resumen();
});

test('a summary goes up when it changed, when it is half an hour old and when forced; a failure marks nothing', async () => {
  const { db, dueno, contratar, vincular, subidos, servicio, ids, pasanMinutos } = await kiosco();
  pasanMinutos(0);
  // From noon, the half hour that follows can't cross into another day.
  vi.setSystemTime(new Date().setHours(12));
  await vincular();
  await vincular(await contratar());
  pasanMinutos(29);
  expect(await subidos()).toEqual([]);
  // The product alters the owner's summary but not the employee's, who may only see the panel.
  // That is why just link 1 goes up below.
  producto(db, 'Alfajor', { stockMinimo: 5 });
  const fallas: [Contestacion, string][] = [
    [{ estado: 500 }, 'El servicio respondió 500'],
    ['corte', 'El servicio de Torvelo no respondió'],
    [PORTAL, 'El servicio respondió algo que no se entiende'],
    [{ cuerpo: {} }, 'El servicio respondió algo que no se entiende'],
  ];
  // Each round tries link 1 again, which shows that the failure before it wasn't noted as an
  // upload.
  for (const [respuesta, error] of fallas) {
    servicio.intervenir = () => respuesta;
    expect([await subidos(), leerCelular(db).ultimoError]).toEqual([[[1]], error]);
  }
  servicio.intervenir = () => undefined;
  expect([await subidos(), leerCelular(db).ultimoError]).toEqual([[[1]], null]);
  pasanMinutos(1);
  // At minute 30 only link 2 is half an hour old, as link 1 went up a minute ago. The second run
  // finds nothing to send, and the forced one takes both in one upload.
  expect([await subidos(), await subidos(), await subidos(true)]).toEqual([[[2]], [], [[1, 2]]]);

  // The service reports that it has already deleted link 2, so the shop drops it without queueing
  // a deletion.
  servicio.intervenir = ({ camino }) =>
    camino.endsWith('/datos') ? { cuerpo: { borrados: [2] } } : undefined;
  await subidos(true);
  expect([ids(), leerCelular(db).pendientesBorrar]).toEqual([[1], []]);
  await dueno.put('/comercio/funciones', { funcion: 'panel_celular', usar: false });
  expect([await subidos(true), (await dueno.get('/celular')).estado]).toEqual([[], 404]);
});

type Kiosco = Awaited<ReturnType<typeof kiosco>>;

test.each<[string, (k: Kiosco, beto: Persona) => Promise<unknown>]>([
  ['loses the permission', ({ dueno }, { id }) => dueno.patch(`/usuarios/${id}`, { permisos: {} })],
  ['is dismissed', ({ dueno }, { id }) => dueno.patch(`/usuarios/${id}`, { activo: false })],
  ['changes their PIN', (_, beto) => beto.post('/mi-pin', { pin: '9753' })],
  [
    'changes it while the panel is switched off',
    async ({ dueno }, beto) => {
      // The change of PIN has to reach the phone even though the panel no longer uploads anything.
      await dueno.put('/comercio/funciones', { funcion: 'panel_celular', usar: false });
      await beto.post('/mi-pin', { pin: '9753' });
    },
  ],
  [
    'has a key that was sealed on another PC',
    ({ db }) => {
      // As long as a real key, 64 hex digits for 32 bytes, but sealed with another installation's
      // secret, so this PC can't open it. The run has to drop the link instead of failing on it.
      const clave = sellar('de otra instalación', 'vinculo', 'ab'.repeat(32));
      cambiarVinculados(db, CELULAR, ({ vinculos }) => ({
        vinculos: vinculos.map((v) => (v.id === 2 ? { ...v, clave } : v)),
      }));
      return enviarCelular(db);
    },
  ],
])('whoever %s loses their phone at once', async (_, cambiar) => {
  const k = await kiosco();
  const beto = await k.contratar();
  // The owner links first, so the employee's phone is number 2, as the case with the foreign key
  // expects.
  const [deAna, deBeto] = [await k.vincular(), await k.vincular(beto)];
  const info = vi.spyOn(registro, 'info');
  onTestFinished(() => info.mockRestore());
  await cambiar(k, beto);
  // The phone is cut off in the background after the change is answered. The catch turns the
  // refusal into text, so the poll can go on until it appears.
  await expect.poll(() => deBeto.resumen().catch(String)).toContain('ya no está vinculado');
  expect(k.ids()).toEqual([deAna.id]);
  // The closing 1 shows that a single phone was unlinked, and the owner's stays.
  expect(info).toHaveBeenCalledWith(expect.stringMatching(/^Celulares desvinculados \(.*\): 1$/));
});

test("recovering the owner's access unlinks their phone", async () => {
  const { nadie, dueno, codigoRescate, vincular } = await kiosco();
  const celular = await vincular();
  // The rescue gives the owner a new PIN, and the phone that was linked with the old one goes with
  // it.
  await nadie.post('/rescate/codigo', { codigo: codigoRescate, usuarioId: dueno.id, pin: '9753' });
  await expect.poll(() => celular.resumen().catch(String)).toContain('ya no está vinculado');
});

test('somebody dismissed during a run loses their phone in the one run that follows it', async () => {
  const { db, dueno, contratar, vincular, demorar, subidos } = await kiosco();
  const beto = await contratar();
  await vincular();
  const deBeto = await vincular(beto);
  const { llego, soltar } = demorar('POST', '/datos');
  // Not awaited: this run stays halfway, with its answer held, while the dismissal, the renaming
  // and another forced run come in.
  void enviarCelular(db, true);
  await llego;
  await dueno.patch(`/usuarios/${beto.id}`, { activo: false });
  await dueno.patch(`/usuarios/${beto.id}`, { nombre: 'Beto Paz' });
  const despues = subidos(true);
  soltar();
  // All that was asked for during the wait comes down to one upload, already without the dismissed
  // person's link.
  expect(await despues).toEqual([[1]]);
  await expect(deBeto.resumen()).rejects.toThrow('ya no está vinculado');
});

test('a PIN that changes while its link is being made gives no phone', async () => {
  const { db, dueno, demorar, ids } = await kiosco();
  const { llego, soltar } = demorar('POST', '/vinculos');
  const vinculando = dueno.post('/celular', { pin: '1234' });
  await llego;
  // By now the service has made the link, but the shop hasn't had the answer. The PIN checked at
  // the start is no longer valid when it arrives, so the link must not survive.
  cambiarMiPin(db, dueno.id, '9753');
  soltar();
  await vinculando;
  await enviarCelular(db);
  expect(ids()).toEqual([]);
});

test('the job takes its first turn after a minute, and none once it is stopped', async () => {
  const { db, config, servicio } = await kiosco();
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'] });
  programarCelular(db);
  // With the automatic job off, programming it sets no timer at all.
  expect(vi.getTimerCount()).toBe(0);
  Object.assign(config, { sinServicioAutomatico: false });
  const detener = programarCelular(db);
  // Exactly the first delay goes by, so one turn starts. Stopping then must leave no timer behind,
  // neither for that delay nor for the repetition.
  vi.advanceTimersByTime(60_000);
  detener();
  expect(vi.getTimerCount()).toBe(0);
  // The real timers have to be back before the poll, which needs them to wait for the run's calls.
  vi.useRealTimers();
  await expect.poll(() => servicio.llamadas.map((l) => l.camino)).toContain('/api/v1/celular/vinculos');
});
