import { isUtf8 } from 'node:buffer';
import { diaArgentino, texto } from '#shared/formato.ts';
import { MAXIMO_LECTURA_BYTES, MAXIMO_TEXTO_LECTURA, VERSION_ACEPTACION_LECTURA } from '#shared/lectura.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Config } from '../../config.ts';
import type { Base } from '../../db/conexion.ts';
import { transaccion } from '../../db/sql.ts';
import { guardarAjuste, leerAjuste, leerJson } from '../nucleo/ajustes.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { type Campos, campos } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { funcionesActivas } from '../nucleo/funciones.ts';
import { registro } from '../nucleo/registro.ts';
import {
  type Contestacion,
  configServicio,
  enviarJson,
  identidad,
  servicioDisponible,
  sinConexion,
} from '../nucleo/servicioEnLinea.ts';
import type { Usuario } from '../nucleo/usuarios.ts';
import { textoDeDocx } from './docx.ts';
import { type Fila, leerPlanilla } from './planilla/index.ts';

/** The reading assistant: photos and documents that the online service turns into data. */

// --- Its state -----------------------------------------------------------------------------------

export interface EstadoLectura {
  /** The business has the feature. */
  incluida: boolean;
  /** The owner accepted, in its present terms, that files are sent to be read. */
  activa: boolean;
  /** The owner had accepted older terms. */
  aceptarDeNuevo: boolean;
  /** What this installation read this month. */
  usoMes: { lecturas: number; renglones: number } | null;
  aceptada: { fecha: string; usuario: string } | null;
  servicio: boolean;
  /** The month's allowance as the service sent it, for the screens. */
  cupo: Campos | null;
  /** While the business moves in, its old lists are read on the house. */
  mudanza: Campos | null;
}

interface OpcionesEstado {
  /** Asks the service for the allowance first. */
  refrescar?: boolean;
  /** Whoever moves in sees the allowance before the assistant is on. */
  mudanza?: boolean;
}

export async function estadoLectura(
  db: Base,
  { refrescar = true, mudanza = false }: OpcionesEstado = {},
): Promise<EstadoLectura> {
  const incluida = funcionesActivas(db).has('lectura_facturas');
  if (refrescar && (mudanza || (incluida && leerAsistente(db).activa))) await refrescarCupo(db);

  const asistente = leerAsistente(db);
  const { activa, aceptadaEl, aceptadaPor } = asistente;
  const vigente = activaVigente(asistente);
  const cupo = cupoVigente(asistente.cupo);
  return {
    incluida,
    activa: vigente,
    aceptarDeNuevo: activa && !vigente,
    usoMes: asistente.uso,
    aceptada: aceptadaEl === null ? null : { fecha: aceptadaEl, usuario: aceptadaPor },
    servicio: servicioDisponible(db),
    cupo,
    mudanza: mudanzaVigente(cupo),
  };
}

/** Only the owner may let the shop's papers leave it. */
export function activarLectura(db: Base, activa: unknown, quien: Usuario): void {
  if (!quien.esDueno) throw new ErrorUsuario('Esto lo activa el dueño del comercio.', undefined, 403);
  const aceptacion = {
    activa: true,
    aceptadaEl: new Date().toISOString(),
    aceptadaPor: quien.nombre,
    version: VERSION_ACEPTACION_LECTURA,
  };
  transaccion(db, () => {
    guardarAsistente(db, activa === true ? aceptacion : { activa: false });
    registrar(db, {
      usuarioId: quien.id,
      accion: 'modificar',
      entidad: 'ajuste',
      descripcion:
        activa === true
          ? 'Activó el Asistente Torvelo (aceptó que los archivos se manden a leer)'
          : 'Desactivó el Asistente Torvelo',
    });
  });
}

