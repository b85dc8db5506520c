/*
 * Follows sealed requests the whole way: a register built by hand seals one, the main PC opens it
 * and passes it to the API over loopback, and the answer returns sealed. `caja.pedir` does the
 * round trip at once, while `caja.sellar` and `caja.mandar` split it, so that a test can alter an
 * envelope, date it or send it twice. `local` prepares the usual scene. Besides normal work, the
 * tests cover forged, repeated and oversized envelopes, a kill, renewed sessions and a restore.
 */
import { once } from 'node:events';
import { cpSync } from 'node:fs';
import { request } from 'node:http';
import { afterEach, expect, test, vi } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import { adjuntarFoto, compuerta, copiaManual, negativa } from '#pruebas/copias.ts';
import { cajaAMano, principalDePrueba } from '#pruebas/red.ts';
import { servidorDePrueba } from '#pruebas/servidor.ts';
import { columna, sql } from '../../db/sql.ts';
import * as servidores from '../../escuchar.ts';
import { conModoRestaurando } from '../../lib/nucleo/restaurando.ts';
import { MARGEN_HORA_MS, RUTA_CIFRADA } from '../cifrado.ts';
import { MAXIMO_PEDIDO, RUTAS } from '../protocolo.ts';

/**
 * Shared by the tests of refused envelopes, since the reason for a refusal must not show.
 */
const DESCONOCIDA = '401 Esta caja no está conectada a la PC principal.';

// The clock and the spy on `escuchar` are global to this file's tests, and would leak into the
// next one.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/**
 * One confirmed register with a person signed in, and a sale of one unit at 1000.00, written in
 * cents.
 */
async function local() {
  const principal = await principalDePrueba();
  const caja = await cajaAMano(principal);
  const ingreso = await caja.entrar();
  const yerba = (await principal.dueno.post('/productos', { nombre: 'Yerba', precioCentavos: 1000_00 }))
    .cuerpo;
  const venta = { items: [{ varianteId: yerba.variantes[0].id, cantidad: 1 }] };
  return { principal, dueno: principal.dueno, db: principal.db, caja, ingreso, venta };
}

test('a register works as any screen, in its own shift and with its own printer', async () => {
  const { dueno, caja, venta } = await local();
  // Sold on the main PC, so that its shift and the register's have one sale each to tell apart.
  await dueno.post('/ventas', venta);
  const conId = { 'tvl-id-venta': 'una' };
  const vendida = await caja.pedir('POST', '/api/ventas', venta, conId);
  // The same sale id again gets the first answer back, and the count of 1 below shows that nothing
  // was sold twice.
  expect(await caja.pedir('POST', '/api/ventas', venta, conId)).toMatchObject({
    estado: 201,
    cuerpo: vendida.cuerpo,
  });
  expect((await dueno.get('/caja')).cuerpo).toMatchObject({
    actual: { puesto: null, ventas: 1 },
    otras: [{ puesto: 'Caja 2', ventas: 1 }],
  });

  // Two printers saved through the same route: the register's choice must not replace the main
  // PC's.
  await dueno.put('/ventas/ticket', { impresora: 'De la oficina' });
  await caja.pedir('PUT', '/api/ventas/ticket', { impresora: 'Térmica' });
  expect((await dueno.get('/ventas/config')).cuerpo.ticket.impresora).toBe('De la oficina');
  expect((await caja.pedir('GET', '/api/ventas/config')).cuerpo.ticket.impresora).toBe('Térmica');

  // "Ñandú" has 5 letters but takes 7 bytes in UTF-8: a body length counted in letters would cut
  // the JSON short.
  const alta = await caja.pedir('POST', '/api/clientes', { nombre: 'Ñandú' });
  // The id of the change comes in a header, so undoing works from a register only if the relay
  // lets that header through.
  const deshecha = await caja.pedir(
    'POST',
    `/api/actividad/${alta.encabezados.get('tvl-cambio')}/deshacer`,
    {},
  );
  expect([alta.cuerpo.nombre, deshecha.estado]).toEqual(['ÑANDÚ', 200]);
});

