/*
 * Measures the sales reports, each against a floor of plain SQL that reads its figures over the
 * whole period. Both the timings and the tasks first invoice the sales and set a goal through
 * preparar, which also fixes the dates they use. The timings call the report functions directly,
 * while the tasks ask for them over the owner's routes. The query lists at the end are put
 * together from shared fragments, so a change to one fragment moves the floor of several reports.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { crearLibro } from '#servidor/lib/archivos/planilla/index.ts';
import { funcionesActivas } from '#servidor/lib/nucleo/funciones.ts';
import type { Periodo } from '#servidor/lib/nucleo/respiro.ts';
import { archivoContador, guardarAjusteContador } from '#servidor/lib/reportes/contador/index.ts';
import { exportarReporte } from '#servidor/lib/reportes/exportarReporte.ts';
import { indicadores } from '#servidor/lib/reportes/indicadores/index.ts';
import { periodoMes } from '#servidor/lib/reportes/periodo.ts';
import { reporte } from '#servidor/lib/reportes/reporteVentas.ts';
import { guardarMeta, mesActual, miMes, vendedoresDelPeriodo } from '#servidor/lib/reportes/vendedores.ts';
import { buscarVentas, exportarVentas } from '#servidor/lib/ventas/historialVentas.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import { NOMBRE_MEDIO } from '#shared/ventas.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { duenoDe, supermercado } from '../comun.ts';
import { facturarTodo } from './arca.ts';

export const REPORTES: Ala = { local: supermercado, tiempos, tareas };

/** All the shop's sales lie in its last year, and the month is a whole one. */
function preparar(db: Base) {
  facturarTodo(db);
  guardarAjusteContador(db, { sinFactura: true });
  guardarMeta(db, duenoDe(db).id, { comisionPorcentaje: 2, objetivoCentavos: 1_000_000_000 });
  // The end is tomorrow because the queries leave it out: 364 days back plus today make 365 days.
  // Going back 45 days always lands in an earlier month, so it is complete: from 20 June it gives
  // 6 May, cut to the year and month of May.
  return { desde: haceDias(364), hasta: haceDias(-1), mes: dentroDe(-45).slice(0, 7) };
}

function tiempos(db: Base): Medida[] {
  const { desde, hasta, mes } = preparar(db);
  // Prepares a report's queries once and runs them all with the same named parameters. A list may
  // use only some of them, but the period given must have each one its queries name.
  const medida = (
    que: string,
    hacer: () => unknown,
    consultas: string[],
    periodo: Periodo = { desde, hasta },
  ) => {
    const preparadas = consultas.map((consulta) => db.prepare(consulta));
    return { que, veces: 3, hacer, piso: () => preparadas.map((consulta) => consulta.all(periodo)) };
  };
  const libro = () => exportarReporte(db, desde, hasta, false, NOMBRE_MEDIO);
  return [
    medida('El reporte de un año', () => reporte(db, desde, hasta, false), DEL_REPORTE),
    medida('Sus indicadores', () => indicadores(db, desde, hasta, funcionesActivas(db)), DE_LOS_INDICADORES),
    medida('Sus vendedores', () => vendedoresDelPeriodo(db, desde, hasta), DE_LOS_VENDEDORES),
    medida('Su planilla', async () => crearLibro(await libro()), [...DE_LA_PLANILLA, ...DE_LOS_VENDEDORES]),
    medida('El mes del contador', () => archivoContador(db, mes), DEL_CONTADOR, periodoMes(mes)),
    medida('Mi mes', () => miMes(db, duenoDe(db).id), DE_LOS_VENDEDORES, mesActual()),
    medida('Buscar en el historial', () => buscarVentas(db, { q: 'leche' }), DE_LA_BUSQUEDA),
    medida('Las filas del historial entero', () => exportarVentas(db, {}, true), DEL_HISTORIAL),
  ];
}

function tareas(db: Base, dueno: Dueno): Tarea[] {
  const { desde, hasta, mes } = preparar(db);
  // Every route gets the same three parameters, whichever of them it reads.
  const ver = (que: string, ruta: string, campo?: string): Tarea => ({
    que,
    hacer: () => dueno.get(`/reportes${ruta}?desde=${desde}&hasta=${hasta}&mes=${mes}`, campo),
  });
  return [
    ver('El reporte de un año', '', 'ventas'),
    { ...ver('El de una tienda de ropa', '', 'ventas'), rubro: 'ropa' },
    { ...ver('El de una peluquería de mascotas', '', 'ventas'), rubro: 'petshop' },
    ver('Sus indicadores', '/indicadores', 'promociones'),
    ver('Sus vendedores', '/vendedores'),
    ver('Su planilla', '/exportar'),
    ver('El mes del contador', '/contador'),
    ver('Mi mes', '/mi-mes', 'objetivoCentavos'),
  ];
}

