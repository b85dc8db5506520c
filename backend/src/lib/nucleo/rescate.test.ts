/*
 * Takes owners through both ways back in, the rescue code and support's signed answer, and checks
 * that each serves once, that failures of both add up to one lock, and that listeners share the
 * transaction of a new code. `comercio` gives each test a fresh database with a valid code, and
 * `firmar` plays support with a key pair made here. Only the date is faked, so expiry and lock
 * move just when a test sets the clock.
 */
import { generateKeyPairSync, sign } from 'node:crypto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { baseDePrueba } from '#pruebas/base.ts';
import { transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste } from './ajustes.ts';
import { ALFABETO } from './alfabeto.ts';
import { listarActividad } from './auditoria.ts';
import { registro } from './registro.ts';
import {
  escucharCodigoNuevo,
  generarCodigoRescate,
  pedidoDesbloqueo,
  pedirCodigoNuevo,
  recuperarConCodigo,
  recuperarConSoporte,
  verificarCodigoRescate,
} from './rescate.ts';
import { numeroInstalacion } from './servicioEnLinea.ts';
import { Sesiones } from './sesiones.ts';
import { crearUsuario, verificarIngreso } from './usuarios.ts';

const DIA_MS = 86_400_000;
const MAL_CODIGO = 'Ese código de rescate no es correcto.';
const MALA_RESPUESTA = 'Ese código de soporte no es correcto.';
const PEDIDO_VENCIDO = 'El pedido de desbloqueo venció.';

const soporte = generateKeyPairSync('ed25519');
const config = {
  secreto: 'ab'.repeat(32),
  clavePublicaTvl: soporte.publicKey.export({ type: 'spki', format: 'pem' }).toString(),
};

const hoy = Date.UTC(2026, 2, 1, 12);
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: hoy }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function comercio() {
  const db = baseDePrueba();
  const ana = crearUsuario(db, { nombre: 'Ana Gómez', pin: '1234', esDueno: true }, null);
  const beto = crearUsuario(db, { nombre: 'Beto Ruiz', pin: '1234' }, ana.id);
  return { db, ana, beto, codigo: generarCodigoRescate(db) };
}

/** What support sends back for a request: the signature in symbols of 5 bits, 3 bits left over. */
function firmar(pedido: string, clave = soporte.privateKey): string {
  // Rebuilt by hand and without dashes, since verificarDesbloqueo signs off on the normalized
  // installation number and the ungrouped request.
  const mensaje = `torvelo/desbloqueo/1:${numeroInstalacion(config.secreto)}|${pedido}`.replaceAll('-', '');
  // 64 bytes are 512 bits; shifted by 3 they make 515, exactly 103 symbols of 5.
  let bits = BigInt(`0x${sign(null, Buffer.from(mensaje), clave).toString('hex')}`) << 3n;
  let respuesta = '';
  // Takes the lowest 5 bits each round and puts their symbol in front. The fixed 103 rounds keep
  // leading zeros, which a loop until `bits` is 0 would drop.
  for (let i = 0; i < 103; i++, bits >>= 5n) respuesta = `${ALFABETO[Number(bits & 31n)]}${respuesta}`;
  return respuesta;
}

test('the rescue code lets an owner choose a new PIN, and serves once', () => {
  const { db, ana, codigo } = comercio();
  const sesiones = new Sesiones(db, config.secreto);
  const abierta = sesiones.crear(ana.id);
  const recuperar = (escrito: string) =>
    recuperarConCodigo(db, { usuarioId: ana.id, pin: '4321', codigo: escrito });

  // Three failures, still under the five that lock; the success that follows clears the count.
  for (const malo of ['', `0${codigo.slice(1)}`, `${codigo}A`]) {
    expect(() => recuperar(malo)).toThrow(MAL_CODIGO);
  }
  const { usuario, codigoRescate } = recuperar(` ${codigo.toLowerCase().replaceAll('-', ' ')}`);
  expect(usuario.id).toBe(ana.id);
  expect(verificarIngreso(db, ana.id, '4321').id).toBe(ana.id);
  // A session opened before the PIN changed no longer holds.
  expect(sesiones.validar(abierta)).toBeUndefined();

  expect(() => recuperar(codigo)).toThrow(MAL_CODIGO);
  const pedido = pedirCodigoNuevo(db, ana.id);
  expect(listarActividad(db, 1)).toMatchObject([
    { usuario: 'ANA GÓMEZ', descripcion: 'Generó un código de rescate nuevo (el anterior dejó de servir)' },
  ]);
  // Each new code replaces the last: recovery gave `codigoRescate`, then the owner's request
  // replaced it, so only `pedido` still works.
  expect(() => recuperar(codigoRescate)).toThrow(MAL_CODIGO);
  recuperar(pedido);
});

