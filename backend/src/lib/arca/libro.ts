/*
 * Counts where invoicing stands and builds the three sheets of the sales export. The export first
 * gathers voucher ids day by day, then reads them in batches and turns each voucher into cells at
 * once, collecting on the way the book's entries, the VAT rates in use and the sums by voucher
 * name. Only then can hojaDelLibro add the columns of the rates, just before the net total.
 * Amounts stay in centavos until a cell is written, and credit notes get their minus sign through
 * signo.
 */
import { DOC, NOMBRE_DOC, nombreAlicuota, nombreCondicionReceptor, numeroComprobante } from '#shared/arca.ts';
import { diaArgentino } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, sql } from '../../db/sql.ts';
import {
  armarHoja,
  type Celda,
  type Columna,
  filaDe,
  type HojaXlsx,
  hojaDeFilas,
  pesosXlsx,
} from '../archivos/planilla/index.ts';
import { crearRespiro, enTandas } from '../nucleo/respiro.ts';
import { contarPendientes } from './cola.ts';
import {
  type Comprobante,
  DIA,
  diaPorDia,
  type FiltroComprobantes,
  leerComprobantes,
} from './comprobantes.ts';
import { faltaParaFacturar } from './configuracion.ts';
import type { Alicuota } from './importes.ts';
import { NUNCA, SIN_FACTURA } from './tabla.ts';

/** How invoicing stands, and the VAT sales book for the accountant. Both read in turns. */

export interface ResumenFacturas {
  pendientes: number;
  /** Of those, the ones that came back with a backup: none leaves until somebody has looked for it. */
  retenidas: number;
  /**
   * Those of the test environment count too: the query looks at the state alone.
   */
  rechazadas: number;
  ventasSinFactura: number;
  configurada: boolean;
}

export async function resumenFacturas(db: Base): Promise<ResumenFacturas> {
  let ventasSinFactura = 0;
  // por_facturar only proposes sales; each batch is checked against SIN_FACTURA, and the partial
  // counts are added up.
  for await (const tanda of enTandas(columna<number>(db, sql`SELECT venta_id FROM por_facturar`))) {
    const deLaTanda = sql`SELECT COUNT(*) FROM ventas v WHERE v.id IN ${conjunto(tanda)} AND ${SIN_FACTURA}`;
    ventasSinFactura += dato<number>(db, deLaTanda) ?? 0;
  }
  return {
    pendientes: contarPendientes(db),
    retenidas: contarPendientes(db, sql`c.proximo_intento = ${NUNCA}`),
    rechazadas: dato<number>(db, sql`SELECT COUNT(*) FROM comprobantes WHERE estado = 'rechazado'`) ?? 0,
    ventasSinFactura,
    configurada: faltaParaFacturar(db).length === 0,
  };
}

/** The book, which has only what is authorised and real; its sums; and every voucher of the filter. */
export async function exportarComprobantes(
  db: Base,
  { desde, hasta, q }: FiltroComprobantes,
): Promise<[libro: HojaXlsx, resumen: HojaXlsx, todos: HojaXlsx]> {
  // A set, so a voucher that turned up under two days while the reading is spread over turns would
  // still be exported once.
  const ids = new Set<number>();
  // The filter's estado is not passed on: a book asked for from the pending list still has the
  // authorised vouchers.
  for await (const delDia of diaPorDia(db, { desde, hasta, q })) {
    const suyos = columna<number>(db, sql`SELECT c.id FROM comprobantes c WHERE ${delDia} ORDER BY ${ORDEN}`);
    for (const id of suyos) ids.add(id);
  }
  // Only their cells are kept: a year's vouchers themselves would weigh enough to stall the thread.
  const todos: Celda[][] = [];
  const asientos: Asiento[] = [];
  const alicuotas = new Set<number>();
  const sumas = new Map<string, Suma>();
  for await (const tanda of enTandas([...ids])) {
    // IN promises no order, so each batch is sorted again; the batches themselves follow the order
    // in which the ids were gathered.
    for (const c of leerComprobantes(db, sql`c.id IN ${conjunto(tanda)} ORDER BY ${DIA}, ${ORDEN}`)) {
      todos.push(filaDe(COLUMNAS_TODOS, c));
      // Pending, rejected and test vouchers stop here: they have their row in the full list but
      // touch neither the book, the rates nor the sums.
      if (c.estado !== 'autorizado' || c.ambiente !== 'produccion') continue;
      asientos.push({ fila: filaDe(COLUMNAS_LIBRO, c), iva: c.iva, signo: signo(c) });
      // A rate earns its two columns only if some voucher of the book has an amount at it; rate 0
      // never does.
      for (const a of c.iva)
        if (a.alicuota > 0 && (a.netoCentavos || a.ivaCentavos)) alicuotas.add(a.alicuota);
      // The map keeps the order of first appearance, which becomes the order of the summary's
      // rows.
      sumas.set(c.nombre, sumar(sumas.get(c.nombre) ?? enCero(c.nombre), conSigno(c)));
    }
  }
  const porNombre = [...sumas.values()];
  // sumar keeps the name of its first argument, so starting from this zero names the total row.
  // With nothing in the book there is no total row.
  const total = porNombre.length > 0 ? [porNombre.reduce(sumar, enCero('Total del período'))] : [];
  return [
    await hojaDelLibro(
      asientos,
      [...alicuotas].sort((a, b) => b - a),
    ),
    armarHoja('Resumen', COLUMNAS_RESUMEN, [...porNombre, ...total]),
    hojaDeFilas('Todos los comprobantes', COLUMNAS_TODOS, todos),
  ];
}

