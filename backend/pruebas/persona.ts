// biome-ignore lint/suspicious/noExplicitAny: tests look into answers freely; what is missing fails the test.
type Cuerpo = any;

/**
 * A refusal arrives here like any other answer: `fetch` rejects when the connection fails, not on
 * an error status, so tests must look at `estado`.
 */
export interface Respuesta {
  estado: number;
  cuerpo: Cuerpo;
  /** The id in `Tvl-Cambio`, or null. */
  cambio: string | null;
  encabezados: Headers;
}

/** One person at the screens. */
export interface Persona {
  id: number;
  token: string;
  get(camino: string): Promise<Respuesta>;
  post(camino: string, cuerpo?: unknown, encabezados?: Record<string, string>): Promise<Respuesta>;
  put(camino: string, cuerpo?: unknown): Promise<Respuesta>;
  patch(camino: string, cuerpo?: unknown): Promise<Respuesta>;
  delete(camino: string): Promise<Respuesta>;
  /** The change with that id. */
  deshacer(cambio: string | number | null): Promise<Respuesta>;
  /** What the list of activity says first. */
  ultimaActividad(): Promise<string>;
}

export function persona(url: string, id: number, token: string): Persona {
  // `undefined` sends neither body nor content type, whereas `null` is sent as JSON. `otros` is
  // spread last, so a test's header replaces the usual one of the same name.
  const pedir = async (metodo: string, camino: string, cuerpo?: unknown, otros = {}): Promise<Respuesta> => {
    const respuesta = await fetch(`${url}/api${camino}`, {
      method: metodo,
      headers: {
        ...(token && { authorization: `Bearer ${token}` }),
        ...(cuerpo !== undefined && { 'content-type': 'application/json' }),
        ...otros,
      },
      ...(cuerpo !== undefined && { body: JSON.stringify(cuerpo) }),
    });
    // Read as text first, so that answers which aren't JSON, or have no body, can be returned as
    // they came.
    const texto = await respuesta.text();
    const esJson = respuesta.headers.get('content-type')?.includes('application/json');
    return {
      estado: respuesta.status,
      cuerpo: esJson ? JSON.parse(texto) : texto,
      cambio: respuesta.headers.get('tvl-cambio'),
      encabezados: respuesta.headers,
    };
  };
  return {
    id,
    token,
    get: (camino) => pedir('GET', camino),
    post: (camino, cuerpo, encabezados) => pedir('POST', camino, cuerpo, encabezados),
    put: (camino, cuerpo) => pedir('PUT', camino, cuerpo),
    patch: (camino, cuerpo) => pedir('PATCH', camino, cuerpo),
    delete: (camino) => pedir('DELETE', camino),
    // A null `cambio` isn't stopped here: the request goes out to `/actividad/null/deshacer`.
    deshacer: (cambio) => pedir('POST', `/actividad/${cambio}/deshacer`),
    // Rejects with a TypeError when the list is empty, since there is no first entry to read.
    ultimaActividad: async () => (await pedir('GET', '/actividad')).cuerpo[0].descripcion,
  };
}
