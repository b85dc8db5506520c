/*
 * Fills a wholesaler's database with a year of orders, then times and lists the work on orders and
 * delivery sheets. The filling, the timings and the tasks share operaciones, which chains the real
 * steps: take orders, prepare them, put them on a sheet, close the load, settle each stop. A
 * counter there moves to another customer and other baskets with each order. For the writes, the
 * piso inserts copies of rows that a real operation left.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { columna, dato, sql, transaccion } from '#servidor/db/sql.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import { anotarPedido, guardarPedido } from '#servidor/lib/distribucion/pedidos/guardar.ts';
import { etapasPedidos, listarPedidos, resumenPedidos } from '#servidor/lib/distribucion/pedidos/lista.ts';
import { prepararPedidos } from '#servidor/lib/distribucion/pedidos/preparar.ts';
import { listarHojas, obtenerHoja } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { cerrarCarga, guardarHoja } from '#servidor/lib/distribucion/reparto/hojas.ts';
import { cerrarRendicion, rendirParada } from '#servidor/lib/distribucion/reparto/rendicion.ts';
import { funcionesActivas } from '#servidor/lib/nucleo/funciones.ts';
import { crearAzar } from '../../azar.ts';
import { comercio } from '../../gente.ts';
import { llenarEjemplo } from '../../index.ts';
import { conReloj } from '../../reloj.ts';
import type { Ala, Dueno, Local, Medida, Tarea } from '../ala.ts';
import { canastos, duenoDe, filasDe, salteado } from '../comun.ts';

const DIA = 86_400_000;
const [ARTICULOS, CLIENTES, PEDIDOS, ABIERTOS] = [5000, 5000, 50_000, 500];

/**
 * The three sizes are part of the name, mayorista-5000-5000-50000, so changing a constant gives
 * the place another name.
 */
export const MAYORISTA: Local = {
  nombre: `mayorista-${ARTICULOS}-${CLIENTES}-${PEDIDOS}`,
  descripcion: `Una distribuidora con ${ARTICULOS} artículos, ${CLIENTES} clientes y ${PEDIDOS} pedidos`,
  dias: 365,
  llenar(db) {
    llenarEjemplo(db, { rubro: 'distribuidora', productos: ARTICULOS, ventas: 1000 });
    const hoy = Date.now();
    conReloj((poner) =>
      transaccion(db, () => {
        // The clock goes back a year before the customers are added, so that they are there before
        // their first order.
        poner(hoy - 365 * DIA);
        sumarClientes(db);
        const { pedir, cargar, rendirTodo } = operaciones(db);
        // Without an argument the condition is 1, which counts every order.
        const hay = (cuales = sql`1`) =>
          dato<number>(db, sql`SELECT COUNT(*) FROM pedidos WHERE ${cuales}`) ?? 0;
        // Each turn adds 25 orders and settles them, then counts again, until 49,500 exist. The
        // loop ends only because cargar really adds orders.
        for (let van = hay(); van < PEDIDOS - ABIERTOS; van = hay()) {
          // The date advances with the count: with no orders it is 365 days ago, with 25,000 it is
          // 182.5, and near 49,500 it is under four days.
          poner(hoy - 365 * DIA * (1 - van / PEDIDOS));
          rendirTodo(cargar(25, 5));
        }
        poner(hoy);
        // Tops up the unsold, uncancelled orders to 500: if 20 are there already, 480 are added. A
        // negative difference adds none, because Array.from takes a negative length as zero.
        pedir(ABIERTOS - hay(sql`venta_id IS NULL AND estado <> 'cancelado'`), 15);
      }),
    );
  },
};

export const DISTRIBUCION: Ala = { local: () => MAYORISTA, tiempos, tareas };

function sumarClientes(db: Base): void {
  const azar = crearAzar(1);
  // Starts from the customers already there, so the total reaches 5000 instead of growing by 5000.
  for (let i = dato<number>(db, sql`SELECT COUNT(*) FROM clientes`) ?? 0; i < CLIENTES; i++) {
    guardarCliente(db, null, comercio(azar, i), 1);
  }
}

