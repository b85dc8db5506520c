import { createHmac, randomBytes } from 'node:crypto';
import type { Base } from '../../db/conexion.ts';
import { dato, ejecutar, sql } from '../../db/sql.ts';

const DURACION_MS = 16 * 3_600_000;

/** The sign-in tokens of a database. A token is handed out once; only its keyed fingerprint is stored. */
export class Sesiones {
  readonly #db: Base;
  readonly #secreto: string;

  constructor(db: Base, secreto: string) {
    this.#db = db;
    this.#secreto = secreto;
  }

  huella(token: string): string {
    return createHmac('sha256', this.#secreto).update(token).digest('hex');
  }

  crear(usuarioId: number): string {
    const ahora = new Date();
    const vence = new Date(ahora.getTime() + DURACION_MS);
    const token = randomBytes(32).toString('base64url');
    ejecutar(this.#db, sql`DELETE FROM sesiones WHERE vence < ${ahora.toISOString()}`);
    ejecutar(
      this.#db,
      sql`INSERT INTO sesiones (token_hash, usuario_id, creada, vence)
          VALUES (${this.huella(token)}, ${usuarioId}, ${ahora.toISOString()}, ${vence.toISOString()})`,
    );
    return token;
  }

  /** The active person whom a valid token belongs to. */
  validar(token: string): number | undefined {
    return dato<number>(
      this.#db,
      sql`SELECT u.id FROM sesiones s JOIN usuarios u ON u.id = s.usuario_id
          WHERE s.token_hash = ${this.huella(token)} AND s.vence > ${new Date().toISOString()} AND u.activo = 1`,
    );
  }

  cerrar(token: string): void {
    ejecutar(this.#db, sql`DELETE FROM sesiones WHERE token_hash = ${this.huella(token)}`);
  }
}

/** Ends every sign-in of a person: their open screens have to sign in again. */
export function cerrarSesionesDe(db: Base, usuarioId: number): void {
  ejecutar(db, sql`DELETE FROM sesiones WHERE usuario_id = ${usuarioId}`);
}
