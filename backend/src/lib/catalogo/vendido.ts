import type { Base } from '../../db/conexion.ts';
import { columna, dato, ejecutar, filas, type Sql, sql } from '../../db/sql.ts';
import { type Periodo, SIEMPRE, tramosDeVentas } from '../nucleo/respiro.ts';
import { salidasDeStock } from './salidas.ts';
import { type Causa, moverStock } from './stock.ts';

/**
 * What the sales that stand have taken, and what came back in them. Since an instant they may be very many, so those are
 * read in turns.
 */

/** Of a sold line: the lines `d` in which it came back, in the sales `dv`. More conditions may follow, with AND. */
export const vueltasDeRenglon = (itemId: Sql | number) => sql`
  venta_items d JOIN ventas dv ON d.devuelve_item_id = ${itemId} AND dv.id = d.venta_id AND dv.estado = 'cerrada'`;

/** The quantities of the lines `i` that meet `cuales`, added up by variant. */
export async function vendidoPorVariante(db: Base, desde: string, cuales: Sql): Promise<Map<number, number>> {
  const vendido = new Map<number, number>();
  for await (const tramo of tramosDeVentas(db, { desde })) {
    for (const { varianteId, cantidad } of filas<{ varianteId: number; cantidad: number }>(
      db,
      sql`SELECT i.variante_id AS varianteId, SUM(i.cantidad) AS cantidad
          FROM ${renglonesDe(tramo)} AND ${cuales} GROUP BY i.variante_id`,
    )) {
      vendido.set(varianteId, (vendido.get(varianteId) ?? 0) + cantidad);
    }
  }
  return vendido;
}

/** Those of the products that are in none of them, nor in anything that is. */
export async function noVendidos(db: Base, desde: string, productoIds: readonly number[]): Promise<number[]> {
  const quedan = new Set(productoIds);
  for await (const tramo of tramosDeVentas(db, { desde })) {
    // One text for the stretch: a row for each of its lines would cost more than finding them.
    const texto = dato<string>(db, sql`SELECT json_group_array(i.producto_id) FROM ${renglonesDe(tramo)}`);
    const vendidos: number[] = JSON.parse(texto ?? '[]');
    for (const id of vendidos) quedan.delete(id);
  }
  for (const id of await salieronAdentro(db, { ...SIEMPRE, desde })) quedan.delete(id);
  return [...quedan];
}

/** The products that went out in a pack or a kit, or were opened to be sold loose: no sale's line names them. */
export async function salieronAdentro(db: Base, periodo: Periodo): Promise<Set<number>> {
  const productoDe = (variantes: Sql) =>
    columna<number>(db, sql`SELECT DISTINCT producto_id FROM variantes WHERE id IN (${variantes})`);
  const { desde, hasta } = periodo;
  const salieron = new Set(
    productoDe(sql`SELECT variante_id FROM movimientos_stock
                   WHERE tipo = 'apertura' AND fecha >= ${desde} AND fecha < ${hasta}
                   GROUP BY variante_id HAVING SUM(cantidad) < 0`),
  );
  for await (const tramo of tramosDeVentas(db, periodo)) {
    const adentro = productoDe(sql`
      SELECT i.stock_variante_id FROM ${renglonesDe(tramo)} AND i.stock_variante_id <> i.variante_id
      UNION ALL
      SELECT variante_id FROM venta_item_componentes
      WHERE venta_item_id IN (SELECT i.id FROM ${renglonesDe(tramo)} AND i.stock_variante_id IS NULL)`);
    for (const id of adentro) salieron.add(id);
  }
  return salieron;
}

/** CROSS: from the sales of those days to their lines `i`, not through every line ever sold. */
const renglonesDe = ({ desde, hasta }: Periodo) => sql`
  ventas v CROSS JOIN venta_items i ON i.venta_id = v.id
  WHERE v.fecha >= ${desde} AND v.fecha < ${hasta} AND v.estado = 'cerrada'`;

/** What was sold of a variant while nobody kept its stock, by itself or in packs: it never left it. */
export const vendidoSinSeguir = (db: Base, varianteId: number) =>
  dato<number>(
    db,
    sql`SELECT TOTAL(i.cantidad * suya.trae)
        FROM (SELECT ${varianteId} AS id, 1 AS trae UNION ALL
              SELECT v.id, p.pack_cantidad FROM productos p JOIN variantes v ON v.producto_id = p.id
              WHERE p.pack_variante_id = ${varianteId}) suya
        CROSS JOIN venta_items i ON i.variante_id = suya.id
        CROSS JOIN ventas v ON v.id = i.venta_id AND v.estado = 'cerrada'
        WHERE i.stock_variante_id IS NULL AND i.sena_item_id IS NULL AND i.prueba_item_id IS NULL
          AND NOT EXISTS (SELECT 1 FROM venta_item_componentes WHERE venta_item_id = i.id)`,
  ) ?? 0;

/**
 * What was sold since that instant of a variant whose stock is followed only from now on, by itself or in a pack or a kit,
 * enters the ledger as if it had been followed already. Works are delivered by notes of their own.
 */
export function anotarLoVendidoDesde(db: Base, varianteId: number, desde: string): void {
  const renglones = filas<Vendido>(
    db,
    sql`SELECT i.id, i.variante_id AS varianteId, i.cantidad, v.id AS venta, v.numero, v.fecha, v.estado
        FROM ventas v CROSS JOIN venta_items i ON i.venta_id = v.id JOIN productos p ON p.id = i.producto_id
        WHERE v.fecha >= ${desde} AND i.stock_variante_id IS NULL
          AND (i.variante_id = ${varianteId} OR p.es_kit = 1 OR p.pack_variante_id IS NOT NULL)
          AND i.sin_entregar = 0 AND i.perdida IS NULL AND i.prueba_item_id IS NULL AND i.sena_item_id IS NULL
          AND NOT EXISTS (SELECT 1 FROM obras WHERE venta_id = v.id)
          AND NOT EXISTS (
            SELECT 1 FROM venta_item_componentes WHERE venta_item_id = i.id AND variante_id = ${varianteId})`,
  );
  for (const { id, venta, numero, fecha, estado, ...renglon } of renglones) {
    const salidas = salidasDeStock(db, renglon.varianteId, renglon.cantidad);
    for (const { cantidad } of salidas.filter((s) => s.varianteId === varianteId)) {
      const causa: Causa = {
        tipo: cantidad > 0 ? 'venta' : 'devolucion',
        motivo: `Venta N.º ${numero}`,
        usuarioId: null,
        referencia: `venta:${venta}`,
        ocurrio: fecha,
      };
      // One that was annulled may be taken up again.
      if (estado === 'cerrada') moverStock(db, varianteId, -cantidad, causa);
      ejecutar(
        db,
        sql`INSERT INTO venta_item_componentes (venta_item_id, variante_id, cantidad)
            VALUES (${id}, ${varianteId}, ${cantidad})`,
      );
    }
  }
}

interface Vendido {
  id: number;
  varianteId: number;
  cantidad: number;
  venta: number;
  numero: number;
  fecha: string;
  estado: string;
}
