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
  if (!pinCorrecto(texto(consentimiento.pin), persona.pin_hash)) throw pinEquivocado(db, id);
  // Only theirs: else anybody could go on guessing the owner's PIN by typing their own in between.
  EQUIVOCADOS.set(
    db,
    equivocados(db).filter((e) => e.usuarioId !== id),
  );
  return { id, nombre };
}

const INTENTOS = 5;
const BLOQUEO_MS = 5 * 60_000;

interface Equivocado {
  /** Whose PIN it was meant to be. */
  usuarioId: number;
  /** Until when it locks, if there are enough of them. */
  hasta: number;
}

/** In memory: the operation that asked is rolled back, and the count must outlive it. */
const EQUIVOCADOS = new WeakMap<Base, readonly Equivocado[]>();

/** The wrong PINs that still count, whoever's they were. They outlast a lock, so that one more locks again. */
function equivocados(db: Base): readonly Equivocado[] {
  const todos = EQUIVOCADOS.get(db) ?? [];
  return Date.now() < (todos.at(-1)?.hasta ?? 0) + BLOQUEO_MS ? todos : [];
}

function verificarBloqueo(db: Base): void {
  const previos = equivocados(db);
  const falta = (previos.at(-1)?.hasta ?? 0) - Date.now();
  if (previos.length < INTENTOS || falta <= 0) return;
  const minutos = cuantos(Math.ceil(falta / 60_000), 'minuto');
  throw new ErrorUsuario('Demasiados PIN equivocados.', `Probá de nuevo en ${minutos}.`, 429);
}

function pinEquivocado(db: Base, usuarioId: number): ErrorUsuario {
  const todos = [...equivocados(db), { usuarioId, hasta: Date.now() + BLOQUEO_MS }];
  EQUIVOCADOS.set(db, todos);
  const quedan = INTENTOS - todos.length;
  const comoSeguir = quedan > 0 ? `Te quedan ${cuantos(quedan, 'intento')}.` : 'Se bloqueó por 5 minutos.';
  return new ErrorUsuario('El PIN no es correcto.', comoSeguir, 403);
}
