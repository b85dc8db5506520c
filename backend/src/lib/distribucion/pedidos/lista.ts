import { ESTADOS_PEDIDO_ABIERTOS, estadoDePedido, TOPE_DE_LISTA } from '#shared/distribuidora.ts';
import { dentroDe, esDia, normalizarBusqueda } from '#shared/formato.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { Base } from '../../../db/conexion.ts';
import { alfabetico, columna, conjunto, dato, filas, lista, Sql, sql, unir } from '../../../db/sql.ts';
import { armarHoja, type Columna, type HojaXlsx, pesosXlsx } from '../../archivos/planilla/index.ts';
import { soloLas } from '../../nucleo/entrada.ts';
import { RESUMEN, type ResumenPedido, SUS_DATOS } from './ficha.ts';

/** The lists of orders, and how many are at each stage. */

export interface FiltroPedidos {
  /** One of `VISTAS`; any other lists every state. */
  ver?: string | undefined;
  q?: string | undefined;
  /** Delivery days, both included. */
  desde?: string | undefined;
  hasta?: string | undefined;
  preventistaId?: number | undefined;
  zona?: string | undefined;
  ids?: readonly number[] | undefined;
  celular?: boolean | undefined;
}

interface Vista {
  cuales(): Sql;
  /** What is over is listed from the newest back. */
  pasados?: true;
  /** It has most of the history: walking the days finds its first page without sorting the rest. */
  porDia?: true;
}

const en = (...estados: readonly string[]) => sql`p.estado IN (${lista(estados)})`;

const VISTAS = {
  abiertos: { cuales: () => en(...ESTADOS_PEDIDO_ABIERTOS, 'reparto') },
  pendientes: { cuales: () => en('espera', 'armar') },
  espera: { cuales: () => en('espera') },
  armar: { cuales: () => en('armar') },
  reparto: { cuales: () => en('reparto') },
  retira: { cuales: () => en('retira') },
  preparados: { cuales: () => sql`${en('preparado')} AND p.hoja_id IS NULL` },
  hoja: { cuales: () => sql`${en('preparado')} AND p.hoja_id IS NOT NULL` },
  confirmados: { cuales: () => en('preparado') },
  atrasados: { cuales: () => sql`${en(...ESTADOS_PEDIDO_ABIERTOS)} AND p.entrega < ${dentroDe(0)}` },
  hoy: { cuales: () => sql`${en('armar', 'preparado', 'retira')} AND p.entrega = ${dentroDe(0)}` },
  cerrados: {
    cuales: () => sql`+${en('entregado', 'parcial', 'no_entregado', 'cancelado')}`,
    pasados: true,
    porDia: true,
  },
  entregados: {
    cuales: () => sql`${en('entregado', 'parcial')} AND p.entrega >= ${dentroDe(-7)}`,
    pasados: true,
  },
  todos: { cuales: () => sql`1`, pasados: true, porDia: true },
} satisfies Record<string, Vista>;

type VistaPedidos = keyof typeof VISTAS;

