import { CAMPOS_COMPRA_IMPORTADA, type CampoCompraImportada } from '#shared/compras.ts';
import type { Base } from '../../../db/conexion.ts';
import { dato, ejecutar, filas, sql } from '../../../db/sql.ts';
import {
  abrirPlanilla,
  crearXlsx,
  type Fila,
  type Hoja as HojaDelLibro,
} from '../../archivos/planilla/index.ts';
import { leerJson } from '../../nucleo/ajustes.ts';
import { type Campos, campos, idDe } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { deCorrido, enTurnos, type Trabajo } from '../../nucleo/trabajo.ts';
import { quizasTotal } from '../planillas/celdas.ts';
import {
  columnasDe,
  type Encabezado,
  encabezadosDe,
  hallarTitulos,
  limpiarEncabezado,
  type Mapeo,
  validarMapeo,
} from '../planillas/columnas.ts';
import { segunValores, valoresDe } from '../planillas/contenido.ts';
import { hallarDisputas, repartirColumnas } from '../planillas/disputas.ts';
import { columnasDelNombre } from '../planillas/nombres.ts';
import { Retenidos } from '../planillas/retenidos.ts';
import { abrirHoja, type DeLaHoja } from '../planillas/revision.ts';
import { type Proveedor, proveedorActivo } from '../proveedores.ts';
import { descuentosQueFaltan, segunLaCuenta } from './cuenta.ts';
import { SINONIMOS } from './encabezado.ts';
import { guardarEquivalencias, leerEquivalencias } from './equivalencias.ts';
import { type Formato, type Hoja, leerRenglones, type Omitida, type RenglonLeido } from './renglones.ts';
import { type Resolucion, resolverRenglones } from './resolver.ts';

/** A supplier's invoice or price list as a spreadsheet, held while somebody corrects which column is what. */

export type RenglonResuelto = RenglonLeido & Resolucion;

export interface AnalisisCompra extends Omit<DeLaHoja, 'noSeUsan' | 'quizasTitulos' | 'quizasServicios'> {
  id: string;
  archivo: string;
  proveedorId: number;
  /** The columns are as this supplier's last file with these titles had them. */
  formatoRecordado: boolean;
  encabezados: Encabezado<CampoCompraImportada>[];
  sumarIva: boolean;
  /** Whether discounts come off the prices; null where there are none to take off. */
  restarDescuento: boolean | null;
  renglones: RenglonResuelto[];
  omitidas: Omitida[];
}

interface Analisis extends Hoja {
  archivo: string;
  proveedorId: number;
  hojas: readonly HojaDelLibro[];
}

const ANALISIS = new Retenidos<Analisis>(
  30,
  () => new ErrorUsuario('Pasó mucho tiempo desde que elegiste el archivo.', 'Volvé a elegirlo.'),
);

export async function analizarPlanillaCompra(
  db: Base,
  bytes: Buffer,
  archivo: string,
  proveedor: unknown,
  { lista = false } = {},
): Promise<AnalisisCompra> {
  const { id: proveedorId } = proveedorDe(db, proveedor);
  const { filas, hojas } = await abrirPlanilla(bytes, archivo, contarTitulos);
  return enTurnos(db, analizarFilasCompra(db, { filas, hojas, archivo, proveedorId, lista }));
}

/** One title alone may be any word. */
function contarTitulos(primeras: readonly Fila[]): number {
  const { aciertos } = hallarTitulos(primeras, SINONIMOS);
  return aciertos >= 2 ? aciertos : 0;
}

/** Another sheet of the same file. */
export async function analizarOtraHojaCompra(db: Base, id: unknown, hoja: unknown): Promise<AnalisisCompra> {
  const { proveedorId, lista, ...anterior } = ANALISIS.obtener(id);
  const [filas, archivo, hojas] = await abrirHoja(anterior, hoja);
  return enTurnos(db, analizarFilasCompra(db, { filas, hojas, archivo, proveedorId, lista }));
}

