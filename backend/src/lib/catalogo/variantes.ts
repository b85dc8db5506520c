import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { dato, fila, sql } from '../../db/sql.ts';
import { CANTIDADES, type Campos, idDe, leerCantidad } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';

/** What a variant `v` of the product `p` is sold at: its own price, if it has one. */
export const PRECIO = sql`COALESCE(v.precio_centavos, p.precio_centavos)`;

/** Since when a product has a new price: after its label was printed, whatever the PC's clock said at either time. */
export const trasLaEtiqueta = (ahora: string) =>
  sql`MAX(${ahora}, COALESCE(strftime('%Y-%m-%dT%H:%M:%fZ', etiqueta_impresa, '+0.001 seconds'), ''))`;

/** That the variant `v` is what its product was before it came in sizes or colours. */
export const ES_LO_DE_ANTES = sql`
  (concat(v.talle, v.color) = '' AND EXISTS (
    SELECT 1 FROM variantes otra
    WHERE otra.producto_id = v.producto_id AND otra.activo = 1 AND concat(otra.talle, otra.color) <> ''))`;

/** The code that a variant `v` is shown with. */
export const CODIGO = sql`
  (SELECT codigo FROM codigos WHERE variante_id = v.id AND activo = 1 ORDER BY id LIMIT 1)`;

export function precioDeVariante(db: Base, id: number): number | undefined {
  return dato(
    db,
    sql`SELECT ${PRECIO} FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${id}`,
  );
}

interface NombreVariante {
  producto: string;
  productoId: number;
  unidad: Unidad;
  /** The product with its size and colour. */
  etiqueta: string;
}

export function nombreVariante(db: Base, varianteId: number): NombreVariante {
  const variante = fila<{
    producto: string;
    productoId: number;
    unidad: string;
    talle: string | null;
    color: string | null;
  }>(
    db,
    sql`SELECT p.nombre AS producto, p.id AS productoId, p.unidad, v.talle, v.color
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  if (!variante) throw noEncontrado('ese {producto}');
  const { producto, productoId, unidad, talle, color } = variante;
  return {
    producto,
    productoId,
    unidad: unidadDe(unidad),
    etiqueta: etiquetaVariante(producto, talle, color),
  };
}

export interface ArticuloIndicado {
  varianteId: number;
  /** The product with its size and colour. */
  nombre: string;
  cantidad: number;
}

/** An article and how much of it, as a layaway or a quote lists them. */
export function leerArticulo(db: Base, datos: Campos): ArticuloIndicado {
  const varianteId = idDe(datos.varianteId);
  const cantidad = leerCantidad(datos.cantidad, CANTIDADES, REVISAR_CANTIDADES);
  const { etiqueta, unidad } = nombreVariante(db, varianteId);
  if (unidad === 'u' && !Number.isInteger(cantidad)) throw revisarCantidades();
  return { varianteId, nombre: etiqueta, cantidad };
}

const REVISAR_CANTIDADES = 'Revisá las cantidades.';
export const revisarCantidades = () => new ErrorUsuario(REVISAR_CANTIDADES);

interface VarianteALaVenta {
  id: number;
  productoId: number;
  producto: string;
  esKit: 0 | 1;
  precioCentavos: number;
}

/** An active variant of an active product, as a request names it. */
export function varianteALaVenta(db: Base, id: unknown): VarianteALaVenta | undefined {
  return fila<VarianteALaVenta>(
    db,
    sql`SELECT v.id, p.id AS productoId, p.nombre AS producto, p.es_kit AS esKit,
               ${PRECIO} AS precioCentavos
        FROM variantes v JOIN productos p ON p.id = v.producto_id
        WHERE v.id = ${idDe(id)} AND v.activo = 1 AND p.activo = 1`,
  );
}

/**
 * That the product `p` is goods, by what is known today. What keeps no stock is a job, except for what waits to be
 * completed or was bought, unless somebody switched its stock off. A kit of goods alone is goods.
 */
export const ES_MERCADERIA = sql`
  (p.controla_stock = 1 OR p.pack_variante_id IS NOT NULL
   OR (p.es_kit = 1 AND NOT EXISTS (
     SELECT 1 FROM kit_componentes k JOIN variantes parte ON parte.id = k.variante_id
     JOIN productos adentro ON adentro.id = parte.producto_id
     WHERE k.kit_id = p.id AND adentro.controla_stock = 0))
   OR (p.sin_stock = 0 AND (p.para_completar = 1 OR EXISTS (
     SELECT 1 FROM compra_items comprado JOIN compras c ON c.id = comprado.compra_id
     WHERE comprado.producto_id = p.id AND c.estado = 'recibida'))))`;

export function esMercaderia(db: Base, varianteId: number): boolean {
  const mercaderia = sql`SELECT 1 FROM variantes v JOIN productos p ON p.id = v.producto_id
    WHERE v.id = ${varianteId} AND ${ES_MERCADERIA}`;
  return dato(db, mercaderia) !== undefined;
}

/**
 * What may be sold as a job: no goods that keep stock, by themselves or in a kit or a pack, and no washes. One that was
 * loaded in a hurry may be one, and so is what somebody else was paid for.
 */
export function esServicio(db: Base, varianteId: number): boolean {
  const servicio = sql`SELECT 1 FROM variantes v JOIN productos p ON p.id = v.producto_id
    WHERE v.id = ${varianteId} AND p.controla_stock = 0 AND p.es_kit = 0 AND p.pack_variante_id IS NULL
      AND COALESCE(p.abono_lavados, 0) = 0`;
  return dato(db, servicio) !== undefined;
}

/** The one that stands for the whole product wherever a single variant is needed. */
export function primeraVariante(db: Base, productoId: number): number | undefined {
  return dato<number>(
    db,
    sql`SELECT id FROM variantes WHERE producto_id = ${productoId} AND activo = 1 ORDER BY id LIMIT 1`,
  );
}

/** Two variants of a product are the same one when their keys are equal. */
export function claveVariante(talle: string | null, color: string | null): string {
  return `${talle ?? ''}|${color ?? ''}`.toLowerCase();
}
