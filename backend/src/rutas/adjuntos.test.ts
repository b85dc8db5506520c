/*
 * Uploads files over HTTP and opens them again through the signed links in the answers, which
 * `nadie`, who hasn't signed in, can use. Around that it checks who may attach or remove, how long
 * a link lasts, what happens when the file is gone from the disk, and how the shop's logo is
 * chosen. `subir` sends a valid picture of product 7 unless told otherwise.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { comercioDePrueba, type Persona } from '#pruebas/servidor.ts';
import { archivoAdjunto } from '../lib/archivos/adjuntos.ts';

// Only one test freezes the date, but the real clock has to return even if it fails halfway.
afterEach(() => void vi.useRealTimers());

const base64 = (contenido: string) => Buffer.from(contenido).toString('base64');
const subir = (quien: Persona, ficha: Record<string, unknown> = {}) =>
  quien.post('/adjuntos', {
    entidad: 'producto',
    entidadId: 7,
    nombre: 'frente.png',
    tipo: 'image/png',
    datos: base64('la foto'),
    ...ficha,
  });
/**
 * The links in the answers start with `/api`, while the paths given to `get` here are written
 * without it.
 */
const abrir = (quien: Persona, url: string) => quien.get(url.replace(/^\/api/, ''));

test('what is attached to a product is listed, and its links open without signing in', async () => {
  const { dueno, nadie } = await comercioDePrueba();
  const pdf = { nombre: 'Guía "año 2"/ñ.pdf', tipo: 'application/pdf', datos: base64('el pdf') };
  const manual = await subir(dueno, pdf);
  const foto = await subir(dueno, { miniatura: base64('la chica') });
  const otra = await subir(dueno, { datos: base64('otra foto') });
  await subir(dueno, { entidadId: 8 });

  expect(foto.estado).toBe(201);
  // The picture is the principal one although the PDF was attached first: a file that isn't an
  // image doesn't take that place. The size is the 7 bytes of "la foto", not the length of its
  // base64.
  expect(foto.cuerpo).toMatchObject({
    nombre: 'frente.png',
    tipo: 'image/png',
    tamano: 7,
    esImagen: true,
    principal: true,
  });
  expect(manual.cuerpo).toMatchObject({ esImagen: false, principal: false, miniatura: null });
  // A picture sent without a thumbnail uses its own link as one.
  expect(otra.cuerpo).toMatchObject({ principal: false, miniatura: otra.cuerpo.url });
  const lista = await dueno.get('/adjuntos?entidad=producto&id=7');
  // The principal one leads and the rest follow in the order of upload. The file attached to
  // product 8 stays out.
  expect(lista.cuerpo).toEqual([foto.cuerpo, manual.cuerpo, otra.cuerpo]);

  expect((await abrir(nadie, foto.cuerpo.url)).cuerpo).toBe('la foto');
  const chica = await abrir(nadie, foto.cuerpo.miniatura);
  expect([chica.cuerpo, chica.encabezados.get('content-type')]).toEqual(['la chica', 'image/jpeg']);
  const { encabezados } = await abrir(nadie, manual.cuerpo.url);
  // Quotes and slashes in the name become a space, one for each run of them: the space before the
  // quote stays and makes two, while the quote and slash after the 2 make one.
  expect(Object.fromEntries(encabezados)).toMatchObject({
    'content-type': 'application/pdf',
    'cache-control': 'private, max-age=3600',
    'content-disposition': "inline; filename*=UTF-8''Gu%C3%ADa%20%20a%C3%B1o%202%20%C3%B1.pdf",
    'x-content-type-options': 'nosniff',
  });

  expect((await dueno.post(`/adjuntos/${foto.cuerpo.id}/quitar`)).cuerpo).toEqual({ ok: true });
  const quedan = await dueno.get('/adjuntos?entidad=producto&id=7');
  // With the principal picture gone the other picture takes its place and moves ahead of the PDF,
  // which is older.
  expect(quedan.cuerpo.map((a: { id: number }) => a.id)).toEqual([otra.cuerpo.id, manual.cuerpo.id]);
  // Removing takes the file off the list, but a link handed out before still opens it.
  expect((await abrir(nadie, foto.cuerpo.url)).cuerpo).toBe('la foto');
});

test('a file of 20 MB comes and goes whole', async () => {
  const { dueno, nadie } = await comercioDePrueba();
  const contenido = 'x'.repeat(20 * 1024 * 1024);
  const { cuerpo } = await subir(dueno, { datos: base64(contenido), tipo: 'text/plain' });
  // Compared with `===` so that a failure prints a boolean and not 20 MB of text.
  expect((await abrir(nadie, cuerpo.url)).cuerpo === contenido).toBe(true);
});

