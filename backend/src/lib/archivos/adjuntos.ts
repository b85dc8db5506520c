import { createHash, createHmac, randomUUID, timingSafeEqual } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import {
  ENTIDADES_CON_ADJUNTOS,
  type EntidadConAdjuntos,
  MAXIMO,
  MUY_GRANDE,
  TIPOS,
} from '#shared/adjuntos.ts';
import { texto } from '#shared/formato.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, fila, filas, type Sql, sql, transaccion } from '../../db/sql.ts';
import { type Adaptador, adaptadorTabla, leerFila, registrar } from '../nucleo/auditoria.ts';
import { idDe } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { enTandas } from '../nucleo/respiro.ts';

const MAXIMO_LOGO = 400_000;
const MINIATURA = { tipo: 'image/jpeg', extension: 'min.jpg' } as const;
const UNA_HORA = 3_600_000;
const VIGENCIA_MS = 12 * UNA_HORA;

let carpeta: string;
let secreto: string;

/** Where the files are and what signs their links. Of several services in one process, the last one's hold. */
export function configurarAdjuntos(carpetaAdjuntos: string, secretoInstalacion: string): void {
  carpeta = carpetaAdjuntos;
  secreto = secretoInstalacion;
}

export interface Adjunto {
  id: number;
  nombre: string;
  tipo: string;
  tamano: number;
  esImagen: boolean;
  principal: boolean;
  url: string;
  /** null for what is no image. */
  miniatura: string | null;
  creado: string;
}

interface FilaAdjunto {
  id: number;
  entidad: EntidadConAdjuntos;
  entidad_id: number;
  nombre: string;
  tipo: string;
  tamano: number;
  huella: string;
  extension: string;
  tiene_miniatura: number;
  principal: number;
  activo: number;
  creado: string;
}

// --- Undo ----------------------------------------------------------------------------------------

const FILA = adaptadorTabla({
  nombreVisible: 'el archivo',
  tabla: 'adjuntos',
  columnas: ['principal', 'activo'],
  columnaActivo: 'activo',
});

export const ENTIDAD_ADJUNTO: Adaptador = {
  ...FILA,
  escribir(db, id, estado, existe) {
    FILA.escribir(db, id, estado, existe);
    const preferida = estado.principal === 1 ? id : idDe(estado.principal_anterior);
    acomodarPrincipal(db, adjuntoPorId(db, id), preferida);
  },
};

// --- Reading -------------------------------------------------------------------------------------

/** The kind that a request names. */
export function entidadDe(valor: unknown): EntidadConAdjuntos {
  if (!esClaveDe(ENTIDADES_CON_ADJUNTOS, valor)) {
    throw new ErrorUsuario('No se pueden adjuntar archivos acá.');
  }
  return valor;
}

/** What an attachment belongs to, also once it was removed. */
export function entidadDelAdjunto(db: Base, id: number): EntidadConAdjuntos {
  const entidad = dato<EntidadConAdjuntos>(db, sql`SELECT entidad FROM adjuntos WHERE id = ${id}`);
  if (!entidad) throw new ErrorUsuario('No encontramos ese archivo.', undefined, 404);
  return entidad;
}

export function listarAdjuntos(db: Base, entidad: EntidadConAdjuntos, entidadId: number): Adjunto[] {
  return filas<FilaAdjunto>(
    db,
    sql`SELECT * FROM adjuntos WHERE entidad = ${entidad} AND entidad_id = ${entidadId} AND activo = 1
        ORDER BY principal DESC, id`,
  ).map(aAdjunto);
}

/**
 * For the query of a list: the id of each row's principal photo, or NULL. `urlAdjunto` makes its link.
 * sql`SELECT p.nombre, ${fotoPrincipal('producto', sql`p.id`)} AS foto_id FROM productos p`
 */
export function fotoPrincipal(entidad: EntidadConAdjuntos, entidadId: Sql | number): Sql {
  return sql`(SELECT foto.id FROM adjuntos foto
              WHERE foto.entidad = ${entidad} AND foto.entidad_id = ${entidadId}
                AND foto.activo = 1 AND foto.principal = 1
              ORDER BY foto.id LIMIT 1)`;
}

