/*
 * Checks the rules that hold for every HTTP request, whatever it asks for: which hosts are
 * answered, how faults and refusals are worded, how bodies are read, and how files are served.
 * Each test starts its own server, bare or with a shop and its owner signed in, and talks to it
 * over a real connection. Where the test client would tidy up a request, the test uses `fetch` or
 * `node:http` directly to send exactly the odd one it needs.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { registrar } from './lib/nucleo/auditoria.ts';
import { conModoRestaurando } from './lib/nucleo/restaurando.ts';

/** fetch doesn't let anybody choose the Host. */
const pedirConHost = (url: string, host: string, camino = '/api/estado') =>
  new Promise<number | undefined>((listo, fallo) => {
    get(`${url}${camino}`, { headers: { host } }, (res) => {
      // The body isn't read, but it must be drained for the response to end and its connection to
      // be released.
      res.resume();
      listo(res.statusCode);
    }).on('error', fallo);
  });

test('only this PC is answered', async () => {
  const { url } = await servidorDePrueba();
  // The real port goes with the foreign name below, so that the name alone explains the 403.
  const puerto = new URL(url).port;
  const casos = {
    'localhost:1': 200,
    localhost: 200,
    '127.0.0.1': 200,
    LOCALHOST: 403,
    '[::1]': 403,
    '192.168.0.5': 403,
  };
  // The port in the header doesn't matter, but the name must match exactly: `LOCALHOST` in
  // capitals and the IPv6 loopback are refused.
  for (const [host, estado] of Object.entries(casos))
    expect(await pedirConHost(url, host), host).toBe(estado);
  // The same rule covers the screens, not just `/api`.
  expect(await pedirConHost(url, `evil.example:${puerto}`, '/')).toBe(403);
});

test('what cannot be answered says so in words', async () => {
  const { url, nadie } = await servidorDePrueba();
  expect(await nadie.get('/nada')).toMatchObject({
    estado: 404,
    cuerpo: { error: { mensaje: 'Esa función no existe.' } },
  });
  // The bare `/api` must not fall through to the screens' page.
  expect((await fetch(`${url}/api`)).status).toBe(404);
  expect(await nadie.get('/usuarios')).toMatchObject({
    estado: 401,
    cuerpo: { error: { mensaje: 'Tu sesión terminó.', comoSeguir: 'Volvé a entrar con tu PIN.' } },
  });
  // Sent by hand because the body is JSON cut short, which a client that serializes objects can't
  // produce.
  const roto = await fetch(`${url}/api/ingresar`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: '{"pin":',
  });
  expect([roto.status, await roto.json()]).toEqual([
    400,
    { error: { mensaje: 'Llegaron datos incompletos.', comoSeguir: 'Probá de nuevo.' } },
  ]);
  // No body at all is an empty one.
  expect((await nadie.post('/ingresar')).estado).toBe(401);
});

test('a program on this PC may send its JSON in pieces, neither compressed nor of any size', async () => {
  const { url } = await servidorDePrueba();
  const mandar = async (partes: Iterable<string>, headers = {}) => {
    // A stream has no known length, so it goes out in chunks. `Array.from` splits a string by
    // characters: the first call below sends 28 pieces of one character each.
    const body = ReadableStream.from(Array.from(partes, (parte) => Buffer.from(parte)));
    const pedido = { method: 'POST', headers: { 'content-type': 'application/json', ...headers }, body };
    // `fetch` demands `duplex: 'half'` when the body is a stream.
    return (await fetch(`${url}/api/ingresar`, { ...pedido, duplex: 'half' })).status;
  };
  expect(await mandar('{"usuarioId":1,"pin":"9999"}')).toBe(401);
  // The header alone decides: these bytes aren't compressed at all.
  expect(await mandar(['{}'], { 'content-encoding': 'gzip' })).toBe(415);
  const mega = 'x'.repeat(2 ** 20);
  // 41 pieces of 1 MiB each, plus the few characters around them, go past the size that is
  // accepted.
  expect(await mandar(['{"pin":"', ...Array.from({ length: 41 }, () => mega), '"}'])).toBe(500);
});

test('a fault is logged and answered without its words', async () => {
  const { db, dueno } = await comercioDePrueba();
  // With its table renamed, the query fails inside SQLite, and that error's text would name the
  // table. The answer must carry only the general sentence.
  db.exec('ALTER TABLE comercio RENAME TO comercio_perdido');
  const { estado, cuerpo } = await dueno.get('/comercio');
  expect([estado, cuerpo.error.mensaje]).toEqual([500, 'Algo no salió bien.']);
});