test('files and long addresses go through, and a register cannot pass for another', async () => {
  const { dueno, caja } = await local();
  const [foto] = await adjuntarFoto(dueno, 'yerba');
  const [{ url }] = (await dueno.get('/adjuntos?entidad=producto&id=1')).cuerpo;
  const imagen = await caja.pedir('GET', url);
  expect(imagen.cuerpo.toString()).toBe(foto);
  expect(imagen.encabezados.get('x-content-type-options')).toBe('nosniff');
  expect(imagen.encabezados.get('content-security-policy')).toContain("frame-ancestors 'self'");
  expect(imagen.encabezados.get('etag')).toBeNull();

  // The address carries 50,000 characters of filler. It travels inside the sealed body and becomes
  // a real path again on the loopback hop.
  const planilla = await caja.pedir('GET', `/api/ventas/exportar?relleno=${'1,'.repeat(25_000)}`);
  expect(planilla.encabezados.get('content-disposition')).toContain('Ventas');
  // A register that names another in the internal header is still answered as itself: the relay
  // copies listed headers and then sets its own number.
  expect((await caja.pedir('GET', RUTAS.ping, undefined, { 'tvl-interno-puesto': '9' })).cuerpo.nombre).toBe(
    'Caja 2',
  );
});

test('every bad envelope gets the same 401', async () => {
  const { principal, caja } = await local();
  const otra = await cajaAMano(principal);
  // Stops the clock, so that the limits can be tested to the millisecond.
  vi.setSystemTime(Date.now());
  const ping = { m: '', r: RUTAS.ping };
  // Exactly at the margin, which is still accepted; one millisecond more, in `viejo`, is not.
  const usado = caja.sellar(ping, Date.now() - MARGEN_HORA_MS);
  expect((await caja.mandar(usado)).estado).toBe(200);

  // They fail at different stages: number or hour refused before the body is read, contents that
  // don't open because the number and hour are bound into the seal, or a request that opens but
  // can't be put to the API. `repetido` is sound in itself and fails for having been served.
  const sobres = {
    repetido: usado,
    viejo: caja.sellar(ping, Date.now() - MARGEN_HORA_MS - 1),
    futuro: caja.sellar(ping, Date.now() + MARGEN_HORA_MS + 1),
    'con otra hora': { ...caja.sellar(ping), hora: Date.now() + 1 },
    'sin hora': caja.sellar(ping, Number.NaN),
    'de otra caja': { ...caja.sellar(ping), puestoId: otra.id },
    'de ninguna': { ...caja.sellar(ping), puestoId: 99 },
    'sin número': { ...caja.sellar(ping), puestoId: 'uno' },
    vacío: { ...caja.sellar(ping), bytes: Buffer.alloc(0) },
    'sin pedido': caja.sellar(null),
    'fuera de la API': caja.sellar({ r: '/index.html' }),
    'dentro de otro': caja.sellar({ m: 'POST', r: RUTA_CIFRADA }),
    'con una ruta rota': caja.sellar({ r: '/api/estado HTTP/1.1\r\n' }),
    'con un método roto': caja.sellar({ ...ping, m: 'A B' }),
    'con un encabezado roto': caja.sellar({ ...ping, h: { authorization: 'a\r\ntvl-interno-puesto: 2' } }),
  };
  // The label goes along as the message, to tell which envelope failed.
  for (const [cual, sobre] of Object.entries(sobres))
    expect(negativa(await caja.mandar(sobre)), cual).toBe(DESCONOCIDA);

  // Beyond the size limit the connection is cut, so there is no answer to compare.
  await expect(caja.mandar({ ...usado, bytes: Buffer.alloc(MAXIMO_PEDIDO + 1) })).rejects.toThrow();
  // None of those refusals may lock out the register whose number they carried.
  expect((await caja.mandar(caja.sellar(ping))).estado).toBe(200);
});

/** Announces a body of 40 MB and sends none of it. */
async function anunciar(puerto: number, ruta: string, headers: Record<string, string>) {
  const largo = { 'content-length': String(40 * 1024 * 1024) };
  const metodo = ruta === RUTAS.hola ? 'GET' : 'POST';
  const peticion = request({ port: puerto, path: ruta, method: metodo, headers: { ...largo, ...headers } });
  // Sends the headers alone. An answer that comes now was given without waiting for the body.
  peticion.on('error', () => {}).flushHeaders();
  const [respuesta] = await once(peticion, 'response');
  peticion.destroy();
  return respuesta.statusCode;
}

