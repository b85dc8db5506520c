import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { connect } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import Database from 'better-sqlite3';
import { expect, onTestFinished, test, vi } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { producto } from '#pruebas/catalogo.ts';
import { servicioEnLineaReal } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { sobreSellado } from '#servidor/lib/copias/nube/sobre.ts';
import { encabezadosIdentidad, identidad } from '#servidor/lib/nucleo/servicioEnLinea.ts';
import { hex, llamar, type Pc, pcDePrueba, vincular } from '../pruebas/pc.ts';
import { enSuProceso } from '../pruebas/proceso.ts';
import { POR_DIRECCION } from './carga.ts';
import { ESQUEMA } from './esquema.ts';
import { huella } from './identidad.ts';

const mandarSobre = (pc: Pc, buscador: string) =>
  pc.firmar('/copias/sobre', { buscador, sal: hex(16), sobre: hex(60) });

test('what it confirmed survives a kill, no id comes twice, and it stops in order when asked', async () => {
  const carpeta = carpetaDePrueba();
  const primero = await enSuProceso(carpeta);
  const pc = pcDePrueba(primero.url);
  const [buscador, copia] = [hex(32), randomBytes(100_000)];
  await mandarSobre(pc, buscador);
  const vinculo = await vincular(pc);
  await vinculo.desvincular();
  const { id } = (await pc.post('/copias', copia)).cuerpo;
  const headers = { ...encabezadosIdentidad(pc), 'content-length': 1_000_000 };
  request(`${primero.url}/api/v1/copias`, { method: 'POST', headers })
    .on('error', () => {})
    .write(copia);
  await expect.poll(() => readdirSync(join(carpeta, 'entrando'))).toHaveLength(1);
  await primero.terminar('SIGKILL');

  const { url, terminar } = await enSuProceso(carpeta);
  expect(readdirSync(join(carpeta, 'entrando'))).toEqual([]);
  expect((await llamar(`${url}/api/v1/copias/buscar`, 'POST', {}, { buscador })).cuerpo.copias).toMatchObject(
    [{ id }],
  );
  const bajada = await llamar(`${url}/api/v1/copias/${id}/archivo`, 'GET', { 'x-tvl-buscador': buscador });
  expect(bajada.cuerpo.equals(copia)).toBe(true);
  expect((await vincular(pcDePrueba(url, pc.secreto))).id).toBeGreaterThan(vinculo.id);
  expect(await terminar('SIGTERM')).toBe(0);
  expect(readdirSync(carpeta)).not.toContain('en-linea.db-wal');
  expect(readFileSync(join(carpeta, 'en-linea.db')).includes(identidad(pc).prueba)).toBe(false);
});

test('a new PC gets a shop back from a service that was killed, and which could read none of it', async () => {
  const carpeta = carpetaDePrueba();
  const primero = await enSuProceso(carpeta);
  const { dueno, codigoRescate: codigo, db } = await comercioDePrueba('kiosco', { urlServicio: primero.url });
  producto(db, 'Alfajor secreto');
  await sobreSellado(db);
  expect((await dueno.post('/nube/copia/ahora')).cuerpo.ultima).not.toBeNull();
  await primero.terminar('SIGKILL');
  for (const archivo of readdirSync(carpeta, { recursive: true, withFileTypes: true }).filter((uno) =>
    uno.isFile(),
  )) {
    const contenido = readFileSync(join(archivo.parentPath, archivo.name), 'latin1');
    expect(
      ['Alfajor secreto', codigo, codigo.replaceAll('-', '')].filter((secreto) =>
        contenido.includes(secreto),
      ),
    ).toEqual([]);
  }

  const nueva = await servidorDePrueba({ urlServicio: (await enSuProceso(carpeta)).url });
  expect((await nueva.nadie.post('/nube/recuperar', { codigo })).cuerpo).toEqual({
    comercio: 'Kiosco La Esquina',
  });
  const { cuerpo } = await (await nueva.entrar(dueno.id, '1234')).get('/productos');
  expect(JSON.stringify(cuerpo)).toContain('Alfajor secreto');
});