/** It never fails: without an answer, the allowance known so far stays. */
export async function refrescarCupo(db: Base): Promise<void> {
  const config = configServicio(db);
  if (!config) return;
  try {
    const { ok, cuerpo } = await llamar(config, '/api/v1/lectura/cupo', {}, SEGUNDOS_CUPO);
    if (ok && traeCupo(cuerpo)) guardarAsistente(db, { cupo: cuerpo.cupo });
  } catch (error) {
    if (!sinConexion(error)) registro.aviso('No se pudo consultar el cupo de lecturas', error);
  }
}

/** Counts one more reading, with what came out of it. */
export function sumarUso(db: Base, renglones: number): void {
  const { lecturas, renglones: leidos } = leerAsistente(db).uso ?? { lecturas: 0, renglones: 0 };
  guardarAsistente(db, {
    uso: { mes: mesActual(), lecturas: lecturas + 1, renglones: leidos + Math.max(renglones, 0) },
  });
}

const AJUSTE = 'lectura_facturas';

function leerAsistente(db: Base) {
  const guardado = campos(leerAjuste(db, AJUSTE));
  const uso = campos(guardado.uso);
  return {
    activa: guardado.activa === true,
    version: numero(guardado.version, 1),
    aceptadaEl: texto(guardado.aceptadaEl) || null,
    aceptadaPor: texto(guardado.aceptadaPor),
    cupo: guardado.cupo ? campos(guardado.cupo) : null,
    uso:
      uso.mes === mesActual()
        ? { lecturas: numero(uso.lecturas, 0), renglones: numero(uso.renglones, 0) }
        : null,
  };
}

type Asistente = ReturnType<typeof leerAsistente>;

/** Into the setting as it is now: it may have changed while the service was reading. */
function guardarAsistente(db: Base, cambios: Campos): void {
  guardarAjuste(db, AJUSTE, { ...campos(leerAjuste(db, AJUSTE)), ...cambios });
}

function activaVigente({ activa, version }: Asistente): boolean {
  return activa && version >= VERSION_ACEPTACION_LECTURA;
}

function cupoVigente(cupo: Campos | null): Campos | null {
  const mes = mesActual();
  return cupo && texto(cupo.mes) < mes ? { ...cupo, usadas: 0, mes } : cupo;
}

function mudanzaVigente(cupo: Campos | null): Campos | null {
  const mudanza = campos(cupo?.mudanza);
  return texto(mudanza.hasta) >= diaArgentino(new Date()) ? mudanza : null;
}

const mesActual = () => diaArgentino(new Date()).slice(0, 7);

const numero = (valor: unknown, siFalta: number) => (typeof valor === 'number' ? valor : siFalta);

// --- One reading ---------------------------------------------------------------------------------

/** What the shop expects to find in the file. */
export type TipoLectura = 'compra' | 'articulos' | 'personas' | 'gasto' | 'recuento';

export interface Lectura {
  /** The service's answer, to be read by whoever asked. */
  cuerpo: Campos;
  /** The file's name, as it was sent. */
  nombre: string;
}

/** The service cannot read what isn't a photo or a PDF. */
export class SinLecturaDeTexto extends ErrorUsuario {
  constructor() {
    super(
      'Por ahora el Asistente lee fotos y PDF.',
      'Una planilla de Excel cargala con "Importar desde Excel"; un Word guardalo como PDF y probá de nuevo.',
    );
  }
}

const SEGUNDOS_CUPO = 5;
/** The service reads a long list in several parts. */
const SEGUNDOS_LECTURA = 11 * 60;

const NO_DISPONIBLE = 'El Asistente Torvelo no está disponible en este momento.';

/**
 * Sends a file to be read. `entrada` is {archivo (base64), nombre, confirmaExtra, confirmaLecturas, mudanza}.
 * `aMano` is the way out that a refusal offers: "Cargá la compra a mano".
 */