/** The file to send, also of a removed attachment: its links live on until they expire. */
export function archivoAdjunto(
  db: Base,
  id: number,
  miniatura: boolean,
): { ruta: string; tipo: string; nombre: string } {
  const { huella, extension, tipo, nombre, tiene_miniatura } = adjuntoPorId(db, id);
  return miniatura && tiene_miniatura === 1
    ? { ruta: rutaArchivoAdjunto(huella, MINIATURA.extension), tipo: MINIATURA.tipo, nombre }
    : { ruta: rutaArchivoAdjunto(huella, extension), tipo, nombre };
}

/** As a data URL: the welcome screen and the tickets carry it inside. */
export function logoComercio(db: Base): string | null {
  const logo = fila<FilaAdjunto>(
    db,
    sql`SELECT * FROM adjuntos WHERE entidad = 'comercio' AND activo = 1 AND principal = 1
        ORDER BY id DESC LIMIT 1`,
  );
  if (!logo) return null;
  const miniatura = rutaArchivoAdjunto(logo.huella, MINIATURA.extension);
  return logo.tiene_miniatura === 1 && existsSync(miniatura)
    ? comoDataUrl(miniatura, MINIATURA.tipo)
    : comoDataUrl(rutaArchivoAdjunto(logo.huella, logo.extension), logo.tipo);
}

function comoDataUrl(ruta: string, tipo: string): string | null {
  try {
    if (statSync(ruta).size > MAXIMO_LOGO) return null;
    return `data:${tipo};base64,${readFileSync(ruta, 'base64')}`;
  } catch {
    // Nobody is kept from signing in, or from a ticket, because a picture can't be read.
    return null;
  }
}

function adjuntoPorId(db: Base, id: number): FilaAdjunto {
  const adjunto = fila<FilaAdjunto>(db, sql`SELECT * FROM adjuntos WHERE id = ${id}`);
  if (!adjunto) throw noEncontrado('ese archivo');
  return adjunto;
}

function aAdjunto(a: FilaAdjunto): Adjunto {
  const conMiniatura = a.tiene_miniatura === 1;
  return {
    id: a.id,
    nombre: a.nombre,
    tipo: a.tipo,
    tamano: a.tamano,
    esImagen: esImagen(a.tipo),
    principal: a.principal === 1,
    url: urlAdjunto(a.id),
    miniatura: conMiniatura || esImagen(a.tipo) ? urlAdjunto(a.id, conMiniatura) : null,
    creado: a.creado,
  };
}

const esImagen = (tipo: string) => tipo.startsWith('image/');

// --- Signed links --------------------------------------------------------------------------------

/**
 * A link that an image tag can load, for 12 to 13 hours. It asks nothing of the database, and
 * within an hour the text stays the same, so that the browser's cache serves.
 */
export function urlAdjunto(id: number, miniatura = false): string {
  const vence = Math.ceil((Date.now() + VIGENCIA_MS) / UNA_HORA) * UNA_HORA;
  return `/api/adjuntos/${id}/archivo?${miniatura ? 'm=1&' : ''}v=${vence}&f=${firma(id, miniatura, vence)}`;
}

export function verificarUrl(id: number, miniatura: boolean, vence: number, firmada: string): boolean {
  if (!Number.isFinite(vence) || vence < Date.now()) return false;
  const esperada = Buffer.from(firma(id, miniatura, vence));
  const recibida = Buffer.from(firmada);
  return esperada.length === recibida.length && timingSafeEqual(esperada, recibida);
}

function firma(id: number, miniatura: boolean, vence: number): string {
  return createHmac('sha256', secreto)
    .update(`${id}:${miniatura ? 1 : 0}:${vence}`)
    .digest('base64url');
}

// --- Changes -------------------------------------------------------------------------------------

/** An upload as it comes from outside. */
export interface Subida {
  entidad: unknown;
  entidadId: unknown;
  nombre: unknown;
  tipo: unknown;
  datos: Uint8Array;
  /** The service makes none itself. */
  miniatura?: Uint8Array | null;
}

/** For small files, also inside a transaction: it waits for the disk. */
export function guardarAdjunto(db: Base, subida: Subida, usuarioId: number): Adjunto {
  const nuevo = revisar(subida);
  for (const archivo of nuevo.archivos) escribir(archivo);
  return anotar(db, nuevo, usuarioId);
}

