import {
  type Ambiente,
  type Clase,
  type Letra,
  letraDeTipo,
  nombreDeTipo,
  numeroComprobante,
  type Receptor,
} from '#shared/arca.ts';
import { esDia, normalizarBusqueda, soloDigitos, texto } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, filas, type Sql, sql, unir } from '../../db/sql.ts';
import { distintos } from '../nucleo/distintos.ts';
import { enteroEntre } from '../nucleo/entrada.ts';
import { noEncontrado } from '../nucleo/errores.ts';
import { crearRespiro, leerPorTandas } from '../nucleo/respiro.ts';
import type { Alicuota } from './importes.ts';
import {
  type EstadoComprobante,
  estaRetenido,
  type FilaComprobante,
  importesDe,
  itemsDe,
  receptorDe,
} from './tabla.ts';

/** An invoice or a credit note, as everybody reads it. */
export interface Comprobante {
  id: number;
  ventaId: number | null;
  ventaNumero: number | null;
  clase: Clase;
  tipo: number;
  letra: Letra;
  /** "Factura B" */
  nombre: string;
  puntoVenta: number;
  numero: number | null;
  fecha: string | null;
  estado: EstadoComprobante;
  cae: string | null;
  caeVence: string | null;
  receptor: Receptor;
  netoCentavos: number;
  ivaCentavos: number;
  totalCentavos: number;
  iva: Alicuota[];
  asociadoId: number | null;
  /** The returned lines of a partial voucher. */
  items: number[] | null;
  /** "Factura B 0002-00000123" */
  asociadoNombre: string | null;
  error: string | null;
  intentos: number;
  ambiente: Ambiente;
  creado: string;
  /** It came with a backup, and isn't sent until somebody retries it. */
  retenido: boolean;
}

export function obtenerComprobante(db: Base, id: number): Comprobante {
  const [comprobante] = leerComprobantes(db, sql`c.id = ${id}`);
  if (!comprobante) throw noEncontrado('ese comprobante');
  return comprobante;
}

export function comprobantesDeVentas(db: Base, ventaIds: readonly number[]): Map<number, Comprobante[]> {
  const porVenta = new Map<number, Comprobante[]>(ventaIds.map((id) => [id, []]));
  const suyos = sql`c.venta_id IN ${conjunto(ventaIds)} AND c.estado <> 'descartado' ORDER BY c.id`;
  for (const comprobante of leerComprobantes(db, suyos))
    porVenta.get(comprobante.ventaId ?? 0)?.push(comprobante);
  return porVenta;
}

/** As a request gives it: what doesn't fit is left out. */
export interface FiltroComprobantes {
  estado?: unknown;
  desde?: unknown;
  hasta?: unknown;
  /** A part of the buyer's name or document, a voucher's number, or its sale's. */
  q?: unknown;
}

export interface PaginaComprobantes {
  comprobantes: Comprobante[];
  total: number;
}

const POR_PAGINA = 50;

/** A voucher's date; while it has none, the day in Argentina on which it was made. `ix_comprobantes_dia` holds it. */
export const DIA = sql`COALESCE(c.fecha, date(c.creado, '-3 hours'))`;

/** The newest first. */
export async function listarComprobantes(
  db: Base,
  filtro: FiltroComprobantes = {},
  pagina: unknown = 1,
): Promise<PaginaComprobantes> {
  const saltados = (enteroEntre(pagina, 1, 1_000_000, 1) - 1) * POR_PAGINA;
  const { ids, total } = texto(filtro.q).trim()
    ? await buscar(db, filtro, saltados)
    : hojear(db, filtro, saltados);
  return {
    comprobantes: leerComprobantes(db, sql`c.id IN ${conjunto(ids)} ORDER BY ${DIA} DESC, c.id DESC`),
    total,
  };
}

/** Which vouchers `c`, whatever the text. */
function condiciones({ estado, desde, hasta }: FiltroComprobantes): Sql {
  const todas = [
    POR_ESTADO.get(estado) ?? sql`c.estado <> 'descartado'`,
    esDia(desde) && sql`${DIA} >= ${desde}`,
    esDia(hasta) && sql`${DIA} <= ${hasta}`,
  ];
  return unir(
    todas.filter((condicion) => condicion !== false),
    ' AND ',
  );
}

/** The filter cut into its days, the oldest first, with turns between them: one condition for each day with vouchers. */
export async function* diaPorDia(
  db: Base,
  { desde, hasta, ...filtro }: FiltroComprobantes,
): AsyncGenerator<Sql> {
  const respirar = crearRespiro();
  const q = texto(filtro.q).trim();
  const cuales = q ? sql`${condiciones(filtro)} AND ${await porTexto(db, q)}` : condiciones(filtro);
  const primero = (cual: Sql) =>
    dato<string>(
      db,
      sql`SELECT ${DIA} FROM comprobantes c WHERE ${cual} AND ${DIA} <= ${esDia(hasta) ? hasta : '~'}
          ORDER BY ${DIA} LIMIT 1`,
    );
  for (
    let dia = primero(sql`${DIA} >= ${esDia(desde) ? desde : ''}`);
    dia;
    dia = primero(sql`${DIA} > ${dia}`)
  ) {
    yield sql`${DIA} = ${dia} AND ${cuales}`;
    await respirar();
  }
}

