/*
 * Keeps the workshop's vehicles: reads and searches them, saves, sizes and switches them off, and
 * keeps their kilometres. The reads that return a whole vehicle share the `VEHICULOS` select, so
 * they give the same shape. `guardarVehiculo`, `anotarTamano` and `bajaVehiculo` check inside a
 * transaction and then write through `crearVehiculo` or `cambiarVehiculo`, which add the audit
 * entry; `actualizarKm` writes directly and leaves none. Two rules hold the rest together: a plate
 * belongs to one active vehicle at a time, and a vehicle with an open order can't be switched off.
 * Undoing a change checks both again.
 */
import { KM_MAXIMO } from '#shared/limites.ts';
import {
  ESTADOS_ABIERTOS,
  type EstadoOrden,
  LARGO_MINIMO_PATENTE,
  nombreVehiculo,
  normalizarPatente,
  type Tamano,
  tamanoDe,
} from '#shared/vehiculos.ts';
import type { Base } from '../../db/conexion.ts';
import {
  actualizar,
  alfabetico,
  type Columnas,
  dato,
  ejecutar,
  fila,
  filas,
  insertar,
  lista,
  type Sql,
  sql,
  transaccion,
} from '../../db/sql.ts';
import { type EspecificacionTabla, leerFila, registrar } from '../nucleo/auditoria.ts';
import { contiene } from '../nucleo/comparar.ts';
import { type Campos, enteroOpcional, idOpcional, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';

/**
 * One row of the `VEHICULOS` select. The names must match its aliases, because the row is typed by
 * assertion and a renamed column would only show up as undefined at run time.
 */
export interface Vehiculo {
  id: number;
  clienteId: number;
  cliente: string;
  telefono: string | null;
  patente: string | null;
  marca: string;
  modelo: string;
  anio: number | null;
  color: string | null;
  combustible: string | null;
  km: number | null;
  notas: string | null;
  proximoKm: number | null;
  proximaFecha: string | null;
  proximoDetalle: string | null;
  avisado: string | null;
  /**
   * Worked out on each read: the latest delivery among its active, delivered orders, and null when
   * there is none.
   */
  ultimaVisita: string | null;
  /**
   * Null until somebody tells it. `anotarTamano` fills it only while it is null.
   */
  tamano: Tamano | null;
  activo: 0 | 1;
}

/** Also one that was switched off. */
export function obtenerVehiculo(db: Base, id: number): Vehiculo {
  const vehiculo = fila<Vehiculo>(db, sql`${VEHICULOS} WHERE v.id = ${id}`);
  if (!vehiculo) throw noEncontrado('ese vehículo');
  return vehiculo;
}

/**
 * A null id matches no row, since SQL never finds anything equal to NULL, so callers may pass an
 * optional id and get undefined.
 */
export function vehiculoActivo(db: Base, id: number | null): Vehiculo | undefined {
  return fila(db, sql`${VEHICULOS} WHERE v.id = ${id} AND v.activo = 1`);
}

/**
 * Compares the plate exactly as given, so it has to be normalized first. The owner may be switched
 * off; only the vehicle has to be active.
 */
export function vehiculoConPatente(db: Base, patente: string): Vehiculo | undefined {
  return fila(db, sql`${VEHICULOS} WHERE v.patente = ${patente} AND v.activo = 1`);
}

/**
 * By plate, model or owner, the last to come in first. The vehicle of a customer who was switched off still holds its
 * plate, so that very plate finds it.
 */
export function listarVehiculos(db: Base, buscado: unknown): Vehiculo[] {
  const patente = normalizarPatente(buscado);
  // When the search normalizes to null there is no filter, and the plate comparison in the query
  // is never true either, so only vehicles of active customers are listed.
  const coincide =
    patente === null ? sql`1` : sql`(${vehiculoCoincide(buscado)} OR ${contiene(sql`c.nombre`, buscado)})`;
  // `vino` is when the latest order was created, or the vehicle itself if it has none. The 300 are
  // picked first, so the last visit is looked up for those alone. The order is repeated outside
  // because a join doesn't promise to keep that of the inner query.
  return filas(
    db,
    sql`WITH hallados AS MATERIALIZED (
          SELECT v.id, COALESCE((SELECT MAX(creado) FROM ordenes_trabajo WHERE vehiculo_id = v.id), v.creado) AS vino
          FROM vehiculos v JOIN clientes c ON c.id = v.cliente_id
          WHERE v.activo = 1 AND (c.activo = 1 OR v.patente = ${patente}) AND ${coincide}
          ORDER BY vino DESC, v.id DESC LIMIT 300)
        ${VEHICULOS} JOIN hallados h ON h.id = v.id ORDER BY h.vino DESC, v.id DESC`,
  );
}

export function vehiculosDe(db: Base, clienteId: number): Vehiculo[] {
  return filas(
    db,
    sql`${VEHICULOS} WHERE v.cliente_id = ${clienteId} AND v.activo = 1
        ORDER BY ${alfabetico(sql`v.marca`)}, ${alfabetico(sql`v.modelo`)}`,
  );
}

/** Creates one when `id` is null. A field that is left out is emptied, except for the owner and the size. */
export function guardarVehiculo(db: Base, id: number | null, datos: Campos, usuarioId: number): Vehiculo {
  const leido = leerVehiculo(datos);
  const nombre = conPatente(nombreVehiculo(leido), leido.patente);
  const clienteId = idOpcional(datos.clienteId);
  // The plate check and the write share one transaction, so no other write can take the plate
  // between them. The input was read before, so a bad field fails without opening one.
  return transaccion(db, () => {
    verificarPatenteLibre(db, leido.patente, id);
    if (id === null) {
      // On creation the owner is required: `nombreDelDueno` throws for a missing or switched-off
      // customer before anything is inserted.
      const descripcion = `Agregó el ${nombre} de ${nombreDelDueno(db, clienteId)}`;
      return obtenerVehiculo(
        db,
        crearVehiculo(db, { ...leido, cliente_id: clienteId }, descripcion, usuarioId),
      );
    }
    const actual = vehiculoActivo(db, id);
    if (!actual) throw noEncontrado('ese vehículo');
    // Without a customer in the input the present owner stays. A new owner must be active, but an
    // unchanged one isn't checked, so the vehicle of a switched-off customer can still be edited.
    const dueno = clienteId ?? actual.clienteId;
    if (dueno !== actual.clienteId) nombreDelDueno(db, dueno);
    cambiarVehiculo(db, id, { ...leido, cliente_id: dueno }, `Cambió los datos del ${nombre}`, usuarioId);
    return obtenerVehiculo(db, id);
  });
}

/** From whoever takes it in. Once somebody said it, only who may change vehicles does. */
export function anotarTamano(db: Base, id: number, indicado: unknown, usuarioId: number): Vehiculo {
  const tamano = tamanoDe(indicado);
  if (tamano === null) throw faltaTamano();
  return transaccion(db, () => {
    const vehiculo = vehiculoActivo(db, id);
    if (!vehiculo) throw noEncontrado('ese vehículo');
    // A size already noted wins: the vehicle comes back as it was, with no error, no write and no
    // audit entry, whatever size was sent.
    if (vehiculo.tamano !== null) return vehiculo;
    const nombre = conPatente(nombreVehiculo(vehiculo), vehiculo.patente);
    cambiarVehiculo(db, id, { tamano }, `Anotó el tamaño del ${nombre}`, usuarioId);
    return { ...vehiculo, tamano };
  });
}

/**
 * Builds the error without throwing it, so each caller throws its own.
 */
export const faltaTamano = () =>
  new ErrorUsuario('Elegí el tamaño del vehículo.', 'Decide el precio de cada servicio.');

export function bajaVehiculo(db: Base, id: number, usuarioId: number): void {
  transaccion(db, () => {
    const vehiculo = vehiculoActivo(db, id);
    if (!vehiculo) throw noEncontrado('ese vehículo');
    // The check comes before the write, and within the same transaction, so that an order doesn't
    // end up open on a vehicle that is switched off.
    verificarSinOrdenAbierta(db, id);
    const nombre = conPatente(`${vehiculo.marca} ${vehiculo.modelo}`, vehiculo.patente);
    cambiarVehiculo(db, id, { activo: 0 }, `Dio de baja el ${nombre}`, usuarioId);
  });
}

/** An order never lowers them, but for what it noted itself and corrects now. */
export function actualizarKm(db: Base, id: number, km: number | null, corrige: number | null = null): void {
  // Null means that no reading was given, which leaves the stored one alone.
  if (km === null) return;
  // With 50000 stored, 52000 is written and 48000 is ignored. If `corrige` is 50000, the stored
  // figure is the one being corrected, and 48000 replaces it. A null `corrige` equals nothing, and
  // the same figure again changes no row.
  ejecutar(
    db,
    sql`UPDATE vehiculos SET km = ${km}, proximo_orden_id = NULL, actualizado = ${new Date().toISOString()}
        WHERE id = ${id} AND (km IS NULL OR km < ${km} OR (km = ${corrige} AND km <> ${km}))`,
  );
}

// --- For the rest of the wing --------------------------------------------------------------------

/** Writes and audits, inside the caller's transaction. */
export function crearVehiculo(db: Base, columnas: Columnas, descripcion: string, usuarioId: number): number {
  // One instant for both columns, so a new vehicle has equal `creado` and `actualizado`.
  const ahora = new Date().toISOString();
  const id = insertar(db, 'vehiculos', { ...columnas, creado: ahora, actualizado: ahora });
  const despues = leerFila(db, 'vehiculo', id);
  registrar(db, { usuarioId, accion: 'crear', entidad: 'vehiculo', entidadId: id, descripcion, despues });
  return id;
}

export function cambiarVehiculo(
  db: Base,
  id: number,
  columnas: Columnas,
  descripcion: string,
  usuarioId: number,
): void {
  // Has to be read before the update, or the audit would hold the new values on both sides.
  // Setting `activo` to 0 is what makes the entry a `borrar`; every other change is a `modificar`.
  // Like `crearVehiculo`, it opens no transaction of its own.
  const antes = leerFila(db, 'vehiculo', id);
  actualizar(db, 'vehiculos', id, { ...columnas, actualizado: new Date().toISOString() });
  registrar(db, {
    usuarioId,
    accion: columnas.activo === 0 ? 'borrar' : 'modificar',
    entidad: 'vehiculo',
    entidadId: id,
    descripcion,
    antes,
    despues: leerFila(db, 'vehiculo', id),
  });
}

/** The number of the vehicle's order in one of those states. */
export function ordenDelVehiculo(
  db: Base,
  vehiculoId: number,
  estados: readonly EstadoOrden[],
): number | undefined {
  // Undefined when there is none. The query sets no order, so with several matches don't count on
  // which number comes back.
  return dato<number>(
    db,
    sql`SELECT numero FROM ordenes_trabajo
        WHERE vehiculo_id = ${vehiculoId} AND estado IN (${lista(estados)}) AND activo = 1`,
  );
}

/** Of the order `o`: an open one follows the correction of its vehicle's owner, and a charged one keeps who paid. */
export const CLIENTE_DE_ORDEN = sql`IIF(o.venta_id IS NULL AND o.estado IN (${lista(ESTADOS_ABIERTOS)}),
  (SELECT cliente_id FROM vehiculos WHERE id = o.vehiculo_id), o.cliente_id)`;

/**
 * `Fiat Cronos` with plate `AB123CD` becomes `Fiat Cronos (AB123CD)`; without a plate the name
 * stays alone.
 */
export function conPatente(nombre: string, patente: string | null): string {
  return patente ? `${nombre} (${patente})` : nombre;
}

/** Whether the plate, or the make and model, of the vehicle `v` hold what somebody typed. */
export function vehiculoCoincide(buscado: unknown): Sql {
  // The outer parentheses keep the OR together when this is joined to other conditions with AND. A
  // vehicle without a plate gives NULL on the left, and the make and model still decide.
  return sql`(instr(v.patente, ${normalizarPatente(buscado) ?? ''}) OR ${contiene(sql`v.marca || ' ' || v.modelo`, buscado)})`;
}

export const ENTIDAD_VEHICULO: EspecificacionTabla = {
  nombreVisible: 'el vehículo',
  tabla: 'vehiculos',
  columnas: [
    'cliente_id',
    'patente',
    'marca',
    'modelo',
    'anio',
    'color',
    'combustible',
    'km',
    'notas',
    'proximo_km',
    'proxima_fecha',
    'proximo_detalle',
    'avisado',
    'tamano',
    'activo',
    'actualizado',
  ],
  columnaActivo: 'activo',
  // What an undo would leave must pass the same checks as a normal change. If the vehicle ends up
  // inactive, it can't have an open order; if active, its plate may have been taken by another
  // vehicle in the meantime.
  validarDeshacer(db, resultado, _actual, id) {
    if (resultado.activo === 0) verificarSinOrdenAbierta(db, id);
    else verificarPatenteLibre(db, normalizarPatente(resultado.patente), id);
  },
};

// --- Reading and checking ------------------------------------------------------------------------

const VEHICULOS = sql`
  SELECT v.id, v.cliente_id AS clienteId, c.nombre AS cliente, c.telefono, v.patente, v.marca, v.modelo, v.anio,
         v.color, v.combustible, v.km, v.notas, v.proximo_km AS proximoKm, v.proxima_fecha AS proximaFecha,
         v.proximo_detalle AS proximoDetalle, v.avisado,
         (SELECT MAX(o.entregado) FROM ordenes_trabajo o INDEXED BY ix_ordenes_visitas
          WHERE o.vehiculo_id = v.id AND o.estado = 'entregada' AND o.activo = 1) AS ultimaVisita,
         v.tamano, v.activo
  FROM vehiculos v JOIN clientes c ON c.id = v.cliente_id`;

/**
 * A plate alone is enough, and make and model are then stored as empty text. Once either of them
 * is given both are needed: a plate with `Fiat` and no model is refused.
 */
function leerVehiculo(datos: Campos) {
  const marca = textoOpcional(datos.marca, 40) ?? '';
  const modelo = textoOpcional(datos.modelo, 60) ?? '';
  const patente = normalizarPatente(datos.patente);
  const soloPatente = patente !== null && !marca && !modelo;
  if (!marca && !soloPatente) {
    throw new ErrorUsuario('Escribí la marca del vehículo.', 'Por ejemplo Fiat, Toyota o Honda.');
  }
  if (!modelo && !soloPatente) {
    throw new ErrorUsuario('Escribí el modelo del vehículo.', 'Por ejemplo Cronos, Hilux o Wave.');
  }
  if (patente !== null && patente.length < LARGO_MINIMO_PATENTE) {
    throw new ErrorUsuario('Revisá la patente.', 'Por ejemplo AB 123 CD o ABC 123.');
  }
  // The limit passed here is only a coarse one. The real range ends next year by the server's
  // clock: in 2026, 2027 is accepted and 2028 refused.
  const anio = enteroOpcional(datos.anio, 'el año', 2100);
  if (anio !== null && (anio < 1900 || anio > new Date().getFullYear() + 1)) {
    throw new ErrorUsuario('Revisá el año del vehículo.');
  }
  // The keys are column names, since the object goes straight to the insert or update. `tamano` is
  // present only if the input had it: absent, an update leaves the stored size; present but not
  // recognized, it is written as null.
  return {
    patente,
    marca,
    modelo,
    anio,
    km: enteroOpcional(datos.km, 'los kilómetros', KM_MAXIMO),
    color: textoOpcional(datos.color, 30),
    combustible: textoOpcional(datos.combustible, 20),
    notas: textoOpcional(datos.notas, 500),
    ...(datos.tamano !== undefined && { tamano: tamanoDe(datos.tamano) }),
  };
}

/**
 * Vehicles without a plate never clash, and neither does one with itself, which is what `id` is
 * for; it is null for a new one. A switched-off vehicle no longer holds its plate.
 */
function verificarPatenteLibre(db: Base, patente: string | null, id: number | null): void {
  const otro = patente === null ? undefined : vehiculoConPatente(db, patente);
  if (!otro || otro.id === id) return;
  throw new ErrorUsuario(
    `Ya hay un vehículo con esa patente, de ${otro.cliente}.`,
    'Buscalo en Vehículos. Si cambió de dueño, abrilo y cambiá el cliente.',
  );
}

/**
 * Serves as a check too: `guardarVehiculo` calls it on a change of owner just for the error. A
 * null id finds nobody and ends in the same message.
 */
export function nombreDelDueno(db: Base, clienteId: number | null): string {
  const nombre = dato<string>(db, sql`SELECT nombre FROM clientes WHERE id = ${clienteId} AND activo = 1`);
  if (nombre === undefined) throw new ErrorUsuario('Elegí de quién es el vehículo.');
  return nombre;
}

/**
 * Shared by switching off and by undo, so both refuse under the same condition.
 */
function verificarSinOrdenAbierta(db: Base, id: number): void {
  if (ordenDelVehiculo(db, id, ESTADOS_ABIERTOS) === undefined) return;
  throw new ErrorUsuario('Ese vehículo tiene una orden abierta.', 'Entregala o cancelala primero.');
}
