/*
 * Reconstructs what each settlement with an owner was based on: the price of the operation and the
 * expenses deducted. The price comes from the first audited change after the settlement, whose
 * `antes` still has it; failing that, the operation's present price is used. Last, it deactivates
 * settlements of zero that left a debt open.
 */
import type { Migracion } from '../herramientas.ts';

export const m085: Migracion = {
  id: '085-cuenta-con-el-dueno',
  descripcion: 'Lo que se le pagó al dueño de una unidad sabe por qué precio y qué gastos fue',
  // If earlier active settlements add up to 1000 and this one comes to 900 - 50 - 50 = 800, the
  // owner owes 200; with a `neto_centavos` of 0 it is deactivated.
  aplicar(db, { existeColumna, agregarColumna }) {
    if (existeColumna('consignacion_liquidaciones', 'gasto_ids')) return;
    agregarColumna('consignacion_liquidaciones', 'precio_operacion_centavos', 'INTEGER');
    // A JSON list of ids: the active expenses at the owner's charge created by the date of the
    // settlement.
    agregarColumna('consignacion_liquidaciones', 'gasto_ids', "TEXT NOT NULL DEFAULT '[]'");
    agregarColumna('consignacion_liquidaciones', 'cotizacion', 'REAL');
    // The first change of the conditions since then tells the price of then.
    db.exec(`
      UPDATE consignacion_liquidaciones AS l SET
        gasto_ids = (SELECT json_group_array(id) FROM unidad_gastos
                     WHERE unidad_id = l.unidad_id AND descuenta_dueno = 1 AND activo = 1 AND creado <= l.fecha),
        precio_operacion_centavos = COALESCE(
          (SELECT a.antes ->> 'precio_centavos' FROM auditoria a
           WHERE a.entidad = 'operacion_condiciones' AND a.entidad_id = l.operacion_id AND a.accion = 'modificar'
             AND a.id > (SELECT MIN(id) FROM auditoria
                         WHERE entidad = 'consignacion_liquidacion' AND entidad_id = l.id)
           ORDER BY a.id LIMIT 1),
          (SELECT precio_centavos FROM operaciones WHERE id = l.operacion_id))`);
    // Where the owner owed something, nothing was paid, and it is still to be settled.
    db.exec(`
      UPDATE consignacion_liquidaciones AS l SET activo = 0
      WHERE activo = 1 AND neto_centavos = 0 AND precio_centavos - comision_centavos - gastos_centavos < (
        SELECT TOTAL(neto_centavos) FROM consignacion_liquidaciones
        WHERE unidad_id = l.unidad_id AND moneda = l.moneda AND activo = 1 AND id < l.id)`);
  },
};