/** `cuales` is the query's end, from after its WHERE. */
export function leerComprobantes(db: Base, cuales: Sql): Comprobante[] {
  return filas<FilaLeida>(
    db,
    sql`SELECT c.*, v.numero AS venta_numero, a.tipo AS asociado_tipo, a.punto_venta AS asociado_punto_venta,
               a.numero AS asociado_numero
        FROM comprobantes c LEFT JOIN ventas v ON v.id = c.venta_id LEFT JOIN comprobantes a ON a.id = c.asociado_id
        WHERE ${cuales}`,
  ).map(aComprobante);
}

const POR_ESTADO = new Map<unknown, Sql>([
  ['pendientes', sql`c.estado = 'pendiente'`],
  ['rechazadas', sql`c.estado = 'rechazado'`],
  // Nearly all of them: the plus keeps the query on the index of the days, which has them in order.
  ['autorizadas', sql`+c.estado = 'autorizado'`],
]);

function hojear(db: Base, filtro: FiltroComprobantes, saltados: number) {
  const cuales = sql`FROM comprobantes c WHERE ${condiciones(filtro)}`;
  return {
    ids: columna<number>(
      db,
      sql`SELECT c.id ${cuales} ORDER BY ${DIA} DESC, c.id DESC LIMIT ${POR_PAGINA} OFFSET ${saltados}`,
    ),
    total: dato<number>(db, esTodo(filtro) ? TODOS : sql`SELECT COUNT(*) ${cuales}`) ?? 0,
  };
}

/** What the screen opens with. SQLite counts a whole table by its pages, and those of one state by their index. */
const esTodo = ({ estado, desde, hasta }: FiltroComprobantes) =>
  !POR_ESTADO.has(estado) && !esDia(desde) && !esDia(hasta);

const TODOS = sql`
  SELECT (SELECT COUNT(*) FROM comprobantes) - (SELECT COUNT(*) FROM comprobantes WHERE estado = 'descartado')`;

async function buscar(db: Base, filtro: FiltroComprobantes, saltados: number) {
  const conElTexto = columna<number>(
    db,
    sql`SELECT c.id FROM comprobantes c WHERE ${await porTexto(db, texto(filtro.q).trim())}`,
  );
  const hallados = await leerPorTandas(conElTexto, (tanda) =>
    filas<{ id: number; dia: string }>(
      db,
      sql`SELECT c.id, ${DIA} AS dia FROM comprobantes c WHERE c.id IN ${conjunto(tanda)} AND ${condiciones(filtro)}`,
    ),
  );
  hallados.sort((a, b) => (a.dia === b.dia ? b.id - a.id : a.dia < b.dia ? 1 : -1));
  return {
    ids: hallados.slice(saltados, saltados + POR_PAGINA).map(({ id }) => id),
    total: hallados.length,
  };
}

/** Whom a voucher is for. `ix_comprobantes_quien` holds it. */
const QUIEN = sql`(c.doc_nro || ' ' || COALESCE(c.receptor_nombre, ''))`;

/** Each of its forms has an index: those for whom there are vouchers are few beside these. */
async function porTexto(db: Base, q: string): Promise<Sql> {
  const [nombre, digitos] = [normalizarBusqueda(q), soloDigitos(q)];
  const todos = await distintos(db, sql`comprobantes c`, QUIEN);
  const quienes = todos.filter((quien) => {
    const corte = quien.indexOf(' ');
    return (
      normalizarBusqueda(quien.slice(corte + 1)).includes(nombre) ||
      (digitos.length >= 3 && soloDigitos(quien.slice(0, corte)).includes(digitos))
    );
  });
  const [, puntoVenta, numero] = /^(\d{1,5})-(\d{1,8})$/.exec(q) ?? [];
  const formas = [
    sql`${QUIEN} IN ${conjunto(quienes)}`,
    numero !== undefined && sql`(c.punto_venta = ${Number(puntoVenta)} AND c.numero = ${Number(numero)})`,
    /^\d{1,8}$/.test(q) &&
      sql`c.numero = ${Number(q)} OR c.venta_id IN (SELECT id FROM ventas WHERE numero = ${Number(q)})`,
  ];
  return sql`(${unir(
    formas.filter((forma) => forma !== false),
    ' OR ',
  )})`;
}

interface FilaLeida extends FilaComprobante {
  venta_numero: number | null;
  asociado_tipo: number | null;
  asociado_punto_venta: number | null;
  asociado_numero: number | null;
}

function aComprobante(c: FilaLeida): Comprobante {
  return {
    id: c.id,
    ventaId: c.venta_id,
    ventaNumero: c.venta_numero,
    clase: c.clase,
    tipo: c.tipo,
    letra: letraDeTipo(c.tipo),
    nombre: nombreDeTipo(c.tipo),
    puntoVenta: c.punto_venta,
    numero: c.numero,
    fecha: c.fecha,
    estado: c.estado,
    cae: c.cae,
    caeVence: c.cae_vence,
    receptor: receptorDe(c),
    netoCentavos: c.neto_centavos,
    ivaCentavos: c.iva_centavos,
    totalCentavos: c.total_centavos,
    iva: importesDe(c).detalle,
    asociadoId: c.asociado_id,
    items: itemsDe(c),
    asociadoNombre:
      c.asociado_tipo === null
        ? null
        : `${nombreDeTipo(c.asociado_tipo)} ${numeroComprobante(c.asociado_punto_venta ?? 0, c.asociado_numero ?? 0)}`,
    error: c.error,
    intentos: c.intentos,
    ambiente: c.ambiente,
    creado: c.creado,
    retenido: estaRetenido(c),
  };
}
