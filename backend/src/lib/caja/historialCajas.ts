/*
 * Finds the closed shifts that a filter selects, has them added up by `resumenesCaja` and totals
 * what was missing, what was left over and how each person's counts came out. Ids are read first
 * and the costly adding up is done in small batches through `leerPorTandas`.
 * `exportarHistorialCajas` goes through `historialCajas` too, so the workbook carries the same
 * figures, and then decides its columns from the shifts it got. Amounts stay in whole cents until
 * a sheet column turns them into pesos or dollars.
 */
import { aPesos } from '#shared/formato.ts';
import { NOMBRE_MEDIO_CAJA } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, sql } from '../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../archivos/planilla/index.ts';
import { leerPorTandas } from '../nucleo/respiro.ts';
import { type ResumenCaja, resumenesCaja } from './resumenCaja.ts';

/** The closed shifts, with what was missing or left over in each, and who counted. */

export interface FiltroHistorial {
  /** Compared with the instant of opening: from this one on, and before that one. */
  desde?: string | null;
  hasta?: string | null;
  soloDiferencias?: boolean;
}

interface CierresDePersona {
  usuario: string;
  cierres: number;
  /**
   * A shift counts here when its difference is neither zero nor null.
   */
  conDiferencia: number;
  /**
   * Net, so shortages and surpluses cancel out: -500 in one shift and 300 in another leave -200.
   */
  diferenciaCentavos: number;
}

export interface HistorialCajas {
  cajas: ResumenCaja[];
  /**
   * Kept as a positive amount and apart from the surplus, so that one shift's surplus can't hide
   * another's shortage.
   */
  faltanteCentavos: number;
  sobranteCentavos: number;
  /** Whoever is short of most comes first. */
  porPersona: CierresDePersona[];
}

/** A shift is added up from all its sales. */
const CAJAS_POR_TANDA = 4;

export async function historialCajas(db: Base, filtro: FiltroHistorial = {}): Promise<HistorialCajas> {
  const { desde, hasta, soloDiferencias } = filtro;
  // An empty or null bound adds no condition. With `soloDiferencias`, a shift whose counted or
  // expected cash is null drops out too, because SQL's <> gives null for it. The limit keeps the
  // newest 400, and the totals below cover only those.
  const ids = columna<number>(
    db,
    sql`SELECT c.id FROM cajas c WHERE c.cerrada IS NOT NULL
        ${desde ? sql`AND c.abierta >= ${desde}` : sql``}
        ${hasta ? sql`AND c.abierta < ${hasta}` : sql``}
        ${soloDiferencias ? sql`AND c.contado_centavos <> c.esperado_centavos` : sql``}
        ORDER BY c.id DESC LIMIT 400`,
  );
  // The order is asked for again inside each batch, since IN says nothing about the order of its
  // rows.
  const cajas = await leerPorTandas(
    ids,
    (tanda) => resumenesCaja(db, sql`WHERE c.id IN ${conjunto(tanda)} ORDER BY c.id DESC`),
    CAJAS_POR_TANDA,
  );
  // For differences of -500, 300 and null, the two sums below give 500 missing and 300 left over.
  const diferencias = cajas.map((c) => c.diferenciaCentavos ?? 0);
  return {
    cajas,
    faltanteCentavos: diferencias.reduce((total, d) => total + Math.max(0, -d), 0),
    sobranteCentavos: diferencias.reduce((total, d) => total + Math.max(0, d), 0),
    porPersona: sumarPorPersona(cajas),
  };
}

function sumarPorPersona(cajas: readonly ResumenCaja[]): CierresDePersona[] {
  const personas = new Map<string, CierresDePersona>();
  for (const { usuarioCierre, diferenciaCentavos } of cajas) {
    // People are grouped by name, so two users with the same name share one entry.
    const usuario = usuarioCierre ?? 'AUTOMÁTICO';
    const suyos = personas.get(usuario) ?? { usuario, cierres: 0, conDiferencia: 0, diferenciaCentavos: 0 };
    personas.set(usuario, {
      usuario,
      cierres: suyos.cierres + 1,
      conDiferencia: suyos.conDiferencia + (diferenciaCentavos ? 1 : 0),
      diferenciaCentavos: suyos.diferenciaCentavos + (diferenciaCentavos ?? 0),
    });
  }
  // Ascending, so the most negative total comes first.
  return [...personas.values()].sort((a, b) => a.diferenciaCentavos - b.diferenciaCentavos);
}

