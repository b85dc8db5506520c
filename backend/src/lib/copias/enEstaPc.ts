/** Whole copies of the database, in a folder of this PC or on a pendrive. */
import { existsSync, readFileSync } from 'node:fs';
import { mkdir, open, readdir, rename, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join } from 'node:path';
import { dentroDe, fechaLocalISO, normalizarEspacios } from '#shared/formato.ts';
import type { Config } from '../../config.ts';
import { copiarAparte, revisar, sinDanos } from '../../db/aparte.ts';
import type { Base } from '../../db/conexion.ts';
import { borrarBases, type Guardada, rutaParcial, sobrantes } from '../../db/copias.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { leerComercio } from '../nucleo/comercio.ts';
import { datosApartados, estaDanada, notarDano } from '../nucleo/danos.ts';
import { deAUnaPor } from '../nucleo/deAUna.ts';
import { campos, textoONulo } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { escribirEntero } from '../nucleo/escribirEntero.ts';
import { programarPeriodico } from '../nucleo/periodico.ts';
import { registro } from '../nucleo/registro.ts';
import { aunRestaurando } from '../nucleo/restaurando.ts';
import { filaDeCopias, terminarCopias } from './fila.ts';
import { enUnDisco, hacerLugar, SinLugar } from './lugar.ts';

export const MOTIVOS = ['diaria', 'cierre', 'manual', 'antes-de-restaurar'] as const;

export type Motivo = (typeof MOTIVOS)[number];

const CONSERVAR: Readonly<Record<Motivo, number>> = {
  diaria: 14,
  cierre: 10,
  manual: 10,
  'antes-de-restaurar': 5,
};

const PREFIJO = 'tvl-';
const LISTADAS = 100;
const DIAS_PARA_ATRASARSE = 2;

export const COPIA_DANADA = 'La copia quedó dañada';

export interface Copia {
  archivo: string;
  motivo: Motivo | 'actualizacion';
  fecha: string;
  bytes: number;
  /** The backup folder, or the program's own, which has the copies made before an update. */
  carpeta: 'copias' | 'programa';
}

// --- How things stand ----------------------------------------------------------------------------

export type EstadoCopias = Awaited<ReturnType<typeof estadoCopias>>;

export async function estadoCopias(db: Base, config: Pick<Config, 'carpetaCopias'>) {
  const { carpeta, ultima, ultimoError } = leerNotas(db);
  return {
    carpeta: carpetaCopias(db),
    porDefecto: carpeta === null,
    ultima,
    ultimoError,
    atrasada: ultimoError !== null || ultima === null || diasDesde(ultima) >= DIAS_PARA_ATRASARSE,
    copias: await listarCopias(db, config),
  };
}

export function diasDesde(instante: string, ahora = new Date()): number {
  return Math.floor((ahora.getTime() - Date.parse(instante)) / 86_400_000);
}

export async function listarCopias(db: Base, config: Pick<Config, 'carpetaCopias'>): Promise<Copia[]> {
  const propias = await copiasEn(carpetaCopias(db), 'copias');
  const delPrograma = await copiasEn(config.carpetaCopias, 'programa');
  return [...propias.filter((c) => c.motivo !== 'actualizacion'), ...delPrograma]
    .sort((a, b) => b.fecha.localeCompare(a.fecha))
    .slice(0, LISTADAS);
}

/** None in a folder that can't be read. */
export async function copiasEn(carpeta: string, cual: Copia['carpeta']): Promise<Copia[]> {
  const nombres = await readdir(carpeta).catch(() => []);
  const copias = await Promise.all(nombres.map((archivo) => hallarCopia(carpeta, archivo, cual)));
  return copias.filter((copia) => copia !== undefined);
}

/** undefined for what isn't there, and for anybody else's file. */
export async function hallarCopia(
  carpeta: string,
  archivo: string,
  cual: Copia['carpeta'],
): Promise<Copia | undefined> {
  const motivo = motivoDe(archivo);
  if (!motivo || !archivo.endsWith('.db')) return undefined;
  const datos = await stat(join(carpeta, archivo)).catch(() => undefined);
  if (!datos?.isFile()) return undefined;
  return { archivo, motivo, fecha: datos.mtime.toISOString(), bytes: datos.size, carpeta: cual };
}