export async function pedirLectura(
  db: Base,
  tipo: TipoLectura,
  entrada: Campos,
  aMano: string,
  extra: Campos = {},
): Promise<Lectura> {
  const mudanza = entrada.mudanza === true && (tipo === 'articulos' || tipo === 'personas');
  const config = controlarDisponible(db, mudanza, aMano);
  const archivo = await prepararArchivo(
    Buffer.from(texto(entrada.archivo), 'base64'),
    texto(entrada.nombre) || 'archivo',
  );
  const respuesta = await llamar(
    config,
    '/api/v1/lectura',
    {
      ...extra,
      ...archivo,
      tipo,
      confirmaExtra: entrada.confirmaExtra === true,
      confirmaLecturas: entrada.confirmaLecturas === true,
      ...(mudanza && { mudanza }),
    },
    SEGUNDOS_LECTURA,
  ).catch((error: unknown) => {
    throw sinConexion(error) ? servidorInalcanzable(aMano) : error;
  });
  const { cuerpo } = respuesta;
  if (!respuesta.ok || !traeCupo(cuerpo)) throw rechazo(respuesta, archivo.forma, aMano);

  transaccion(db, () => {
    guardarAsistente(db, { cupo: cuerpo.cupo });
    sumarUso(db, cuantosLeyo(cuerpo));
  });
  return { cuerpo, nombre: archivo.nombre };
}

export function controlarIncluida(db: Base): void {
  if (funcionesActivas(db).has('lectura_facturas')) return;
  throw new ErrorUsuario(
    'El Asistente Torvelo no está disponible en tu comercio.',
    'Cargá los datos a mano o desde una planilla.',
    403,
  );
}

function controlarDisponible(db: Base, mudanza: boolean, aMano: string): Config {
  if (!mudanza) controlarIncluida(db);
  if (!activaVigente(leerAsistente(db))) {
    throw new ErrorUsuario(
      'Falta activar el Asistente Torvelo.',
      'El dueño lo activa una sola vez, desde Configuración o acá mismo.',
      409,
    );
  }
  const config = configServicio(db);
  if (!config) throw new ErrorUsuario(NO_DISPONIBLE, `${aMano} o probá más tarde.`, 503);
  return config;
}

async function llamar(
  config: Config,
  camino: string,
  datos: Campos,
  segundos: number,
): Promise<Contestacion> {
  const respuesta = await enviarJson(config, camino, { ...datos, ...identidad(config) }, segundos);
  return { ok: respuesta.ok, estado: respuesta.status, cuerpo: campos(leerJson(await respuesta.text())) };
}

const traeCupo = ({ cupo }: Campos) => campos(cupo) === cupo;

function servidorInalcanzable(aMano: string): ErrorUsuario {
  return new ErrorUsuario(
    'No hay conexión con el servidor de Torvelo.',
    `Revisá que haya internet y probá de nuevo, o ${aMano.toLowerCase()}.`,
    503,
  );
}

/** Why the service didn't read the file, as the person is told. The screens know the reason by its status. */
function rechazo({ estado, cuerpo }: Contestacion, forma: Preparado['forma'], aMano: string): ErrorUsuario {
  const { motivo } = cuerpo;
  const delServicio = typeof cuerpo.error === 'string' ? cuerpo.error : '';
  if (forma === 'texto' && estado === 400 && motivo === 'no-se-pudo') return new SinLecturaDeTexto();
  switch (motivo) {
    case 'extra':
      return new ErrorUsuario('Ya usaste las lecturas incluidas de este mes.', undefined, 428);
    case 'tope':
      return new ErrorUsuario(delServicio || 'Llegaste al máximo de lecturas de este mes.', `${aMano}.`, 429);
    case 'varias':
      return new ErrorUsuario(
        delServicio || 'El archivo usa varias lecturas.',
        'Si lo tenés en Excel, importalo desde el Excel: no usa lecturas.',
        412,
      );
    case 'no-disponible':
      return new ErrorUsuario(NO_DISPONIBLE, `${aMano} o probá más tarde.`, 503);
    default:
      return new ErrorUsuario(
        delServicio || 'No se pudo leer el archivo en este momento.',
        `Probá de nuevo en un rato, o ${aMano.toLowerCase()}.`,
        estado >= 500 ? 503 : 400,
      );
  }
}