/** The same as the sheets of a workbook. */
export async function exportarHistorialCajas(db: Base, filtro: FiltroHistorial = {}): Promise<HojaXlsx[]> {
  const { cajas, porPersona } = await historialCajas(db, filtro);
  return [
    armarHoja('Cajas', columnasDeCajas(cajas), cajas),
    armarHoja('Por persona', COLUMNAS_PERSONA, porPersona),
  ];
}

const COLUMNAS_PERSONA: readonly Columna<CierresDePersona>[] = [
  ['Cerró', 'texto', 24, (p) => p.usuario],
  ['Cierres', 'numero', 10, (p) => p.cierres],
  ['Con diferencia', 'numero', 15, (p) => p.conDiferencia],
  ['Diferencia total', 'dinero', 16, (p) => pesosXlsx(p.diferenciaCentavos)],
];

/** Work-stations, means of payment and dollars have columns only where some shift has them. */
function columnasDeCajas(cajas: readonly ResumenCaja[]): Columna<ResumenCaja>[] {
  const puesto: Columna<ResumenCaja> = ['Caja', 'texto', 14, (c) => c.puesto ?? 'Principal'];
  const dolares: Columna<ResumenCaja>[] = [
    ['Dólares esperados', 'dinero', 15, (c) => enDolares(c.dolares?.esperadoCentavos)],
    ['Dólares contados', 'dinero', 15, (c) => enDolares(c.dolares?.contadoCentavos)],
    ['Diferencia en dólares', 'dinero', 17, (c) => enDolares(c.dolares?.diferenciaCentavos)],
  ];
  // The order here is the order of the columns in the sheet, and the optional ones are spread in
  // at their place.
  return [
    ['Abrió', 'fechaHora', 17, (c) => c.abierta],
    ['Cerró', 'fechaHora', 17, (c) => c.cerrada],
    ...(cajas.some((c) => c.puesto !== null) ? [puesto] : []),
    ['La abrió', 'texto', 20, (c) => c.usuarioApertura],
    ['La cerró', 'texto', 20, (c) => c.usuarioCierre],
    ['Inicial', 'dinero', 13, (c) => pesosXlsx(c.inicialCentavos)],
    ['Ventas', 'numero', 9, (c) => c.ventas],
    ['Anuladas', 'numero', 9, (c) => c.anuladas],
    ['Total vendido', 'dinero', 15, (c) => pesosXlsx(c.totalVendidoCentavos)],
    ...columnasDeMedios(cajas),
    ['Ingresos', 'dinero', 13, (c) => pesosXlsx(c.ingresosCentavos)],
    ['Retiros', 'dinero', 13, (c) => pesosXlsx(c.retirosCentavos)],
    ['Otros cobros', 'dinero', 13, (c) => pesosXlsx(c.cobrosCentavos)],
    ['Efectivo esperado', 'dinero', 15, (c) => pesosXlsx(c.efectivoEsperadoCentavos)],
    ['Contado', 'dinero', 14, (c) => pesosXlsx(c.contadoCentavos)],
    ['Diferencia', 'dinero', 13, (c) => pesosXlsx(c.diferenciaCentavos)],
    ...(cajas.some((c) => c.dolares) ? dolares : []),
    ['Nota', 'texto', 36, (c) => c.notas],
  ];
}

function columnasDeMedios(cajas: readonly ResumenCaja[]): Columna<ResumenCaja>[] {
  const usados = new Set(cajas.flatMap((c) => Object.keys(c.porMedio)));
  // Cash goes first and the rest follow by their internal key, not by the name shown in the
  // heading.
  const enOrden = [...usados].sort((a, b) => (a === 'efectivo' ? -1 : b === 'efectivo' ? 1 : a < b ? -1 : 1));
  // A shift that never saw a means that another one used shows 0 under it, and a means without a
  // known name is headed by its key.
  return enOrden.map((medio) => [
    NOMBRE_MEDIO_CAJA[medio] ?? medio,
    'dinero',
    14,
    (c) => pesosXlsx(c.porMedio[medio] ?? 0),
  ]);
}

/**
 * The loose comparison also catches undefined, which is what a shift without dollars gives, so its
 * cell stays empty instead of showing 0.
 */
const enDolares = (centavos: number | null | undefined) => (centavos == null ? null : aPesos(centavos));