function motivoDe(archivo: string): Copia['motivo'] | undefined {
  if (archivo.startsWith('antes-de-actualizar-')) return 'actualizacion';
  return MOTIVOS.find((motivo) => archivo.startsWith(`${PREFIJO}${motivo} `));
}

// --- Where they go -------------------------------------------------------------------------------

export function carpetaCopias(db: Base): string {
  return leerNotas(db).carpeta ?? carpetaPorDefecto(db);
}

export function carpetaPorDefecto(db: Base): string {
  const { anterior, actual } = deTodosLosComercios();
  const comercio = comoCarpeta(leerComercio(db)?.nombre ?? '');
  return existsSync(join(anterior, comercio)) ? join(anterior, comercio) : join(actual, comercio);
}

/** Each business has a folder of its name in it. */
export function deTodosLosComercios() {
  const documentos = process.env.TVL_DOCUMENTOS || join(homedir(), 'Documents');
  return {
    anterior: join(documentos, 'Tvl - Copias de seguridad'),
    actual: join(documentos, 'Torvelo - Copias de seguridad'),
  };
}

function comoCarpeta(comercio: string): string {
  const nombre = normalizarEspacios(comercio.replace(/[\\/:*?"<>|]+/g, ' '));
  // ".." would lead out of the folder.
  if (/^[. ]*$/.test(nombre)) return 'Mi comercio';
  // There Node would make "Pérez Hnos." with its dot, and SQLite look for it without.
  return process.platform === 'win32' ? nombre.replace(/[. ]+$/, '') : nombre;
}

/** null or an empty text goes back to the usual folder. The copies made so far stay where they are. */
export async function cambiarCarpeta(db: Base, elegida: unknown): Promise<void> {
  const carpeta = elegida === null || elegida === '' ? null : await prepararCarpeta(elegida);
  guardarNotas(db, { carpeta, ultimoError: null });
}

async function prepararCarpeta(elegida: unknown): Promise<string> {
  const carpeta = textoONulo(elegida)?.trim();
  if (!carpeta || carpeta.length > 400) throw new ErrorUsuario('Elegí una carpeta.');
  const noSirve = new ErrorUsuario(
    'No se puede guardar en esa carpeta.',
    'Elegí otra, por ejemplo una dentro de Documentos o un pendrive.',
  );
  // Half a path would be another folder wherever the program is started from.
  if (!isAbsolute(carpeta)) throw noSirve;
  await mkdir(carpeta, { recursive: true }).catch(() => {
    throw noSirve;
  });
  return carpeta;
}

// --- Making one ----------------------------------------------------------------------------------

/** Whoever asks for a copy that is running or waiting for the same reason gets that one. */
export const hacerCopia = deAUnaPor((db, motivo: Motivo) => filaDeCopias.pedir(db, () => copiar(db, motivo)));

/** For the copies that nobody waits for. A failure stays in sight as the state's `ultimoError`. */
export async function intentarCopia(db: Base, motivo: Motivo): Promise<void> {
  await hacerCopia(db, motivo).catch(() => {});
}

const porRestaurar = new WeakMap<Base, string>();

/**
 * Gives a restore its turn, and the way to make its guard copy in it. From now until it ends no rotation takes the
 * `elegida` away.
 */
export async function turnoDeRestaurar(
  db: Base,
  elegida: string,
  restaurar: (resguardar: () => Promise<Copia>) => Promise<void>,
): Promise<void> {
  porRestaurar.set(db, elegida);
  try {
    await filaDeCopias.pedir(db, () => restaurar(() => copiar(db, 'antes-de-restaurar')));
  } finally {
    porRestaurar.delete(db);
  }
}

async function copiar(db: Base, motivo: Motivo): Promise<Copia> {
  const carpeta = carpetaCopias(db);
  try {
    await mkdir(carpeta, { recursive: true });
    await borrarParciales(carpeta);
    await lugarParaCopias(db, carpeta, 1);
    const copia = await escribir(db, carpeta, motivo);
    await rotar(carpeta, motivo, copia.archivo, porRestaurar.get(db));
    anotarResultado(db, { ultima: new Date().toISOString(), ultimoError: null });
    recordarCarpeta(db, carpeta);
    return copia;
  } catch (error) {
    const ultimoError = await explicar(error, carpeta);
    anotarResultado(db, { ultimoError });
    registro.error('Falló una copia de seguridad', error);
    throw new ErrorUsuario(ultimoError);
  }
}

/** For files that together are `veces` as large as the database. Where there is none, it throws `SinLugar`. */
export async function lugarParaCopias(db: Base, carpeta: string, veces: number): Promise<void> {
  const lasCopias = carpetaCopias(db);
  await hacerLugar(db, carpeta, veces, {
    copias: (await enUnDisco(lasCopias, carpeta)) ? await conSuRuta(lasCopias, 'copias') : [],
    delPrograma: await conSuRuta(join(dirname(db.name), 'copias'), 'programa'),
    enUso: porRestaurar.get(db),
  });
}

const conSuRuta = async (carpeta: string, cual: Copia['carpeta']) =>
  (await copiasEn(carpeta, cual)).map((copia) => ({ ...copia, ruta: join(carpeta, copia.archivo) }));

/** It takes a backup's name only once it is whole and checked. */
async function escribir(db: Base, carpeta: string, motivo: Motivo): Promise<Copia> {
  const inicio = new Date();
  const parcial = rutaParcial(carpeta, PREFIJO + motivo);
  try {
    const sana = await copiarAparte(db.name, parcial);
    if (!sana && !(await revisar(db.name))) notarDano(db);
    // The faithful copy of a damaged database must not bar the restore that it needs.
    if (!sana && !(motivo === 'antes-de-restaurar' && estaDanada(db))) throw new Error(COPIA_DANADA);
    const archivo = await nombreLibre(carpeta, motivo, inicio);
    await rename(parcial, join(carpeta, archivo));
    await asentar(carpeta);
    const copia = await hallarCopia(carpeta, archivo, 'copias');
    if (!copia) throw new Error('La copia ya no está');
    return copia;
  } finally {
    await borrarBases(parcial);
  }
}

/** What a power cut left. */
function borrarParciales(carpeta: string): Promise<void> {
  return borrarBases(...MOTIVOS.map((motivo) => rutaParcial(carpeta, PREFIJO + motivo)));
}

async function nombreLibre(carpeta: string, motivo: Motivo, inicio: Date): Promise<string> {
  const ocupados = new Set(await readdir(carpeta));
  for (let instante = inicio.getTime(); ; instante += 1000) {
    const archivo = `${PREFIJO}${motivo} ${sello(new Date(instante))}.db`;
    if (!ocupados.has(archivo)) return archivo;
  }
}

/** Local time as 2026-03-31 09.15.02. */
function sello(fecha: Date): string {
  const hora = [fecha.getHours(), fecha.getMinutes(), fecha.getSeconds()];
  return `${fechaLocalISO(fecha)} ${hora.map((n) => String(n).padStart(2, '0')).join('.')}`;
}

/** Makes the new name outlive a power cut, or the pulling of the pendrive. */
async function asentar(carpeta: string): Promise<void> {
  try {
    const abierta = await open(carpeta);
    await abierta.sync().finally(() => abierta.close());
  } catch {
    // Windows has no such thing for a folder.
  }
}

async function rotar(carpeta: string, motivo: Motivo, recien: string, enUso?: string): Promise<void> {
  const copias: Guardada[] = (await copiasEn(carpeta, 'copias'))
    .filter((copia) => copia.motivo === motivo)
    .map(({ archivo, fecha }) => ({ ruta: join(carpeta, archivo), modificada: Date.parse(fecha) }));
  const viejas = sobrantes(copias, CONSERVAR[motivo], join(carpeta, recien));
  await borrarBases(...viejas.filter((ruta) => ruta !== enUso));
}

/** The system's words for a folder that can't be used, and SQLite's. */
const DE_LA_CARPETA = /^(EACCES|EPERM|ENOENT|EROFS|SQLITE_(CANTOPEN|PERM|READONLY).*)$/;

async function explicar(error: unknown, carpeta: string): Promise<string> {
  if (error instanceof SinLugar) return error.message;
  const existe = (await stat(carpeta).catch(() => undefined))?.isDirectory();
  return !existe || DE_LA_CARPETA.test(String(campos(error).code))
    ? 'No se pudo guardar en la carpeta de copias. Revisá que exista (si es un pendrive, que esté conectado) o elegí otra.'
    : 'No se pudo hacer la copia de seguridad.';
}

// --- Every day -----------------------------------------------------------------------------------

/** The stop waits for the copies of any reason, also where there is no timer, and for whoever still reads the file. */
export function programarCopias(db: Base, config: Config): () => Promise<void> {
  const horario = { nombre: 'la copia diaria', primeraMs: 20_000, cadaMs: 3_600_000 };
  const conReloj = !config.sinCopiasAutomaticas && !leerAjuste(db, 'base_de_ejemplo');
  const corte = new AbortController();
  const busqueda = conReloj ? buscarDanos(db, corte.signal).catch(() => {}) : undefined;
  const detener = conReloj ? programarPeriodico(db, horario, () => copiaDiariaSiFalta(db)) : undefined;
  return async () => {
    detener?.();
    corte.abort();
    await busqueda;
    await terminarCopias(db);
  };
}

/** Better at the start than in the middle of a sale. */
async function buscarDanos(db: Base, senal: AbortSignal): Promise<void> {
  // Twice, since a moment's trouble with the file is no damage.
  if (!(await sinDanos(db.name, senal)) && !(await sinDanos(db.name, senal)) && db.open) notarDano(db);
}

/** It goes by the files: one that was deleted, or left on another pendrive, is made again. It never fails. */
export async function copiaDiariaSiFalta(db: Base): Promise<void> {
  const deHoy = `${PREFIJO}diaria ${dentroDe(0)}`;
  // Looking takes its turn too, so that a stop waits for the copy that comes of it.
  await filaDeCopias
    .pedir(db, async () => {
      // There is nothing in it to copy.
      if (datosApartados(db)) return;
      const carpeta = carpetaCopias(db);
      await borrarParciales(carpeta);
      const copias = await copiasEn(carpeta, 'copias');
      if (!copias.some(({ archivo }) => archivo.startsWith(deHoy))) await copiar(db, 'diaria');
    })
    .catch(() => {});
}

// --- What is remembered --------------------------------------------------------------------------

export const AJUSTE_COPIAS = 'copias_auto';

type Notas = ReturnType<typeof leerNotas>;

function leerNotas(db: Base) {
  const { carpeta, ultima, ultimoError } = campos(leerAjuste(db, AJUSTE_COPIAS));
  return {
    carpeta: textoONulo(carpeta) || null,
    ultima: textoONulo(ultima),
    ultimoError: textoONulo(ultimoError),
  };
}

function guardarNotas(db: Base, cambios: Partial<Notas>): void {
  guardarAjuste(db, AJUSTE_COPIAS, { ...leerNotas(db), ...cambios });
}

/** A database that is full or damaged may not take the note. The copy is as good, or as failed, without it. */
function anotarResultado(db: Base, resultado: Partial<Notas>): void {
  try {
    aunRestaurando(() => guardarNotas(db, resultado));
  } catch (error) {
    registro.error('No se pudo anotar cómo salió la copia', error);
  }
}

/** Beside the database, which may one day not be able to tell. */
const notaDeCarpeta = (archivoBase: string) => join(dirname(archivoBase), 'carpeta-de-copias.txt');

function recordarCarpeta(db: Base, carpeta: string): void {
  if (carpetaRecordada(db.name) === carpeta) return;
  try {
    escribirEntero(notaDeCarpeta(db.name), carpeta);
  } catch (error) {
    registro.error('No se pudo anotar dónde están las copias', error);
  }
}

/** Where the last copy went. undefined for a PC that never made any. */
export function carpetaRecordada(archivoBase: string): string | undefined {
  try {
    return readFileSync(notaDeCarpeta(archivoBase), 'utf8') || undefined;
  } catch {
    return undefined;
  }
}
