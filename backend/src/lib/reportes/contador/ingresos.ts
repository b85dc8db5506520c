/*
 * Builds the sales and the collections sections of a month's report, each as summary lines plus
 * sheets. For sales, the totals sold come from the sales themselves, while invoiced amounts and
 * VAT come from the vouchers, read a stretch of days at a time. On request a second breakdown
 * splits each day's sales into invoiced, waiting and not invoiced. Collections join the payments
 * of sales with the money received apart from them, then group both by day and by means of
 * payment. Amounts stay in centavos until a line or a cell is written.
 */
import { LOCALE } from '#shared/formato.ts';
import { agruparPor, sumarPor } from '#shared/tablas.ts';
import { MEDIOS, MEDIOS_ESPECIALES, NOMBRE_MEDIO_CAJA } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, lista, type Sql, sql } from '../../../db/sql.ts';
import { diaPorDia } from '../../arca/comprobantes.ts';
import { exportarComprobantes } from '../../arca/libro.ts';
import { FACTURA_VIGENTE } from '../../arca/tabla.ts';
import { pesosXlsx } from '../../archivos/planilla/index.ts';
import { contadas, entre, IMPORTE, porTramos, sumarPorTramos, totalesVendidos } from '../../ventas/sumas.ts';
import type { PeriodoMes } from '../periodo.ts';
import { hojaConTotal, importe, type Renglon, type Seccion, siEstaVacia, sumaXlsx } from './hojas.ts';

/** What was sold, invoiced and collected. */

export async function ventas(db: Base, mes: PeriodoMes, sinFactura: boolean): Promise<Seccion> {
  // The vouchers are read by whole days, first and last of the month, while the sales take the
  // month itself. The same days serve the totals and the two exported sheets, so both cover the
  // same vouchers.
  const dias = { desde: mes.primero, hasta: mes.ultimo };
  const vendido = await totalesVendidos(db, mes);
  // One row of totals for each condition that diaPorDia gives. TOTAL yields 0 when no voucher
  // matches, so a day without invoices adds nothing to the sums below.
  const facturado: { total: number; iva: number }[] = [];
  for await (const delDia of diaPorDia(db, dias)) {
    facturado.push(
      ...filas<{ total: number; iva: number }>(
        db,
        sql`SELECT TOTAL(${SIGNO} * c.total_centavos) AS total, TOTAL(${SIGNO} * c.iva_centavos) AS iva
            FROM comprobantes c WHERE ${delDia} AND ${DE_VERDAD}`,
      ),
    );
  }
  const [libro, porComprobante] = await exportarComprobantes(db, dias);
  // Without the breakdown both lists are empty, and spreading them below adds neither lines nor
  // sheets.
  const aparte = sinFactura ? await conYSinFactura(db, mes) : { resumen: [], hojas: [] };
  const SIN_FACTURAS = 'No hay facturas autorizadas por ARCA en el mes.';
  return {
    resumen: [
      ['VENTAS'],
      ['Cantidad de ventas', String(vendido.ventas)],
      ['Vendido en total', pesosXlsx(vendido.totalCentavos)],
      ['Facturado (facturas menos notas de crédito)', sumaXlsx(facturado, (f) => f.total)],
      ['IVA de las ventas', sumaXlsx(facturado, (f) => f.iva)],
      ...aparte.resumen,
    ],
    hojas: [
      siEstaVacia({ ...libro, nombre: 'IVA ventas' }, SIN_FACTURAS),
      siEstaVacia({ ...porComprobante, nombre: 'IVA ventas por comprobante' }, SIN_FACTURAS),
      ...aparte.hojas,
    ],
  };
}

/** Of a voucher `c`. The + keeps SQLite from looking for it among all those of its state. */
const DE_VERDAD = sql`+c.estado = 'autorizado' AND +c.ambiente = 'produccion'`;
/**
 * The condition for a voucher still waiting. It goes wherever DE_VERDAD goes, and since both
 * compare the same state, no voucher meets the two at once.
 */
const PENDIENTE = sql`+c.estado = 'pendiente'`;
/**
 * A credit note counts against the invoices: an invoice of 10.000 and a note of 3.000 total 7.000.
 */
const SIGNO = sql`IIF(c.clase = 'nota_credito', -1, 1)`;

/**
 * Moves a UTC instant back three hours before taking its date, so 01:30 on the 2nd counts for the
 * 1st. Sales and collections both go through it, which lets their days be matched as text.
 */
const diaDe = (instante: Sql) => sql`date(${instante}, '-3 hours')`;

/**
 * One day's sales. What is neither conFactura nor esperando has no invoice, so that third part is
 * worked out by loQueQueda and not read.
 */
interface DiaFacturado {
  dia: string;
  vendido: number;
  conFactura: number;
  esperando: number;
}

/**
 * What came back with a credit note of its own follows that note, and the rest of the sale its invoice. An annulment
 * that was undone leaves a note, the invoice that took it back and another note: they are taken by their net.
 */
