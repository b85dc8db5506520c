import type { RequestHandler } from 'express';
import { mientrasEsperen } from '../lib/nucleo/respiro.ts';

/** Long reading ends with the connection that asked for it. Whatever changes something goes on to its end. */
export const soltarSiSeVa: RequestHandler = (p, res, seguir) => {
  if (p.method !== 'GET') return seguir();
  const espera = { termino: false };
  res.once('close', () => {
    espera.termino = !res.writableFinished;
  });
  mientrasEsperen(espera, seguir);
};
