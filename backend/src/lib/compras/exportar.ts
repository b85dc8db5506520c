/*
 * Prepares purchases and supplier accounts as spreadsheet sheets. `exportarCompras` first fixes
 * the list of ids, then reads purchases and lines batch by batch and adds them to two long sheets.
 * `exportarCuentasProveedores` fills a single sheet from `cuentasProveedores`. Each column is a
 * tuple of heading, kind, width and the function that takes its value from the row.
 */
import { importeComprado, NOMBRE_COMPROBANTE_COMPRA, nombreEstadoCompra } from '#shared/compras.ts';
import { agruparPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, sql } from '../../db/sql.ts';
import {
  armarHoja,
  type Columna,
  type FilasEmpacadas,
  type HojaXlsx,
  hojaLarga,
  pesosXlsx,
} from '../archivos/planilla/index.ts';
import { soloLas } from '../nucleo/entrada.ts';
import { enTandas } from '../nucleo/respiro.ts';
import { vocabularioDe } from '../nucleo/rubro.ts';
import { cuentasProveedores } from './cuentas.ts';
import {
  COMPRAS,
  condicionesCompras,
  type FiltroCompras,
  leerRenglones,
  leerResumenes,
  type RenglonCompra,
  type ResumenCompra,
} from './ficha.ts';

/** All that the filter selects, and their articles. Read in turns: a purchase may have hundreds of lines. */
export async function exportarCompras(db: Base, filtro: FiltroCompras): Promise<HojaXlsx<FilasEmpacadas>[]> {
  // Reading just the ids settles the selection and its order before the first pause between
  // batches. At most 200000 purchases are exported.
  const ids = columna<number>(
    db,
    sql`SELECT c.id FROM ${COMPRAS} ${condicionesCompras(filtro)} LIMIT 200000`,
  );
  const { Producto, Productos } = vocabularioDe(db);
  const deCompras = hojaLarga('Compras', columnasCompra(Productos));
  const deArticulos = hojaLarga(`${Productos} comprados`, columnasArticulo(Producto));
  for await (const tanda of enTandas(ids, 4)) {
    // One query brings the lines of the whole batch; grouping them by purchase avoids a query for
    // each.
    const renglones = agruparPor(leerRenglones(db, tanda), (r) => r.compraId);
    // `json_each` gives each id its position as `key`: for [9, 4, 7] the keys are 0, 1 and 2. The
    // JOIN limits the reading to the batch and the ORDER BY restores the order of the filter,
    // which a plain IN wouldn't keep.
    const enOrden = sql`JOIN json_each(${JSON.stringify(tanda)}) pedida ON pedida.value = c.id ORDER BY pedida.key`;
    const compras = leerResumenes(db, enOrden);
    deCompras.agregar(compras);
    // A purchase without lines adds no row here, though it is still in the first sheet.
    deArticulos.agregar(
      compras.flatMap((compra) => (renglones.get(compra.id) ?? []).map((renglon) => ({ compra, renglon }))),
    );
  }
  // Spread because each long sheet hands over a list of sheets, not one.
  return [...deCompras.hojas(), ...deArticulos.hojas()];
}

export function exportarCuentasProveedores(db: Base, solo?: unknown): HojaXlsx[] {
  return [
    armarHoja(
      'A pagar',
      [
        ['Proveedor', 'texto', 30, (c) => c.nombre],
        ['Teléfono', 'texto', 16, (c) => c.telefono],
        ['Saldo', 'dinero', 14, (c) => pesosXlsx(c.saldoCentavos)],
        ['Vencido', 'dinero', 14, (c) => pesosXlsx(c.vencidoCentavos)],
        ['Próximo vencimiento', 'fecha', 18, (c) => c.proximoVence],
      ],
      soloLas(solo, cuentasProveedores(db), (c) => c.proveedorId),
    ),
  ];
}

const deQuien = (compra: ResumenCompra) => compra.proveedor ?? 'Sin proveedor';

/**
 * An open or cancelled purchase gets an empty cell, so that it isn't mistaken for one received
 * with nothing paid.
 */
const siSeRecibio = ({ estado }: ResumenCompra, centavos: number) =>
  estado === 'recibida' ? pesosXlsx(centavos) : null;

/**
 * "Fue a la cuenta" is the total less what was paid on receipt: 1000 with 400 paid gives 600.
 * Later payments don't change it.
 */
const columnasCompra = (productos: string): readonly Columna<ResumenCompra>[] => [
  ['N.º', 'numero', 8, (c) => c.numero],
  ['Fecha', 'fecha', 12, (c) => c.fecha],
  ['Proveedor', 'texto', 28, deQuien],
  ['Comprobante', 'texto', 14, (c) => c.factura.tipo && NOMBRE_COMPROBANTE_COMPRA[c.factura.tipo]],
  ['Número', 'texto', 18, (c) => c.remito],
  ['Estado', 'texto', 18, nombreEstadoCompra],
  [productos, 'numero', 10, (c) => c.cantidadRenglones],
  ['Total', 'dinero', 14, (c) => pesosXlsx(c.totalCentavos)],
  ['Pagado al recibir', 'dinero', 14, (c) => siSeRecibio(c, c.pagadoCentavos)],
  ['Fue a la cuenta', 'dinero', 14, (c) => siSeRecibio(c, c.totalCentavos - c.pagadoCentavos)],
  ['Vence', 'fecha', 12, (c) => c.vence],
  ['Cargó', 'texto', 18, (c) => c.usuario],
  ['Notas', 'texto', 30, (c) => c.notas],
];

/**
 * Number, date and supplier are repeated in each line, so the rows can be sorted or filtered by
 * themselves.
 */
const columnasArticulo = (
  producto: string,
): readonly Columna<{ compra: ResumenCompra; renglon: RenglonCompra }>[] => [
  ['N.º de compra', 'numero', 12, (a) => a.compra.numero],
  ['Fecha', 'fecha', 12, (a) => a.compra.fecha],
  ['Proveedor', 'texto', 28, (a) => deQuien(a.compra)],
  [producto, 'texto', 40, (a) => a.renglon.nombre],
  // As a `numero`, 2,5 m would read as 3.
  ['Cantidad', 'texto', 10, (a) => a.renglon.cantidad],
  ['Costo', 'dinero', 13, (a) => pesosXlsx(a.renglon.costoCentavos)],
  ['Total', 'dinero', 14, (a) => pesosXlsx(importeComprado(a.renglon))],
  ['Estado', 'texto', 18, (a) => nombreEstadoCompra(a.compra)],
];
