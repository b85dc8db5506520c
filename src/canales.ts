import { plataforma, type Remitente } from './plataforma/index.ts';
import type { Respuestas, Sobre } from './puente.ts';

/** Whether an address belongs to the program's own screens. */
export type Propio = (direccion: string) => boolean;

export type Manejador<Canal extends keyof Respuestas> = (
  remitente: Remitente,
  ...argumentos: unknown[]
) => Respuestas[Canal] | Promise<Respuestas[Canal]>;

/**
 * The shell's end of a channel of the bridge. Only the program's own pages reach `manejador`; any other gets
 * `aUnaAjena`. What either throws fails the page's call.
 */
export function atender<Canal extends keyof Respuestas>(
  canal: Canal,
  propio: Propio,
  manejador: Manejador<Canal>,
  aUnaAjena: () => Respuestas[Canal] = fallar('No permitido'),
): void {
  plataforma.atender(canal, async (remitente, argumentos): Promise<Sobre> => {
    try {
      return { valor: propio(remitente.direccion) ? await manejador(remitente, ...argumentos) : aUnaAjena() };
    } catch (error) {
      return { fallo: error instanceof Error ? error.message : String(error) };
    }
  });
}

export function fallar(mensaje: string): () => never {
  return () => {
    throw new Error(mensaje);
  };
}
