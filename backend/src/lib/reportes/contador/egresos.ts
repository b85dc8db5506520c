/*
 * Builds the accountant's sections for money going out: purchases, business expenses and till
 * movements. Each exported function queries one month and returns a `Seccion`, summary rows and
 * sheets made from the same records, so the two agree. Amounts stay in centavos until `sumaXlsx`,
 * `importe` or `pesosXlsx` turns them into pesos for the sheet. The sections overlap on purpose,
 * as an expense paid in cash is also in the till, so their totals must not be added together.
 */
import {
  conIvaDiscriminado,
  type FacturaCompra,
  MEDIOS_GASTO,
  NOMBRE_COMPROBANTE_COMPRA,
  totalFacturaCompra,
} from '#shared/compras.ts';
import type { Base } from '../../../db/conexion.ts';
import { filas, sql } from '../../../db/sql.ts';
import { armarHoja, type Columna, pesosXlsx } from '../../archivos/planilla/index.ts';
import { entre, sumarGrupos } from '../../ventas/sumas.ts';
import { mayores, SIN_CATEGORIA } from '../desglose.ts';
import type { PeriodoMes } from '../periodo.ts';
import { hojaConTotal, importe, type Renglon, type Seccion, sumaXlsx } from './hojas.ts';

/** What was bought and spent, and what went into or out of the till by hand. */

interface DatosCompra {
  fecha: string;
  numero: number;
  proveedor: string;
  cuit: string | null;
  remito: string | null;
  total: number;
  pagado: number;
}

/**
 * Keeps the invoice's figures apart from the purchase's own, so they can be handed whole to the
 * shared invoice functions.
 */
interface Compra extends DatosCompra {
  factura: FacturaCompra;
}

export function compras(db: Base, mes: PeriodoMes): Seccion {
  // Only received purchases count. The aliases have to match the fields of `FacturaCompra`: the
  // mapping names the purchase's own columns and whatever remains becomes `factura`, so a column
  // added to the select lands there unless it is named too.
  const todas = filas<DatosCompra & FacturaCompra>(
    db,
    sql`SELECT c.fecha, c.numero, COALESCE(p.nombre, 'Sin proveedor') AS proveedor, p.cuit, c.remito,
               c.total_centavos AS total, c.pagado_centavos AS pagado, c.comprobante_tipo AS tipo,
               c.neto21_centavos AS neto21Centavos, c.iva21_centavos AS iva21Centavos,
               c.neto105_centavos AS neto105Centavos, c.iva105_centavos AS iva105Centavos,
               c.otros_impuestos_centavos AS otrosCentavos, c.exento_centavos AS exentoCentavos
        FROM compras c LEFT JOIN proveedores p ON p.id = c.proveedor_id
        WHERE c.estado = 'recibida' AND ${entre(sql`c.fecha`, mes)} ORDER BY c.fecha, c.numero`,
  ).map(
    ({ fecha, numero, proveedor, cuit, remito, total, pagado, ...factura }): Compra => ({
      ...{ fecha, numero, proveedor, cuit, remito, total, pagado },
      factura,
    }),
  );
  // Purchases whose invoice type states its VAT. Only these enter the VAT sheet and the VAT and
  // perceptions rows, while the total of the month and the second sheet take them all.
  const conIva = todas.filter((c) => conIvaDiscriminado(c.factura.tipo));
  // The count of purchases without invoice data goes as text, since a number would be shown as
  // money. What went to the account is the total less what was paid on receipt: 100000 less 60000
  // centavos leaves $ 400.
  return {
    resumen: [
      ['COMPRAS'],
      ['Compras del mes', sumaXlsx(todas, (c) => c.total)],
      [
        'IVA de las compras (facturas A)',
        sumaXlsx(conIva, ({ factura: f }) => f.iva21Centavos + f.iva105Centavos),
      ],
      ['Percepciones e impuestos en compras', sumaXlsx(conIva, (c) => c.factura.otrosCentavos)],
      ['Compras sin datos de factura', String(todas.filter((c) => !c.factura.tipo).length)],
    ],
    hojas: [
      hojaConTotal<Compra>(
        'IVA compras',
        [
          FECHA,
          ...COLUMNAS_COMPROBANTE,
          importe('Neto 21 %', 14, (c) => c.factura.neto21Centavos),
          importe('IVA 21 %', 13, (c) => c.factura.iva21Centavos),
          importe('Neto 10,5 %', 14, (c) => c.factura.neto105Centavos),
          importe('IVA 10,5 %', 13, (c) => c.factura.iva105Centavos),
          importe('Percepciones e impuestos', 16, (c) => c.factura.otrosCentavos),
          importe('Exento o no gravado', 15, (c) => c.factura.exentoCentavos),
          importe('Total', 14, (c) => totalFacturaCompra(c.factura, c.total)),
          NUMERO,
        ],
        conIva,
      ),
      hojaConTotal<Compra>(
        'Compras',
        [
          FECHA,
          NUMERO,
          ...COLUMNAS_COMPROBANTE,
          importe('Total', 14, (c) => c.total),
          importe('Pagado al recibir', 14, (c) => c.pagado),
          importe('Fue a la cuenta', 14, (c) => c.total - c.pagado),
          ['Datos de la factura', 'texto', 20, (c) => estadoDeLosDatos(c.factura)],
        ],
        todas,
      ),
    ],
  };
}

