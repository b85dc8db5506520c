/*
 * Builds three route tables: one that refuses the outside services, one that runs them against a
 * simulation, and one for the page where a person plays the other side. Operations know nothing of
 * HTTP: they get a simulation and one flat object of fields, and refuse by throwing a Rechazo. The
 * adapters simulada and boton put both together from the request and run the operation inside
 * db.transaccion.
 */
import type { Request, RequestHandler } from 'express';
import { MAXIMO_LECTURA_BYTES } from '#shared/lectura.ts';
import type { EstadoMp } from '#shared/mercadoPago.ts';
import type { Campos } from '#shared/tablas.ts';
import { type EstadoDeTienda, TIENDAS } from '#shared/tiendas.ts';
import type { Base } from '../base.ts';
import { Rechazo } from '../entrada.ts';
import { CUERPO_CHICO, leerCuerpo, llamadasDePc, type Rutas } from '../http.ts';
import type { Instalacion } from '../identidad.ts';
import {
  contestarConexion,
  desconectar,
  type Simulacion,
  simulacionDe,
  simulacionDeTablero,
} from './cuentas.ts';
import { cupoDeLecturas, leerDocumento } from './lectura.ts';
import * as mp from './mercadoPago.ts';
import { ESTILO_DEL_TABLERO, mostrarTablero } from './tablero.ts';
import * as tiendas from './tiendas.ts';

/**
 * Mercado Pago, the stores and the document reader. The real links need the maker's accounts with those parties and
 * aren't built: the calls either say that they aren't enabled, or reach a simulation.
 */

/** A document or a photo, in base64. */
const CON_DOCUMENTO = Math.ceil((MAXIMO_LECTURA_BYTES * 4) / 3) + CUERPO_CHICO;

export function rutasSinHabilitar(db: Base): Rutas {
  const { dePc, firmada } = llamadasDePc(db);
  // These fixed answers don't read the database, so an account linked earlier under the simulation
  // shows as not connected.
  const sinMp: EstadoMp = {
    habilitado: false,
    conectado: false,
    cuenta: null,
    prueba: false,
    ultimoIntento: null,
    problemaLocal: null,
  };
  const sinTienda: EstadoDeTienda = { habilitada: false, conectada: false, cuenta: null, prueba: false };
  // It returns a handler, so the refusal is thrown when a call arrives and not while the table is
  // being built.
  const negar = (que: string) => () => {
    throw new Rechazo(503, `${que} todavía no está habilitada.`, { motivo: 'no-disponible' });
  };
  // The wildcards also match the two estado paths, and Express takes the first route that fits, so
  // the exact entries stand ahead of them. The braces make /cupo optional, which lets one entry
  // cover both reading calls.
  return {
    'get /mp/estado': dePc(() => sinMp),
    'all /mp/*resto': dePc(negar('La conexión con Mercado Pago')),
    'get /tiendas/estado': dePc(() => Object.fromEntries(TIENDAS.map((tienda) => [tienda, sinTienda]))),
    'all /tiendas/*resto': dePc(negar('La conexión con la tienda'), CON_DOCUMENTO),
    'post /lectura{/cupo}': firmada(negar('La lectura de documentos'), CON_DOCUMENTO),
  };
}

type Operacion = (sim: Simulacion, datos: Campos) => unknown;

export function rutasSimuladas(db: Base): Rutas {
  const { dePc, firmada } = llamadasDePc(db);
  // Fields in datos are spread last and win over query parameters of the same name. The address
  // comes from the request itself, so the links to the page use the host that the caller reached.
  const simulada = (operacion: Operacion) => (quien: Instalacion, datos: Campos, p: Request) =>
    db.transaccion(() =>
      operacion(simulacionDe(db, quien, `${p.protocol}://${p.host}`), { ...p.query, ...datos }),
    );
  const pc = (operacion: Operacion, limite?: number) => dePc(simulada(operacion), limite);
  // Operations read path parameters by name, as consultar does with datos.id, so renaming one in a
  // path breaks the operation behind it.
  return {
    'get /mp/estado': pc(mp.estado),
    'post /mp/conectar': pc(mp.conectar),
    'post /mp/direccion': pc(mp.corregirDireccion),
    'post /mp/desconectar': pc((sim) => desconectar(sim, 'mp')),
    'get /mp/terminales': pc(mp.terminales),
    'post /mp/terminales/:terminal/preparar': pc(mp.prepararTerminal),
    'get /mp/cajas/:caja/cartel': pc(mp.cartel),
    'post /mp/cobros': pc(mp.cobrar),
    'get /mp/cobros/:id': pc(mp.consultar),
    'post /mp/cobros/:id/cancelar': pc(mp.cancelar),
    'post /mp/cobros/:id/devolver': pc(mp.devolver),

    'get /tiendas/estado': pc(tiendas.estado),
    'get /tiendas/ventas': pc(tiendas.ventasEnEspera),
    'post /tiendas/ventas/tomadas': pc(tiendas.tomarVentas),
    'post /tiendas/tiendanube/publicar': pc(tiendas.publicar, CON_DOCUMENTO),
    'post /tiendas/:tienda/conectar': pc(tiendas.conectar),
    'post /tiendas/:tienda/desconectar': pc((sim, datos) => desconectar(sim, tiendas.leerTienda(datos))),
    'get /tiendas/:tienda/publicaciones': pc(tiendas.paginaDePublicaciones),
    'post /tiendas/:tienda/actualizar': pc(tiendas.actualizar),

    'post /lectura/cupo': firmada(simulada((sim) => ({ cupo: cupoDeLecturas(sim) }))),
    'post /lectura': firmada(simulada(leerDocumento), CON_DOCUMENTO),
  };
}

/** The page on which a person plays the other side: the account's holder, the customer who pays, the buyer. */
export function rutasTablero(db: Base): Rutas {
  const boton =
    (operacion: Operacion): RequestHandler =>
    async (p, res) => {
      // The simulation is looked up outside the try, because without it there is no page on which
      // to show a refusal.
      const sim = simulacionDeTablero(db, p.params.llave);
      const formulario = Object.fromEntries(new URLSearchParams(String(await leerCuerpo(p))));
      try {
        // Path parameters are spread last, so a form field called id can't replace the id in the
        // address.
        db.transaccion(() => operacion(sim, { ...formulario, ...p.params }));
        // Status 303 makes the browser fetch the page with GET, so reloading it doesn't send the
        // form again.
        res.redirect(303, sim.tablero);
      } catch (error) {
        // Only a refusal is shown on the page, with its own status; any other error is passed on
        // to the server's error handling.
        if (!(error instanceof Rechazo)) throw error;
        res.status(error.estado).send(mostrarTablero(sim, error.message));
      }
    };
  // The stylesheet goes ahead of /:llave, which would otherwise take estilo.css for a key.
  return {
    'get /estilo.css': (_p, res) => res.type('css').send(ESTILO_DEL_TABLERO),
    'get /:llave': (p, res) => res.send(mostrarTablero(simulacionDeTablero(db, p.params.llave))),
    'post /:llave/cuentas/:tercero/:respuesta': boton(contestarConexion),
    'post /:llave/cobros/:id/:desenlace': boton(mp.resolver),
    'post /:llave/tiendas/:tienda/publicaciones': boton(tiendas.publicarAMano),
    'post /:llave/publicaciones/:id/comprar': boton(tiendas.comprar),
    'post /:llave/ventas/:numero/cancelar': boton(tiendas.cancelarVenta),
  };
}