test('the answer names the change that this very request made', async () => {
  const { db, dueno } = await comercioDePrueba();
  const alta = await dueno.post('/usuarios', { nombre: 'Beto Ruiz', pin: '5678' });
  expect(alta.estado).toBe(201);
  // The newest change comes first. The number arrives as text in the answer, hence `Number`.
  expect((await dueno.get('/actividad')).cuerpo[0]).toMatchObject({
    id: Number(alta.cambio),
    descripcion: 'Dio de alta a BETO RUIZ',
  });

  // A job writes while a request waits: its row is nobody's to undo here.
  const consulta = dueno.get('/sugerencias');
  // The request above is under way but not awaited, and this runs before the server, in the same
  // process, can handle it. The new row therefore falls between sending and answering.
  registrar(db, {
    usuarioId: null,
    accion: 'modificar',
    entidad: 'sistema',
    descripcion: 'Trabajo de fondo',
  });
  expect((await consulta).cambio).toBeNull();
  expect((await dueno.post('/usuarios', { nombre: 'Beto Ruiz', pin: '5678' })).cambio).toBeNull();
  // An undo succeeds but names no change, so its answer offers nothing further to undo.
  const deshecho = await dueno.deshacer(alta.cambio);
  expect([deshecho.estado, deshecho.cambio]).toEqual([200, null]);
});

test('while a backup is being restored every request waits, and not longer', async () => {
  const { db, nadie } = await servidorDePrueba();
  // The request is made from inside the restoration, the only moment when the 503 can be seen.
  const restauracion = conModoRestaurando(db, async () => {
    const { estado, encabezados, cuerpo } = await nadie.get('/estado');
    expect([estado, encabezados.get('tvl-restaurando')]).toEqual([503, '1']);
    expect(cuerpo.error.mensaje).toBe('Torvelo está restaurando una copia de seguridad.');
    // Failing on purpose shows that the mode also ends when a restoration breaks off: the last
    // request gets 200 again.
    throw new Error('a medias');
  });
  await expect(restauracion).rejects.toThrow('a medias');
  expect((await nadie.get('/estado')).estado).toBe(200);
});

test('the screens open at any of their own addresses', async () => {
  const carpetaPantalla = join(carpetaDePrueba(), 'pantalla');
  mkdirSync(carpetaPantalla);
  writeFileSync(join(carpetaPantalla, 'index.html'), 'INICIO');
  writeFileSync(join(carpetaPantalla, 'app.js'), 'APP');
  mkdirSync(join(carpetaPantalla, 'assets'));
  writeFileSync(join(carpetaPantalla, 'assets', 'app-Df2DV9Gu.js'), 'APP');
  const { url } = await servidorDePrueba({ carpetaPantalla });
  const leer = async (camino: string) => (await fetch(`${url}${camino}`)).text();
  expect(await leer('/')).toBe('INICIO');
  expect(await leer('/productos/12')).toBe('INICIO');
  expect(await leer('/app.js')).toBe('APP');
  // An unknown address under `/api` gets the error, never the page that other unknown addresses
  // get.
  expect(await leer('/api/nada')).toContain('Esa función no existe.');
  // What has its hash in its name never changes, and is asked for once.
  const queda = async (camino: string) => (await fetch(url + camino)).headers.get('cache-control');
  // 31536000 seconds are 365 days, for the name with a hash; `app.js` keeps its name when its
  // content changes, so it gets one hour.
  expect([await queda('/assets/app-Df2DV9Gu.js'), await queda('/app.js')]).toEqual([
    'public, max-age=31536000, immutable',
    'public, max-age=3600',
  ]);
});

test("a part that a file doesn't have, or a file that isn't the one expected, is refused as such", async () => {
  const carpetaPantalla = carpetaDePrueba();
  for (const archivo of ['index.html', 'app.js']) writeFileSync(join(carpetaPantalla, archivo), 'ABCDEF');
  const { url, dueno } = await comercioDePrueba('kiosco', { carpetaPantalla });
  const pdf = { entidad: 'producto', entidadId: 1, tipo: 'application/pdf', datos: btoa('ABCDEF') };
  const adjunto = (await dueno.post('/adjuntos', pdf)).cuerpo.url;

  // The page, a loose file and an attachment must all behave alike, so each holds the same six
  // bytes.
  for (const camino of ['/', '/app.js', adjunto]) {
    const pedir = (headers: Record<string, string>) => fetch(url + camino, { headers });
    // Bytes count from 0: from 4 on, `ABCDEF` leaves 4 and 5, `EF`.
    expect(await (await pedir({ range: 'bytes=4-' })).text()).toBe('EF');
    // The last byte is 5, so a range from 6 has nothing to give, and the 416 states the real size.
    // The second case asks for a version that the file doesn't have.
    for (const [condicion, estado, rango] of [
      [{ range: 'bytes=6-' }, 416, 'bytes */6'],
      [{ 'if-match': '"otro"' }, 412, null],
    ] as const) {
      const { status, headers } = await pedir(condicion);
      const dice = ['content-range', 'content-type', 'cache-control'].map((cual) => headers.get(cual));
      // The refusal is JSON whatever the file's type, and carries no `cache-control`, so it
      // doesn't inherit the file's lifetime.
      expect([status, ...dice], camino).toEqual([estado, rango, 'application/json; charset=utf-8', null]);
    }
  }
});
