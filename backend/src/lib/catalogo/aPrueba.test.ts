/*
 * Runs 3000 random steps of taking, settling, charging, annulling and undoing garments on one
 * database, and checks the books after each step. The sets `cobradas` and `anuladas` are the
 * test's own account of what sales charged and what annulments gave back. After each step
 * `descuadres` looks for stock that doesn't add up, and the garments marked as sold must match
 * that account plus those bought by hand.
 */
import { expect, test } from 'vitest';
import { eleccion } from '#pruebas/azar.ts';
import { AUTOR, baseConDueno, producto, unica } from '#pruebas/catalogo.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, filas, sql } from '../../db/sql.ts';
import { deshacer } from '../nucleo/auditoria.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import {
  crearPrueba,
  deshacerVolverAPrueba,
  resolverItem,
  venderItemDePrueba,
  volverAPrueba,
} from './aPrueba.ts';

const HABIA = 20;

interface Prenda {
  id: number;
  variante: number;
  cantidad: number;
}

test('whatever happens to garments on trial, none appears, vanishes or is sold twice', () => {
  const db = baseConDueno();
  const remera = unica(producto(db, 'Remera', { stockInicial: HABIA }));
  const puntilla = unica(producto(db, 'Puntilla', { unidad: 'm', stockInicial: HABIA }));
  const uno = eleccion(20_260_331);
  const cobradas = new Set<Prenda>();
  const anuladas = new Set<Prenda>();

  const pasos = {
    llevar() {
      const items = Array.from({ length: uno([1, 2, 3]) }, () => ({
        varianteId: uno([remera, puntilla]),
        cantidad: uno([1, 2, 0.7, 1.1]),
      }));
      crearPrueba(db, { cliente: 'Ana Paz', items }, AUTOR);
    },
    resolver() {
      resolverItem(db, uno(prendas(db)).id, uno(['devuelta', 'vendida']), AUTOR);
    },
    cobrar() {
      const { id, ...salio } = uno(prendas(db));
      // The true value is listed twice, so some picks carry a wrong variant or quantity.
      // `venderItemDePrueba` then throws before the garment reaches `cobradas`.
      const variante = uno([salio.variante, salio.variante, remera]);
      const cantidad = uno([salio.cantidad, salio.cantidad, 1]);
      venderItemDePrueba(db, id, variante, cantidad, new Date().toISOString());
      cobradas.add({ id, variante, cantidad });
    },
    anular() {
      const prenda = uno([...cobradas]);
      volverAPrueba(db, prenda.id);
      cobradas.delete(prenda);
      anuladas.add(prenda);
    },
    deshacerAnulacion() {
      const prenda = uno([...anuladas]);
      deshacerVolverAPrueba(db, prenda.id);
      anuladas.delete(prenda);
      cobradas.add(prenda);
    },
    deshacer() {
      // Takes any change to a trial or its garments that still stands, however old, so undoing out
      // of order is tried too.
      const cambios = sql`SELECT id FROM auditoria WHERE entidad LIKE 'prueba%' AND deshecha_por IS NULL`;
      deshacer(db, uno(columna<number>(db, cambios)), AUTOR);
    },
  };

  for (let i = 0; i < 3000; i++) {
    const paso = uno(Object.values(pasos));
    try {
      paso();
    } catch (error) {
      // Refusals are normal here, except for annulling while something is charged: a garment in
      // `cobradas` must still be sold.
      const seNegoAAnular = paso === pasos.anular && cobradas.size > 0;
      if (!(error instanceof ErrorUsuario) || seNegoAAnular) throw error;
    }
    expect(descuadres(db)).toEqual([]);
    // Both lists go by id. A garment paid both at a sale and by hand would appear twice here and
    // once in the table.
    const pagadas = [...cobradas, ...compradasAMano(db)].sort((a, b) => a.id - b.id);
    expect(pagadas).toEqual(prendas(db, 'vendida'));
  }
  // Guards against a run where nearly every charge was refused and the checks above proved little.
  expect(cobradas.size + anuladas.size).toBeGreaterThan(50);
});

const prendas = (db: Base, estado = '%') =>
  filas<Prenda>(
    db,
    sql`SELECT id, variante_id AS variante, cantidad FROM prueba_items WHERE estado LIKE ${estado} ORDER BY id`,
  );

/**
 * `resolverItem` records the state it set in `antes`, so these are purchases made without a sale
 * and not undone.
 */
const compradasAMano = (db: Base) =>
  filas<Prenda>(
    db,
    sql`SELECT i.id, i.variante_id AS variante, i.cantidad
        FROM auditoria a JOIN prueba_items i ON i.id = a.entidad_id
        WHERE a.entidad = 'prueba_item' AND a.accion = 'modificar' AND a.deshecha_por IS NULL
          AND a.antes ->> 'estado' = 'vendida'`,
  );

/** Variants that don't add up, and trials that are closed with a garment out or open with none. */
function descuadres(db: Base): unknown[] {
  // Taking 0.7 of 20 leaves 19.3 in stock and 0.7 out, which is 20 again. The tolerance absorbs
  // rounding in decimal sums.
  return [
    ...filas(
      db,
      sql`SELECT v.id, v.stock, m.anotado, i.fuera
          FROM variantes v
          JOIN (SELECT variante_id, SUM(cantidad) AS anotado FROM movimientos_stock GROUP BY 1) m
            ON m.variante_id = v.id
          LEFT JOIN (SELECT variante_id, SUM(cantidad) AS fuera FROM prueba_items
                     WHERE estado IN ('afuera', 'vendida') GROUP BY 1) i ON i.variante_id = v.id
          WHERE ABS(v.stock - m.anotado) > 0.0005
             OR ABS(v.stock + COALESCE(i.fuera, 0) - ${HABIA}) > 0.0005`,
    ),
    ...filas(
      db,
      sql`SELECT id, cerrada FROM pruebas p
          WHERE (cerrada IS NULL) <>
                EXISTS (SELECT 1 FROM prueba_items WHERE prueba_id = p.id AND estado = 'afuera')`,
    ),
  ];
}