const CON_ENCABEZADOS = [
  'POST /copias',
  `PUT /adjuntos/${hex(32)}`,
  'POST /adjuntos/lista',
  ...['celular', 'preventa'].flatMap((de) => [
    `POST /${de}/vinculos`,
    `GET /${de}/vinculos`,
    `DELETE /${de}/vinculos/1`,
    `POST /${de}/datos`,
  ]),
  'GET /preventa/pedidos',
  'POST /preventa/pedidos/tomados',
  'POST /calcos/datos',
  'POST /calcos/borrar',
  'GET /mp/estado',
  'POST /mp/conectar',
  'POST /mp/cobros',
  'GET /mp/cobros/x',
  'POST /mp/cobros/1/devolver',
  'GET /tiendas/estado',
  'GET /tiendas/tiendanube/publicaciones?cursor=1&cursor=2',
  'POST /tiendas/tiendanube/actualizar',
  'POST /tiendas/tiendanube/publicar',
  'POST /tiendas/ventas/tomadas',
];
const CON_FIRMA = [
  '/copias/sobre',
  '/adjuntos/faltan',
  '/reportes',
  '/sugerencias',
  '/lectura',
  '/lectura/cupo',
].map((camino) => `POST ${camino}`);

function llamarA(
  url: string,
  ruta: string,
  quien: { instalacion?: string; prueba?: string },
  cuerpo: object = {},
) {
  const [metodo = '', camino] = ruta.split(' ');
  const encabezados = { 'x-tvl-instalacion': quien.instalacion ?? '', 'x-tvl-prueba': quien.prueba ?? '' };
  return llamar(
    `${url}/api/v1${camino}`,
    metodo,
    encabezados,
    metodo === 'GET' ? undefined : { ...cuerpo, ...quien },
  );
}

test.each([false, true])(
  'a number belongs to the first proof that came with it (simulating: %s)',
  async (simular) => {
    const { url } = await servicioEnLineaReal({ simular });
    const pc = pcDePrueba(url);
    expect((await pc.get('/celular/vinculos')).estado).toBe(200);
    const { instalacion, prueba } = identidad(pc);
    for (const ruta of [...CON_ENCABEZADOS, ...CON_FIRMA]) {
      for (const quien of [
        {},
        { instalacion },
        { instalacion, prueba: hex(32) },
        { instalacion: '../../x', prueba },
      ]) {
        expect([ruta, (await llamarA(url, ruta, quien)).estado]).toEqual([ruta, 401]);
      }
    }
  },
);

test('nonsense gets a sentence, never a fault', async () => {
  const { url } = await servicioEnLineaReal({ simular: true });
  const pc = pcDePrueba(url);
  await mandarSobre(pc, hex(32));
  const direccion = { calle: 'Mitre', numero: '1', localidad: 'Tandil', provincia: 'Buenos Aires' };
  const tablero = (await pc.post('/mp/conectar', { direccion })).cuerpo.url;
  await pc.post('/tiendas/tiendanube/conectar');
  for (const cuenta of ['mp', 'tiendanube']) await llamar(`${tablero}/cuentas/${cuenta}/autorizar`, 'POST');

  const nombres =
    'buscador ids vinculos calcos id datos tipo nombre verificador titulo detalle version sugerencias items variantes direccion importeCentavos forma';
  const todosIguales = (valor: unknown) =>
    Object.fromEntries(nombres.split(' ').map((nombre) => [nombre, valor]));
  const disparates = [null, -1, 1e99, 'x\u0000', true, { a: 1 }, [[]]];
  for (const valor of [...disparates, ...disparates.map((uno) => [todosIguales(uno), uno])]) {
    for (const ruta of [
      ...CON_ENCABEZADOS,
      ...CON_FIRMA,
      'POST /copias/buscar',
      'POST /telefonos/1/mensajes',
    ]) {
      const { estado, cuerpo } = await llamarA(url, ruta, identidad(pc), todosIguales(valor));
      expect(estado, `${ruta} con ${JSON.stringify(valor)}`).toBeLessThan(500);
      if (estado >= 400) expect(cuerpo.error).toMatch(/\w+ .+/);
    }
  }
  const sueltos = [
    pc.post('/calcos/datos', Buffer.from('{"cal')),
    pc.get('/calcos/%E0%A4'),
    pc.get('/nada'),
    pc.firmar('/reportes', { detalle: 'x'.repeat(3_000_000) }),
    pc.post('/calcos/datos', Buffer.from(`{"calcos":[],"\\"":${'['.repeat(1e6)}${']'.repeat(1e6)}}`)),
    pc.post('/calcos/datos', { calcos: [], texto: '",[{'.repeat(1e6) }),
  ];
  expect((await Promise.all(sueltos)).map(({ estado }) => estado)).toEqual([400, 400, 404, 413, 413, 200]);
});

