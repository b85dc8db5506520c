/** What a register does by itself, on its copy. */

import type { Response } from 'express';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, sql, transaccion } from '../../db/sql.ts';
import { logoComercio } from '../../lib/archivos/adjuntos.ts';
import { armarContexto } from '../../lib/nucleo/contexto.ts';
import { type Campos, campos, idDe, listaDe } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { puestoActual } from '../../lib/nucleo/peticion.ts';
import { registro } from '../../lib/nucleo/registro.ts';
import { type EstadoSistema, estadoSistema, ingresar } from '../../lib/nucleo/sistema.ts';
import { marcaDePin, obtenerUsuario, type Usuario } from '../../lib/nucleo/usuarios.ts';
import { altasDe, leFaltaUnPapel } from '../../lib/ventas/altas.ts';
import { registrarVentaDeCaja } from '../../lib/ventas/deCaja.ts';
import { PROVISORIA, type Venta } from '../../lib/ventas/ficha.ts';
import { autenticar, requiere, usuarioDe } from '../../middleware/guardias.ts';
import type { Peticion } from '../../rutas/router.ts';
import { anotarPendiente, quitarPendiente, situacionEnLaCola } from './cola.ts';
import type { CopiaAbierta } from './copia.ts';
import type { Ingreso } from './ingresos.ts';

/** On whatever a register answers without the main PC. */
export const ENCABEZADO_SIN_CONEXION = 'tvl-sin-conexion';

export const sinCopia = () =>
  new ErrorUsuario(
    'No hay conexión con la PC principal.',
    'Revisá que la PC principal esté prendida, con Torvelo abierto y conectada a la red del local.',
    503,
  );

export const cuandoVuelva = () =>
  new ErrorUsuario(
    'Sin conexión con la PC principal: esto se puede hacer cuando vuelva.',
    'Mientras tanto podés seguir vendiendo. Las ventas se mandan solas a la principal al volver la conexión.',
    503,
  );

export const enDuda = () =>
  new ErrorUsuario(
    'Se cortó la conexión con la PC principal y no sabemos si se hizo.',
    'Cuando vuelva, fijate si quedó hecho antes de repetirlo.',
    504,
  );

export const estadoDeLaCopia = ({ db }: CopiaAbierta): EstadoSistema => estadoSistema(db, logoComercio(db));

export function ingresarEnLaCopia({ db, sesiones }: CopiaAbierta, { usuarioId, pin }: Campos): Campos {
  const usuario = ingresar(db, idDe(usuarioId), pin);
  return {
    token: sesiones.crear(usuario.id),
    marcaPin: marcaDePin(db, usuario.id),
    contexto: armarContexto(db, usuario),
  };
}

/** Whether the copy knows the person, and nothing that ended their sign-in. One older than it can't know of that. */
export function sigueAdentro({ db, pedida }: CopiaAbierta, ingreso: Ingreso): boolean {
  if (!obtenerUsuario(db, ingreso.usuarioId)?.activo) return false;
  return pedida < ingreso.desde || marcaDePin(db, ingreso.usuarioId) === ingreso.marcaPin;
}

/** The request goes on as that person's in the copy, which may be newer than their token. */
export function presentarEnLaCopia({ sesiones }: CopiaAbierta, ingreso: Ingreso, p: Peticion): void {
  if (!ingreso.local || !sesiones.validar(ingreso.local)) ingreso.local = sesiones.crear(ingreso.usuarioId);
  p.headers.authorization = `Bearer ${ingreso.local}`;
}

/** Ends when the answer has: until then the copy is in use. */
export function leerDeLaCopia(
  { app }: CopiaAbierta,
  ruta: string,
  p: Peticion,
  res: Response,
): Promise<void> {
  return new Promise((listo) => {
    if (res.closed) return listo();
    res.once('close', listo);
    p.url = ruta;
    app(p, res);
  });
}

export function quienVende({ db, sesiones }: CopiaAbierta, p: Peticion): Usuario {
  autenticar(db, sesiones)(p);
  requiere('ventas', 'ver', 'vender')(p);
  return usuarioDe(p);
}

