/*
 * Builds the router with which a PC becomes a connected register, reports on itself as one and
 * stops being one. The current `Terminal` lives outside: `terminal()` reads it and `ponerTerminal`
 * replaces it, so handlers look it up on each request. Searching and connecting need a PC with
 * neither terminal nor shop, while most other routes go through `caja()` and end in 404 without a
 * register. Handlers of a route run in order and the last one's value is the answer, which is why
 * several end in `estado`.
 */
import { texto } from '#shared/formato.ts';
import type { Config } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { leerComercio } from '../../lib/nucleo/comercio.ts';
import { type Campos, campos, estaVacio } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario, noAutorizado } from '../../lib/nucleo/errores.ts';
import { tokenDe } from '../../middleware/guardias.ts';
import { type Peticion, Router } from '../../rutas/router.ts';
import { ponerMarca } from './atender.ts';
import { buscarPrincipales, emparejarCon, saludar } from './conectar.ts';
import { cajaConectadaGuardada, destinoDe, exigirDestino, guardarEnlace } from './enlace.ts';
import { listarSinConfirmar, quitarSinConfirmar } from './sinConfirmar.ts';
import { Terminal } from './terminal.ts';
import type { CajaConectada } from './tipos.ts';

/** Answered by this PC itself, whatever it is. `db` is its own database, which on a register stays empty. */
export function rutasConectarCaja(
  db: Base,
  config: Config,
  terminal: () => Terminal | undefined,
  ponerTerminal: (nueva: Terminal | undefined) => Promise<void>,
): Router {
  const r = Router();
  // A terminal that has begun to close counts as none, even while `terminal()` still returns it.
  const vigente = () => (terminal()?.cerrada ? undefined : terminal());
  const id = (p: Peticion) => texto(p.params.id);

  function estado(): CajaConectada {
    const t = vigente();
    return t ? { conectada: true, ...t.estado() } : { conectada: false };
  }

  function sinConfigurar(): void {
    // Asks `terminal()` and not `vigente()`, so one that is still closing also blocks a new link
    // until it is replaced.
    if (terminal()) throw new ErrorUsuario('Esta PC ya es una caja conectada.', undefined, 409);
    if (!leerComercio(db)) return;
    throw new ErrorUsuario(
      'Esta PC ya tiene un comercio cargado.',
      'Una caja conectada tiene que ser una PC sin configurar.',
      409,
    );
  }

  function caja(): Terminal {
    const t = vigente();
    if (!t) throw new ErrorUsuario('Esta PC no es una caja conectada.', undefined, 404);
    return t;
  }

  function quienEs(p: Peticion): number {
    const ingreso = caja().ingresos.de(tokenDe(p));
    if (!ingreso) throw noAutorizado();
    return ingreso.usuarioId;
  }

  /** `que` completes "Sólo el dueño puede ". */
  const dueno = (que: string) => async (p: Peticion) => {
    // A token that the register doesn't know gives false as well, so it ends in 403 here, not in
    // the 401 of `quienEs`.
    if (!(await caja().esDueno(tokenDe(p))))
      throw new ErrorUsuario(`Sólo el dueño puede ${que}.`, undefined, 403);
  };

  function buscar({ direccion, destinos }: Campos) {
    if (!estaVacio(direccion)) return saludar(destinoDe(direccion, config.puertoRed));
    // In production the `destinos` of the request are ignored.
    if (config.modo === 'produccion' || !Array.isArray(destinos))
      return buscarPrincipales(config.puertoBusqueda);
    // The empty array makes `flatMap` drop an entry that yields no address, so one bad entry
    // doesn't stop the search.
    const validos = destinos.flatMap((destino) => destinoDe(destino, config.puertoBusqueda)?.direccion ?? []);
    return buscarPrincipales(config.puertoBusqueda, validos);
  }

  async function conectar({ direccion, puerto, codigo, nombre }: Campos): Promise<void> {
    const destino = exigirDestino(direccion, puerto ?? config.puertoRed);
    const enlace = await emparejarCon(destino, texto(codigo), texto(nombre));
    // Another window may have set this PC up meanwhile.
    sinConfigurar();
    // The link has to be stored first, because the constructor of `Terminal` reads it back from
    // `config`.
    guardarEnlace(config, enlace);
    await ponerTerminal(new Terminal(config));
  }

  async function revisar(p: Peticion): Promise<void> {
    const { direccion } = campos(p.body);
    if (direccion != null) {
      await dueno('cambiar la dirección de la PC principal')(p);
      // Without a port in the new address, the one in use is kept.
      caja().guardarDatos(exigirDestino(direccion, caja().datos.puerto));
    }
    // With `true` it waits for the next check instead of sharing one that runs, which may have
    // started with the old address.
    await caja().revisar(true);
    await caja().esperarLaCopia();
  }

  async function desconectar(p: Peticion): Promise<void> {
    if (!caja().estaVacia()) await dueno('desconectar esta caja')(p);
    // Held here because `caja()` throws once the terminal is closed. If waiting sales make
    // `desconectar` refuse, it was never closed and stays in place.
    const t = caja();
    try {
      await t.desconectar();
    } finally {
      // Also when its files wouldn't go: then it is a register still.
      if (t.cerrada) await ponerTerminal(cajaConectadaGuardada(config) ? new Terminal(config) : undefined);
    }
  }

  r.express.use((_p, res, seguir) => {
    const t = vigente();
    if (t) ponerMarca(t, res);
    seguir();
  });
  r.get('/', estado);
  r.post('/buscar', sinConfigurar, (p) => buscar(campos(p.body)));
  r.post('/conectar', sinConfigurar, (p) => conectar(campos(p.body)), estado);
  r.post('/revisar', revisar, estado);
  // A PC that is no register answers with an empty list, not with 404.
  r.get('/pendientes', () => vigente()?.listarPendientes() ?? []);
  r.get('/pendientes/:id/renglones', dueno('cargar de nuevo una venta'), (p) =>
    caja().renglonesPendiente(id(p)),
  );
  r.post(
    '/pendientes/:id/descartar',
    dueno('descartar una venta'),
    (p) => caja().descartarPendiente(id(p), campos(p.body).motivo),
    () => caja().listarPendientes(),
  );
  r.get('/sin-confirmar', quienEs, () => listarSinConfirmar(caja().cola));
  // The seller's id comes from the sign-in, and without one `quienEs` throws before anything is
  // stored.
  r.put('/sin-confirmar/:id', (p) => caja().dejarSinConfirmar(id(p), quienEs(p), campos(p.body)), estado);
  r.delete(
    '/sin-confirmar/:id',
    dueno('descartar una venta'),
    (p) => quitarSinConfirmar(caja().cola, id(p)),
    estado,
  );
  r.post('/desconectar', desconectar, estado);
  return r;
}
