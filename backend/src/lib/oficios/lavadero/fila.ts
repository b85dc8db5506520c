/*
 * Shows the workshop's work orders as the queue of a car wash. The exported readers of washes each
 * hand an SQL condition to leerLavados, which joins order, car and customer, fetches the order
 * lines in one go and derives what no column holds: the stage, the text of the services, the
 * washer and the total. The queue, the waiting-room screen and the summary all start from enFila,
 * so they agree on which cars are in and in what order. The lists of washers and services instead
 * count recent order lines through renglonesDesde.
 */
import { dentroDe, formatearNumero, haceDias, inicioDiaLocal, juntar } from '#shared/formato.ts';
import { type ConfigLavadero, type Etapa, minutosDesde } from '#shared/lavadero.ts';
import {
  ESTADOS_ABIERTOS,
  type EstadoOrden,
  mostrarPatente,
  nombreVehiculo,
  type Tamano,
} from '#shared/vehiculos.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, columna, filas, lista, type Sql, sql } from '../../../db/sql.ts';
import { PRECIO } from '../../catalogo/variantes.ts';
import { leerAjuste } from '../../nucleo/ajustes.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { type PreciosTamano, preciosPorTamano } from '../estetica.ts';
import { personasConComision } from '../manoDeObra.ts';
import { type RenglonOrden, renglonesPorOrden, totalDe } from '../ordenes/ficha.ts';
import { CLIENTE_DE_ORDEN } from '../vehiculos.ts';
import { leerConfigLavadero } from './config.ts';

/** A work order, as the car wash sees it. */
export interface Lavado {
  id: number;
  numero: number;
  /**
   * Worked out by etapaDe on every read, from the order's state and its start time.
   */
  etapa: Etapa;
  vehiculoId: number;
  patente: string | null;
  vehiculo: string;
  color: string | null;
  tamano: Tamano | null;
  clienteId: number;
  /** null when nobody gave a name. */
  cliente: string | null;
  telefono: string | null;
  servicios: string;
  /**
   * The first person that a line of the order names; further ones don't show here.
   */
  lavador: string | null;
  totalCentavos: number;
  /**
   * True as soon as the order is linked to a sale.
   */
  cobrado: boolean;
  ingreso: string;
  inicio: string | null;
  terminado: string | null;
  avisadoListo: string | null;
  gratis: boolean;
  conAbono: boolean;
  notas: string | null;
}

export interface FilaLavadero {
  lavados: Lavado[];
  config: ConfigLavadero;
  lavadores: string[];
}

export function filaLavadero(db: Base): FilaLavadero {
  return { lavados: enFila(db), config: leerConfigLavadero(db), lavadores: lavadores(db) };
}

export function obtenerLavado(db: Base, id: number): Lavado {
  // Finds an order in whatever state, but one with activo = 0 counts as not found.
  const [lavado] = leerLavados(db, sql`o.id = ${id}`);
  if (!lavado) throw noEncontrado('ese lavado');
  return lavado;
}

/** One day is today. */
export function lavadosRetirados(db: Base, dias = 1): Lavado[] {
  // The days are held between 1 and 60 and include today: 1 starts at today's midnight, 7 starts
  // six days back.
  const desde = inicioDiaLocal(dentroDe(1 - Math.min(Math.max(dias, 1), 60)));
  return leerLavados(
    db,
    sql`o.estado = 'entregada' AND o.entregado >= ${desde} ORDER BY o.entregado DESC LIMIT 300`,
  );
}

/** Those who washed most lately first. */
export function lavadores(db: Base): string[] {
  // The fragment ends inside its WHERE, so the query goes on with AND. Lines without a washer drop
  // out here, since a comparison with NULL is never true.
  const recientes = columna<string>(
    db,
    sql`SELECT i.mecanico ${renglonesDesde(60)} AND i.mecanico <> '' GROUP BY i.mecanico ORDER BY COUNT(*) DESC`,
  );
  // The Set keeps the first place of each name, so the recent washers stay in front and the cut at
  // 30 drops names from the tail.
  return [...new Set([...recientes, ...personasConComision(db).map((p) => p.nombre)])].slice(0, 30);
}