/**
 * The id settles ties, as between two vouchers of the same type and point of sale that have no
 * number yet. Queries that use this must call the table c.
 */
const ORDEN = sql`c.tipo, c.punto_venta, c.numero, c.id`;

const signo = (c: Comprobante) => (c.clase === 'nota_credito' ? -1 : 1);

/**
 * Signed centavos, except cantidad, where a credit note adds one like any other voucher.
 */
interface Suma {
  nombre: string;
  cantidad: number;
  neto: number;
  iva: number;
  total: number;
}

const enCero = (nombre: string): Suma => ({ nombre, cantidad: 0, neto: 0, iva: 0, total: 0 });

const conSigno = (c: Comprobante): Suma => ({
  nombre: c.nombre,
  cantidad: 1,
  neto: signo(c) * c.netoCentavos,
  iva: signo(c) * c.ivaCentavos,
  total: signo(c) * c.totalCentavos,
});

const sumar = (a: Suma, b: Suma): Suma => ({
  nombre: a.nombre,
  cantidad: a.cantidad + b.cantidad,
  neto: a.neto + b.neto,
  iva: a.iva + b.iva,
  total: a.total + b.total,
});

/** A row of the book, still without the columns of the rates: which they are is known only at the end. */
interface Asiento {
  fila: Celda[];
  iva: readonly Alicuota[];
  signo: number;
}

async function hojaDelLibro(asientos: readonly Asiento[], alicuotas: readonly number[]): Promise<HojaXlsx> {
  const respirar = crearRespiro();
  const porAlicuota = alicuotas.flatMap((alicuota): Columna<Asiento>[] => {
    // A voucher without that rate gets 0, not a blank: an invoice with only 10,5 % shows 0 and 0
    // under 21 %.
    const de = (parte: 'netoCentavos' | 'ivaCentavos') => (asiento: Asiento) =>
      pesosXlsx(asiento.signo * (asiento.iva.find((a) => a.alicuota === alicuota)?.[parte] ?? 0));
    return [
      [`Neto ${nombreAlicuota(alicuota)}`, 'dinero', 14, de('netoCentavos')],
      [`IVA ${nombreAlicuota(alicuota)}`, 'dinero', 13, de('ivaCentavos')],
    ];
  });
  // Found by identity, so NETO must be the very object listed in COLUMNAS_LIBRO. Cells and
  // headings are both spliced at this place, which keeps them aligned.
  const lugar = COLUMNAS_LIBRO.indexOf(NETO);
  for (const asiento of asientos) {
    // Changes the entry itself, so this must run once for each: a second pass would insert the
    // cells of the rates again.
    asiento.fila = asiento.fila.toSpliced(lugar, 0, ...filaDe(porAlicuota, asiento));
    await respirar();
  }
  // The book's columns read a Comprobante and those of the rates an Asiento; Columna<never> is a
  // type that both fit, and the rows are already cells by now.
  const columnas: readonly Columna<never>[] = COLUMNAS_LIBRO;
  return hojaDeFilas(
    'Libro IVA ventas',
    columnas.toSpliced(lugar, 0, ...porAlicuota),
    asientos.map(({ fila }) => fila),
  );
}

