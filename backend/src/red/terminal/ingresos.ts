import { randomBytes } from 'node:crypto';
import { texto } from '#shared/formato.ts';
import { type Campos, campos, idDe } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';

/** A person who typed their PIN on this register, and works with and without connection from then on. */
export interface Ingreso {
  /** The register's own: the only one that a screen ever holds. */
  token: string;
  usuarioId: number;
  /** Stands for the PIN that they typed. */
  marcaPin: string;
  /** When, by `performance.now()`. An older copy may have another PIN. */
  desde: number;
  /** Their tokens at the main PC and in the copy, each made when it is first needed. */
  principal?: string;
  local?: string;
}

/** In memory: after a restart everybody signs in again. */
export class Ingresos {
  readonly #porToken = new Map<string, Ingreso>();

  de(token: string): Ingreso | undefined {
    return this.#porToken.get(token);
  }

  /** Gives the answer of a sign-in as a screen may have it, and nothing for any other. */
  registrarIngreso({ marcaPin, ...respuesta }: Campos, campo: 'principal' | 'local'): Campos | undefined {
    const usuarioId = idDe(campos(campos(respuesta.contexto).usuario).id);
    if (typeof respuesta.token !== 'string' || !(usuarioId > 0)) return undefined;
    const token = randomBytes(32).toString('base64url');
    this.#porToken.set(token, {
      token,
      usuarioId,
      marcaPin: texto(marcaPin),
      desde: performance.now(),
      [campo]: respuesta.token,
    });
    return { ...respuesta, token };
  }

  /** The same of the answer to somebody who set their own PIN, which mustn't end this sign-in. */
  registrarPin(ingreso: Ingreso, { marcaPin, ...respuesta }: Campos): Campos | undefined {
    if (typeof marcaPin !== 'string') return undefined;
    Object.assign(ingreso, { marcaPin, desde: performance.now() });
    return respuesta;
  }

  olvidar(token: string): void {
    this.#porToken.delete(token);
  }

  /** Forgets a sign-in that no longer holds, and gives the refusal that says so. */
  terminar({ token }: Ingreso): ErrorUsuario {
    this.olvidar(token);
    return new ErrorUsuario('Volvé a entrar con tu PIN.', undefined, 401);
  }
}
