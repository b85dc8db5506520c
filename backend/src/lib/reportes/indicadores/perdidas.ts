/*
 * Adds up the stock movements marked as standing losses in a period, by type, and values them at
 * the product's present cost. For each type it first reads the ids of the movements, then sums
 * them in batches with `leerPorTandas`, so one batch need not cover a long period.
 */
import { redondear } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { entero } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, filas, sql } from '../../../db/sql.ts';
import { leerPorTandas, type Periodo } from '../../nucleo/respiro.ts';
import { entre } from '../../ventas/sumas.ts';

/** Goods that were really lost, at today's cost: a mistake and its undoing are no loss. */
export interface Perdidas {
  totalCentavos: number;
  porTipo: { tipo: string; cantidad: number; costoCentavos: number }[];
}

/**
 * The keys are the values looked for in `movimientos_stock.tipo`, and their order is that of
 * `porTipo` in the answer.
 */
const TIPOS = {
  ajuste: 'Ajustes que bajaron el stock',
  perdida: 'Vencidos y rotos',
  recuento: 'Faltantes del control de stock',
};

export async function perdidas(db: Base, periodo: Periodo): Promise<Perdidas | null> {
  const porTipo: Perdidas['porTipo'] = [];
  for (const [id, tipo] of Object.entries(TIPOS)) {
    const movimientos = columna<number>(
      db,
      // What comes to be known of a count belongs to its day.
      sql`SELECT m.id FROM perdidas p CROSS JOIN movimientos_stock m ON m.id = p.movimiento_id
          WHERE p.activo = 1 AND m.tipo = ${id} AND ${entre(sql`COALESCE(m.ocurrio, m.fecha)`, periodo)}`,
    );
    if (movimientos.length === 0) continue;
    // Stock that goes out has a negative quantity, hence the minus signs: -3 and -2 at a cost of
    // 100 give 5 units and 500 centavos.
    const sumas = await leerPorTandas(movimientos, (tanda) =>
      filas<{ cantidad: number; costo: number }>(
        db,
        sql`SELECT -TOTAL(m.cantidad) AS cantidad, -TOTAL(m.cantidad * p.costo_centavos) AS costo
            FROM movimientos_stock m JOIN variantes v ON v.id = m.variante_id JOIN productos p ON p.id = v.producto_id
            WHERE m.id IN ${conjunto(tanda)}`,
      ),
    );
    // Rounding comes after the batches are added, so that their fractions don't pile up rounding
    // errors.
    porTipo.push({
      tipo,
      cantidad: redondear(sumarPor(sumas, (s) => s.cantidad)),
      costoCentavos: entero(sumarPor(sumas, (s) => s.costo)),
    });
  }
  return porTipo.length > 0 ? { totalCentavos: sumarPor(porTipo, (t) => t.costoCentavos), porTipo } : null;
}