/** The same for files of any size: the till goes on while the disk works. */
export async function subirAdjunto(db: Base, subida: Subida, usuarioId: number): Promise<Adjunto> {
  const nuevo = revisar(subida);
  for (const archivo of nuevo.archivos) await escribirSinFrenar(archivo);
  return anotar(db, nuevo, usuarioId);
}

export function hacerPrincipal(db: Base, id: number, usuarioId: number): void {
  transaccion(db, () => {
    const adjunto = adjuntoActivo(db, id);
    if (!esImagen(adjunto.tipo)) throw new ErrorUsuario('Sólo una foto puede ser la principal.');
    const anterior = dato<number>(db, sql`SELECT ${fotoPrincipal(adjunto.entidad, adjunto.entidad_id)}`);
    // An undo gives the place back to the photo that had it.
    const antes = { ...leerFila(db, 'adjunto', id), principal_anterior: anterior };
    acomodarPrincipal(db, adjunto, id);
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'adjunto',
      entidadId: id,
      descripcion: `Eligió ${adjunto.nombre} como foto principal`,
      antes,
      despues: leerFila(db, 'adjunto', id),
    });
  });
}

/** The file itself stays: other attachments, and an undo, may need it. */
export function quitarAdjunto(db: Base, id: number, usuarioId: number): void {
  transaccion(db, () => {
    const adjunto = adjuntoActivo(db, id);
    const antes = leerFila(db, 'adjunto', id);
    ejecutar(db, sql`UPDATE adjuntos SET activo = 0, principal = 0 WHERE id = ${id}`);
    acomodarPrincipal(db, adjunto);
    registrar(db, {
      usuarioId,
      accion: 'borrar',
      entidad: 'adjunto',
      entidadId: id,
      descripcion: `Quitó ${adjunto.nombre}`,
      antes,
      despues: leerFila(db, 'adjunto', id),
    });
  });
}

function adjuntoActivo(db: Base, id: number): FilaAdjunto {
  const adjunto = adjuntoPorId(db, id);
  if (adjunto.activo !== 1) throw noEncontrado('ese archivo');
  return adjunto;
}

/**
 * Leaves one principal among the images that an entity has: the preferred one, else the one that was,
 * else the oldest.
 */
function acomodarPrincipal(db: Base, { entidad, entidad_id }: FilaAdjunto, preferida = Number.NaN): void {
  const suyos = sql`entidad = ${entidad} AND entidad_id = ${entidad_id} AND activo = 1`;
  const elegida = dato<number>(
    db,
    sql`SELECT id FROM adjuntos WHERE ${suyos} AND tipo LIKE 'image/%'
        ORDER BY id = ${preferida} DESC, principal DESC, id LIMIT 1`,
  );
  if (elegida) ejecutar(db, sql`UPDATE adjuntos SET principal = (id = ${elegida}) WHERE ${suyos}`);
}

type Revisada = ReturnType<typeof revisar>;

function revisar({ entidad, entidadId, nombre, tipo, datos, miniatura }: Subida) {
  const deEntidad = entidadDe(entidad);
  const deId = idDe(entidadId);
  if (!(deId > 0)) throw new ErrorUsuario('Primero guardá los datos y después agregá los archivos.');
  if (!esClaveDe(TIPOS, tipo)) {
    throw new ErrorUsuario(
      'Ese tipo de archivo no se puede adjuntar.',
      'Podés adjuntar fotos, PDF, planillas de Excel, documentos de Word o texto.',
    );
  }
  if (datos.length === 0) throw new ErrorUsuario('El archivo está vacío.');
  if (datos.length > MAXIMO) throw new ErrorUsuario(...MUY_GRANDE);

  const extension = TIPOS[tipo];
  const huella = createHash('sha256').update(datos).digest('hex');
  const archivos: Archivo[] = [
    { ruta: rutaArchivoAdjunto(huella, extension), datos, entero: (tamano) => tamano === datos.length },
  ];
  const conMiniatura = miniatura != null && miniatura.length > 0 && esImagen(tipo);
  if (conMiniatura) {
    // Two screens may draw the same photo small with different bytes; the first one stays.
    const ruta = rutaArchivoAdjunto(huella, MINIATURA.extension);
    archivos.push({ ruta, datos: miniatura, entero: (tamano) => tamano > 0 });
  }
  return {
    entidad: deEntidad,
    entidadId: deId,
    nombre: limpiarNombre(nombre) || `archivo.${extension}`,
    tipo,
    tamano: datos.length,
    huella,
    extension,
    conMiniatura,
    archivos,
  };
}

