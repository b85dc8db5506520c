/*
 * Keeps the people who work in the shop: reads their rows, changes them, checks their PIN at
 * sign-in and guards the rules about names and owners. A stored row becomes a `Usuario` through
 * `aUsuario`, which leaves the PIN hash behind and works out the permissions. Changes to a
 * person's data or PIN run in a transaction that reads the row before and after for the log, while
 * screen preferences are written directly. Nobody's row is deleted here: leaving means `activo =
 * 0`, which also ends the person's sessions. The count of wrong PINs is the only state kept in
 * memory.
 */
import { createHash } from 'node:crypto';
import { nombrePersona, texto } from '#shared/formato.ts';
import { TODOS_LOS_MODULOS } from '#shared/funciones.ts';
import { limpiarMenu, type Menu } from '#shared/menu.ts';
import type { Permisos } from '#shared/permisos.ts';
import type { Base } from '../../db/conexion.ts';
import { alfabetico, columna, dato, ejecutar, fila, filas, sql, transaccion } from '../../db/sql.ts';
import { leerJson } from './ajustes.ts';
import { type Adaptador, adaptadorTabla, leerFila, registrar } from './auditoria.ts';
import { type Campos, campos } from './entrada.ts';
import { ErrorUsuario, noEncontrado } from './errores.ts';
import { puestoActual } from './peticion.ts';
import { hashPin, pinCorrecto, validarPin } from './pin.ts';
import { cerrarSesionesDe } from './sesiones.ts';

/**
 * What the rest of the program may see of a person; the PIN hash is left out on purpose of this
 * shape, so use `FilaUsuario` where it is needed.
 */
export interface Usuario {
  id: number;
  nombre: string;
  esDueno: boolean;
  activo: boolean;
  /** The level on every module; a module that is absent is `nada`. */
  permisos: Permisos;
  creado: string;
  debeCambiarPin: boolean;
  recorridoPendiente: boolean;
  vista: 'simple' | 'completa';
  menu: Menu;
}

/**
 * The row as stored: flags are 0 or 1, and `permisos` and `menu` are JSON text. For an owner
 * `permisos` is ignored, so go through `permisosEfectivos` instead of parsing it.
 */
export interface FilaUsuario {
  id: number;
  nombre: string;
  pin_hash: string;
  es_dueno: 0 | 1;
  activo: 0 | 1;
  permisos: string;
  creado: string;
  actualizado: string;
  debe_cambiar_pin: 0 | 1;
  recorrido_terminado: 0 | 1;
  vista: string | null;
  menu: string | null;
}

/**
 * `vista`, `menu` and `recorrido_terminado` aren't among the columns: they are personal screen
 * settings, whose setters below write no log entry either.
 */
const FILA = adaptadorTabla({
  nombreVisible: 'el usuario',
  tabla: 'usuarios',
  columnas: ['nombre', 'pin_hash', 'es_dueno', 'activo', 'permisos', 'debe_cambiar_pin', 'actualizado'],
  columnaActivo: 'activo',
  validarDeshacer(db, resultado, actual, id) {
    // Names are unique among active people only. If Ana leaves and another Ana joins, undoing the
    // first one's departure would give two, so the name is checked on a return as well as on a
    // rename.
    const vuelve = resultado.activo === 1 && actual?.activo !== 1;
    if (vuelve || resultado.nombre !== actual?.nombre)
      controlarNombreRepetido(db, texto(resultado.nombre), id);
    if (dejaSinDueno(db, id, actual, resultado)) {
      throw new ErrorUsuario(
        'No se puede deshacer: el comercio se quedaría sin dueño.',
        'Primero nombrá a otra persona como dueño.',
      );
    }
  },
});