test('large bodies that never end fill their share and no more, hold no small call up, and leave nothing behind', async () => {
  const { url } = await servicioEnLineaReal({ proxies: 1 });
  const pc = pcDePrueba(url);
  const cuarto = Buffer.alloc(POR_DIRECCION / 4, ' ');
  const desde = (direccion: string) => ({ ...encabezadosIdentidad(pc), 'x-forwarded-for': direccion });
  const subir = async (direccion: string, largo: number) => {
    const cuerpo = { calcos: [], relleno: ' '.repeat(largo) };
    return (await llamar(`${url}/api/v1/calcos/datos`, 'POST', desde(direccion), cuerpo)).estado;
  };
  const colgadas = [1, 2, 3, 4].map(() =>
    request(`${url}/api/v1/calcos/datos`, {
      method: 'POST',
      headers: { ...desde('10.0.0.1'), 'content-length': cuarto.length },
    }).on('error', () => {}),
  );
  await Promise.all(
    colgadas.map((una) => new Promise((salio) => una.write(cuarto.subarray(200_000), salio))),
  );
  await expect.poll(() => subir('10.0.0.1', 1_000_000)).toBe(503);
  expect([await subir('10.0.0.1', 1000), await subir('10.0.0.2', 1_000_000)]).toEqual([200, 200]);
  for (const una of colgadas) una.destroy();
  await expect.poll(() => subir('10.0.0.1', cuarto.length)).toBe(200);
});

test('a connection that piles calls up without waiting for their answers is cut', async () => {
  const { puerto } = await servicioEnLineaReal();
  const contestadas = async (cuantas: number) => {
    const llamada = (conexion: string) =>
      `GET /celular HTTP/1.1\r\nHost: x\r\nConnection: ${conexion}\r\n\r\n`;
    const conexion = connect(puerto, '127.0.0.1');
    conexion.write(llamada('keep-alive').repeat(cuantas - 1) + llamada('close'));
    return (await text(conexion).catch(() => '')).split('200 OK').length - 1;
  };
  expect([await contestadas(2), await contestadas(200)]).toEqual([2, 0]);
});

test('a fault of its own asks the caller to try again, and the service goes on', async () => {
  const { url, db } = await servicioEnLineaReal();
  const pc = pcDePrueba(url);
  const avisos = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => avisos.mockRestore());
  db.ejecutar`DROP TABLE reportes`;
  expect((await pc.firmar('/reportes', { titulo: 'Error', detalle: 'Algo' })).estado).toBe(503);
  expect(avisos).toHaveBeenCalledOnce();
  expect((await pc.get('/celular/vinculos')).estado).toBe(200);
});

test("a decal is its shop's for good: a PC that recovers the shop takes it over, and nobody else", async () => {
  const { url } = await servicioEnLineaReal();
  const [vieja, nueva, ajena] = [pcDePrueba(url), pcDePrueba(url), pcDePrueba(url)];
  const [id, otro, buscador] = [hex(16), hex(16), hex(32)];
  // Each PC shows a deed of its own, which opens nobody else's decals.
  const titulos = new Map([vieja, nueva, ajena].map((pc) => [pc, hex(32)]));
  const subir = async (pc: Pc, texto: string, ...ids: string[]) =>
    (
      await pc.post('/calcos/datos', {
        titulo: titulos.get(pc),
        calcos: ids.map((id) => ({ id, datos: btoa(texto.repeat(40)) })),
      })
    ).estado;
  const ver = async (cual: string) => {
    const { estado, cuerpo } = await llamar(`${url}/api/v1/calcos/${cual}`, 'GET');
    return estado === 200 ? cuerpo.toString()[0] : estado;
  };
  await mandarSobre(vieja, buscador);
  expect(await subir(vieja, 'a', id)).toBe(200);
  expect([
    await subir(ajena, 'b', id, otro),
    (await ajena.post('/calcos/borrar', { ids: [id] })).estado,
  ]).toEqual([403, 403]);
  expect([await ver(id), await ver(otro), await ver(hex(16))]).toEqual(['a', 'b', 404]);

  await mandarSobre(nueva, buscador);
  expect([await subir(nueva, 'c', id), await ver(id)]).toEqual([200, 'c']);
  expect((await nueva.post('/calcos/borrar', { ids: [id, hex(16)] })).estado).toBe(200);
  expect([await subir(ajena, 'd', id), await ver(id)]).toEqual([403, 404]);
});

