/** The way back when the data are damaged: nobody may be able to sign in, nor the database say where its copies are. */
import { readdir } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import type { Config } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { datosApartados, estaDanada } from '../nucleo/danos.ts';
import { type Campos, textoONulo } from '../nucleo/entrada.ts';
import { ErrorUsuario, siSeLee } from '../nucleo/errores.ts';
import { exigirDuenoDeLaCopia } from '../nucleo/rescate.ts';
import { type Copia, carpetaCopias, carpetaRecordada, copiasEn, deTodosLosComercios } from './enEstaPc.ts';
import { conLoDeAntes, restaurarArchivo } from './restaurar.ts';

export interface CopiaHallada extends Copia {
  ruta: string;
  /** Its folder's name: that of the business, unless the owner chose another place. */
  lugar: string;
}

export interface Danos {
  /** Nothing could be read: until a copy takes their place, this PC has no data. */
  sinDatos: boolean;
  /** The newest first. */
  copias: CopiaHallada[];
}

/** `otra` is a folder that the person names, such as a pendrive. */
export async function verDanos(db: Base, config: Config, otra: unknown): Promise<Danos> {
  exigirDanos(db);
  const { anterior, actual } = deTodosLosComercios();
  const carpetas = new Set([
    siSeLee(() => carpetaCopias(db)),
    carpetaRecordada(config.archivoBase),
    config.carpetaCopias,
    ...(await carpetasEn(anterior)),
    ...(await carpetasEn(actual)),
    carpetaElegida(otra),
  ]);
  const copias = await Promise.all([...carpetas].map((carpeta) => (carpeta ? halladasEn(carpeta) : [])));
  return {
    sinDatos: Boolean(siSeLee(() => datosApartados(db))),
    copias: copias.flat().sort((a, b) => b.fecha.localeCompare(a.fecha)),
  };
}

/** `datos` is {ruta, clave}: the copy, and the rescue code or the PIN of one of its owners. */
export async function volverACopia(db: Base, config: Config, datos: Campos): Promise<void> {
  exigirDanos(db);
  await restaurarArchivo(db, config, textoONulo(datos.ruta) ?? '', (copia) =>
    conLoDeAntes(db, (antes) => exigirDuenoDeLaCopia(db, antes, copia, datos.clave)),
  );
}

function exigirDanos(db: Base): void {
  if (estaDanada(db)) return;
  throw new ErrorUsuario(
    'Los datos de esta PC están bien.',
    'Para volver a una copia usá Configuración → Copias de seguridad.',
    409,
  );
}

function carpetaElegida(otra: unknown): string | undefined {
  const carpeta = textoONulo(otra)?.trim();
  return carpeta && isAbsolute(carpeta) ? carpeta : undefined;
}

async function carpetasEn(carpeta: string): Promise<string[]> {
  const entradas = await readdir(carpeta, { withFileTypes: true }).catch(() => []);
  return entradas.filter((entrada) => entrada.isDirectory()).map(({ name }) => join(carpeta, name));
}

async function halladasEn(carpeta: string): Promise<CopiaHallada[]> {
  const copias = await copiasEn(carpeta, 'copias');
  return copias.map((copia) => ({
    ...copia,
    ruta: join(carpeta, copia.archivo),
    lugar: basename(dirname(join(carpeta, copia.archivo))),
  }));
}
