import { request } from 'node:http';

/** Where the service listens, and a sign-in. */
export interface Acceso {
  url: string;
  token: string;
}

/**
 * The answer's bytes as they came: nothing is done to them yet. With `datos`, or the bytes of their JSON, it is a POST.
 * A refusal throws.
 */
export function pedir({ url, token }: Acceso, camino: string, datos?: unknown): Promise<Buffer[]> {
  const method = datos === undefined ? 'GET' : 'POST';
  const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' };
  return new Promise((listo, fallo) => {
    const peticion = request(`${url}/api${camino}`, { method, headers }, (respuesta) => {
      const { statusCode = 0 } = respuesta;
      const trozos: Buffer[] = [];
      respuesta.on('data', (trozo) => trozos.push(trozo));
      respuesta.on('error', fallo);
      respuesta.on('end', () => {
        if (statusCode < 300) listo(trozos);
        else fallo(new Error(`${method} ${camino} contestó ${statusCode}: ${Buffer.concat(trozos)}`));
      });
    });
    peticion.on('error', fallo).end(Buffer.isBuffer(datos) ? datos : JSON.stringify(datos));
  });
}
