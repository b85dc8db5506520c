/*
 * Checks over real HTTP which work stops when its client disconnects. Three requests start the
 * same endless loop: a plain GET, a GET whose work goes through deAUna, and a POST. The client
 * then aborts all of them, and the shared record `como` shows that only the plain GET gave up,
 * while the other two run until `falta` is cleared.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { setTimeout } from 'node:timers/promises';
import express from 'express';
import { expect, onTestFinished, test } from 'vitest';
import type { Base } from '../db/conexion.ts';
import { deAUna } from '../lib/nucleo/deAUna.ts';
import { crearRespiro } from '../lib/nucleo/respiro.ts';
import { manejarErrores } from './errores.ts';
import { soltarSiSeVa } from './espera.ts';

test('long reading ends when its screen hangs up, and writing and what others share go on to their end', async () => {
  const como: Record<string, string> = {};
  let falta = true;
  const trabajar = async (cual: string) => {
    como[cual] = 'en curso';
    const respirar = crearRespiro();
    try {
      while (falta) {
        await setTimeout(10);
        // This is the way out of the loop while falta is still true: it throws once nobody waits.
        await respirar();
      }
      como[cual] = 'terminó';
    } finally {
      // Still true here means that the loop was left by an exception, not by finishing.
      if (falta) como[cual] = 'se dejó';
    }
  };
  const compartido = deAUna(() => trabajar('compartido'));
  const app = express().use(soltarSiSeVa);
  app.get('/leer', async (_, res) => void res.json(await trabajar('leer')));
  app.get('/compartido', async (_, res) => void res.json(await compartido({} as Base)));
  app.post('/escribir', async (_, res) => void res.json(await trabajar('escribir')));
  app.use(manejarErrores);
  const servidor = app.listen(0, '127.0.0.1');
  onTestFinished(() => void servidor.close());
  await once(servidor, 'listening');

  const pantalla = new AbortController();
  const pedir = (ruta: string, method = 'GET') =>
    fetch(`http://127.0.0.1:${(servidor.address() as AddressInfo).port}${ruta}`, {
      method,
      signal: pantalla.signal,
    }).catch(() => {});
  const pedidos = [pedir('/leer'), pedir('/compartido'), pedir('/escribir', 'POST')];
  const estan = (leer: string, otros: string) =>
    expect.poll(() => como, { timeout: 20_000 }).toEqual({ leer, compartido: otros, escribir: otros });
  // All three must be running before the abort, or it could cut a request that never began its
  // work.
  await estan('en curso', 'en curso');
  pantalla.abort();
  await Promise.all(pedidos);
  await estan('se dejó', 'en curso');
  falta = false;
  await estan('se dejó', 'terminó');
});