/** By delivery day, zone and customer. The text is looked for among the first thousand. */
export function listarPedidos(db: Base, filtro: FiltroPedidos = {}): ResumenPedido[] {
  const { ver = 'abiertos', q = '', desde, hasta, preventistaId, zona, ids, celular } = filtro;
  const vista: Vista = esClaveDe(VISTAS, ver) ? VISTAS[ver] : { cuales: () => sql`1`, porDia: true };
  // The + signs leave SQLite one index: somebody's orders by day, else everybody's.
  const deUno = vista.porDia && preventistaId;
  const condiciones = [
    deUno ? sql`+p.activo = 1` : sql`p.activo = 1`,
    vista.cuales(),
    celular && sql`p.origen = 'celular'`,
    sql`p.entrega >= ${esDia(desde) ? desde : ''}`,
    esDia(hasta) && sql`p.entrega <= ${hasta}`,
    preventistaId &&
      (deUno ? sql`p.preventista_id = ${preventistaId}` : sql`+p.preventista_id = ${preventistaId}`),
    zona && sql`c.zona = ${zona}`,
    ids?.length && sql`p.id IN ${conjunto(ids)}`,
  ].filter((condicion) => condicion instanceof Sql);
  // The index by day isn't named, since an older database lacks it: the day's bound and the + signs lead to it.
  const indice = vista.porDia ? sql`` : POR_ESTADO;
  const pedidos = filas<ResumenPedido>(
    db,
    sql`SELECT ${RESUMEN} FROM pedidos p ${ids?.length ? sql`NOT INDEXED` : indice} ${SUS_DATOS}
        WHERE ${unir(condiciones, ' AND ')}
        ORDER BY p.entrega ${vista.pasados ? sql`DESC` : sql`ASC`},
                 ${alfabetico(sql`c.zona`)}, c.zona, ${alfabetico(sql`c.nombre`)}, p.id
        LIMIT ${TOPE_DE_LISTA.pedidos}`,
  );
  if (q.trim() === '') return pedidos;
  const buscado = normalizarBusqueda(q);
  return pedidos.filter((p) =>
    normalizarBusqueda([p.cliente, p.zona, p.numero, p.preventista, p.clienteCodigo].join(' ')).includes(
      buscado,
    ),
  );
}

/** What waits, for the home screen. */
export function resumenPedidos(db: Base) {
  return {
    esperan: contar(db, en('espera')),
    paraHoy: contar(db, VISTAS.hoy.cuales()),
    atrasados: contar(db, VISTAS.atrasados.cuales()),
    pendientes: contar(db, en('armar')),
    retira: contar(db, en('retira')),
  };
}

export function etapasPedidos(db: Base) {
  const cuantos = (vista: VistaPedidos) => contar(db, VISTAS[vista].cuales());
  return {
    pendientes: cuantos('pendientes'),
    espera: cuantos('espera'),
    preparados: cuantos('preparados'),
    retira: cuantos('retira'),
    hoja: cuantos('hoja'),
    reparto: cuantos('reparto'),
    entregados: cuantos('entregados'),
    delCelular: contar(db, sql`${VISTAS.abiertos.cuales()} AND p.origen = 'celular'`),
  };
}

export function zonasDeClientes(db: Base): string[] {
  return columna(
    db,
    sql`SELECT DISTINCT zona FROM clientes WHERE activo = 1 AND zona <> '' ORDER BY ${alfabetico(sql`zona`)}, zona`,
  );
}

export function exportarPedidos(db: Base, filtro: FiltroPedidos, solo?: unknown): HojaXlsx {
  return armarHoja(
    'Pedidos',
    COLUMNAS,
    soloLas(solo, listarPedidos(db, filtro), (p) => p.id),
  );
}

const COLUMNAS: readonly Columna<ResumenPedido>[] = [
  ['N.º', 'numero', 7, (p) => p.numero],
  ['Anotado', 'fechaHora', 16, (p) => p.fecha],
  ['Entrega', 'fecha', 11, (p) => p.entrega],
  ['Cliente', 'texto', 30, (p) => p.cliente],
  ['Recorrido', 'texto', 16, (p) => p.zona],
  ['Preventista', 'texto', 20, (p) => p.preventista],
  ['Estado', 'texto', 18, estadoDePedido],
  ['Renglones', 'numero', 10, (p) => p.renglones],
  ['Total', 'dinero', 14, (p) => pesosXlsx(p.totalCentavos)],
];

// The planner can't know that the open orders are a few among years of closed ones.
const POR_ESTADO = sql`INDEXED BY ix_pedidos_estado`;

function contar(db: Base, cuales: Sql): number {
  return (
    dato<number>(db, sql`SELECT COUNT(*) FROM pedidos p ${POR_ESTADO} WHERE p.activo = 1 AND ${cuales}`) ?? 0
  );
}
