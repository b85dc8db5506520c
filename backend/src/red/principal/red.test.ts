/*
 * Exercises the shop's network from outside, with real HTTP and UDP sockets: switching it on and
 * off, discovery, pairing by code, confirmation, contact and removal. Each test starts its own
 * main PC, so codes, registers and ports aren't shared between them. Pairing goes in clear through
 * `emparejar`, or through `cajaAMano` when a register with a working key is wanted. Expiry is
 * tested by moving the clock with `pasan` and then reading the state again, since time limits are
 * judged at that moment.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { hostname } from 'node:os';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { negativa } from '#pruebas/copias.ts';
import { cajaAMano, enClaro, type Principal, principalDePrueba } from '#pruebas/red.ts';
import { comercioDePrueba, servidorDePrueba } from '#pruebas/servidor.ts';
import { columna, sql } from '../../db/sql.ts';
import { dejarDeEscuchar, escuchar, puertoDe } from '../../escuchar.ts';
import { guardarAjuste } from '../../lib/nucleo/ajustes.ts';
import { nuevoPar } from '../cifrado.ts';
import { MENSAJE_BUSCAR, RUTAS } from '../protocolo.ts';

const LOCAL = '127.0.0.1';
const MINUTO = 60_000;

// `pasan` replaces the date and leaves it replaced; without this the next test would start in the
// future.
afterEach(() => void vi.useRealTimers());

/** The clock stands still, that much later. */
const pasan = (ms: number) => vi.setSystemTime(Date.now() + ms);

const actividad = ({ db }: Principal) =>
  columna(db, sql`SELECT descripcion FROM auditoria WHERE descripcion LIKE '%caja%' ORDER BY id`);

/**
 * `resto` is spread last, so a test can replace the fresh public key with a bad one or add a name.
 */
const emparejar = ({ puertoRed }: Principal, codigo: unknown, resto = {}) =>
  enClaro(puertoRed, RUTAS.emparejar, { codigo, publica: nuevoPar().publica, ...resto });

/**
 * Port 0 lets the system choose, and the number can't be read before 'listening'.
 */
async function socketUdp() {
  const udp = createSocket('udp4');
  await once(udp.bind(0, LOCAL), 'listening');
  return udp;
}

test('the network stays as the owner left it through a restart, unless the feature is off', async () => {
  const principal = await principalDePrueba();
  const { dueno, puertoRed, carpeta } = principal;
  // Two switch-ons at once must end in one open network, on the same port as before.
  await Promise.all([dueno.put('/red', { activa: true }), dueno.put('/red', { activa: true })]);
  expect(principal.red.puerto()).toBe(puertoRed);
  await principal.cerrar();
  await expect(enClaro(puertoRed, RUTAS.hola)).rejects.toThrow();

  // A second server on the same data folder stands for the restart: the network opens without
  // anybody asking.
  const otraVez = await servidorDePrueba({ carpetaDatos: carpeta });
  expect((await enClaro(otraVez.red.puerto(), RUTAS.hola)).cuerpo).toEqual({
    tvl: 1,
    comercio: 'Kiosco La Esquina',
    equipo: hostname(),
  });
  // Written straight to the database while the saved choice is still on, so the next start finds
  // the two in conflict.
  guardarAjuste(otraVez.db, 'funciones_apagadas', ['varias_cajas']);
  await otraVez.cerrar();

  const sinFuncion = await servidorDePrueba({ carpetaDatos: carpeta });
  const ana = await sinFuncion.entrar(dueno.id, '1234');
  expect((await ana.get('/red')).cuerpo).toMatchObject({ activa: false, disponible: false });
  expect((await ana.put('/red', { activa: true })).estado).toBe(403);
  expect(negativa(await ana.post('/red/codigo'))).toBe('400 Primero prendé "Varias cajas".');
  // With the feature off, switching on is refused, yet switching off must work to clear the saved
  // choice.
  await ana.put('/red', { activa: false });
  expect(sinFuncion.red.guardada()).toBe(false);
});

test('a port that another program holds is told, and nothing is saved until it is free', async () => {
  const otro = await escuchar(() => {}, 0, LOCAL);
  const { dueno, red } = await comercioDePrueba('supermercado', { puertoRed: puertoDe(otro) });
  expect((await dueno.put('/red', { activa: true })).cuerpo.error).toEqual({
    mensaje: 'No se pudo abrir la red del local.',
    comoSeguir: expect.stringContaining('Hay otro programa'),
  });
  // Had the failed attempt been saved, the next start would try to open a network that the owner
  // was told had not opened.
  expect([red.estado().puertoOcupado, red.guardada()]).toEqual([true, false]);

  await dejarDeEscuchar(otro);
  expect((await dueno.put('/red', { activa: true })).cuerpo).toMatchObject({
    activa: true,
    puertoOcupado: false,
  });
});