function cuantosLeyo({ factura, personas, renglones, articulos, gasto }: Campos): number {
  const leidos = [campos(factura).renglones, personas, renglones, articulos].find(Array.isArray);
  return leidos?.length ?? (gasto ? 1 : 0);
}

// --- The file ------------------------------------------------------------------------------------

type Preparado = { nombre: string } & (
  | { forma: 'pdf'; datos: string }
  | { forma: 'imagen'; datos: string; tipoImagen: string }
  | { forma: 'texto'; texto: string }
);

const LARGO_NOMBRE = 120;

const TIPOS_IMAGEN = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
} as const;

/** What is sent of a file: photos and PDFs as they are, of anything else its text. */
export async function prepararArchivo(bytes: Buffer, nombreArchivo: string): Promise<Preparado> {
  if (bytes.length === 0) throw new ErrorUsuario('El archivo está vacío.');
  const nombre = nombreArchivo.slice(0, LARGO_NOMBRE);
  // Of the whole name: a long one loses its ending with the cut.
  const [, extension = ''] = /\.([a-z0-9]+)$/.exec(nombreArchivo.toLowerCase()) ?? [];
  if (extension === 'pdf') {
    controlarPdf(bytes);
    return { nombre, forma: 'pdf', datos: bytes.toString('base64') };
  }
  if (esClaveDe(TIPOS_IMAGEN, extension)) {
    if (bytes.length > MAXIMO_LECTURA_BYTES) throw new ErrorUsuario('La foto es muy grande.');
    return {
      nombre,
      forma: 'imagen',
      datos: bytes.toString('base64'),
      tipoImagen: TIPOS_IMAGEN[extension],
    };
  }
  const contenido = await textoDelArchivo(bytes, nombreArchivo, extension);
  return { nombre, forma: 'texto', texto: contenido.slice(0, MAXIMO_TEXTO_LECTURA) };
}

function controlarPdf(bytes: Buffer): void {
  if (bytes.toString('latin1', 0, 5) !== '%PDF-') {
    throw new ErrorUsuario(
      'Ese archivo no parece un PDF.',
      'Abrilo para revisar que esté bien y probá de nuevo.',
    );
  }
  if (bytes.length > MAXIMO_LECTURA_BYTES) {
    throw new ErrorUsuario('El PDF es muy grande.', 'Mandá sólo las hojas de la compra.');
  }
}

async function textoDelArchivo(bytes: Buffer, nombre: string, extension: string): Promise<string> {
  switch (extension) {
    case 'xlsx':
    case 'xls':
    case 'csv':
      return textoDePlanilla(await leerPlanilla(bytes, nombre));
    case 'docx':
      return textoDeDocx(bytes);
    case 'txt':
      // Old programs save in the code page of Windows.
      return new TextDecoder(isUtf8(bytes) ? 'utf-8' : 'windows-1252').decode(bytes);
    case 'doc':
      throw new ErrorUsuario(
        'Ese es un formato viejo de Word (.doc).',
        'Abrilo en Word y guardalo como PDF o como "Documento de Word (.docx)".',
      );
    case 'heic':
    case 'heif':
      throw new ErrorUsuario(
        'Ese tipo de foto no se puede leer.',
        'En el celular, mandala como JPG (por WhatsApp se convierte sola).',
      );
    default:
      throw new ErrorUsuario(
        'Ese tipo de archivo no se puede leer.',
        'Sirven PDF, fotos (JPG o PNG), Excel, Word (.docx) y texto.',
      );
  }
}

function textoDePlanilla(filas: readonly Fila[]): string {
  const renglones: string[] = [];
  let largo = 0;
  for (const fila of filas) {
    const renglon = fila.map((celda) => texto(celda).replace(/[;\r\n]+/g, ' ')).join(';');
    if (!/[^;\s]/.test(renglon)) continue;
    renglones.push(renglon);
    largo += renglon.length + 1;
    if (largo > MAXIMO_TEXTO_LECTURA) break;
  }
  return renglones.join('\n');
}
