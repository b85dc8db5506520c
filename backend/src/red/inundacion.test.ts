/*
 * Sends oversized, compressed and finely chopped bodies, a workbook that expands enormously and
 * hundreds of silent connections, and checks that the shop can go on working. The first test runs
 * the services in a child process, so that their processor time and peak memory can be asked for
 * over IPC. While each load lasts, `durante` keeps scanning a product and measures what the
 * services spend between two scans. The second needs no measuring: it counts closed connections
 * and then makes a register's request.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { connect } from 'node:net';
import { join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { expect, onTestFinished, test } from 'vitest';
import { AISLADO } from '#pruebas/aislado.ts';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { negativa } from '#pruebas/copias.ts';
import { deUnaPieza } from '#pruebas/deUnaPieza.ts';
import { puertoFijo } from '#pruebas/linea.ts';
import { abrirRed, cajaAMano, principalDePrueba } from '#pruebas/red.ts';
import { configurarComercio } from '#pruebas/servidor.ts';
import { crearZip } from '../lib/archivos/planilla/zip.ts';
import { RUTA_CIFRADA } from './cifrado.ts';
import { RUTAS } from './protocolo.ts';

/** Sends what no program of ours would, and gives the status of the answer; undefined for a connection that was cut. */
async function mandar(puerto: number, ruta: string, encabezados: object, cuerpo: Buffer) {
  // An `error` event that nobody listens to would end the test process, and being cut off is an
  // expected result here.
  const socket = connect(puerto, '127.0.0.1').on('error', () => {});
  const lineas = Object.entries({ host: '127.0.0.1', ...encabezados }).map(
    ([nombre, valor]) => `${nombre}: ${valor}\r\n`,
  );
  socket.write(`POST ${ruta} HTTP/1.1\r\n${lineas.join('')}\r\n`);
  socket.write(cuerpo);
  // A closed connection yields a boolean and a failed one an empty list. Neither looks like a
  // status line, so both end as undefined.
  const [respuesta] = await Promise.race([once(socket, 'data'), once(socket, 'close')]).catch(() => []);
  socket.destroy();
  return /^HTTP\/1.1 (\d+)/.exec(String(respuesta))?.[1];
}

/** A small workbook whose sheets are all the same hundred megabytes. */
function libroRepetido() {
  const hojas = ['1', '2', '3'];
  // Each element has 1010 characters, so this is about 1 MB, and the sheet repeats it 100 times.
  // Three sheet names lead to that one file, so reading it for each would mean some 300 MB.
  const nada = `<x de="${' '.repeat(1000)}"/>`.repeat(1000);
  return crearZip([
    ['xl/workbook.xml', hojas.map((hoja) => `<sheet name="${hoja}" r:id="${hoja}"/>`)],
    [
      'xl/_rels/workbook.xml.rels',
      hojas.map((hoja) => `<Relationship Id="${hoja}" Target="worksheets/hoja.xml"/>`),
    ],
    [
      'xl/worksheets/hoja.xml',
      [...Array(100).fill(nada), '<sheetData><row><c><v>1</v></c></row></sheetData>'],
    ],
  ]);
}

