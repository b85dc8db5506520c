import { cuantos, texto } from '#shared/formato.ts';
import { alcanza, type Modulo, type Nivel } from '#shared/permisos.ts';
import type { Base } from '../../db/conexion.ts';
import { type Campos, idDe } from './entrada.ts';
import { ErrorUsuario } from './errores.ts';
import { pinCorrecto } from './pin.ts';
import { listarUsuarios, obtenerFilaUsuario, permisosEfectivos } from './usuarios.ts';

/**
 * Somebody else's consent, given on the spot: they type their PIN on the screen of whoever is working, who stays
 * signed in.
 */

export interface Autoriza {
  id: number;
  nombre: string;
}

/** Owners first. */
export function quienesAutorizan(db: Base, modulo: Modulo, nivel: Nivel): Autoriza[] {
  return listarUsuarios(db, false)
    .filter((u) => alcanza(u.permisos[modulo], nivel))
    .map(({ id, nombre }) => ({ id, nombre }));
}

/** `consentimiento` is {usuarioId, pin}. */
export function verificarAutorizacion(
  db: Base,
  consentimiento: Campos,
  modulo: Modulo,
  nivel: Nivel,
): Autoriza {
  verificarBloqueo(db);
  const persona = obtenerFilaUsuario(db, idDe(consentimiento.usuarioId));
  if (!persona?.activo) throw new ErrorUsuario('Elegí quién autoriza.');
  const { id, nombre } = persona;
  if (!alcanza(permisosEfectivos(persona)[modulo], nivel)) {
    throw new ErrorUsuario(
      `${nombre} no tiene permiso para autorizarlo.`,
      'Tiene que autorizarlo el dueño o alguien con ese permiso.',
      403,
    );
  }
  if (!pinCorrecto(texto(consentimiento.pin), persona.pin_hash)) throw pinEquivocado(db);
  EQUIVOCADOS.delete(db);
  return { id, nombre };
}

const INTENTOS = 5;
const BLOQUEO_MS = 5 * 60_000;

/**
 * Wrong PINs in a row, whoever's they were, and until when they lock. In memory: the operation that asked is rolled
 * back, and the count must outlive it.
 */
const EQUIVOCADOS = new WeakMap<Base, { n: number; hasta: number }>();

function verificarBloqueo(db: Base): void {
  const previos = EQUIVOCADOS.get(db);
  const falta = (previos?.hasta ?? 0) - Date.now();
  if (!previos || previos.n < INTENTOS || falta <= 0) return;
  const minutos = cuantos(Math.ceil(falta / 60_000), 'minuto');
  throw new ErrorUsuario('Demasiados PIN equivocados.', `Probá de nuevo en ${minutos}.`, 429);
}

function pinEquivocado(db: Base): ErrorUsuario {
  const ahora = Date.now();
  const previos = EQUIVOCADOS.get(db);
  // After a lock, one more locks again, unless some time has gone by.
  const n = previos && ahora < previos.hasta + BLOQUEO_MS ? previos.n + 1 : 1;
  EQUIVOCADOS.set(db, { n, hasta: ahora + BLOQUEO_MS });
  const comoSeguir =
    n >= INTENTOS ? 'Se bloqueó por 5 minutos.' : `Te quedan ${cuantos(INTENTOS - n, 'intento')}.`;
  return new ErrorUsuario('El PIN no es correcto.', comoSeguir, 403);
}
