/*
 * Exercises the buying side of a simulated shop: suppliers, orders, deliveries, invoices, payments
 * and expenses. Orders feed deliveries, and deliveries feed the steps that complete an invoice or
 * cancel a purchase, so the steps build on rows that earlier ones left. Several changes are also
 * made and taken back, at once or long afterwards through the audit log. The rules tie each
 * purchase to its stock, lots, supplier account and till movement. One step asserts its outcome
 * directly, because it needs to know what was just bought.
 */
import assert from 'node:assert/strict';
import type { Base } from '#servidor/db/conexion.ts';
import { columna, filas, sql } from '#servidor/db/sql.ts';
import { anularCompra } from '#servidor/lib/compras/anular.ts';
import { ajusteProveedor, pagarProveedor } from '#servidor/lib/compras/cuentas.ts';
import { editarFacturaCompra } from '#servidor/lib/compras/factura.ts';
import { obtenerCompra } from '#servidor/lib/compras/ficha.ts';
import { cambiarGasto, crearGasto, quitarGasto } from '#servidor/lib/compras/gastos/guardar.ts';
import { cancelarPedido, crearPedido } from '#servidor/lib/compras/pedidos.ts';
import { borrarProveedor, guardarProveedor } from '#servidor/lib/compras/proveedores.ts';
import { recibirCompra } from '#servidor/lib/compras/recibir.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { dentroDe, haceDias } from '#shared/formato.ts';
import { AUTOR } from '../../catalogo.ts';
import type { Ala, Tienda } from '../ala.ts';
import { aVecesConVuelta, conVuelta } from '../conVuelta.ts';
import { cantidad, ids, importe, productos, type Uno, ultimoId, ultimos, unaDeCada } from '../elegir.ts';

/**
 * Carries no condition on `activo`, unlike the query in `recibir`, so a supplier that was deleted
 * can still be drawn.
 */
const proveedores = (db: Base) => ids(db, sql`proveedores`);
const compras = (db: Base, estado: string) => ultimos(db, sql`compras WHERE estado = ${estado}`);
const gastos = (db: Base) => ultimos(db, sql`gastos WHERE activo = 1`, 3);
/**
 * Stands in for the `medio` that other wings import. Cash holds two places of three, and cash is
 * what ties a payment or an expense to a till movement, which two rules below follow.
 */
const medio = (uno: Uno) => uno(['efectivo', 'efectivo', 'transferencia']);

/** Long after it was done, which the step of every wing never tries. */
const DESHACIBLES = sql`auditoria WHERE deshecha_por IS NULL AND accion <> 'deshacer' AND entidad`;

/**
 * Rules that use a left join compare with IS NOT, because a missing row gives null: <> would then
 * yield null and hide the very case sought. A lot moved to another article is judged by the lot it
 * came from, through `origen_id`. Line totals are rounded before they are added: two lines of 0.5
 * at 333 make 167 each and 334 in all, not 333.
 */
