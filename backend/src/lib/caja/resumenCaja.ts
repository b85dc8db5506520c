/*
 * Adds up till shifts from their sales, payments, drawer movements and collections, keeping pesos
 * and dollars in cash apart. `resumenesCaja` does the reading for the other entry points: it
 * selects the shifts, fetches the rest for all of them at once, grouped by shift, and hands each
 * shift its own rows. `resumir` turns those into one summary, with `resumirDolares` for the part
 * in dollars. An open shift's expected cash is calculated on each reading, while a stored expected
 * amount takes precedence over the calculation.
 */
import { BILLETES, type Conteo } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { conjunto, filas, filasDeCada, type Sql, sql } from '../../db/sql.ts';
import { leerJson } from '../nucleo/ajustes.ts';
import { type Campos, campos, enteroDe } from '../nucleo/entrada.ts';
import { noEncontrado } from '../nucleo/errores.ts';
import { pagadoPorMedio } from './pagado.ts';

/** A till shift added up from the money that landed in it. */

export interface ResumenCaja {
  id: number;
  abierta: string;
  cerrada: string | null;
  usuarioApertura: string;
  inicialCentavos: number;
  /** Opened by a sale, and by nobody since. */
  automatica: boolean;
  ventas: number;
  anuladas: number;
  /**
   * Sales with state 'cerrada' only, surcharges included. Voided ones are counted in `anuladas`
   * but add nothing here.
   */
  totalVendidoCentavos: number;
  /** Sales and collections. What entered no drawer (credit, vouchers) is listed too; dollars in cash go apart. */
  porMedio: Readonly<Record<string, number>>;
  ingresosCentavos: number;
  retirosCentavos: number;
  /**
   * All collections in pesos, whatever the means, so not all of it need be cash in the drawer.
   */
  cobrosCentavos: number;
  cobrosPorTipo: Readonly<Record<string, number>>;
  dejadoCentavos: number | null;
  efectivoEsperadoCentavos: number;
  contadoCentavos: number | null;
  /**
   * Counted minus expected: negative when cash is missing, null while either is not stored.
   */
  diferenciaCentavos: number | null;
  usuarioCierre: string | null;
  conteo: Conteo | null;
  notas: string | null;
  puesto: string | null;
  /** That register was removed: its shift is closed for it. */
  puestoQuitado?: true;
  dolares?: DolaresCaja;
}

/** In US cents. */
interface DolaresCaja {
  inicialCentavos: number;
  cobradoCentavos: number;
  ingresosCentavos: number;
  retirosCentavos: number;
  esperadoCentavos: number;
  contadoCentavos: number | null;
  diferenciaCentavos: number | null;
}

/**
 * The id is the only condition, so open shifts are found as well as closed ones.
 */
export function resumenCaja(db: Base, id: number): ResumenCaja {
  const [resumen] = resumenesCaja(db, sql`WHERE c.id = ${id}`);
  if (!resumen) throw noEncontrado('esa caja');
  return resumen;
}

/** Of all work-stations, the newest first. */
export function ultimasCajas(db: Base, limite = 20): ResumenCaja[] {
  return resumenesCaja(db, sql`ORDER BY c.id DESC LIMIT ${limite}`);
}

