/*
 * Drives the cloud backups over HTTP against a running service: test PCs leave envelopes, copies
 * and photos, a rescue code reads them back, and the service's folder shows which files remain.
 * Each test begins with conComercio, which starts a service and gives one PC an envelope, since
 * uploads get 409 before that. Calls through `pc` act as that PC, while `buscar` and `bajar`
 * present only the finder. Waits and ageing are played by pasarMinutos, so months of copies thin
 * out within a test.
 */
import { randomBytes } from 'node:crypto';
import { readdirSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { encabezadosIdentidad } from '#servidor/lib/nucleo/servicioEnLinea.ts';
import { hex, llamar, type Pc, pcDePrueba } from '../pruebas/pc.ts';
import { pasarMinutos } from '../pruebas/reloj.ts';

/**
 * Passing a finder that a shop already has joins `pc` to that shop; the default makes a new code.
 */
async function mandarSobre(pc: Pc, buscador = hex(32)) {
  const sobre = { buscador, sal: hex(16), sobre: hex(60) };
  expect((await pc.firmar('/copias/sobre', sobre)).estado).toBe(200);
  return sobre;
}

async function conComercio(espacio?: number) {
  const servicio = await servicioEnLineaReal(espacio ? { espacio } : {});
  const pc = pcDePrueba(servicio.url);
  const { buscador } = await mandarSobre(pc);
  const buscar = (cual = buscador) =>
    llamar(`${servicio.url}/api/v1/copias/buscar`, 'POST', {}, { buscador: cual });
  return {
    ...servicio,
    pc,
    buscador,
    buscar,
    bajar: (camino: string, cual = buscador) =>
      llamar(`${servicio.url}/api/v1${camino}`, 'GET', { 'x-tvl-buscador': cual }),
    copias: async (cual = buscador): Promise<number[]> =>
      (await buscar(cual)).cuerpo.copias.map(({ id }: { id: number }) => id),
    enDisco: (carpeta = 'archivos') => readdirSync(join(servicio.carpeta, carpeta)),
  };
}

test('a rescue code reaches what every PC of its shop left, until a new one replaces it', async () => {
  const { url, pc, buscador, buscar, bajar, copias } = await conComercio();
  expect((await buscar()).cuerpo.copias).toEqual([]);
  const [copia, foto, idFoto] = [randomBytes(300_000), randomBytes(500), hex(32)];
  const primera = (await pc.post('/copias', copia)).cuerpo.id;
  await pc.put(`/adjuntos/${idFoto}`, foto);

  const nueva = pcDePrueba(url);
  // Without an envelope this PC belongs to no shop yet, hence 409 and not a copy kept apart.
  expect((await nueva.post('/copias', copia)).estado).toBe(409);
  const { sal, sobre } = await mandarSobre(nueva, buscador);
  const segunda = (await nueva.post('/copias', randomBytes(40))).cuerpo.id;
  expect((await buscar()).cuerpo).toMatchObject({ sal, sobre, copias: [{ id: segunda }, { id: primera }] });
  const otraFoto = hex(32);
  expect((await nueva.firmar('/adjuntos/faltan', { ids: [idFoto, otraFoto] })).cuerpo).toEqual({
    faltan: [otraFoto],
  });

  // This replaces the finder on the same shop, so the copies move to the new code. The old PC's
  // repeat below is answered 200 but changes nothing: its finder equals its last one and no shop
  // has it any more.
  const otro = (await mandarSobre(nueva)).buscador;
  // The old PC never heard that its envelope had arrived.
  await mandarSobre(pc, buscador);
  const conElViejo = [
    await buscar(),
    await bajar(`/copias/${primera}/archivo`),
    await bajar(`/adjuntos/${idFoto}`),
  ];
  expect(conElViejo.map(({ estado }) => estado)).toEqual([404, 404, 404]);
  expect(await copias(otro)).toEqual([segunda, primera]);
  expect((await bajar(`/copias/${primera}/archivo`, otro)).cuerpo.equals(copia)).toBe(true);
  expect((await bajar(`/adjuntos/${idFoto}`, otro)).cuerpo).toEqual(foto);
});

test('a PC that was replaced by a recovery uploads no more, until its owner says so', async () => {
  const { url, pc, buscador, buscar } = await conComercio();
  const subir = async (quien: Pc) => (await quien.post('/copias', randomBytes(40))).estado;
  const nueva = pcDePrueba(url);
  await mandarSobre(nueva, buscador);
  expect([await subir(pc), await subir(nueva)]).toEqual([423, 200]);
  const codigoNuevo = { buscador: hex(32), sal: hex(16), sobre: hex(60) };
  // Even a brand new code is refused: this PC already has a shop and isn't in charge of it, so it
  // can't shut the new PC out.
  expect((await pc.firmar('/copias/sobre', codigoNuevo)).estado).toBe(423);
  expect((await buscar()).cuerpo.copias).toHaveLength(1);
  await pc.firmar('/copias/retomar', {});
  expect([await subir(pc), await subir(nueva)]).toEqual([200, 423]);
  // `recupera` is what takes the shop over here. The PC already belongs to the shop that has this
  // finder, so without the flag it would have to be in charge already.
  await nueva.firmar('/copias/sobre', { buscador, sal: hex(16), sobre: hex(60), recupera: true });
  expect([await subir(pc), await subir(nueva)]).toEqual([423, 200]);
});

test("a shop reaches nothing of another's, whatever it names", async () => {
  const { url, pc, bajar, copias } = await conComercio();
  const [foto, idFoto] = [randomBytes(50), hex(32)];
  const { id } = (await pc.post('/copias', randomBytes(40))).cuerpo;
  await pc.put(`/adjuntos/${idFoto}`, foto);

  const ajena = pcDePrueba(url);
  const suyo = (await mandarSobre(ajena)).buscador;
  expect(await copias(suyo)).toEqual([]);
  for (const camino of [`/copias/${id}/archivo`, `/adjuntos/${idFoto}`, '/adjuntos/..%2Fen-linea.db']) {
    expect((await bajar(camino, suyo)).estado).toBe(404);
    // Even the PC that uploaded them can't read them back by path alone: reading takes the finder.
    expect((await pc.get(camino)).estado).toBe(401);
  }
  expect((await ajena.firmar('/adjuntos/faltan', { ids: [idFoto] })).cuerpo.faltan).toEqual([idFoto]);
  expect((await ajena.put('/adjuntos/..%2Fen-linea.db', foto)).estado).toBe(400);
  // The same id in another shop is another photo, so this must not overwrite the first one.
  await ajena.put(`/adjuntos/${idFoto}`, randomBytes(50));
  expect((await bajar(`/adjuntos/${idFoto}`)).cuerpo).toEqual(foto);
});

test('whoever guesses at codes waits, also with the right one', async () => {
  const { buscar, bajar } = await conComercio();
  // Five rounds of two wrong finders make ten misses, counted together for both routes. The right
  // code in between neither adds to them nor resets them.
  for (let i = 0; i < 5; i++) {
    expect((await buscar()).estado).toBe(200);
    expect((await buscar(hex(32))).estado).toBe(404);
    expect((await bajar('/copias/1/archivo', hex(32))).estado).toBe(404);
  }
  expect((await buscar()).estado).toBe(429);
  pasarMinutos(15);
  expect((await buscar()).estado).toBe(200);
});

test('nor does an envelope help to guess, though many new shops may share an address', async () => {
  const { pc, copias } = await conComercio();
  const mandar = async (buscador: string) =>
    (await pc.firmar('/copias/sobre', { buscador, sal: hex(16), sobre: hex(60) })).estado;
  // With the envelope from conComercio these 99 make 100, so the next one is refused.
  for (let i = 1; i < 100; i++) expect(await mandar(hex(32))).toBe(200);
  const ultimo = hex(32);
  expect(await mandar(ultimo)).toBe(429);
  pasarMinutos(15);
  expect([await mandar(ultimo), await copias(ultimo)]).toEqual([200, []]);
});

test('an upload that breaks off leaves nothing', async () => {
  const { url, pc, copias, enDisco } = await conComercio();
  const headers = { ...encabezadosIdentidad(pc), 'content-length': 1_000_000 };
  // Destroying the request raises an error on it, which would fail the run if nothing listened.
  const subida = request(`${url}/api/v1/copias`, { method: 'POST', headers }).on('error', () => {});
  subida.write(randomBytes(200_000));
  // Waits until the partial file exists; otherwise the empty folder expected below would prove
  // nothing.
  await expect.poll(() => enDisco('entrando')).toHaveLength(1);
  subida.destroy();
  await expect.poll(() => enDisco('entrando')).toEqual([]);
  expect([await copias(), enDisco()]).toEqual([[], []]);
});

test('a start clears away what a crash left, and nothing else', async () => {
  const { pc, carpeta, cerrar, enDisco } = await conComercio();
  await pc.post('/copias', randomBytes(40));
  await pc.put(`/adjuntos/${hex(32)}`, randomBytes(40));
  const suyos = enDisco();
  writeFileSync(join(carpeta, 'archivos', 'de-nadie'), 'resto');
  await cerrar();
  await servicioEnLineaReal({ carpeta });
  expect([suyos.length, enDisco()]).toEqual([2, suyos]);
});

test('space is limited, and photos never crowd out the newest copy', async () => {
  const { pc, copias, enDisco } = await conComercio(2000);
  const foto = hex(32);
  // Half of the 2000 is for photos, so two different ones of 600 don't fit in 1000. All three may
  // pass the check made before receiving; the one repeated once the contents are in decides. Two
  // uploads of the same id don't compete, since the later replaces the earlier.
  const aLaVez = await Promise.all(
    [foto, foto, hex(32)].map((id) => pc.put(`/adjuntos/${id}`, randomBytes(600))),
  );
  expect(aLaVez.map(({ estado }) => estado)).toContain(507);
  expect(enDisco()).toHaveLength(1);

  const subir = async (bytes: number) => (await pc.post('/copias', randomBytes(bytes))).cuerpo.id;
  // Counted from the newest, 400 and 800 fit in the copies' 1000 but 1200 doesn't, so the first
  // copy goes. The photo's 600 doesn't count here.
  const [, segunda, tercera] = [await subir(400), await subir(400), await subir(400)];
  expect(await copias()).toEqual([tercera, segunda]);
  expect((await pc.post('/copias', randomBytes(5_000_000))).estado).toBe(507);
  expect(await copias()).toEqual([tercera, segunda]);
  // Exactly the limit still fits, and leaves room for no older copy. The two files are this copy
  // and the photo.
  const grande = await subir(1000);
  expect([await copias(), enDisco().length]).toEqual([[grande], 2]);
});

test('old copies thin out to one a week and one a month, and many in one day wipe out no other day', async () => {
  const { pc, buscar, enDisco } = await conComercio();
  for (let dia = 0; dia < 90; dia++) {
    pasarMinutos(24 * 60);
    await pc.post('/copias', randomBytes(40));
  }
  for (let i = 0; i < 20; i++) await pc.post('/copias', randomBytes(40));
  const copias: { fecha: string }[] = (await buscar()).cuerpo.copias;
  const dias = copias.map(({ fecha }) => (Date.now() - Date.parse(fecha)) / 86_400_000);
  // Today gives the five newest copies, and the seven days add one for each of the six days
  // before.
  expect(dias.slice(0, 11)).toEqual([0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6]);
  expect(dias.filter((hace) => hace > 6 && hace <= 28).length).toBeGreaterThanOrEqual(3);
  // The first copy is 89 days old and its month ends at most 30 days after it, so the newest of
  // that month is at least 59 days old.
  expect(dias.at(-1)).toBeGreaterThanOrEqual(59);
  // Eleven from above, up to four earlier weeks and up to three earlier months: 18.
  expect(dias.length).toBeLessThanOrEqual(18);
  expect(enDisco()).toHaveLength(dias.length);
});

test('a photo goes once no copy shows it, and never while one may that said nothing', async () => {
  const { pc, enDisco } = await conComercio();
  const [siempre, borrada, nueva] = [hex(32), hex(32), hex(32)];
  const faltan = async () =>
    (await pc.firmar('/adjuntos/faltan', { ids: [siempre, borrada, nueva] })).cuerpo.faltan;
  async function copiar(ids?: string[]) {
    const lista = ids && (await pc.post('/adjuntos/lista', { ids })).cuerpo.lista;
    // Without ids no list is named, so the service can't tell which photos the copy shows and must
    // delete none.
    const encabezados = { ...encabezadosIdentidad(pc), ...(lista && { 'x-tvl-lista': String(lista) }) };
    await llamar(`${pc.url}/api/v1/copias`, 'POST', encabezados, randomBytes(40));
    pasarMinutos(24 * 60);
  }
  /** For longer than any copy of now is kept. */
  async function unAno(ids?: string[]) {
    // Each round spans 7 + 24 = 31 days, so thirteen span 403 and outlast the twelve monthly
    // copies.
    for (let mes = 0; mes < 13; mes++) {
      for (let i = 0; i < 7; i++) await copiar(ids);
      pasarMinutos(24 * 24 * 60);
    }
  }

  await copiar([siempre, borrada]);
  for (const id of [siempre, borrada]) await pc.put(`/adjuntos/${id}`, randomBytes(40));
  await copiar([siempre]);
  // No copy has listed this photo yet. It is noted under the latest copy, so that it isn't deleted
  // before the next one can name it.
  await pc.put(`/adjuntos/${nueva}`, randomBytes(40));
  for (let i = 0; i < 5; i++) await copiar([siempre, nueva]);
  expect(await faltan()).toEqual([]);
  await copiar();
  // Copies 32 days apart fall in eleven different months, so the one without a list stays as the
  // twelfth and still protects `borrada`.
  for (let mes = 0; mes < 11; mes++) {
    pasarMinutos(31 * 24 * 60);
    await copiar([siempre, nueva]);
  }
  expect(await faltan()).toEqual([]);
  await unAno([siempre, nueva]);
  expect(await faltan()).toEqual([borrada]);
  // Now the copies that remain have no list, so the other two photos stay although no list names
  // them any longer.
  await unAno();
  expect(await faltan()).toEqual([borrada]);
  expect(enDisco().length).toBeGreaterThan(2);
});
