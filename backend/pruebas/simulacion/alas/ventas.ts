/*
 * Describes the selling side of a simulated shop as one Ala: steps that sell, annul, reserve,
 * order, quote and promote at random, building blocks for a random sale, and SQL that must find
 * nothing wrong in what they leave behind. The steps share no variables; they meet through the
 * database, where a later step picks its rows from what earlier ones wrote. Helpers choose among
 * recent rows, and the SQL conditions at the top decide which of those rows a step may use. Within
 * a sale, a reserved garment among the items opens the way to a payment with its own deposit. The
 * invariants read the tables afresh and compare totals, payments, stock movements and states with
 * one another.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { columna, sql } from '#servidor/db/sql.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { type Campos, idDe, listaDe } from '#servidor/lib/nucleo/entrada.ts';
import { anularVenta } from '#servidor/lib/ventas/anular.ts';
import { borrarEncargo, cambiarEstadoEncargo, guardarEncargo } from '#servidor/lib/ventas/encargos.ts';
import { crearPresupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { guardarPromocion } from '#servidor/lib/ventas/promociones.ts';
import { cancelarSena, crearSena, pagarSena, senaDisponible } from '#servidor/lib/ventas/senas.ts';
import { anularVale, emitirVale } from '#servidor/lib/ventas/vales.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import type { Ala, Tienda } from '../ala.ts';
import { conVuelta } from '../conVuelta.ts';
import {
  ANOTADAS,
  type Anteriores,
  cantidad,
  clientes,
  importe,
  medio,
  persona,
  productos,
  renglonQueSigue,
  ultimoId,
  ultimos,
  variantes,
} from '../elegir.ts';
import { usadoALaVista, usadoEn } from '../usado.ts';

/** Sales that can still be annulled. */
const DE_HOY = sql`ventas v WHERE estado = 'cerrada' AND caja_id IN (SELECT id FROM cajas WHERE cerrada IS NULL)`;

/**
 * An annulment can be undone at once, unless the garments went to the shelves since their layaway is gone, or a sale
 * without connection used more of a voucher or a deposit than there was or took back a bundle that was used, or an
 * order that was paid on entry waits for parts by now.
 */
const SE_PUEDE_REHACER = sql`
  NOT EXISTS (SELECT 1 FROM sena_items i JOIN senas s ON s.id = i.sena_id
              WHERE i.retirado_venta_id = v.id AND s.estado = 'cancelada')
  AND NOT EXISTS (SELECT 1 FROM venta_pagos p JOIN venta_pagos otro ON otro.medio = p.medio AND otro.ref_id = p.ref_id
                  JOIN ventas o ON o.id = otro.venta_id
                  WHERE p.venta_id = v.id AND p.medio <> 'cuenta' AND o.sin_conexion = 1)
  AND NOT EXISTS (SELECT 1 FROM ordenes_trabajo WHERE venta_id = v.id AND estado = 'esperando')
  AND NOT EXISTS (SELECT 1 FROM diferencias_sin_conexion WHERE venta_id = v.id AND detalle LIKE 'Abono:%')`;

/** Of a sale `v`: a return was annulled and stands again. What came back meanwhile was rounded to what was left then. */
const VOLVIO_DE_ANULADA = sql`
  EXISTS (SELECT 1 FROM auditoria WHERE entidad = 'venta_anulada' AND deshecha_por IS NOT NULL AND entidad_id IN (
            SELECT d.venta_id FROM venta_items suyo JOIN venta_items d ON d.devuelve_item_id = suyo.id
            WHERE suyo.venta_id = v.id))`;

/**
 * Lines a return can refer to. The positive cantidad keeps out returns, which are stored as
 * negative lines, so a return is not itself given back. The sale must be cerrada because an
 * invariant forbids a standing return on an annulled sale. The campo value names the entry field
 * that links the new line to the old one.
 */
const VENDIDAS: Anteriores = {
  tabla: sql`venta_items`,
  vigentes: sql`cantidad > 0 AND venta_id IN (SELECT id FROM ventas WHERE estado = 'cerrada')`,
  campo: 'devuelveItemId',
};

/**
 * Both conditions are needed. A reservation stays apartada while any garment is left, so one with
 * two garments and one already taken must offer only the other. A cancelled reservation has
 * garments with no retirado_venta_id too, and only the check on estado keeps those out.
 */