export const COMPRAS: Ala = {
  preparar(db) {
    // Gives the steps that draw a supplier one to find from the start.
    guardarProveedor(db, null, { nombre: 'Mayorista Sur' }, AUTOR);
  },

  pasos: [
    {
      nombre: 'cargar, cambiar o borrar un proveedor',
      peso: 1,
      hacer({ db, uno }) {
        // Null means a new supplier, and an id one to change or delete; deleting therefore has to
        // check for null first.
        const id = uno([null, uno(proveedores(db))]);
        if (id !== null && unaDeCada(uno, 3)) return borrarProveedor(db, id, AUTOR);
        // The few names and codes are meant to collide, also with the supplier made in `preparar`,
        // since a rule forbids two active suppliers to share either.
        const datos = { nombre: uno(['Mayorista Sur', 'Norte', 'Oeste']), codigo: uno(['', '7', '8']) };
        return guardarProveedor(db, id, datos, AUTOR);
      },
    },
    {
      nombre: 'hacerle un pedido a un proveedor',
      peso: 2,
      hacer: ({ db, uno }) =>
        crearPedido(
          db,
          { proveedorId: uno([null, ...proveedores(db)]), renglones: renglones(db, uno) },
          AUTOR,
        ),
    },
    {
      nombre: 'cancelar un pedido a un proveedor',
      peso: 1,
      hacer: ({ db, uno }) => cancelarPedido(db, uno(compras(db, 'pedida')), AUTOR),
    },
    { nombre: 'recibir mercadería', peso: 4, hacer: recibir },
    {
      nombre: 'recibir mercadería y deshacerlo',
      peso: 1,
      // The audit entry is looked up after the delivery was recorded; otherwise an older action
      // would be undone.
      hacer: (t) =>
        t.idaYVuelta(
          () => recibir(t),
          () => deshacer(t.db, ultimoId(t.db, sql`auditoria`), AUTOR),
        ),
    },
    { nombre: 'comprar un pack y después sus unidades', peso: 2, hacer: comprarPackYUnidades },
    {
      nombre: 'completar la factura de una compra',
      peso: 1,
      hacer({ db, uno }) {
        const factura = { tipo: uno(['A', 'B']), neto21Centavos: importe(uno) };
        editarFacturaCompra(db, uno(compras(db, 'recibida')), { factura }, AUTOR);
      },
    },
    {
      nombre: 'anular una compra',
      peso: 1,
      hacer: ({ db, uno }) => anularCompra(db, uno(compras(db, 'recibida')), '', AUTOR),
    },
    conVuelta('pagarle a un proveedor, o ajustar su cuenta', 1, ({ db, uno }) => {
      // One place in three is negative, so the money also moves the other way.
      const datos = {
        importeCentavos: importe(uno) * uno([1, 1, -1]),
        medio: medio(uno),
        detalle: 'Saldo',
      };
      // Paying and adjusting take the same arguments, so one of the two functions is picked and
      // called with the same data.
      uno([pagarProveedor, ajusteProveedor])(db, uno(proveedores(db)), datos, AUTOR);
    }),
    conVuelta('anotar un gasto', 1, ({ db, uno }) => crearGasto(db, gasto(uno), AUTOR)),
    conVuelta('cambiar o quitar un gasto', 3, ({ db, uno }) => {
      const id = uno(gastos(db));
      // One time in six the expense is removed; otherwise all its fields are drawn anew, which may
      // move it into cash or out of it and so make a till movement appear or go.
      return unaDeCada(uno, 6) ? quitarGasto(db, id, AUTOR) : cambiarGasto(db, id, gasto(uno), AUTOR);
    }),
    {
      nombre: 'deshacer algo viejo de las compras o los gastos',
      peso: 3,
      hacer({ db, uno }) {
        // These are GLOB patterns: 'compra' matches that entity alone, while 'compra*' also takes
        // in those whose names begin with it.
        const entidad = uno(['compra', 'compra*', 'proveedor*', 'gasto']);
        // `DESHACIBLES` ends with the bare column name on purpose, so that the pattern completes
        // the condition here. Anything added to that constant has to go before its last word.
        deshacer(db, uno(ultimos(db, sql`${DESHACIBLES} GLOB ${entidad}`, 8)), AUTOR);
      },
    },
  ],

  hay: {
    lotes: sql`SELECT id, cantidad AS cuanto FROM lotes`,
    'a pagar': sql`
      SELECT proveedor_id AS id, SUM(importe_centavos) AS cuanto FROM proveedor_movimientos
      WHERE activo = 1 GROUP BY proveedor_id`,
    'pagado de la caja': sql`SELECT id, motivo, importe_centavos * activo AS cuanto FROM caja_movimientos`,
    gasto: sql`SELECT id, fecha, medio, importe_centavos * activo AS cuanto FROM gastos`,
  },

  invariantes: {
    'una compra que no rige no movió stock, en suma': sql`
      SELECT c.id, m.variante_id, SUM(m.cantidad) AS movido
      FROM compras c JOIN movimientos_stock m ON m.referencia = 'compra:' || c.id AND m.tipo IN ('compra', 'anulacion')
      WHERE c.estado <> 'recibida' GROUP BY c.id, m.variante_id HAVING ABS(movido) > 0.0005`,
    'todo lote con mercadería, también si pasó a otro artículo, entró con una compra que rige o se cargó a mano': sql`
      SELECT l.id, l.cantidad FROM lotes l JOIN lotes entro ON entro.id = COALESCE(l.origen_id, l.id)
      WHERE l.cantidad <> 0 AND (entro.cantidad = 0 OR (
        entro.id NOT IN (SELECT i.lote_id FROM compra_items i JOIN compras c ON c.id = i.compra_id
                         WHERE c.estado = 'recibida' AND i.lote_id IS NOT NULL)
        AND 'lote:' || entro.id NOT IN (SELECT referencia FROM movimientos_stock WHERE referencia GLOB 'lote:*')))`,
    'el total de una compra o un pedido es lo que suman sus renglones': sql`
      SELECT c.id, c.total_centavos FROM compras c JOIN compra_items i ON i.compra_id = c.id
      GROUP BY c.id HAVING c.total_centavos <> SUM(ROUND(i.cantidad * i.costo_centavos))`,
    'una compra que rige está una sola vez en la cuenta de su proveedor, y ninguna otra': sql`
      SELECT c.id, c.estado, COUNT(m.id) AS veces
      FROM compras c LEFT JOIN proveedor_movimientos m ON m.compra_id = c.id AND m.tipo = 'compra' AND m.activo = 1
      GROUP BY c.id HAVING veces <> (c.estado = 'recibida' AND c.proveedor_id IS NOT NULL)
        OR m.importe_centavos <> c.total_centavos OR m.proveedor_id <> c.proveedor_id`,
    'un pago en efectivo y su movimiento de caja rigen juntos': sql`
      SELECT p.id FROM proveedor_movimientos p LEFT JOIN caja_movimientos m ON m.id = p.caja_movimiento_id
      WHERE p.medio = 'efectivo' AND (m.activo IS NOT p.activo OR m.importe_centavos <> -p.importe_centavos)
      UNION ALL
      SELECT a.entidad_id FROM auditoria a JOIN caja_movimientos m ON m.id = a.antes ->> 'cajaMovimientoId'
      WHERE a.entidad = 'compra' AND m.activo <> (a.deshecha_por IS NULL)`,
    // A second one would be left without its expense, which links to one alone.
    'un gasto tiene a lo sumo un movimiento de caja que rige, y lo sigue mientras la caja está abierta': sql`
      SELECT m.id, g.id AS gasto
      FROM caja_movimientos m JOIN cajas c ON c.id = m.caja_id LEFT JOIN gastos g ON g.caja_movimiento_id = m.id
      WHERE m.activo = 1 AND m.motivo GLOB 'Gasto: Luz*' AND (g.id IS NULL OR (c.cerrada IS NULL
        AND (g.activo = 0 OR g.medio <> 'efectivo' OR g.importe_centavos <> m.importe_centavos)))`,
    'dos proveedores en uso no comparten nombre ni número': sql`
      SELECT a.id, b.id AS otro FROM proveedores a JOIN proveedores b ON b.id > a.id AND b.activo = 1
      WHERE a.activo = 1 AND (a.nombre = b.nombre COLLATE NOCASE OR a.codigo = b.codigo)`,
  },
};

