/*
 * Creates perdidas, where a row marks a stock movement as lost goods, and fills it from the
 * history. Adjustments, counts and returns are told apart by type, reason, reference and audit
 * entries, and movements that were undone are left out or stored as inactive.
 */
import type { Migracion } from '../herramientas.ts';

export const m056: Migracion = {
  id: '056-perdidas',
  descripcion: 'Cada movimiento de stock dice si con él se perdió mercadería',
  // Scrap write-offs carry no link to their audit entry, so both are numbered per variant and
  // paired by position: the second write-off of a variant gets the second entry, whose JSON then
  // receives the movement's id. That must come before the first insert, which reads it to skip
  // those undone. IS NOT TRUE keeps rows whose comparison gives null, such as one without a
  // reference; a plain NOT would drop them. For 'venta:58', substr from position 7 gives 58, the
  // id of the sale.
  aplicar(db, { existeTabla, crearTabla, crearIndice }) {
    // Leaves before the filling too: a second run would insert the same movement ids and break the
    // primary key.
    if (existeTabla('perdidas')) return;
    // The movement's id is the primary key, so a movement counts as a loss at most once.
    crearTabla(
      'perdidas',
      `movimiento_id INTEGER PRIMARY KEY REFERENCES movimientos_stock (id),
       referencia TEXT,
       activo INTEGER NOT NULL DEFAULT 1`,
    );
    crearIndice('ix_perdidas_referencia', 'perdidas', 'referencia');

    // Until now only the sentences of the ledger told them apart, and the changes that were undone.
    db.exec(`
      CREATE TEMP TABLE tirados AS
        SELECT m.id, m.variante_id, ROW_NUMBER() OVER (PARTITION BY m.variante_id ORDER BY m.id) AS orden
        FROM movimientos_stock m
        WHERE m.tipo = 'ajuste' AND m.motivo GLOB 'Retazo dado de baja (*'
          AND NOT EXISTS (SELECT 1 FROM auditoria WHERE entidad = 'ajuste_stock' AND entidad_id = m.id);

      UPDATE auditoria SET antes = json_set(antes, '$.movimientoId', tirados.id)
      FROM tirados JOIN (
        SELECT id, antes ->> 'variante' AS variante_id,
               ROW_NUMBER() OVER (PARTITION BY antes ->> 'variante' ORDER BY id) AS orden
        FROM auditoria WHERE entidad = 'retazo' AND antes IS NOT NULL AND antes ->> 'retazos' IS NULL) cambio
        ON cambio.variante_id = tirados.variante_id AND cambio.orden = tirados.orden
      WHERE auditoria.id = cambio.id;

      INSERT INTO perdidas (movimiento_id, referencia)
        SELECT id, referencia FROM movimientos_stock m
        WHERE tipo = 'ajuste' AND cantidad < 0 AND CASE
          WHEN id IN (SELECT entidad_id FROM auditoria WHERE entidad = 'ajuste_stock')
            THEN (id IN (SELECT entidad_id FROM auditoria WHERE entidad = 'ajuste_stock' AND accion = 'deshacer')) IS NOT TRUE
          WHEN id IN (SELECT id FROM tirados)
            THEN (id IN (SELECT antes ->> 'movimientoId' FROM auditoria
                         WHERE entidad = 'retazo' AND deshecha_por IS NOT NULL)) IS NOT TRUE
          WHEN motivo GLOB 'Deshacer *' OR motivo GLOB 'Pasó a retazos (*' THEN FALSE
          ELSE (referencia IN (SELECT 'importacion:' || entidad_id FROM auditoria
                               WHERE entidad = 'importacion' AND accion = 'deshacer')) IS NOT TRUE END;

      -- Of a count that was undone, only what it found when it was applied again.
      INSERT INTO perdidas (movimiento_id, referencia)
        SELECT id, referencia FROM movimientos_stock m
        WHERE tipo = 'recuento' AND cantidad < 0 AND motivo IS NOT 'Deshacer recuento' AND (
          referencia IN (SELECT 'recuento:' || entidad_id FROM auditoria WHERE entidad = 'recuento' AND accion = 'deshacer')
          AND EXISTS (SELECT 1 FROM movimientos_stock despues
                      WHERE despues.variante_id = m.variante_id AND despues.id > m.id AND despues.referencia = m.referencia)) IS NOT TRUE;

      -- Undoing an annulment writes the return off again: the first time stands for both.
      INSERT INTO perdidas (movimiento_id, referencia, activo)
        SELECT m.id, m.referencia, v.estado IS NOT 'anulada'
        FROM movimientos_stock m
        LEFT JOIN ventas v ON m.referencia GLOB 'venta:*' AND v.id = CAST(substr(m.referencia, 7) AS INTEGER)
        WHERE m.tipo = 'perdida' AND NOT EXISTS (
          SELECT 1 FROM movimientos_stock antes
          WHERE antes.referencia = m.referencia AND +antes.id < m.id AND antes.tipo IN ('compra', 'anulacion'));

      DROP TABLE tirados`);
  },
};