/** When no format reads the sheet, the answer has its titles and no rows: the person says which column is what. */
export function* analizarFilasCompra(
  db: Base,
  hoja: Omit<Analisis, 'filaEncabezado' | 'titulos' | 'hojas'> & Partial<Pick<Analisis, 'hojas'>>,
): Trabajo<AnalisisCompra> {
  if (hoja.filas.length === 0) throw new ErrorUsuario('La planilla está vacía.');
  const { filaEncabezado, titulos } = hallarTitulos(hoja.filas, SINONIMOS);
  const analisis = ANALISIS.guardar(db, {
    hojas: [],
    ...hoja,
    filaEncabezado,
    titulos,
    // Nothing is owed for a list.
    corregir: hoja.lista ? undefined : segunLaCuenta,
  });

  // Lists and purchases share the saved format, and a list's has no quantities.
  const guardado = formatoGuardado(db, analisis);
  if (guardado) {
    for (const indice of yield* siguenAlNombre(db, analisis, guardado.mapeo))
      guardado.mapeo[indice] = 'medida';
    yield* sumarDescuentos(analisis, guardado.mapeo);
  }
  const recordado = guardado && (yield* siSeLee(resultado(db, analisis, guardado)));
  if (recordado) return { ...recordado, formatoRecordado: true };
  const mapeo = yield* repartirColumnas(analisis, SINONIMOS, esCifra);
  for (const indice of seguianAlNombre(db, analisis, mapeo)) mapeo[indice] = 'medida';
  yield* sumarDescuentos(analisis, mapeo);
  const detectado = { mapeo, sumarIva: seSumabaElIva(db, analisis) };
  return (yield* siSeLee(resultado(db, analisis, detectado))) ?? (yield* sinRenglones(analisis, detectado));
}

function* sumarDescuentos(analisis: Analisis, mapeo: Mapeo<CampoCompraImportada>): Trabajo<void> {
  // Nothing is owed for a list.
  if (analisis.lista) return;
  for (const indice of yield* descuentosQueFaltan(analisis, mapeo)) mapeo[indice] = 'descuento';
}

/** What a row comes to is a figure to ask for only where no column has the price. */
const esCifra = (campo: string, campos: ReadonlySet<unknown>) =>
  ['cantidad', 'sugerido', campos.has('costo') ? 'costo' : 'subtotal'].includes(campo);

/** `datos` is {id, mapeo, sumarIva, decimales, conTotales, restarDescuento}. */
export function reanalizarPlanillaCompra(db: Base, datos: Campos): Trabajo<AnalisisCompra> {
  const analisis = ANALISIS.renovar(datos.id);
  return resultado(db, analisis, leerFormato(analisis.titulos, datos));
}

/** The rows for a price list, without guesses. `datos` is what the review was made of. */
export function* renglonesDeAnalisis(db: Base, datos: Campos) {
  const analisis = ANALISIS.obtener(datos.id);
  const { proveedorId, archivo, titulos } = analisis;
  const formato = leerFormato(titulos, datos);
  const { renglones, omitidas } = yield* leerYUnir(db, analisis, formato, { sugerir: false });
  const mapeo = yield* loQueSeDijo(db, analisis, formato.mapeo);
  return { proveedorId, archivo, titulos, mapeo, renglones, omitidas };
}

/**
 * What a received purchase teaches about its supplier's files, inside its transaction.
 * `importacion` is {id, mapeo, sumarIva, equivalencias}.
 */
export function recordarImportacion(db: Base, proveedorId: number, importacion: unknown): void {
  const { id, mapeo, sumarIva, equivalencias } = campos(importacion);
  const analisis = ANALISIS.buscar(id);
  if (analisis?.proveedorId === proveedorId) {
    const { titulos } = analisis;
    const dicho = deCorrido(loQueSeDijo(db, analisis, leerFormato(titulos, { mapeo }).mapeo));
    guardarFormato(db, proveedorId, titulos, dicho, sumarIva);
  }
  guardarEquivalencias(db, proveedorId, leerEquivalencias(equivalencias));
}

/**
 * Without the columns that the person left unused because nothing spoke for them: in another file, they may be what
 * tells apart articles of one name.
 */
function* loQueSeDijo(
  db: Base,
  analisis: Analisis,
  mapeo: Mapeo<CampoCompraImportada>,
): Trabajo<Mapeo<CampoCompraImportada>> {
  const dicho: Mapeo<CampoCompraImportada> = {};
  for (const [campo, indice] of columnasDe(mapeo)) dicho[indice] = campo;
  for (const indice of yield* siguenAlNombre(db, analisis, dicho)) dicho[indice] = null;
  return dicho;
}

/** The columns that nobody has said anything of here, and that go on with the name. */
function* siguenAlNombre(
  db: Base,
  analisis: Analisis,
  mapeo: Mapeo<CampoCompraImportada>,
): Trabajo<number[]> {
  const seguian = seguianAlNombre(db, analisis, mapeo);
  const conEllas = { ...mapeo, ...Object.fromEntries(seguian.map((indice) => [indice, 'medida'])) };
  return [...seguian, ...(yield* columnasDelNombre(analisis, conEllas))];
}