/** `cuales` is a WHERE and its order over `cajas c`. Five queries, however many shifts it gives. */
export function resumenesCaja(db: Base, cuales: Sql): ResumenCaja[] {
  // Left joins keep the shifts that have no opener, closer or work-station. Without a work-station
  // `quitado` is null, not 0, and only 1 marks it as removed.
  const cajas = filas<FilaTurno>(
    db,
    sql`SELECT c.*, abrio.nombre AS abrio, cerro.nombre AS cerro, p.nombre AS puesto,
               p.activo = 0 AS quitado
        FROM cajas c
        LEFT JOIN usuarios abrio ON abrio.id = c.usuario_apertura
        LEFT JOIN usuarios cerro ON cerro.id = c.usuario_cierre
        LEFT JOIN puestos p ON p.id = c.puesto_id
        ${cuales}`,
  );
  const estas = conjunto(cajas.map((c) => c.id));
  // In SQLite a comparison gives 1 or 0, so its SUM is a count of the rows that match.
  const ventas = filasDeCada<VentasDeCaja>(
    db,
    sql`SELECT caja_id AS de, SUM(estado = 'cerrada') AS ventas, SUM(estado = 'anulada') AS anuladas,
               SUM(IIF(estado = 'cerrada', total_centavos + recargo_centavos, 0)) AS total
        FROM ventas WHERE caja_id IN ${estas} GROUP BY caja_id`,
  );
  // Vouchers can give two 'vale' rows for one shift, one for those used to pay and a negative one
  // for those given out. `sumarPor` joins them later: 5000 and -2000 become 3000.
  const pagos = filasDeCada<PagosDeCaja>(
    db,
    pagadoPorMedio(sql`v.caja_id`, sql`v.caja_id IN ${estas} AND v.estado = 'cerrada'`),
  );
  // Whatever is not an 'ingreso' counts as money out, which is how the 'gasto' rows that
  // `salidaDeCaja` writes get subtracted. Amounts of different currencies are never added
  // together.
  const movimientos = filasDeCada<MovimientosDeCaja>(
    db,
    sql`SELECT caja_id AS de, moneda, SUM(IIF(tipo = 'ingreso', importe_centavos, 0)) AS ingresos,
               SUM(IIF(tipo = 'ingreso', 0, importe_centavos)) AS retiros
        FROM caja_movimientos WHERE caja_id IN ${estas} AND activo = 1 GROUP BY caja_id, moneda`,
  );
  // `total` is in pesos even for dollar rows, while `enMoneda` adds the amounts in the row's own
  // currency, with 0 where none was noted.
  const cobros = filasDeCada<CobrosDeCaja>(
    db,
    sql`SELECT caja_id AS de, tipo, medio, moneda, SUM(importe_centavos) AS total,
               SUM(COALESCE(importe_moneda_centavos, 0)) AS enMoneda
        FROM cobros WHERE caja_id IN ${estas} AND activo = 1 GROUP BY caja_id, tipo, medio, moneda`,
  );
  // A shift with no rows in a query has no entry in that map, and `resumir` falls back to zeros
  // and empty lists.
  return cajas.map((c) =>
    resumir(c, ventas.get(c.id)?.[0], pagos.get(c.id), movimientos.get(c.id), cobros.get(c.id)),
  );
}

/** A count as a request or the table gives it: whole notes, and only the kinds that there were. */
export function conteoDe(billetes: Campos): Conteo {
  // Missing kinds and negative numbers both become 0, and are then left out of the count.
  const leer = (clave: string | number) => Math.max(0, enteroDe(billetes[clave] ?? 0));
  // Only keys from `BILLETES` and 'monedas' are looked up, so any other key in the input is
  // dropped.
  return Object.fromEntries(
    [...BILLETES, 'monedas'].flatMap((clave) => (leer(clave) === 0 ? [] : [[clave, leer(clave)]])),
  );
}

interface FilaTurno {
  id: number;
  abierta: string;
  cerrada: string | null;
  inicial_centavos: number;
  automatica: 0 | 1;
  contado_centavos: number | null;
  esperado_centavos: number | null;
  detalle_conteo: string | null;
  notas: string | null;
  dejado_centavos: number | null;
  inicial_usd_centavos: number;
  contado_usd_centavos: number | null;
  esperado_usd_centavos: number | null;
  abrio: string | null;
  cerro: string | null;
  puesto: string | null;
  quitado: 0 | 1 | null;
}

interface VentasDeCaja {
  ventas: number;
  anuladas: number;
  total: number;
}

interface PagosDeCaja {
  medio: string;
  total: number;
}

interface MovimientosDeCaja {
  moneda: string;
  ingresos: number;
  /** Withdrawals and expenses. */
  retiros: number;
}

interface CobrosDeCaja {
  tipo: string;
  medio: string;
  moneda: string;
  /** Always in pesos. */
  total: number;
  /**
   * In cents of `moneda`; read only for the dollar rows.
   */
  enMoneda: number;
}

const SIN_MOVIMIENTOS = { ingresos: 0, retiros: 0 };

