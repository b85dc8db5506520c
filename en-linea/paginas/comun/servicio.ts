import type { Motivo } from '#en-linea/src/telefonos.ts';

/** The service said no, and would say so again. */
export class Negativa extends Error {
  readonly motivo: Motivo | undefined;

  constructor({ error, motivo }: { error: string; motivo?: Motivo }) {
    super(error);
    this.motivo = motivo;
  }
}

/** No answer, or one that says "not now". Whatever was sent may or may not have arrived. */
export class SinSenal extends Error {}

/** The answer's bytes. */
export async function llamar(
  camino: string,
  segundos: number,
  peticion: RequestInit = {},
): Promise<ArrayBuffer> {
  try {
    const respuesta = await fetch(`/api/v1${camino}`, {
      ...peticion,
      signal: AbortSignal.timeout(segundos * 1000),
    });
    if (respuesta.ok) return await respuesta.arrayBuffer();
    if (respuesta.status < 500 && respuesta.status !== 429) throw new Negativa(await respuesta.json());
  } catch (error) {
    if (error instanceof Negativa) throw error;
  }
  throw new SinSenal();
}