export const ENTIDAD_USUARIO: Adaptador = {
  ...FILA,
  // Replaces the `escribir` spread in above, so it has to call that one itself. A row written back
  // as inactive must lose its sessions, as in `modificarUsuario`.
  escribir(db, id, estado, existe) {
    FILA.escribir(db, id, estado, existe);
    if (estado.activo !== 1) cerrarSesionesDe(db, id);
  },
};

/** What somebody who is no owner has no permission for. */
export const CAMBIAR_A_UN_DUENO = 'cambiar los datos de un dueño';

// --- Reading -------------------------------------------------------------------------------------

export function listarUsuarios(db: Base, incluirInactivos = true): Usuario[] {
  // The empty fragment adds no condition, so both cases share one query.
  const cuales = incluirInactivos ? sql`` : sql`WHERE activo = 1`;
  return filas<FilaUsuario>(
    db,
    sql`SELECT * FROM usuarios ${cuales} ORDER BY es_dueno DESC, ${alfabetico(sql`nombre`)}, id`,
  ).map(aUsuario);
}

/** The people to choose from when signing in. */
export function resumenUsuarios(db: Base) {
  return listarUsuarios(db, false).map(({ id, nombre, esDueno, activo }) => ({
    id,
    nombre,
    esDueno,
    activo,
  }));
}

/**
 * Gives inactive people too; callers that need somebody who may act have to look at `activo`.
 */
export function obtenerFilaUsuario(db: Base, id: number): FilaUsuario | undefined {
  return fila<FilaUsuario>(db, sql`SELECT * FROM usuarios WHERE id = ${id}`);
}

export function obtenerUsuario(db: Base, id: number): Usuario | undefined {
  const encontrada = obtenerFilaUsuario(db, id);
  return encontrada && aUsuario(encontrada);
}

export function pinesDeDuenos(db: Base): string[] {
  return columna(db, sql`SELECT pin_hash FROM usuarios WHERE es_dueno = 1 AND activo = 1`);
}

/** Nobody else who works here has that name. */
export function usuarioLlamado(db: Base, nombre: string): Usuario | undefined {
  // People who left don't count, so their name can be used again.
  const encontrada = fila<FilaUsuario>(
    db,
    sql`SELECT * FROM usuarios WHERE nombre = ${nombre} AND activo = 1`,
  );
  return encontrada && aUsuario(encontrada);
}

/** Another one each time that the person's PIN is set. It tells nothing of the PIN: the salt doesn't go with it. */
export function marcaDePin(db: Base, id: number): string {
  return createHash('sha256')
    .update(obtenerFilaUsuario(db, id)?.pin_hash ?? '')
    .digest('hex');
}

/** For the answer to a sign-in, and to whoever sets their own PIN: a connected register goes on with it. */
export function marcaParaLaCaja(db: Base, id: number): { marcaPin?: string } {
  // Without a `puestoActual` the field is absent altogether.
  return puestoActual() === null ? {} : { marcaPin: marcaDePin(db, id) };
}

/**
 * A null `vista` reads as "completa", and a null `menu` goes through `leerMenu` like any other
 * value.
 */
export function aUsuario(f: FilaUsuario): Usuario {
  return {
    id: f.id,
    nombre: f.nombre,
    esDueno: f.es_dueno === 1,
    activo: f.activo === 1,
    permisos: permisosEfectivos(f),
    creado: f.creado,
    debeCambiarPin: f.debe_cambiar_pin === 1,
    recorridoPendiente: f.recorrido_terminado === 0,
    vista: f.vista === 'simple' ? 'simple' : 'completa',
    menu: leerMenu(f.menu),
  };
}

const PERMISOS_DUENO: Permisos = Object.fromEntries(TODOS_LOS_MODULOS.map((modulo) => [modulo, 'editar']));

/**
 * An owner has "editar" on every module whatever the row says. The copy keeps a caller that alters
 * the result from altering the shared constant.
 */
export function permisosEfectivos(f: Pick<FilaUsuario, 'es_dueno' | 'permisos'>): Permisos {
  return f.es_dueno === 1 ? { ...PERMISOS_DUENO } : limpiarPermisos(leerJson(f.permisos));
}

