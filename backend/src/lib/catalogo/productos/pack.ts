/*
 * Links a pack to the variant inside it and to how many units it holds, as two columns of the
 * pack's product row that are written or cleared together.
 */
import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, sql } from '../../../db/sql.ts';
import { leerCantidad } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { controlarStockMaximo } from '../stock.ts';
import { varianteALaVenta } from '../variantes.ts';
import type { DatosProducto } from './datos.ts';

/** "Pack x 6": it has its own code and price, and selling one takes 6 of the article inside. */
export function aplicarPack(
  db: Base,
  productoId: number,
  { packVarianteId, packCantidad }: DatosProducto,
  funciones: ReadonlySet<Funcion>,
): void {
  // Undefined means the form said nothing about the pack, so the stored link stays and a quantity
  // sent alone is ignored; null below clears it.
  if (packVarianteId === undefined || !funciones.has('packs')) return;
  if (packVarianteId === null) {
    guardar(db, productoId, null, null);
    return;
  }
  const contenido = varianteALaVenta(db, packVarianteId);
  if (!contenido) {
    throw new ErrorUsuario('No encontramos el {producto} que trae el pack.', 'Buscalo de nuevo en la lista.');
  }
  // Compares products, not variants, so another size or colour of the pack itself is refused too.
  if (contenido.productoId === productoId) {
    throw new ErrorUsuario('Un pack no puede contenerse a sí mismo.');
  }
  const escribir = 'Escribí cuántas unidades trae el pack.';
  // A pack of exactly 1 is refused, as the lowest quantity taken is 1.001; the top is left to the
  // stock limit checked next.
  const cantidad = leerCantidad(packCantidad, [1.001, Infinity], escribir, 'Por ejemplo 6 para un pack x 6.');
  controlarStockMaximo(cantidad, escribir);
  guardar(db, productoId, contenido.id, cantidad);
}

function guardar(db: Base, productoId: number, varianteId: number | null, cantidad: number | null): void {
  ejecutar(
    db,
    sql`UPDATE productos SET pack_variante_id = ${varianteId}, pack_cantidad = ${cantidad}
        WHERE id = ${productoId}`,
  );
}
