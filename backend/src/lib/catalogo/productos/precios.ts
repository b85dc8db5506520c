import type { Base } from '../../../db/conexion.ts';
import { columna, conjunto, ejecutar, filas, sql } from '../../../db/sql.ts';
import { campos } from '../../nucleo/entrada.ts';
import { actualizarCostoKits } from './kit.ts';

/** From product id to its cost and price, as the log keeps them for what reprices many products at once. */
export type Precios = Readonly<Record<string, unknown>>;

/** What a change left is read once the kits were recomputed. */
export function leerPrecios(db: Base, ids: readonly number[]): Precios {
  const productos = filas<{ id: number; costo: number; precio: number }>(
    db,
    sql`SELECT id, costo_centavos AS costo, precio_centavos AS precio FROM productos WHERE id IN ${conjunto(ids)}`,
  );
  return Object.fromEntries(productos.map((p) => [p.id, [p.costo, p.precio]]));
}

/** Those that nobody has repriced since. The cost of a kit follows its components, so it says nothing. */
export function siguenIgual(db: Base, precios: Precios): number[] {
  return columna<number>(
    db,
    sql`SELECT p.id FROM json_each(${JSON.stringify(precios)}) par JOIN productos p ON p.id = CAST(par.key AS INTEGER)
        WHERE p.precio_centavos = par.value ->> 1 AND (p.es_kit = 1 OR p.costo_centavos = par.value ->> 0)`,
  );
}

/** Takes a change of costs and prices back, and gives how many products it left alone for having changed since. */
export function devolverPrecios(db: Base, antes: unknown, despues: unknown): number {
  const anteriores = campos(antes);
  const intactos = siguenIgual(db, campos(despues));
  const ahora = new Date().toISOString();
  // A label printed since the change shows the price that goes away now, so it has to be printed again.
  ejecutar(
    db,
    sql`UPDATE productos
        SET costo_centavos = par.value ->> 0, precio_centavos = par.value ->> 1, actualizado = ${ahora},
            precio_actualizado = IIF(precio_centavos <> par.value ->> 1 AND etiqueta_impresa > precio_actualizado,
                                     ${ahora}, precio_actualizado)
        FROM json_each(${JSON.stringify(Object.fromEntries(intactos.map((id) => [id, anteriores[id]])))}) par
        WHERE productos.id = CAST(par.key AS INTEGER)`,
  );
  actualizarCostoKits(db);
  return Object.keys(anteriores).length - intactos.length;
}
