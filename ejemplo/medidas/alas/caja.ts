/*
 * Measures the till: how long it takes to close one with a day's sales, and how heavy its screens
 * and exports are. For the timing, the same sales are handed to an open till before each turn, and
 * the closing is compared with the bare sums and one update. The jobs only read, and aim at the
 * tills with the most rows.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { dato, sql } from '#servidor/db/sql.ts';
import { cajaParaVender, cerrarCaja } from '#servidor/lib/caja/caja.ts';
import type { Ala, Dueno, Medida, Tarea } from '../ala.ts';
import { duenoDe, supermercado } from '../comun.ts';

export const CAJA: Ala = { local: supermercado, tiempos, tareas };

function tiempos(db: Base): Medida[] {
  const dueno = duenoDe(db);
  // The 800 newest sales by id. Closing a till doesn't use them up, since the next turn moves them
  // on to another.
  const pasarVentas = db.prepare(
    'UPDATE ventas SET caja_id = ? WHERE id IN (SELECT id FROM ventas ORDER BY id DESC LIMIT 800)',
  );
  // Each takes the till's id as its only parameter, so the floor can run them in one loop.
  const sumas = [
    `SELECT estado, COUNT(*), SUM(total_centavos + recargo_centavos) FROM ventas WHERE caja_id = ? GROUP BY estado`,
    `SELECT p.medio, SUM(p.importe_centavos + p.recargo_centavos)
     FROM ventas v JOIN venta_pagos p ON p.venta_id = v.id
     WHERE v.caja_id = ? AND v.estado = 'cerrada' GROUP BY p.medio`,
    'SELECT tipo, SUM(importe_centavos) FROM caja_movimientos WHERE caja_id = ? AND activo = 1 GROUP BY tipo',
    'SELECT tipo, medio, SUM(importe_centavos) FROM cobros WHERE caja_id = ? AND activo = 1 GROUP BY tipo, medio',
  ].map((consulta) => db.prepare(consulta));
  const anotarCierre = db.prepare('UPDATE cajas SET esperado_centavos = ? WHERE id = ?');

  return [
    {
      que: 'Cerrar la caja de un día',
      veces: 20,
      // Another shift takes the same 800 sales.
      preparar: () => pasarVentas.run(cajaParaVender(db, dueno.id)),
      // Needs the open till that preparar has just filled.
      hacer: () => cerrarCaja(db, { contadoCentavos: 0 }, dueno.id),
      piso(vez) {
        // The highest id is the newest till. The number of the turn is merely something to write
        // as the expected amount.
        const caja = dato<number>(db, sql`SELECT MAX(id) FROM cajas`);
        for (const suma of sumas) suma.all(caja);
        anotarCierre.run(vez, caja);
      },
    },
  ];
}

function tareas(db: Base, dueno: Dueno): Tarea[] {
  // A table name can't be a bound parameter, so it is written into the text; the type admits just
  // these two. get() takes the first row, the till with the most, and needs the table to have one.
  const laMasMovida = (tabla: 'ventas' | 'cobros') =>
    db.prepare(`SELECT caja_id FROM ${tabla} GROUP BY caja_id ORDER BY COUNT(*) DESC`).pluck().get();
  // Looked up while the list is built, so it doesn't count as part of the jobs.
  const [conVentas, conCobros] = [laMasMovida('ventas'), laMasMovida('cobros')];
  return [
    { que: 'Ver la caja y las anteriores', hacer: () => dueno.get('/caja', 'anteriores') },
    { que: 'Ver una caja con sus ventas', hacer: () => dueno.get(`/caja/${conVentas}`, 'ventas') },
    { que: 'Ver los cobros de una caja', hacer: () => dueno.get(`/cobros?cajaId=${conCobros}`) },
    { que: 'Ver el historial de cajas', hacer: () => dueno.get('/caja/historial', 'cajas') },
    { que: 'Exportar el historial de cajas', hacer: () => dueno.get('/caja/historial/exportar') },
  ];
}