/**
 * Comes first in the sheets built with `hojaConTotal`, which puts the label of the total in the
 * first column. An amount placed there would lose its sum.
 */
const FECHA: Columna<{ fecha: string }> = ['Fecha', 'fecha', 11, (r) => r.fecha];
const CUIT: Columna<{ cuit: string | null }> = ['CUIT', 'texto', 15, (r) => r.cuit];
const NUMERO: Columna<Compra> = ['Compra N.º', 'numero', 10, (c) => c.numero];

/**
 * Shared by both purchase sheets. Without an invoice type the voucher cell stays blank.
 */
const COLUMNAS_COMPROBANTE: readonly Columna<Compra>[] = [
  ['Proveedor', 'texto', 28, (c) => c.proveedor],
  CUIT,
  ['Comprobante', 'texto', 12, ({ factura: { tipo } }) => tipo && NOMBRE_COMPROBANTE_COMPRA[tipo]],
  ['Número', 'texto', 16, (c) => c.remito],
];

/**
 * Without a type nothing is known. An invoice that states VAT needs at least one net or exempt
 * amount: with both nets at 0 and 50000 centavos exempt it is complete, with all three at 0 it
 * isn't. Other types need no amounts.
 */
function estadoDeLosDatos({ tipo, neto21Centavos, neto105Centavos, exentoCentavos }: FacturaCompra): string {
  if (!tipo) return 'Sin datos';
  const sinImportes = !neto21Centavos && !neto105Centavos && !exentoCentavos;
  return conIvaDiscriminado(tipo) && sinImportes ? 'Falta el neto y el IVA' : 'Completos';
}

interface Gasto {
  fecha: string;
  categoria: string;
  aQuien: string | null;
  cuit: string | null;
  detalle: string | null;
  comprobante: string | null;
  medio: string;
  centavos: number;
}

/**
 * A payment method that isn't listed here is shown by its stored code.
 */
const COMO_SE_PAGO: Readonly<Record<string, string>> = { ...MEDIOS_GASTO, efectivo: 'Efectivo' };

export function gastosDelNegocio(db: Base, { primero, ultimo }: PeriodoMes): Seccion {
  // Takes only active expenses, from `primero` to `ultimo` with both ends included. One without a
  // category is kept by the left join and falls under `SIN_CATEGORIA`.
  const gastos = filas<Gasto>(
    db,
    sql`SELECT g.fecha, COALESCE(c.nombre, ${SIN_CATEGORIA}) AS categoria, g.a_quien AS aQuien, g.cuit, g.detalle,
               g.comprobante, g.medio, g.importe_centavos AS centavos
        FROM gastos g LEFT JOIN gasto_categorias c ON c.id = g.categoria_id
        WHERE g.activo = 1 AND g.fecha BETWEEN ${primero} AND ${ultimo} ORDER BY g.fecha, g.id`,
  );
  // Groups by the name and not the id, so two categories with the same name would give one row.
  const categorias = sumarGrupos(gastos, { por: (g) => g.categoria, sumar: ['centavos'] });
  return {
    resumen: [
      ['GASTOS DEL NEGOCIO'],
      ...mayores(categorias, (c) => c.centavos).map((c): Renglon => [c.categoria, pesosXlsx(c.centavos)]),
      [
        'Gastos del negocio en total (los pagados en efectivo también están en "Gastos de la caja")',
        sumaXlsx(gastos, (g) => g.centavos),
      ],
    ],
    hojas: [
      hojaConTotal<Gasto>(
        'Gastos del negocio',
        [
          FECHA,
          ['Categoría', 'texto', 22, (g) => g.categoria],
          ['A quién', 'texto', 26, (g) => g.aQuien],
          CUIT,
          ['Detalle', 'texto', 34, (g) => g.detalle],
          ['Comprobante', 'texto', 22, (g) => g.comprobante],
          ['Cómo se pagó', 'texto', 20, (g) => COMO_SE_PAGO[g.medio] ?? g.medio],
          importe('Importe', 14, (g) => g.centavos),
        ],
        gastos,
      ),
    ],
  };
}

