import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { CLAVE_PUBLICA_TVL, URL_SERVICIO, URLS_SERVICIO_RESPALDO } from './fabrica.ts';
import type { UrlsArca } from './lib/arca/webservice.ts';
import { escribirEntero } from './lib/nucleo/escribirEntero.ts';
import { iniciarRegistro, registro } from './lib/nucleo/registro.ts';
import type { OpcionesTerminal } from './red/terminal/plazos.ts';

export type Modo = 'produccion' | 'desarrollo';

/** null is a choice of its own: `urlServicio: null` is no service at all. */
export interface Opciones {
  carpetaDatos?: string | null;
  carpetaPantalla?: string | null;
  /** 0 is any free port. */
  puerto?: number | null;
  modo?: Modo;
  sinCopiasAutomaticas?: boolean;
  sinServicioAutomatico?: boolean;
  urlServicio?: string | null;
  urlsServicioRespaldo?: readonly string[] | null;
  /** Where the shop network listens; otherwise on every interface. */
  hostRed?: string;
  puertoRed?: number;
  /** 0 leaves discovery out. */
  puertoBusqueda?: number;
  clavePublicaTvl?: string | null;
  /** In place of the tax agency's own addresses. */
  urlsArca?: UrlsArca;
  /** For when this PC is a connected register. */
  terminal?: OpcionesTerminal;
}

export type Config = ReturnType<typeof cargarConfig>;

/** Reads the options and the environment, and makes the data folder ready. */
export function cargarConfig(opciones: Opciones = {}) {
  const { TVL_DATOS, TVL_PUERTO, TVL_VERSION } = process.env;
  const carpetaDatos = resolve(opciones.carpetaDatos ?? (TVL_DATOS || 'datos-dev'));
  const modo = opciones.modo ?? 'produccion';
  const carpetaRegistros = crearCarpeta(join(carpetaDatos, 'registros'));
  // Before the secret is read: should it be damaged, the log must tell.
  iniciarRegistro(carpetaRegistros);
  return {
    modo,
    carpetaDatos,
    archivoBase: join(carpetaDatos, 'tvl.db'),
    carpetaCopias: crearCarpeta(join(carpetaDatos, 'copias')),
    carpetaRegistros,
    carpetaAdjuntos: crearCarpeta(join(carpetaDatos, 'adjuntos')),
    secreto: cargarSecreto(carpetaDatos),
    host: '127.0.0.1',
    puerto: opciones.puerto ?? Number(TVL_PUERTO || 0),
    carpetaPantalla: opciones.carpetaPantalla ?? null,
    clavePublicaTvl: opciones.clavePublicaTvl === undefined ? CLAVE_PUBLICA_TVL : opciones.clavePublicaTvl,
    hostRed: opciones.hostRed ?? '0.0.0.0',
    puertoRed: opciones.puertoRed ?? 47820,
    puertoBusqueda: opciones.puertoBusqueda ?? 47821,
    ...direccionesDelServicio(opciones, modo),
    urlsArca: opciones.urlsArca,
    terminal: opciones.terminal ?? {},
    sinCopiasAutomaticas: opciones.sinCopiasAutomaticas ?? false,
    sinServicioAutomatico: opciones.sinServicioAutomatico ?? false,
    version: TVL_VERSION || '0.1.0',
  };
}

/** Whoever names an address means that one alone: the fallbacks belong to the built-in address. */
function direccionesDelServicio(opciones: Opciones, modo: Modo) {
  const elegida =
    opciones.urlServicio === undefined ? process.env.TVL_SERVICIO_URL || undefined : opciones.urlServicio;
  const deFabrica = elegida === undefined && modo === 'produccion';
  return {
    urlServicio: deFabrica ? URL_SERVICIO : (elegida ?? null),
    urlsServicioRespaldo: opciones.urlsServicioRespaldo ?? (deFabrica ? URLS_SERVICIO_RESPALDO : []),
  };
}

/** The installation secret. Sign-ins, attachment links and the installation's identity all hang on it. */
export function cargarSecreto(carpeta: string): string {
  const archivo = join(carpeta, 'secreto.key');
  if (existsSync(archivo)) {
    const guardado = readFileSync(archivo, 'utf8').trim();
    if (/^[0-9a-f]{64}$/.test(guardado)) return guardado;
    apartarSecretoIlegible(archivo);
  }
  const secreto = randomBytes(32).toString('hex');
  escribirEntero(archivo, secreto);
  return secreto;
}

// Somebody may still mend what it seals with the old content.
function apartarSecretoIlegible(archivo: string): void {
  const apartado = `${archivo}.ilegible-${new Date().toISOString().replace(/[:.]/g, '-')}`;
  renameSync(archivo, apartado);
  registro.aviso(
    'La clave de esta instalación no se pudo leer: se creó otra y la anterior quedó guardada en',
    apartado,
  );
}

function crearCarpeta(carpeta: string): string {
  mkdirSync(carpeta, { recursive: true });
  return carpeta;
}
