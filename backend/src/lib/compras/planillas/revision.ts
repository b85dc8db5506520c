import { formatearNumero } from '#shared/formato.ts';
import type { Fila, Hoja } from '../../archivos/planilla/index.ts';
import { type Campos, campos } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import type { Duda } from './cifras.ts';
import {
  type Encabezado,
  encabezadosDe,
  type HojaConTitulos,
  type Mapeo,
  type Sinonimos,
  validarMapeo,
} from './columnas.ts';
import { type Disputa, hallarDisputas } from './disputas.ts';
import { Retenidos } from './retenidos.ts';

/** What bringing in products and bringing in people have in common: a sheet, a plan for each row, and its review. */

/** For each field, in the order in which titles are given out: how people see it, and the titles that mean it. */
export type Ofrecidos<Campo extends string> = readonly (readonly [
  Campo,
  readonly string[],
  nombre: string,
])[];

export interface Analisis<Campo extends string> extends HojaConTitulos {
  /** Its title. */
  archivo: string;
  /** Of a workbook with more than one that holds rows, this one first. */
  hojas: readonly Hoja[];
  /** Also of fields that this shop isn't offered. */
  mapeoDetectado: Mapeo<Campo>;
  /** Only of what was read from photos. */
  lectura?: { archivos: readonly string[]; cupo: Campos };
}

export type EstadoFila = 'nuevo' | 'actualiza' | 'igual' | 'error';

export interface FilaPlaneada {
  /** As the spreadsheet numbers it. */
  fila: number;
  estado: EstadoFila;
  /** What will be written, in words. */
  cambios: string[];
  /** Why it is an error, and stays out. */
  mensaje?: string;
  /** What of it doesn't come in, or is still to be entered. */
  aviso?: string;
}

export interface FilaRevisada extends FilaPlaneada {
  nombre: string;
  codigo: string | null;
  // Only of readings, which can be corrected.
  precioCentavos?: number | null;
  costoCentavos?: number | null;
  saldoCentavos?: number | null;
}

/** What the review says of the sheet as a whole. */
export interface DeLaHoja {
  /** The names of the sheets to choose from, this one first; none when there is nothing to choose. */
  hojas: string[];
  /** Columns whose amounts may be read in two ways. */
  dudas: (Duda & { titulo: string })[];
  disputas: Disputa[];
  /** Names that the shop doesn't have and that may be totals: they come in once somebody says that they are names. */
  quizasTotales: readonly string[];
  /** Names with nothing beside them, which may be headings or notes: they come in unless somebody says so. */
  quizasTitulos: readonly string[];
  /** Nothing says whether what the shop doesn't have yet are jobs or goods: it comes in as goods unless somebody says so. */
  quizasServicios: boolean;
  /** Columns that this shop has no use for. */
  noSeUsan: { titulo: string; motivo: string }[];
}

export interface Revision extends DeLaHoja {
  lectura?: { archivos: readonly string[]; cupo: Campos; conSaldo?: boolean };
  /** Of a sheet that was just opened: its costs lacked VAT the last time, so they have it already. */
  sumarIva?: boolean;
  id: string;
  archivo: string;
  encabezados: Encabezado<string>[];
  campos: { id: string; nombre: string }[];
  resumen: { nuevos: number; actualiza: number; iguales: number; errores: number };
  filas: FilaRevisada[];
}

export interface Importado {
  creados: number;
  actualizados: number;
  /** Of the rows that wrote nothing, all; `iguales` and `afuera` tell them apart. */
  omitidos: number;
  iguales: number;
  afuera: { fila: number; nombre: string; motivo: string }[];
  /** New ones that lack something. */
  aCompletar: number;
}

export const analisisEnMemoria = <Cosa>() => new Retenidos<Cosa>(30, analisisPerdido);

const analisisPerdido = () =>
  new ErrorUsuario(
    'Pasó mucho tiempo desde que elegiste el archivo.',
    'Volvé a elegirlo para revisar los datos actualizados.',
    410,
  );

/** Another sheet of the same workbook, as the person chose it: its name, and the sheets with that one first. */
export async function abrirHoja(
  { archivo, hojas }: Pick<Analisis<string>, 'archivo' | 'hojas'>,
  nombre: unknown,
): Promise<[filas: readonly Fila[], archivo: string, hojas: readonly Hoja[]]> {
  const elegida = hojas.find((hoja) => hoja.nombre === nombre);
  if (!elegida) throw new ErrorUsuario('No encontramos esa hoja.', 'Elegí una de la lista.');
  return [await elegida.leer(), archivo, [elegida, ...hojas.filter((hoja) => hoja !== elegida)]];
}

/** `que` is what one row is: "producto". */
export function controlarFilas(filas: readonly Fila[], maximo: number, que: string): void {
  if (filas.length < 2) {
    throw new ErrorUsuario(
      'La planilla está vacía.',
      `Tiene que tener una fila de títulos y al menos un ${que}.`,
    );
  }
  if (filas.length > maximo + 1) {
    throw new ErrorUsuario(
      `La planilla tiene más de ${formatearNumero(maximo)} filas.`,
      'Dividila en partes más chicas.',
    );
  }
}

