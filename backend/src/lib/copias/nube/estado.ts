import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { campos, textoONulo } from '../../nucleo/entrada.ts';
import { servicioDisponible } from '../../nucleo/servicioEnLinea.ts';
import { diasDesde } from '../enEstaPc.ts';
import { esHexadecimal, LARGO_CLAVE, type Sobre } from './cifrado.ts';
import { REEMPLAZADA } from './llamadas.ts';

export const AJUSTE_NUBE = 'copias_nube';

const DIAS_PARA_ATRASARSE = 3;

export type EstadoCopiaNube = ReturnType<typeof estadoCopiaNube>;

export function estadoCopiaNube(db: Base, ahora = new Date()) {
  const { activa, ultima, ultimoIntento, ultimoError, ...nube } = leerNube(db);
  const disponible = servicioDisponible(db);
  const conSobre = nube.clave !== null && (nube.sobrePendiente !== null || nube.sobreEnviado !== null);
  const reemplazada = ultimoError === REEMPLAZADA;
  const tarda = ultima === null ? ultimoIntento !== null : diasDesde(ultima, ahora) >= DIAS_PARA_ATRASARSE;
  return {
    disponible,
    activa,
    faltaCodigo: disponible && !conSobre,
    ultima,
    ultimoError,
    reemplazada,
    atrasada: disponible && activa && conSobre && tarda && !reemplazada,
    adjuntos: { ultima: nube.adjuntosUltima, error: nube.adjuntosError },
    /** Photos and documents of a recovered shop are still to come down. */
    faltanAdjuntos: nube.buscador !== null,
  };
}

export function activarCopiaNube(db: Base, activa: unknown): void {
  guardarNube(db, { activa: activa !== false });
}

/** The key of all that is uploaded, made on first need. */
export function claveDeCopias(db: Base): Buffer {
  const guardada = claveGuardada(db);
  if (guardada) return guardada;
  const nueva = randomBytes(LARGO_CLAVE);
  guardarNube(db, { clave: nueva.toString('hex') });
  return nueva;
}

export function claveGuardada(db: Base): Buffer | undefined {
  const { clave } = leerNube(db);
  return clave === null ? undefined : Buffer.from(clave, 'hex');
}

/** Holds the working files, and nothing between one use and the next. */
export const carpetaNube = (config: Pick<Config, 'carpetaCopias'>) => join(config.carpetaCopias, 'nube');

type Nube = ReturnType<typeof leerNube>;

export function leerNube(db: Base) {
  const guardado = campos(leerAjuste(db, AJUSTE_NUBE));
  return {
    clave: esHexadecimal(guardado.clave, LARGO_CLAVE) ? guardado.clave : null,
    activa: guardado.activa !== false,
    /** Sealed, and not accepted yet. */
    sobrePendiente: leerSobre(guardado.sobrePendiente),
    /** A recovery's own, until it is accepted: by its finder the service learns that this PC is that shop. */
    sobreAlRecuperar: leerSobre(guardado.sobreAlRecuperar),
    sobreEnviado: textoONulo(guardado.sobreEnviado),
    ultima: textoONulo(guardado.ultima),
    ultimoIntento: textoONulo(guardado.ultimoIntento),
    ultimoError: textoONulo(guardado.ultimoError),
    adjuntosUltima: textoONulo(guardado.adjuntosUltima),
    adjuntosError: textoONulo(guardado.adjuntosError),
    /** The finder in force, only while a recovery has attachments left to fetch with it. */
    buscador: textoONulo(guardado.buscador),
  };
}

export function guardarNube(db: Base, cambios: Partial<Nube>): void {
  guardarAjuste(db, AJUSTE_NUBE, { ...leerNube(db), ...cambios });
}

function leerSobre(valor: unknown): Sobre | null {
  const { buscador, sal, sobre } = campos(valor);
  const entero = typeof buscador === 'string' && typeof sal === 'string' && typeof sobre === 'string';
  return entero ? { buscador, sal, sobre } : null;
}