test('discovery answers its probe alone, and its failure leaves the network open', async () => {
  // Takes the discovery port before the main PC starts, so its own bind fails while HTTP still
  // answers.
  const ocupante = await socketUdp();
  const { port: puertoBusqueda } = ocupante.address();
  const { dueno, red } = await principalDePrueba('supermercado', { puertoBusqueda });
  expect((await enClaro(red.puerto(), RUTAS.hola)).estado).toBe(200);

  // The port has to be free before the network is switched off and on, which is when discovery
  // gets another chance to bind.
  await once(ocupante.close(), 'close');
  await dueno.put('/red', { activa: false });
  await dueno.put('/red', { activa: true });
  const [curioso, caja] = [await socketUdp(), await socketUdp()];
  onTestFinished(() => void [curioso.close(), caja.close()]);
  const alCurioso = vi.fn();
  curioso.on('message', alCurioso);
  // Near misses: the probe with a line break, an empty datagram and bytes that aren't text. The
  // match has to be exact.
  for (const otro of [`${MENSAJE_BUSCAR}\n`, '', Buffer.from([0xff, 0])])
    curioso.send(otro, puertoBusqueda, LOCAL);
  caja.send(MENSAJE_BUSCAR, puertoBusqueda, LOCAL);

  const [anuncio] = await once(caja, 'message');
  expect(JSON.parse(anuncio)).toEqual({
    tvl: 1,
    comercio: 'Kiosco La Esquina',
    equipo: hostname(),
    puerto: red.puerto(),
  });
  // A round trip to the server gives a stray reply time to arrive before the silence is checked.
  await dueno.get('/red');
  expect(alCurioso).not.toHaveBeenCalled();
});

test('a register is served from its confirmation until its removal, all of it in the activity list', async () => {
  const principal = await principalDePrueba();
  const { dueno } = principal;
  // The spaces are there to be tidied: the name is stored as "Caja del fondo".
  const caja = await cajaAMano(principal, { nombre: '  Caja   del fondo ', confirmada: false });
  const ping = () => caja.pedir('GET', RUTAS.ping);
  // The answer is sealed although the register is unconfirmed: its key exists from pairing, and
  // confirmation decides what it is given.
  expect(await ping()).toMatchObject({ estado: 423, sellada: true, cuerpo: { sinConfirmar: true } });
  expect((await dueno.get('/red')).cuerpo).toMatchObject({
    codigo: null,
    puestos: [],
    porConfirmar: [{ id: caja.id, nombre: 'Caja del fondo', verificacion: caja.verificacion }],
  });

  // The ping above left no contact, because contacts are noted for confirmed registers alone.
  expect((await dueno.post(`/red/puestos/${caja.id}/confirmar`)).cuerpo.puestos).toMatchObject([
    { conectado: false, ultimoContacto: null },
  ]);
  expect(negativa(await dueno.put(`/red/puestos/${caja.id}`, { nombre: ' ' }))).toBe(
    '400 Escribí el nombre de la caja.',
  );
  await dueno.put(`/red/puestos/${caja.id}`, { nombre: 'Fiambrería' });
  expect((await ping()).cuerpo).toMatchObject({
    ok: true,
    nombre: 'Fiambrería',
    comercio: 'Kiosco La Esquina',
  });
  expect(JSON.stringify((await dueno.get('/red')).cuerpo)).not.toContain(caja.clave);

  await dueno.delete(`/red/puestos/${caja.id}`);
  // Not sealed this time: without an active row there is no key to seal with.
  expect(await ping()).toMatchObject({ estado: 401, sellada: false });
  expect(negativa(await dueno.delete(`/red/puestos/${caja.id}`))).toBe('400 Esa caja ya no está conectada.');
  // Renaming writes no entry, so the new name first shows up in the removal.
  expect(actividad(principal)).toEqual([
    'Prendió varias cajas en el local',
    'La caja "Caja del fondo" pidió conectarse',
    'Confirmó la caja "Caja del fondo" con el código de verificación',
    'Desconectó la caja "Fiambrería"',
  ]);
});