/** Those that do so in another file of this supplier: an invoice may have no two of one name. */
function seguianAlNombre(
  db: Base,
  { proveedorId, titulos }: Analisis,
  mapeo: Mapeo<CampoCompraImportada>,
): number[] {
  const suyas = new Set(
    leerFormatos(db, proveedorId).flatMap((guardado) => {
      const campoDe = campos(leerJson(guardado.mapeo));
      return nombrarColumnas(leerJson(guardado.titulos)).filter((_, i) => campoDe[i] === 'medida');
    }),
  );
  return nombrarColumnas(titulos).flatMap((nombre, i) =>
    mapeo[i] === undefined && suyas.has(nombre) ? i : [],
  );
}

/** `lista`: of a price list, and not of what is bought. */
export function guardarFormato(
  db: Base,
  proveedorId: number,
  titulos: readonly string[],
  mapeo: unknown,
  sumarIva: unknown,
  { lista = false } = {},
): void {
  const formato = leerFormato(titulos, { mapeo, sumarIva });
  const anterior = buscarFormatos(db, proveedorId, titulos).find((f) => f.lista === Number(lista));
  ejecutar(
    db,
    sql`INSERT OR REPLACE INTO proveedor_formatos
          (id, proveedor_id, lista, titulos, mapeo, sumar_iva, actualizado)
        VALUES (${anterior?.id ?? null}, ${proveedorId}, ${Number(lista)}, ${JSON.stringify(titulos)},
                ${JSON.stringify(formato.mapeo)}, ${Number(formato.sumarIva)}, ${new Date().toISOString()})`,
  );
}

export function planillaModeloCompra(): Promise<Buffer> {
  const { codigoBarras, codigoProveedor, descripcion, cantidad, costo, descuento } = CAMPOS_COMPRA_IMPORTADA;
  const filas: Fila[] = [
    [codigoBarras, codigoProveedor, descripcion, cantidad, costo, descuento],
    ['7790040113331', 'GA-118', 'GALLETITAS DULCES X 118 G', 24, 850.5, null],
    [null, 'AC-900', 'ACEITE GIRASOL 900 ML', 12, 2100, 5],
  ];
  return crearXlsx(filas, 'Compra', [20, 20, 40, 10, 16, 14]);
}

/** The one whose file it is. */
export function proveedorDe(db: Base, valor: unknown): Proveedor {
  return proveedorValido(
    db,
    idDe(valor),
    'Así Torvelo recuerda cómo escribe cada {producto} y la próxima vez lo reconoce solo.',
  );
}

export function proveedorValido(db: Base, id: number, comoSeguir?: string): Proveedor {
  const proveedor = proveedorActivo(db, id);
  if (!proveedor) throw new ErrorUsuario('Elegí el proveedor.', comoSeguir);
  return proveedor;
}

function leerFormato(titulos: readonly string[], datos: Campos): Formato {
  const { mapeo, sumarIva, decimales, conTotales, restarDescuento } = datos;
  return {
    mapeo: validarMapeo(mapeo, titulos.length, SINONIMOS),
    sumarIva: sumarIva === true,
    decimales,
    conTotales: conTotales === true,
    restarDescuento: typeof restarDescuento === 'boolean' ? restarDescuento : undefined,
  };
}

/** What is known of a list serves for an invoice of the same titles, and the other way round, until each has its own. */
function formatoGuardado(db: Base, analisis: Analisis) {
  const { proveedorId, titulos, filas, filaEncabezado } = analisis;
  const guardados = buscarFormatos(db, proveedorId, titulos);
  const guardado = guardados.find((f) => f.lista === Number(analisis.lista)) ?? guardados[0];
  if (!guardado) return undefined;
  const [suyo, nombres] = [campos(leerJson(guardado.mapeo)), nombrarColumnas(leerJson(guardado.titulos))];
  const mapeo = nombrarColumnas(titulos).map((nombre) => suyo[nombres.indexOf(nombre)]);
  const formato = leerFormato(titulos, { mapeo: { ...mapeo }, sumarIva: guardado.sumar_iva === 1 });
  // What was remembered may be what the cells disprove: the rows' own numbers as the supplier's codes.
  const primeras = filas.slice(filaEncabezado + 1, filaEncabezado + 200);
  for (const [campo, i] of columnasDe(formato.mapeo))
    if (segunValores(valoresDe(primeras, i), [campo], []).length === 0) formato.mapeo[i] = null;
  return formato;
}