/**
 * The sale is on disk in the queue before the copy commits it: whatever dies in between, no sale that a person has
 * seen is missing there. An id that the copy already has gives that same sale.
 */
export function venderSinConexion(copia: CopiaAbierta, cola: Base, id: string, p: Peticion): Venta {
  const { db, ultimaVariante } = copia;
  const usuario = quienVende(copia, p);
  const pedida = campos(p.body);
  // Entered again, it would pass for a repetition of the one that the main PC refused.
  if (situacionEnLaCola(cola, id) === 'rechazada') throw cuandoVuelva();
  if (laTiene(db, id)) return registrarVentaDeCaja(db, pedida, usuario, id);

  controlarQueSePuede(pedida);
  // The main PC finds the labour of a work order by itself.
  const esNuevo = (item: Campos) => !item.ordenItemId && idDe(item.varianteId) > ultimaVariante;
  if (listaDe(pedida.items).some(esNuevo) || leFaltaUnPapel(db, pedida)) throw cuandoVuelva();
  const enCola: { venta?: Venta } = {};
  try {
    return transaccion(db, () => {
      // A Mercado Pago charge may be newer than the copy: the main PC sees to it.
      const pagos = listaDe(pedida.pagos).map(({ mercadoPago: _, ...pago }) => pago);
      const venta = registrarVentaDeCaja(db, { ...pedida, pagos }, usuario, id);
      ejecutar(db, sql`UPDATE ventas SET sin_conexion = ${PROVISORIA} WHERE id = ${venta.id}`);
      const altas = altasDe(db, { ...pedida, usuarioId: usuario.id });
      anotarPendiente(cola, id, usuario.id, { ...pedida, altas, vendio: usuario.nombre }, venta);
      enCola.venta = { ...venta, sinConexion: true, provisoria: true };
      return enCola.venta;
    });
  } catch (error) {
    if (!enCola.venta) throw error;
    try {
      quitarPendiente(cola, id);
    } catch {
      // On a full disk neither file takes a change. What the queue keeps reaches the main PC, so it was sold.
      registro.aviso('Una venta sin conexión quedó en la cola y no en la copia', error);
      return enCola.venta;
    }
    throw error;
  }
}

/** Refuses what only the main PC can vouch for. */
function controlarQueSePuede({ pagos, items, presupuestoId, beneficio }: Campos): void {
  const negar = (mensaje: string, comoSeguir = 'Dejá la venta en espera hasta que vuelva la conexión.') =>
    new ErrorUsuario(mensaje, comoSeguir, 409);
  if (listaDe(pagos).some((pago) => pago.medio === 'cuenta')) {
    throw negar(
      'Sin conexión con la PC principal no se puede fiar.',
      'Cobralo con otro medio o esperá a que vuelva la conexión.',
    );
  }
  if (listaDe(items).some((item) => item.devuelveItemId || item.pruebaItemId || item.sinTicket)) {
    throw negar('Sin conexión con la PC principal no se pueden hacer cambios ni cobrar prendas a prueba.');
  }
  if (presupuestoId || beneficio) {
    throw negar(
      'Sin conexión con la PC principal no se pueden cobrar presupuestos ni usar beneficios de clientes.',
    );
  }
}

/** Of a sale of this register, as far as the copy knows. */
export function estaAnulada(db: Base, puestoId: number, idLocal: string): boolean {
  const suya = sql`SELECT v.estado FROM puesto_ventas_recibidas r JOIN ventas v ON v.id = r.venta_id
                   WHERE r.puesto_id = ${puestoId} AND r.id_local = ${idLocal}`;
  return dato<string>(db, suya) === 'anulada';
}

function laTiene(db: Base, id: string): boolean {
  const suya = sql`SELECT 1 FROM puesto_ventas_recibidas WHERE puesto_id = ${puestoActual()} AND id_local = ${id}`;
  return dato(db, suya) !== undefined;
}
