/** Photos and documents travel apart from the database, each file once. */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import type { Config } from '../../../config.ts';
import type { Base } from '../../../db/conexion.ts';
import { reponerArchivo, rutasEnUso } from '../../archivos/adjuntos.ts';
import { deAUna } from '../../nucleo/deAUna.ts';
import { campos, idDe } from '../../nucleo/entrada.ts';
import { mensajeDe } from '../../nucleo/errores.ts';
import { registro } from '../../nucleo/registro.ts';
import { crearRespiro } from '../../nucleo/respiro.ts';
import { vigilarBase } from '../../nucleo/restaurando.ts';
import { configServicio, enviarJson, identidad, llamarAlServicio } from '../../nucleo/servicioEnLinea.ts';
import { cifrarAdjunto, descifrarAdjunto, idDeAdjunto } from './cifrado.ts';
import { claveGuardada, guardarNube, leerNube } from './estado.ts';
import { bajar, enviarBytes, exigirExito } from './llamadas.ts';

/**
 * Ids asked about in one request: 1,200 files on disk make three requests, of 500, 500 and 200.
 */
const POR_CONSULTA = 500;
/**
 * The limit is for one file, not for the whole pass, so a long list of photos can take as long as
 * it needs.
 */
const SEGUNDOS_POR_ARCHIVO = 5 * 60;

/**
 * `enDisco` is what was seen while listing. A file may come or go before it is used.
 */
interface ArchivoAdjunto {
  id: string;
  ruta: string;
  enDisco: boolean;
}

/**
 * The id comes from the key and the file's base name alone, without its folder. That is why a new
 * PC, with the same key but other paths, asks for the same ids the old one uploaded.
 */
export async function archivosAdjuntos(db: Base, clave: Buffer): Promise<ArchivoAdjunto[]> {
  const respirar = crearRespiro();
  const archivos: ArchivoAdjunto[] = [];
  for (const ruta of await rutasEnUso(db)) {
    archivos.push({ id: idDeAdjunto(clave, basename(ruta)), ruta, enDisco: existsSync(ruta) });
    await respirar();
  }
  return archivos;
}

// --- Up ------------------------------------------------------------------------------------------

/**
 * What the copy in that file shows, so that the service can let go of the attachments that no copy shows any more. Gives
 * the list's number, which goes with the copy. Without one the service keeps them all.
 */
export async function anunciarAdjuntos(
  config: Config,
  imagen: Base,
  clave: Buffer,
): Promise<number | undefined> {
  // Files missing from this disk are announced too: the copy shows them, and the service may hold
  // the only ones left.
  const ids = (await archivosAdjuntos(imagen, clave)).map(({ id }) => id);
  try {
    const { ok, cuerpo } = await llamarAlServicio(config, 'POST', '/api/v1/adjuntos/lista', { ids });
    return ok ? idDe(cuerpo.lista) : undefined;
  } catch {
    // If there is no connection, the copy will say so.
    return undefined;
  }
}

/** Sends those that the service lacks. A failure is noted, and the next pass asks again. */
export async function subirAdjuntos(db: Base, config: Config, clave: Buffer): Promise<void> {
  // Asked again after the waits, before each upload and each note. Once it says no, the pass ends
  // without writing anything to `db`.
  const vigente = vigilarBase(db);
  try {
    const archivos = (await archivosAdjuntos(db, clave)).filter((a) => a.enDisco);
    // A batch is uploaded in full before the next is asked about. The first failure leaves both
    // loops, and what was already sent won't be among the missing next time.
    for (let desde = 0; desde < archivos.length; desde += POR_CONSULTA) {
      for (const archivo of await losQueFaltan(config, archivos.slice(desde, desde + POR_CONSULTA))) {
        if (!vigente()) return;
        await subirUno(config, clave, archivo);
      }
    }
    // Reached only when every batch went through, so the date means a complete pass. It also
    // clears the error of an earlier one.
    if (vigente()) guardarNube(db, { adjuntosUltima: new Date().toISOString(), adjuntosError: null });
  } catch (error) {
    registro.info(`No se pudieron subir las fotos y documentos: ${mensajeDe(error)}`);
    // `guardarNube` merges, so the date of the last complete pass stays beside the error.
    if (vigente()) guardarNube(db, { adjuntosError: mensajeDe(error) });
  }
}