/**
 * The variant is the product's active one with the lowest id, and `veces` counts the lines of that
 * variant alone over the last 90 days.
 */
export interface ServicioLavadero {
  productoId: number;
  varianteId: number;
  nombre: string;
  categoria: string | null;
  precioCentavos: number;
  preciosTamano: PreciosTamano;
  veces: number;
}

/** The most asked for first. */
export function serviciosLavadero(db: Base): ServicioLavadero[] {
  // Only active products without stock control that are no subscription bundle. The inner JOIN
  // leaves out a product with no active variant, while the LEFT JOIN keeps one that nobody asked
  // for, with 0. ORDER BY 6 means the sixth column, `veces`: it has to change if columns are added
  // before it.
  const servicios = filas<Omit<ServicioLavadero, 'preciosTamano'>>(
    db,
    sql`SELECT p.id AS productoId, v.id AS varianteId, p.nombre, c.nombre AS categoria,
               ${PRECIO} AS precioCentavos, COALESCE(u.veces, 0) AS veces
        FROM productos p
        JOIN variantes v ON v.id = (SELECT MIN(id) FROM variantes WHERE producto_id = p.id AND activo = 1)
        LEFT JOIN categorias c ON c.id = p.categoria_id
        LEFT JOIN (SELECT i.variante_id, COUNT(*) AS veces ${renglonesDesde(90)} GROUP BY i.variante_id) u
          ON u.variante_id = v.id
        WHERE p.activo = 1 AND p.controla_stock = 0 AND COALESCE(p.abono_lavados, 0) = 0
        ORDER BY 6 DESC, ${alfabetico(sql`p.nombre`)} LIMIT 60`,
  );
  const precios = preciosPorTamano(
    db,
    servicios.map((s) => s.productoId),
  );
  return servicios.map((s) => ({ ...s, preciosTamano: precios.get(s.productoId) ?? {} }));
}

/** All that the waiting room gets to see. */
export interface AutoEnTele {
  patente: string;
  vehiculo: string;
  etapa: Etapa;
}

/**
 * null means that the screen is switched off in the settings; an empty list means that no car with
 * a plate is waiting.
 */
export function filaTele(db: Base): AutoEnTele[] | null {
  if (!leerConfigLavadero(db).tele) return null;
  return enFila(db)
    .filter((l) => l.patente)
    .map(({ patente, vehiculo, color, etapa }) => ({
      patente: mostrarPatente(patente),
      vehiculo: juntar(vehiculo, color),
      etapa,
    }));
}

interface ResumenLavadero {
  espera: number;
  lavando: number;
  listos: number;
  sinAvisar: number;
  /** In minutes. */
  esperaMasLarga: number;
}

export function resumenLavadero(db: Base): ResumenLavadero {
  const lavados = enFila(db);
  // Filtering keeps the order of enFila, so the first car in 'espera' is the one that has waited
  // longest.
  const en = (etapa: Etapa) => lavados.filter((l) => l.etapa === etapa);
  // A ready car whose customer left no phone is not counted in `sinAvisar`.
  return {
    espera: en('espera').length,
    lavando: en('lavando').length,
    listos: en('listo').length,
    sinAvisar: en('listo').filter((l) => l.telefono && !l.avisadoListo).length,
    esperaMasLarga: minutosDesde(en('espera')[0]?.ingreso ?? null),
  };
}

export function esDePaso(db: Base, clienteId: number): boolean {
  return clienteId === leerAjuste(db, 'lavadero_cliente_paso');
}

/**
 * The finished state is looked at first, because a finished order usually has a start time as
 * well: 'terminada' with a start gives 'listo', not 'lavando'.
 */
function etapaDe(estado: EstadoOrden, inicio: string | null): Etapa {
  return estado === 'terminada' ? 'listo' : inicio ? 'lavando' : 'espera';
}

/** All that keeps a car from coming in again, also a quote from when the business was a workshop. */
export const EN_FILA = sql`o.estado IN (${lista(ESTADOS_ABIERTOS)})`;

