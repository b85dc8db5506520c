/*
 * Drives the till of a simulated shop: opening and closing it, moving cash, charging for recharges
 * and giving collected money back. Amounts and means of payment are random and go through the
 * server's own functions. `devolver` serves two steps, once alone and once in a round trip that
 * undoes it through the audit log. The rules compare what a closed till recorded with what its
 * rows still add up to, so a row altered after closing shows up as a difference.
 */
import { sql } from '#servidor/db/sql.ts';
import { abrirCaja, cerrarCaja, movimientoCaja } from '#servidor/lib/caja/caja.ts';
import { cobrarRecarga } from '#servidor/lib/caja/cobros.ts';
import { devolverCobro } from '#servidor/lib/caja/devueltos.ts';
import { guardarAjuste } from '#servidor/lib/nucleo/ajustes.ts';
import { deshacer } from '#servidor/lib/nucleo/auditoria.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import type { Ala, Tienda } from '../ala.ts';
import { conVuelta } from '../conVuelta.ts';
import { importe, medio, ultimoId, ultimos } from '../elegir.ts';

/**
 * A closed till must match its rows: 1 000 to begin with, a cash sale of 2 000 less 150, an income
 * of 500 and an expense of 200 make 3 150. The query subtracts withdrawals and expenses itself, so
 * it counts on their being stored as positive amounts.
 */
export const CAJA: Ala = {
  // These rates leave fractions of a centavo to round: 12.5 % of 1 001 is 125.125. The negative
  // one makes the surcharge on cash a discount, so the queries below add `recargo_centavos` to the
  // amount whatever its sign.
  preparar(db) {
    guardarAjuste(db, 'medios_pago', [
      { id: 'efectivo', recargo: -7.5 },
      { id: 'credito', recargo: 12.5 },
    ]);
  },

  pasos: [
    {
      nombre: 'abrir la caja',
      peso: 1,
      hacer: ({ db, uno }) => abrirCaja(db, { inicialCentavos: importe(uno) }, AUTOR),
    },
    {
      nombre: 'cerrar la caja',
      peso: 1,
      // What is left in the till is drawn apart from what was counted, so nothing here keeps it
      // below that.
      hacer: ({ db, uno }) =>
        cerrarCaja(db, { contadoCentavos: importe(uno), dejadoCentavos: uno([0, 1, 12_345]) }, AUTOR),
    },
    conVuelta('poner o sacar efectivo', 1, ({ db, uno }) => {
      const tipo = uno(['ingreso', 'retiro', 'gasto']);
      movimientoCaja(db, { tipo, importeCentavos: importe(uno), motivo: 'Cambio' }, AUTOR);
    }),
    conVuelta('cobrar una recarga', 1, ({ db, uno }) =>
      cobrarRecarga(db, TODAS, { empresa: 'Luz', medio: medio(uno), importeCentavos: importe(uno) }, AUTOR),
    ),
    { nombre: 'devolver un cobro', peso: 3, hacer: devolver },
    {
      nombre: 'devolver un cobro y deshacerlo',
      peso: 1,
      // The last audit entry is looked up inside the second closure, once the refund has written
      // its own; looked up earlier it would be some older action. `SE_PUEDE_REPONER` is declared
      // further down and can be named here because the closure runs after the module has loaded.
      hacer: (t) =>
        t.idaYVuelta(
          () => devolver(t, SE_PUEDE_REPONER),
          () => deshacer(t.db, ultimoId(t.db, sql`auditoria`), AUTOR),
        ),
    },
  ],

  enLaVenta: {
    pagos: [{ peso: 2, elegir: ({ uno }) => ({ medio: medio(uno) }) }],
  },

  hay: {
    cobrado: sql`
      SELECT caja_id AS id, medio, SUM(importe_centavos + p.recargo_centavos) AS cuanto
      FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id WHERE estado = 'cerrada' GROUP BY caja_id, medio`,
    'cobrado aparte': sql`SELECT id, medio, importe_centavos * activo AS cuanto FROM cobros`,
  },

  invariantes: {
    'ningún puesto tiene dos cajas abiertas': sql`
      SELECT puesto_id, COUNT(*) AS abiertas FROM cajas
      WHERE cerrada IS NULL GROUP BY puesto_id HAVING COUNT(*) > 1`,
    'ninguna venta se anula después de cerrada su caja': sql`
      SELECT v.id FROM ventas v JOIN cajas c ON c.id = v.caja_id
      WHERE v.anulada_fecha > c.cerrada`,
    'lo que se esperaba en una caja cerrada es lo que todavía suman sus filas': sql`
      SELECT c.id, c.esperado_centavos FROM cajas c
      WHERE cerrada IS NOT NULL AND esperado_centavos <> inicial_centavos
        + (SELECT COALESCE(SUM(p.importe_centavos + p.recargo_centavos), 0)
           FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
           WHERE v.caja_id = c.id AND v.estado = 'cerrada' AND p.medio = 'efectivo')
        + (SELECT COALESCE(SUM(importe_centavos), 0) FROM cobros
           WHERE caja_id = c.id AND activo = 1 AND medio = 'efectivo' AND moneda = 'ARS')
        + (SELECT COALESCE(SUM(CASE tipo WHEN 'ingreso' THEN importe_centavos ELSE -importe_centavos END), 0)
           FROM caja_movimientos WHERE caja_id = c.id AND activo = 1 AND moneda = 'ARS')`,
  },
};

/** Whatever it was for, also of a till that was counted. */
/** No deposit comes back to an order that is deleted. */
const SE_PUEDE_REPONER = sql`
  (tipo <> 'sena_encargo' OR ref_id IN (SELECT id FROM encargos WHERE activo = 1))`;

/**
 * The default condition is always true, so the plain step may also refund deposits of deleted
 * orders, which the round trip leaves out because they could not be put back.
 */
function devolver({ db, uno }: Tienda, cuales = sql`1`): void {
  const id = uno(ultimos(db, sql`cobros WHERE activo = 1 AND importe_centavos > 0 AND ${cuales}`, 12));
  // Means and amount are drawn without looking at the charge, so money may go back another way
  // than it came, or as a different sum.
  devolverCobro(db, TODAS, id, { medio: medio(uno), importeCentavos: uno([null, importe(uno)]) }, AUTOR);
}
