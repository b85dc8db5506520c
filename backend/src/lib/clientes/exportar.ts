/*
 * Turns the filtered customer list into a one-sheet workbook: the ids are chosen first, their
 * records are read in batches, and each column takes its value from the record. The caller decides
 * whether the tax and points columns appear.
 */
import { nombreCondicionReceptor } from '#shared/arca.ts';
import type { Base } from '../../db/conexion.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../archivos/planilla/index.ts';
import { soloLas } from '../nucleo/entrada.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';
import { type Cliente, elegirClientes, type FiltroClientes, leerClientes } from './ficha.ts';

/** The list as a spreadsheet, all of it. Read in turns: thousands of customers would hold up the till. */
export async function exportarClientes(
  db: Base,
  filtro: FiltroClientes,
  conIva: boolean,
  conPuntos: boolean,
  solo?: unknown,
): Promise<HojaXlsx[]> {
  // The limit comes after the spread so that it replaces the filter's own; without one,
  // elegirClientes would stop at 500.
  const ids = soloLas(solo, elegirClientes(db, { ...filtro, limite: 100_000 }), (id) => id);
  const clientes = await leerPorTandas(ids, (tanda) => leerClientes(db, tanda));
  return [armarHoja('Clientes', columnas(conIva, conPuntos), clientes)];
}

function columnas(conIva: boolean, conPuntos: boolean): Columna<Cliente>[] {
  // A customer with no tax condition keeps the null, and no name is looked up for it.
  const iva: Columna<Cliente> = [
    'Frente al IVA',
    'texto',
    26,
    (c) => c.condicionIva && nombreCondicionReceptor(c.condicionIva),
  ];
  const puntos: Columna<Cliente> = ['Puntos', 'numero', 10, (c) => c.puntos];
  // An optional column that is off spreads an empty list, so it leaves no gap and the others keep
  // their order.
  return [
    ['N.º', 'texto', 9, (c) => c.codigo],
    ['Nombre', 'texto', 30, (c) => c.nombre],
    ['Teléfono', 'texto', 16, (c) => c.telefono],
    ['Documento', 'texto', 16, (c) => c.documento],
    ...(conIva ? [iva] : []),
    ['Dirección', 'texto', 30, (c) => c.direccion],
    ['Tope', 'dinero', 13, (c) => pesosXlsx(c.topeCentavos)],
    ['Saldo', 'dinero', 14, (c) => pesosXlsx(c.saldoCentavos)],
    ['Último movimiento', 'fecha', 16, (c) => c.ultimoMovimiento],
    ['Compras', 'numero', 10, (c) => c.compras],
    ['Última compra', 'fecha', 14, (c) => c.ultimaCompra],
    ...(conPuntos ? [puntos] : []),
    ['Notas', 'texto', 40, (c) => c.notas],
  ];
}