test('whoever saw the deed cannot shut the shop out, also of a decal from before there were deeds', async () => {
  const carpeta = carpetaDePrueba();
  const [id, titulo] = [hex(16), hex(32)];
  const secreto = hex(32);
  const { instalacion, prueba } = identidad({ secreto });
  const vieja = new Database(join(carpeta, 'en-linea.db')).exec(`${ESQUEMA[0]}; PRAGMA user_version = 1`);
  vieja
    .prepare("INSERT INTO instalaciones VALUES (1, ?, ?, '', NULL, NULL)")
    .run(instalacion, huella(prueba));
  vieja.prepare('INSERT INTO calcos VALUES (?, 1, ?)').run(id, Buffer.from('de antes'));
  vieja.close();

  const { url } = await servicioEnLineaReal({ carpeta });
  const [duena, ladrona] = [pcDePrueba(url, secreto), pcDePrueba(url)];
  const subir = async (pc: Pc, titulo?: string) =>
    (await pc.post('/calcos/datos', { titulo, calcos: [{ id, datos: btoa('a'.repeat(40)) }] })).estado;
  expect(String((await llamar(`${url}/api/v1/calcos/${id}`, 'GET')).cuerpo)).toBe('de antes');
  expect([await subir(ladrona), await subir(ladrona, titulo), await subir(duena, titulo)]).toEqual([
    403, 403, 200,
  ]);
  for (const otro of [hex(32), undefined]) {
    await subir(ladrona, titulo);
    await subir(ladrona, otro);
    expect(await subir(duena, titulo)).toBe(200);
  }
});

test('reports and suggestions are kept once, and a number used again after a restore is another idea', async () => {
  const { url, db } = await servicioEnLineaReal();
  const [pc, ajena] = [pcDePrueba(url), pcDePrueba(url)];
  for (const dia of [1, 1, 2])
    await pc.firmar('/reportes', { version: '0.1.0', titulo: 'Error', detalle: `Ocurrió: ${dia}` });
  expect(db.cifra`SELECT count(*) FROM reportes`).toBe(2);

  const sugerir = async (quien: Pc, ...creadas: string[]) => {
    const sugerencias = creadas.map((creada) => ({
      id: 1,
      texto: `La idea del ${creada}`,
      quien: 'ANA',
      pantalla: null,
      creada,
    }));
    return (await quien.firmar('/sugerencias', { version: '0.1.0', sugerencias })).cuerpo.estados;
  };
  await sugerir(pc, 'lunes');
  db.ejecutar`UPDATE sugerencias SET estado = 'hecha'`;
  expect(await sugerir(pc, 'lunes')).toMatchObject([
    { id: 1, estado: 'hecha', cambiado: expect.stringMatching(/Z$/) },
  ]);
  expect(await sugerir(ajena)).toEqual([]);
  expect(await sugerir(pc, 'martes')).toMatchObject([{ id: 1, estado: 'nueva', cambiado: null }]);
  expect(await sugerir(pc)).toMatchObject([{ id: 1, estado: 'nueva' }]);
  expect(db.cifra`SELECT count(*) FROM sugerencias`).toBe(2);
});

test('the update feed hands out what the packager leaves for it, and nothing else', async () => {
  const { url, carpeta } = await servicioEnLineaReal();
  const archivos = ['latest.yml', 'Torvelo-0.2.0.exe', 'Torvelo-0.2.0.exe.blockmap'];
  for (const nombre of [...archivos, 'builder-debug.yml'])
    writeFileSync(join(carpeta, 'actualizaciones', nombre), nombre);
  const bajar = (camino: string, encabezados = {}) =>
    llamar(`${url}/descargas/actualizacion/${camino}`, 'GET', encabezados);
  for (const nombre of archivos)
    expect(String((await bajar(`ABCDEFGHJK/${nombre}?noCache=1`)).cuerpo)).toBe(nombre);
  expect(String((await bajar('ABCDEFGHJK/Torvelo-0.2.0.exe', { range: 'bytes=8-12' })).cuerpo)).toBe('0.2.0');
  expect((await bajar('ABCDEFGHJK/Torvelo-0.2.0.exe', { range: 'bytes=900-' })).estado).toBe(416);
  for (const camino of ['builder-debug.yml', 'Torvelo-9.exe', '..%2Fen-linea.db', '']
    .map((uno) => `ABCDEFGHJK/${uno}`)
    .concat('otro/latest.yml')) {
    expect([camino, (await bajar(camino)).estado]).toEqual([camino, 404]);
  }
});
