/*
 * Books, edits, charges and undoes appointments. A request goes through `validar`, which turns it
 * into columns; `guardarTurno` then inserts them or hands them to `cambiar`, where changes of
 * state end up too. These write audit records whose `antes` and `despues` are read by the undo
 * functions further down, so the shape of `Turno` and of those records must stay in step. A sale
 * marks the appointment `cobrado`, and until that mark is cleared by the sale's id, edits and
 * changes of state are refused.
 */
import { dentroDe, esDia, formatearDia, juntar, nombrePersona } from '#shared/formato.ts';
import { esClaveDe } from '#shared/tablas.ts';
import { mostrarPatente } from '#shared/vehiculos.ts';
import type { Base } from '../../db/conexion.ts';
import {
  actualizar,
  type Columnas,
  ejecutar,
  fila,
  filas,
  insertar,
  sql,
  transaccion,
} from '../../db/sql.ts';
import { primeraVariante } from '../catalogo/variantes.ts';
import { type Control, columnasDe, type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import {
  type Campos,
  campos,
  idDe,
  idOpcional,
  leerEntero,
  leerImporte,
  loEscrito,
  mayusculasOpcional,
  textoOpcional,
} from '../nucleo/entrada.ts';
import { cambiadoDespues, ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { precioParaVehiculo } from './estetica.ts';
import { vehiculoActivo } from './vehiculos.ts';

export type EstadoTurno = 'reservado' | 'atendido' | 'cancelado' | 'no_vino' | 'cobrado';

/** An appointment, of a groomer or of a workshop. They may overlap, and lie in the past. */
export interface Turno {
  id: number;
  fecha: string;
  /**
   * Two digits for the hour and two for the minutes, so that sorting it as text follows the clock.
   */
  hora: string;
  duracionMin: number;
  clienteId: number | null;
  /**
   * The name is kept as text beside the id, so an appointment can stand without a client record.
   */
  cliente: string;
  telefono: string | null;
  mascotaId: number | null;
  /** The pet's name, or what the vehicle is. */
  mascota: string | null;
  productoId: number | null;
  servicio: string;
  precioCentavos: number;
  /** Somebody typed it; else it is what the service cost for what was known then. */
  precioAcordado: boolean;
  estado: EstadoTurno;
  /**
   * Set together with `cobrado`, and emptied when the sale lets go of the appointment.
   */
  ventaId: number | null;
  avisado: string | null;
  notas: string | null;
  atiende: string | null;
  /**
   * Comes from the pet's record through the join, not from the appointment, so it is null without
   * a linked pet.
   */
  raza: string | null;
  vehiculoId: number | null;
}

/** Both days count. */
export function listarTurnos(db: Base, desde: unknown, hasta: unknown): Turno[] {
  if (!esDia(desde) || !esDia(hasta)) throw new ErrorUsuario('Elegí el día.');
  return filas<FilaTurno>(
    db,
    sql`${TURNOS} WHERE t.fecha BETWEEN ${desde} AND ${hasta} ORDER BY t.fecha, t.hora, t.id`,
  ).map(comoTurno);
}

export function obtenerTurno(db: Base, id: number): Turno {
  const turno = buscarTurno(db, id);
  if (!turno) throw noEncontrado('ese turno');
  return turno;
}

/** Gives a new one when `id` is null. What is left out is emptied, except for who attends it. */
export function guardarTurno(db: Base, id: number | null, datos: Campos, usuarioId: number): Turno {
  const turno = id === null ? undefined : obtenerTurno(db, id);
  // The earlier appointment goes along because its price may have to be kept, see `leerServicio`.
  const leido = validar(db, datos, turno);
  const cuando = `${formatearDia(leido.fecha)} a las ${leido.hora}`;
  return transaccion(db, () => {
    if (turno) {
      // The price and service of a paid appointment already stand in a sale, so the way to change
      // it is to void that sale.
      if (turno.estado === 'cobrado') throw yaSeCobro('Si hay que cambiarlo, anulá la venta desde Caja.');
      const descripcion = `Cambió el turno de ${deQuien(leido)}: ${cuando}`;
      return cambiar(db, turno.id, leido, {
        usuarioId,
        entidad: 'turno_cambio',
        descripcion,
        antes: { turno },
      });
    }
    const ahora = new Date().toISOString();
    const nuevo = insertar(db, 'turnos', {
      ...leido,
      usuario_id: usuarioId,
      creado: ahora,
      actualizado: ahora,
    });
    registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'turno',
      entidadId: nuevo,
      descripcion: `Dio un turno a ${deQuien(leido)} el ${cuando} (${leido.servicio})`,
      antes: { id: nuevo },
    });
    // Read again instead of built from `leido`, so that it carries the joined breed and the names
    // of `Turno`.
    return obtenerTurno(db, nuevo);
  });
}