test('a stranger is refused before their body is read, and what comes under a register’s id stops no sale', async () => {
  const { caja, venta } = await local();
  const hora = String(Date.now());
  // The pairing routes are served in clear for small bodies; one announced at 40 MB gets the same
  // answer as an outdated register.
  expect(await anunciar(caja.puerto, RUTAS.hola, {})).toBe(426);
  expect(await anunciar(caja.puerto, RUTAS.emparejar, { 'content-type': 'application/json' })).toBe(426);
  // No headers, a register that doesn't exist, and an hour far outside the margin.
  const ajenas: Record<string, string>[] = [
    {},
    { 'tvl-puesto': '99', 'tvl-hora': hora },
    { 'tvl-puesto': '1', 'tvl-hora': '1' },
  ];
  for (const headers of ajenas) expect(await anunciar(caja.puerto, RUTA_CIFRADA, headers)).toBe(401);

  // A register's number and an hour are enough to have a body read, since the seal can't be
  // checked until it has arrived whole.
  const headers = {
    'tvl-puesto': String(caja.id),
    'tvl-hora': hora,
    'content-length': String(MAXIMO_PEDIDO),
  };
  // Each body stops short of its announced length, so none ends by itself and they pile up in
  // memory together. Their sizes differ so that there is one largest to cut.
  const cortadas = [58, 57, 56].map(async (megas) => {
    const peticion = request({ port: caja.puerto, path: RUTA_CIFRADA, method: 'POST', headers });
    peticion.write(Buffer.alloc(megas * 1024 * 1024));
    // A cut connection gives its size, and an answer would give an array. The race below therefore
    // passes only if the first to settle was cut.
    return await once(peticion, 'response').catch(() => peticion.destroy() && megas);
  });
  expect(await Promise.race(cortadas)).toEqual(expect.any(Number));
  // Sold under the same number while the remaining bodies may still be held.
  expect((await caja.pedir('POST', '/api/ventas', venta)).estado).toBe(201);
});

test('no other program of the PC gets in by the loopback hop', async () => {
  // Must be set before `local()`, which opens the servers whose ports are collected here.
  const escuchados = vi.spyOn(servidores, 'escuchar');
  const { principal, caja } = await local();
  const puertos = (await Promise.all(escuchados.mock.results.map((r) => r.value))).map(servidores.puertoDe);
  // What is left after discarding the shop's network and the main PC's own address is the loopback
  // server.
  const interno = puertos.find((p) => p !== principal.puertoRed && !principal.url.endsWith(`:${p}`));
  // An empty token and one of the real length, 32 bytes in hex. Both name a register that exists,
  // so the token alone decides.
  for (const token of ['', '0'.repeat(64)]) {
    const headers = { 'tvl-interno': token, 'tvl-interno-puesto': String(caja.id) };
    const respuesta = await fetch(`http://127.0.0.1:${interno}${RUTAS.copia}`, { headers });
    expect([respuesta.status, await respuesta.text()]).toEqual([404, '']);
  }
});

test('a change that was served is not served again after a kill, and a slow clock still gets in', async () => {
  const { principal, caja, venta } = await local();
  const vender = (hora: number) => caja.sellar(caja.pedido('POST', '/api/ventas', venta), hora);
  // Dated as far ahead as may be, each outlives by almost ten minutes the file that it is written in.
  const servidos = [];
  // The clock ends 13 minutes on. The first envelope, dated the margin ahead of minute 9, is still
  // within its hour then, so its replay can be refused only because it is remembered.
  for (const minutos of [9, 2, 2]) {
    vi.setSystemTime(Date.now() + minutos * 60_000);
    const sobre = vender(Date.now() + MARGEN_HORA_MS);
    expect((await caja.mandar(sobre)).estado).toBe(201);
    servidos.push(sobre);
  }

  // The folder as a kill would leave it: nothing was closed.
  const carpetaDatos = carpetaDePrueba();
  cpSync(principal.carpeta, carpetaDatos, { recursive: true });
  const { red, db } = await servidorDePrueba({ carpetaDatos });
  // The same register with the same key now talks to the server that started from the copied
  // folder.
  caja.puerto = red.puerto();
  for (const sobre of servidos) expect(negativa(await caja.mandar(sobre))).toBe(DESCONOCIDA);
  // Dated before the new server started: a restart can't simply refuse whatever is older than
  // itself.
  expect((await caja.mandar(vender(Date.now() - 4 * 60_000))).estado).toBe(201);
  // Three sales from before the kill and one after it; a replay that got through would have added
  // a fifth.
  expect(columna(db, sql`SELECT numero FROM ventas`)).toEqual([1, 2, 3, 4]);
});

