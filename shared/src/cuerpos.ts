/** What comes through a connection, for whoever has to bear anybody's. */

/**
 * Whoever talks to our services sends a body as it is, and tells its length first. Compressed or in pieces, a few bytes
 * from anybody could keep the one thread busy for minutes.
 */
export const vieneEntero = (encabezados: object): boolean =>
  !('content-encoding' in encabezados || 'transfer-encoding' in encabezados);

const CABIDA = 4096;

/**
 * A body in one buffer, with room at first for `cabida` bytes: kept apart, each piece of one byte takes hundreds.
 * `alLlegar` hears how much there is before each piece is taken, and may refuse it.
 */
export async function juntar(
  partes: AsyncIterable<Uint8Array>,
  alLlegar: (largo: number) => unknown,
  cabida = CABIDA,
): Promise<Uint8Array> {
  let todo = new Uint8Array(cabida);
  let largo = 0;
  for await (const parte of partes) {
    const desde = largo;
    largo += parte.length;
    await alLlegar(largo);
    if (largo > todo.length) {
      const mayor = new Uint8Array(2 * largo);
      mayor.set(todo.subarray(0, desde));
      todo = mayor;
    }
    todo.set(parte, desde);
  }
  return todo.subarray(0, largo);
}
