import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { join } from 'node:path';
import express, { type Express } from 'express';
import { vieneEntero } from '#shared/cuerpos.ts';
import { Base } from './base.ts';
import { porTurno } from './carga.ts';
import type { Config } from './config.ts';
import { archivosEnUso } from './copias.ts';
import { Deposito } from './deposito.ts';
import { noExiste } from './entrada.ts';
import { armarRouter, contestarError, type Rutas } from './http.ts';
import { servirPaginas } from './paginas.ts';
import {
  rutasActualizaciones,
  rutasBuzon,
  rutasCalcos,
  rutasCopias,
  rutasMensajes,
  rutasTelefonos,
  rutasVinculos,
} from './rutas.ts';
import { rutasSimuladas, rutasSinHabilitar, rutasTablero } from './terceros/rutas.ts';
import { FAMILIAS } from './vinculos.ts';

export interface Servicio {
  url: string;
  db: Base;
  /** Takes no more calls, lets those under way end, and closes the database. */
  cerrar(): Promise<void>;
}

/** How long a stop waits for the calls under way. An upload that is cut is sent again. */
const DESPEDIDA_MS = 5000;

export async function iniciarServicio(config: Config): Promise<Servicio> {
  mkdirSync(config.carpeta, { recursive: true, mode: 0o700 });
  mkdirSync(config.carpetaActualizaciones, { recursive: true });
  const db = new Base(join(config.carpeta, 'en-linea.db'));
  // A backup may take half an hour to come up, but not in silence.
  const aplicacion = armarAplicacion(db, config);
  const http = createServer({ requestTimeout: 35 * 60_000 }, (p, res) => {
    if (vieneEntero(p.headers)) aplicacion(p, res);
    else res.writeHead(415, { connection: 'close' }).end();
  }).setTimeout(120_000);
  // Longer than a proxy or a shop keeps a connection: a call sent just as it closed would be lost.
  http.keepAliveTimeout = 100_000;
  try {
    await once(http.listen(config.puerto, config.host), 'listening');
  } catch (error) {
    db.cerrar();
    throw error;
  }
  let cierre: Promise<void> | undefined;
  return {
    url: direccionDe(http),
    db,
    cerrar: () => (cierre ??= dejarDeAtender(http).then(() => db.cerrar())),
  };
}

function armarAplicacion(db: Base, config: Config): Express {
  const nube = { db, deposito: new Deposito(config.carpeta), cupo: config.espacio / 2 };
  nube.deposito.limpiar(archivosEnUso(db));
  const app = express().disable('x-powered-by').disable('etag').set('trust proxy', config.proxies);
  app.use(porTurno, (_p, res, seguir) => {
    res.set(ENCABEZADOS);
    seguir();
  });
  const montar = (camino: string, ...rutas: Rutas[]) => app.use(camino, rutas.map(armarRouter));
  montar('/api/v1', rutasCopias(nube), rutasBuzon(db));
  montar('/api/v1/celular', rutasVinculos(db, FAMILIAS.celular));
  montar('/api/v1/preventa', rutasVinculos(db, FAMILIAS.preventa), rutasMensajes(db));
  montar('/api/v1/telefonos', rutasTelefonos(db));
  montar('/api/v1/calcos', rutasCalcos(db));
  montar('/api/v1', config.simular ? rutasSimuladas(db) : rutasSinHabilitar(db));
  if (config.simular) montar('/simulacion', rutasTablero(db));
  montar('/descargas/actualizacion', rutasActualizaciones(config.carpetaActualizaciones));
  app.get('/*camino', servirPaginas);
  app.use(() => {
    throw noExiste('esa dirección');
  });
  return app.use(contestarError);
}

/** What a page may load and do. Whatever isn't named here, the browser refuses. */
const POLITICA = [
  "default-src 'none'",
  ...['script', 'style', 'font', 'connect', 'worker'].map((que) => `${que}-src 'self'`),
  // A shop's photo travels inside the sealed data.
  "img-src 'self' data:",
  "base-uri 'none'",
  "form-action 'self'",
  "frame-ancestors 'none'",
];

const ENCABEZADOS = {
  'Content-Security-Policy': POLITICA.join('; '),
  'X-Content-Type-Options': 'nosniff',
  'Referrer-Policy': 'no-referrer',
  'Cache-Control': 'no-store',
};

function direccionDe(http: Server): string {
  const direccion = http.address();
  if (typeof direccion !== 'object' || !direccion) throw new Error('El servicio no escucha');
  const { address, family, port } = direccion;
  return `http://${family === 'IPv6' ? `[${address}]` : address}:${port}`;
}

async function dejarDeAtender(http: Server): Promise<void> {
  const despedir = setInterval(() => http.closeIdleConnections(), 20);
  const cortar = setTimeout(() => http.closeAllConnections(), DESPEDIDA_MS);
  await new Promise((listo) => http.close(listo));
  clearInterval(despedir);
  clearTimeout(cortar);
}
