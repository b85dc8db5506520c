/*
 * Exercises the encryption between PCs: sealed envelopes, whole or in pieces, the pairing key and
 * its verification code, the framing of answers, and the guard against repeated requests. Most
 * cases share one random key and one `extra`, the context that an envelope is bound to, and change
 * a single element at a time to show that it matters.
 */
import { randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import {
  armarRespuesta,
  cifrar,
  cifrarDeAPartes,
  claveDeEmparejar,
  codigoVerificacion,
  descifrar,
  descifrarDeAPartes,
  extraDePeticion,
  extraDeRespuesta,
  leerRespuesta,
  MEMORIA_MS,
  nuevoPar,
  type RespuestaDeLaPrincipal,
  Vistos,
} from './cifrado.ts';

const clave = randomBytes(32);
const extra = extraDePeticion(3, 1000);

test('an envelope opens only whole, with its key, and for the request that it was sealed for', () => {
  const sobre = cifrar(clave, Buffer.from('hola'), extra);
  expect(descifrar(clave, sobre, extra).toString()).toBe('hola');
  // Sealing the same text twice gives different bytes, so envelopes can't be compared to tell
  // whether their contents match.
  expect(cifrar(clave, Buffer.from('hola'), extra)).not.toEqual(sobre);
  // Flips the lowest bit of each byte in turn, so no position in the envelope goes unchecked.
  for (let i = 0; i < sobre.length; i++) {
    const tocado = Buffer.from(sobre.map((byte, j) => (j === i ? byte ^ 1 : byte)));
    expect(() => descifrar(clave, tocado, extra)).toThrow();
  }
  // Each differs from `extra` in one thing: the first number, the second, or being for an answer
  // instead of a request.
  for (const otro of [extraDePeticion(4, 1000), extraDePeticion(3, 1001), extraDeRespuesta(3, 1000)]) {
    expect(() => descifrar(clave, sobre, otro)).toThrow();
  }
  expect(() => descifrar(randomBytes(32), sobre, extra)).toThrow();

  const vacio = cifrar(clave, Buffer.alloc(0), extra);
  // An empty text still takes 28 bytes, the shortest envelope there is. With 27 it is refused as
  // incomplete.
  expect([vacio.length, descifrar(clave, vacio, extra).length]).toEqual([28, 0]);
  expect(() => descifrar(clave, vacio.subarray(1), extra)).toThrow('Datos cifrados incompletos');
});

test('sealed and opened in pieces, it is the same envelope', async () => {
  // Uneven sizes and an empty last piece, so the result can't depend on where the pieces are cut.
  const partes = [randomBytes(7), randomBytes(2_500_001), Buffer.alloc(0)];
  const sobre = Buffer.concat(await cifrarDeAPartes(clave, partes, extra));
  expect(descifrar(clave, sobre, extra).equals(Buffer.concat(partes))).toBe(true);
  // Works on a copy, so this failed attempt can't alter the envelope that is opened next.
  await expect(descifrarDeAPartes(clave, Buffer.from(sobre.subarray(0, -1)), extra)).rejects.toThrow();
  expect((await descifrarDeAPartes(clave, sobre, extra)).equals(Buffer.concat(partes))).toBe(true);
});

test('two PCs reach the same key with the same code, and see when a third got in between', () => {
  const [a, b, intruso] = [nuevoPar(), nuevoPar(), nuevoPar()];
  const deA = claveDeEmparejar(a.privada, b.publica, '012345');
  expect(claveDeEmparejar(b.privada, a.publica, '012345')).toEqual(deA);
  expect(claveDeEmparejar(b.privada, a.publica, '012346')).not.toEqual(deA);
  expect(claveDeEmparejar(intruso.privada, a.publica, '012345')).not.toEqual(deA);

  expect(codigoVerificacion(a.publica, b.publica)).toMatch(/^\d{6}$/);
  // Both PCs must show the same code, whichever key each one puts first.
  expect(codigoVerificacion(a.publica, b.publica)).toBe(codigoVerificacion(b.publica, a.publica));
  expect(codigoVerificacion('a', 'b')).not.toBe(codigoVerificacion('a', 'c'));
});

test('an answer comes out of its frame byte for byte', () => {
  const respuestas: RespuestaDeLaPrincipal[] = [
    { estado: 204, encabezados: {}, cuerpo: Buffer.alloc(0) },
    { estado: 200, encabezados: { 'content-disposition': 'año.xlsx' }, cuerpo: randomBytes(300) },
  ];
  for (const respuesta of respuestas) {
    const { estado, encabezados, cuerpo } = respuesta;
    expect(leerRespuesta(armarRespuesta(estado, encabezados, cuerpo))).toEqual(respuesta);
  }
});

test('the replay guard forgets only what has expired, and only once it holds many', () => {
  const vistos = new Vistos();
  const despues = MEMORIA_MS + 1;
  // The second call is refused although the first has expired, because so few are held that
  // nothing is cleared yet.
  expect([vistos.nuevo('viejo', 0), vistos.nuevo('viejo', despues)]).toEqual([true, false]);
  for (let i = 0; i < 5000; i++) vistos.nuevo(`nuevo ${i}`, 1);
  // At MEMORIA_MS + 1, `viejo`, seen at 0, is past the limit and counts as new. `nuevo 0`, seen at
  // 1, is exactly MEMORIA_MS old and is still remembered.
  expect([vistos.nuevo('viejo', despues), vistos.nuevo('nuevo 0', despues)]).toEqual([true, false]);
});
