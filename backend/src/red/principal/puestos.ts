/** The registers that were paired. A row is never deleted, nor switched on again: shifts and sales name it. */
import { randomBytes } from 'node:crypto';
import type { Base } from '../../db/conexion.ts';
import { actualizar, dato, ejecutar, filas, insertar, sql, transaccion } from '../../db/sql.ts';
import { registrar } from '../../lib/nucleo/auditoria.ts';
import { textoOpcional } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { registro } from '../../lib/nucleo/registro.ts';
import { cifrar, claveDeEmparejar, codigoVerificacion, EXTRA_DE_EMPAREJAR, nuevoPar } from '../cifrado.ts';
import type { Emparejada } from '../protocolo.ts';

/**
 * Counted from `creado`. The age is tested in `listarPuestos`, which turns `activo` off;
 * `confirmarPuesto` then looks at `activo` and `confirmado`.
 */
const VIGENCIA_CONFIRMAR_MS = 15 * 60_000;
const LARGO_NOMBRE = 40;

export interface Puesto {
  id: number;
  nombre: string;
  creado: string;
  /**
   * Null until the first `guardarContacto`, so a register just confirmed has none.
   */
  ultimoContacto: string | null;
  direccion: string | null;
  /** The last time that its copy was known to lack nothing. */
  copiaAl: string | null;
}

/**
 * The owner compares `verificacion` with the code on the register's own screen before confirming.
 */
export interface PuestoPorConfirmar {
  id: number;
  nombre: string;
  verificacion: string;
}

/** First retires those that nobody confirmed in time. */
export function listarPuestos(db: Base): { puestos: Puesto[]; porConfirmar: PuestoPorConfirmar[] } {
  const limite = new Date(Date.now() - VIGENCIA_CONFIRMAR_MS).toISOString();
  // ISO strings in UTC sort as text in order of time, so `<` works on them. A row created at
  // 10:00:00.000 outlasts a listing at 10:15:00.000 and is retired by one at 10:15:00.001.
  ejecutar(db, sql`UPDATE puestos SET activo = 0 WHERE activo = 1 AND confirmado = 0 AND creado < ${limite}`);
  // `clave` is left out of both queries on purpose: this result is what reaches the owner's
  // screen.
  return {
    puestos: filas(
      db,
      sql`SELECT id, nombre, creado, ultimo_contacto AS ultimoContacto, direccion, copia_al AS copiaAl
          FROM puestos
          WHERE activo = 1 AND confirmado = 1 ORDER BY id`,
    ),
    porConfirmar: filas(
      db,
      sql`SELECT id, nombre, COALESCE(verificacion, '') AS verificacion FROM puestos
          WHERE activo = 1 AND confirmado = 0 ORDER BY id`,
    ),
  };
}

/**
 * Doesn't look at `activo`, so a removed register can still be named. An unknown id gives an empty
 * string.
 */
export function nombreDePuesto(db: Base, id: number): string {
  return dato<string>(db, sql`SELECT nombre FROM puestos WHERE id = ${id}`) ?? '';
}

/** A register that knew the code: it gets its key, wrapped for it alone. */
export function altaDePuesto(
  db: Base,
  codigo: string,
  escrito: unknown,
  publicaDeLaCaja: string,
): Omit<Emparejada, 'comercio' | 'equipo'> {
  const clave = randomBytes(32);
  // Wrapped before anything is written: a public key that can't be used throws here and leaves no
  // row behind.
  const { publica, claveCifrada } = envolver(clave, publicaDeLaCaja, codigo);
  // The main PC is the first.
  const nombre =
    textoOpcional(escrito, LARGO_NOMBRE) ?? `Caja ${dato<number>(db, sql`SELECT COUNT(*) + 2 FROM puestos`)}`;
  return transaccion(db, () => {
    // The default name counts retired and pending rows too: an empty table gives "Caja 2", one row
    // gives "Caja 3". With `confirmado` at 0 the key already opens envelopes, but the register is
    // told to wait.
    const puestoId = insertar(db, 'puestos', {
      nombre,
      clave: clave.toString('hex'),
      creado: new Date().toISOString(),
      confirmado: 0,
      verificacion: codigoVerificacion(publica, publicaDeLaCaja),
    });
    // No user is signed in when a register asks to pair, hence the null.
    registrar(db, {
      usuarioId: null,
      accion: 'crear',
      entidad: 'puesto',
      entidadId: puestoId,
      descripcion: `La caja "${nombre}" pidió conectarse`,
    });
    return { puestoId, publica, claveCifrada };
  });
}

