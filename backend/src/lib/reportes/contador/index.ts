/*
 * Puts together the accountant's workbook for one month and keeps its single setting.
 * `archivoContador` resolves the month, has each section read its part of the database, and then
 * joins their summary rows into a first sheet, followed by the sheets of each section. The setting
 * decides whether `ventas` also tells what was sold without invoice.
 */
import type { Base } from '../../../db/conexion.ts';
import { armarHoja, type HojaXlsx } from '../../archivos/planilla/index.ts';
import { guardarAjuste, leerAjuste } from '../../nucleo/ajustes.ts';
import { leerComercio } from '../../nucleo/comercio.ts';
import { campos } from '../../nucleo/entrada.ts';
import { enUnMomento } from '../../nucleo/momento.ts';
import { type PeriodoMes, periodoMes } from '../periodo.ts';
import { compras, gastosDelNegocio, movimientosDeCaja } from './egresos.ts';
import { type Renglon, type Seccion, siEstaVacia } from './hojas.ts';
import { cobros, ventas } from './ingresos.ts';

/** All that the accountant needs of a month, in one workbook. */

export interface AjusteContador {
  /** Whether the file also tells what was sold without an invoice. */
  sinFactura: boolean;
}

const AJUSTE = 'contador';

/**
 * Used for reading and for saving, so both follow one rule: only a real `true` turns it on, and
 * the text `true` doesn't.
 */
const aAjuste = (valor: unknown): AjusteContador => ({ sinFactura: campos(valor).sinFactura === true });

export const leerAjusteContador = (db: Base) => aAjuste(leerAjuste(db, AJUSTE));

export const guardarAjusteContador = (db: Base, valor: unknown) => guardarAjuste(db, AJUSTE, aAjuste(valor));

export async function archivoContador(
  db: Base,
  mes: unknown,
): Promise<{ nombre: string; hojas: HojaXlsx[] }> {
  const periodo = periodoMes(mes);
  // All sections, and the setting too, read through the same `momento`, so that their figures
  // belong together.
  const [comercio, vendido, cobrado, comprado, caja, gastos] = await enUnMomento(
    db,
    async (momento) =>
      [
        encabezado(momento, periodo),
        await ventas(momento, periodo, leerAjusteContador(momento).sinFactura),
        await cobros(momento, periodo),
        compras(momento, periodo),
        movimientosDeCaja(momento, periodo),
        gastosDelNegocio(momento, periodo),
      ] as const,
  );
  const resumen = armarHoja<Renglon>(
    'Resumen',
    [
      ['Concepto', 'texto', 80, ([concepto]) => concepto],
      ['Valor', 'dinero', 22, ([, valor]) => valor],
    ],
    [comercio, vendido, cobrado, comprado, caja, gastos].flatMap((s) => s.resumen),
  );
  // The till goes last here, though in the summary it comes before the expenses.
  const hojas = [vendido, cobrado, comprado, gastos, caja].flatMap((s) => s.hojas);
  return {
    nombre: `Para el contador - ${periodo.nombre}`,
    hojas: [resumen, ...hojas].map((hoja) => siEstaVacia(hoja, 'No hay movimientos en el mes.')),
  };
}

function encabezado(db: Base, { titulo }: PeriodoMes): Seccion {
  // Without shop data the rows remain, with blank values.
  const comercio = leerComercio(db);
  return {
    resumen: [
      ['Comercio', comercio?.nombre],
      ['CUIT', comercio?.cuit],
      ['Frente al IVA', comercio?.condicionIva],
      ['Mes', titulo],
    ],
    hojas: [],
  };
}