/** Against an order or not, with any of its lines missing and others added. */
function recibir({ db, uno }: Tienda): void {
  // Two nulls against at most two orders, so at least half of the places are a delivery without an
  // order.
  const pedidoId = uno([null, null, ...compras(db, 'pedida').slice(0, 2)]);
  const pedidos = pedidoId === null ? [] : obtenerCompra(db, pedidoId).renglones;
  // The later spreads win: cost and expiry are replaced by those of the arrival, and the quantity
  // by 0, 1 or the ordered one. A line ordered as 6 may thus arrive as nothing, one or all.
  const llegan = pedidos.map((r) => ({ ...r, ...llegada(uno), cantidad: uno([0, 1, r.cantidad]) }));
  // The ordered lines may stand alone only when there is an order; without one `llegan` is empty,
  // and new lines must be added for anything to arrive. The due date may already be 3 days past,
  // and the article given a new price is drawn apart from those received.
  recibirCompra(
    db,
    {
      pedidoId,
      proveedorId: uno([undefined, ...ids(db, sql`proveedores WHERE activo = 1`)]),
      renglones: pedidoId !== null && uno([true, false]) ? llegan : [...llegan, ...renglones(db, uno)],
      pagoCentavos: uno([undefined, undefined, 0, 1]),
      medio: medio(uno),
      vence: dentroDe(uno([-3, 10])),
      precios: [{ productoId: uno(productos(db)), precioCentavos: importe(uno) }],
      yaContadas: uno([null, haceDias(1)]),
    },
    AUTOR,
  );
}