/** The wing's real operations, on other articles and customers each time. */
function operaciones(db: Base) {
  const dueno = duenoDe(db);
  const funciones = funcionesActivas(db);
  const canasto = canastos(db);
  // Customers with a tope_centavos are left out, so the orders below do not go to them.
  const clientes = columna<number>(db, sql`SELECT id FROM clientes WHERE tope_centavos IS NULL`);
  // Shared by all the operations of one call to operaciones, so orders made by different functions
  // do not reuse a number.
  let vez = 0;
  // The customer is chosen first, and that raises vez before the baskets use it. With 30 lines,
  // order 1 takes baskets 6 to 11 and order 2 takes 12 to 17. The step of 6 keeps orders apart
  // only up to 30 lines, and renglones should be a multiple of 5.
  const datosDePedido = (renglones: number) => ({
    clienteId: salteado(clientes, ++vez),
    items: Array.from({ length: renglones / 5 }, (_, i) => canasto(vez * 6 + i)).flat(),
  });
  const pedir = (cuantos: number, renglones: number) =>
    transaccion(db, () =>
      Array.from({ length: cuantos }, () => anotarPedido(db, null, datosDePedido(renglones), dueno)),
    );
  // The order is fixed: the orders must exist before they are prepared, and they are prepared
  // before they go on a sheet. The sheet it returns is still open; cargar closes it.
  const armar = (paradas: number, renglones: number) => {
    const ids = pedir(paradas, renglones);
    prepararPedidos(db, { ids }, dueno);
    return guardarHoja(db, null, { pedidos: ids }, dueno.id).id;
  };
  const rendir = (hojaId: number, paradaId: number) =>
    rendirParada(
      db,
      hojaId,
      paradaId,
      { resultado: 'entregado', cobros: [{ importeCentavos: 1_000_000 }] },
      dueno,
      funciones,
    );
  return {
    datosDePedido,
    pedir,
    armar,
    rendir,
    cargar: (paradas: number, renglones: number) =>
      cerrarCarga(db, armar(paradas, renglones), dueno, funciones),
    rendirTodo({ id, lista }: ReturnType<typeof cerrarCarga>): void {
      // The map settles every stop, and only the last answer is kept: its cobradoCentavos is the
      // cash handed over when the sheet is closed.
      const efectivoEntregadoCentavos = lista.map((p) => rendir(id, p.id)).at(-1)?.cobradoCentavos;
      cerrarRendicion(db, id, { efectivoEntregadoCentavos }, dueno.id);
    },
  };
}

