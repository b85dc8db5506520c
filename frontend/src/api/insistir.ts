import { ErrorApi, token } from './cliente.ts';

const REINTENTO_MS = 1000;

/** No answer, a locked screen, a restore under way. */
export const esPasajero = (error: unknown): boolean =>
  error instanceof ErrorApi && [0, 401, 503].includes(error.estado);

/** For what may be asked twice: asks until it is answered or refused for good. */
export async function insistir<T>(pedir: () => Promise<T>, pasa = esPasajero): Promise<T> {
  for (;;) {
    try {
      if (token.leer()) return await pedir();
    } catch (error) {
      if (!pasa(error)) throw error;
    }
    await new Promise((listo) => setTimeout(listo, REINTENTO_MS));
  }
}
