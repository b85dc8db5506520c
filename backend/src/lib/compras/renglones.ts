/*
 * Turns the raw lines of a purchase into checked ones, joining what was typed with what the
 * catalogue holds. Each line looks up its article first, since later messages name it and a blank
 * cost falls back on its current one. One bad line throws and stops the whole list. The total is
 * checked apart, because lines within their own limits can still add up to too much.
 */
import { MAXIMO_RENGLONES_COMPRA, totalComprado } from '#shared/compras.ts';
import { CANTIDAD_MAXIMA_COMPRADA, IMPORTE_MAXIMO, PRECIO_MAXIMO } from '#shared/limites.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import type { Base } from '../../db/conexion.ts';
import { fila, sql } from '../../db/sql.ts';
import {
  CANTIDAD_MINIMA,
  type Campos,
  campos,
  diaONada,
  estaVacio,
  idDe,
  leerCantidad,
} from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { importe } from './entrada.ts';

/** A line of an order or of a receipt, once checked. */
export interface RenglonValido {
  varianteId: number;
  productoId: number;
  producto: string;
  /** The product with its size and colour. */
  nombre: string;
  unidad: Unidad;
  cantidad: number;
  costoCentavos: number;
  /**
   * The catalogue's cost when the line was checked, kept beside the cost of this purchase.
   */
  costoActual: number;
  precioActual: number;
  vencimiento: string | null;
  /** A pack or a kit: its stock is that of the articles inside. */
  compuesto: boolean;
}

/** Zero is a quantity only for what was ordered and didn't arrive. */
export function validarRenglones(db: Base, valor: unknown, { admiteCero = false } = {}): RenglonValido[] {
  if (!Array.isArray(valor) || valor.length === 0) {
    throw new ErrorUsuario('Agregá al menos un {producto}.', 'Pasá el lector o buscalo por nombre.');
  }
  // Tested before the lines, since each of them costs a query.
  if (valor.length > MAXIMO_RENGLONES_COMPRA) {
    throw new ErrorUsuario('Son demasiados renglones para una sola compra.', 'Dividila en dos.');
  }
  // Order and repeats are kept: one variant in two lines gives two results, which may differ in
  // cost or expiry.
  return valor.map((renglon) => validarRenglon(db, campos(renglon), admiteCero));
}

export function totalDe(renglones: readonly { cantidad: number; costoCentavos: number }[]): number {
  const total = totalComprado(renglones);
  if (total > IMPORTE_MAXIMO) {
    throw new ErrorUsuario(
      'El total de la compra es demasiado grande.',
      'Revisá las cantidades y los costos.',
    );
  }
  return total;
}

/** A cost or a price, which the catalogue must be able to keep. */
export function importeDeArticulo(valor: unknown, que: string, opciones?: { admiteCero: boolean }): number {
  return importe(valor, que, { ...opciones, maximo: PRECIO_MAXIMO });
}

function validarRenglon(db: Base, datos: Campos, admiteCero: boolean): RenglonValido {
  const articulo = articuloEnUso(db, idDe(datos.varianteId));
  const { nombre, unidad, costoActual } = articulo;

  const minima = admiteCero ? 0 : CANTIDAD_MINIMA;
  const revisar = `Revisá la cantidad de ${nombre}.`;
  const cantidad = leerCantidad(datos.cantidad, [minima, CANTIDAD_MAXIMA_COMPRADA], revisar);
  // 2.5 is refused for 'u' and passes here for other units.
  if (unidad === 'u' && !Number.isInteger(cantidad)) {
    throw new ErrorUsuario(`La cantidad de ${nombre} va sin decimales.`);
  }

  const costo = estaVacio(datos.costoCentavos) ? costoActual : datos.costoCentavos;
  const costoCentavos = importeDeArticulo(costo, `el costo de ${nombre}`, { admiteCero: true });

  const vencimiento = diaONada(datos.vencimiento);
  // No day out of a field that isn't blank means it couldn't be read. Without this the goods would
  // go in as if they had no expiry.
  if (!vencimiento && !estaVacio(datos.vencimiento)) {
    throw new ErrorUsuario(`Revisá la fecha de vencimiento de ${nombre}.`);
  }
  return { ...articulo, cantidad, costoCentavos, vencimiento };
}

function articuloEnUso(db: Base, varianteId: number) {
  const articulo = fila<{
    productoId: number;
    producto: string;
    talle: string | null;
    color: string | null;
    unidad: string;
    costoActual: number;
    precioActual: number;
    compuesto: 0 | 1;
  }>(
    db,
    sql`SELECT p.id AS productoId, p.nombre AS producto, v.talle, v.color, p.unidad,
               p.costo_centavos AS costoActual, p.precio_centavos AS precioActual,
               p.es_kit = 1 OR p.pack_variante_id IS NOT NULL AS compuesto
        FROM variantes v JOIN productos p ON p.id = v.producto_id
        WHERE v.id = ${varianteId} AND v.activo = 1 AND p.activo = 1`,
  );
  // The query wants both the variant and its product active, so a withdrawn one ends here just
  // like an unknown id.
  if (!articulo) throw new ErrorUsuario('Uno de los {productos} ya no está.', 'Quitalo y buscalo de nuevo.');
  // Size and colour are taken out of the spread because the label already carries them.
  const { talle, color, unidad, compuesto, ...resto } = articulo;
  return {
    ...resto,
    varianteId,
    nombre: etiquetaVariante(articulo.producto, talle, color),
    unidad: unidadDe(unidad),
    compuesto: compuesto === 1,
  };
}