test('a person gets a new token only while their PIN is the one they signed in with', async () => {
  const { principal, dueno, caja, ingreso } = await local();
  // `marcaPin` is what signing in returned, and stands for the PIN as it was then.
  const renovar = (usuarioId: number, marcaPin: unknown) =>
    caja.pedir('POST', RUTAS.sesion, { usuarioId, marcaPin });
  const { token } = (await renovar(dueno.id, ingreso.marcaPin)).cuerpo;
  const contexto = await caja.pedir('GET', '/api/contexto', undefined, { authorization: `Bearer ${token}` });
  expect(contexto.cuerpo.usuario.id).toBe(dueno.id);

  const beto = await principal.empleado({ ventas: 'ver' });
  const deBeto = (await caja.entrar(beto.id, '5678')).marcaPin;
  // Another person's mark, and none: neither may open the owner's session.
  for (const ajena of [deBeto, undefined]) {
    expect(negativa(await renovar(dueno.id, ajena))).toBe('401 Volvé a entrar con tu PIN.');
  }
  await dueno.patch(`/usuarios/${beto.id}`, { activo: false });
  // The mark is right, but the person was deactivated, and the message says so instead of asking
  // for the PIN.
  expect(negativa(await renovar(beto.id, deBeto))).toBe('401 Esa persona ya no puede entrar.');

  // The rescue sets a new PIN, which makes the mark from the earlier sign-in worthless.
  const rescate = { usuarioId: dueno.id, pin: '4321', codigo: principal.codigoRescate };
  expect((await principal.nadie.post('/rescate/codigo', rescate)).cuerpo).not.toHaveProperty('marcaPin');
  expect(negativa(await renovar(dueno.id, ingreso.marcaPin))).toBe('401 Volvé a entrar con tu PIN.');
});

test('through a restore a register is told to wait, stays paired, and its screen hears of the new data', async () => {
  const { principal, dueno, db, venta } = await local();
  // Made before the second register is paired, so the backup knows nothing of it.
  const { archivo } = await copiaManual(dueno);
  const nueva = await cajaAMano(principal, { nombre: 'Más nueva que la copia' });

  const { abierta, abrir } = compuerta();
  // Not awaited: the restore stays halfway until `abrir()`, leaving time for a request in between.
  const restaurando = conModoRestaurando(db, () => abierta);
  const durante = await nueva.pedir('GET', RUTAS.ping);
  expect([durante.estado, durante.sellada, durante.encabezados.get('tvl-restaurando')]).toEqual([
    503,
    true,
    '1',
  ]);
  abrir();
  await restaurando;
  // The ping was answered but not noted, since contacts aren't written during a restore.
  expect(principal.red.estado().puestos[1]?.ultimoContacto).toBeNull();

  await dueno.post('/copias/restaurar', { archivo });
  const enCola = { idLocal: 'a', usuarioId: dueno.id, entrada: venta };
  // The register missing from the backup is still served: pairings outlive the restore. A sale
  // made offline names its user in the body.
  expect((await nueva.pedir('POST', RUTAS.ventaSinConexion, enCola)).estado).toBe(201);
  await nueva.entrar();
  // The screen sends the mark of the data it was working with. As it isn't the current one, the
  // sale is refused, and the answer brings the current mark.
  const deAntes = await nueva.pedir('POST', '/api/ventas', venta, { 'tvl-restaurada': 'otra' });
  expect(negativa(deAntes)).toBe('409 Se restauró una copia de seguridad.');
  expect(deAntes.encabezados.get('tvl-restaurada')).toEqual(expect.any(String));
});
