/*
 * Follows a PC as it becomes a register of a main PC, works as one and stops being one, through
 * the HTTP routes that its screen would use. `pcEnLaRed` gives a PC not yet linked, while
 * `cajaDePrueba` and `localConCaja` give one already working. The `linea` between both PCs can be
 * cut, restored or made to answer wrongly. Within a test the steps build on each other, so their
 * order matters. Two tests need no shop: they try the search over UDP and the addresses that it
 * probes.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { copyFileSync, existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import type { NetworkInterfaceInfo } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { cajaDePrueba, localConCaja, pcEnLaRed, pedirConectarse } from '#pruebas/cajaConectada.ts';
import { archivosEn, copiaManual, negativa } from '#pruebas/copias.ts';
import { enClaro, type Falla, pierde } from '#pruebas/linea.ts';
import { servicioEnLineaDePrueba } from '#pruebas/servicioEnLinea.ts';
import { comercioDePrueba, configurarComercio } from '#pruebas/servidor.ts';
import { columna, sql } from '../../db/sql.ts';
import { carpetaCopias } from '../../lib/copias/enEstaPc.ts';
import { enviarSobre, sobreSellado } from '../../lib/copias/nube/sobre.ts';
import { buscarPrincipales, direccionesDeDifusion } from './conectar.ts';

test('a new PC finds the main one, pairs, waits for the owner, works and is unlinked, all without a restart', async () => {
  const comercio = await comercioDePrueba();
  const pc = await pcEnLaRed(comercio);
  const { nadie, linea } = pc;
  const enlace = join(pc.carpeta, 'caja-conectada.json');
  // Before pairing, the two readings answer with an empty state, while asking for a check is an
  // error.
  expect((await nadie.get('/caja-conectada')).cuerpo).toEqual({ conectada: false });
  expect((await nadie.get('/caja-conectada/pendientes')).cuerpo).toEqual([]);
  expect(negativa(await nadie.post('/caja-conectada/revisar'))).toBe('404 Esta PC no es una caja conectada.');

  // The spaces around the address are deliberate: it is trimmed before use.
  const [encontrada] = (await nadie.post('/caja-conectada/buscar', { direccion: ' 127.0.0.1 ' })).cuerpo;
  expect(encontrada).toMatchObject({
    comercio: 'Kiosco La Esquina',
    direccion: '127.0.0.1',
    puerto: linea.puerto,
  });
  const { codigo } = (await comercio.dueno.post('/red/codigo')).cuerpo.codigo;
  // Pairing reuses the address and port that the search gave, so the test also proves that the
  // result of one route serves as input for the other.
  const conectar = (escrito: string) =>
    nadie.post('/caja-conectada/conectar', { ...encontrada, codigo: escrito });
  const errada = await conectar('1');
  expect([negativa(errada), errada.cuerpo.error.comoSeguir]).toEqual([
    '400 El código no coincide.',
    'Revisá los 6 números que muestra la PC principal.',
  ]);

  // The code is typed in two halves, as 123 456 for 123456, and has to be accepted with the space.
  const { cuerpo: esperando } = await conectar(`${codigo.slice(0, 3)} ${codigo.slice(3)}`);
  // `verificacion` is read at the main PC and then expected at the register, since the owner
  // compares the two before confirming.
  const [{ id, verificacion }] = (await comercio.dueno.get('/red')).cuerpo.porConfirmar;
  const ultimoError = `Falta confirmar esta caja en la PC principal (código ${verificacion}).`;
  expect(esperando).toMatchObject({
    conectada: true,
    conectado: false,
    nombre: 'Caja 2',
    verificacion,
    ultimoError,
  });
  // The mask leaves only the permission bits of the mode. 0o600 means that just the account that
  // owns the link file can read or write it; Windows doesn't keep such bits.
  if (process.platform !== 'win32') expect(statSync(enlace).mode & 0o777).toBe(0o600);
  expect(await pc.revisar()).toMatchObject({ conectado: false, ultimoError, ultimaCopia: null });
  expect(negativa(await nadie.get('/estado'))).toBe('423 Falta confirmar esta caja en la PC principal.');
  expect(negativa(await conectar(codigo))).toBe('409 Esta PC ya es una caja conectada.');
  // Asked of the main PC itself: a PC that already has a shop can't search for another to join.
  expect(negativa(await comercio.nadie.post('/caja-conectada/buscar', { direccion: '127.0.0.1' }))).toBe(
    '409 Esta PC ya tiene un comercio cargado.',
  );

  // Both changes are made at the main PC. The register learns of them at its next `revisar`, which
  // also brings the first copy and rewrites the link file.
  await comercio.dueno.post(`/red/puestos/${id}/confirmar`);
  await comercio.dueno.put(`/red/puestos/${id}`, { nombre: 'Fiambrería' });
  const lista = { conectado: true, nombre: 'Fiambrería', verificacion: null, ultimoError: null };
  expect(await pc.revisar()).toMatchObject({ ...lista, ultimaCopia: expect.any(String) });
  expect(JSON.parse(readFileSync(enlace, 'utf8'))).toMatchObject({
    nombre: 'Fiambrería',
    verificacion: null,
  });
  expect((await nadie.get('/estado')).cuerpo).toMatchObject({ configurado: true, puesto: lista });
  // The step before an update succeeds on a register, yet leaves no file in its backups folder.
  expect([pc.copiaAntesDeActualizar(), archivosEn(pc.config.carpetaCopias)]).toEqual([true, []]);

  // Once the register is confirmed, neither someone without a session nor an employee can unlink
  // it.
  const cajero = await pc.entrar((await comercio.empleado({ ventas: 'ver' })).id, '5678');
  for (const quien of [nadie, cajero]) {
    expect(negativa(await quien.post('/caja-conectada/desconectar'))).toBe(
      '403 Sólo el dueño puede desconectar esta caja.',
    );
  }
  // Unlinking deletes the link file and the copy, and the same running process answers again as a
  // PC with no shop.
  const dueno = await pc.entrar(comercio.dueno.id, '1234');
  expect((await dueno.post('/caja-conectada/desconectar')).cuerpo).toEqual({ conectada: false });
  expect([existsSync(enlace), existsSync(join(pc.carpeta, 'copia-de-la-principal'))]).toEqual([false, false]);
  expect((await nadie.get('/estado')).cuerpo).toMatchObject({ configurado: false });
});

test('a register that nobody confirmed has nothing to sell from, and anybody can take it back', async () => {
  const comercio = await comercioDePrueba();
  const pc = await pcEnLaRed(comercio);
  await pedirConectarse(comercio, pc);
  // The line is cut so that whatever is answered comes from the register alone. It has no copy
  // before being confirmed, so even a made-up path gets the 503.
  await pc.linea.cortar();
  for (const respuesta of [
    await pc.nadie.get('/estado'),
    await pc.nadie.post('/ventas'),
    await pc.nadie.post('/x'),
  ]) {
    expect(negativa(respuesta)).toBe('503 No hay conexión con la PC principal.');
  }
  // No session is needed here, unlike with a confirmed register, since there is no copy with users
  // to enter with.
  expect((await pc.nadie.post('/caja-conectada/desconectar')).cuerpo).toEqual({ conectada: false });
});

test('only a PC that is no register uses the online service, from the moment that it is unlinked', async () => {
  // The service has an address set from the start, so a false `copiaNube` comes from being a
  // register and not from lacking a service.
  const caja = await cajaDePrueba(await comercioDePrueba(), { urlServicio: 'http://127.0.0.1:9' });
  const reiniciada = await caja.reiniciar();
  await caja.linea.cortar();
  expect((await reiniciada.nadie.get('/estado')).cuerpo.copiaNube).toBe(false);
  // The same process goes on after this, so `copiaNube` has to turn true without another restart.
  await (await reiniciada.entrar(caja.dueno.id, '1234')).post('/caja-conectada/desconectar');
  expect((await reiniciada.nadie.get('/estado')).cuerpo).toMatchObject({
    configurado: false,
    copiaNube: true,
  });
});

test("a PC that was a register for a while guards its own shop's copies with one envelope", async () => {
  const servicio = await servicioEnLineaDePrueba();
  const comercio = await comercioDePrueba();
  const pc = await pcEnLaRed(comercio, { urlServicio: servicio.url, sinServicioAutomatico: true });
  await pedirConectarse(comercio, pc);
  await pc.nadie.post('/caja-conectada/desconectar');
  await configurarComercio(pc.url, 'kiosco');
  // The envelope has to be sealed before it is sent. The list below is compared whole, so a second
  // call to the service would fail the test too.
  await sobreSellado(pc.db);
  await enviarSobre(pc.db);
  expect(servicio.llamadas.map((l) => l.camino)).toEqual(['/api/v1/copias/sobre']);
});

test('a pairing that goes wrong says why, and leaves the PC as it was', async () => {
  const comercio = await comercioDePrueba();
  const { nadie, linea } = await pcEnLaRed(comercio);
  // Each attempt asks for a fresh code, so that a refusal is due to the fault being tried and not
  // to a code already used.
  const conectar = async (datos = {}) => {
    const { codigo } = (await comercio.dueno.post('/red/codigo')).cuerpo.codigo;
    return negativa(
      await nadie.post('/caja-conectada/conectar', { direccion: '127.0.0.1', codigo, ...datos }),
    );
  };
  // A path, a user part, a port inside the address, incomplete or out of range numbers, IPv6, a
  // space and values that are no text. Pairing refuses them with a message, while the search just
  // finds nothing.
  for (const direccion of ['a/b', 'a@127.0.0.1', '127.0.0.1:80', '1', '300.1.1.1', '::1', 'a b', 7, {}]) {
    expect(await conectar({ direccion })).toBe('400 Elegí la PC principal.');
    expect((await nadie.post('/caja-conectada/buscar', { direccion })).cuerpo).toEqual([]);
  }
  // An address of only spaces counts as none. A port has to be a number from 1 to 65535, so 0 and
  // 65536 are the first ones outside at each end.
  for (const datos of [
    { direccion: ' ' },
    { puerto: 0 },
    { puerto: 65_536 },
    { puerto: 'x' },
    { puerto: {} },
  ]) {
    expect(await conectar(datos)).toBe('400 Elegí la PC principal.');
  }

  // Each fault gets one step further than the one before: no answer, an answer without a register
  // id, one with the id but no keys, and one with keys that can't be used. The message has to tell
  // them apart.
  const fallas: [Falla, string][] = [
    [pierde, 'No hay respuesta de la PC principal.'],
    [enClaro(200, {}), 'No se pudo conectar.'],
    [enClaro(200, { puestoId: 1 }), 'La PC principal tiene una versión anterior de Torvelo.'],
    [enClaro(200, { puestoId: 1, publica: 'x', claveCifrada: 'y' }), 'No se pudo conectar la caja.'],
  ];
  for (const [falla, mensaje] of fallas) {
    linea.fallar(falla);
    expect(await conectar()).toBe(`400 ${mensaje}`);
    expect((await nadie.post('/caja-conectada/buscar', { direccion: '127.0.0.1' })).cuerpo).toEqual([]);
  }
  // Checked after all the failures: none of them may leave a half-made link.
  expect((await nadie.get('/caja-conectada')).cuerpo).toEqual({ conectada: false });
});

test('discovery lists each main PC once, and nothing else that answers', async () => {
  const vecino = createSocket('udp4');
  // Registered before the socket is used, so that it is closed even if an expectation fails.
  onTestFinished(() => void vecino.close());
  vecino.on('message', (sonda, { port, address }) => {
    // Port 5001 is announced twice and the later name must win. The one at 5002 sends back the
    // text of the probe as its `equipo`, so the expected result also fixes what the probe says.
    // The other entries have a wrong `tvl`, an unusable port or no object at all.
    const anuncios = [
      { tvl: 1, puerto: 5001, comercio: 'Vieja' },
      { tvl: 1, puerto: 5002, equipo: String(sonda) },
      { tvl: 1, puerto: 5001, comercio: 'Kiosco' },
      { tvl: 2, puerto: 5003 },
      { tvl: 1, puerto: 0 },
      { tvl: 1, puerto: {} },
      null,
    ];
    // The lone brace is broken JSON, and it goes first: a message that can't be parsed must not
    // stop those that follow.
    for (const mensaje of ['{', ...anuncios.map((a) => JSON.stringify(a))])
      vecino.send(mensaje, port, address);
  });
  // Port 0 lets the system choose a free one, which can be read only once the socket is listening.
  await once(vecino.bind(0, '127.0.0.1'), 'listening');
  expect(await buscarPrincipales(vecino.address().port, ['127.0.0.1'])).toEqual([
    { comercio: 'Kiosco', equipo: '', direccion: '127.0.0.1', puerto: 5001 },
    { comercio: '', equipo: 'TVL-BUSCAR-PRINCIPAL-1', direccion: '127.0.0.1', puerto: 5002 },
  ]);
});

test('the probe is meant for every network that the PC is on', () => {
  const red = (address: string, netmask: string, internal = false): NetworkInterfaceInfo => {
    return { address, netmask, internal, family: 'IPv4', mac: '', cidr: null };
  };
  const placas = {
    lo: [red('127.0.0.1', '255.0.0.0', true)],
    cable: [red('192.168.1.20', '255.255.255.0'), red('192.168.1.21', '255.255.255.0')],
    wifi: [red('10.0.5.7', '255.255.252.0')],
  };
  expect(direccionesDeDifusion(placas)).toEqual(['255.255.255.255', '192.168.1.255', '10.0.7.255']);
});

test('the owner tells a register where the main PC has moved to, and its waiting sale arrives', async () => {
  const { caja, linea, vender, recibidas } = await localConCaja();
  // Sold with the line cut, the sale stays in the queue. Restoring the line doesn't deliver it
  // within the test; the check that comes with the new address does.
  await linea.cortar();
  await vender('a');
  await linea.reponer();
  const mudar = (direccion: unknown, quien = caja.dueno) =>
    quien.post('/caja-conectada/revisar', { direccion });
  // Only the owner may change where the register looks for its main PC, and a text that is no
  // plain address is refused without changing it.
  expect((await mudar('localhost', caja.nadie)).estado).toBe(403);
  expect(negativa(await mudar('http://x'))).toBe('400 Elegí la PC principal.');
  expect((await mudar('localhost')).cuerpo).toMatchObject({
    direccion: 'localhost',
    conectado: true,
    pendientes: 0,
  });
  expect(recibidas()).toHaveLength(1);
  // A restarted register still has the new address, so it was saved and not just kept in memory.
  expect((await (await caja.reiniciar()).revisar()).direccion).toBe('localhost');
});

test('a new main PC that restored the backup of the old one goes on with its registers and their waiting sales', async () => {
  const { comercio, caja, linea, vender, esperan } = await localConCaja();
  // The backup is taken before sale "a" is made, so the restored shop can only get it from the
  // register's queue.
  const { archivo } = await copiaManual(comercio.dueno);
  const copia = join(carpetaCopias(comercio.db), archivo);
  await linea.cortar();
  await vender('a');
  await comercio.cerrar();

  const nueva = await comercioDePrueba();
  mkdirSync(carpetaCopias(nueva.db), { recursive: true });
  copyFileSync(copia, join(carpetaCopias(nueva.db), archivo));
  await nueva.dueno.post('/copias/restaurar', { archivo });
  await nueva.red.activar();
  // Changing `red` within the same `comercio` puts the new PC at the other end of the existing
  // line, so the register isn't paired again.
  Object.assign(comercio, { red: nueva.red });
  await linea.reponer();
  // The restored backup still knows the register, so it isn't taken for a removed one, and nothing
  // is left waiting.
  expect([(await caja.revisar()).quitada, await esperan()]).toEqual([false, []]);
  expect(columna(nueva.db, sql`SELECT id_local FROM puesto_ventas_recibidas`)).toEqual(['a']);
});

test('a register whose link file is damaged does not start as a new PC', async () => {
  const caja = await cajaDePrueba(await comercioDePrueba());
  // JSON cut in the middle of a text, as an interrupted write could leave it. The start has to
  // fail: taken as a missing file, it would make the register pass for a PC that was never linked.
  writeFileSync(join(caja.carpeta, 'caja-conectada.json'), '{"direccion": "127.0');
  await expect(caja.reiniciar()).rejects.toThrow('No se puede leer');
});