const RESERVADAS: Anteriores = {
  tabla: sql`sena_items`,
  vigentes: sql`retirado_venta_id IS NULL AND sena_id IN (SELECT id FROM senas WHERE estado = 'apartada')`,
  campo: 'senaItemId',
};

/**
 * A function and not a stored list, because orders are added, changed and removed between steps
 * and the choice has to reflect the present rows. The state change and the payment with an order's
 * deposit both draw from it, so they tend to hit the same few orders.
 */
const encargos = (db: Base) => ultimos(db, sql`encargos WHERE activo = 1`, 3);

/**
 * Each invariant selects offending rows, so an empty result means the rule holds. For numbering,
 * five sales whose highest number is 6 give 6 <> 5 and show a gap. For money, a return totalling
 * -500 with no payments and an exchange voucher of 500 balances, as -500 = 0 - 500. Where a LEFT
 * JOIN may bring null, the queries compare with IS or IS NOT, since <> would yield null and let
 * the row slip through. Small tolerances such as 0.0005 absorb fractions in summed quantities;
 * keep them when changing a query.
 */
export const VENTAS: Ala = {
  pasos: [
    {
      nombre: 'vender',
      peso: 24,
      // The whole sale is put together by the Tienda's own vender. To change which lines, fields
      // or payments a sale may carry from here, edit enLaVenta below, not this step.
      hacer: ({ vender }) => vender(),
    },
    {
      nombre: 'anular una venta',
      peso: 3,
      // DE_HOY stands twice against once for the plain table, so with even picks two attempts in
      // three aim at a sale that can be annulled. The third may hit one that is already annulled
      // or whose till is closed, which also exercises the refusal.
      hacer: ({ db, uno }) =>
        anularVenta(db, uno(ultimos(db, uno([sql`ventas`, DE_HOY, DE_HOY]))), 'Error', AUTOR),
    },
    {
      nombre: 'deshacer una anulación',
      peso: 3,
      // Works on older annulments, with other steps possibly in between. It does not apply
      // SE_PUEDE_REHACER, so it may pick one that can no longer be undone; the step that annuls
      // and undoes at once is the one that filters for that.
      hacer({ db, uno }) {
        // An audit entry with deshecha_por still null has not been undone. Without that condition
        // the same annulment could be picked again after it was reverted.
        const anulaciones = sql`auditoria WHERE entidad = 'venta_anulada' AND deshecha_por IS NULL`;
        // The id handed over is that of the audit entry, not of the sale; the sale's id is in the
        // entry's entidad_id.
        deshacer(db, uno(ultimos(db, anulaciones, 6)), AUTOR);
      },
    },
    {
      nombre: 'vender y anular enseguida',
      peso: 3,
      // The sale's id is looked up inside the second function, so it is read when that function
      // runs. Taken any earlier, ultimoId would name the sale before this one and the wrong one
      // would be annulled. The sale is forced to be one with connection, leaving out the
      // differences that sales without it can bring.
      hacer: ({ db, vender, idaYVuelta }) =>
        idaYVuelta(
          () => vender({ sinConexion: false }),
          () => anularVenta(db, ultimoId(db, sql`ventas`), '', AUTOR),
        ),
    },
    {
      nombre: 'anular y deshacerlo enseguida',
      peso: 3,
      // DE_HOY already ends in a WHERE condition and names its table v, which is why
      // SE_PUEDE_REHACER can be joined with AND and can refer to v.id. Renaming the alias in one
      // breaks the other. The undo takes the newest audit entry, so nothing else may write to
      // auditoria between the two functions.
      hacer: ({ db, uno, idaYVuelta }) =>
        idaYVuelta(
          () => anularVenta(db, uno(ultimos(db, sql`${DE_HOY} AND ${SE_PUEDE_REHACER}`)), '', AUTOR),
          () => deshacer(db, ultimoId(db, sql`auditoria`), AUTOR),
        ),
    },
    conVuelta('emitir un vale', 1, ({ db, uno }) => {
      // The amount and the means of payment are drawn for both kinds of voucher alike, so a cambio
      // voucher is issued with a medio as well.
      const datos = { tipo: uno(['regalo', 'cambio']), importeCentavos: importe(uno), medio: medio(uno) };
      emitirVale(db, TODAS, { ...datos, notas: 'Cambio' }, AUTOR);
    }),
    conVuelta('anular un vale', 1, ({ db, uno }) => anularVale(db, uno(ultimos(db, sql`vales`)), AUTOR)),
    conVuelta('reservar prendas', 4, ({ db, uno }) => {
      // The customer is drawn once for the whole reservation, while the garments below are drawn
      // one by one.
      const cliente = persona(uno);
      // The callback runs once per garment, so each gets its own variant and quantity, and the
      // same variant may turn up twice. That is why the stock invariant on reservations adds up by
      // sena_id and variante_id before comparing: two lines of 1 and 2 units must match movements
      // of -3 in all.
      const items = Array.from({ length: uno([1, 2, 3]) }, () => ({
        varianteId: uno(variantes(db)),
        cantidad: cantidad(uno),
      }));
      // The deposit is drawn without looking at the items, so it can be far below or above what
      // the garments cost.
      crearSena(db, TODAS, { cliente, items, medio: medio(uno), senaCentavos: importe(uno) }, AUTOR);
    }),
    conVuelta('cobrar algo más de una reserva', 1, ({ db, uno }) => {
      // Where a sale without connection used more than there was, a payment makes up for that at once.
      const id = uno(ultimos(db, sql`senas`).filter((sena) => senaDisponible(db, sena) >= 0));
      // A deposit with exactly nothing left passes the filter above and can be topped up; only one
      // overdrawn, say by 500 cents and so at -500, is left out.
      pagarSena(db, TODAS, id, { medio: medio(uno), importeCentavos: importe(uno) }, AUTOR);
    }),
    conVuelta('cancelar una reserva', 2, ({ db, uno }) => {
      // Only reservations still apartada are offered, so neither a cancelled one nor one whose
      // garments were all taken is picked. One with some garments already taken can be.
      const id = uno(ultimos(db, sql`senas WHERE estado = 'apartada'`));
      // Both values of devolver are tried, so cancelling is exercised with and without giving the
      // deposit back.
      cancelarSena(db, TODAS, id, { devolver: uno([true, false]) }, AUTOR);
    }),
    {
      nombre: 'anotar o cambiar un encargo',
      peso: 1,
      hacer({ db, uno }) {
        // A null id stands for a new order. With three orders on hand the list has five entries,
        // two of them null; with none on hand only the nulls remain, so the first run must create
        // one. The table is read without the activo condition, so a removed order can be picked
        // too.
        const id = uno([null, null, ...ultimos(db, sql`encargos`)]);
        // The field is spelled sena_centavos here, whereas crearSena takes senaCentavos. An edit
        // draws a new deposit as well, which is what puts the invariant between an order's
        // sena_centavos and its active cobros to the test.
        const datos = { cliente: persona(uno), sena_centavos: importe(uno), medio: medio(uno) };
        // TODAS goes last in this call, while for vouchers and reservations it comes right after
        // db.
        guardarEncargo(db, id, { ...datos, descripcion: 'Canilla' }, AUTOR, TODAS);
      },
    },
    {
      nombre: 'cambiar el estado de un encargo',
      peso: 3,
      hacer({ db, uno }) {
        const id = uno(encargos(db));
        // The new state is drawn without regard to the present one, so an order may be moved
        // backwards, or set to the state it already has.
        cambiarEstadoEncargo(db, id, uno(['pendiente', 'llego', 'entregado', 'cancelado']), AUTOR);
      },
    },
    {
      nombre: 'borrar un encargo',
      peso: 1,
      // Picks from the whole table, inactive orders included, so removing the same order twice is
      // among the cases tried.
      hacer: ({ db, uno }) => borrarEncargo(db, uno(ultimos(db, sql`encargos`)), AUTOR),
    },
    {
      nombre: 'hacer un presupuesto',
      peso: 1,
      hacer({ db, uno }) {
        // The null makes a quote without a customer possible, and keeps the list from being empty
        // when there are no customers yet.
        const clienteId = uno([null, ...clientes(db)]);
        // The unit price is drawn on its own and owes nothing to the variant's own price, so a
        // sale made from the quote can carry a price that differs from the catalogue.
        const item = {
          varianteId: uno(variantes(db)),
          cantidad: cantidad(uno),
          precioUnitarioCentavos: importe(uno),
        };
        crearPresupuesto(db, { clienteId, items: [item] }, AUTOR, true);
      },
    },
    {
      nombre: 'armar una promoción',
      peso: 1,
      hacer({ db, uno }) {
        // The same fields are filled in whichever tipo is drawn, so no kind lacks a value it
        // needs. With paga at 1, lleva gives either two for one or three for one. The second
        // product carries no cantidad, and being drawn separately it may be the same product as
        // the first.
        const datos = {
          nombre: 'Promo',
          tipo: uno(['nxm', 'segunda', 'cantidad', 'combo']),
          lleva: uno([2, 3]),
          paga: 1,
          porcentaje: 50,
          precioCentavos: importe(uno),
          productos: [{ productoId: uno(productos(db)), cantidad: 2 }, { productoId: uno(productos(db)) }],
        };
        // The null id makes a new promotion every time; this step does not edit existing ones, so
        // they pile up and can overlap on the same products.
        guardarPromocion(db, null, datos, AUTOR);
      },
    },
  ],

  enLaVenta: {
    renglones: [
      { peso: 4, elegir: articulo },
      { peso: 1, elegir: (t) => ({ ...articulo(t), descuentoCentavos: importe(t.uno) }) },
      { peso: 1, elegir: (t) => ({ ...articulo(t), precioUnitarioCentavos: importe(t.uno) }) },
      { peso: 1, elegir: (t) => ({ ...articulo(t), sinTicket: true }) },
      { peso: 1, elegir: (t) => ({ ...devolucion(t), perdida: t.uno([null, null, 'Roto']) }) },
      { peso: 1, elegir: (t) => ({ ...devolucion(t), cantidad: 1 }) },
      { peso: 3, elegir: ({ db, uno }) => renglonQueSigue(db, uno, RESERVADAS) },
    ],
    // With beneficio the discount is fixed at 1,000,000 cents; otherwise four of the six entries
    // are zero, so most sales go without one. The three nulls before the quotes keep sales from a
    // quote in the minority as long as there are fewer than three to choose from. The reintegro is
    // drawn before it is known whether the sale ends up owing the customer anything.
    campos: ({ db, uno }, { beneficio }) => ({
      descuentoCentavos: beneficio ? 1_000_000 : uno([0, 0, 0, 0, 333, 1_000_000]),
      presupuestoId: uno([null, null, null, ...ultimos(db, sql`presupuestos`)]),
      reintegro: uno([null, { medio: 'efectivo' }, { medio: 'cuenta' }]),
    }),
    pagos: [
      { peso: 1, elegir: ({ db, uno }) => ({ medio: 'vale', codigo: uno(codigosDeVales(db)) }) },
      { peso: 1, elegir: ({ db, uno }) => ({ medio: 'sena', refId: uno(ultimos(db, sql`senas`)) }) },
      { peso: 6, si: (entrada) => prendaReservada(entrada) !== undefined, elegir: conSuSena },
      { peso: 1, elegir: ({ db, uno }) => ({ medio: 'sena_encargo', refId: uno(encargos(db)) }) },
    ],
  },

  hay: {
    vale: sql`SELECT id, saldo_centavos * activo AS cuanto FROM vales`,
    reserva: sql`SELECT id, estado, total_centavos AS cuanto FROM senas WHERE estado <> 'cancelada'`,
    'prenda retirada': sql`SELECT id, retirado_venta_id AS cuanto FROM sena_items`,
    presupuesto: sql`SELECT id, estado, numero AS cuanto FROM presupuestos`,
  },

  invariantes: {
    'las ventas se numeran sin saltos': sql`
      SELECT MAX(numero) AS ultimo, COUNT(*) AS hay FROM ventas
      HAVING COUNT(*) > 0 AND MAX(numero) <> COUNT(*)`,
    'los totales de una venta son lo que suman sus renglones, promociones y pagos': sql`
      SELECT v.* FROM ventas v
      WHERE total_centavos <> subtotal_centavos - promo_centavos - descuento_centavos
         OR subtotal_centavos <> (SELECT SUM(total_centavos) FROM venta_items WHERE venta_id = v.id)
         OR promo_centavos > (SELECT COALESCE(SUM(descuento_centavos), 0) FROM venta_promos WHERE venta_id = v.id)
         OR recargo_centavos <> (SELECT COALESCE(SUM(recargo_centavos), 0) FROM venta_pagos WHERE venta_id = v.id)
            AND NOT EXISTS (SELECT 1 FROM vales WHERE venta_id = v.id AND tipo = 'cambio')
         OR TYPEOF(total_centavos) <> 'integer'`,
    // The last unit that comes back takes what the rounded price of the others left.
    'un renglón vale su precio por su cantidad, menos su descuento': sql`
      SELECT id, cantidad, precio_unitario_centavos, descuento_centavos, total_centavos FROM venta_items
      WHERE CASE WHEN cantidad > 0
        THEN total_centavos <> MAX(0, ROUND(precio_unitario_centavos * cantidad) - descuento_centavos)
        ELSE devuelve_item_id IS NULL AND total_centavos < (precio_unitario_centavos + 0.5) * cantidad - 1 END`,
    'el vuelto es lo que se recibió de más, y solo en efectivo': sql`
      SELECT p.* FROM venta_pagos p
      WHERE importe_centavos >= 0 AND recibido_centavos - vuelto_centavos <> importe_centavos + recargo_centavos
         OR vuelto_centavos < 0 OR vuelto_centavos > 0 AND medio <> 'efectivo'`,
    'lo que se cobra está pagado, y lo que se debe vuelve en plata, en un vale o baja una deuda': sql`
      SELECT v.id, v.total_centavos, v.recargo_centavos, v.estado FROM ventas v
      WHERE total_centavos + recargo_centavos <>
        (SELECT COALESCE(SUM(importe_centavos + recargo_centavos), 0) FROM venta_pagos WHERE venta_id = v.id)
        - (SELECT COALESCE(SUM(importe_centavos), 0) FROM vales WHERE venta_id = v.id AND tipo = 'cambio')`,
    'una venta en cero no tiene pagos, y una a favor del cliente no le cobra nada': sql`
      SELECT v.id, v.total_centavos FROM ventas v JOIN venta_pagos p ON p.venta_id = v.id
      WHERE v.total_centavos <= 0 AND (v.total_centavos = 0 OR p.importe_centavos > 0)`,
    'solo se devuelve de una venta vigente, y no más de lo que se llevó': sql`
      SELECT i.id, i.cantidad FROM venta_items i JOIN ventas v ON v.id = i.venta_id
      JOIN venta_items d ON d.devuelve_item_id = i.id JOIN ventas dv ON dv.id = d.venta_id AND dv.estado = 'cerrada'
      GROUP BY i.id HAVING v.estado <> 'cerrada' OR ROUND(i.cantidad + SUM(d.cantidad), 3) < 0`,
    'nadie recibe de vuelta más de lo que pagó': sql`
      SELECT v.id, v.total, SUM(-d.total_centavos) AS devuelto
      FROM (SELECT v.id, SUM(i.total_centavos) - v.promo_centavos - v.descuento_centavos AS total
            FROM ventas v JOIN venta_items i ON i.venta_id = v.id AND i.cantidad > 0 GROUP BY v.id) v
      JOIN venta_items i ON i.venta_id = v.id
      JOIN venta_items d ON d.devuelve_item_id = i.id JOIN ventas dv ON dv.id = d.venta_id AND dv.estado = 'cerrada'
      GROUP BY v.id HAVING devuelto > v.total`,
    'una venta que volvió entera no dejó ganancia ni pérdida': sql`
      SELECT v.id, SUM(i.total_centavos + d.total) - v.promo_centavos - v.descuento_centavos
                   - SUM(i.costo_unitario_centavos * i.cantidad + d.costo) AS ganancia
      FROM ventas v JOIN venta_items i ON i.venta_id = v.id AND i.cantidad > 0
      JOIN (SELECT d.devuelve_item_id AS id, SUM(d.cantidad) AS cantidad, SUM(d.total_centavos) AS total,
                   SUM(d.costo_unitario_centavos * d.cantidad) AS costo
            FROM venta_items d JOIN ventas dv ON dv.id = d.venta_id AND dv.estado = 'cerrada'
            WHERE d.devuelve_item_id IS NOT NULL GROUP BY 1) d ON d.id = i.id AND ROUND(i.cantidad + d.cantidad, 3) = 0
      GROUP BY v.id HAVING COUNT(*) = (SELECT COUNT(*) FROM venta_items WHERE venta_id = v.id AND cantidad > 0)
        AND ABS(ganancia) > IIF(${VOLVIO_DE_ANULADA}, 1 + SUM(i.cantidad), 0.0005)`,
    'un renglón que volvió entero deja el stock como estaba, sea de lo que sea': sql`
      SELECT item, variante_id, SUM(cantidad) AS queda FROM (
        SELECT COALESCE(i.devuelve_item_id, i.id) AS item, s.variante_id, s.cantidad
        FROM (SELECT id AS item_id, stock_variante_id AS variante_id, stock_cantidad AS cantidad FROM venta_items
              WHERE stock_variante_id IS NOT NULL
              UNION ALL SELECT venta_item_id, variante_id, cantidad FROM venta_item_componentes) s
        JOIN venta_items i ON i.id = s.item_id JOIN ventas v ON v.id = i.venta_id AND v.estado = 'cerrada')
      WHERE item IN (
        SELECT i.id FROM venta_items i JOIN venta_items d ON d.devuelve_item_id = i.id
        JOIN ventas dv ON dv.id = d.venta_id AND dv.estado = 'cerrada'
        WHERE i.stock_variante_id IS NOT NULL OR EXISTS (SELECT 1 FROM venta_item_componentes WHERE venta_item_id = i.id)
        GROUP BY i.id HAVING ROUND(i.cantidad + SUM(d.cantidad), 3) = 0)
      GROUP BY item, variante_id HAVING ABS(queda) > 0.0025`,
    'una venta movió justo el stock que dicen sus renglones, y una anulada ninguno': sql`
      SELECT v.id, v.estado, s.variante_id, s.cantidad, m.cantidad AS movido
      FROM ventas v
      JOIN (SELECT venta_id, variante_id, SUM(cantidad) AS cantidad FROM (
              SELECT venta_id, stock_variante_id AS variante_id,
                     CASE WHEN perdida IS NULL THEN stock_cantidad ELSE 0 END AS cantidad
              FROM venta_items WHERE stock_variante_id IS NOT NULL
              UNION ALL
              SELECT i.venta_id, c.variante_id, CASE WHEN i.perdida IS NULL THEN c.cantidad ELSE 0 END
              FROM venta_item_componentes c JOIN venta_items i ON i.id = c.venta_item_id)
            GROUP BY venta_id, variante_id) s ON s.venta_id = v.id
      LEFT JOIN (SELECT referencia, variante_id, SUM(cantidad) AS cantidad FROM movimientos_stock
                 GROUP BY referencia, variante_id) m
        ON m.referencia = 'venta:' || v.id AND m.variante_id = s.variante_id
      WHERE ABS(COALESCE(m.cantidad, 0) + CASE v.estado WHEN 'cerrada' THEN s.cantidad ELSE 0 END) > 0.0005`,
    'a un vale le queda su importe menos lo que se usó': sql`
      SELECT id, importe_centavos, saldo_centavos FROM vales
      WHERE saldo_centavos < MAX(0, importe_centavos - ${usadoEn('vale', sql`vales.id`)})
         OR saldo_centavos > importe_centavos - ${usadoALaVista('vale', sql`vales.id`)}`,
    'el vale de una venta anulada no vale': sql`
      SELECT t.id FROM vales t JOIN ventas v ON v.id = t.venta_id
      WHERE t.activo = 1 AND v.estado = 'anulada'`,
    'una prenda reservada falta del stock hasta que vuelve, y falta una sola vez': sql`
      SELECT i.sena_id, i.variante_id, i.afuera, SUM(m.cantidad) AS movido
      FROM (SELECT i.sena_id, i.variante_id,
                   SUM(CASE WHEN s.estado = 'apartada' OR i.retirado_venta_id IS NOT NULL THEN i.cantidad ELSE 0 END)
                     AS afuera
            FROM sena_items i JOIN senas s ON s.id = i.sena_id GROUP BY i.sena_id, i.variante_id) i
      JOIN movimientos_stock m ON m.referencia = 'sena:' || i.sena_id AND m.variante_id = i.variante_id
      GROUP BY i.sena_id, i.variante_id HAVING ABS(i.afuera + SUM(m.cantidad)) > 0.0005`,
    'a una prenda retirada se la llevó un solo renglón de una venta vigente': sql`
      SELECT s.id, s.retirado_venta_id, GROUP_CONCAT(v.id) AS ventas
      FROM sena_items s LEFT JOIN venta_items i ON i.sena_item_id = s.id
      LEFT JOIN ventas v ON v.id = i.venta_id AND v.estado = 'cerrada'
      GROUP BY s.id HAVING ventas IS NOT CAST(s.retirado_venta_id AS TEXT)`,
    'una reserva sigue apartada mientras le quede algo por retirar': sql`
      SELECT s.id, s.estado FROM senas s
      WHERE estado <> 'cancelada' AND (estado = 'apartada') <> EXISTS (
        SELECT 1 FROM sena_items WHERE sena_id = s.id AND retirado_venta_id IS NULL)`,
    'de una seña no se usa más de lo que se dejó': sql`
      SELECT s.id, s.estado FROM senas s
      WHERE (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
             WHERE ref_id = s.id AND tipo IN ('sena', 'sena_devolucion') AND activo = 1)
            < ${usadoALaVista('sena', sql`s.id`)}`,
    'la seña de un encargo es lo que se cobró por él, y no se usa más que eso': sql`
      SELECT e.id FROM encargos e
      WHERE sena_centavos < ${usadoALaVista('sena_encargo', sql`e.id`)}
         OR sena_centavos <> (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
                              WHERE ref_id = e.id AND tipo = 'sena_encargo' AND activo = 1)`,
    'un presupuesto está vendido mientras vale su venta': sql`
      SELECT q.id, q.estado, q.venta_id FROM presupuestos q LEFT JOIN ventas v ON v.id = q.venta_id
      WHERE (q.estado = 'vendido') <> (v.estado IS 'cerrada') OR v.presupuesto_id <> q.id`,
  },
};

