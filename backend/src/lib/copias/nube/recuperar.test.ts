/*
 * Recovers a shop from its online copies onto an empty PC, through the same HTTP routes a user's
 * screen would call. `mudanza` sets up both ends: an old PC that has uploaded a copy and photos,
 * and a new one that knows nothing but the rescue code. The tests then differ in what happens
 * between them: a newer code, a broken answer, a restart, a slow download or a dispute over which
 * PC uploads. Where the service must misbehave, `servicio.intervenir` is set before the call and
 * stays until it is replaced. Results are read from the new PC's answers, database and folders.
 */
import { rmSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import {
  adjuntarFoto,
  archivosEn,
  compuerta,
  contenidosEn,
  dejarFacturaPendiente,
  FACTURA_RETENIDA,
  negativa,
} from '#pruebas/copias.ts';
import {
  type Contestacion,
  direccionMuerta,
  type Intervenir,
  servicioEnLineaIntervenido,
  servicioEnLineaReal,
} from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { foto } from '#pruebas/ventas.ts';
import { borrarAjuste } from '../../nucleo/ajustes.ts';
import { leerRubro } from '../../nucleo/rubro.ts';
import { completarAdjuntos } from './adjuntos.ts';
import { cifrarArchivo } from './cifrado.ts';
import { claveDeCopias, estadoCopiaNube } from './estado.ts';
import { enviarSobre, intentarSobre, sobreSellado } from './sobre.ts';
import { subirCopiaNube } from './subir.ts';

/** A shop that uploaded a product with its photo, and an empty PC. */
async function mudanza<Servicio extends { url: string }>(servicio: Servicio) {
  // The order matters: whatever should be in the first copy has to happen before
  // `/nube/copia/ahora`.
  const vieja = await comercioDePrueba('kiosco', { urlServicio: servicio.url });
  await vieja.dueno.post('/productos', { nombre: 'Alfajor secreto' });
  const fotos = await adjuntarFoto(vieja.dueno, 'del alfajor');
  dejarFacturaPendiente(vieja.db);
  // A folder of this PC's own. A test further down checks that a recovered PC is back on the
  // default one.
  await vieja.dueno.put('/copias/carpeta', { carpeta: carpetaDePrueba() });
  await vieja.red.activar(true);
  // The only sale, which is why the copies are later listed with `ultimaVenta: 1`.
  await vieja.dueno.post('/ventas', { items: [{ varianteId: 1, cantidad: 1 }] });
  await vieja.dueno.post('/nube/copia/ahora');
  const nueva = await servidorDePrueba({ urlServicio: servicio.url });
  // `datos` is spread last, so a test can replace the code, even with undefined, or add a
  // `copiaId`.
  const recuperar = (datos: object = {}) =>
    nueva.nadie.post('/nube/recuperar', { codigo: vieja.codigoRescate, ...datos });
  return { servicio, vieja, nueva, fotos, recuperar };
}

test('a new PC gets the shop back, photos and all, from the last rescue code alone', async () => {
  const { servicio, vieja, nueva, fotos, recuperar } = await mudanza(await servicioEnLineaReal());
  // Only the second copy has this product, so the number of products tells which copy was
  // restored.
  await vieja.dueno.post('/productos', { nombre: 'Turrón' });
  await vieja.dueno.post('/nube/copia/ahora');
  // The new code counts only once its envelope has reached the service. Hence the wait for the
  // sealing and then the explicit sending, both before the old PC closes.
  const { codigo } = (await vieja.dueno.post('/rescate/generar')).cuerpo;
  await sobreSellado(vieja.db);
  await enviarSobre(vieja.db);
  const clave = claveDeCopias(vieja.db);
  await vieja.cerrar();

  // The service finds a shop by the finder of its latest envelope, so the earlier code no longer
  // leads anywhere.
  expect(negativa(await recuperar())).toBe('400 No encontramos copias con ese código.');
  // Typed in lower case, it still gives the same finder, because codes are normalised before
  // hashing.
  const { cuerpo } = await nueva.nadie.post('/nube/recuperar/buscar', { codigo: codigo.toLowerCase() });
  expect(cuerpo).toEqual({
    comercio: 'Kiosco La Esquina',
    copias: [2, 1].map((id) => ({
      id,
      fecha: expect.any(String),
      equipo: hostname(),
      ultimaVenta: 1,
    })),
  });
  // Choosing copy 1 passes over the newer one, which has two products. The total of 1 below
  // confirms it.
  expect((await recuperar({ codigo, copiaId: 1 })).cuerpo).toEqual({ comercio: 'Kiosco La Esquina' });

  const dueno = await nueva.entrar(1, '1234');
  expect((await dueno.get('/productos')).cuerpo.total).toBe(1);
  // Its registers find it.
  await expect.poll(() => nueva.red.puerto()).toBeGreaterThan(0);
  expect(nueva.db.prepare('SELECT * FROM comprobantes').get()).toMatchObject(FACTURA_RETENIDA);
  // Awaited here so that the photos are compared after the fetch has ended, not while it may be
  // under way.
  await completarAdjuntos(nueva.db);
  expect(contenidosEn(nueva.config.carpetaAdjuntos)).toEqual(fotos);
  expect((await dueno.get('/copias')).cuerpo.porDefecto).toBe(true);
  expect((await dueno.post('/nube/copia/ahora')).cuerpo).toMatchObject({
    ultima: expect.any(String),
    faltanAdjuntos: false,
  });
  // A valid code doesn't help: once the PC has a shop, neither route may replace it or look for
  // another.
  for (const camino of ['/nube/recuperar', '/nube/recuperar/buscar'])
    expect(negativa(await nueva.nadie.post(camino, { codigo }))).toBe(
      '409 Este sistema ya está configurado.',
    );
  // The downloaded and decrypted working files must be gone after a success too.
  expect(archivosEn(nueva.config.carpetaCopias)).toEqual([]);

  const codigos = [codigo, codigo.replaceAll('-', '')];
  // Gives the secrets that turn up in any file of the folder, so an empty list is the good result.
  const halla = (carpeta: string, secretos: string[]) =>
    secretos.filter((secreto) => contenidosEn(carpeta).some((contenido) => contenido.includes(secreto)));
  // The key is looked for both as hexadecimal text and as raw bytes, and the codes with and
  // without hyphens, since a leak could take either form.
  const secretos = [...codigos, clave.toString('hex'), clave.toString('latin1'), 'Alfajor secreto', ...fotos];
  for (const carpeta of [servicio.carpeta, nueva.config.carpetaRegistros])
    expect(halla(carpeta, secretos)).toEqual([]);
  // Only the codes are looked for here. Each PC rightly holds its own products, photos and key,
  // but a code must not be stored as it is written.
  for (const { carpeta } of [vieja, nueva]) expect(halla(carpeta, codigos)).toEqual([]);

  // The copy itself knew only the earlier code.
  const entrarCon = (escrito: string) =>
    nueva.nadie.post('/rescate/codigo', { usuarioId: 1, pin: '4321', codigo: escrito });
  expect([(await entrarCon(vieja.codigoRescate)).estado, (await entrarCon(codigo)).estado]).toEqual([
    400, 200,
  ]);
});

test('a PC that lost its database and is configured anew leaves the earlier code its copies', async () => {
  const { servicio, vieja, recuperar } = await mudanza(await servicioEnLineaReal());
  await vieja.cerrar();
  // The key was kept in the database, so the PC set up next in the same folder makes another one.
  rmSync(vieja.config.archivoBase);
  const deCero = await comercioDePrueba('kiosco', { urlServicio: servicio.url, carpetaDatos: vieja.carpeta });
  await deCero.dueno.post('/nube/copia/ahora');
  expect((await recuperar()).cuerpo).toEqual({ comercio: 'Kiosco La Esquina' });
  // Two shops, not one overwritten: copies under the new key replace none of those that the
  // earlier code opens.
  expect(servicio.db.cifra`SELECT count(*) FROM comercios`).toBe(2);
});

test('whatever goes wrong on the way gets its sentence, and leaves the PC as it was', async () => {
  const { servicio, vieja, nueva, recuperar } = await mudanza(await servicioEnLineaIntervenido());
  const antes = foto(nueva.db);
  // Builds an intervention for the paths with that ending. A fixed answer is given without asking
  // the service, while a function receives the real body and returns what to send instead.
  // Undefined leaves the other requests alone.
  const en =
    (final: string) =>
    (cambio: Contestacion | ((cuerpo: Buffer) => unknown)): Intervenir =>
    async ({ camino }, pasar) => {
      if (!camino.endsWith(final)) return undefined;
      return typeof cambio === 'function' ? { cuerpo: await cambio((await pasar()).cuerpo) } : cambio;
    };
  const [alBuscar, alBajar] = [en('/buscar'), en('/archivo')];
  // Changes one field of a genuine answer, so that the rest is valid and the failure can only come
  // from that field.
  const conOtro = (campo: object) => alBuscar((cuerpo) => ({ ...JSON.parse(cuerpo.toString()), ...campo }));
  // Sealed with the shop's real key, this text decrypts and unpacks without complaint. It has to
  // be refused later, for not being a database.
  const noEsUnaBase = async () => {
    const archivo = join(carpetaDePrueba(), 'texto');
    writeFileSync(archivo, 'no es una base');
    await cifrarArchivo(archivo, `${archivo}.tvl`, claveDeCopias(vieja.db));
    return readFile(`${archivo}.tvl`);
  };
  const textoSellado = await noEsUnaBase();

  // Each sentence with the faults that must lead to it. Some pairs fail at different depths:
  // `sobre: 7` isn't hexadecimal text at all, while the replaced `sal` is well formed and fails
  // only when the envelope is opened. Likewise, one damaged download keeps its length and another
  // loses its tag.
  const casos: Record<string, Intervenir[]> = {
    'No hay conexión a internet.': [alBuscar('corte'), alBuscar('a medias')],
    'Hubo demasiados intentos.': [alBuscar({ estado: 429 })],
    'No pudimos buscar tus copias.': [
      alBuscar({ estado: 500 }),
      alBuscar(() => Buffer.from('<html>')),
      alBuscar(() => null),
      conOtro({ copias: {} }),
    ],
    'Ese código no abre las copias.': [conOtro({ sobre: 7 }), conOtro({ sal: 'ab'.repeat(16) })],
    'Todavía no hay copias en la nube de ese comercio.': [
      conOtro({ copias: [{ id: '../x' }, { id: 1.5 }, null] }),
    ],
    'Se cortó la conexión mientras bajaba la copia.': [alBajar('corte'), alBajar('a medias')],
    'No pudimos bajar la copia.': [alBajar({ estado: 404 }), alBajar({ estado: 204 })],
    'La copia llegó dañada.': [
      alBajar((cuerpo) => cuerpo.fill(0, 5000, 5016)),
      alBajar((cuerpo) => cuerpo.subarray(0, -100)),
      alBajar(() => textoSellado),
    ],
  };
  for (const [mensaje, intervenciones] of Object.entries(casos)) {
    // The loop assigns straight to the service's property, so each turn installs the next
    // intervention.
    for (servicio.intervenir of intervenciones) {
      expect(negativa(await recuperar())).toBe(`400 ${mensaje}`);
      // Checked after every failure, since a leftover from one case could otherwise go unnoticed
      // behind the next.
      expect(archivosEn(nueva.config.carpetaCopias)).toEqual([]);
    }
  }
  // Emptied so that only the requests made for the malformed codes are counted.
  servicio.llamadas.length = 0;
  // Nothing at all, 11 characters instead of 12, a number of 12 digits, and the right code inside
  // an array.
  for (const codigo of [undefined, 'ABCD-EFGH-JKL', 234_567_892_345, [vieja.codigoRescate]])
    expect(negativa(await recuperar({ codigo }))).toBe('400 El código de rescate tiene 12 letras y números.');
  // It asks for other things by itself.
  const buscadas = servicio.llamadas.filter(({ camino }) => camino.endsWith('/buscar'));
  // No search went out, so such codes are refused on the PC itself. The database is also compared
  // here, after all the failures above.
  expect([buscadas, foto(nueva.db)]).toEqual([[], antes]);
});

test('a PC without the service, or without internet, is told so', async () => {
  // Null means no service is set up; the other is an address where nobody answers. The two must
  // not be confused.
  const casos = [
    [null, 'Esta PC no está conectada al servicio.'],
    [await direccionMuerta(), 'No hay conexión a internet.'],
  ] as const;
  for (const [urlServicio, mensaje] of casos) {
    const { nadie } = await servidorDePrueba({ urlServicio });
    for (const camino of ['/nube/recuperar', '/nube/recuperar/buscar'])
      expect(negativa(await nadie.post(camino, { codigo: 'ABCDEFGHJKLM' }))).toBe(`400 ${mensaje}`);
  }
});

test('during a slow download no second one starts, and a PC that was configured meanwhile stays so', async () => {
  const { servicio, nueva, recuperar } = await mudanza(await servicioEnLineaIntervenido());
  // `empezo` tells the test that the download has begun, and `bajada` holds it until the test lets
  // it go.
  const [empezo, bajada] = [compuerta(), compuerta()];
  servicio.intervenir = async ({ metodo }) => {
    // The search is let through, and only the GET that brings the file waits.
    if (metodo !== 'GET') return undefined;
    empezo.abrir();
    await bajada.abierta;
  };
  // Not awaited yet: the test goes on while this request hangs.
  const primera = recuperar();
  await empezo.abierta;
  expect(negativa(await recuperar())).toBe('409 Ya se está recuperando una copia.');
  await nueva.nadie.post('/primera-configuracion', {
    comercio: 'Otro',
    rubro: 'ropa',
    dueno: 'Eva Luna',
    pin: '1357',
  });
  bajada.abrir();
  // Being empty at the start isn't enough. The PC must be found empty again after the download, or
  // the restored copy would replace the shop set up meanwhile.
  expect(negativa(await primera)).toBe('409 Este sistema ya está configurado.');
  expect((await nueva.nadie.get('/estado')).cuerpo.comercio).toBe('Otro');
  expect(archivosEn(nueva.config.carpetaCopias)).toEqual([]);
});

test.each([
  ['took', undefined],
  ['never got', { estado: 503 }],
])(
  "photos that didn't come down are tried again, after a restart and under a newer code, when the service %s the new PC's envelope",
  async (_, delSobre) => {
    const { servicio, vieja, nueva, fotos, recuperar } = await mudanza(await servicioEnLineaIntervenido());
    // Only the second copy lacks this setting. Finding 'general' after asking for copy 99, which
    // doesn't exist, shows that the newest one was restored.
    borrarAjuste(vieja.db, 'rubro');
    await vieja.dueno.post('/nube/copia/ahora');
    // Taken from the end: the first attachment asked for gets 50 bytes that don't decrypt, the
    // second is cut off halfway. After those two, `pop` gives undefined and requests go through.
    const fallas: Contestacion[] = ['a medias', { cuerpo: Buffer.alloc(50) }];
    servicio.intervenir = ({ camino }) =>
      camino.includes('/adjuntos/') ? fallas.pop() : camino.endsWith('/sobre') ? delSobre : undefined;
    await recuperar({ copiaId: 99 });
    await intentarSobre(nueva.db);
    await completarAdjuntos(nueva.db);
    // A spoilt download must leave no file behind, or it would pass for present and never be
    // fetched again.
    expect([leerRubro(nueva.db), archivosEn(nueva.config.carpetaAdjuntos)]).toEqual(['general', []]);
    expect(estadoCopiaNube(nueva.db).faltanAdjuntos).toBe(true);
    await nueva.cerrar();
    servicio.intervenir = () => undefined;

    // Same data folder, so the stored finder survives the restart and the fetching can resume.
    const otraVez = await servidorDePrueba({ urlServicio: servicio.url, carpetaDatos: nueva.carpeta });
    const dueno = await otraVez.entrar(1, '1234');
    // The new code brings another finder, while photos are still to be fetched. They have to
    // arrive all the same.
    await dueno.post('/rescate/generar');
    await dueno.post('/nube/copia/ahora');
    // Nothing here awaits the fetch itself, so the state is polled until the finder has been
    // cleared.
    await expect.poll(() => estadoCopiaNube(otraVez.db).faltanAdjuntos).toBe(false);
    expect(contenidosEn(otraVez.config.carpetaAdjuntos)).toEqual(fotos);
  },
);

test('the replaced PC hears of it the same day, says why it uploads no more, and takes the shop over again on purpose', async () => {
  const { vieja, nueva, recuperar } = await mudanza(await servicioEnLineaReal());
  await recuperar();
  // This envelope is how the service learns that the new PC is now that shop. Sent explicitly, it
  // is sure to come before the old PC's upload.
  await enviarSobre(nueva.db);
  // The refusal isn't thrown here but kept as the last error, from which `estadoCopiaNube` works
  // out `reemplazada`.
  await subirCopiaNube(vieja.db);
  expect(estadoCopiaNube(vieja.db).reemplazada).toBe(true);
  expect(negativa(await vieja.dueno.post('/nube/copia/ahora'))).toBe(
    '400 Otra PC recuperó este comercio, y ahora las copias las sube ella.',
  );
  expect((await vieja.dueno.get('/nube/copia')).cuerpo.reemplazada).toBe(true);
  // Taking over works in both directions: from here on the old PC uploads again, and it is the new
  // one that gets refused.
  expect((await vieja.dueno.post('/nube/copia/retomar')).cuerpo.reemplazada).toBe(false);
  expect((await vieja.dueno.post('/nube/copia/ahora')).estado).toBe(200);
  const dueno = await nueva.entrar(1, '1234');
  expect((await dueno.post('/nube/copia/ahora')).estado).toBe(400);
});