interface Movimiento {
  fecha: string;
  tipo: string;
  motivo: string | null;
  /**
   * 1 for pesos and 0 for dollars, in which case `centavos` holds cents of a dollar and must stay
   * out of the sums.
   */
  enPesos: 0 | 1;
  centavos: number;
  usuario: string | null;
}

const NOMBRE_TIPO: Readonly<Record<string, string>> = {
  gasto: 'Gasto',
  retiro: 'Retiro',
  ingreso: 'Ingreso',
  cierre: 'Cierre',
};

/**
 * Dollars are listed, and added to nothing, and so is what a closing didn't leave in the drawer: where nobody said how
 * much was left, the next shift began with it.
 */
export function movimientosDeCaja(db: Base, mes: PeriodoMes): Seccion {
  const aMano = filas<Movimiento>(
    db,
    sql`SELECT m.fecha, m.tipo, m.motivo, m.moneda = 'ARS' AS enPesos, m.importe_centavos AS centavos, u.nombre AS usuario
        FROM caja_movimientos m LEFT JOIN usuarios u ON u.id = m.usuario_id
        WHERE m.activo = 1 AND ${entre(sql`m.fecha`, mes)} ORDER BY m.fecha, m.id`,
  );
  // What was counted less what was left, or less what the next shift at the same post began with.
  // Counted 150000 and begun with 50000 centavos gives $ 1.000. `IS` also matches tills without a
  // post. With nothing noted and no later shift the result is NULL, so the closing isn't listed
  // until there is one.
  const alCerrar = filas<Movimiento>(
    db,
    sql`SELECT c.cerrada AS fecha, 'cierre' AS tipo, 'Lo que no quedó en el cajón' AS motivo, 1 AS enPesos,
               c.contado_centavos - COALESCE(c.dejado_centavos, (
                 SELECT inicial_centavos FROM cajas
                 WHERE puesto_id IS c.puesto_id AND id > c.id ORDER BY id LIMIT 1)) AS centavos, u.nombre AS usuario
        FROM cajas c LEFT JOIN usuarios u ON u.id = c.usuario_cierre
        WHERE ${entre(sql`c.cerrada`, mes)} AND centavos > 0`,
  );
  // The closings come from their own query and without an order, so both lists are sorted together
  // here. The sort is stable: at the same instant, movements entered by hand come first.
  const movimientos = [...aMano, ...alCerrar].sort((a, b) => a.fecha.localeCompare(b.fecha));
  // Dollars add 0. It is asked for three types only, which is how `cierre` stays out of the
  // summary.
  const suma = (tipo: string) =>
    sumaXlsx(movimientos, (m) => (m.tipo === tipo && m.enPesos ? m.centavos : 0));
  // The column appears only if some movement is in dollars; a month with none, or with no
  // movements, goes without it.
  const moneda: Columna<Movimiento> = ['Moneda', 'texto', 10, (m) => (m.enPesos ? 'Pesos' : 'Dólares')];
  // Uses `armarHoja` without a total row, because one sum over income, withdrawals and two
  // currencies would mean nothing.
  return {
    resumen: [
      ['CAJA'],
      ['Gastos de la caja (incluye pagos en efectivo a proveedores)', suma('gasto')],
      ['Retiros de la caja', suma('retiro')],
      ['Ingresos a la caja', suma('ingreso')],
    ],
    hojas: [
      armarHoja<Movimiento>(
        'Gastos y retiros',
        [
          ['Fecha', 'fechaHora', 16, (m) => m.fecha],
          ['Tipo', 'texto', 10, (m) => NOMBRE_TIPO[m.tipo] ?? m.tipo],
          ['Motivo', 'texto', 40, (m) => m.motivo],
          ...(movimientos.every((m) => m.enPesos) ? [] : [moneda]),
          ['Importe', 'dinero', 14, (m) => pesosXlsx(m.centavos)],
          ['Cargó', 'texto', 22, (m) => m.usuario],
        ],
        movimientos,
      ),
    ],
  };
}
