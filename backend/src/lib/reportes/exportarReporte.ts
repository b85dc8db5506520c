/*
 * Turns a period's sales into the sheets of a workbook. The articles sold are read first and
 * handed to the sales figures, which supply the summary and the breakdowns by day, hour and means
 * of payment. The same articles, ordered by amount, fill a sheet of their own, and the sellers'
 * sheet is made elsewhere from the same period. Sheets by size and by colour appear only when
 * there are rows for them.
 */
import { redondear } from '#shared/formato.ts';
import { nombreDeHora } from '#shared/reportes.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../archivos/planilla/index.ts';
import { enUnMomento } from '../nucleo/momento.ts';
import { enSuTurno } from '../nucleo/respiro.ts';
import { vocabularioDe } from '../nucleo/rubro.ts';
import {
  type Articulo,
  articulosDelPeriodo,
  enElReloj,
  mayores,
  porTotal,
  type Vendido,
} from './desglose.ts';
import { type CifrasDeVentas, cifrasDeVentas } from './reporteVentas.ts';
import { hojaVendedores } from './vendedores.ts';

export function exportarReporte(
  db: Base,
  desde: string,
  hasta: string,
  variantes: boolean,
  nombresMedio: Readonly<Record<string, string>>,
): Promise<HojaXlsx[]> {
  // The business's own words for its goods, used in the sheet's name and in its first heading.
  const { Producto, Productos } = vocabularioDe(db);
  // Every read inside goes through `momento` and not `db`, so that all the sheets rest on the same
  // one.
  return enUnMomento(db, async (momento) => {
    const articulos = await articulosDelPeriodo(momento, { desde, hasta });
    const cifras = await cifrasDeVentas(momento, { desde, hasta }, articulos, variantes);
    // Without a limit, mayores orders all the articles. It gives a new array and leaves
    // `articulos` as it was.
    const vendidos = await enSuTurno(() => mayores(articulos, porTotal));
    const { porDia, porHora, porMedio, porTalle, porColor } = cifras;
    return [
      armarHoja('Resumen', COLUMNAS_RESUMEN, [cifras]),
      armarHoja('Por día', [['Día', 'fecha', 12, (d) => d.dia], ...COLUMNAS_VENDIDO], porDia),
      armarHoja(
        'Por hora',
        [['Hora', 'texto', 16, (h) => nombreDeHora(h.hora)], ...COLUMNAS_VENDIDO],
        porHora,
      ),
      armarHoja(
        'Por medio de pago',
        [
          ['Medio de pago', 'texto', 24, ({ medio }) => nombresMedio[medio] ?? medio],
          ['Cobrado', 'dinero', 15, (m) => pesosXlsx(m.totalCentavos)],
        ],
        porMedio,
      ),
      await hojaVendedores(momento, desde, hasta),
      await enSuTurno(() => armarHoja(`${Productos} vendidos`, columnasArticulo(Producto), vendidos)),
      ...(porTalle?.length
        ? [armarHoja('Por talle', [['Talle', 'texto', 14, (t) => t.talle], UNIDADES], porTalle)]
        : []),
      ...(porColor?.length
        ? [armarHoja('Por color', [['Color', 'texto', 18, (c) => c.color], UNIDADES], porColor)]
        : []),
    ];
  });
}

/**
 * The day this PC's clock showed at that instant. enElReloj has already moved the time, so reading
 * it as UTC gives the local day.
 */
const diaDe = (instante: number) => enElReloj(instante).toISOString().slice(0, 10);

/**
 * Shared by the summary, the days and the hours, whose rows all carry ventas and totalCentavos.
 */
const COLUMNAS_VENDIDO: readonly Columna<Vendido>[] = [
  ['Ventas', 'numero', 10, (v) => v.ventas],
  ['Vendido', 'dinero', 15, (v) => pesosXlsx(v.totalCentavos)],
];

/**
 * The period ends where the next one begins, so a second is taken from `hasta` before its day is
 * read. If it is midnight at the start of the 1st, the column shows the last day of the month
 * before.
 */
const COLUMNAS_RESUMEN: readonly Columna<CifrasDeVentas>[] = [
  ['Desde', 'fecha', 12, (r) => diaDe(Date.parse(r.desde))],
  ['Hasta', 'fecha', 12, (r) => diaDe(Date.parse(r.hasta) - 1000)],
  ...COLUMNAS_VENDIDO,
  ['Ganancia estimada', 'dinero', 17, (r) => pesosXlsx(r.gananciaCentavos)],
  ['Ticket promedio', 'dinero', 15, (r) => pesosXlsx(r.ticketPromedioCentavos)],
  ['Ventas anuladas', 'numero', 15, (r) => r.anuladas],
  ['Otros cobros (fiado, señas, regalos y recargas)', 'dinero', 24, (r) => pesosXlsx(r.cobrosCentavos)],
];

/**
 * The cost can have fractions of a centavo. It is made whole in the same way for Costo and for
 * Ganancia, so in every row Vendido less Costo gives exactly Ganancia.
 */
const columnasArticulo = (producto: string): readonly Columna<Articulo>[] => [
  [producto, 'texto', 40, (a) => a.nombre],
  // As a `numero`, 0,35 kg would read as 0.
  ['Cantidad', 'texto', 10, (a) => redondear(a.cantidad)],
  ['Unidad', 'texto', 9, (a) => (a.unidad === 'u' ? 'unidad' : a.unidad)],
  ['Vendido', 'dinero', 15, (a) => pesosXlsx(a.totalCentavos)],
  ['Costo', 'dinero', 15, (a) => pesosXlsx(entero(a.costo))],
  ['Ganancia', 'dinero', 15, (a) => pesosXlsx(a.totalCentavos - entero(a.costo))],
];

const UNIDADES: Columna<{ cantidad: number }> = ['Unidades', 'texto', 10, (r) => r.cantidad];
