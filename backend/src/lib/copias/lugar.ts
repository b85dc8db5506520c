/** Room for the next copy. Those of a large shop would fill the disk, and then none could be made any more. */
import { stat, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { fechaLocalISO, formatearNumero } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { revisar } from '../../db/aparte.ts';
import type { Base } from '../../db/conexion.ts';
import { borrarBases } from '../../db/copias.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

export interface EnDisco {
  ruta: string;
  fecha: string;
  bytes: number;
}

interface Guardadas {
  /** On the disk of the folder that needs room. */
  copias: EnDisco[];
  /** On that of the database. */
  delPrograma: EnDisco[];
  /** One that is being restored. */
  enUso: string | undefined;
}

/**
 * Deletes the copies that are needed least until `carpeta` has room for `veces` the size of the database, and the
 * shop's own file can grow to twice its size.
 */
export async function hacerLugar(
  db: Base,
  carpeta: string,
  veces: number,
  { copias, delPrograma, enUso }: Guardadas,
): Promise<void> {
  const deLaBase = dirname(db.name);
  const tamano = (await largoDe(db.name)) + (await largoDe(`${db.name}-wal`));
  const van = veces * tamano;
  const juntas = await enUnDisco(carpeta, deLaBase);
  if (juntas) {
    const todas = [...copias, ...delPrograma];
    if (await despejar(carpeta, todas, van + tamano, enUso)) return;
    await despejar(carpeta, todas, tamano, enUso);
  } else {
    await despejar(deLaBase, delPrograma, tamano, enUso);
    if (await despejar(carpeta, copias, van, enUso)) return;
  }
  throw new SinLugar(juntas ? van + tamano : van);
}

export const enUnDisco = async (una: string, otra: string) =>
  (await stat(una).catch(() => undefined))?.dev === (await stat(otra)).dev;

const largoDe = async (archivo: string) => (await stat(archivo).catch(() => undefined))?.size ?? 0;

export class SinLugar extends ErrorUsuario {
  /** "3,4 GB" */
  readonly hacenFalta: string;

  constructor(bytes: number) {
    const hacenFalta = `${formatearNumero(Math.max(0.1, Math.ceil(bytes / 1e8) / 10))} GB`;
    super(
      `No hay lugar en el disco para otra copia de seguridad: tienen que quedar libres ${hacenFalta}. ` +
        'Borrá lo que no uses, o elegí una carpeta en otro disco.',
    );
    this.hacenFalta = hacenFalta;
  }
}

/** Says whether that much is free now. What wouldn't suffice isn't deleted. */
async function despejar(
  disco: string,
  copias: readonly EnDisco[],
  hacenFalta: number,
  enUso: string | undefined,
): Promise<boolean> {
  const lugar = await statfs(disco).catch(() => undefined);
  // A network folder may not know.
  if (!lugar?.blocks) return true;
  let falta = hacenFalta - lugar.bavail * lugar.bsize;
  if (falta <= 0) return true;
  const sobran = await prescindibles(copias, enUso);
  if (sumarPor(sobran, (c) => c.bytes) < falta) return false;
  for (const { ruta, bytes } of sobran) {
    if (falta <= 0) break;
    await borrarBases(ruta);
    falta -= bytes;
  }
  return true;
}

/** Those of a day that has a later one, and then the oldest. Never the newest that is whole. */
async function prescindibles(copias: readonly EnDisco[], enUso: string | undefined): Promise<EnDisco[]> {
  const deNueva = copias.toSorted((a, b) => b.fecha.localeCompare(a.fecha));
  let entera: EnDisco | undefined;
  for (const copia of deNueva) {
    if (!(await revisar(copia.ruta))) continue;
    entera = copia;
    break;
  }
  const dias = new Set<string>();
  const [repetidas, ultimas]: [EnDisco[], EnDisco[]] = [[], []];
  for (const copia of deNueva) {
    const dia = fechaLocalISO(new Date(copia.fecha));
    if (copia !== entera && copia.ruta !== enUso) (dias.has(dia) ? repetidas : ultimas).unshift(copia);
    dias.add(dia);
  }
  return [...repetidas, ...ultimas];
}
