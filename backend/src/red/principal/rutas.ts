/*
 * Two routers for the PC that holds the shop's data: one lets the owner switch the network on or
 * off and manage its registers, the other answers the registers themselves. On the owner's side a
 * guard runs first, then the change, and the state read afterwards is the answer. On the
 * registers' side the guards look at marks left on the request and at its exact URL, and the work
 * is handed to pairing, copying, sessions and the booking of sales.
 */
import type { Base } from '../../db/conexion.ts';
import { registrar } from '../../lib/nucleo/auditoria.ts';
import { type Campos, campos, idDe, idDelCamino } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { DESDE_LA_RED, PUESTO_DEL_PEDIDO } from '../../lib/nucleo/peticion.ts';
import { ErrorRestaurando } from '../../lib/nucleo/restaurando.ts';
import { decirRechazo } from '../../lib/nucleo/rubro.ts';
import type { Sesiones } from '../../lib/nucleo/sesiones.ts';
import { marcaDePin, obtenerUsuario } from '../../lib/nucleo/usuarios.ts';
import { filasAjenas } from '../../lib/ventas/altas.ts';
import { recibirEspera, recibirVentaSinConexion } from '../../lib/ventas/deCaja.ts';
import { siguenEnEspera } from '../../lib/ventas/mostrador.ts';
import { requiereDueno, usuarioDe } from '../../middleware/guardias.ts';
import { creado, type Peticion, Respuesta, Router } from '../../rutas/router.ts';
import { versionBase } from '../posicion.ts';
import { ENCABEZADO_VERSION, type Ping, RUTAS, type VentaRecibida } from '../protocolo.ts';
import { leerPedidoDeCopia, siguienteTramo } from './copia.ts';
import type { RedPrincipal } from './index.ts';
import {
  confirmarPuesto,
  guardarCopiaAlDia,
  nombreDePuesto,
  quitarPuesto,
  renombrarPuesto,
} from './puestos.ts';
import { noExiste } from './relevo.ts';

/** The owner's. Every one answers how the network stands. */
export function rutasRed(db: Base, red: RedPrincipal): Router {
  const r = Router();
  const dueno = requiereDueno('Sólo el dueño puede manejar las cajas conectadas.');
  const estado = () => red.estado();
  const id = (p: Peticion) => idDelCamino(p.params.id, 'esa caja');
  const autor = (p: Peticion) => usuarioDe(p).id;

  r.get('/', dueno, estado);
  // Only a literal true switches on: a missing field, 1 or 'true' switches off.
  r.put('/', dueno, (p) => prender(db, red, campos(p.body).activa === true, autor(p)), estado);
  r.post('/codigo', dueno, () => red.nuevoCodigo(), estado);
  r.post('/puestos/:id/confirmar', dueno, (p) => confirmarPuesto(db, id(p), autor(p)), estado);
  r.put('/puestos/:id', dueno, (p) => renombrarPuesto(db, id(p), campos(p.body).nombre), estado);
  r.delete('/puestos/:id', dueno, (p) => quitarPuesto(db, id(p), autor(p)), estado);
  return r;
}

/**
 * Just switching on needs the feature, so a network left on can still be switched off without it.
 */
async function prender(db: Base, red: RedPrincipal, activa: boolean, usuarioId: number): Promise<void> {
  if (activa && !red.disponible()) {
    throw new ErrorUsuario(
      'La función "Varias cajas" está apagada.',
      'Prendela en Configuración → Funciones.',
      403,
    );
  }
  // Awaited before the audit entry is written, so a switch that fails leaves none.
  await (activa ? red.activar(true) : red.desactivar(true));
  const descripcion = `${activa ? 'Prendió' : 'Apagó'} varias cajas en el local`;
  registrar(db, { usuarioId, accion: 'modificar', entidad: 'sistema', descripcion });
}

/** The registers' own, which need no sign-in: no screen reaches them. */
export function rutasPuestos(db: Base, sesiones: Sesiones, red: RedPrincipal): Router {
  const r = Router();

  // This route and the next ask for no register id, since a register has none until it is paired.
  r.get('/hola', deLaRed, () => red.saludo());
  r.post('/emparejar', deLaRed, (p) => {
    const { codigo, nombre, publica } = campos(p.body);
    return red.emparejar(codigo, nombre, publica);
  });
  // Calls the guard itself, since it needs the id that the guard returns. The version is read
  // once: the one compared with the register's is the one answered. Without the header the copy
  // isn't marked as up to date.
  r.get('/ping', (p): Ping => {
    const puesto = deUnaCaja(p);
    const version = versionBase(db);
    if (p.get(ENCABEZADO_VERSION) === version) guardarCopiaAlDia(db, puesto);
    const { comercio } = red.saludo();
    return {
      ok: true,
      version,
      nombre: nombreDePuesto(db, puesto),
      comercio,
      esperas: siguenEnEspera(db, puesto),
    };
  });
  r.post('/sesion', deUnaCaja, (p) => ({ token: sesiones.crear(quienSigue(db, campos(p.body))) }));
  r.post('/copia', deUnaCaja, (p) => siguienteTramo(db, leerPedidoDeCopia(campos(p.body))));
  r.post('/venta-sin-conexion', deUnaCaja, (p) => recibirVenta(db, campos(p.body)));
  r.post('/espera', deUnaCaja, (p) => recibirEspera(db, campos(p.body)));
  return r;
}

/** A refusal also says which ids mean something else here, so that the sale isn't entered again with them. */
function recibirVenta(db: Base, datos: Campos): VentaRecibida | Respuesta {
  try {
    const recibida = recibirVentaSinConexion(db, datos);
    // A repeat goes back with 200, a new sale with 201.
    return recibida.repetida ? recibida : creado(recibida);
  } catch (error) {
    // During a restore the error goes on as it is, with no `ajenos`, and so does whatever isn't a
    // refusal in words.
    if (!(error instanceof ErrorUsuario) || error instanceof ErrorRestaurando) throw error;
    const { estado, message: mensaje, comoSeguir } = decirRechazo(db, error);
    const rechazo = {
      error: { mensaje, comoSeguir },
      ajenos: filasAjenas(db, campos(datos.entrada)),
    };
    return new Respuesta((res) => void res.status(estado).json(rechazo));
  }
}

const TAL_CUAL: readonly string[] = Object.values(RUTAS);

/** The router reads a path loosely. Another spelling can only be a screen's that its register took for harmless. */
function deLaRed(p: Peticion): void {
  // The whole URL has to match, so '/api/puestos/ping/' or '/api/puestos/ping?x=1' is answered as
  // if it didn't exist.
  if (!p[DESDE_LA_RED] || !TAL_CUAL.includes(p.originalUrl)) throw noExiste();
}

function deUnaCaja(p: Peticion): number {
  deLaRed(p);
  const puesto = p[PUESTO_DEL_PEDIDO];
  if (puesto === undefined) throw noExiste();
  return puesto;
}

/** Somebody who signed in on a register goes on without typing their PIN, for as long as it is their PIN. */
function quienSigue(db: Base, { usuarioId, marcaPin }: Campos): number {
  const usuario = obtenerUsuario(db, idDe(usuarioId));
  // Stricter than for a sale made without connection, which is booked even if its seller has been
  // deactivated since.
  if (!usuario?.activo) {
    throw new ErrorUsuario('Esa persona ya no puede entrar.', 'Entrá con otro usuario.', 401);
  }
  if (marcaPin !== marcaDePin(db, usuario.id))
    throw new ErrorUsuario('Volvé a entrar con tu PIN.', undefined, 401);
  return usuario.id;
}
