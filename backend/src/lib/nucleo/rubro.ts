import { conVocabulario, esRubro, RUBROS, type Rubro } from '#shared/rubros.ts';
import type { Base } from '../../db/conexion.ts';
import { leerAjuste } from './ajustes.ts';
import type { ErrorUsuario } from './errores.ts';

/** undefined before the first configuration. */
export function leerRubro(db: Base): Rubro | undefined {
  const guardado = leerAjuste(db, 'rubro');
  return esRubro(guardado) ? guardado : undefined;
}

/** What the business calls the things that it sells. */
export const vocabularioDe = (db: Base) => RUBROS[leerRubro(db) ?? 'general'].vocabulario;

/**
 * A sentence of the service with the business's own words. Refusals and the activity log's lines are written with
 * "{producto}", and get theirs on the way out: the answer and `registrar`.
 */
export function decir(db: Base, frase: string): string {
  return frase.includes('{') ? conVocabulario(frase, vocabularioDe(db)) : frase;
}

/** The same of a refusal, before it leaves. */
export function decirRechazo(db: Base, rechazo: ErrorUsuario): ErrorUsuario {
  const { message, comoSeguir } = rechazo;
  return Object.assign(rechazo, {
    message: decir(db, message),
    comoSeguir: comoSeguir && decir(db, comoSeguir),
  });
}