/** A supplier's list and their invoice have each their own titles, in whatever order they come this time. */
function buscarFormatos(db: Base, proveedorId: number, titulos: readonly string[]) {
  const firma = (cuales: unknown) => nombrarColumnas(cuales).toSorted().join('|');
  return leerFormatos(db, proveedorId).filter(
    (guardado) => firma(leerJson(guardado.titulos)) === firma(titulos),
  );
}

const leerFormatos = (db: Base, proveedorId: number) =>
  filas<{ id: number; lista: 0 | 1; titulos: string; mapeo: string; sumar_iva: 0 | 1 }>(
    db,
    sql`SELECT id, lista, titulos, mapeo, sumar_iva FROM proveedor_formatos WHERE proveedor_id = ${proveedorId}`,
  );

/** Each by its title, and by which of its namesakes it is: "precio 1", "precio 2". */
function nombrarColumnas(titulos: unknown): string[] {
  const limpios = Array.isArray(titulos) ? titulos.map(limpiarEncabezado) : [];
  return limpios.map(
    (titulo, i) => `${titulo} ${limpios.slice(0, i + 1).filter((t) => t === titulo).length}`,
  );
}

const DICE_CON_IVA = /\b(c|con) iva\b|\biva inc/;

/** Their last list had its prices without VAT, or their last invoice: so has one of new titles that don't say otherwise. */
function seSumabaElIva(db: Base, { proveedorId, lista, titulos }: Analisis): boolean {
  if (titulos.some((titulo) => DICE_CON_IVA.test(limpiarEncabezado(titulo)))) return false;
  const ultimo = dato<0 | 1>(
    db,
    sql`SELECT sumar_iva FROM proveedor_formatos WHERE proveedor_id = ${proveedorId} AND lista = ${Number(lista)}
        ORDER BY actualizado DESC, id DESC LIMIT 1`,
  );
  return ultimo === 1;
}

function* resultado(
  db: Base,
  analisis: Analisis & { id: string },
  formato: Formato,
): Trabajo<AnalisisCompra> {
  const { dudas, ...leido } = yield* leerYUnir(db, analisis, formato, { sugerir: !analisis.lista });
  if (leido.renglones.length === 0 && leido.omitidas.length === 0) {
    throw new ErrorUsuario(
      'La planilla no tiene renglones para cargar.',
      'Revisá que cada renglón tenga cantidad y precio.',
    );
  }
  return {
    ...(yield* sinRenglones(analisis, formato)),
    ...leido,
    dudas: dudas.map((duda) => ({ ...duda, titulo: analisis.titulos[duda.indice] ?? '' })),
  };
}

/** The rows, each with its article. */
function* leerYUnir(db: Base, analisis: Analisis, formato: Formato, opciones: { sugerir: boolean }) {
  const { renglones: leidos, omitidas, ...resto } = yield* leerRenglones(analisis, formato);
  const unidos = yield* resolverRenglones(db, analisis.proveedorId, leidos, opciones);
  const dudosos = unidos.filter(
    (r) => !r.articulo && !r.entero && [r.descripcion, r.codigoProveedor, r.codigoBarras].some(quizasTotal),
  );
  const afuera = new Set(formato.conTotales ? [] : dudosos);
  for (const { fila, descripcion } of afuera) omitidas.push({ fila, motivo: `${descripcion}: es un total.` });
  return {
    ...resto,
    quizasTotales: dudosos.map((r) => r.descripcion),
    renglones: unidos.filter((r) => !afuera.has(r)),
    omitidas: omitidas.toSorted((a, b) => a.fila - b.fila),
  };
}

function* sinRenglones(
  analisis: Analisis & { id: string },
  { mapeo, sumarIva }: Formato,
): Trabajo<AnalisisCompra> {
  const { id, archivo, proveedorId, titulos, hojas } = analisis;
  const encabezados = encabezadosDe(titulos, mapeo);
  return {
    id,
    archivo,
    hojas: hojas.map((hoja) => hoja.nombre),
    dudas: [],
    disputas: yield* hallarDisputas(analisis, mapeo, SINONIMOS),
    quizasTotales: [],
    restarDescuento: null,
    proveedorId,
    formatoRecordado: false,
    encabezados,
    sumarIva,
    renglones: [],
    omitidas: [],
  };
}

function* siSeLee(intento: Trabajo<AnalisisCompra>): Trabajo<AnalisisCompra | undefined> {
  try {
    return yield* intento;
  } catch (error) {
    if (error instanceof ErrorUsuario) return undefined;
    throw error;
  }
}