/** Each is reached from `reservado`, and leads back to it. Only a sale makes one `cobrado`. */
const VERBOS = {
  reservado: 'Volvió a reservar',
  atendido: 'Atendió',
  cancelado: 'Canceló',
  no_vino: 'Marcó que no vino',
};

export function cambiarEstadoTurno(db: Base, id: number, estado: unknown, usuarioId: number): Turno {
  return transaccion(db, () => {
    const turno = obtenerTurno(db, id);
    if (turno.estado === 'cobrado') throw yaSeCobro();
    // Exactly one of the two states must be `reservado`. From `atendido` to `cancelado` is refused
    // and takes two steps through `reservado`; from `reservado` to itself is refused as well.
    // `cobrado` isn't a key of `VERBOS`, so it can't be asked for here.
    if (!esClaveDe(VERBOS, estado) || (estado === 'reservado') === (turno.estado === 'reservado')) {
      throw new ErrorUsuario('No se puede pasar el turno a ese estado.');
    }
    const descripcion = `${VERBOS[estado]} el turno de ${deQuien(turno)} (${turno.hora})`;
    // The state lies directly in `antes`, where `deshacerEstadoTurno` looks for it; an edit nests
    // the whole appointment under `turno`.
    const antes = { id, estado: turno.estado };
    return cambiar(db, id, { estado }, { usuarioId, entidad: 'turno_estado', descripcion, antes });
  });
}

/**
 * Leaves no audit record. `avisado` isn't among the columns that `siElTurnoSigueIgual` compares,
 * so a reminder doesn't stand in the way of undoing an earlier change.
 */
export function avisoTurno(db: Base, id: number): void {
  actualizar(db, 'turnos', id, { avisado: new Date().toISOString() });
}

/**
 * One reserved, one paid, one no-show and one cancelled give a total of 3 with 1 pending.
 */
export function turnosDeHoy(db: Base): { total: number; pendientes: number } {
  const hoy = dentroDe(0);
  const estados = listarTurnos(db, hoy, hoy).map((t) => t.estado);
  return {
    total: estados.filter((e) => e !== 'cancelado').length,
    pendientes: estados.filter((e) => e === 'reservado').length,
  };
}

// --- Inside the sale -----------------------------------------------------------------------------

export function marcarTurnoCobrado(db: Base, id: number, ventaId: number): void {
  // `buscarTurno` instead of `obtenerTurno`, so that the message can tell the cashier how to go on
  // with the sale.
  const turno = buscarTurno(db, id);
  if (!turno) {
    throw new ErrorUsuario(
      'No encontramos el turno que se está cobrando.',
      'Sacalo de la venta y cobralo desde Peluquería.',
    );
  }
  if (turno.estado === 'cobrado') throw yaSeCobro();
  // State and sale are written together, since `desmarcarTurnoCobrado` finds the appointment by
  // its `venta_id`.
  escribir(db, id, { estado: 'cobrado', venta_id: ventaId });
}

/**
 * Goes by the sale, so it does nothing when no appointment hangs from it. The state becomes
 * `atendido`, whatever it was before the charge.
 */
export function desmarcarTurnoCobrado(db: Base, ventaId: number): void {
  ejecutar(
    db,
    sql`UPDATE turnos SET estado = 'atendido', venta_id = NULL, actualizado = ${new Date().toISOString()}
        WHERE venta_id = ${ventaId}`,
  );
}

// --- Undoing -------------------------------------------------------------------------------------

export const deshacerTurno: Deshacedor = (db, { entidadId }) => {
  const { id, estado } = obtenerTurno(db, idDe(entidadId));
  if (estado === 'cobrado') return 'ya se cobró, no se borró';
  escribir(db, id, { estado: 'cancelado' });
  return undefined;
};

/**
 * `antes.turno` was recorded with the property names of `Turno`, so it has to be turned back into
 * columns before it is written.
 */
export const deshacerCambioTurno: Deshacedor = (db, { entidadId, antes }) => {
  escribir(db, idDe(entidadId), comoColumnas(campos(antes).turno));
};

/**
 * Restores the state alone; other fields edited in the meantime stay as they are.
 */
export const deshacerEstadoTurno: Deshacedor = (db, { entidadId, antes }) => {
  escribir(db, idDe(entidadId), columnasDe(campos(antes), ['estado']));
};

/**
 * Passes by returning and refuses by throwing. It compares today's record with the one saved right
 * after the change, so a later edit isn't overwritten by undoing an older one.
 */
