/** What the shop does with an online order, from its arrival to its sale. The store is told nothing of it. */
import { juntar, redondear } from '#shared/formato.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { Permisos } from '#shared/permisos.ts';
import { esRegistro } from '#shared/tablas.ts';
import {
  NOMBRE_TIENDA,
  porDespachar,
  receptorDeVentaOnline,
  type Tienda,
  totalDeVentaOnline,
} from '#shared/tiendas.ts';
import type { Base } from '../../../db/conexion.ts';
import { actualizar, type Columnas, conjunto, dato, fila, filas, sql, transaccion } from '../../../db/sql.ts';
import { registrar } from '../../nucleo/auditoria.ts';
import type { Campos } from '../../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../../nucleo/errores.ts';
import type { Venta } from '../../ventas/ficha.ts';
import { registrarVenta } from '../../ventas/registrar.ts';
import type { DevueltoPorTienda } from '../../ventas/vecinos.ts';
import { idsDePublicacion } from './cliente.ts';
import { articuloElegido, buscarPublicacion, vincularPublicacion } from './publicaciones.ts';
import { sincronizarDeFondo } from './sincronizar.ts';
import { obtenerVentaOnline, type VentaOnline } from './ventas.ts';

/** `datos` is {varianteId, recordar}: remembered, the line's listing is that article from now on. */
export function elegirArticuloRenglon(
  db: Base,
  id: number,
  renglonId: number,
  datos: Campos,
  usuarioId: number,
): VentaOnline {
  // Each refusal below is thrown inside the transaction of `cambiar`, so an article already put on
  // the line is undone if remembering it fails.
  return cambiar(db, id, (online) => {
    const { tienda } = online;
    if (!porDespachar(online)) throw new ErrorUsuario('Esa venta ya no se puede cambiar.');
    // The line is looked up by its order as well as by its id: a line of another order counts as
    // not found. The aliases give the names that `idsDePublicacion` reads.
    const renglon = fila<Campos>(
      db,
      sql`SELECT ext_producto AS extProducto, ext_variante AS extVariante FROM ventas_online_items
          WHERE id = ${renglonId} AND venta_online_id = ${id}`,
    );
    if (!renglon) throw noEncontrado('ese renglón');
    const varianteId = articuloElegido(db, datos.varianteId);
    actualizar(db, 'ventas_online_items', renglonId, { variante_id: varianteId });
    // Without a listing in the table only this line gets the article. With one,
    // `vincularPublicacion` makes the link one by hand, which later readings don't change, and
    // fills the lines of other new or prepared orders that still have no article for that same
    // listing.
    const publicacion = datos.recordar ? buscarPublicacion(db, tienda, idsDePublicacion(renglon)) : undefined;
    if (publicacion) vincularPublicacion(db, publicacion.id, varianteId, usuarioId);
    // No column of the order itself changes, but `cambiar` still stamps its date and reads it
    // again with the line's new article.
    return {};
  });
}

export function prepararVentaOnline(db: Base, id: number, usuarioId: number): VentaOnline {
  return cambiar(db, id, (online) => {
    if (!porDespachar(online)) throw new ErrorUsuario('Esa venta ya no está para preparar.');
    // An order can come here after its sale was annulled. Dropping `venta_id` is what lets
    // `siguioSinSuVenta` see that the order went on without that sale.
    return { estado: 'preparada', venta_id: null, usuario_id: usuarioId };
  });
}

export function volverANuevaVentaOnline(db: Base, id: number): VentaOnline {
  return cambiar(db, id, ({ estado }) => {
    // Preparing already cleared `venta_id`, so only the state has to go back.
    if (estado !== 'preparada') throw new ErrorUsuario('Sólo una venta preparada vuelve a nueva.');
    return { estado: 'nueva' };
  });
}

