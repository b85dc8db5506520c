/** Reports of a problem, for the system's maker. They say what failed, and nothing of whose PC it is. */
import { arch, platform, release } from 'node:os';
import { normalizarEspacios } from '#shared/formato.ts';
import type { Config } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { guardarAjuste, leerAjuste } from '../nucleo/ajustes.ts';
import { deAUna } from '../nucleo/deAUna.ts';
import { type Campos, listaDe, textoONulo } from '../nucleo/entrada.ts';
import { mensajeDe } from '../nucleo/errores.ts';
import { vigilarBase } from '../nucleo/restaurando.ts';
import { leerRubro } from '../nucleo/rubro.ts';
import {
  configServicio,
  descartar,
  enviarJson,
  identidad,
  servicioDisponible,
} from '../nucleo/servicioEnLinea.ts';

/**
 * The queue is a setting in the database, so it outlives the process. Under another name, the
 * reports already waiting would no longer be found.
 */
export const AJUSTE_PENDIENTES = 'reportes_pendientes';
/**
 * Applied when one is added: the 21st pushes out the oldest.
 */
const MAX_PENDIENTES = 20;

export interface Reporte {
  fecha: string;
  titulo: string;
  detalle: string;
}

export interface ReporteCreado {
  enviado: boolean;
  sinServicio: boolean;
}

/** `datos` is {titulo, detalle, pantalla}, from anybody. What can't be sent now waits. */
export async function crearReporte(db: Base, version: string, datos: Campos): Promise<ReporteCreado> {
  const reporte = armarReporte(db, version, datos);
  // Stored before any attempt to send, so that a failure or a power cut doesn't lose it.
  guardarAjuste(db, AJUSTE_PENDIENTES, [...pendientes(db), reporte].slice(-MAX_PENDIENTES));
  if (!servicioDisponible(db)) return { enviado: false, sinServicio: true };
  const vigente = vigilarBase(db);
  await enviarReportes(db);
  // The pass may have been under way already, with a list taken before this report was added, so
  // its end proves nothing. What counts is whether this report still waits, and that can only be
  // told while the database is the one watched from before the wait.
  return { enviado: vigente() && !pendientes(db).some(esElMismo(reporte)), sinServicio: false };
}

export function ultimoReporte(db: Base): Reporte | null {
  return pendientes(db).at(-1) ?? null;
}

/** Sends those that wait, the oldest first, until one doesn't go. Gives how many still wait. */
export const enviarReportes = deAUna(async (db) => {
  const config = configServicio(db);
  const vigente = vigilarBase(db);
  let esperan = pendientes(db);
  // The loop keeps walking the list as it was at the start, even though `esperan` is replaced
  // below. Reports added meanwhile wait for another pass.
  for (const reporte of esperan) {
    const despachado = config !== undefined && (await despachar(config, reporte));
    // Checked after each wait and before touching the queue, so that nothing is written to a
    // database that changed meanwhile.
    if (!vigente()) break;
    // Read again because a report may have come in during the wait; saving the older list would
    // erase it.
    esperan = pendientes(db);
    if (!despachado) break;
    // Takes out a single match, so a twin with the same date and title keeps its place. If the
    // report was pushed out meanwhile, the index is -1 and nothing is removed.
    const cual = esperan.findIndex(esElMismo(reporte));
    esperan = esperan.filter((_, i) => i !== cual);
    guardarAjuste(db, AJUSTE_PENDIENTES, esperan);
  }
  return esperan.length;
});

/** Whether the service is done with it: one that it refuses, it would refuse for ever. */
async function despachar(config: Config, { fecha, titulo, detalle }: Reporte): Promise<boolean> {
  const datos = {
    ...identidad(config),
    version: config.version,
    titulo,
    detalle: `${detalle}\n\nOcurrió: ${fecha}`,
  };
  // A call that fails counts as no answer, and the report stays for later.
  const respuesta = await enviarJson(config, '/api/v1/reportes', datos, 15).catch(() => undefined);
  if (!respuesta) return false;
  await descartar(respuesta);
  // A 400 ends the wait as a 200 does; a 503 leaves the report in the queue.
  return respuesta.status < 500;
}

function pendientes(db: Base): Reporte[] {
  return listaDe(leerAjuste(db, AJUSTE_PENDIENTES)).map(({ fecha, titulo, detalle }) => ({
    fecha: String(fecha),
    titulo: String(titulo),
    detalle: String(detalle),
  }));
}

/**
 * Reports have no id, so the moment they were made, to the millisecond, and the title stand for
 * one.
 */
const esElMismo = (a: Reporte) => (b: Reporte) => a.fecha === b.fecha && a.titulo === b.titulo;

// --- What a report says --------------------------------------------------------------------------