/** Refuses one more page for a spreadsheet, or for a reading that is full. */
export function controlarOtraHoja(
  { lectura }: Analisis<string>,
  maximo: number,
  siEsPlanilla: string,
  siEstaLlena: string,
): void {
  if (!lectura) throw new ErrorUsuario('Esa revisión es de una planilla.', siEsPlanilla);
  if (lectura.archivos.length >= maximo) {
    throw new ErrorUsuario(`Se leen hasta ${maximo} archivos juntos.`, siEstaLlena);
  }
}

/** A reading's columns are the system's own, so nobody maps them. */
export function mapeoEnUso<Campo extends string>(
  { lectura, mapeoDetectado, titulos }: Analisis<Campo>,
  enviado: unknown,
  ofrecidos: Sinonimos<Campo>,
): Mapeo<Campo> {
  const elegido = !lectura && campos(enviado) === enviado ? enviado : mapeoDetectado;
  return validarMapeo(elegido, titulos.length, ofrecidos);
}

/** What the person corrected of a reading's rows, by row number. */
export function correccionesDe(analisis: Analisis<string>, enviadas: unknown): (readonly [number, Campos])[] {
  if (!analisis.lectura) return [];
  return Object.entries(campos(enviadas))
    .map(([clave, correccion]) => [Math.round(Number(clave)), campos(correccion)] as const)
    .filter(([fila]) => fila > analisis.filaEncabezado + 1 && fila <= analisis.filas.length);
}

export const seAplica = ({ fila, estado }: FilaPlaneada, excluidas: ReadonlySet<number>) =>
  (estado === 'nuevo' || estado === 'actualiza') && !excluidas.has(fila);

export const estadoSegun = (cambios: readonly string[]): EstadoFila =>
  cambios.length > 0 ? 'actualiza' : 'igual';

/** The columns that this shop and this person are offered, and why not the others. */
export interface Columnas<Campo extends string> {
  ofrecidos: Ofrecidos<Campo>;
  motivos: Readonly<Record<string, string>>;
}

/** `motivos` says of a field why it isn't offered, or nothing. */
export function columnasOfrecidas<Campo extends string>(
  todas: Ofrecidos<Campo>,
  porQueNo: (campo: Campo) => string | false,
): Columnas<Campo> {
  const motivos = Object.fromEntries(todas.map(([campo]) => [campo, porQueNo(campo) || '']));
  return { ofrecidos: todas.filter(([campo]) => !motivos[campo]), motivos };
}

export interface Plan<Planeada extends FilaPlaneada> {
  filas: Planeada[];
  dudas: readonly Duda[];
  quizasTotales: readonly string[];
  quizasTitulos?: readonly string[];
  quizasServicios?: boolean;
}

/** What is told of the rows that wrote nothing. */
export function quedaronAfuera<Planeada extends FilaPlaneada>(
  plan: readonly Planeada[],
  elegidas: readonly Planeada[],
  nombreDe: (planeada: Planeada) => string | undefined,
): Pick<Importado, 'omitidos' | 'iguales' | 'afuera'> {
  const importadas = new Set(elegidas);
  const omitidas = plan.filter((planeada) => !importadas.has(planeada));
  const afuera = omitidas
    .filter(({ estado }) => estado !== 'igual')
    .map((planeada) => ({
      fila: planeada.fila,
      nombre: nombreDe(planeada) ?? '',
      motivo: planeada.mensaje ?? 'La dejaste afuera.',
    }));
  return { omitidos: omitidas.length, iguales: omitidas.length - afuera.length, afuera };
}

export function* armarRevision<Campo extends string, Planeada extends FilaPlaneada>(
  analisis: Analisis<Campo> & { id: string },
  mapeo: Mapeo<Campo>,
  { ofrecidos, motivos }: Columnas<Campo>,
  { filas: plan, dudas, quizasTotales, quizasTitulos = [], quizasServicios = false }: Plan<Planeada>,
  mostrar: (planeada: Planeada) => Omit<FilaRevisada, 'fila' | 'estado' | 'cambios' | 'mensaje'>,
): Trabajo<Revision> {
  const { id, archivo, lectura, titulos, hojas, mapeoDetectado } = analisis;
  const hay = { nuevo: 0, actualiza: 0, igual: 0, error: 0 };
  const filas: FilaRevisada[] = [];
  for (const planeada of plan) {
    const { fila, estado, cambios, mensaje, aviso } = planeada;
    hay[estado]++;
    filas.push({ fila, estado, cambios, mensaje, aviso, ...mostrar(planeada) });
    yield;
  }
  return {
    lectura,
    id,
    archivo,
    hojas: hojas.map((hoja) => hoja.nombre),
    dudas: dudas.map((duda) => ({ ...duda, titulo: titulos[duda.indice] ?? '' })),
    disputas: yield* hallarDisputas(analisis, mapeo, ofrecidos),
    quizasTotales,
    quizasTitulos,
    quizasServicios,
    noSeUsan: titulos.flatMap((titulo, indice) => {
      const motivo = motivos[mapeoDetectado[indice] ?? ''];
      return motivo && !mapeo[indice] ? [{ titulo, motivo }] : [];
    }),
    encabezados: encabezadosDe(titulos, mapeo),
    campos: ofrecidos.map(([campo, , nombre]) => ({ id: campo, nombre })),
    resumen: { nuevos: hay.nuevo, actualiza: hay.actualiza, iguales: hay.igual, errores: hay.error },
    filas,
  };
}