function resumir(
  caja: FilaTurno,
  ventas: VentasDeCaja | undefined,
  pagos: readonly PagosDeCaja[] = [],
  movimientos: readonly MovimientosDeCaja[] = [],
  cobros: readonly CobrosDeCaja[] = [],
): ResumenCaja {
  // Sale payments carry no currency here, so they stay under their own means. Only collections can
  // land in 'efectivo_usd'.
  const porMedio = sumarPor([...pagos, ...cobros], medioDeCaja);
  const { ingresos, retiros } = movimientos.find((m) => m.moneda !== 'USD') ?? SIN_MOVIMIENTOS;
  // With 10000 at the start, 25000 in cash, 5000 put in and 8000 taken out, 32000 is expected.
  // Dollar notes stay out of it because they sit under another key of `porMedio`.
  const esperado = caja.inicial_centavos + (porMedio.efectivo ?? 0) + ingresos - retiros;
  const dolares = resumirDolares(caja, movimientos, cobros);
  return {
    id: caja.id,
    abierta: caja.abierta,
    cerrada: caja.cerrada,
    usuarioApertura: caja.abrio ?? 'AUTOMÁTICO',
    inicialCentavos: caja.inicial_centavos,
    automatica: caja.automatica === 1,
    ventas: ventas?.ventas ?? 0,
    anuladas: ventas?.anuladas ?? 0,
    totalVendidoCentavos: ventas?.total ?? 0,
    porMedio,
    ingresosCentavos: ingresos,
    retirosCentavos: retiros,
    cobrosCentavos: cobros.reduce((total, c) => total + c.total, 0),
    cobrosPorTipo: sumarPor(cobros, (c) => c.tipo),
    dejadoCentavos: caja.dejado_centavos,
    // What was expected at the close stays, whatever is found out about the shift later.
    efectivoEsperadoCentavos: caja.esperado_centavos ?? esperado,
    contadoCentavos: caja.contado_centavos,
    diferenciaCentavos: diferencia(caja.contado_centavos, caja.esperado_centavos),
    usuarioCierre: caja.cerrada === null ? null : (caja.cerro ?? 'AUTOMÁTICO'),
    conteo: caja.detalle_conteo ? conteoDe(campos(leerJson(caja.detalle_conteo))) : null,
    notas: caja.notas,
    puesto: caja.puesto,
    ...(caja.quitado === 1 && { puestoQuitado: true }),
    ...(dolares && { dolares }),
  };
}

interface Entrada {
  medio: string;
  moneda?: string;
}

/**
 * A transfer in dollars is not in the drawer, so the currency alone doesn't decide.
 */
const esDolarEnMano = ({ medio, moneda }: Entrada) => medio === 'efectivo' && moneda === 'USD';

const medioDeCaja = (entrada: Entrada) => (esDolarEnMano(entrada) ? 'efectivo_usd' : entrada.medio);

/**
 * Parts that share a key are added: 'efectivo' 300 and 'efectivo' 200 give {efectivo: 500}.
 * Negative totals subtract.
 */
function sumarPor<T extends { total: number }>(partes: readonly T[], clave: (parte: T) => string) {
  const sumas: Record<string, number> = {};
  for (const parte of partes) sumas[clave(parte)] = (sumas[clave(parte)] ?? 0) + parte.total;
  return sumas;
}

/** Nothing for the many shifts that never see a dollar. */
function resumirDolares(
  caja: FilaTurno,
  movimientos: readonly MovimientosDeCaja[],
  cobros: readonly CobrosDeCaja[],
): DolaresCaja | undefined {
  const enDolares = cobros.filter((c) => c.moneda === 'USD');
  const movidos = movimientos.find((m) => m.moneda === 'USD');
  const inicial = caja.inicial_usd_centavos;
  const contado = caja.contado_usd_centavos;
  // Any collection in dollars is enough to show this part, even one that wasn't cash. A counted 0
  // shows it too, since only null means that nobody counted.
  if (enDolares.length === 0 && !movidos && inicial === 0 && contado === null) return undefined;

  const { ingresos, retiros } = movidos ?? SIN_MOVIMIENTOS;
  // Added in US cents, unlike `total`, which has the same collections in pesos.
  const cobrado = enDolares.filter(esDolarEnMano).reduce((total, c) => total + c.enMoneda, 0);
  // The whole sum is the fallback for a null stored amount. Unlike in pesos, the difference below
  // uses this result, so a count without a stored expected amount still gets one.
  const esperado = caja.esperado_usd_centavos ?? inicial + cobrado + ingresos - retiros;
  return {
    inicialCentavos: inicial,
    cobradoCentavos: cobrado,
    ingresosCentavos: ingresos,
    retirosCentavos: retiros,
    esperadoCentavos: esperado,
    contadoCentavos: contado,
    diferenciaCentavos: diferencia(contado, esperado),
  };
}

/**
 * A count of 9500 against 10000 gives -500. Null has to stay apart from 0, which means that the
 * count matched.
 */
function diferencia(contado: number | null, esperado: number | null): number | null {
  return contado === null || esperado === null ? null : contado - esperado;
}