export function armarReporte(db: Base, version: string, datos: Campos): Reporte {
  const pantalla = textoONulo(datos.pantalla);
  const recientes = erroresInternos.slice(-ERRORES_REPORTADOS).flatMap(describir);
  const lineas = [
    `Versión: ${version}`,
    `Rubro: ${leerRubro(db) ?? '—'}`,
    `Windows: ${platform()} ${release()} ${arch()}`,
    ...(pantalla ? [`Pantalla: ${pantalla.slice(0, 80)}`] : []),
    '',
    'Lo que se vio:',
    textoONulo(datos.detalle)?.slice(0, 8000) ?? '(sin detalle)',
    '',
    'Errores internos recientes:',
    ...(recientes.length > 0 ? recientes : ['(ninguno)']),
  ];
  // Folders are covered before blanks are joined: a line break ends a folder's name, and without
  // it the cover would swallow the words of the next line.
  return {
    fecha: new Date().toISOString(),
    titulo: normalizarEspacios(taparCarpetas(textoONulo(datos.titulo) ?? '')).slice(0, 200) || 'Error',
    detalle: taparCarpetas(lineas.join('\n')),
  };
}

function describir({ fecha, ruta = '', mensaje, pila }: ErrorInterno): string[] {
  return [`- ${fecha} ${ruta}`, ...[mensaje, ...(pila?.split('\n') ?? [])].map((linea) => `  ${linea}`)];
}

// --- The service's own faults --------------------------------------------------------------------

const ERRORES_GUARDADOS = 10;
/**
 * After eleven faults, numbers 2 to 11 are kept and a report tells 7 to 11.
 */
const ERRORES_REPORTADOS = 5;

interface ErrorInterno {
  fecha: string;
  mensaje: string;
  pila: string | null;
  ruta: string | undefined;
}

/**
 * Held in memory for the whole process, whatever the database, and gone when it restarts.
 */
const erroresInternos: ErrorInterno[] = [];

/**
 * Message and stack are cleaned on the way in, but `ruta` is kept as given, so the caller has to
 * pass it through `limpiarRuta` first.
 */
export function anotarErrorInterno(error: unknown, ruta?: string): void {
  erroresInternos.push({
    fecha: new Date().toISOString(),
    mensaje: taparCarpetas(mensajeDe(error)).slice(0, 300),
    pila: limpiarPila(error instanceof Error ? error.stack : undefined),
    ruta,
  });
  if (erroresInternos.length > ERRORES_GUARDADOS) erroresInternos.shift();
}

/** Without what was searched for, and without the numbers of the shop's records. */
export function limpiarRuta(metodo: string, url: string): string {
  // `/caja/1/2?x=3` gives `/caja/:n/:n`: the lookahead leaves the slash for the next match. Digits
  // must fill a whole segment, so `/v1` stays.
  const [camino = ''] = url.split('?', 1);
  return `${metodo} ${camino.replace(/\/\d+(?=\/|$)/g, '/:n').slice(0, 120)}`;
}

export function limpiarPila(pila: string | undefined): string | null {
  return pila ? pila.split('\n', 14).map(sinCarpetas).join('\n') : null;
}

function sinCarpetas(linea: string): string {
  if (!/^\s*at /.test(linea))
    return linea.replace(/\(([^()]*)\)/g, (_, lugar) => `(${trasLaUltimaBarra(lugar)})`);
  // A folder's name may hold blanks and parentheses, but what comes before the path's first separator doesn't.
  const barra = linea.search(/[\\/]/);
  // Frames such as `Promise.all (index 0)` hold no path.
  if (barra < 0) return linea;
  // In `at new Caja (C:\Program Files (x86)\Tvl\caja.js:1:2)` the first separator follows `C:`, so
  // the path starts at the parenthesis before it and `(x86)` doesn't mislead. The tail brings its
  // own closing parenthesis.
  const inicio = Math.max(linea.lastIndexOf(' ', barra), linea.lastIndexOf('(', barra)) + 1;
  return linea.slice(0, inicio) + trasLaUltimaBarra(linea);
}

/**
 * With no separator both searches give -1, and the text comes back whole.
 */
function trasLaUltimaBarra(lugar: string): string {
  return lugar.slice(Math.max(lugar.lastIndexOf('/'), lugar.lastIndexOf('\\')) + 1);
}

const EN_WINDOWS = /([a-z]:[\\/]+(?:Users|Usuarios|Documents and Settings)[\\/]+)[^\\/\r\n"'()]+/gi;
/**
 * Unlike the pattern for Windows it minds capitals, so a route such as `/users/5` is left alone.
 */
const EN_OTROS = /(\/home\/|\/Users\/)[^\\/\r\n"'()]+/g;

/** A user's folder bears the person's name. */
export function taparCarpetas(texto: string): string {
  // Covering twice changes nothing, as `…` is replaced by itself. Noted faults rely on that, since
  // they are covered again within the report.
  return texto.replace(EN_WINDOWS, '$1…').replace(EN_OTROS, '$1…');
}