export const siElTurnoSigueIgual: Control = (db, { entidadId, despues }) => {
  const turno = obtenerTurno(db, idDe(entidadId));
  if (turno.estado === 'cobrado') throw yaSeCobro();
  // Comparing as JSON works because `comoColumnas` builds both sides with their keys in the same
  // order.
  if (JSON.stringify(comoColumnas(turno)) !== JSON.stringify(comoColumnas(campos(despues).turno))) {
    throw cambiadoDespues('El turno');
  }
};

/** What a person can change of an appointment's record. */
function comoColumnas(turno: unknown): Columnas {
  const t = campos(turno);
  // Columns are listed by hand because their names differ from the properties. A new editable
  // field has to be added here, or undoing won't restore it and the comparison won't notice it. A
  // record without `precioAcordado` counts as agreed: just an explicit false gives 0.
  const cambiables = {
    ...columnasDe(t, [
      'fecha',
      'hora',
      'cliente',
      'telefono',
      'mascota',
      'servicio',
      'notas',
      'estado',
      'atiende',
    ]),
    duracion_min: t.duracionMin,
    cliente_id: t.clienteId,
    mascota_id: t.mascotaId,
    vehiculo_id: t.vehiculoId,
    producto_id: t.productoId,
    precio_centavos: t.precioCentavos,
    precio_acordado: t.precioAcordado === false ? 0 : 1,
  };
  return columnasDe(cambiables, Object.keys(cambiables));
}

// --- Reading and writing -------------------------------------------------------------------------

const TURNOS = sql`
  SELECT t.id, t.fecha, t.hora, t.duracion_min AS duracionMin, t.cliente_id AS clienteId, t.cliente, t.telefono,
         t.mascota_id AS mascotaId, t.mascota, t.producto_id AS productoId, t.servicio,
         t.precio_centavos AS precioCentavos, t.precio_acordado AS precioAcordado, t.estado, t.venta_id AS ventaId, t.avisado, t.notas, t.atiende, m.raza,
         t.vehiculo_id AS vehiculoId
  FROM turnos t LEFT JOIN mascotas m ON m.id = t.mascota_id`;

/**
 * SQLite keeps the flag as 0 or 1; `comoTurno` makes it a boolean. `leerServicio` tests it with
 * `=== false`, which a raw 0 would fail.
 */
interface FilaTurno extends Omit<Turno, 'precioAcordado'> {
  precioAcordado: number;
}

function buscarTurno(db: Base, id: number): Turno | undefined {
  const turno = fila<FilaTurno>(db, sql`${TURNOS} WHERE t.id = ${id}`);
  return turno && comoTurno(turno);
}

const comoTurno = (turno: FilaTurno): Turno => ({ ...turno, precioAcordado: turno.precioAcordado === 1 });

/**
 * `actualizado` comes after the spread, so the time of this write wins over one in `columnas`.
 */
function escribir(db: Base, id: number, columnas: Columnas): void {
  actualizar(db, 'turnos', id, { ...columnas, actualizado: new Date().toISOString() });
}

function cambiar(
  db: Base,
  id: number,
  columnas: Columnas,
  cambio: { usuarioId: number; entidad: string; descripcion: string; antes: unknown },
): Turno {
  // The order matters: the row is written, read back and then recorded, so `despues` holds what
  // was really stored. `siElTurnoSigueIgual` later compares against that.
  escribir(db, id, columnas);
  const turno = obtenerTurno(db, id);
  registrar(db, { ...cambio, accion: 'modificar', entidadId: id, despues: { turno } });
  return turno;
}

/**
 * A function and not a constant, so that each throw gets its own error with its own advice.
 */
const yaSeCobro = (comoSeguir?: string) => new ErrorUsuario('Ese turno ya se cobró.', comoSeguir);

/**
 * The pet or vehicle names the appointment in the audit texts; the client's name steps in when
 * there is none.
 */
const deQuien = ({ mascota, cliente }: Pick<Turno, 'mascota' | 'cliente'>) => mascota ?? cliente;

// --- What a request says, as columns. An id that names nothing is dropped, and what was typed stays. ---

function validar(db: Base, datos: Campos, antes: Turno | undefined) {
  const { fecha, hora } = datos;
  if (!esDia(fecha)) throw new ErrorUsuario('Elegí el día del turno.');
  // '9:30' and '24:00' are refused, '09:30' passes. The leading zero is what keeps the lists in
  // order.
  if (typeof hora !== 'string' || !/^([01]\d|2[0-3]):[0-5]\d$/.test(hora)) {
    throw new ErrorUsuario('Escribí la hora del turno.', 'Por ejemplo 10:30.');
  }
  // An hour when nothing is said; otherwise the bounds are 10 and 480 minutes.
  const duracion = leerEntero(datos.duracionMin ?? 60, [10, 480], 'Revisá cuánto dura el turno.');
  // Read in this order because each step needs the one before: the client's id tells whose pet or
  // vehicle is accepted, and the vehicle's id then decides the price.
  const cliente = leerCliente(db, datos);
  const traido = leerLoQueTrae(db, datos, cliente.cliente_id);
  // Spreading false adds nothing, so a request without `atiende` leaves that column out and an
  // edit keeps who attends.
  return {
    fecha,
    hora,
    duracion_min: duracion,
    ...cliente,
    ...traido,
    ...leerServicio(db, datos, traido.vehiculo_id, antes),
    notas: textoOpcional(datos.notas, 300),
    ...(datos.atiende !== undefined && { atiende: mayusculasOpcional(datos.atiende, 60) }),
  };
}

