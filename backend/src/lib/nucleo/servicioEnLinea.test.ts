/*
 * Runs `pedirServicio` against test servers to pin when it moves on to a backup address, when it
 * must stop, and which failures `sinConexion` recognises. Another address is tried only if the
 * request surely never left, since a charge could otherwise be made twice. The last test fixes the
 * identity derived from a secret.
 */
import type { RequestInit } from 'undici';
import { expect, test, vi } from 'vitest';
import { enElMomento } from '#pruebas/momento.ts';
import { type Contestacion, direccionMuerta, servicioEnLineaDePrueba } from '#pruebas/servicioEnLinea.ts';
import {
  direccionesServicio,
  numeroInstalacion,
  pedirServicio,
  pruebaInstalacion,
  sinConexion,
} from './servicioEnLinea.ts';

const cobrar = () => ({ method: 'POST', body: '{"centavos":100}' });
/**
 * Turns a rejection into a value that `sinConexion` can judge; a call that succeeds gives
 * undefined.
 */
const fallaDe = (llamada: Promise<unknown>) =>
  llamada.then(
    () => undefined,
    (error: unknown) => error,
  );

test('an address that cannot be reached gives way to the next, which then goes first for six hours', async () => {
  enElMomento();
  const respaldo = await servicioEnLineaDePrueba(() => ({ estado: 201 }));
  // This server speaks plain HTTP, so the secure handshake fails before any request is sent.
  const sinCifrar = (await servicioEnLineaDePrueba()).url.replace('http:', 'https:');
  for (const urlServicio of [await direccionMuerta(), sinCifrar, 'servicio sin dirección']) {
    respaldo.llamadas.length = 0;
    // One object serves the whole round, because the preferred address is remembered by the
    // config's identity. The main address, listed again as a backup, is tried once.
    const config = { urlServicio, urlsServicioRespaldo: [urlServicio, respaldo.url] };
    expect(direccionesServicio(config)).toEqual([urlServicio, respaldo.url]);
    expect((await pedirServicio(config, '/api/v1/mp/cobros', cobrar)).status).toBe(201);
    expect(respaldo.llamadas).toMatchObject([{ camino: '/api/v1/mp/cobros', cuerpo: { centavos: 100 } }]);

    expect(direccionesServicio(config)).toEqual([respaldo.url, urlServicio]);
    // The preference counts only while its end is later than now: at exactly six hours it has
    // lapsed.
    vi.setSystemTime(Date.now() + 6 * 3_600_000);
    expect(direccionesServicio(config)).toEqual([urlServicio, respaldo.url]);
  }
});

test('a request that may have arrived is never sent to a second address', async () => {
  const respaldo = await servicioEnLineaDePrueba();
  const pedirA = async (contestacion: Contestacion, armar: () => RequestInit = cobrar) => {
    const { url } = await servicioEnLineaDePrueba(() => contestacion);
    return pedirServicio({ urlServicio: url, urlsServicioRespaldo: [respaldo.url] }, '/cobros', armar);
  };
  // The client's own time-outs are off, so this signal alone ends the wait.
  const conPocaPaciencia = () => ({ ...cobrar(), signal: AbortSignal.timeout(100) });
  expect((await pedirA({ estado: 500 })).status).toBe(500);
  expect(sinConexion(await fallaDe(pedirA('silencio', conPocaPaciencia)))).toBe(true);
  expect(sinConexion(await fallaDe(pedirA('corte')))).toBe(true);
  // The status arrives and the call succeeds; the break shows only on reading the body.
  const cortada = await pedirA('a medias');
  expect(sinConexion(await fallaDe(cortada.json()))).toBe(true);
  expect(respaldo.llamadas).toEqual([]);
});

test('callers can tell a missing connection from a fault of their own', async () => {
  const { url } = await servicioEnLineaDePrueba();
  const muerta = await direccionMuerta();
  const pedirA = (urlServicio: string | null, armar = cobrar) =>
    fallaDe(pedirServicio({ urlServicio, urlsServicioRespaldo: [] }, '/', armar));

  expect(sinConexion(await pedirA(muerta))).toBe(true);
  const sinServicio = await pedirA(null);
  expect(sinConexion(sinServicio)).toBe(true);
  expect(sinServicio).toHaveProperty('message', 'Esta PC no tiene configurado el servicio');
  // A method with a space is refused by `fetch` with a TypeError that has no cause, which marks it
  // as the caller's fault.
  expect(sinConexion(await pedirA(url, () => ({ ...cobrar(), method: 'DOS PALABRAS' })))).toBe(false);
});

// Changing a label, the alphabet or the grouping would alter these values.
test('the service knows an installation for ever by the same number and proof', () => {
  const secreto = '0123456789abcdef'.repeat(4);
  expect(numeroInstalacion(secreto)).toBe('WH5EC-C3MFF');
  expect(pruebaInstalacion(secreto)).toBe('7d5c9fa7279d9e40dfb18a9fa2ed31343a939b21fe6d73a38c47e584849635ef');
});