export function limpiarPermisos(valor: unknown): Permisos {
  const indicados = campos(valor);
  return Object.fromEntries(
    TODOS_LOS_MODULOS.filter((m) => Object.hasOwn(indicados, m))
      .map((m) => [m, indicados[m]])
      .filter(([, nivel]) => nivel === 'ver' || nivel === 'editar'),
  );
}

export function leerMenu(guardado: string | null): Menu {
  return limpiarMenu(leerJson(guardado));
}

// --- Changing ------------------------------------------------------------------------------------

interface DatosUsuario {
  nombre: unknown;
  pin: unknown;
  esDueno?: boolean;
  permisos?: unknown;
}

/** `autorId` is null for the first owner, whom nobody creates. */
export function crearUsuario(db: Base, datos: DatosUsuario, autorId: number | null): Usuario {
  const nombre = validarNombre(datos.nombre);
  // Validated and hashed before the transaction, so a bad PIN throws early and the hashing doesn't
  // prolong the write.
  const pin = hashPin(validarPin(datos.pin));
  const esDueno = datos.esDueno === true;
  const ahora = new Date().toISOString();
  return transaccion(db, () => {
    // Checked in the same transaction as the insert, so that the name can't be taken in between.
    controlarNombreRepetido(db, nombre);
    // Somebody created by another person must change the PIN they were given; the first owner
    // chose their own. Employees start with the "simple" view, while an owner's null reads as
    // "completa".
    const { id } = ejecutar(
      db,
      sql`INSERT INTO usuarios
            (nombre, pin_hash, es_dueno, permisos, creado, actualizado, debe_cambiar_pin, vista)
          VALUES
            (${nombre}, ${pin}, ${esDueno ? 1 : 0}, ${JSON.stringify(limpiarPermisos(datos.permisos))},
             ${ahora}, ${ahora}, ${autorId === null ? 0 : 1}, ${esDueno ? null : 'simple'})`,
    );
    registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'usuario',
      entidadId: id,
      descripcion: `Dio de alta a ${nombre}`,
      despues: leerFila(db, 'usuario', id),
    });
    return existente(db, id);
  });
}

/** Changes what `cambios` names; what repeats the stored value is no change. */
export function modificarUsuario(db: Base, id: number, cambios: Campos, autorId: number): Usuario {
  // Works out the whole new row first, checks it against the rules, and only then writes it, so a
  // refused change leaves nothing behind.
  return transaccion(db, () => {
    const actual = obtenerFilaUsuario(db, id);
    if (!actual) throw noEncontrado('a esa persona');
    const { nueva, frases } = aplicarCambios(db, actual, cambios, autorId);
    // Nothing really changed, so there is no write and no log entry, and `actualizado` stays as it
    // was.
    if (frases.length === 0) return aUsuario(actual);

    if (dejaSinDueno(db, id, actual, nueva)) {
      throw new ErrorUsuario(
        'El comercio no puede quedarse sin dueño.',
        'Primero nombrá a otra persona como dueño.',
      );
    }
    // Applies where another active owner remains, or to an employee; the last owner has already
    // been stopped by the check above.
    if (autorId === id && actual.activo === 1 && nueva.activo === 0) {
      throw new ErrorUsuario('No podés darte de baja a vos mismo.', 'Pedile a otro dueño que lo haga.');
    }

    // Must be read before the update, or the log would hold the new values on both sides.
    const antes = leerFila(db, 'usuario', id);
    ejecutar(
      db,
      sql`UPDATE usuarios
          SET nombre = ${nueva.nombre}, pin_hash = ${nueva.pin_hash}, es_dueno = ${nueva.es_dueno},
              activo = ${nueva.activo}, permisos = ${nueva.permisos},
              debe_cambiar_pin = ${nueva.debe_cambiar_pin}, actualizado = ${new Date().toISOString()}
          WHERE id = ${id}`,
    );
    if (nueva.activo === 0) cerrarSesionesDe(db, id);
    // Logged as "borrar" only if the request itself names `activo` and the person ends up
    // inactive. Renaming somebody who had already left is still "modificar".
    registrar(db, {
      usuarioId: autorId,
      accion: cambios.activo !== undefined && nueva.activo === 0 ? 'borrar' : 'modificar',
      entidad: 'usuario',
      entidadId: id,
      descripcion: `${nueva.nombre}: ${frases.join(', ')}`,
      antes,
      despues: leerFila(db, 'usuario', id),
    });
    return existente(db, id);
  });
}

