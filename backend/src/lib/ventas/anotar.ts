/*
 * Writes the rows of a sale in venta_items and moves the stock that its lines take out or bring
 * back. For each line it first works out the departures, then inserts the row and then moves the
 * stock, because the components hang from the id of the row just made. A positive departure leaves
 * the stock and a negative one comes back into it. Lines whose goods left earlier, leave later or
 * are marked as not delivered get a row without movements.
 */
import { ejecutar, sql } from '../../db/sql.ts';
import { venderItemDePrueba } from '../catalogo/aPrueba.ts';
import { type Salida, salidasDe } from '../catalogo/salidas.ts';
import type { VentaEnCurso } from './contexto.ts';
import type { VentaAnotada } from './especiales.ts';
import type { Renglon } from './renglones.ts';
import { moverSalida, multiplicar, salidasDeRenglon } from './salidas.ts';
import { salidasReservadas } from './senas.ts';
import type { RenglonDeObra } from './vecinos.ts';

/**
 * Writes the lines, each with what it takes out of the stock. In a sale that is delivered by parts, gives the lines
 * whose goods leave later.
 */
export function anotarRenglones(
  v: VentaEnCurso,
  venta: VentaAnotada,
  renglones: readonly Renglon[],
  porPartes: boolean,
): RenglonDeObra[] {
  const pendientes: RenglonDeObra[] = [];
  for (const renglon of renglones) {
    const { variante, cantidad, nombre, senaItem, pruebaItemId } = renglon;
    // What was reserved or taken on trial isn't taken out a second time, nor does it wait among
    // the pending lines of a delivery by parts.
    const yaSalio = senaItem !== undefined || pruebaItemId !== undefined;
    // A line with a negative quantity never waits, even when the rest of the sale is delivered by
    // parts.
    const saleDespues = porPartes && cantidad > 0 && !yaSalio;
    const salidas = yaSalio || saleDespues || renglon.sinEntregar ? [] : salidasDelRenglon(v, renglon);
    const itemId = anotarRenglon(v, venta, renglon, salidas);
    if (pruebaItemId !== undefined) {
      venderItemDePrueba(v.db, pruebaItemId, variante.id, cantidad, venta.fecha);
    }
    if (saleDespues) {
      pendientes.push({ itemId, varianteId: variante.id, nombre, unidad: variante.unidad, cantidad });
    }
  }
  return pendientes;
}

function salidasDelRenglon(
  { db, vecinos }: VentaEnCurso,
  { variante, cantidad, vendido }: Renglon,
): Salida[] {
  if (vendido) {
    // Its share of what went out then, whatever the catalogue says by now.
    const salieron = vendido.senaItemId
      ? salidasReservadas(db, vendido.senaItemId)
      : salidasDeRenglon(db, vendido.itemId);
    // A line of 2 that took out 6 units, with 1 coming back, is scaled by -1 / 2 and gives -3.
    if (salieron.length > 0) return multiplicar(salieron, cantidad / vendido.cantidad);
    // Without departures of its own, the line may have been delivered by parts: that is asked for
    // in positive units and then turned round. If there is nothing there either, the catalogue
    // decides.
    const entregadas = vecinos.obras.salidasEntregadas(db, vendido.itemId, -cantidad);
    if (entregadas) return multiplicar(entregadas, -1);
  }
  return salidasDe(db, variante, cantidad);
}

function anotarRenglon(
  { db, usuarioId, opciones }: VentaEnCurso,
  venta: VentaAnotada,
  renglon: Renglon,
  salidas: readonly Salida[],
): number {
  const { variante, cantidad, perdida = null, vendido } = renglon;
  // What a kit is made of is kept apart.
  const propia = variante.esKit || salidas.length > 1 ? undefined : salidas[0];
  // A lone departure that isn't of a kit goes in the row itself. Otherwise the row gets null and
  // 0, and the loop below writes a component for each departure, if there are any.
  const { id: itemId } = ejecutar(
    db,
    sql`INSERT INTO venta_items
          (venta_id, variante_id, producto_id, nombre, unidad, cantidad, precio_unitario_centavos,
           descuento_centavos, total_centavos, costo_unitario_centavos, iva, stock_variante_id, stock_cantidad,
           prueba_item_id, sena_item_id, devuelve_item_id, sin_entregar, perdida,
           descuento_pago_centavos, de_orden)
        VALUES
          (${venta.id}, ${variante.id}, ${variante.productoId}, ${renglon.nombre}, ${variante.unidad}, ${cantidad},
           ${renglon.precio}, ${renglon.descuento}, ${renglon.total}, ${variante.costo}, ${variante.iva},
           ${propia?.varianteId ?? null}, ${propia?.cantidad ?? 0}, ${renglon.pruebaItemId ?? null},
           ${renglon.senaItem?.id ?? null}, ${vendido?.itemId ?? null}, ${renglon.sinEntregar ? 1 : 0}, ${perdida},
           ${renglon.descuentoPago ?? 0}, ${renglon.ordenItemId === undefined ? 0 : 1})`,
  );
  const enKit = variante.esKit ? ` (en ${variante.producto})` : '';
  for (const salida of salidas) {
    const que = salida.cantidad > 0 ? 'Venta' : 'Cambio en la venta';
    moverSalida(db, salida, {
      motivo: `${que} N.º ${venta.numero}${enKit}`,
      referencia: `venta:${venta.id}`,
      vuelvenDe: vendido && `venta:${vendido.ventaId}`,
      usuarioId,
      ocurrio: opciones.fecha,
      perdida: perdida && `${perdida}: devolución en la venta N.º ${venta.numero}`,
    });
    if (!propia) {
      ejecutar(
        db,
        sql`INSERT INTO venta_item_componentes (venta_item_id, variante_id, cantidad)
            VALUES (${itemId}, ${salida.varianteId}, ${salida.cantidad})`,
      );
    }
  }
  return itemId;
}