const dinero = (
  titulo: string,
  ancho: number,
  centavos: (c: Comprobante) => number,
): Columna<Comprobante> => [titulo, 'dinero', ancho, (c) => pesosXlsx(signo(c) * centavos(c))];

/**
 * A voucher with no date of its own takes the Argentine day it was created: 2027-03-11T01:30Z
 * gives 2027-03-10.
 */
const FECHA: Columna<Comprobante> = [
  'Fecha',
  'fecha',
  11,
  (c) => c.fecha ?? diaArgentino(new Date(c.creado)),
];
const COMPROBANTE: Columna<Comprobante> = ['Comprobante', 'texto', 22, (c) => c.nombre];
const DOCUMENTO: Columna<Comprobante> = [
  'Número de documento',
  'texto',
  16,
  ({ receptor }) => (receptor.docTipo === DOC.ninguno ? null : receptor.docNro),
];
const TOTAL = dinero('Total', 14, (c) => c.totalCentavos);
const VENTA: Columna<Comprobante> = ['Venta N.º', 'numero', 10, (c) => c.ventaNumero];

const NETO = dinero('Neto total', 14, (c) => c.netoCentavos);

/**
 * A buyer with neither name nor document is written as CONSUMIDOR FINAL; one with a document but
 * no name stays blank. A document type missing from NOMBRE_DOC shows its number.
 */
const COLUMNAS_LIBRO: readonly Columna<Comprobante>[] = [
  FECHA,
  COMPROBANTE,
  ['Punto de venta', 'numero', 9, (c) => c.puntoVenta],
  ['Número', 'numero', 11, (c) => c.numero],
  ['Documento', 'texto', 16, ({ receptor }) => NOMBRE_DOC[receptor.docTipo] ?? String(receptor.docTipo)],
  DOCUMENTO,
  [
    'Nombre',
    'texto',
    30,
    ({ receptor: r }) => r.nombre ?? (r.docTipo === DOC.ninguno ? 'CONSUMIDOR FINAL' : null),
  ],
  ['Frente al IVA', 'texto', 24, (c) => nombreCondicionReceptor(c.receptor.condicionIva)],
  NETO,
  dinero('IVA total', 13, (c) => c.ivaCentavos),
  TOTAL,
  ['CAE', 'texto', 16, (c) => c.cae],
  ['Vence el CAE', 'fecha', 12, (c) => c.caeVence],
  VENTA,
];

const COLUMNAS_RESUMEN: readonly Columna<Suma>[] = [
  ['Comprobante', 'texto', 26, (s) => s.nombre],
  ['Cantidad', 'numero', 10, (s) => s.cantidad],
  ['Neto', 'dinero', 16, (s) => pesosXlsx(s.neto)],
  ['IVA', 'dinero', 16, (s) => pesosXlsx(s.iva)],
  ['Total', 'dinero', 16, (s) => pesosXlsx(s.total)],
];

/**
 * Unlike the book, it leaves a missing name or number blank, and it hides the error of a voucher
 * that was authorised in the end.
 */
const COLUMNAS_TODOS: readonly Columna<Comprobante>[] = [
  FECHA,
  COMPROBANTE,
  ['Número', 'texto', 16, (c) => (c.numero === null ? null : numeroComprobante(c.puntoVenta, c.numero))],
  ['Nombre', 'texto', 30, (c) => c.receptor.nombre],
  DOCUMENTO,
  ['Estado', 'texto', 20, nombreEstado],
  TOTAL,
  VENTA,
  ['Corrige a', 'texto', 28, (c) => c.asociadoNombre],
  ['Problema', 'texto', 40, (c) => (c.estado === 'autorizado' ? null : c.error)],
];

/**
 * Whatever is neither authorised nor rejected reads as waiting, so a new state would need its own
 * case here.
 */
function nombreEstado({ estado, ambiente }: Comprobante): string {
  if (estado === 'autorizado') return ambiente === 'produccion' ? 'Autorizada' : 'Autorizada (de prueba)';
  return estado === 'rechazado' ? 'Para revisar' : 'Esperando a ARCA';
}