function tiempos(db: Base): Medida[] {
  const dueno = duenoDe(db);
  const { datosDePedido, armar, cargar, rendir } = operaciones(db);
  const [pedidos, renglones, clientes] = [
    filasDe(db, 'pedidos'),
    filasDe(db, 'pedido_items', 'pedido_id'),
    filasDe(db, 'clientes'),
  ];
  const lista = (que: string, ver: string): Medida => {
    // The page is read once while building, so the piso fetches orders and customers by id without
    // searching for them.
    const pagina = listarPedidos(db, { ver });
    const [ids, deQuienes] = [pagina.map((p) => p.id), pagina.map((p) => p.clienteId)];
    return {
      que,
      veces: 30,
      hacer: () => listarPedidos(db, { ver }),
      piso: () => [pedidos(ids), clientes(deQuienes)],
    };
  };
  const contar = db.prepare(`SELECT estado, COUNT(*), COUNT(hoja_id), MIN(entrega), MIN(origen) FROM pedidos
                             WHERE activo = 1 AND estado IN ('espera', 'armar', 'preparado', 'retira', 'reparto') GROUP BY 1`);
  // For the variants of one order, adds up what the active orders in those four states hold of
  // each.
  const comprometido =
    db.prepare(`SELECT i.variante_id, SUM(i.cantidad) FROM pedidos p JOIN pedido_items i ON i.pedido_id = p.id
                                   WHERE p.activo = 1 AND p.estado IN ('espera', 'armar', 'preparado', 'retira')
                  AND i.variante_id IN (SELECT variante_id FROM pedido_items WHERE pedido_id = ?) GROUP BY 1`);

  // A sheet of 30 stops with its load closed, shared by several timings. It stays unsettled here
  // because the one for settling needs its stops.
  const hoja = cargar(30, 15);
  // A stop without a sale adds nothing to the list, thanks to the empty array.
  const ventas = hoja.lista.flatMap((p) => p.ventaId ?? []);
  const [paradas, vendido, hojas] = [
    filasDe(db, 'hoja_paradas', 'hoja_id'),
    filasDe(db, 'venta_items', 'venta_id'),
    filasDe(db, 'hojas_ruta'),
  ];
  const leerHoja = () => [paradas([hoja.id]), vendido(ventas), clientes(hoja.lista.map((p) => p.clienteId))];
  const ultimasHojas = listarHojas(db, { ver: 'todas' }).map((h) => h.id);
  const pedidoId = anotarPedido(db, null, datosDePedido(30), dueno);
  // Called right after anotarPedido because copiador reads its rows at once: the last audit row
  // has to be taken before another operation writes one.
  const copiarPedido = copiador(db, {
    pedidos: `id = ${pedidoId}`,
    pedido_items: `pedido_id = ${pedidoId}`,
    auditoria: ULTIMA('auditoria'),
  });
  const copiarCobro = copiador(db, {
    cobros: ULTIMA('cobros'),
    cuenta_movimientos: ULTIMA('cuenta_movimientos'),
    auditoria: ULTIMA('auditoria'),
  });
  // The rows of all the sales of that load. The ids join with commas: sales 7 and 8 give IN (7,8),
  // and the references give 'venta:7','venta:8'.
  const copiarCarga = copiador(db, {
    ventas: `id IN (${ventas})`,
    venta_items: `venta_id IN (${ventas})`,
    venta_pagos: `venta_id IN (${ventas})`,
    cuenta_movimientos: `venta_id IN (${ventas})`,
    movimientos_stock: `referencia IN (${ventas.map((id) => `'venta:${id}'`)})`,
  });
  // A variant drops by 1 however many of those lines hold it, since IN selects each row once.
  const bajarStock = db.prepare(
    `UPDATE variantes SET stock = stock - 1 WHERE id IN (SELECT variante_id FROM venta_items WHERE venta_id IN (${ventas}))`,
  );
  let porCargar = 0;
  return [
    lista('Los pedidos abiertos', 'abiertos'),
    lista('Los últimos mil pedidos', 'todos'),
    {
      que: 'Los contadores de pedidos',
      veces: 50,
      hacer: () => [etapasPedidos(db), resumenPedidos(db)],
      piso: () => contar.all(),
    },
    {
      que: 'Las últimas 300 hojas de ruta',
      veces: 30,
      hacer: () => listarHojas(db, { ver: 'todas' }),
      piso: () => [hojas(ultimasHojas), paradas(ultimasHojas)],
    },
    { que: 'Una hoja de 30 paradas', veces: 50, hacer: () => obtenerHoja(db, hoja.id), piso: leerHoja },
    {
      que: 'Guardar un pedido de 30 renglones',
      veces: 30,
      hacer: () => guardarPedido(db, null, datosDePedido(30), dueno),
      // Its answer tells what is short, for which every open order counts.
      piso: db.transaction(() => [copiarPedido(), renglones([pedidoId]), comprometido.all(pedidoId)]),
    },
    {
      que: 'Rendir una parada de una hoja de 30',
      veces: 30,
      // Rounds count from 1, so round 1 settles the first stop and round 30 the last. The number
      // of rounds equals the number of stops, and none is settled twice.
      hacer: (vez) => rendir(hoja.id, hoja.lista[vez - 1]?.id ?? 0),
      piso: db.transaction(() => [copiarCobro(), leerHoja()]),
    },
    {
      que: 'Cargar 30 paradas de 15 renglones',
      veces: 10,
      preparar() {
        // Builds the sheet apart from hacer, which then covers the closing alone. Closing uses a
        // sheet up, so it needs a new one each time.
        porCargar = armar(30, 15);
      },
      hacer: () => cerrarCarga(db, porCargar, dueno, funcionesActivas(db)),
      piso: db.transaction(() => [
        renglones(hoja.lista.map((p) => p.pedidoId)),
        copiarCarga(),
        bajarStock.run(),
        leerHoja(),
      ]),
    },
  ];
}

