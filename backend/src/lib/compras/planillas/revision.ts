import { formatearNumero, texto } from '#shared/formato.ts';
import type { Fila } from '../../archivos/planilla/index.ts';
import { type Campos, campos } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import type { Trabajo } from '../../nucleo/trabajo.ts';
import { type Encabezado, encabezadosDe, type Mapeo, type Sinonimos, validarMapeo } from './columnas.ts';
import { Retenidos } from './retenidos.ts';

/** What bringing in products and bringing in people have in common: a sheet, a plan for each row, and its review. */

/** For each field, in the order in which titles are given out: how people see it, and the titles that mean it. */
export type Ofrecidos<Campo extends string> = readonly (readonly [
  Campo,
  readonly string[],
  nombre: string,
])[];

export interface Analisis<Campo extends string> {
  /** Its title. */
  archivo: string;
  filas: readonly Fila[];
  filaEncabezado: number;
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
  /** Why it is an error. */
  mensaje?: string;
}

export interface FilaRevisada extends FilaPlaneada {
  nombre: string;
  codigo: string | null;
  // Only of readings, which can be corrected.
  precioCentavos?: number | null;
  costoCentavos?: number | null;
  saldoCentavos?: number | null;
  aviso?: string;
}

export interface Revision {
  lectura?: { archivos: readonly string[]; cupo: Campos; conSaldo?: boolean };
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
  omitidos: number;
}

export const analisisEnMemoria = <Cosa>() => new Retenidos<Cosa>(30, analisisPerdido);

const analisisPerdido = () =>
  new ErrorUsuario(
    'Pasó mucho tiempo desde que elegiste el archivo.',
    'Volvé a elegirlo para revisar los datos actualizados.',
    410,
  );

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
  { lectura, mapeoDetectado, filas, filaEncabezado }: Analisis<Campo>,
  enviado: unknown,
  ofrecidos: Sinonimos<Campo>,
): Mapeo<Campo> {
  const elegido = !lectura && campos(enviado) === enviado ? enviado : mapeoDetectado;
  return validarMapeo(elegido, filas[filaEncabezado]?.length ?? 0, ofrecidos);
}

export const celdaVacia = (celda: unknown) => texto(celda).trim() === '';

/** The rows under the titles that say anything, each with its number. */
export function* filasConDatos({
  filas,
  filaEncabezado,
}: Analisis<string>): Generator<readonly [number, Fila]> {
  for (let i = filaEncabezado + 1; i < filas.length; i++) {
    const celdas = filas[i];
    if (celdas && !celdas.every(celdaVacia)) yield [i + 1, celdas];
  }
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

const EN_EL_RESUMEN = {
  nuevo: 'nuevos',
  actualiza: 'actualiza',
  igual: 'iguales',
  error: 'errores',
} as const;

export function* armarRevision<Campo extends string, Planeada extends FilaPlaneada>(
  analisis: Analisis<Campo> & { id: string },
  mapeo: Mapeo<Campo>,
  ofrecidos: Ofrecidos<Campo>,
  plan: readonly Planeada[],
  mostrar: (planeada: Planeada) => Omit<FilaRevisada, keyof FilaPlaneada>,
): Trabajo<Revision> {
  const { id, archivo, lectura } = analisis;
  const titulos = analisis.filas[analisis.filaEncabezado]?.map((celda) => texto(celda).trim()) ?? [];
  const resumen = { nuevos: 0, actualiza: 0, iguales: 0, errores: 0 };
  const filas: FilaRevisada[] = [];
  for (const planeada of plan) {
    const { fila, estado, cambios, mensaje } = planeada;
    resumen[EN_EL_RESUMEN[estado]]++;
    filas.push({ fila, estado, cambios, mensaje, ...mostrar(planeada) });
    yield;
  }
  return {
    lectura,
    id,
    archivo,
    encabezados: encabezadosDe(titulos, mapeo),
    campos: ofrecidos.map(([campo, , nombre]) => ({ id: campo, nombre })),
    resumen,
    filas,
  };
}
