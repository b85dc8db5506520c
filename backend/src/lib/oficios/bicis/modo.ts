/*
 * Records whether a product is a bike, and whether its frame number is wanted, in the `bici`
 * column of `productos`. Changes and their undoing both go through `escribir`, so the two also
 * bring the bikes already sold up to date. The till then asks `bicisEnVenta` which articles of a
 * sale are bikes.
 */
import { type ModoBici, modoBiciDe } from '#shared/bicis.ts';
import type { Base } from '../../../db/conexion.ts';
import { ejecutar, fila, filas, sql, transaccion } from '../../../db/sql.ts';
import { type Deshacedor, registrar } from '../../nucleo/auditoria.ts';
import { campos, idDe } from '../../nucleo/entrada.ts';
import { noEncontrado } from '../../nucleo/errores.ts';
import { anotarYaVendidas } from './vendidas.ts';

/** Which products are bikes. */

export function modoBiciProducto(db: Base, productoId: number): ModoBici | null {
  return modoBiciDe(obtener(db, productoId).bici);
}

const MARCO = { cuadro: 'Marcó como bici con número de cuadro', si: 'Marcó como bici' };

export function guardarModoBici(
  db: Base,
  productoId: number,
  indicado: unknown,
  usuarioId: number,
): ModoBici | null {
  const { nombre, bici } = obtener(db, productoId);
  const modo = modoBiciDe(indicado);
  // Both sides go through `modoBiciDe`, so marking a product as what it already is writes nothing
  // and leaves no audit entry.
  if (modo === modoBiciDe(bici)) return modo;
  transaccion(db, () => {
    escribir(db, productoId, modo);
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'producto_bici',
      entidadId: productoId,
      descripcion: `${modo ? MARCO[modo] : 'Marcó que no es una bici'}: ${nombre}`,
      antes: { modo: modoBiciDe(bici) },
    });
  });
  return modo;
}

/**
 * The earlier mode may be null, which makes the product stop being a bike.
 */
export const deshacerModoBici: Deshacedor = (db, { antes, entidadId }) => {
  escribir(db, idDe(entidadId), modoBiciDe(campos(antes).modo));
  return undefined;
};

export interface BiciEnVenta {
  varianteId: number;
  nombre: string;
  modo: ModoBici;
  /** The number that it came in with, when it is a used one. */
  cuadroSugerido: string | null;
}

/** The bikes among a sale's articles, so that the till can ask for their frame numbers. */
export function bicisEnVenta(db: Base, varianteIds: readonly number[]): BiciEnVenta[] {
  // Repeated articles are asked about once, and at most 100 different ones are looked up.
  const distintos = [...new Set(varianteIds)].slice(0, 100);
  // `j.key` is the position in the JSON array, so the bikes come out in the order of the sale. The
  // suggested number is that of the latest active `bicis_usadas` row for the product.
  return filas(
    db,
    sql`SELECT v.id AS varianteId, concat_ws(' ', p.nombre, NULLIF(v.talle, ''), NULLIF(v.color, '')) AS nombre,
               p.bici AS modo,
               (SELECT cuadro FROM bicis_usadas WHERE producto_id = p.id AND activo = 1
                ORDER BY id DESC LIMIT 1) AS cuadroSugerido
        FROM json_each(${JSON.stringify(distintos)}) j
        JOIN variantes v ON v.id = j.value JOIN productos p ON p.id = v.producto_id
        WHERE p.bici IN ('si', 'cuadro') ORDER BY j.key`,
  );
}

/**
 * Throws when the product doesn't exist, so callers can use the result without checking.
 */
function obtener(db: Base, productoId: number): { nombre: string; bici: string | null } {
  const producto = fila<{ nombre: string; bici: string | null }>(
    db,
    sql`SELECT nombre, bici FROM productos WHERE id = ${productoId}`,
  );
  if (!producto) throw noEncontrado('ese {producto}');
  return producto;
}

function escribir(db: Base, productoId: number, modo: ModoBici | null): void {
  ejecutar(
    db,
    sql`UPDATE productos SET bici = ${modo}, actualizado = ${new Date().toISOString()} WHERE id = ${productoId}`,
  );
  // Runs after the update, and not when the mark is removed.
  if (modo) anotarYaVendidas(db, productoId);
}