// --- The floors: each figure as one query over the whole period ------------------------------------

const entre = (instante: string) => `${instante} >= @desde AND ${instante} < @hasta`;
/**
 * The start counts and the end doesn't, so a sale at the exact limit of two adjoining periods
 * falls in only one. Queries that use this must call the sales table v.
 */
const CERRADAS = `${entre('v.fecha')} AND v.estado = 'cerrada'`;
const IMPORTE = 'COUNT(*), SUM(v.total_centavos + v.recargo_centavos)';
/**
 * A sale with no seller of its own goes to the user who made it.
 */
const QUIEN = 'COALESCE(v.vendedor_id, v.usuario_id)';
/**
 * In SQLite, CROSS JOIN also fixes the order: the sales are walked first and their items looked
 * up, instead of starting from the whole items table.
 */
const RENGLONES = 'ventas v CROSS JOIN venta_items i ON i.venta_id = v.id';
/**
 * Units, income and cost. Cost is per unit: 3 units at 250 add 750.
 */
const VENDIDO = 'SUM(i.cantidad), SUM(i.total_centavos), SUM(i.costo_unitario_centavos * i.cantidad)';
/**
 * Grouping by column 1 means the key is written once, and it has to be a single expression.
 */
const ventasPor = (clave: string) => `SELECT ${clave}, ${IMPORTE} FROM ventas v WHERE ${CERRADAS} GROUP BY 1`;

const TOTALES = `SELECT ${IMPORTE}, SUM(v.descuento_centavos + v.promo_centavos) FROM ventas v WHERE ${CERRADAS}`;
/**
 * Can't reuse CERRADAS, which already fixes the other state.
 */
const ANULADAS = `SELECT ${IMPORTE} FROM ventas v WHERE ${entre('v.fecha')} AND v.estado = 'anulada'`;
const COSTO = `SELECT ${VENDIDO} FROM ${RENGLONES} WHERE ${CERRADAS}`;
/**
 * Column 3 is the sum of units, so the best sellers come first. Lines with zero or negative
 * quantity stay out here, though COSTO counts them. The text ends in ORDER BY so that a LIMIT can
 * be added after it.
 */
const ARTICULOS = `SELECT i.nombre, i.unidad, ${VENDIDO} FROM ${RENGLONES} WHERE ${CERRADAS} AND i.cantidad > 0
                   GROUP BY i.variante_id ORDER BY 3 DESC`;
const CATEGORIAS = `SELECT p.categoria_id, ${VENDIDO} FROM ${RENGLONES} JOIN productos p ON p.id = i.producto_id
                    WHERE ${CERRADAS} AND i.cantidad > 0 GROUP BY 1`;
/**
 * The key appears only in the GROUP BY, so it may hold several expressions, as the accountant's
 * day and payment method do.
 */
const pagosPor = (clave: string) =>
  `SELECT SUM(p.importe_centavos + p.recargo_centavos) FROM ventas v CROSS JOIN venta_pagos p ON p.venta_id = v.id
   WHERE ${CERRADAS} GROUP BY ${clave}`;
const COBROS = `SELECT SUM(importe_centavos) FROM cobros WHERE activo = 1 AND ${entre('fecha')}`;

/**
 * The three-hour shift comes before taking the day or the hour: 01:30 on the 10th counts as 22:30
 * on the 9th.
 */
const DE_LAS_CIFRAS = [
  ...[TOTALES, ANULADAS, COSTO, COBROS, pagosPor('p.medio')],
  ...["date(v.fecha, '-3 hours')", "strftime('%H', v.fecha, '-3 hours')"].map(ventasPor),
];

const DE_LA_PLANILLA = [...DE_LAS_CIFRAS, ARTICULOS];

/**
 * The last query lists stocked products that had no closed sale in the period. Its window count is
 * worked out before the LIMIT: with 40 such products it returns 10 rows, each carrying 40.
 */