test('a link opens its own file alone, for 12 hours', async () => {
  const { dueno, nadie } = await comercioDePrueba();
  const { cuerpo } = await subir(dueno, { miniatura: base64('la chica') });
  await subir(dueno);
  const url: string = cuerpo.url;
  const vencido = { mensaje: 'Ese enlace venció.', comoSeguir: 'Actualizá la pantalla.' };
  // Each of these changes one part of a good link: the file's id, the thumbnail mark added or
  // taken away, the expiry moved an hour on, the signature altered or cut short, and the whole
  // query dropped.
  const ajenos = [
    url.replace('adjuntos/1/', 'adjuntos/2/'),
    url.replace('?', '?m=1&'),
    cuerpo.miniatura.replace('m=1&', ''),
    url.replace(/v=(\d+)/, (_, v) => `v=${Number(v) + 3_600_000}`),
    url.replace(/f=./, (inicio) => (inicio === 'f=A' ? 'f=B' : 'f=A')),
    url.slice(0, -1),
    url.replace(/\?.*/, ''),
  ];
  for (const ajeno of ajenos) {
    const { estado, cuerpo } = await abrir(nadie, ajeno);
    expect([ajeno, estado, cuerpo.error]).toEqual([ajeno, 403, vencido]);
  }

  const subida = Date.parse(cuerpo.creado);
  // Only `Date` is faked, so the timers that the server and the request need keep running. The
  // checks fall one second before 12 hours and one second after 13, which leaves the exact moment
  // within that hour open.
  vi.useFakeTimers({ toFake: ['Date'], now: subida + 12 * 3_600_000 - 1000 });
  expect((await abrir(nadie, url)).estado).toBe(200);
  vi.setSystemTime(subida + 13 * 3_600_000 + 1000);
  expect((await abrir(nadie, url)).cuerpo.error).toEqual(vencido);
});

test('a file that is missing on this PC says so, and nobody remembers that', async () => {
  // Under Linux the data live in a hidden folder.
  const carpetaDatos = join(carpetaDePrueba(), '.config');
  const { dueno, nadie, db } = await comercioDePrueba('kiosco', { carpetaDatos });
  const { cuerpo } = await subir(dueno);
  expect((await abrir(nadie, cuerpo.url)).cuerpo).toBe('la foto');

  rmSync(archivoAdjunto(db, cuerpo.id, false).ruta);
  const falta = await abrir(nadie, cuerpo.url);
  // No `cache-control` goes with the error, so once the file is restored the same link can show
  // it.
  expect([falta.estado, falta.cuerpo.error, falta.encabezados.get('cache-control')]).toEqual([
    404,
    {
      mensaje: 'No encontramos el archivo en esta PC.',
      comoSeguir: 'Puede recuperarse desde una copia de seguridad.',
    },
    null,
  ]);
});

test('attachments ask for the permission of what they belong to', async () => {
  const { dueno, nadie, empleado } = await comercioDePrueba();
  // Beto may only look at products but may edit expenses, so the same upload is accepted for one
  // and refused for the other.
  const beto = await empleado({ productos: 'ver', gastos: 'editar' });
  const { id } = (await subir(dueno)).cuerpo;
  const noPuede = (que: string) => [403, `No tenés permiso para ${que}.`];
  const casos = [
    [await beto.get('/adjuntos?entidad=producto&id=7'), [200, undefined]],
    [await subir(beto, { entidad: 'gasto' }), [201, undefined]],
    [await subir(beto), noPuede('adjuntar archivos acá')],
    [await beto.post(`/adjuntos/${id}/principal`), noPuede('adjuntar archivos acá')],
    [await beto.post(`/adjuntos/${id}/quitar`), noPuede('adjuntar archivos acá')],
    [await beto.get('/adjuntos?entidad=compra&id=7'), noPuede('ver estos archivos')],
    [await beto.post('/adjuntos/99/quitar'), [404, 'No encontramos ese archivo.']],
    [await dueno.get('/adjuntos?entidad=constructor&id=7'), [400, 'No se pueden adjuntar archivos acá.']],
    [await subir(dueno, { datos: undefined }), [400, 'Elegí un archivo.']],
    [await nadie.get('/adjuntos?entidad=producto&id=7'), [401, 'Tu sesión terminó.']],
  ] as const;
  // Cases that succeed carry no error, hence the `undefined` expected as their message.
  for (const [{ estado, cuerpo }, esperado] of casos) {
    expect([estado, cuerpo.error?.mensaje]).toEqual(esperado);
  }
});

test('the principal image of the business is its logo, on the welcome screen too', async () => {
  const { dueno, nadie, db } = await comercioDePrueba();
  const logo = async () => (await nadie.get('/estado')).cuerpo.logo;
  const { cuerpo } = await subir(dueno, { entidad: 'comercio', entidadId: 1, miniatura: base64('chico') });
  expect(await logo()).toBe(`data:image/jpeg;base64,${base64('chico')}`);
  // Deleting the files one by one walks through the fallbacks: the thumbnail first, then the full
  // picture, and no logo once both are gone.
  rmSync(archivoAdjunto(db, cuerpo.id, true).ruta);
  expect(await logo()).toBe(`data:image/png;base64,${base64('la foto')}`);
  rmSync(archivoAdjunto(db, cuerpo.id, false).ruta);
  expect(await logo()).toBeNull();

  // A full picture serves as the logo up to 400,000 bytes. These are sent without a thumbnail, so
  // nothing smaller can stand in for the one that is a byte over.
  for (const [letras, entra] of [
    [400_000, true],
    [400_001, false],
  ] as const) {
    const datos = base64('x'.repeat(letras));
    const grande = await subir(dueno, { entidad: 'comercio', entidadId: 1, datos });
    await dueno.post(`/adjuntos/${grande.cuerpo.id}/principal`);
    expect((await logo()) !== null).toBe(entra);
  }
});
