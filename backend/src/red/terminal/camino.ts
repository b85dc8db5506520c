import { posix } from 'node:path';
import { campos } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import type { Peticion } from '../../rutas/router.ts';

/** The requests that a register does more with than pass on. */
const CONOCIDAS = {
  'GET /api/estado': 'estado',
  'GET /api/contexto': 'contexto',
  'POST /api/ingresar': 'ingresar',
  'POST /api/salir': 'salir',
  'POST /api/ventas': 'vender',
  'POST /api/ventas/precios': 'leer',
  'GET /api/ventas/espera': 'ver las esperas',
  'POST /api/ventas/espera': 'dejar en espera',
  'POST /api/bicis/en-venta': 'leer',
  'POST /api/caja/cerrar': 'cerrar la caja',
} as const;

export type Intencion = (typeof CONOCIDAS)[keyof typeof CONOCIDAS] | 'retomar' | 'cambiar';

const RETOMAR = /^POST \/api\/ventas\/espera\/(-?\d+)\/retomar$/;

export const rutaDeRetomar = (espera: number) => `/api/ventas/espera/${espera}/retomar`;

interface Camino {
  intencion: Intencion;
  ruta: string;
  /** The sale on hold that is taken back. */
  espera?: number;
}

/**
 * What a screen asks for, however it spells it, and the path with its query to pass on. The router forgives letter case
 * and slashes, so this forgives more; a known request goes on in its own spelling, and can't turn out to be another.
 */
export function leerCamino({ method, path, originalUrl, body }: Peticion): Camino {
  const camino = normalizar(path);
  if (path === '/api' || [camino, path.toLowerCase()].some((c) => c.startsWith('/api/puestos'))) {
    throw new ErrorUsuario('No existe.', undefined, 404);
  }
  const [consulta = ''] = /\?[^#]*/.exec(originalUrl) ?? [];
  // Without a price it makes nothing: it is how a seller who may not see the catalogue scans.
  if (
    `${method} ${camino}` === 'POST /api/productos/desde-caja' &&
    campos(body).precioCentavos === undefined
  ) {
    return { intencion: 'leer', ruta: camino };
  }
  const conocida = Object.entries(CONOCIDAS).find(([cual]) => cual === `${method} ${camino}`);
  if (conocida) return { intencion: conocida[1], ruta: camino + consulta };
  const [, espera] = RETOMAR.exec(`${method} ${camino}`) ?? [];
  if (espera) return { intencion: 'retomar', ruta: camino, espera: Number(espera) };
  return { intencion: method === 'GET' || method === 'HEAD' ? 'leer' : 'cambiar', ruta: path + consulta };
}

function normalizar(camino: string): string {
  const llano = camino.replace(/%([0-9a-f]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16)));
  return posix.normalize(llano.replaceAll('\\', '/')).replace(/\/$/, '').toLowerCase();
}
