/*
 * Serves two workbooks from a small Express server on this machine and checks the headers and
 * bytes that a browser would get.
 */
import { once } from 'node:events';
import express from 'express';
import { expect, onTestFinished, test } from 'vitest';
import { enElMomento } from '#pruebas/momento.ts';
import { enviarXlsx } from './descargas.ts';
import { Router } from './router.ts';

test('a workbook is downloaded under its name and day', async () => {
  // Months count from 0, so this is 5 March. Half an hour before midnight the day in UTC may
  // already be the next one, and the name must carry the local day.
  enElMomento(new Date(2026, 2, 5, 23, 30));
  const r = Router();
  // The byte 0xFF is not valid UTF-8, so it arrives intact only if the content is sent as bytes
  // and not as text.
  r.get('/ventas', () => enviarXlsx('Ventas', Buffer.from('PK\xff', 'latin1')));
  r.get('/modelo', () => enviarXlsx("Artículos (Ana's)", Buffer.alloc(0), false));
  // Port 0 lets the system choose a free one, which is read from the address once the server
  // listens.
  const http = express().use(r.express).listen(0, '127.0.0.1');
  onTestFinished(() => void http.close());
  await once(http, 'listening');
  const direccion = http.address();
  const puerto = typeof direccion === 'object' ? direccion?.port : undefined;
  const pedir = (camino: string) => fetch(`http://127.0.0.1:${puerto}${camino}`);

  const ventas = await pedir('/ventas');
  expect(Object.fromEntries(ventas.headers)).toMatchObject({
    'content-type': 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    'content-disposition': "attachment; filename*=UTF-8''Ventas%2005-03-2026.xlsx",
  });
  expect(Buffer.from(await ventas.arrayBuffer()).toString('latin1')).toBe('PK\xff');
  // The accent and the space are percent-encoded, and the last argument, false, leaves the day out
  // of the name.
  expect((await pedir('/modelo')).headers.get('content-disposition')).toBe(
    "attachment; filename*=UTF-8''Art%C3%ADculos%20(Ana's).xlsx",
  );
});