function leerCliente(db: Base, datos: Campos) {
  const conocido = fila<{ id: number; nombre: string; telefono: string | null }>(
    db,
    sql`SELECT id, nombre, telefono FROM clientes WHERE id = ${idOpcional(datos.clienteId)} AND activo = 1`,
  );
  // The saved name wins over the typed one, while for the phone the typed one wins. Neither is
  // written back to the client's record.
  const cliente = nombrePersona(conocido?.nombre ?? textoOpcional(datos.cliente, 80));
  if (!cliente) throw new ErrorUsuario('Escribí de quién es el turno.');
  const telefono = textoOpcional(datos.telefono, 40) ?? conocido?.telefono ?? null;
  return { cliente_id: conocido?.id ?? null, cliente, telefono };
}

/** The pet or the vehicle. */
function leerLoQueTrae(db: Base, datos: Campos, clienteId: number | null) {
  // Something that belongs to another client is dropped. Without a known client there is nothing
  // to compare, so it is accepted.
  const suyo = <T extends { clienteId: number }>(que: T | undefined) =>
    clienteId === null || que?.clienteId === clienteId ? que : undefined;
  const mascota = suyo(
    fila<{ id: number; nombre: string; clienteId: number }>(
      db,
      sql`SELECT id, nombre, cliente_id AS clienteId FROM mascotas WHERE id = ${idOpcional(datos.mascotaId)} AND activo = 1`,
    ),
  );
  const vehiculo = suyo(vehiculoActivo(db, idOpcional(datos.vehiculoId)));
  // With a vehicle, its make, model and plate become the text in `mascota`, ahead of a pet's name
  // or what was typed.
  const etiqueta =
    vehiculo && juntar(`${vehiculo.marca} ${vehiculo.modelo}`.trim(), mostrarPatente(vehiculo.patente));
  return {
    mascota_id: mascota?.id ?? null,
    vehiculo_id: vehiculo?.id ?? null,
    mascota: etiqueta ?? mascota?.nombre ?? mayusculasOpcional(datos.mascota, 40),
  };
}

function leerServicio(db: Base, datos: Campos, vehiculoId: number | null, antes: Turno | undefined) {
  const producto = fila<{ id: number; nombre: string; precio: number }>(
    db,
    sql`SELECT id, nombre, precio_centavos AS precio FROM productos WHERE id = ${idOpcional(datos.productoId)} AND activo = 1`,
  );
  // A product that is found gives its own name; the typed one serves when there is none.
  let servicio = producto?.nombre ?? textoOpcional(datos.servicio, 80);
  let precio = loEscrito(datos.precioCentavos);
  // Has to be settled before the lines below fill in `precio`, or a calculated price would pass
  // for one that somebody typed.
  const precio_acordado = precio === undefined ? 0 : 1;
  if (producto) {
    // The vehicle's price needs both a vehicle and a variant; lacking either, the product's
    // general price applies. A typed price stays, because `??=` fills in only what is missing.
    const varianteId = primeraVariante(db, producto.id);
    precio ??= vehiculoId && varianteId ? precioParaVehiculo(db, varianteId, vehiculoId) : producto.precio;
  }
  // What it was booked for is no longer offered: it costs what the customer was told.
  if (antes?.precioAcordado === false && antes.servicio === servicio) precio ??= antes.precioCentavos;
  // A workshop books a car to look at it, before anybody knows what it needs.
  if (datos.vehiculoId !== undefined) {
    // A `vehiculoId` sent as null gets here too: what counts is that the request has the field.
    // Both defaults yield to a service or price already found.
    servicio ??= 'Revisión';
    precio ??= 0;
  }
  if (servicio === null) throw new ErrorUsuario('Elegí el servicio.');
  // Zero is valid here, as the look-over of a car starts at 0. Calculated prices pass through the
  // same check as typed ones.
  const precio_centavos = leerImporte(precio, 0, 'Revisá el precio.');
  return { producto_id: producto?.id ?? null, servicio, precio_centavos, precio_acordado };
}
