import type { Funcion } from '#shared/funciones.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, sql } from '../../../db/sql.ts';
import { CANTIDAD_MINIMA, leerCantidad, numeroDe } from '../../nucleo/entrada.ts';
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
  if (sueltoDeVarianteId === undefined || !funciones.has('alimento_suelto')) return;
  if (sueltoDeVarianteId === null) {
    guardar(db, productoId, null, null);
    return;
  }
  const bolsa = varianteALaVenta(db, sueltoDeVarianteId);
  if (!bolsa) throw new ErrorUsuario('No encontramos la bolsa que se abre.', 'Buscala de nuevo en la lista.');
  if (bolsa.productoId === productoId) {
    throw new ErrorUsuario(
      'El suelto no puede llenarse con sí mismo.',
      'Elegí la bolsa cerrada, que es otro {producto}.',
    );
  }
  const trae = leerCantidad(
    sueltoCantidad,
    [CANTIDAD_MINIMA, 1000],
    'Escribí cuánto trae cada bolsa.',
    'Por ejemplo 15 para una bolsa de 15 kg.',
  );
  guardar(db, productoId, bolsa.id, trae);
}

/**
 * What is sold loose out of the product goes on costing its part of it. Where somebody gave it another cost, it keeps
 * that until the next purchase.
 */
export function llevarCostoAlSuelto(db: Base, productoId: number, costoAnterior: unknown): void {
  ejecutar(
    db,
    sql`UPDATE productos SET costo_centavos = CAST(ROUND(bolsa.costo_centavos / productos.suelto_cantidad) AS INTEGER)
        FROM variantes v JOIN productos bolsa ON bolsa.id = v.producto_id
        WHERE bolsa.id = ${productoId} AND v.id = productos.suelto_de_variante_id AND productos.suelto_cantidad > 0
          AND productos.costo_centavos = ROUND(${numeroDe(costoAnterior)} / productos.suelto_cantidad)`,
  );
}

function guardar(db: Base, productoId: number, bolsaId: number | null, trae: number | null): void {
  ejecutar(
    db,
    sql`UPDATE productos SET suelto_de_variante_id = ${bolsaId}, suelto_cantidad = ${trae}
        WHERE id = ${productoId}`,
  );
}
