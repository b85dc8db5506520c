/*
 * Links a product sold loose to the closed bag that refills it and to how much each bag yields, as
 * two columns that are written or cleared together.
 */
import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, sql } from '../../../db/sql.ts';
import { CANTIDAD_MINIMA, leerCantidad } from '../../nucleo/entrada.ts';
import { ErrorUsuario } from '../../nucleo/errores.ts';
import { varianteALaVenta } from '../variantes.ts';
import type { DatosProducto } from './datos.ts';

/** Sold loose, and filled by opening closed bags of another product. */
export function aplicarSuelto(
  db: Base,
  productoId: number,
  { sueltoDeVarianteId, sueltoCantidad }: DatosProducto,
  funciones: ReadonlySet<Funcion>,
): void {
  // Undefined leaves the stored link as it is, even if a quantity came along, and so does having
  // the function off; null below removes it.
  if (sueltoDeVarianteId === undefined || !funciones.has('alimento_suelto')) return;
  if (sueltoDeVarianteId === null) {
    guardar(db, productoId, null, null);
    return;
  }
  const bolsa = varianteALaVenta(db, sueltoDeVarianteId);
  if (!bolsa) throw new ErrorUsuario('No encontramos la bolsa que se abre.', 'Buscala de nuevo en la lista.');
  // The check is by product, so choosing another variant of the loose product is refused as well.
  if (bolsa.productoId === productoId) {
    throw new ErrorUsuario(
      'El suelto no puede llenarse con sí mismo.',
      'Elegí la bolsa cerrada, que es otro {producto}.',
    );
  }
  // The amount is in the loose product's own unit: 15 means that opening one bag adds 15. It is
  // checked before anything is written, so a refused amount leaves the former link in place.
  const trae = leerCantidad(
    sueltoCantidad,
    [CANTIDAD_MINIMA, 1000],
    'Escribí cuánto trae cada bolsa.',
    'Por ejemplo 15 para una bolsa de 15 kg.',
  );
  guardar(db, productoId, bolsa.id, trae);
}

function guardar(db: Base, productoId: number, bolsaId: number | null, trae: number | null): void {
  ejecutar(
    db,
    sql`UPDATE productos SET suelto_de_variante_id = ${bolsaId}, suelto_cantidad = ${trae}
        WHERE id = ${productoId}`,
  );
}