/** The first to come in first. A car stays until it is picked up, whatever the day. */
function enFila(db: Base): Lavado[] {
  // The id settles the order of two cars entered at the same instant.
  return leerLavados(db, sql`${EN_FILA} ORDER BY o.creado, o.id`);
}

/**
 * Starts at FROM and leaves its WHERE open: callers put their SELECT in front and may add AND or
 * GROUP BY behind. In SQLite, CROSS JOIN also fixes the join order, so the recent orders are read
 * first and their lines looked up after.
 */
function renglonesDesde(dias: number): Sql {
  return sql`FROM ordenes_trabajo o CROSS JOIN orden_items i ON i.orden_id = o.id
    WHERE o.creado >= ${haceDias(dias)} AND o.activo = 1 AND i.activo = 1`;
}

/**
 * The row as the query returns it. Whatever loQueLleva works out is left out by its return type,
 * so a new field there needs no change here.
 */
type FilaLavado = Omit<
  Lavado,
  'etapa' | 'vehiculo' | 'cobrado' | 'gratis' | keyof ReturnType<typeof loQueLleva>
> & {
  estado: EstadoOrden;
  cliente: string;
  marca: string;
  modelo: string;
  anio: number | null;
  ventaId: number | null;
  gratis: 0 | 1;
};

/** As the entry names a customer who left only a phone. */
const NOMBRE_DE_PATENTE = /^CLIENTE [A-Z0-9 ]+$/;

/**
 * `cuales` is pasted behind an AND, so it must begin with a condition, but it may bring its own
 * ORDER BY and LIMIT.
 */
function leerLavados(db: Base, cuales: Sql): Lavado[] {
  const ordenes = filas<FilaLavado>(
    db,
    sql`SELECT o.id, o.numero, o.estado, v.id AS vehiculoId, v.patente, v.marca, v.modelo, v.anio, v.color, v.tamano,
               c.id AS clienteId, c.nombre AS cliente, c.telefono, o.venta_id AS ventaId, o.creado AS ingreso,
               o.lavado_inicio AS inicio, o.terminado, o.avisado_listo AS avisadoListo, o.lavado_gratis AS gratis,
               o.observaciones AS notas
        FROM ordenes_trabajo o JOIN vehiculos v ON v.id = o.vehiculo_id JOIN clientes c ON c.id = ${CLIENTE_DE_ORDEN}
        WHERE o.activo = 1 AND ${cuales}`,
  );
  const renglones = renglonesPorOrden(
    db,
    ordenes.map((o) => o.id),
  );
  const dePaso = leerAjuste(db, 'lavadero_cliente_paso');
  // The raw columns are taken out first so that they don't leak into the result. `cliente` and
  // `gratis` must come after the spread, since they replace the row's values: CLIENTE AB123CD
  // becomes null, and 1 becomes true.
  return ordenes.map(({ estado, marca, modelo, anio, ventaId, ...orden }) => ({
    ...orden,
    ...loQueLleva(renglones.get(orden.id) ?? []),
    etapa: etapaDe(estado, orden.inicio),
    vehiculo: nombreVehiculo({ marca, modelo, anio }),
    cliente: orden.clienteId === dePaso || NOMBRE_DE_PATENTE.test(orden.cliente) ? null : orden.cliente,
    cobrado: ventaId !== null,
    gratis: orden.gratis === 1,
  }));
}

/**
 * A quantity shows only when it is not 1: one Lavado and two Encerado read "Lavado · 2 ×
 * Encerado". An order without lines gives an empty text and no washer.
 */
function loQueLleva(renglones: readonly RenglonOrden[]) {
  return {
    servicios: renglones
      .map(({ cantidad, descripcion }) =>
        cantidad === 1 ? descripcion : `${formatearNumero(cantidad)} × ${descripcion}`,
      )
      .join(' · '),
    lavador: renglones.find((r) => r.mecanico)?.mecanico ?? null,
    totalCentavos: totalDe(renglones),
    conAbono: renglones.some((r) => r.abonoId !== null),
  };
}
