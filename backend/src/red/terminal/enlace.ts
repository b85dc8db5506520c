/** The link file: all that makes this PC a connected register. */

import { existsSync, readFileSync, rmSync } from 'node:fs';
import { isIPv4 } from 'node:net';
import { join } from 'node:path';
import { texto } from '#shared/formato.ts';
import type { Config } from '../../config.ts';
import { leerJson } from '../../lib/nucleo/ajustes.ts';
import { campos, enteroDe, idDe, textoONulo } from '../../lib/nucleo/entrada.ts';
import { ErrorUsuario } from '../../lib/nucleo/errores.ts';
import { escribirEntero } from '../../lib/nucleo/escribirEntero.ts';

export interface Destino {
  direccion: string;
  puerto: number;
}

export interface Enlace extends Destino {
  puestoId: number;
  clave: string;
  nombre: string;
  comercio: string;
  equipo: string;
  /** When it was paired. */
  conectada: string;
  /** Until the main PC serves it. */
  verificacion: string | null;
}

type Donde = Pick<Config, 'carpetaDatos'>;

const archivoDe = ({ carpetaDatos }: Donde) => join(carpetaDatos, 'caja-conectada.json');

export const cajaConectadaGuardada = (config: Donde) => existsSync(archivoDe(config));

/** Fails rather than let a register with waiting sales pass for a new PC. */
export function leerEnlace(config: Donde): Enlace {
  const guardado = campos(leerJson(readFileSync(archivoDe(config), 'utf8')));
  const destino = destinoDe(guardado.direccion, guardado.puerto);
  const puestoId = idDe(guardado.puestoId);
  const clave = texto(guardado.clave);
  if (!destino || !(puestoId > 0) || !/^[0-9a-f]{64}$/.test(clave)) {
    throw new Error(`No se puede leer ${archivoDe(config)}`);
  }
  return {
    ...destino,
    puestoId,
    clave,
    nombre: texto(guardado.nombre),
    comercio: texto(guardado.comercio),
    equipo: texto(guardado.equipo),
    conectada: texto(guardado.conectada),
    verificacion: textoONulo(guardado.verificacion),
  };
}

export function guardarEnlace(config: Donde, enlace: Enlace): void {
  escribirEntero(archivoDe(config), JSON.stringify(enlace, null, 2));
}

export function borrarEnlace(config: Donde): void {
  rmSync(archivoDe(config), { force: true });
}

// A name that ends in a number is an address to the resolver, which would take "1" for 0.0.0.1.
const NOMBRE_DE_EQUIPO = /^(?=.{1,253}$)(?:\w[\w-]{0,62}\.)*(?!\d+$|0x[0-9a-f]*$)\w[\w-]{0,62}$/i;

/** Where somebody says that the main PC is, if that is a host name or an IPv4 address, and a port. */
export function destinoDe(escrita: unknown, escrito: unknown): Destino | undefined {
  const direccion = textoONulo(escrita)?.trim() ?? '';
  const puerto = enteroDe(escrito);
  const esDireccion = isIPv4(direccion) || NOMBRE_DE_EQUIPO.test(direccion);
  return esDireccion && puerto >= 1 && puerto <= 65_535 ? { direccion, puerto } : undefined;
}

export function exigirDestino(direccion: unknown, puerto: unknown): Destino {
  const destino = destinoDe(direccion, puerto);
  if (!destino) throw new ErrorUsuario('Elegí la PC principal.');
  return destino;
}