/** The row as the changes leave it, and each real change in words. */
function aplicarCambios(db: Base, actual: FilaUsuario, cambios: Campos, autorId: number) {
  // A copy, because `actual` must stay as stored: each field below is compared with it, and the
  // caller checks the rules on both.
  const nueva = { ...actual };
  const frases: string[] = [];

  if (cambios.nombre !== undefined) {
    nueva.nombre = validarNombre(cambios.nombre);
    // Compared after normalising, so a name that differs only in ways that `validarNombre` evens
    // out is no change.
    if (nueva.nombre !== actual.nombre) {
      controlarNombreRepetido(db, nueva.nombre, actual.id);
      frases.push(`cambió el nombre a ${nueva.nombre}`);
    }
  }
  // A blank PIN means "leave it as it is". Any other counts as a change without being compared
  // with the old one.
  if (texto(cambios.pin) !== '') {
    nueva.pin_hash = hashPin(validarPin(cambios.pin));
    // A PIN set by somebody else is provisional: its owner has to replace it. One's own is final.
    nueva.debe_cambiar_pin = autorId === actual.id ? 0 : 1;
    frases.push('cambió el PIN');
  }
  if (cambios.permisos !== undefined) {
    nueva.permisos = JSON.stringify(limpiarPermisos(cambios.permisos));
    // Comparing text is enough because `limpiarPermisos` writes the modules in a fixed order.
    if (nueva.permisos !== actual.permisos) frases.push('cambió los permisos');
  }
  if (cambios.esDueno !== undefined) {
    nueva.es_dueno = cambios.esDueno ? 1 : 0;
    if (nueva.es_dueno !== actual.es_dueno) {
      frases.push(nueva.es_dueno ? 'lo nombró dueño' : 'le sacó el rol de dueño');
    }
  }
  if (cambios.activo !== undefined) {
    nueva.activo = cambios.activo ? 1 : 0;
    if (nueva.activo !== actual.activo)
      frases.push(nueva.activo ? 'lo volvió a habilitar' : 'lo dio de baja');
  }
  return { nueva, frases };
}

export function cambiarMiPin(db: Base, id: number, valor: unknown): Usuario {
  const pin = validarPin(valor);
  return transaccion(db, () => {
    const actual = obtenerFilaUsuario(db, id);
    if (!actual?.activo) throw noEncontrado('a esa persona');
    // Only a PIN handed out by somebody else has to be different. Whoever changes their own freely
    // may repeat it.
    if (actual.debe_cambiar_pin && pinCorrecto(pin, actual.pin_hash)) {
      throw new ErrorUsuario('Elegí un PIN distinto al que te dieron.', 'Así sólo vos lo sabés.');
    }
    return guardarPinPropio(db, actual, pin, `${actual.nombre} eligió su PIN`);
  });
}