const limpiarNombre = (nombre: unknown) =>
  texto(nombre)
    .replace(/[\\/:*?"<>|]+/g, ' ')
    .trim()
    .slice(0, 120);

function anotar(db: Base, nuevo: Revisada, usuarioId: number): Adjunto {
  const { entidad, entidadId, nombre, tipo } = nuevo;
  return transaccion(db, () => {
    const principal = esImagen(tipo) && !dato(db, sql`SELECT ${fotoPrincipal(entidad, entidadId)}`);
    const { id } = ejecutar(
      db,
      sql`INSERT INTO adjuntos
            (entidad, entidad_id, nombre, tipo, tamano, huella, extension, tiene_miniatura, principal,
             usuario_id, creado)
          VALUES
            (${entidad}, ${entidadId}, ${nombre}, ${tipo}, ${nuevo.tamano}, ${nuevo.huella},
             ${nuevo.extension}, ${nuevo.conMiniatura ? 1 : 0}, ${principal ? 1 : 0},
             ${usuarioId}, ${new Date().toISOString()})`,
    );
    registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'adjunto',
      entidadId: id,
      descripcion: `Adjuntó ${nombre}`,
      // Which photo is the principal one changes with the others, and is nothing against an undo.
      despues: { activo: 1 },
    });
    return aAdjunto(adjuntoPorId(db, id));
  });
}

// --- Files ---------------------------------------------------------------------------------------

/** Files are named by their content, so that equal ones are stored once. A thumbnail's extension is "min.jpg". */
export function rutaArchivoAdjunto(huella: string, extension: string): string {
  return join(carpeta, huella.slice(0, 2), `${huella}.${extension}`);
}

/** The files of the attachments in use, thumbnails too, each once. */
export async function rutasEnUso(db: Base): Promise<Set<string>> {
  const rutas = new Set<string>();
  for await (const tanda of enTandas(
    columna<number>(db, sql`SELECT id FROM adjuntos WHERE activo = 1 ORDER BY id`),
  )) {
    for (const a of filas<FilaAdjunto>(db, sql`SELECT * FROM adjuntos WHERE id IN ${conjunto(tanda)}`)) {
      rutas.add(rutaArchivoAdjunto(a.huella, a.extension));
      if (a.tiene_miniatura === 1) rutas.add(rutaArchivoAdjunto(a.huella, MINIATURA.extension));
    }
  }
  return rutas;
}

/** Puts back one of them that was missing. */
export function reponerArchivo(ruta: string, datos: Uint8Array): Promise<void> {
  return escribirSinFrenar({ ruta, datos, entero: (tamano) => tamano === datos.length });
}

interface Archivo {
  ruta: string;
  datos: Uint8Array;
  /** Whether a file of this size, found in its place, can be the one. */
  entero(tamano: number): boolean;
}

// Both write under another name first: a file cut short by a power failure would pass for the content
// that its name promises, and every later upload of it would trust that.

function escribir(archivo: Archivo): void {
  if (yaEsta(archivo)) return;
  const provisorio = nombreProvisorio(archivo);
  try {
    writeFileSync(provisorio, archivo.datos, { flush: true });
    renameSync(provisorio, archivo.ruta);
  } finally {
    rmSync(provisorio, { force: true });
  }
}

async function escribirSinFrenar(archivo: Archivo): Promise<void> {
  if (yaEsta(archivo)) return;
  const provisorio = nombreProvisorio(archivo);
  try {
    await writeFile(provisorio, archivo.datos, { flush: true });
    // An equal upload may have come first, and Windows doesn't replace a file that somebody is reading.
    if (!yaEsta(archivo)) renameSync(provisorio, archivo.ruta);
  } finally {
    rmSync(provisorio, { force: true });
  }
}

function yaEsta({ ruta, entero }: Archivo): boolean {
  const archivo = statSync(ruta, { throwIfNoEntry: false });
  return archivo !== undefined && entero(archivo.size);
}

function nombreProvisorio({ ruta }: Archivo): string {
  mkdirSync(dirname(ruta), { recursive: true });
  return `${ruta}.${randomUUID()}`;
}