/** An ordinary sale at the store's prices, paid through the store. `datos` is {facturar, receptor}. */
export function despacharVentaOnline(
  db: Base,
  id: number,
  datos: Campos,
  usuarioId: number,
  permisos: Permisos,
  funciones: ReadonlySet<Funcion>,
): { ventaOnline: VentaOnline; venta: Venta } {
  // The sale, its audit entry and the order's new state stand or fall together: a refusal at any
  // step leaves neither a sale without its order nor an order without its sale.
  return transaccion(db, () => {
    const online = obtenerVentaOnline(db, id);
    controlarDespacho(online);
    const receptor = esRegistro(datos.receptor) ? datos.receptor : receptorDeVentaOnline(online);
    // Spreading false adds nothing, so `facturar` and `receptor` are there only when an invoice
    // was asked for and the shop has that feature turned on.
    const entrada = {
      ...comoVenta(online),
      ...(Boolean(datos.facturar) && funciones.has('factura_electronica') && { facturar: true, receptor }),
    };
    // The payment is fixed beforehand at the order's own total, and a promotion would move the
    // sale away from it.
    const opciones = { sinPromociones: true, desdeTienda: true };
    const venta = registrarVenta(db, entrada, usuarioId, permisos, funciones, opciones);
    registrar(db, {
      usuarioId,
      accion: 'crear',
      entidad: 'venta',
      entidadId: venta.id,
      descripcion: `Despachó ${cual(online)} (venta N.º ${venta.numero})`,
    });
    sincronizarDeFondo(db);
    const despachada = { estado: 'despachada', venta_id: venta.id, usuario_id: usuarioId };
    // The order was checked at the start, so the callback decides nothing here. `cambiar` reads it
    // again after the update, and the answer already carries its sale.
    return { ventaOnline: cambiar(db, id, () => despachada), venta };
  });
}

/**
 * A dispatched order isn't refused as such: one that `porDespachar` still lets through goes on to
 * the other checks and can be sold again.
 */
function controlarDespacho(online: VentaOnline): void {
  const { estado, ventaNumero, sinVincular, renglones } = online;
  if (estado === 'despachada' && !porDespachar(online)) {
    // Without a sale number the message goes out with no second sentence.
    const esa = ventaNumero === null ? undefined : `Es la venta N.º ${ventaNumero}.`;
    throw new ErrorUsuario('Esa venta ya se despachó.', esa);
  }
  if (estado === 'cancelada')
    throw new ErrorUsuario('Esa venta se canceló en la tienda.', 'No hay que despacharla.');
  // With 1 it reads "Hay un {producto} sin elegir." and with 3 "Hay 3 {productos} sin elegir.";
  // the words in braces are replaced later by the shop's own, such as "artículo".
  if (sinVincular > 0) {
    throw new ErrorUsuario(
      sinVincular === 1 ? 'Hay un {producto} sin elegir.' : `Hay ${sinVincular} {productos} sin elegir.`,
      'Tocá "Elegir {producto}" en cada renglón marcado.',
    );
  }
  if (renglones.length === 0) throw new ErrorUsuario('La venta no tiene {productos}.');
}

function comoVenta(online: VentaOnline): Campos {
  // The discount and the payment come from one calculation, and there is a single payment for the
  // whole total, so nothing is left owing on the sale.
  const { descuento, total } = totalDeVentaOnline(online);
  return {
    items: online.renglones.map(({ varianteId, cantidad, precioCentavos }) => ({
      varianteId,
      cantidad: redondear(cantidad),
      precioUnitarioCentavos: precioCentavos,
    })),
    pagos: [{ medio: 'tienda', importeCentavos: total }],
    cliente: online.comprador,
    descuentoCentavos: descuento,
    notas: juntar(`${NOMBRE_TIENDA[online.tienda]} N.º ${online.numero}`, online.envio),
  };
}