/** `medio` says how the owner proved who they are: "el código de rescate". */
export function restablecerPinDueno(db: Base, id: number, valor: unknown, medio: string): Usuario {
  // Checks the new PIN and that the person is an active owner, but not the proof of identity: the
  // caller must have done that. `medio` only goes into the log text.
  const pin = validarPin(valor);
  return transaccion(db, () => {
    const actual = pedirDueno(db, id);
    // Whoever was signed in with the old PIN has to sign in again.
    cerrarSesionesDe(db, id);
    return guardarPinPropio(
      db,
      actual,
      pin,
      `${actual.nombre} recuperó el acceso con ${medio} y eligió un PIN nuevo`,
    );
  });
}

/** The active owner with that id. */
export function pedirDueno(db: Base, id: number): FilaUsuario {
  const persona = obtenerFilaUsuario(db, id);
  if (persona?.activo && persona.es_dueno) return persona;
  throw new ErrorUsuario(
    'Elegí a un dueño.',
    'Sólo los dueños pueden recuperar el acceso así. Un empleado le pide el PIN nuevo al dueño.',
  );
}

/**
 * Reads, writes and reads again, so it must run inside the caller's transaction, as both callers
 * do. The person is logged as the author of their own change, and the duty to change the PIN ends
 * here.
 */
function guardarPinPropio(db: Base, persona: FilaUsuario, pin: string, descripcion: string): Usuario {
  const antes = leerFila(db, 'usuario', persona.id);
  ejecutar(
    db,
    sql`UPDATE usuarios
        SET pin_hash = ${hashPin(pin)}, debe_cambiar_pin = 0, actualizado = ${new Date().toISOString()}
        WHERE id = ${persona.id}`,
  );
  registrar(db, {
    usuarioId: persona.id,
    accion: 'modificar',
    entidad: 'usuario',
    entidadId: persona.id,
    descripcion,
    antes,
    despues: leerFila(db, 'usuario', persona.id),
  });
  return existente(db, persona.id);
}

/** What each person chooses for their own screens; no change of the business, so not in the log. */
export function guardarMenu(db: Base, id: number, menu: unknown): void {
  // Cleaned before storing, whatever the screen sent. An id that doesn't exist updates no row and
  // raises no error.
  ejecutar(db, sql`UPDATE usuarios SET menu = ${JSON.stringify(limpiarMenu(menu))} WHERE id = ${id}`);
}

/**
 * Anything but "simple" is stored as "completa", the same fallback that `aUsuario` uses.
 */
export function guardarVista(db: Base, id: number, vista: unknown): void {
  ejecutar(
    db,
    sql`UPDATE usuarios SET vista = ${vista === 'simple' ? 'simple' : 'completa'} WHERE id = ${id}`,
  );
}

export function guardarRecorrido(db: Base, id: number, terminado: boolean): void {
  ejecutar(db, sql`UPDATE usuarios SET recorrido_terminado = ${terminado ? 1 : 0} WHERE id = ${id}`);
}

// --- Signing in ----------------------------------------------------------------------------------

const FALLOS_HASTA_BLOQUEAR = 5;
const BLOQUEO_MS = 30_000;

/** Wrong PINs by person since their last success or lock. In memory: a restart clears it. */
const intentosPorBase = new WeakMap<Base, Map<number, { fallos: number; hasta: number }>>();

/**
 * Checks come in a fixed order: active person, lock, then PIN. During a lock even the right PIN is
 * refused, since it isn't compared. There is no wait between reading the count and storing it, so
 * two attempts in this process can't overwrite each other's count.
 */