/**
 * The base of an ordinary line; the variants of it in enLaVenta spread this result and add a
 * discount, a price of their own or sinTicket. It has to remain a function declaration, like
 * conSuSena: VENTAS reads both while the module loads, and a const placed down here would not be
 * initialised yet.
 */
function articulo({ db, uno }: Tienda): Campos {
  // The 1 is listed twice to make single units the commonest case, while 12 gives the occasional
  // large line.
  return { varianteId: uno(variantes(db)), cantidad: uno([1, 1, 2, 3, 12]) };
}

/**
 * Callers adjust the result by spreading it. One replaces cantidad with 1, so a line of 3 units
 * comes back only in part; the other may set perdida, and the stock invariant then counts that
 * line as 0, since a broken garment does not return to the shelf.
 */
function devolucion({ db, uno }: Tienda): Campos {
  return renglonQueSigue(db, uno, VENDIDAS);
}

function codigosDeVales(db: Base): string[] {
  // A voucher that belongs to no sale has a null venta_id, and null NOT IN a non-empty list yields
  // null, which would drop it. Turned into 0 it is compared normally and stays. Neither activo nor
  // the balance is checked, so a spent or annulled voucher can be offered as payment too.
  return columna<string>(
    db,
    sql`SELECT codigo FROM vales WHERE COALESCE(venta_id, 0) NOT IN ${ANOTADAS} ORDER BY id DESC LIMIT 4`,
  );
}

/**
 * Serves twice: the payment rule calls it to see whether a deposit payment makes sense for this
 * sale, and conSuSena calls it to find out which garment to go by.
 */
function prendaReservada({ items }: Campos): Campos | undefined {
  // A missing, null or zero senaItemId does not count, and the first match wins. With garments
  // from two reservations in one sale, only the first one's deposit is looked up.
  return listaDe(items).find((item) => item.senaItemId);
}

/** With the deposit that was left for a garment of this very sale. */
function conSuSena({ db, uno }: Tienda, entrada: Campos): Campos {
  // Counts on the rule's condition having found a reserved garment in the same entry; without one
  // there would be no id to search by.
  const itemId = idDe(prendaReservada(entrada)?.senaItemId);
  // The entry holds the garment's id while the payment needs the reservation's, so it is looked
  // up: a senaItemId of 7 whose row has sena_id 3 gives refId 3. The query returns a list, and uno
  // takes the single value out of it.
  return {
    medio: 'sena',
    refId: uno(columna<number>(db, sql`SELECT sena_id FROM sena_items WHERE id = ${itemId}`)),
  };
}
