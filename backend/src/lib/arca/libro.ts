import { DOC, NOMBRE_DOC, nombreAlicuota, nombreCondicionReceptor, numeroComprobante } from '#shared/arca.ts';
import { diaArgentino } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, sql } from '../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../archivos/planilla/index.ts';
import { crearRespiro, leerPorTandas, tramosDeVentas } from '../nucleo/respiro.ts';
import { contarPendientes } from './cola.ts';
import {
  type Comprobante,
  DIA,
  diaPorDia,
  type FiltroComprobantes,
  leerComprobantes,
} from './comprobantes.ts';
import { faltaParaFacturar } from './configuracion.ts';
import { SIN_FACTURA } from './tabla.ts';

/** How invoicing stands, and the VAT sales book for the accountant. Both read in turns. */

export interface ResumenFacturas {
  pendientes: number;
  rechazadas: number;
  ventasSinFactura: number;
  configurada: boolean;
}

export async function resumenFacturas(db: Base): Promise<ResumenFacturas> {
  let ventasSinFactura = 0;
  for await (const { desde, hasta } of tramosDeVentas(db, {})) {
    const delTramo = sql`SELECT COUNT(*) FROM ventas v WHERE v.fecha >= ${desde} AND v.fecha < ${hasta} AND ${SIN_FACTURA}`;
    ventasSinFactura += dato<number>(db, delTramo) ?? 0;
  }
  return {
    pendientes: contarPendientes(db),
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
  const ids = new Set<number>();
  for await (const delDia of diaPorDia(db, { desde, hasta, q })) {
    const suyos = columna<number>(db, sql`SELECT c.id FROM comprobantes c WHERE ${delDia} ORDER BY ${ORDEN}`);
    for (const id of suyos) ids.add(id);
  }
  const libro: Comprobante[] = [];
  const alicuotas = new Set<number>();
  const sumas = new Map<string, Suma>();
  const todos = await leerPorTandas([...ids], (tanda) => {
    const leidos = leerComprobantes(db, sql`c.id IN ${conjunto(tanda)} ORDER BY ${DIA}, ${ORDEN}`);
    for (const c of leidos.filter(vaAlLibro)) {
      libro.push(c);
      for (const a of c.iva)
        if (a.alicuota > 0 && (a.netoCentavos || a.ivaCentavos)) alicuotas.add(a.alicuota);
      sumas.set(c.nombre, sumar(sumas.get(c.nombre) ?? enCero(c.nombre), conSigno(c)));
    }
    return leidos;
  });
  const porNombre = [...sumas.values()];
  const total = porNombre.length > 0 ? [porNombre.reduce(sumar, enCero('Total del período'))] : [];
  return [
    await hojaEnTurnos('Libro IVA ventas', columnasDelLibro([...alicuotas].sort((a, b) => b - a)), libro),
    armarHoja('Resumen', COLUMNAS_RESUMEN, [...porNombre, ...total]),
    await hojaEnTurnos('Todos los comprobantes', COLUMNAS_TODOS, todos),
  ];
}

const ORDEN = sql`c.tipo, c.punto_venta, c.numero, c.id`;

const vaAlLibro = (c: Comprobante) => c.estado === 'autorizado' && c.ambiente === 'produccion';

const signo = (c: Comprobante) => (c.clase === 'nota_credito' ? -1 : 1);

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

async function hojaEnTurnos(
  nombre: string,
  columnas: readonly Columna<Comprobante>[],
  comprobantes: readonly Comprobante[],
): Promise<HojaXlsx> {
  const respirar = crearRespiro();
  const hoja = armarHoja(nombre, columnas, []);
  const filas = [...hoja.filas];
  for (const c of comprobantes) {
    filas.push(columnas.map(([, , , valor]) => valor(c) ?? null));
    await respirar();
  }
  return { ...hoja, filas };
}

const dinero = (
  titulo: string,
  ancho: number,
  centavos: (c: Comprobante) => number,
): Columna<Comprobante> => [titulo, 'dinero', ancho, (c) => pesosXlsx(signo(c) * centavos(c))];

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

function columnasDelLibro(alicuotas: readonly number[]): Columna<Comprobante>[] {
  const de = (c: Comprobante, alicuota: number) => c.iva.find((a) => a.alicuota === alicuota);
  return [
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
    ...alicuotas.flatMap((alicuota) => [
      dinero(`Neto ${nombreAlicuota(alicuota)}`, 14, (c) => de(c, alicuota)?.netoCentavos ?? 0),
      dinero(`IVA ${nombreAlicuota(alicuota)}`, 13, (c) => de(c, alicuota)?.ivaCentavos ?? 0),
    ]),
    dinero('Neto total', 14, (c) => c.netoCentavos),
    dinero('IVA total', 13, (c) => c.ivaCentavos),
    TOTAL,
    ['CAE', 'texto', 16, (c) => c.cae],
    ['Vence el CAE', 'fecha', 12, (c) => c.caeVence],
    VENTA,
  ];
}

const COLUMNAS_RESUMEN: readonly Columna<Suma>[] = [
  ['Comprobante', 'texto', 26, (s) => s.nombre],
  ['Cantidad', 'numero', 10, (s) => s.cantidad],
  ['Neto', 'dinero', 16, (s) => pesosXlsx(s.neto)],
  ['IVA', 'dinero', 16, (s) => pesosXlsx(s.iva)],
  ['Total', 'dinero', 16, (s) => pesosXlsx(s.total)],
];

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

function nombreEstado({ estado, ambiente }: Comprobante): string {
  if (estado === 'autorizado') return ambiente === 'produccion' ? 'Autorizada' : 'Autorizada (de prueba)';
  return estado === 'rechazado' ? 'Para revisar' : 'Esperando a ARCA';
}
