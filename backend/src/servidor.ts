/*
 * Builds the local service and decides who answers each request. The PC is either a main one, with
 * its own API and scheduled jobs, or a connected register, whose requests go to its Terminal; the
 * variable terminal holds which, and can change while running. crearServidor opens and updates the
 * database first, then wires sessions, network and routes, and listens once iniciar is called.
 * Closing runs the other way and leaves the database for last, since the rest may still need it.
 */
import { existsSync } from 'node:fs';
import type { Server } from 'node:http';
import { join } from 'node:path';
import express, { type Express, type RequestHandler } from 'express';
import { programarTrabajos, unirAlas } from './alas.ts';
import { armarApi, leerCuerpo } from './api.ts';
import { type Config, cargarConfig, type Opciones } from './config.ts';
import type { Base } from './db/conexion.ts';
import { copiarBaseSincronico } from './db/copias.ts';
import { cerrarLectoresDe } from './db/lectores.ts';
import { correrMigraciones } from './db/migraciones.ts';
import { dejarDeEscuchar, escuchar, puertoDe } from './escuchar.ts';
import { registrarFacturacion } from './lib/arca/configuracion.ts';
import { configurarAdjuntos } from './lib/archivos/adjuntos.ts';
import { abrirDatos } from './lib/copias/apartar.ts';
import { borrarAjuste, guardarAjuste } from './lib/nucleo/ajustes.ts';
import { completarPermisosSumados } from './lib/nucleo/permisosSumados.ts';
import { registro } from './lib/nucleo/registro.ts';
import { trasRestaurar } from './lib/nucleo/restaurando.ts';
import { registrarServicio } from './lib/nucleo/servicioEnLinea.ts';
import { Sesiones } from './lib/nucleo/sesiones.ts';
import { AJUSTE_SIN_COPIA } from './lib/reportes/paraRevisar.ts';
import { avisarDanos } from './middleware/danos.ts';
import { manejarErrores } from './middleware/errores.ts';
import { autenticar, soloEquipoLocal } from './middleware/guardias.ts';
import { ponerPolitica } from './middleware/politica.ts';
import { RedPrincipal } from './red/principal/index.ts';
import { rutasPuestos, rutasRed } from './red/principal/rutas.ts';
import { atender, cajaConectadaGuardada, rutasConectarCaja, Terminal } from './red/terminal/index.ts';
import { rutasDanos } from './rutas/danos.ts';
import { etapa, Router } from './rutas/router.ts';

export interface Servidor {
  config: Config;
  db: Base;
  app: Express;
  red: RedPrincipal;
  /** false: the update must not be installed. */
  copiaAntesDeActualizar(): boolean;
  iniciar(): Promise<{ puerto: number; url: string }>;
  /** Never fails, so that the process can always quit. */
  cerrar(): Promise<void>;
}

/** Builds the whole local service, ready to listen. This is where its start and stop order is written. */
export function crearServidor(opciones: Opciones = {}): Servidor {
  const config = cargarConfig(opciones);
  // The callback brings a database up to this version. Migrations go first, so that the steps
  // after them find the tables as this program expects them.
  const db = abrirDatos(config.archivoBase, cajaConectadaGuardada(config), (base) => {
    actualizarBase(base, config);
    unirAlas(base);
    completarPermisosSumados(base);
  });
  const sesiones = new Sesiones(db, config.secreto);
  configurarAdjuntos(config.carpetaAdjuntos, config.secreto);
  registrarFacturacion(db, {
    desarrollo: config.modo === 'desarrollo',
    secreto: config.secreto,
    urls: config.urlsArca,
  });

  // Just one of these two is set: a connected register has a terminal and no jobs, a main PC has
  // jobs and no terminal. The jobs are scheduled here, before iniciar.
  let terminal = cajaConectadaGuardada(config) ? new Terminal(config) : undefined;
  let detenerTrabajos = terminal ? undefined : trabajarPorSuCuenta(db, config);
  // Changes the role without a restart. The old stop function is kept aside before its variable is
  // overwritten, and it is awaited last, so requests already follow the new role while the old
  // jobs finish.
  async function ponerTerminal(nueva: Terminal | undefined): Promise<void> {
    const detener = detenerTrabajos;
    terminal = nueva;
    detenerTrabajos = nueva ? undefined : trabajarPorSuCuenta(db, config);
    await detener?.();
  }

  const red = new RedPrincipal(db, config);
  trasRestaurar(db, () => void red.trasRestaurar());
  const api = armarApi(db, config, sesiones, (r) => {
    r.usar('/red', autenticar(db, sesiones), rutasRed(db, red));
    r.usar('/puestos', rutasPuestos(db, sesiones, red));
  });
  // The network gets the API alone, without the screens, the routes that connect a register or the
  // check for the local PC, which belong to the window's application.
  red.usarAplicacion(api);
  // Passed as a function because terminal may be replaced later; its value now would go stale.
  const conectarCaja = rutasConectarCaja(db, config, () => terminal, ponerTerminal);
  const propia = Router();
  propia.express.use(avisarDanos(db));
  propia.usar('/api/danos', rutasDanos(db, config));
  propia.express.use(api);
  // The choice is made on each request, so a change by ponerTerminal counts from the next one.
  const app = armarAplicacion(config, conectarCaja, (p, res, seguir) =>
    terminal ? atender(terminal, p, res) : propia.express(p, res, seguir),
  );
  let http: Server | undefined;

  return {
    config,
    db,
    app,
    red,
    // A connected register answers true without copying anything. A main PC has to manage the copy
    // first.
    copiaAntesDeActualizar: () => terminal !== undefined || copiaAntesDeActualizar(db, config),
    async iniciar() {
      http = await escuchar(app, config.puerto, config.host, { enPartes: true });
      // Read from the open server, as the configured port may differ from the one obtained: asking
      // for port 0 lets the system choose.
      const puerto = puertoDe(http);
      const url = `http://${config.host}:${puerto}`;
      // servidor.test.ts waits for this very text to learn the address, so the two have to change
      // together.
      registro.info(`Servidor local listo en ${url}`);
      if (!terminal) await red.arrancarSiCorresponde();
      return { puerto, url };
    },
    // Jobs stop first, so none starts work on a closing database; then requests, the network and
    // the terminal. There is no http if iniciar was not called or failed. A terminal that can't
    // close is logged, and the database still gets closed.
    async cerrar() {
      await detenerTrabajos?.();
      if (http) await dejarDeEscuchar(http);
      await red.desactivar(false);
      await terminal?.cerrar().catch((error) => registro.error('La caja no se pudo cerrar en orden', error));
      cerrarBase(db);
    },
  };
}