async function conYSinFactura(db: Base, mes: PeriodoMes): Promise<Seccion> {
  // Both helpers refer to the sale as `v`, so they only work inside a query that calls it that.
  const tieneFactura = (como: Sql) =>
    sql`EXISTS (SELECT 1 FROM comprobantes c WHERE c.venta_id = v.id AND ${FACTURA_VIGENTE} AND ${como})`;
  const enNotas = (como: Sql) =>
    sql`(SELECT TOTAL(${SIGNO} * c.total_centavos) FROM comprobantes c
         WHERE c.venta_id = v.id AND c.detalle IS NOT NULL AND ${como})`;
  // Notes count as negative, so subtracting them puts back what they took off. With an IMPORTE of
  // 7.000 and a note of 3.000, resto is 10.000. If invoice and note are both authorized,
  // conFactura is 10.000 - 3.000 = 7.000. If the note is still pending, conFactura is 10.000 and
  // esperando is -3.000. Either way the sale adds up to 7.000.
  const resto = sql`${IMPORTE} - ${enNotas(sql`c.estado <> 'descartado'`)}`;
  const dias = await sumarPorTramos<DiaFacturado>(
    db,
    mes,
    (tramo) => sql`SELECT ${diaDe(sql`v.fecha`)} AS dia, SUM(${IMPORTE}) AS vendido,
                          TOTAL(IIF(${tieneFactura(DE_VERDAD)}, ${resto}, 0) + ${enNotas(DE_VERDAD)}) AS conFactura,
                          TOTAL(IIF(${tieneFactura(PENDIENTE)} AND NOT ${tieneFactura(DE_VERDAD)}, ${resto}, 0)
                                + ${enNotas(PENDIENTE)}) AS esperando
                   FROM ventas v WHERE ${contadas(tramo)} GROUP BY dia ORDER BY dia`,
    { por: (d) => d.dia, sumar: ['vendido', 'conFactura', 'esperando'] },
  );
  const loQueQueda = (d: DiaFacturado) => d.vendido - d.conFactura - d.esperando;
  const esperando = sumarPor(dias, (d) => d.esperando);
  const resumen: Renglon[] = [['Vendido sin factura', sumaXlsx(dias, loQueQueda)]];
  // The line shows up only when the month's net amount waiting is above zero.
  if (esperando > 0) resumen.push(['Con la factura esperando a ARCA', pesosXlsx(esperando)]);
  const hoja = hojaConTotal<DiaFacturado>(
    'Ventas con y sin factura',
    [
      ['Día', 'fecha', 14, (d) => d.dia],
      importe('Vendido', 15, (d) => d.vendido),
      importe('Con factura', 15, (d) => d.conFactura),
      importe('Factura esperando a ARCA', 20, (d) => d.esperando),
      importe('Sin factura', 15, loQueQueda),
    ],
    dias,
  );
  return { resumen, hojas: [hoja] };
}

/**
 * What came in on one day by one means. The same pair can come both from sales and from
 * collections apart, so amounts have to be added and not looked up.
 */
interface Cobrado {
  dia: string;
  medio: string;
  centavos: number;
}

/** Money that came in, by a sale or apart from one. */
export async function cobros(db: Base, mes: PeriodoMes): Promise<Seccion> {
  // Applied to both queries, so that the special means stay out of the sales' payments as well as
  // the separate collections.
  const esPlata = sql`medio NOT IN (${lista(MEDIOS_ESPECIALES)})`;
  const deVentas = await porTramos<Cobrado>(
    db,
    mes,
    (
      tramo,
    ) => sql`SELECT ${diaDe(sql`v.fecha`)} AS dia, medio, SUM(p.importe_centavos + p.recargo_centavos) AS centavos
                   FROM ventas v CROSS JOIN venta_pagos p ON p.venta_id = v.id
                   WHERE ${contadas(tramo)} AND ${esPlata} GROUP BY dia, medio`,
  );
  const aparte = filas<Cobrado>(
    db,
    sql`SELECT ${diaDe(sql`fecha`)} AS dia, medio, SUM(importe_centavos) AS centavos FROM cobros
        WHERE activo = 1 AND ${entre(sql`fecha`, mes)} AND ${esPlata} GROUP BY dia, medio`,
  );
  // The two lists come one after the other, so they are put in order of day before being grouped
  // for the sheet. Days are year-first text, which sorts as the calendar does.
  const todos = [...deVentas, ...aparte].sort((a, b) => a.dia.localeCompare(b.dia));
  const usados = [...new Set(todos.map((c) => c.medio))].sort();
  // Means in use follow the order of MEDIOS, and those it doesn't list go last, alphabetically. If
  // MEDIOS were a, b, c and the month used x, c and a, the columns would be a, c, x. The Set drops
  // the repeats.
  const medios = [...new Set([...MEDIOS.filter((medio) => usados.includes(medio)), ...usados])];
  // Without a `medio` it adds up everything, which is how the totals are made from the same rows
  // as the columns.
  const suma = (cuales: readonly Cobrado[], medio?: string) =>
    sumarPor(cuales, (c) => (medio === undefined || c.medio === medio ? c.centavos : 0));
  return {
    resumen: [
      ['COBROS'],
      ...medios.map((medio): Renglon => [`Cobrado en ${enUnaFrase(medio)}`, pesosXlsx(suma(todos, medio))]),
      ['Cobrado en total', pesosXlsx(suma(todos))],
    ],
    hojas: [
      hojaConTotal<[string, Cobrado[]]>(
        'Cobros por día',
        [
          ['Día', 'fecha', 14, ([dia]) => dia],
          ...medios.map((medio) =>
            importe<[string, Cobrado[]]>(nombreDe(medio), 15, ([, suyos]) => suma(suyos, medio)),
          ),
          importe('Total', 16, ([, suyos]) => suma(suyos)),
        ],
        [...agruparPor(todos, (c) => c.dia)],
      ),
    ],
  };
}

/**
 * A means without a name of its own shows its identifier.
 */
const nombreDe = (medio: string) => NOMBRE_MEDIO_CAJA[medio] ?? medio;

/**
 * For use in the middle of a sentence. Lowering the case also lowers QR, so it is raised again,
 * but only where it stands as a word.
 */
const enUnaFrase = (medio: string) =>
  nombreDe(medio)
    .toLocaleLowerCase(LOCALE)
    .replace(/\bqr\b/, 'QR');