async function losQueFaltan(config: Config, tanda: readonly ArchivoAdjunto[]): Promise<ArchivoAdjunto[]> {
  const ids = tanda.map(({ id }) => id);
  const respuesta = await enviarJson(config, '/api/v1/adjuntos/faltan', { ...identidad(config), ids }, 30);
  // `exigirExito` discards the body, which is still needed when all went well. Here it always
  // throws, so what follows sees only successful answers.
  if (!respuesta.ok) await exigirExito(respuesta);
  const { faltan } = campos(await respuesta.json().catch(() => undefined));
  if (!Array.isArray(faltan)) throw new Error('El servicio no dijo qué archivos le faltan');
  const pedidos = new Set(faltan);
  // Filtering our own batch, instead of using the answer's ids, ignores any id that wasn't asked
  // about and keeps each one's path.
  return tanda.filter(({ id }) => pedidos.has(id));
}

async function subirUno(config: Config, clave: Buffer, { id, ruta }: ArchivoAdjunto): Promise<void> {
  // The id is sealed in as well as being the address, so a blob served under another id won't
  // open. The whole file is in memory, which gives its length beforehand and lets `leer` hand it
  // over again for another address.
  const blob = cifrarAdjunto(clave, id, await readFile(ruta));
  const bytes = { metodo: 'PUT', largo: blob.length, leer: () => blob } as const;
  const respuesta = await enviarBytes(config, `/api/v1/adjuntos/${id}`, bytes, SEGUNDOS_POR_ARCHIVO);
  await exigirExito(respuesta).catch((error) => {
    // A full store gets a sentence of its own, since `subirAdjuntos` keeps the message as
    // `adjuntosError`.
    throw respuesta.status === 507
      ? new Error('No queda espacio en internet para más fotos y documentos')
      : error;
  });
}

// --- Down ----------------------------------------------------------------------------------------

/** Fetches what a recovery has left to fetch, if anything. It never fails. */
export const completarAdjuntos = deAUna(async (db) => {
  try {
    const config = configServicio(db);
    const clave = claveGuardada(db);
    const { buscador } = leerNube(db);
    // Without a finder no recovery is pending, and this ends before listing any files.
    if (!config || !clave || !buscador) return;
    const vigente = vigilarBase(db);
    const { faltan } = await bajarAdjuntos(db, config, clave, buscador);
    // The finder is dropped only when nothing is missing. With a single file left it stays, and
    // the next call tries again.
    if (faltan === 0 && vigente()) guardarNube(db, { buscador: null });
  } catch (error) {
    // A base closed halfway makes the calls above fail too, and that isn't worth an error in the
    // log.
    if (db.open) registro.error('No se pudieron recuperar las fotos y documentos', error);
  }
});

export async function bajarAdjuntos(
  db: Base,
  config: Config,
  clave: Buffer,
  buscador: string,
): Promise<{ bajados: number; faltan: number }> {
  // What an earlier call fetched is on disk by now, so a repeated call asks only for the rest.
  const ausentes = (await archivosAdjuntos(db, clave)).filter((a) => !a.enDisco);
  let bajados = 0;
  for (const { id, ruta } of ausentes) {
    if (!db.open) break;
    try {
      const respuesta = await bajar(config, `/api/v1/adjuntos/${id}`, buscador, SEGUNDOS_POR_ARCHIVO);
      if (!respuesta.ok) await exigirExito(respuesta);
      // Opening comes before writing: a damaged or swapped blob throws while the argument is
      // computed, and no file is put in place.
      await reponerArchivo(ruta, descifrarAdjunto(clave, id, Buffer.from(await respuesta.arrayBuffer())));
      bajados++;
    } catch {
      // It counts as missing, and the others may still come.
    }
  }
  // Those not tried count as well: of 10 absent, with the base closed after 4 arrived, 6 are
  // missing.
  const faltan = ausentes.length - bajados;
  if (ausentes.length > 0) {
    registro.info(`Fotos y documentos recuperados: ${bajados}${faltan > 0 ? ` (faltaron ${faltan})` : ''}`);
  }
  return { bajados, faltan };
}