test("support's answer unlocks this installation's request of the day, once", () => {
  const { db, ana, codigo } = comercio();
  const recuperar = (respuesta: string) =>
    recuperarConSoporte(db, config, { usuarioId: ana.id, pin: '4321', respuesta });

  const vencido = pedidoDesbloqueo(db);
  expect(vencido).toMatch(/^[A-HJ-NP-Z2-9]{4}-[A-HJ-NP-Z2-9]{4}$/);
  vi.setSystemTime(hoy + DIA_MS - 1);
  expect(pedidoDesbloqueo(db)).toBe(vencido);
  // `vence` must be later than now, so at exactly one day the request is over, and a good
  // signature of it is refused as expired.
  vi.setSystemTime(hoy + DIA_MS);
  expect(() => recuperar(firmar(vencido))).toThrow(PEDIDO_VENCIDO);

  const pedido = pedidoDesbloqueo(db);
  const respuesta = firmar(pedido);
  const deOtro = firmar(pedido, generateKeyPairSync('ed25519').privateKey);
  // A signature of the old request, one by another key, and one symbol too many. With the expired
  // try above that makes four failures, one short of the lock.
  for (const mala of [firmar(vencido), deOtro, `${respuesta}A`]) {
    expect(() => recuperar(mala)).toThrow(MALA_RESPUESTA);
  }
  const { codigoRescate } = recuperar(respuesta.toLowerCase().replace(/.{10}/g, '$& '));
  expect(verificarIngreso(db, ana.id, '4321').id).toBe(ana.id);

  // Success sets `vence` to 0, so the same answer finds no current request.
  expect(() => recuperar(respuesta)).toThrow(PEDIDO_VENCIDO);
  expect(pedidoDesbloqueo(db)).not.toBe(pedido);
  expect(() => verificarCodigoRescate(db, codigo)).toThrow(MAL_CODIGO);
  verificarCodigoRescate(db, codigoRescate);
});

test('five failures of either kind lock recovery for ten minutes', () => {
  const { db, ana, beto, codigo } = comercio();
  // Each way reads its own field, so one set of data fails in both.
  const datos = { usuarioId: ana.id, pin: '4321', codigo: 'MALO', respuesta: 'MALA' };
  const conCodigo = (cambio = {}) => expect(() => recuperarConCodigo(db, { ...datos, ...cambio }));
  const conSoporte = (cambio = {}) => expect(() => recuperarConSoporte(db, { ...config, ...cambio }, datos));
  // Without a current request, support's way would fail as expired before it looked at the answer.
  pedidoDesbloqueo(db);

  for (let i = 0; i < 4; i++) conCodigo().toThrow(MAL_CODIGO);
  // None of these is an attempt to guess.
  conCodigo({ usuarioId: beto.id }).toThrow('Elegí a un dueño.');
  // The owner and the new PIN are checked before the code, and a missing key is refused without
  // going through `fallo`, so none of these adds to the four. The bad answer after them is the
  // fifth.
  conCodigo({ pin: '1111' }).toThrow('Ese PIN es muy fácil de adivinar.');
  conSoporte({ clavePublicaTvl: null }).toThrow('El desbloqueo por soporte todavía no está disponible');
  conSoporte().toThrow(MALA_RESPUESTA);

  const bloqueo = (espera: string) =>
    expect.objectContaining({ estado: 429, comoSeguir: `Esperá ${espera} y probá de nuevo.` });
  // Even the right code is refused while the lock lasts.
  conCodigo({ codigo }).toThrow(bloqueo('10 minutos'));
  vi.setSystemTime(hoy + 9 * 60_000);
  conSoporte().toThrow(bloqueo('1 minuto'));
  // At exactly ten minutes nothing is left to wait. The count went back to 0 when the lock began,
  // so one more failure doesn't lock again.
  vi.setSystemTime(hoy + 10 * 60_000);
  conCodigo().toThrow(MAL_CODIGO);
  conCodigo({ codigo }).not.toThrow();
});

test('who listens for new codes can neither stop one nor keep what came with a lost one', () => {
  const { db, codigo } = comercio();
  const avisos = vi.spyOn(registro, 'error').mockReturnValue();
  const escuchados: string[] = [];
  // Writes first and then fails: its inner transaction takes back `a_medias` alone, while the code
  // and the other listener's write stay.
  escucharCodigoNuevo(db, () => {
    guardarAjuste(db, 'a_medias', true);
    throw new Error('falla');
  });
  escucharCodigoNuevo(db, (nuevo) => {
    escuchados.push(nuevo);
    guardarAjuste(db, 'sobre', escuchados.length);
  });

  const segundo = generarCodigoRescate(db);
  expect(escuchados).toEqual([segundo.replaceAll('-', '')]);
  expect([leerAjuste(db, 'a_medias'), leerAjuste(db, 'sobre')]).toEqual([undefined, 1]);
  expect(avisos).toHaveBeenCalledOnce();
  expect(() => verificarCodigoRescate(db, codigo)).toThrow(MAL_CODIGO);

  const interrumpida = () =>
    transaccion(db, () => {
      // The listener hears this code too, but its write goes back with the outer transaction:
      // `sobre` stays 1, and `segundo` is still the valid code.
      generarCodigoRescate(db);
      throw new Error('se cortó');
    });
  expect(interrumpida).toThrow('se cortó');
  expect(leerAjuste(db, 'sobre')).toBe(1);
  verificarCodigoRescate(db, segundo);
});