/**
 * Picks the newest row of a table. The MAX is worked out when the query runs, not when this text
 * is made.
 */
const ULTIMA = (tabla: string) => `id = (SELECT MAX(id) FROM ${tabla})`;

/** No document has one below zero. */
let numeroLibre = 0;

/** Writes those rows of each table again, one by one. */
function copiador(db: Base, tablas: Readonly<Record<string, string>>): () => void {
  const copias = Object.entries(tablas).map(([tabla, cuales]) => {
    // The rows are read now and kept in memory, so later calls write the same content without
    // reading it again. At least one row has to match, because the column names come from the
    // first.
    const filas = db.prepare<[], Record<string, unknown>>(`SELECT * FROM ${tabla} WHERE ${cuales}`).all();
    // Leaving out id lets the database give each copy a new one.
    const columnas = Object.keys(filas[0] ?? {}).filter((c) => c !== 'id');
    return {
      filas,
      insertar: db.prepare(`INSERT INTO ${tabla} (${columnas}) VALUES (${columnas.map((c) => `@${c}`)})`),
    };
  });
  return () => {
    for (const { filas, insertar } of copias) {
      // The counter goes down across all the copiers, -1, -2, -3, so no two copies share a numero.
      // In a table without that column the extra value is not used, because its INSERT does not
      // name it.
      for (const fila of filas) insertar.run({ ...fila, numero: --numeroLibre });
    }
  };
}

function tareas(db: Base, dueno: Dueno): Tarea[] {
  const { pedir, armar } = operaciones(db);
  // Read while building, so the requests that carry these ids do not include the orders that later
  // tasks add.
  const abiertos = listarPedidos(db, { ver: 'pendientes' }).map((p) => p.id);
  const preventista = dato<number>(db, sql`SELECT MAX(preventista_id) FROM pedidos`);
  const ver = (que: string, camino: string): Tarea => ({ que, hacer: () => dueno.get(camino) });
  // Filled by the preparar of the last two tasks and read when their hacer runs.
  let ids: number[] = [];
  let hojaId = 0;
  return [
    ver('Todos los pedidos', '/pedidos?ver=todos'),
    ver(
      'Todos los pedidos de una zona y un preventista',
      `/pedidos?ver=todos&zona=Sur&preventista=${preventista}`,
    ),
    ver('Exportar mil pedidos', '/pedidos/exportar?ver=todos'),
    ver('Lo que hay que armar de 500 pedidos', `/pedidos/armado?ids=${abiertos}`),
    ver('Exportarlo', `/pedidos/armado/exportar?ids=${abiertos}`),
    ver('Exportar el reparto', '/reparto/exportar?ver=todas'),
    ver('Exportar los cheques', '/cheques/exportar?estado=todos'),
    ver('Los envases en la calle', '/envases'),
    {
      que: 'Cerrar la carga de 30 paradas',
      deUnaVez: true,
      preparar() {
        // Leaves the sheet prepared but not closed, which is the state the request starts from.
        hojaId = armar(30, 15);
      },
      hacer: () => dueno.post(`/reparto/${hojaId}/salida`, {}, 'lista'),
    },
    {
      que: 'Preparar 200 pedidos',
      preparar() {
        // New orders each time, because those of an earlier run are already prepared.
        ids = pedir(200, 15);
      },
      hacer: () => dueno.post('/pedidos/preparar', { ids }, 'preparados'),
    },
  ];
}