/** The services have their process to themselves: what other tests left in this one's memory isn't theirs. */
async function inundable() {
  const puertoRed = await puertoFijo();
  const programa = await deUnaPieza(join(import.meta.dirname, '../../pruebas/inundable.ts'));
  const carpetas = [carpetaDePrueba(), carpetaDePrueba()] as const;
  const opciones = { ...AISLADO, carpetaDatos: carpetas[0], puertoRed };
  // The `ipc` channel brings the addresses first and the usage reports later.
  const proceso = fork(programa, [JSON.stringify(opciones), carpetas[1]], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  onTestFinished(async () => {
    proceso.kill('SIGKILL');
    await once(proceso, 'exit');
  });
  const [urls] = await once(proceso, 'message');
  const { dueno } = await configurarComercio(urls.principal, 'supermercado');
  const caja = await cajaAMano({ dueno, ...(await abrirRed(dueno, () => puertoRed)) });
  // The shop network's port must stay first in `puertos`: the test takes it by position.
  return {
    dueno,
    caja,
    puertos: [puertoRed, ...[urls.principal, urls.enLinea].map((url) => Number(new URL(url).port))],
    // One message asks and the next one answers, so two calls must not overlap. The times come in
    // microseconds and `maxRSS` in kilobytes: 2,500,000 is 2.5 seconds and 204,800 is 200 MB.
    async usado() {
      proceso.send('');
      const [uso] = await once(proceso, 'message');
      return { segundos: (uso.userCPUTime + uso.systemCPUTime) / 1e6, megas: uso.maxRSS / 1024 };
    },
  };
}

test('whatever a hostile device sends, the next scan is answered and the memory holds', async () => {
  const { dueno, caja, puertos, usado } = await inundable();
  await dueno.post('/productos', { nombre: 'Alfajor', codigos: [{ codigo: '7790001' }] });

  /** The most that it worked before it answered a scan, and how much its memory grew. */
  async function durante<T>(ataque: Promise<T>) {
    const antes = await usado();
    let espera = 0;
    let sigue = true;
    const fin = ataque.finally(() => {
      sigue = false;
    });
    let ahora = antes;
    // Runs at least once, even if the load ends immediately, since `sigue` can't change before the
    // first wait.
    while (sigue) {
      expect((await dueno.get('/productos/leer-codigo?codigo=7790001')).estado).toBe(200);
      const despues = await usado();
      // Processor time, not time on the clock, so a busy test machine doesn't count against the
      // services.
      espera = Math.max(espera, despues.segundos - ahora.segundos);
      ahora = despues;
    }
    // `maxRSS` is a peak that never goes down, so the difference only shows growth beyond
    // everything before. Awaiting `fin` also makes a failed load fail the test.
    return { respuesta: await fin, segundos: espera, megas: ahora.megas - antes.megas };
  }
  const muchas = <T>(cuantas: number, una: () => T) => Promise.all(Array.from({ length: cuantas }, una));

  // 39 MB of opening brackets, which compress to very little: the length that is declared says
  // nothing of what comes out.
  const bomba = brotliCompressSync(Buffer.alloc(39 * 2 ** 20, '['));
  const comprimida = {
    'content-type': 'application/json',
    'content-encoding': 'br',
    'content-length': bomba.length,
  };
  // Each chunk takes six bytes to carry one, so 600,000 bytes hold a body of 100,000. The closing
  // chunk of length zero never comes, so the body doesn't end.
  const deAUnByte = Buffer.from('1\r\nx\r\n'.repeat(100_000));
  const enPedazos = { 'tvl-puesto': caja.id, 'tvl-hora': Date.now(), 'transfer-encoding': 'chunked' };
  // Functions, not promises, so that each load starts in its turn and is measured alone: two for
  // each of three ports, six in all.
  const ataques = puertos.flatMap((puerto) => [
    () => muchas(5, () => mandar(puerto, RUTAS.emparejar, comprimida, bomba)),
    () => muchas(40, () => mandar(puerto, RUTA_CIFRADA, enPedazos, deAUnByte)),
  ]);
  for (const atacar of ataques) {
    const { segundos, megas } = await durante(atacar());
    expect(segundos).toBeLessThan(5);
    expect(megas).toBeLessThan(200);
  }

  // The shop's network takes none of that, where a program on this PC may send its body in pieces.
  const [deLaRed = 0] = puertos;
  expect(await mandar(deLaRed, RUTAS.emparejar, enPedazos, deAUnByte)).toBe('415');

  const archivo = (await libroRepetido()).toString('base64');
  const leida = await durante(dueno.post('/importaciones/analizar', { nombre: 'lista.xlsx', archivo }));
  expect(negativa(leida.respuesta)).toBe('400 Esa planilla es demasiado grande.');
  expect(leida.segundos).toBeLessThan(5);
  expect(leida.megas).toBeLessThan(200);
});

test('who opens hundreds of connections cuts off their own', async () => {
  const principal = await principalDePrueba();
  const caja = await cajaAMano(principal);
  let cortadas = 0;
  const calladas = Array.from({ length: 300 }, () =>
    connect(principal.puertoRed, '127.0.0.1')
      .on('error', () => {})
      .on('close', () => cortadas++),
  );
  // `Extranos` keeps 32 for one address, which leaves 268 of these 300 to be cut; 250 allows some
  // slack.
  await expect.poll(() => cortadas).toBeGreaterThan(250);
  expect((await caja.pedir('GET', RUTAS.ping)).estado).toBe(200);
  // Those still open would otherwise outlive the test.
  for (const callada of calladas) callada.destroy();
});
