/*
 * Builds `dichos`, a record of each time someone stated how much stock there was, from stock
 * counts, opening entries, imports and adjustments in the ledger. What was undone since is
 * gathered first in a temporary table and left out of the ledger's share. Then the activity log is
 * rewritten, so that undoing a change also finds the statements it made. That second step looks
 * them up in the new table, which therefore has to be filled before.
 */
import type { Base } from '../conexion.ts';
import type { Migracion } from '../herramientas.ts';
import { conjunto, ejecutar, filas, sql } from '../sql.ts';

/** What was added or taken out by hand was stored as what there would be then. Only its reason tells it apart. */
const FUE_CONTADO = `motivo NOT GLOB 'Vencido*'
  AND motivo NOT IN ('Entró mercadería', 'Rotura', 'Faltante', 'Consumo propio')`;

export const m086: Migracion = {
  id: '086-lo-que-se-dijo',
  descripcion: 'El stock sabe cuándo alguien dijo cuánto había, contando o de otra forma',
  aplicar(db, { existeTabla, crearTabla, crearIndice }) {
    // The table is both created and filled below, so its presence means that this was done;
    // filling it again would double every statement.
    if (existeTabla('dichos')) return;
    crearTabla(
      'dichos',
      `id INTEGER PRIMARY KEY,
       variante_id INTEGER NOT NULL REFERENCES variantes (id),
       instante TEXT NOT NULL,
       desde INTEGER NOT NULL,
       tipo TEXT NOT NULL,
       motivo TEXT NOT NULL,
       referencia TEXT NOT NULL,
       visto INTEGER NOT NULL`,
    );
    // Until now only stock counts kept it; of the rest, the ledger and the activity log tell what still stands.
    db.exec(`
      CREATE TEMP TABLE vueltos AS
        SELECT referencia FROM movimientos_stock WHERE referencia GLOB 'ajuste:*'
        UNION SELECT 'ajuste:' || entidad_id FROM auditoria
        WHERE entidad = 'ajuste_stock' AND accion = 'modificar' AND deshecha_por IS NOT NULL
        UNION SELECT 'importacion:' || entidad_id FROM auditoria
        WHERE entidad = 'importacion' AND accion = 'crear' AND deshecha_por IS NOT NULL;

      INSERT INTO dichos (variante_id, instante, desde, tipo, motivo, referencia, visto)
      SELECT variante_id, instante, desde, tipo, motivo, referencia, visto FROM (
        SELECT i.variante_id, COALESCE(i.empezado, r.cerrado) AS instante, r.cerrado AS dicho,
               COALESCE((SELECT id FROM movimientos_stock m
                         WHERE m.variante_id = i.variante_id AND m.fecha <= r.cerrado
                         ORDER BY m.fecha DESC, m.id DESC LIMIT 1), 0) AS desde,
               IIF(EXISTS (SELECT 1 FROM movimientos_stock m
                           WHERE m.variante_id = i.variante_id AND m.fecha BETWEEN r.creado AND r.cerrado
                             AND m.tipo = 'inicial' AND m.referencia = 'recuento:' || r.id), 'inicial', 'recuento') AS tipo,
               'Recuento: ' || r.nombre AS motivo, 'recuento:' || r.id AS referencia, 1 AS visto
        FROM recuentos r JOIN recuento_items i ON i.recuento_id = r.id WHERE r.estado = 'aplicado'
        UNION ALL
        SELECT m.variante_id, r.cerrado, r.cerrado, MAX(m.id), 'recuento', 'Recuento: ' || r.nombre, m.referencia, 0
        FROM recuentos r JOIN movimientos_stock m ON m.tipo = 'recuento' AND m.referencia = 'recuento:' || r.id
        WHERE r.estado = 'aplicado' AND NOT EXISTS (
          SELECT 1 FROM recuento_items i WHERE i.recuento_id = r.id AND i.variante_id = m.variante_id)
        GROUP BY r.id, m.variante_id
        UNION ALL
        SELECT variante_id, fecha, fecha, id, tipo, COALESCE(motivo, ''), COALESCE(referencia, 'ajuste:' || id),
               tipo = 'ajuste' OR stock_resultante > 0
        FROM movimientos_stock m
        WHERE COALESCE(referencia, 'ajuste:' || id) NOT IN (SELECT referencia FROM vueltos) AND (
          tipo = 'inicial' AND COALESCE(referencia, '') NOT GLOB 'recuento:*'
          OR tipo = 'ajuste' AND (referencia GLOB 'importacion:*' OR referencia IS NULL AND ${FUE_CONTADO}
            AND id IN (SELECT entidad_id FROM auditoria WHERE entidad = 'ajuste_stock' AND accion = 'modificar')))
      ) ORDER BY dicho, desde;

      DROP TABLE vueltos`);
    crearIndice('ix_dichos_variante', 'dichos', 'variante_id, instante');
    crearIndice('ix_dichos_referencia', 'dichos', 'referencia');
    // Has to come after the insert, since it matches log entries with the ids given there.
    queSeDeshaganConSuCambio(db);
  },
};

interface Seguido {
  movimientos: number[];
  dichos?: number[];
}

/** The log kept only the lines of the ledger by which a stock began: undoing that takes back what was said, too. */
function queSeDeshaganConSuCambio(db: Base): void {
  // In GLOB, `[[]` stands for a plain bracket, so this finds entries whose list of movements
  // begins with a number. Those already undone are left as they are.
  for (const { id, antes } of filas<{ id: number; antes: string }>(
    db,
    sql`SELECT id, antes FROM auditoria
        WHERE entidad IN ('ajuste_stock', 'importacion', 'producto', 'recuento') AND deshecha_por IS NULL
          AND antes GLOB '*"seguidos":*"movimientos":[[][0-9]*'`,
  )) {
    const foto = JSON.parse(antes);
    // An import has them by product.
    for (const seguido of Object.values<Seguido | Seguido[]>(foto.seguidos).flat()) {
      // The reference has to agree as well, because `desde` of a count can be a line that some
      // other change wrote.
      const dichos = filas<{ id: number; desde: number }>(
        db,
        sql`SELECT d.id, d.desde FROM movimientos_stock m
            JOIN dichos d ON d.variante_id = m.variante_id AND d.desde = m.id
              AND d.referencia = COALESCE(m.referencia, 'ajuste:' || m.id)
            WHERE m.id IN ${conjunto(seguido.movimientos)}`,
      );
      seguido.dichos = dichos.map((d) => d.id);
      // A line is held in one list or the other: with movements 41 and 42, and statement 7
      // starting at 41, `dichos` becomes [7] and `movimientos` [42].
      seguido.movimientos = seguido.movimientos.filter((m) => !dichos.some((d) => d.desde === m));
    }
    // `seguido` was changed in place, inside `foto`, so this writes back the whole entry with the
    // rest of it kept.
    ejecutar(db, sql`UPDATE auditoria SET antes = ${JSON.stringify(foto)} WHERE id = ${id}`);
  }
}