/** What a connected register leaves to its main PC: backups, the online service and invoices. Gives what stops it. */
function trabajarPorSuCuenta(db: Base, config: Config): () => Promise<void> {
  registrarServicio(db, config);
  return programarTrabajos(db, config);
}

function actualizarBase(db: Base, config: Config): void {
  const { aplicadas, copia } = correrMigraciones(db, config.carpetaCopias);
  if (aplicadas.length === 0) return;
  registro.info(`Base actualizada: ${aplicadas.join(', ')}${copia ? ` (copia previa: ${copia})` : ''}`);
}

/** What the window talks to: the API and the files of the screens, for this PC alone. */
function armarAplicacion(config: Config, conectarCaja: Router, api: RequestHandler): Express {
  const app = express();
  app.disable('x-powered-by');
  app.use(ponerPolitica);
  // Comes before the body is read, so a request turned away here costs no parsing.
  app.use(etapa(soloEquipoLocal()));
  app.use(leerCuerpo());
  // Stands outside the API so that it is answered on this PC in either role, even while the other
  // requests go to the terminal.
  app.use('/api/caja-conectada', conectarCaja.express);
  // Matches /api and /api/ventas but not /apis, which goes on to the screens.
  app.use((p, res, seguir) => (/^\/api(\/|$)/.test(p.path) ? api(p, res, seguir) : seguir()));
  if (config.carpetaPantalla && existsSync(config.carpetaPantalla)) {
    servirPantalla(app, config.carpetaPantalla);
  }
  // Express hands errors to handlers registered after the failing one, so this has to stay last.
  app.use(manejarErrores);
  return app;
}

function servirPantalla(app: Express, carpeta: string): void {
  // Their names hold their hash: what changes has another name.
  app.use(
    '/assets',
    express.static(join(carpeta, 'assets'), { index: false, immutable: true, maxAge: '1y' }),
  );
  // With index off, a request for / is not answered here and reaches the route below, together
  // with the paths that match no file.
  app.use(express.static(carpeta, { index: false, maxAge: '1h' }));
  // The screens have addresses of their own, such as /vender, that are not files: opening one
  // directly has to give index.html. Paths under /api/ are left out, so they never get a page for
  // an answer.
  app.get(/^(?!\/api\/)/, (_p, res) => {
    res.sendFile('index.html', { root: carpeta });
  });
}

function copiaAntesDeActualizar(db: Base, config: Config): boolean {
  try {
    // PASSIVE moves what it can from the write-ahead log into the main file without waiting for
    // readers or writers.
    db.pragma('wal_checkpoint(PASSIVE)');
    copiarBaseSincronico(db, config.carpetaCopias, 'antes-de-actualizar');
    // Cleared after the copy is made: if copying throws, the note from an earlier failure stays
    // until it is written again below.
    borrarAjuste(db, AJUSTE_SIN_COPIA);
    return true;
  } catch (error) {
    registro.error('No se pudo hacer la copia antes de actualizar', error);
    try {
      guardarAjuste(db, AJUSTE_SIN_COPIA, new Date().toISOString());
    } catch {
      // The disk may be full: the answer already says that there is no copy.
    }
    return false;
  }
}

/**
 * The readers close first, because one still reading could keep TRUNCATE from emptying the log. A
 * failure is logged and not thrown, so quitting goes on.
 */
function cerrarBase(db: Base): void {
  try {
    cerrarLectoresDe(db);
    db.pragma('wal_checkpoint(TRUNCATE)');
    db.close();
  } catch (error) {
    registro.error('La base no se pudo cerrar en orden', error);
  }
}