test('a code pairs one register, within ten minutes and five tries', async () => {
  const principal = await principalDePrueba();
  const sinCodigo = '403 No hay un código vigente.';
  // Misses `veces` times in total: `fallar(5)` sends 'no' four times and then an object, which
  // must count as a wrong code rather than break. Returns the advice given on the last one.
  const fallar = async (veces: number) => {
    for (let i = 1; i < veces; i++) await emparejar(principal, 'no');
    return (await emparejar(principal, { raro: true })).cuerpo.error.comoSeguir;
  };
  // No code has been asked for yet, and an empty one must not match that absence.
  expect(negativa(await emparejar(principal, ''))).toBe(sinCodigo);

  let codigo = await principal.codigo();
  expect(await fallar(5)).toBe('Por seguridad se anuló: pedí uno nuevo en la PC principal.');
  expect(negativa(await emparejar(principal, codigo))).toBe(sinCodigo);

  codigo = await principal.codigo();
  // Four misses leave one try. The two bad keys that follow would use it up if they counted, and
  // the right code would then fail.
  expect(await fallar(4)).toBe('Revisá los 6 números que muestra la PC principal.');
  // Neither counts as a miss.
  expect((await emparejar(principal, 'no', { publica: 'x'.repeat(30) })).estado).toBe(426);
  // The code is right but the key can't be used: no row is written and the code stays valid.
  expect(negativa(await emparejar(principal, codigo, { publica: 'x'.repeat(60) }))).toBe(
    '400 No se pudo conectar la caja.',
  );
  // Separators between the digits are ignored, and a name of 50 letters is cut to 40.
  expect((await emparejar(principal, [...codigo].join(' - '), { nombre: 'n'.repeat(50) })).estado).toBe(200);
  expect(negativa(await emparejar(principal, codigo))).toBe(sinCodigo);
  // A blank name takes the default. One row exists by now, so 1 + 2 gives "Caja 3"; the failed
  // attempts added none.
  await emparejar(principal, await principal.codigo(), { nombre: '  ' });
  expect(principal.red.estado().porConfirmar.map((p) => p.nombre)).toEqual(['n'.repeat(40), 'Caja 3']);

  codigo = await principal.codigo();
  pasan(10 * MINUTO + 1);
  expect([negativa(await emparejar(principal, codigo)), principal.red.estado().codigo]).toEqual([
    sinCodigo,
    null,
  ]);
});

test('a register that nobody confirms in 15 minutes has to pair again', async () => {
  const principal = await principalDePrueba();
  const caja = await cajaAMano(principal, { confirmada: false });
  pasan(14 * MINUTO);
  expect(principal.red.estado().porConfirmar).toHaveLength(1);
  // 15 minutes and one second in all. Reading the state retires the row, and the confirmation
  // after it finds nothing pending.
  pasan(MINUTO + 1000);
  expect(principal.red.estado().porConfirmar).toEqual([]);
  expect(negativa(await principal.dueno.post(`/red/puestos/${caja.id}/confirmar`))).toBe(
    '400 Esa caja ya no está esperando.',
  );
});

test('a contact is noted every 30 seconds, and counts as connected for 90', async () => {
  const principal = await principalDePrueba();
  const caja = await cajaAMano(principal);
  const pingEn = async (segundos: number) => {
    pasan(segundos * 1000);
    await caja.pedir('GET', RUTAS.ping);
    return principal.red.estado().puestos[0];
  };
  const primero = await pingEn(0);
  expect(primero).toMatchObject({
    conectado: true,
    direccion: LOCAL,
    ultimoContacto: new Date().toISOString(),
  });
  // At 29 seconds the stored contact is untouched; one second later the gap is exactly 30 and it
  // is written again.
  expect(await pingEn(29)).toEqual(primero);
  expect((await pingEn(1))?.ultimoContacto).toBe(new Date().toISOString());
  // Counted from the last noted contact: 89 seconds is still connected, 90 is not.
  pasan(89_000);
  expect(principal.red.estado().puestos[0]?.conectado).toBe(true);
  pasan(1000);
  expect(principal.red.estado().puestos[0]?.conectado).toBe(false);
});

test('each route is for whom it is', async () => {
  const principal = await principalDePrueba();
  const { dueno, nadie, puertoRed } = principal;
  // Permission to edit the settings isn't enough: pairing belongs to the owner.
  const beto = await principal.empleado({ configuracion: 'editar' });
  const caja = await cajaAMano(principal);
  const noExiste = '404 No existe.';
  const anterior = '426 Esta caja tiene una versión anterior de Torvelo.';
  // The requests start together as the array is built, and their answers are awaited in order
  // below.
  const casos = [
    [nadie.get('/red'), '401 Tu sesión terminó.'],
    [beto.post('/red/codigo'), '403 Sólo el dueño puede manejar las cajas conectadas.'],
    [dueno.get('/puestos/hola'), noExiste],
    [dueno.post('/puestos/copia'), noExiste],
    [dueno.post('/puestos/sesion', { usuarioId: dueno.id }), noExiste],
    [enClaro(puertoRed, '/'), noExiste],
    [enClaro(puertoRed, `${RUTAS.hola}?a=1`), anterior],
    [enClaro(puertoRed, RUTAS.copia), anterior],
    [enClaro(puertoRed, '/api/ventas', {}), anterior],
    // What a register's screen might slip past its own service.
    [caja.pedir('POST', '/api/PUESTOS/copia'), noExiste],
    [caja.pedir('POST', '/api/puestos/copia/'), noExiste],
    [caja.pedir('POST', '/api/Puestos/sesion', { usuarioId: dueno.id }), noExiste],
    [caja.pedir('POST', '/api/ventas/../puestos/copia'), '401 Tu sesión terminó.'],
  ] as const;
  for (const [respuesta, esperado] of casos) expect(negativa(await respuesta)).toBe(esperado);
});