const DEL_REPORTE = [
  ...DE_LAS_CIFRAS,
  ventasPor(QUIEN),
  `${ARTICULOS} LIMIT 25`,
  CATEGORIAS,
  `SELECT p.nombre, SUM(s.stock) * p.costo_centavos, COUNT(*) OVER () FROM productos p JOIN variantes s ON s.producto_id = p.id
   WHERE p.activo = 1 AND p.creado < @desde AND p.id NOT IN (SELECT i.producto_id FROM ${RENGLONES} WHERE ${CERRADAS})
   GROUP BY p.id HAVING SUM(s.stock) > 0 ORDER BY 2 DESC LIMIT 10`,
];

/**
 * Stock losses add up negative: 2 units lost at a cost of 500 give -1000, and recounts that found
 * more are left out. The account balances have no start date, because a balance needs every
 * earlier movement.
 */
const DE_LOS_INDICADORES = [
  ...[TOTALES, ANULADAS, COSTO, ARTICULOS, CATEGORIAS],
  ...["strftime('%w', v.fecha, '-3 hours')", '(SELECT puesto_id FROM cajas WHERE id = v.caja_id)'].map(
    ventasPor,
  ),
  `SELECT m.tipo, SUM(m.cantidad * p.costo_centavos)
   FROM movimientos_stock m JOIN variantes s ON s.id = m.variante_id JOIN productos p ON p.id = s.producto_id
   WHERE m.tipo IN ('ajuste', 'perdida', 'recuento') AND ${entre('m.fecha')} AND m.cantidad < 0 GROUP BY 1`,
  `SELECT SUM(p.descuento_centavos), COUNT(DISTINCT v.id) FROM ventas v CROSS JOIN venta_promos p ON p.venta_id = v.id
   WHERE ${CERRADAS} GROUP BY p.promocion_id`,
  'SELECT SUM(importe_centavos) FROM cuenta_movimientos WHERE activo = 1 AND fecha < @hasta GROUP BY cliente_id',
];

/**
 * MAX and MIN with two arguments work on each line: quantities 5 and -2 add 5 units, and only
 * negative amounts reach the last sum.
 */
const DE_LOS_VENDEDORES = [
  ventasPor(QUIEN),
  `SELECT ${QUIEN}, SUM(MAX(i.cantidad, 0)), SUM(MIN(i.total_centavos, 0)) FROM ${RENGLONES} WHERE ${CERRADAS} GROUP BY 1`,
];

const DEL_CONTADOR = [
  ...[TOTALES, COBROS, pagosPor("date(v.fecha, '-3 hours'), p.medio")],
  `SELECT date(v.fecha, '-3 hours'), c.estado, ${IMPORTE} FROM ventas v LEFT JOIN comprobantes c ON c.venta_id = v.id
   WHERE ${CERRADAS} GROUP BY 1, 2`,
  `SELECT c.*, v.numero FROM comprobantes c LEFT JOIN ventas v ON v.id = c.venta_id
   WHERE c.fecha BETWEEN @primero AND @ultimo ORDER BY c.fecha, c.tipo, c.numero`,
  ...['compras', 'gastos', 'caja_movimientos'].map(
    (tabla) => `SELECT * FROM ${tabla} WHERE ${entre('fecha')}`,
  ),
];

/**
 * The word must match the one searched in tiempos. The parentheses keep the dates applying to both
 * sides of the OR, and EXISTS counts a sale once however many of its items match.
 */
const DE_LA_BUSQUEDA = [
  `SELECT ${IMPORTE} FROM ventas v WHERE ${entre('v.fecha')} AND (normalizar(v.cliente) LIKE '%leche%'
     OR EXISTS (SELECT 1 FROM venta_items i WHERE i.venta_id = v.id AND normalizar(i.nombre) LIKE '%leche%'))`,
];

/**
 * No state filter here, so cancelled sales are read too. Items and payments are read apart: a sale
 * with 4 items and 2 payments gives 6 rows, where a single join would give 8.
 */
const DEL_HISTORIAL = [
  `SELECT v.*, c.tipo, c.numero AS factura FROM ventas v LEFT JOIN comprobantes c ON c.venta_id = v.id WHERE ${entre('v.fecha')}`,
  `SELECT i.venta_id, i.nombre, i.unidad, i.cantidad, i.precio_unitario_centavos, i.descuento_centavos, i.total_centavos,
          i.costo_unitario_centavos FROM ${RENGLONES} WHERE ${entre('v.fecha')}`,
  `SELECT p.venta_id, p.medio FROM ventas v CROSS JOIN venta_pagos p ON p.venta_id = v.id WHERE ${entre('v.fecha')}`,
];
