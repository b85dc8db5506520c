import { redondear } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, filas, type Sql, sql } from '../../../db/sql.ts';
import { leerPorTandas, type Periodo } from '../../nucleo/respiro.ts';
import { entre } from '../../ventas/sumas.ts';

/**
 * Goods that were really lost, each once and at today's cost. The ledger keeps a mistake and its undoing as two
 * movements, and neither is a loss: they are told by the activity list, and by the reasons that the system writes.
 */
export interface Perdidas {
  totalCentavos: number;
  porTipo: { tipo: string; cantidad: number; costoCentavos: number }[];
}

export async function perdidas(db: Base, periodo: Periodo): Promise<Perdidas | null> {
  const porTipo: Perdidas['porTipo'] = [];
  for (const { id, nombre, esPerdida } of TIPOS_DE_PERDIDA) {
    const movimientos = columna<number>(
      db,
      sql`SELECT id FROM movimientos_stock WHERE tipo = ${id} AND ${entre(sql`fecha`, periodo)}`,
    );
    const sumas = await leerPorTandas(movimientos, (tanda) =>
      filas<{ cantidad: number; costo: number }>(
        db,
        sql`SELECT TOTAL(ABS(m.cantidad)) AS cantidad, TOTAL(ABS(m.cantidad) * p.costo_centavos) AS costo
            FROM movimientos_stock m JOIN variantes v ON v.id = m.variante_id JOIN productos p ON p.id = v.producto_id
            WHERE m.id IN ${conjunto(tanda)} AND ${esPerdida} HAVING COUNT(*) > 0`,
      ),
    );
    if (sumas.length === 0) continue;
    porTipo.push({
      tipo: nombre,
      cantidad: redondear(sumarPor(sumas, (s) => s.cantidad)),
      costoCentavos: entero(sumarPor(sumas, (s) => s.costo)),
    });
  }
  return porTipo.length > 0 ? { totalCentavos: sumarPor(porTipo, (t) => t.costoCentavos), porTipo } : null;
}

/** What the movement `m` names as its cause, a count or an import, was undone at some time. */
const seDeshizo = (entidad: string) =>
  sql`m.referencia IN (SELECT entidad || ':' || entidad_id FROM auditoria WHERE entidad = ${entidad} AND accion = 'deshacer')`;

/** Somebody typed it, and its reason: that may say anything. `como` is a condition on its row of the activity list. */
const esAMano = (movimiento: Sql, como = sql`TRUE`) =>
  sql`EXISTS (SELECT 1 FROM auditoria WHERE entidad = 'ajuste_stock' AND entidad_id = ${movimiento}.id AND ${como})`;

const tiroUnRetazo = (movimiento: Sql) => sql`${movimiento}.motivo GLOB 'Retazo dado de baja (*'`;

/** Its row of the activity list doesn't name the movement, but a roll's remnants are in the same order in both. */
const RETAZO_RECUPERADO = sql`EXISTS (
  SELECT 1 FROM (SELECT deshecha_por, ROW_NUMBER() OVER (ORDER BY id) AS orden FROM auditoria
                 WHERE entidad = 'retazo' AND entidad_id = p.id
                   AND antes ->> 'variante' = v.id AND antes ->> 'retazos' IS NULL)
  WHERE deshecha_por IS NOT NULL AND orden = (
    SELECT COUNT(*) FROM movimientos_stock otro
    WHERE otro.variante_id = v.id AND otro.id <= m.id AND +otro.tipo = 'ajuste'
      AND ${tiroUnRetazo(sql`otro`)} AND NOT ${esAMano(sql`otro`)}))`;

const AJUSTE = sql`m.cantidad < 0 AND CASE
  WHEN ${esAMano(sql`m`)} THEN NOT ${esAMano(sql`m`, sql`accion = 'deshacer'`)}
  WHEN m.motivo GLOB 'Deshacer *' OR m.motivo GLOB 'Pasó a retazos (*' THEN FALSE
  WHEN ${tiroUnRetazo(sql`m`)} THEN NOT ${RETAZO_RECUPERADO}
  ELSE (${seDeshizo('importacion')}) IS NOT TRUE END`;

/** Undoing an annulment writes the return off again: the first time stands for both. */
const DEVOLUCION = sql`NOT EXISTS (
    SELECT 1 FROM ventas WHERE m.referencia GLOB 'venta:*' AND id = CAST(substr(m.referencia, 7) AS INTEGER)
      AND estado = 'anulada')
  AND NOT EXISTS (
    SELECT 1 FROM movimientos_stock antes
    WHERE antes.referencia = m.referencia AND +antes.id < m.id
      AND antes.tipo IN ('compra', 'anulacion'))`;

/** Of a count that was undone, only what it found when it was applied again. */
const FALTANTE = sql`m.cantidad < 0 AND m.motivo IS NOT 'Deshacer recuento' AND CASE
  WHEN ${seDeshizo('recuento')} THEN NOT EXISTS (
    SELECT 1 FROM movimientos_stock despues
    WHERE despues.variante_id = v.id AND despues.id > m.id AND despues.referencia = m.referencia)
  ELSE TRUE END`;

/** `esPerdida` is said of a movement `m`, with its variant `v` and product `p`. */
export const TIPOS_DE_PERDIDA = [
  { id: 'ajuste', nombre: 'Ajustes que bajaron el stock', esPerdida: AJUSTE },
  { id: 'perdida', nombre: 'Vencidos y rotos', esPerdida: DEVOLUCION },
  { id: 'recuento', nombre: 'Faltantes del control de stock', esPerdida: FALTANTE },
] as const;