export function cancelarVentaOnline(db: Base, id: number, usuarioId: number): VentaOnline {
  return cambiar(db, id, (online) => {
    // A dispatched order can be cancelled only once its sale is annulled; until then the goods and
    // the money are undone through the sale.
    if (online.estado === 'despachada' && !online.ventaAnulada) {
      throw new ErrorUsuario(
        'Esa venta ya se despachó.',
        `Para deshacerla, anulá la venta N.º ${online.ventaNumero ?? ''} desde Ventas.`,
      );
    }
    anotar(db, id, `Canceló ${cual(online)}`, usuarioId);
    sincronizarDeFondo(db);
    // As in preparing, the link to an annulled sale is dropped, and from then on
    // `siguioSinSuVenta` is true for that sale.
    return { estado: 'cancelada', venta_id: null, usuario_id: usuarioId };
  });
}

/** A sale that was annulled, and whose order somebody went on with: put back, the goods would leave twice. */
export function siguioSinSuVenta(db: Base, ventaId: number): boolean {
  // Say sale 12 came from an order and was annulled. While the order still points to 12 the answer
  // is false; once it is prepared again, cancelled or sold as sale 13, no order points to 12 and
  // the answer is true.
  const suya = sql`SELECT 1 FROM ventas_online WHERE venta_id = ${ventaId}`;
  // The payment through the store is the trace that the sale keeps of having come from an order,
  // since the order's own link may be gone.
  const online = sql`
    SELECT 1 FROM venta_pagos WHERE venta_id = ${ventaId} AND medio = 'tienda' AND importe_centavos > 0`;
  return dato(db, online) !== undefined && dato(db, suya) === undefined;
}

/** Of those sales, what their buyers paid in stores that cancelled the orders since, less what returns took off. */
export function devuelvenLasTiendas(db: Base, ventaIds: readonly number[]): DevueltoPorTienda[] {
  // Returns are found by `ref_id`, the order's id given below as `refId`, and their amounts are
  // negative, so adding them subtracts: 10,000 paid and a return of -3,000 leave 7,000. Only
  // returns whose sale is closed count, and with none the second sum is 0.
  return filas<{ id: number; tienda: Tienda; importeCentavos: number }>(
    db,
    sql`SELECT o.id, o.tienda,
               (SELECT SUM(importe_centavos) FROM venta_pagos WHERE venta_id = o.venta_id AND medio = 'tienda')
               + (SELECT COALESCE(SUM(p.importe_centavos + p.recargo_centavos), 0)
                  FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
                  WHERE p.ref_id = o.id AND p.medio = 'tienda' AND v.estado = 'cerrada') AS importeCentavos
        FROM ventas_online o WHERE o.cancelada_en_tienda = 1 AND o.venta_id IN ${conjunto(ventaIds)}`,
  ).map(({ id, tienda, importeCentavos }) => ({
    medio: 'tienda',
    refId: id,
    nombre: NOMBRE_TIENDA[tienda],
    importeCentavos,
  }));
}

/** What becomes of its sale is for the shop to decide. */
export function cancelacionRevisada(db: Base, id: number, usuarioId: number): VentaOnline {
  return cambiar(db, id, (online) => {
    anotar(db, id, `Revisó la cancelación de ${cual(online)}`, usuarioId);
    // Only the mark goes; the state and the sale stay as they are. `devuelvenLasTiendas` looks for
    // that mark, so it no longer lists this order.
    return { cancelada_en_tienda: 0 };
  });
}

/** One transaction, in which `decidir` refuses or gives the order's new columns. */
function cambiar(db: Base, id: number, decidir: (online: VentaOnline) => Columnas): VentaOnline {
  return transaccion(db, () => {
    const columnas = decidir(obtenerVentaOnline(db, id));
    // The date comes after the spread, so no callback can set its own.
    actualizar(db, 'ventas_online', id, { ...columnas, actualizado: new Date().toISOString() });
    return obtenerVentaOnline(db, id);
  });
}

const cual = ({ numero, tienda }: VentaOnline) => `la venta ${numero} de ${NOMBRE_TIENDA[tienda]}`;

function anotar(db: Base, id: number, descripcion: string, usuarioId: number): void {
  registrar(db, { usuarioId, accion: 'modificar', entidad: 'tiendas_online', entidadId: id, descripcion });
}
