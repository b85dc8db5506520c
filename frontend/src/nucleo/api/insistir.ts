import { ErrorPasajero, token } from './cliente.ts';

const REINTENTO_MS = 1000;

export const esPasajero = (error: unknown): boolean => error instanceof ErrorPasajero;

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