/**
 * A new pair for each pairing. The private half stays in this function; the register gets
 * `publica` to derive the same key from its own private half and the code.
 */
function envolver(clave: Buffer, publicaDeLaCaja: string, codigo: string) {
  const { privada, publica } = nuevoPar();
  try {
    const sobre = cifrar(claveDeEmparejar(privada, publicaDeLaCaja, codigo), clave, EXTRA_DE_EMPAREJAR);
    return { publica, claveCifrada: sobre.toString('base64') };
  } catch {
    throw new ErrorUsuario('No se pudo conectar la caja.', 'Probá de nuevo.');
  }
}

export function confirmarPuesto(db: Base, id: number, usuarioId: number): void {
  transaccion(db, () => {
    // One statement both checks and changes, so a second confirmation, an expired row or an
    // unknown id updates nothing and yields `undefined`.
    const nombre = dato<string>(
      db,
      sql`UPDATE puestos SET confirmado = 1 WHERE id = ${id} AND activo = 1 AND confirmado = 0 RETURNING nombre`,
    );
    if (nombre === undefined) {
      throw new ErrorUsuario(
        'Esa caja ya no está esperando.',
        'Si pasaron más de 15 minutos, conectala de nuevo.',
      );
    }
    anotar(db, id, usuarioId, `Confirmó la caja "${nombre}" con el código de verificación`);
  });
}

export function guardarContacto(db: Base, id: number, direccion: string | undefined): void {
  // An IPv4 address seen through an IPv6 socket carries the `::ffff:` prefix, which is dropped.
  actualizar(db, 'puestos', id, {
    ultimo_contacto: new Date().toISOString(),
    direccion: direccion?.replace(/^::ffff:/, '') ?? null,
  });
}

/** It comes with every check, and is written once a minute. */
export function guardarCopiaAlDia(db: Base, id: number): void {
  const ahora = new Date().toISOString();
  const haceUnRato = new Date(Date.now() - 60_000).toISOString();
  // A null `copia_al` becomes '', below any date, so it gets written; left null, `NOT` would give
  // null and skip the row. A stamp later than now, after the clock was set back, is outside the
  // range and is replaced too.
  const yaEsta = sql`COALESCE(copia_al, '') BETWEEN ${haceUnRato} AND ${ahora}`;
  try {
    ejecutar(db, sql`UPDATE puestos SET copia_al = ${ahora} WHERE id = ${id} AND NOT ${yaEsta}`);
  } catch (error) {
    // With a full disk the register may still read.
    registro.aviso('No se pudo anotar la copia de una caja', error);
  }
}

export function renombrarPuesto(db: Base, id: number, escrito: unknown): void {
  const nombre = textoOpcional(escrito, LARGO_NOMBRE);
  if (nombre === null) throw new ErrorUsuario('Escribí el nombre de la caja.');
  actualizar(db, 'puestos', id, { nombre });
}

export function quitarPuesto(db: Base, id: number, usuarioId: number): void {
  transaccion(db, () => {
    // Works on pending rows as well as confirmed ones. The relay looks keys up with `activo = 1`,
    // so the register's next envelope is refused.
    const nombre = dato<string>(
      db,
      sql`UPDATE puestos SET activo = 0 WHERE id = ${id} AND activo = 1 RETURNING nombre`,
    );
    if (nombre === undefined) throw new ErrorUsuario('Esa caja ya no está conectada.');
    anotar(db, id, usuarioId, `Desconectó la caja "${nombre}"`);
  });
}

function anotar(db: Base, entidadId: number, usuarioId: number, descripcion: string): void {
  registrar(db, { usuarioId, accion: 'modificar', entidad: 'puesto', entidadId, descripcion });
}
