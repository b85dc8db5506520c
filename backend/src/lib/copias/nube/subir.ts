/** Once a day the database goes to the online service, sealed, and after it the attachments that are new. */
import { createReadStream } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import { hostname } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { dentroDe, fechaLocalISO } from '#shared/formato.ts';
import type { Config } from '../../../config.ts';
import { copiarAparte } from '../../../db/aparte.ts';
import type { Base } from '../../../db/conexion.ts';
import { borrarBases } from '../../../db/copias.ts';
import { dato, sql } from '../../../db/sql.ts';
import { deAUna } from '../../nucleo/deAUna.ts';
import { ErrorUsuario, esDiscoLleno, mensajeDe } from '../../nucleo/errores.ts';
import { registro } from '../../nucleo/registro.ts';
import { vigilarBase } from '../../nucleo/restaurando.ts';
import { configServicio, enviarJson, identidad } from '../../nucleo/servicioEnLinea.ts';
import { COPIA_DANADA, lugarParaCopias } from '../enEstaPc.ts';
import { SinLugar } from '../lugar.ts';
import { anunciarAdjuntos, completarAdjuntos, subirAdjuntos } from './adjuntos.ts';
import { cifrarArchivo, cifrarNota } from './cifrado.ts';
import { carpetaNube, claveGuardada, guardarNube, leerNube } from './estado.ts';
import { enviarBytes, exigirExito, REEMPLAZADA } from './llamadas.ts';
import { enviarSobre, intentarSobre, sobreSellado } from './sobre.ts';

const DISCO_LLENO = 'El disco de esta PC está lleno: liberá espacio para preparar la copia';

/** The image and what is sealed of it, which takes a quarter. */
const VECES_LA_BASE = 1.5;

/** One attempt, whose outcome is in the state: it never fails. Unless `forzada`, one good upload a day is enough. */
export const subirCopiaNube = deAUna(async (db, forzada) => {
  const config = configServicio(db);
  if (!config) return;
  try {
    await sobreSellado(db);
    const clave = claveGuardada(db);
    const { activa, ultima, ultimoError } = leerNube(db);
    const yaSubioHoy = ultima !== null && fechaLocalISO(new Date(ultima)) === dentroDe(0);
    if (clave && activa && (forzada || !(yaSubioHoy || ultimoError === REEMPLAZADA)))
      await intentar(db, config, clave);
    else {
      // The owner's code must open the copies that are there, also when no other is due.
      await intentarSobre(db);
      if (clave && activa && ultimoError === null) await verSiSigue(db, config);
    }
  } catch (error) {
    if (db.open) registro.error('No se pudo anotar cómo salió la copia en la nube', error);
  }
  void completarAdjuntos(db);
});

/** A PC that comes back on the day of its last copy mustn't sell until the next one before its owner hears of the other. */
async function verSiSigue(db: Base, config: Config): Promise<void> {
  const vigente = vigilarBase(db);
  try {
    await exigirExito(await enviarJson(config, '/api/v1/copias/a-cargo', identidad(config), 20));
  } catch (error) {
    // Any other failure says nothing of that.
    if (vigente() && mensajeDe(error) === REEMPLAZADA) guardarNube(db, { ultimoError: REEMPLAZADA });
  }
}

async function intentar(db: Base, config: Config, clave: Buffer): Promise<void> {
  const vigente = vigilarBase(db);
  try {
    await enviarSobre(db);
    // Without its envelope, nobody could ever open it.
    if (!vigente() || leerNube(db).sobreEnviado === null) return;
    await subirBase(db, config, clave);
  } catch (error) {
    registro.info(`No se pudo subir la copia a la nube: ${mensajeDe(error)}`);
    if (vigente()) guardarNube(db, { ultimoIntento: new Date().toISOString(), ultimoError: explicar(error) });
    return;
  }
  // What went up is no copy of a database that was restored meanwhile.
  if (!vigente()) return;
  const ahora = new Date().toISOString();
  guardarNube(db, { ultima: ahora, ultimoIntento: ahora, ultimoError: null });
  registro.info('Copia en la nube subida');
  await subirAdjuntos(db, config, clave);
}

function explicar(error: unknown): string {
  if (error instanceof SinLugar) return `${DISCO_LLENO}. Tienen que quedar libres ${error.hacenFalta}`;
  return esDiscoLleno(error) ? DISCO_LLENO : mensajeDe(error);
}

async function subirBase(db: Base, config: Config, clave: Buffer): Promise<void> {
  const carpeta = carpetaNube(config);
  const imagen = join(carpeta, 'copia.db');
  const sellada = join(carpeta, 'copia.tvl');
  try {
    await mkdir(carpeta, { recursive: true });
    await borrarBases(imagen);
    await lugarParaCopias(db, carpeta, VECES_LA_BASE);
    if (!(await copiarAparte(db.name, imagen))) throw new Error(COPIA_DANADA);
    await cifrarArchivo(imagen, sellada, clave);
    await enviarArchivo(config, sellada, await encabezadosDe(config, imagen, clave));
  } finally {
    await borrarBases(imagen, sellada);
  }
}

/** Of the image itself: sales go on meanwhile. */
async function encabezadosDe(config: Config, imagen: string, clave: Buffer): Promise<Record<string, string>> {
  const copia = new Database(imagen, { readonly: true });
  try {
    const ultimaVenta = dato<number>(copia, sql`SELECT MAX(numero) FROM ventas`) ?? null;
    const lista = await anunciarAdjuntos(config, copia, clave);
    return {
      'x-tvl-nota': cifrarNota(clave, { equipo: hostname(), ultimaVenta }),
      ...(lista && { 'x-tvl-lista': String(lista) }),
    };
  } finally {
    copia.close();
  }
}

/** The owner wants the shop to be this PC's again. */
export async function retomarCopias(db: Base): Promise<void> {
  const config = configServicio(db);
  if (!config) return;
  await exigirExito(await enviarJson(config, '/api/v1/copias/retomar', identidad(config), 20)).catch(() => {
    throw new ErrorUsuario('No hay conexión a internet.', 'Conectá la PC a internet y probá de nuevo.');
  });
  guardarNube(db, { ultimoError: null });
}

async function enviarArchivo(
  config: Config,
  ruta: string,
  encabezados: Record<string, string>,
): Promise<void> {
  // An attempt that breaks off leaves its reading open.
  const fin = new AbortController();
  const leer = () => createReadStream(ruta, { signal: fin.signal }).on('error', () => {});
  try {
    const { size: largo } = await stat(ruta);
    await exigirExito(
      await enviarBytes(config, '/api/v1/copias', { metodo: 'POST', largo, leer, encabezados }, 30 * 60),
    );
  } finally {
    fin.abort();
  }
}