export function verificarIngreso(db: Base, id: number, pin: unknown): Usuario {
  const persona = obtenerFilaUsuario(db, id);
  if (!persona?.activo) {
    throw new ErrorUsuario(
      'Esa persona no está habilitada para entrar.',
      'Elegí otra persona o pedile al dueño que la habilite.',
      401,
    );
  }

  // Counts are kept for each open database; the weak map lets them go together with the `Base`
  // object.
  const intentos = intentosPorBase.get(db) ?? new Map<number, { fallos: number; hasta: number }>();
  intentosPorBase.set(db, intentos);
  const ahora = Date.now();
  const previos = intentos.get(id) ?? { fallos: 0, hasta: 0 };
  if (previos.hasta > ahora) {
    // Rounded up, so the message never says 0: with 12,400 ms left it says 13 seconds.
    const segundos = Math.ceil((previos.hasta - ahora) / 1000);
    throw new ErrorUsuario(
      'Escribiste mal el PIN varias veces.',
      `Esperá ${segundos} segundos y probá de nuevo.`,
      429,
    );
  }

  if (!pinCorrecto(texto(pin), persona.pin_hash)) {
    const fallos = previos.fallos + 1;
    const bloquear = fallos >= FALLOS_HASTA_BLOQUEAR;
    // With four failures before, the fifth makes `fallos` 5 and locks for 30 seconds. The count
    // goes back to 0 at once, so after the lock there are five tries again. That fifth attempt
    // still gets the plain "no coincide" answer; the lock message starts with the next one.
    intentos.set(id, bloquear ? { fallos: 0, hasta: ahora + BLOQUEO_MS } : { fallos, hasta: 0 });
    throw new ErrorUsuario(
      'Ese PIN no coincide.',
      'Probá de nuevo. Si no te lo acordás, el dueño te lo puede cambiar.',
      401,
    );
  }
  // A success forgets earlier failures, so only wrong PINs in a row add up to a lock.
  intentos.delete(id);
  return aUsuario(persona);
}

// --- Rules ---------------------------------------------------------------------------------------

export function validarNombre(valor: unknown): string {
  // Lengths are measured on the normalised name, which is also what gets stored. "A B" is the
  // shortest that passes, and exactly 60 characters are still accepted.
  const nombre = nombrePersona(texto(valor));
  if (nombre.length < 3 || !nombre.includes(' ')) {
    throw new ErrorUsuario('Escribí el nombre y el apellido.', 'Por ejemplo: MARÍA GÓMEZ.');
  }
  if (nombre.length > 60) throw new ErrorUsuario('El nombre es demasiado largo.', 'Usá hasta 60 letras.');
  return nombre;
}

/**
 * `menosId` leaves out the person being changed, who would otherwise clash with their own row. The
 * default of 0 is for somebody who has no id yet.
 */
function controlarNombreRepetido(db: Base, nombre: string, menosId = 0): void {
  const otro = dato<number>(
    db,
    sql`SELECT id FROM usuarios WHERE nombre = ${nombre} AND activo = 1 AND id <> ${menosId}`,
  );
  if (otro === undefined) return;
  throw new ErrorUsuario(
    `Ya hay una persona llamada ${nombre}.`,
    'Agregá el segundo nombre o una inicial para distinguirlas.',
  );
}

/** Would going from `antes` to `despues` leave the business without an active owner? */
function dejaSinDueno(db: Base, id: number, antes: Rol | undefined, despues: Rol): boolean {
  // Only the step from active owner to anything else can leave the shop without one, so other
  // changes skip the query. Losing the role and being deactivated count alike.
  if (!esDuenoActivo(antes) || esDuenoActivo(despues)) return false;
  const otro = dato<number>(
    db,
    sql`SELECT id FROM usuarios WHERE es_dueno = 1 AND activo = 1 AND id <> ${id}`,
  );
  return otro === undefined;
}

/**
 * Loosely typed so that both a `FilaUsuario` and the generic rows of the undo adapter fit.
 */
interface Rol {
  es_dueno?: unknown;
  activo?: unknown;
}

const esDuenoActivo = (rol: Rol | undefined) => rol?.es_dueno === 1 && rol.activo === 1;

/**
 * For reading back a row just written in the same transaction. Its absence would be a fault of the
 * program and not of the user, hence a plain `Error`.
 */
function existente(db: Base, id: number): Usuario {
  const usuario = obtenerUsuario(db, id);
  if (!usuario) throw new Error(`El usuario ${id} desapareció`);
  return usuario;
}
