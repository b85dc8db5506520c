/*
 * Seals keys, files and attachments with the module's functions, then opens the results with
 * Node's own crypto calls, so that a changed label, offset or scrypt cost fails here even if
 * sealing and opening still agree with each other. The same results then go through the module's
 * opening functions, whole and altered. Envelopes and attachments carry the tag right after the
 * IV, while backup files carry it at the very end, so the two are cut up differently.
 */
import { createDecipheriv, createHash, createHmac, randomBytes, scryptSync } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '#pruebas/carpeta.ts';
import {
  abrirSobre,
  armarSobre,
  cifrarAdjunto,
  cifrarArchivo,
  descifrarAdjunto,
  descifrarArchivo,
  idDeAdjunto,
} from './cifrado.ts';

// These read each layout by hand, with its label written out: whoever changes one loses the shops' copies.

const CLAVE = randomBytes(32);

/**
 * `final()` throws when the tag doesn't match the key, label and data, so whatever this returns
 * has been authenticated.
 */
function aMano(clave: Buffer, iv: Buffer, sello: Buffer, cifrado: Buffer, rotulo = ''): Buffer {
  const descifra = createDecipheriv('aes-256-gcm', clave, iv).setAAD(Buffer.from(rotulo)).setAuthTag(sello);
  return Buffer.concat([descifra.update(cifrado), descifra.final()]);
}

/**
 * IV, tag and ciphertext, in that order. A sealed key takes 12 + 16 + 32 = 60 bytes, or 120
 * hexadecimal digits.
 */
const partes = (b: Buffer) => [b.subarray(0, 12), b.subarray(12, 28), b.subarray(28)] as const;

test('an envelope opens with its code however it is typed, and with nothing else', async () => {
  const sobre = await armarSobre(CLAVE, 'ABCD-EFGH-JK23');
  // scrypt needs slightly more than 128 · 2^15 · 8 bytes = 32 MiB here, which is Node's default
  // limit, hence `maxmem`.
  const delCodigo = scryptSync('ABCDEFGHJK23', Buffer.from(sobre.sal, 'hex'), 32, {
    N: 2 ** 15,
    maxmem: 2 ** 26,
  });
  expect(aMano(delCodigo, ...partes(Buffer.from(sobre.sobre, 'hex')), 'tvl/copias/sobre/1')).toEqual(CLAVE);
  expect(sobre.buscador).toBe(createHash('sha256').update('tvl/copias/buscar/1:ABCDEFGHJK23').digest('hex'));

  // The finder must repeat for the same code, or the shop couldn't be found. The salt is drawn
  // anew each time.
  const otro = await armarSobre(CLAVE, 'abcd efgh jk23');
  expect([otro.buscador === sobre.buscador, otro.sal === sobre.sal]).toEqual([true, false]);
  expect(await abrirSobre(otro, 'ABCDEFGHJK23')).toEqual(CLAVE);
  expect(await abrirSobre(sobre, 'ABCDEFGHJK24')).toBeUndefined();
  // Still 120 valid digits, so it passes the format check and only the tag can refuse it. The one
  // cut to 56 digits, 28 bytes, already fails on length.
  const cambiado = sobre.sobre.replace(/.$/, (digito) => (digito === '0' ? '1' : '0'));
  for (const roto of [{ sobre: cambiado }, { sobre: sobre.sobre.slice(0, 56) }, { sobre: [] }, { sal: null }])
    expect(await abrirSobre({ ...sobre, ...roto }, 'ABCDEFGHJK23')).toBeUndefined();
});

// The larger size takes three reads of up to 1 MiB, so it also covers pieces being joined in
// order.
test.each([0, 3_000_000])('a file of %i bytes comes back as it was, or not at all', async (largo) => {
  const carpeta = carpetaDePrueba();
  const [origen, sellada, vuelta] = [join(carpeta, 'a'), join(carpeta, 'b'), join(carpeta, 'c')];
  const datos = randomBytes(largo);
  writeFileSync(origen, datos);
  await cifrarArchivo(origen, sellada, CLAVE);
  // Four bytes of magic, twelve of IV, the ciphertext, and the last sixteen are the tag.
  const b = readFileSync(sellada);
  expect(b.toString('latin1', 0, 4)).toBe('TVL1');
  expect(
    gunzipSync(aMano(CLAVE, b.subarray(4, 16), b.subarray(-16), b.subarray(16, -16))).equals(datos),
  ).toBe(true);

  const leer = (bytes: Buffer, clave = CLAVE) => {
    writeFileSync(sellada, bytes);
    return descifrarArchivo(sellada, vuelta, clave);
  };
  await leer(b);
  expect(readFileSync(vuelta).equals(datos)).toBe(true);
  // Flips the lowest bit of one byte in a fresh copy, leaving `b` intact for the next case.
  const cambiar = (donde: number) => Buffer.from(b).fill(b.readUint8(donde) ^ 1, donde, donde + 1);
  // Header and tag take 16 + 16 = 32 bytes, so 31 is the longest that is refused for its length.
  // The one of 32 below gets past that check and must fail later.
  await expect(leer(b.subarray(0, 31))).rejects.toThrow('Copia incompleta');
  await expect(leer(cambiar(3))).rejects.toThrow('No es una copia de Torvelo');
  // Byte 20 is of the date in gzip's header, which gzip itself doesn't check.
  for (const rota of [cambiar(20), cambiar(b.length - 1), b.subarray(0, -1), b.subarray(0, 32)])
    await expect(leer(rota)).rejects.toThrow();
  await expect(leer(b, randomBytes(32))).rejects.toThrow();
});

test('a blob opens only under its own id', () => {
  const foto = randomBytes(100);
  const id = idDeAdjunto(CLAVE, 'abc.jpg');
  expect(id).toBe(createHmac('sha256', CLAVE).update('tvl/adjunto:abc.jpg').digest('hex'));
  const blob = cifrarAdjunto(CLAVE, id, foto);
  // Attachments aren't sealed with the main key itself but with one hashed from it, and their
  // label is the id.
  const deArchivos = createHash('sha256').update('tvl/archivos/1:').update(CLAVE).digest();
  expect(aMano(deArchivos, ...partes(blob), id)).toEqual(foto);
  expect(descifrarAdjunto(CLAVE, id, blob)).toEqual(foto);
  expect(() => descifrarAdjunto(CLAVE, idDeAdjunto(CLAVE, 'abc.min.jpg'), blob)).toThrow();
});
