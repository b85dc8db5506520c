import { join, resolve } from 'node:path';

export interface Config {
  carpeta: string;
  /** What `npm run empaquetar` leaves. */
  carpetaActualizaciones: string;
  host: string;
  /** 0 is any free port. */
  puerto: number;
  /** How many proxies stand in front, each adding to X-Forwarded-For. */
  proxies: number;
  /** For each shop, in bytes: half for its backups, half for its attachments. */
  espacio: number;
  /** Mercado Pago, the stores and the document reader are simulated; otherwise they aren't enabled. */
  simular: boolean;
}

export function leerConfig(entorno: NodeJS.ProcessEnv): Config {
  const numero = (nombre: string, sinValor: number) => {
    const escrito = entorno[nombre];
    if (escrito && !/^\d+$/.test(escrito)) throw new Error(`${nombre} tiene que ser un número entero.`);
    return escrito ? Number(escrito) : sinValor;
  };
  const carpeta = resolve(entorno.TVL_DATOS || 'datos-en-linea');
  return {
    carpeta,
    carpetaActualizaciones: resolve(entorno.TVL_ACTUALIZACIONES || join(carpeta, 'actualizaciones')),
    host: entorno.TVL_HOST || '127.0.0.1',
    puerto: numero('TVL_PUERTO', 4400),
    proxies: numero('TVL_PROXIES', 0),
    espacio: numero('TVL_ESPACIO_MB', 4096) * 1024 * 1024,
    simular: entorno.TVL_SIMULAR === '1',
  };
}
