/*
 * Turns the raw items of a request into priced order lines, or throws a user error at the first
 * one that fails. validarRenglones bounds the number of lines and their running total, and
 * validarRenglon reads each item against the name, price, unit and state that precioEnLista finds
 * for its variant. itemsEntrada goes the other way: it reads a stored order back in the shape of a
 * request, which also fits `anteriores`. The code here reads the database and writes nothing to
 * it.
 */
import { RENGLONES_POR_PEDIDO } from '#shared/distribuidora.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import { etiquetaVariante, type Unidad, unidadDe } from '#shared/productos.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Base } from '../../../db/conexion.ts';
import { fila, filas, sql } from '../../../db/sql.ts';
import { PRECIO } from '../../catalogo/variantes.ts';
import {
  CANTIDADES,
  type Campos,
  idDe,
  leerCantidad,
  leerImporte,
  leerImporteONada,
  listaDe,
  loEscrito,
} from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import { PEDILE_VENTAS, SIN_DESCUENTOS } from '../../ventas/contexto.ts';
import { controlarUnidades } from '../entrada.ts';

/** The lines of an order as a request gives them: priced, and checked against who enters them. */

interface RenglonValidado {
  varianteId: number;
  nombre: string;
  cantidad: number;
  precio: number;
  descuento: number;
}

interface RenglonDeEntrada {
  varianteId: number;
  cantidad: number;
  precioCentavos: number;
  descuentoCentavos: number;
}

/** `anteriores` are the lines that the order had: their prices were agreed, whatever the list says by now. */
export function validarRenglones(
  db: Base,
  items: unknown,
  listaId: number | null,
  cambiaPrecios: boolean,
  anteriores: readonly RenglonDeEntrada[] = [],
): RenglonValidado[] {
  const indicados = listaDe(items);
  if (indicados.length === 0)
    throw new ErrorUsuario('El pedido está vacío.', 'Pasá los {productos} como en una venta.');
  if (indicados.length > RENGLONES_POR_PEDIDO) {
    throw new ErrorUsuario('El pedido tiene demasiados renglones.', 'Dividilo en dos pedidos.');
  }
  let total = 0;
  return indicados.map((indicado) => {
    const renglon = validarRenglon(db, indicado, listaId, cambiaPrecios, anteriores);
    total += totalRenglon(renglon.precio, renglon.cantidad, renglon.descuento);
    // Tested after each line and not once at the end, so that the message can name the line that
    // took the sum over the limit. A sum equal to the limit passes.
    if (total > IMPORTE_MAXIMO) throw new ErrorUsuario(`Revisá la cantidad de ${renglon.nombre}.`);
    return renglon;
  });
}

function validarRenglon(
  db: Base,
  indicado: Campos,
  listaId: number | null,
  cambiaPrecios: boolean,
  anteriores: readonly RenglonDeEntrada[],
): RenglonValidado {
  const varianteId = idDe(indicado.varianteId);
  // Comes before the other readings because their messages need the article's name.
  const articulo = precioEnLista(db, varianteId, listaId);
  const { nombre, precio: deLista } = articulo;
  if (!articulo.activo) throw new ErrorUsuario(`${nombre} está dado de baja.`);

  const cantidad = leerCantidad(indicado.cantidad, CANTIDADES, `Revisá la cantidad de ${nombre}.`);
  controlarUnidades(articulo, cantidad);

  // The list's price stands in when loEscrito gives null or undefined; a 0 that it gives is kept
  // as a price.
  const precio = leerImporte(
    loEscrito(indicado.precioCentavos) ?? deLista,
    0,
    `Revisá el precio de ${nombre}.`,
  );
  // Quantity doesn't count: if the order had the variant at 900 and the list says 1000 by now, ten
  // more at 900 pass, but 901 doesn't.
  const acordado = () => anteriores.some((r) => r.varianteId === varianteId && r.precioCentavos === precio);
  // Without the permission, a price may differ from the list's in two cases: the list has 0, or
  // the order had this price already.
  if (precio !== deLista && !cambiaPrecios && deLista !== 0 && !acordado()) {
    throw new ErrorUsuario(`No tenés permiso para cambiar el precio de ${nombre}.`, PEDILE_VENTAS, 403);
  }

  const descuento = leerImporteONada(indicado.descuentoCentavos, `Revisá el descuento de ${nombre}.`);
  // `anteriores` has no say here: a discount above 0 needs the permission even if the order had it
  // before.
  if (descuento > 0 && !cambiaPrecios) throw new ErrorUsuario(SIN_DESCUENTOS, PEDILE_VENTAS, 403);
  return { varianteId, nombre, cantidad, precio, descuento };
}

function precioEnLista(
  db: Base,
  varianteId: number,
  listaId: number | null,
): { precio: number; nombre: string; unidad: Unidad; activo: boolean } {
  // With a null `listaId` the join to precios matches no row, since nothing equals NULL in SQL,
  // and COALESCE falls back to the general price. The same happens when the list has no price for
  // the product. A variant counts as active only if its product is active too.
  const articulo = fila<{
    precio: number;
    producto: string;
    talle: string | null;
    color: string | null;
    unidad: string;
    activo: 0 | 1;
  }>(
    db,
    sql`SELECT COALESCE(l.precio_centavos, ${PRECIO}) AS precio, p.nombre AS producto,
               v.talle, v.color, p.unidad, v.activo AND p.activo AS activo
        FROM variantes v JOIN productos p ON p.id = v.producto_id
        LEFT JOIN precios l ON l.producto_id = p.id AND l.lista_id = ${listaId}
        WHERE v.id = ${varianteId}`,
  );
  if (!articulo) throw noEncontrado('ese {producto}');
  const { precio, producto, talle, color, unidad, activo } = articulo;
  return {
    precio,
    nombre: etiquetaVariante(producto, talle, color),
    unidad: unidadDe(unidad),
    activo: activo === 1,
  };
}

/** The order's lines as a request would give them. */
export function itemsEntrada(db: Base, pedidoId: number): RenglonDeEntrada[] {
  return filas(
    db,
    sql`SELECT variante_id AS varianteId, cantidad, precio_centavos AS precioCentavos,
               descuento_centavos AS descuentoCentavos
        FROM pedido_items WHERE pedido_id = ${pedidoId} ORDER BY id`,
  );
}