/** What came last tells what both cost. */
export function comprarPackYUnidades(tienda: Tienda): void {
  const { db, uno } = tienda;
  // Finds a pack in use together with the plain article inside it. The inner article may not
  // itself be a kit, a pack or sold loose from another, since its cost would then depend on more
  // than this pack.
  const { pack, unidad, trae } = uno(
    filas<{ pack: number; unidad: number; trae: number }>(
      db,
      sql`SELECT (SELECT MIN(id) FROM variantes WHERE producto_id = p.id AND activo = 1) AS pack, v.id AS unidad,
                 p.pack_cantidad AS trae
          FROM productos p JOIN variantes v ON v.id = p.pack_variante_id AND v.activo = 1
          JOIN productos u ON u.id = v.producto_id AND u.activo = 1 AND u.es_kit = 0 AND u.pack_variante_id IS NULL
            AND u.suelto_de_variante_id IS NULL
          WHERE p.activo = 1 AND p.es_kit = 0`,
    ),
  );
  // Receives one piece and reads both costs back. IN promises no order, so the sort puts the pack
  // first (0) and the unit second (1), as the assertions expect.
  const comprar = (varianteId: number, costoCentavos: number) => {
    recibirCompra(db, { renglones: [{ varianteId, cantidad: 1, costoCentavos }] }, AUTOR);
    return columna<number>(
      db,
      sql`SELECT p.costo_centavos FROM productos p JOIN variantes v ON v.producto_id = p.id
          WHERE v.id IN (${pack}, ${unidad}) ORDER BY v.id = ${unidad}`,
    );
  };
  const [delPack, deUna] = [importe(uno), importe(uno)];
  // With 6 in a pack bought at 1 000, the unit must cost 167. The pack keeps its exact 1 000 and
  // is not worked out again from the rounded unit, which would give 1 002.
  assert.deepEqual(comprar(pack, delPack), [delPack, Math.round(delPack / trae)]);
  // Then the unit is bought, and the pack must follow it: at 200 each, 1 200. This has to come
  // second, so that it overrides the cost the pack has just set.
  aVecesConVuelta(tienda, () => assert.deepEqual(comprar(unidad, deUna), [Math.round(deUna * trae), deUna]));
}

/** Packs and kits more often than their share, and often the same article twice. */
function renglones(db: Base, uno: Uno) {
  // The condition applies to the first line alone; a different second article is drawn from
  // everything in use.
  const cuales = uno([sql`1`, sql`1`, sql`(es_kit = 1 OR pack_variante_id IS NOT NULL)`]);
  const enUso = (condicion = sql`1`) =>
    ids(
      db,
      sql`variantes WHERE activo = 1 AND producto_id IN (SELECT id FROM productos WHERE activo = 1 AND ${condicion})`,
    );
  const primera = uno(enUso(cuales));
  // Gives one line, the same article twice, or two draws that may still coincide. Quantity and
  // cost are drawn for each line, so one article can arrive in a single delivery at two costs.
  return [primera, ...uno([[], [primera], [uno(enUso())]])].map((varianteId) => ({
    varianteId,
    cantidad: uno([2, 6, cantidad(uno)]),
    ...llegada(uno),
  }));
}

/**
 * The field names must match those of an order's lines, because `recibir` spreads this over them
 * to replace cost and expiry.
 */
const llegada = (uno: Uno) => ({
  costoCentavos: uno([0, importe(uno), importe(uno)]),
  vencimiento: uno([null, '2027-03-31', '2027-06-30']),
});

/**
 * Serves for new expenses and for changes. The repeated amount and date let a change leave them as
 * they were and alter just the means of payment. The category is fixed, and the till rule looks at
 * motives that begin with 'Gasto: Luz', so a change to one calls for a look at the other.
 */
const gasto = (uno: Uno) => ({
  fecha: dentroDe(uno([0, 0, 0, -1])),
  importeCentavos: uno([5000, 5000, 12_345]),
  medio: medio(uno),
  categoriaId: 2,
  detalle: uno(['', 'Marzo']),
});
