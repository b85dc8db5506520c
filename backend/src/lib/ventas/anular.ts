/*
 * Annuls a sale and undoes an annulment, as two mirrored paths over the same helpers. Both check
 * first, then move stock, special payments, quotes, deposits and neighbours, and hold to the order
 * "refuse before changing" wherever the check needs the old state. The annulment leaves a record
 * in the audit log, and the undo works from that record plus the rows that were switched off
 * rather than deleted. A boolean `reaplicar` tells the shared helpers which way to go. On the way
 * back the sale must be in force again before its payments are redone, because some checks count
 * sales in force.
 */
import { formatearImporte } from '#shared/formato.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, conjunto, dato, ejecutar, fila, filas, sql, transaccion } from '../../db/sql.ts';
import { deshacerVolverAPrueba, volverAPrueba } from '../catalogo/aPrueba.ts';
import { activarPerdidas, type Causa, moverStock } from '../catalogo/stock.ts';
import { vueltasDeRenglon } from '../catalogo/vendido.ts';
import { SALDO } from '../clientes/ficha.ts';
import { type Deshacedor, registrar } from '../nucleo/auditoria.ts';
import { campos, idDe, idsDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { loQueQueda } from './devoluciones.ts';
import { marcarEncargo } from './especiales.ts';
import { obtenerVenta, type Venta } from './ficha.ts';
import { seguirOrdenesDevueltas } from './ordenesDevueltas.ts';
import { marcarPresupuestoVendido, reabrirPresupuesto } from './presupuestos.ts';
import { devueltoDe, QUE_SALIO } from './renglones.ts';
import { salidasDeVenta, salidasSinAnotar } from './salidas.ts';
import { reabrirSena, retirarPrendas, senaDisponible } from './senas.ts';
import { type PedidoAlAnular, vecinosDe } from './vecinos.ts';

/**
 * A sale is never deleted: it is annulled, which takes back everything that it did, and the annulment can be undone.
 * The till counts sales in force only, so neither moves money; that is why both need the sale's shift to be open.
 */
export function anularVenta(db: Base, ventaId: number, motivo: unknown, usuarioId: number): Venta {
  const vecinos = vecinosDe(db);
  // One transaction holds every step, because some refusals come late: moverCuenta, for one,
  // throws after the stock has been moved, and only the rollback takes that back.
  const anulada = transaccion(db, () => {
    const venta = obtenerVenta(db, ventaId);
    vecinos.pedidos.controlarVentaDelReparto(db, ventaId, false);
    controlarAnulacion(db, venta);
    const razon = textoOpcional(motivo, 120);

    vecinos.obras.controlarSinEntregas(db, ventaId);
    // Read before `soltar` unmarks them, since afterwards the link from appointment to sale can't
    // be relied on. The undo needs the whole list.
    const turnos = columna<number>(db, sql`SELECT id FROM turnos WHERE venta_id = ${ventaId}`);
    devolverStock(db, venta, usuarioId);
    deshacerPagosEspeciales(db, ventaId, false, usuarioId);
    const pedido = vecinos.pedidos.reabrirPedidoDeVenta(db, ventaId);
    // The ids are collected before the update: once `activo` is 0, nothing would tell the vouchers
    // switched off here from those that were off already.
    const vales = columna<number>(db, sql`SELECT id FROM vales WHERE venta_id = ${ventaId} AND activo = 1`);
    ejecutar(db, sql`UPDATE vales SET activo = 0 WHERE id IN ${conjunto(vales)}`);
    ejecutar(
      db,
      sql`UPDATE ventas SET estado = 'anulada', anulada_fecha = ${new Date().toISOString()},
                            anulada_usuario = ${usuarioId}, anulada_motivo = ${razon}
          WHERE id = ${ventaId}`,
    );
    // Called after `estado` has changed, here and in the undo, so that it works from the sale's
    // new state.
    seguirOrdenesDevueltas(db, ventaId);
    vecinos.obras.actualizarObras(db, ventaId);
    vecinos.facturacion.alAnularVenta(db, ventaId, usuarioId);
    // `antes` is what deshacerVentaAnulada receives, so a key renamed here must be renamed there.
    // `vales`, `pedido` and `turnos` are needed to restore; `orden` and `delSeguro` are snapshots
    // to compare. They are taken once the sale is annulled, and the undo compares them while it
    // still is, so that the sale's own effect doesn't count as a change.
    registrar(db, {
      usuarioId,
      accion: 'modificar',
      entidad: 'venta_anulada',
      entidadId: ventaId,
      descripcion: `Anuló la venta N.º ${venta.numero} de ${formatearImporte(venta.totalCentavos)}${
        razon ? ` (${razon})` : ''
      }`,
      antes: {
        ...{ ventaId, vales, pedido, turnos, orden: vecinos.ordenes.contenidoDeLaOrden(db, ventaId) },
        delSeguro: vueltasDelSeguro(db, ventaId),
      },
    });
    return obtenerVenta(db, ventaId);
  });
  // Outside the transaction, when what alAnularVenta wrote is already in the database.
  vecinos.facturacion.avisarNuevaFactura(db);
  return anulada;
}

export const deshacerVentaAnulada: Deshacedor = (db, { antes }, quien) => {
  const vecinos = vecinosDe(db);
  const { ventaId, vales, pedido, turnos, orden, delSeguro = [] } = campos(antes);
  const venta = obtenerVenta(db, idDe(ventaId));
  // A sale that is in force again is left alone, so a repeated undo doesn't take the stock out
  // twice.
  if (venta.estado !== 'anulada') return undefined;
  vecinos.pedidos.controlarVentaDelReparto(db, venta.id, true);
  controlarVuelta(db, venta);
  if (orden !== vecinos.ordenes.contenidoDeLaOrden(db, venta.id)) {
    throw new ErrorUsuario('No se puede deshacer: la orden cambió después de esa venta.');
  }

  // Turns both lists into text, which compares them by content: [41] saved and [41, 58] now give
  // "41" and "41,58", and the undo is refused. This works because vueltasDelSeguro sorts by id. A
  // record without `delSeguro` counts as an empty list.
  if (`${delSeguro}` !== `${vueltasDelSeguro(db, venta.id)}`) {
    throw new ErrorUsuario(
      'No se puede deshacer: lo que paga el seguro de ese arreglo cambió con otra devolución.',
      CARGALA_DE_NUEVO,
    );
  }
  volverASacarStock(db, venta, quien);
  // In force from here on, so that what it uses is counted as every other sale's.
  ejecutar(
    db,
    sql`UPDATE ventas SET estado = 'cerrada', anulada_fecha = NULL, anulada_usuario = NULL, anulada_motivo = NULL
        WHERE id = ${venta.id}`,
  );
  deshacerPagosEspeciales(db, venta.id, true, quien);
  seguirOrdenesDevueltas(db, venta.id);
  if (pedido) vecinos.pedidos.reponerPedidoDeVenta(db, venta.id, pedido as PedidoAlAnular);
  // Not one that somebody had annulled before.
  ejecutar(db, sql`UPDATE vales SET activo = 1 WHERE id IN ${conjunto(idsDe(vales))}`);
  // The sale itself names only the first.
  const otros = sql`SELECT id FROM turnos WHERE id IN ${conjunto(idsDe(turnos))} AND venta_id IS NOT ${venta.id}`;
  // volverAAtar has already marked the appointment that the sale names, so of a saved [5, 9] only
  // 9 should be left here. `IS NOT` also finds those whose `venta_id` is NULL, which `<>` would
  // skip.
  for (const id of columna<number>(db, otros)) vecinos.turnos.marcarTurnoCobrado(db, id, venta.id);
  vecinos.facturacion.alReaplicarVenta(db, venta.id, quien);
  vecinos.obras.actualizarObras(db, venta.id);
  vecinos.facturacion.avisarNuevaFactura(db);
  return undefined;
};

/**
 * Throws if something later depends on this sale, and changes nothing. It must run before the
 * vouchers are switched off and the state is changed, as it looks at both.
 */
function controlarAnulacion(db: Base, { id, estado, cajaCerrada }: Venta): void {
  if (estado === 'anulada') throw new ErrorUsuario('Esa venta ya está anulada.');
  if (cajaCerrada) {
    throw new ErrorUsuario(
      'Esa venta es de una caja que ya se cerró.',
      'Para devolver la plata, hacé un retiro de caja y corregí el stock con un ajuste.',
    );
  }
  // A voucher that this sale issued may only be switched off untouched: with 5000 of 5000 left it
  // passes, with 3200 of 5000 it blocks the annulment.
  const vale = dato<string>(
    db,
    sql`SELECT codigo FROM vales WHERE venta_id = ${id} AND activo = 1 AND saldo_centavos <> importe_centavos`,
  );
  if (vale !== undefined) {
    throw new ErrorUsuario(`No se puede anular: el vale ${vale} de este cambio ya se usó.`);
  }
  // Names one later return even if there are several; once that one is annulled, the next attempt
  // names another.
  const cambio = dato<number>(
    db,
    sql`SELECT dv.numero FROM venta_items i JOIN ${vueltasDeRenglon(sql`i.id`)} WHERE i.venta_id = ${id} LIMIT 1`,
  );
  if (cambio !== undefined) {
    throw new ErrorUsuario(
      `No se puede anular: parte de esta venta volvió en el cambio de la venta N.º ${cambio}.`,
      `Anulá primero la venta N.º ${cambio}.`,
    );
  }
  // The list is in ascending order, so its last id is the newest return. For sale 40, [35, 52] is
  // refused because of 52, while [35] passes; with no others, 0 is never above the id.
  const ultima = vueltasDelSeguro(db, id).at(-1) ?? 0;
  if (ultima > id) {
    const { numero } = obtenerVenta(db, ultima);
    throw new ErrorUsuario(
      `No se puede anular: de ese arreglo también volvió algo en la venta N.º ${numero}, y cambiaría lo que paga el seguro.`,
      `Anulá primero la venta N.º ${numero}.`,
    );
  }
}

const CARGALA_DE_NUEVO = 'Si hace falta, cargá la venta de nuevo.';

/**
 * Checks what may have happened since the annulment. It has to run while the sale is still
 * annulled, because the sums below add this sale's share to what is in force without it.
 */
function controlarVuelta(db: Base, { id, cajaCerrada, anulada }: Venta): void {
  if (cajaCerrada) {
    throw new ErrorUsuario(
      'No se puede deshacer: esa venta es de una caja que ya se cerró.',
      CARGALA_DE_NUEVO,
    );
  }
  // A refund that has finished is found here by its mark; one still under way is asked about next.
  // Either would leave a sale in force without its money.
  const devuelto = sql`SELECT 1 FROM venta_pagos WHERE venta_id = ${id} AND mp_marca = 'devuelto'`;
  if (dato(db, devuelto) !== undefined) {
    throw new ErrorUsuario(
      'No se puede deshacer: la plata ya se le devolvió por Mercado Pago.',
      CARGALA_DE_NUEVO,
    );
  }
  if (vecinosDe(db).mercadoPago.devolucionEnCamino(db, id)) {
    throw new ErrorUsuario(
      'No se puede deshacer: se le está devolviendo la plata por Mercado Pago.',
      CARGALA_DE_NUEVO,
    );
  }
  if (vecinosDe(db).tiendas.siguioSinSuVenta(db, id)) {
    throw new ErrorUsuario(
      'No se puede deshacer: su venta online ya se despachó de nuevo o se canceló.',
      'Mirala en Ventas online.',
    );
  }
  // What it took back may have come back in another sale since, or the sale that it came from is gone.
  const yaVolvio = dato(
    db,
    sql`SELECT 1 FROM venta_items d
        JOIN venta_items i ON i.id = d.devuelve_item_id JOIN ventas v ON v.id = i.venta_id
        WHERE d.venta_id = ${id}
        GROUP BY i.id
        HAVING v.estado <> 'cerrada' OR ROUND(${devueltoDe(sql`i.id`)} - SUM(d.cantidad * (1 - d.sin_entregar)), 3) > ${QUE_SALIO}`,
  );
  // The query adds what this sale brought back to what other returns did, per original line.
  // Returned quantities are negative, so subtracting them adds: of 3 sold, with 2 returned
  // elsewhere and 2 here, 2 - (-2) = 4 is over 3 and is refused. Lines with `sin_entregar` count
  // as zero, and rounding to 3 decimals keeps float residue from tipping the comparison.
  // valeMasDeLoQueQueda then checks the money, which can fail even when quantities fit.
  if (yaVolvio !== undefined || valeMasDeLoQueQueda(db, id)) {
    throw new ErrorUsuario(
      'No se puede deshacer: lo que volvió en esta venta ya se cambió en otra, o su venta está anulada.',
      CARGALA_DE_NUEVO,
    );
  }
  // Points may be below zero for other reasons; what counts is that they were exchanged again since.
  const yaCanjeados = dato(
    db,
    sql`SELECT 1 FROM puntos_movimientos suyo
        JOIN puntos_movimientos otro ON otro.cliente_id = suyo.cliente_id AND otro.activo = 1
        WHERE suyo.venta_id = ${id} AND suyo.tipo = 'canje'
        GROUP BY suyo.id
        HAVING MAX(CASE otro.tipo WHEN 'canje' THEN otro.fecha END) >= ${anulada?.fecha ?? ''}
          AND SUM(otro.puntos) + (SELECT SUM(puntos) FROM puntos_movimientos WHERE venta_id = ${id}) < 0`,
  );
  // Both conditions must hold: an exchange dated at or after the annulment, and a balance that
  // this sale would push below zero. With 100 points active and -150 from this sale the result is
  // -50. Its own movements are inactive at this moment, so they aren't counted twice.
  if (yaCanjeados !== undefined) {
    throw new ErrorUsuario('No se puede deshacer: los puntos que canjeó ya se usaron en otra compra.');
  }
}

/** The last of something to come back takes the centavos that the others left: there may be two of those by now. */
function valeMasDeLoQueQueda(db: Base, ventaId: number): boolean {
  const vuelven = filas<{ id: number; deVentaId: number; valorCentavos: number }>(
    db,
    sql`SELECT i.id, i.venta_id AS deVentaId, -SUM(d.total_centavos) AS valorCentavos
        FROM venta_items d JOIN venta_items i ON i.id = d.devuelve_item_id
        WHERE d.venta_id = ${ventaId} GROUP BY i.id`,
  );
  const quedan = loQueQueda(db, [...new Set(vuelven.map((v) => v.deVentaId))]);
  // Three units sold for 1000 may come back as 333, 333 and 334. If this sale had the 334 and
  // another return has since taken the last centavo, 333 is left and 334 doesn't fit. A line with
  // nothing left counts as 0.
  return vuelven.some(({ id, valorCentavos }) => valorCentavos > (quedan.get(id)?.valorCentavos ?? 0));
}

/**
 * The other returns in force of the same insured repairs. Each took off the insurer's part what those before it had left:
 * so the latest is annulled first, and done again last.
 */
function vueltasDelSeguro(db: Base, ventaId: number): number[] {
  // Goes from this sale's returned lines to the original sale, and from there to the returns of
  // any of its lines, so a return of a different article of the same repair is found too. DISTINCT
  // is needed because one return may cover several lines. Empty when this sale returned nothing or
  // the repair has no insurer.
  return columna(
    db,
    sql`SELECT DISTINCT dv.id FROM venta_items suyo
        JOIN venta_items i ON i.id = suyo.devuelve_item_id JOIN ventas v ON v.id = i.venta_id
        JOIN ordenes_trabajo o ON o.id = v.orden_id AND o.aseguradora_id IS NOT NULL
        JOIN venta_items otro ON otro.venta_id = v.id JOIN ${vueltasDeRenglon(sql`otro.id`)}
        WHERE suyo.venta_id = ${ventaId} AND dv.id <> ${ventaId} ORDER BY dv.id`,
  );
}

/** Puts back what the sale took, as the sale itself recorded it: the catalogue may have changed since. */
function devolverStock(db: Base, { id, numero }: Venta, usuarioId: number): void {
  const referencia = `venta:${id}` as const;
  const motivo = `Anulación de la venta N.º ${numero}`;
  const causa: Causa = { tipo: 'anulacion', motivo, usuarioId, referencia };
  for (const { varianteId, cantidad, perdida } of salidasDeVenta(db, id)) {
    moverStock(db, varianteId, cantidad, causa);
    // A loss never went back on the shelf, so the second move cancels the first: +2, then -2. Both
    // are recorded, and the stock ends where it was.
    if (perdida) moverStock(db, varianteId, -cantidad, { ...causa, motivo: `${motivo} (pérdida)` });
  }
  // Moved without `referencia`, here and in volverASacarStock; keep the two alike.
  for (const salida of salidasSinAnotar(db, id)) {
    moverStock(db, salida.varianteId, salida.cantidad, { tipo: 'anulacion', motivo, usuarioId });
  }
  activarPerdidas(db, sql`referencia = ${referencia}`, false);
  for (const itemId of aPruebaDe(db, id)) volverAPrueba(db, itemId);
}

/**
 * Mirror of devolverStock, with each sign reversed: a sale that took 2 gets +2 there and -2 here.
 * It depends on salidasDeVenta giving the same rows after the annulment's own movements as before
 * them.
 */
function volverASacarStock(db: Base, { id, numero }: Venta, usuarioId: number): void {
  const referencia = `venta:${id}` as const;
  const motivo = `Deshacer anulación de la venta N.º ${numero}`;
  const causa: Causa = { tipo: 'venta', motivo, usuarioId, referencia };
  for (const { varianteId, cantidad, perdida } of salidasDeVenta(db, id)) {
    moverStock(db, varianteId, -cantidad, causa);
    // The loss is recorded again under its own type, with its first reason kept at the front of
    // the text.
    if (perdida) {
      const otraVez = `${perdida}: deshacer anulación de la venta N.º ${numero}`;
      moverStock(db, varianteId, cantidad, { ...causa, tipo: 'perdida', motivo: otraVez });
    }
  }
  for (const salida of salidasSinAnotar(db, id)) {
    moverStock(db, salida.varianteId, -salida.cantidad, { tipo: 'venta', motivo, usuarioId });
  }
  activarPerdidas(db, sql`referencia = ${referencia}`, true);
  for (const itemId of aPruebaDe(db, id)) deshacerVolverAPrueba(db, itemId);
}

function aPruebaDe(db: Base, ventaId: number): number[] {
  return columna<number>(
    db,
    sql`SELECT prueba_item_id FROM venta_items WHERE venta_id = ${ventaId} AND prueba_item_id IS NOT NULL`,
  );
}

/** Takes back what the sale did to its neighbours and special payments, or does it again with `reaplicar`. */
export function deshacerPagosEspeciales(
  db: Base,
  ventaId: number,
  reaplicar: boolean,
  usuarioId: number,
): void {
  const vecinos = vecinosDe(db);
  // Movements are switched off and on, never deleted, so the same rows serve both ways.
  ejecutar(db, sql`UPDATE puntos_movimientos SET activo = ${reaplicar ? 1 : 0} WHERE venta_id = ${ventaId}`);
  vecinos.planes.planesAlAnular(db, ventaId, reaplicar);
  vecinos.usadas.usadasAlAnular(db, ventaId, reaplicar, usuarioId);
  vecinos.bicis.bicisAlAnular(db, ventaId, reaplicar);
  vecinos.envases.envasesAlAnular(db, ventaId, reaplicar);
  vecinos.abonos.abonosAlAnular(db, ventaId, reaplicar);
  moverCuenta(db, ventaId, reaplicar);
  // Deposits paid with 'sena' aren't handled in this loop: `soltar` and `volverAAtar` see to them.
  for (const pago of pagosConReferencia(db, ventaId)) {
    if (pago.medio === 'vale') moverVale(db, pago, reaplicar);
    if (pago.medio === 'sena_encargo') moverEncargo(db, pago, reaplicar);
  }
  if (reaplicar) volverAAtar(db, ventaId);
  else soltar(db, ventaId, usuarioId);
}

/** Also what a refund took off the account. Nobody would see the debt of a customer who is switched off. */
function moverCuenta(db: Base, ventaId: number, reaplicar: boolean): void {
  // Changed before the balance is checked, so the check sees the result. If the sale had taken 800
  // off a debt, annulling it brings the 800 back, and a switched-off customer would then owe it.
  ejecutar(db, sql`UPDATE cuenta_movimientos SET activo = ${reaplicar ? 1 : 0} WHERE venta_id = ${ventaId}`);
  const deBaja = dato<string>(
    db,
    sql`SELECT nombre FROM clientes c
        WHERE activo = 0 AND id IN (SELECT cliente_id FROM cuenta_movimientos WHERE venta_id = ${ventaId})
          AND ${SALDO} > 0`,
  );
  if (deBaja !== undefined) {
    throw new ErrorUsuario(`No se puede ${reaplicar ? 'deshacer' : 'anular'}: ${deBaja} está dado de baja.`);
  }
}

interface PagoConReferencia {
  medio: string;
  importe: number;
  /**
   * An id in `vales` or in `encargos`, depending on `medio`.
   */
  refId: number;
  ventaId: number;
}

function pagosConReferencia(db: Base, ventaId: number): PagoConReferencia[] {
  return filas(
    db,
    sql`SELECT medio, importe_centavos AS importe, ref_id AS refId, venta_id AS ventaId
        FROM venta_pagos WHERE venta_id = ${ventaId} AND ref_id IS NOT NULL ORDER BY id`,
  );
}

/**
 * A normal sale gives back its whole amount. One made without connection gives back at most what
 * was used of the voucher and no other sale in force explains: with 5000 issued, 0 left and 4000
 * spent elsewhere, a payment of 3000 returns only 1000.
 */
function moverVale(db: Base, { importe, refId, ventaId }: PagoConReferencia, reaplicar: boolean): void {
  if (!reaplicar) {
    // Made without connection, a sale may have taken less than it says: the rest isn't given back.
    ejecutar(
      db,
      sql`UPDATE vales SET saldo_centavos = saldo_centavos + CASE
            WHEN (SELECT sin_conexion FROM ventas WHERE id = ${ventaId}) = 0 THEN ${importe}
            ELSE MIN(${importe}, MAX(0, importe_centavos - saldo_centavos - (
              SELECT COALESCE(SUM(p.importe_centavos), 0) FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
              WHERE p.medio = 'vale' AND p.ref_id = vales.id AND v.estado = 'cerrada' AND v.id <> ${ventaId}))) END
          WHERE id = ${refId}`,
    );
    return;
  }
  const vale = fila<{ activo: 0 | 1; saldo: number }>(
    db,
    sql`SELECT activo, saldo_centavos AS saldo FROM vales WHERE id = ${refId}`,
  );
  if (!vale?.activo) throw new ErrorUsuario('No se puede deshacer: el vale con que se pagó está anulado.');
  // Keeps the balance from going below zero; a balance equal to the payment is enough.
  if (vale.saldo < importe) {
    throw new ErrorUsuario('No se puede deshacer: el vale con que se pagó ya se usó en otra compra.');
  }
  ejecutar(db, sql`UPDATE vales SET saldo_centavos = saldo_centavos - ${importe} WHERE id = ${refId}`);
}

function moverEncargo(db: Base, { refId }: PagoConReferencia, reaplicar: boolean): void {
  // `alcanza` compares the deposit with the payments of sales in force. When redoing, this sale is
  // in force already and is part of the sum: a deposit of 10000 doesn't cover its 6000 plus 5000
  // from another.
  const encargo = fila<{ entregado: 0 | 1; alcanza: 0 | 1 }>(
    db,
    sql`SELECT activo = 1 AND estado = 'entregado' AS entregado, sena_centavos >= (
          SELECT COALESCE(SUM(p.importe_centavos), 0) FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
          WHERE p.medio = 'sena_encargo' AND p.ref_id = e.id AND v.estado = 'cerrada') AS alcanza
        FROM encargos e WHERE id = ${refId}`,
  );
  if (!reaplicar) {
    // An order in another state is left as it is, so annulling doesn't move it back or revive it.
    if (encargo?.entregado) marcarEncargo(db, refId, 'avisado');
    return;
  }
  // An order that no longer exists is refused too, as `alcanza` is then undefined.
  if (encargo?.entregado || !encargo?.alcanza) {
    throw new ErrorUsuario('No se puede deshacer: el encargo ya se entregó en otra venta.');
  }
  marcarEncargo(db, refId, 'entregado');
}

/** What the sale closed is open again. */
function soltar(db: Base, ventaId: number, usuarioId: number): void {
  const vecinos = vecinosDe(db);
  reabrirSena(db, ventaId, usuarioId);
  reabrirPresupuesto(db, ventaId);
  vecinos.turnos.desmarcarTurnoCobrado(db, ventaId);
  vecinos.ordenes.desmarcarOrdenCobrada(db, ventaId);
}

/** Closes it again, unless somebody else did in the meantime. */
function volverAAtar(db: Base, ventaId: number): void {
  const vecinos = vecinosDe(db);
  // Goes first, as it can still refuse because of the reservation.
  volverARetirar(db, ventaId);
  const venta = fila<{
    presupuesto: number | null;
    turno: number | null;
    orden: number | null;
  }>(
    db,
    sql`SELECT presupuesto_id AS presupuesto, turno_id AS turno, orden_id AS orden
        FROM ventas WHERE id = ${ventaId}`,
  );
  const { presupuesto, turno, orden } = venta ?? {};
  // `!= null` covers both a sale that names no quote and a row that wasn't found.
  if (presupuesto != null) {
    const estado = dato<string>(db, sql`SELECT estado FROM presupuestos WHERE id = ${presupuesto}`);
    // The annulment reopened the quote, so finding it sold means that another sale has it now.
    if (estado === 'vendido') {
      throw new ErrorUsuario('No se puede deshacer: el presupuesto ya se vendió en otra venta.');
    }
    marcarPresupuestoVendido(db, presupuesto, ventaId);
  }
  if (turno != null) vecinos.turnos.marcarTurnoCobrado(db, turno, ventaId);
  if (orden != null) vecinos.ordenes.marcarOrdenCobrada(db, orden, ventaId);
}

function volverARetirar(db: Base, ventaId: number): void {
  const yaNoEstan = dato(
    db,
    sql`SELECT 1 FROM venta_items i JOIN sena_items s ON s.id = i.sena_item_id JOIN senas r ON r.id = s.sena_id
        WHERE i.venta_id = ${ventaId} AND (r.estado <> 'apartada' OR s.retirado_venta_id IS NOT NULL)`,
  );
  // Every reserved piece must still be set aside and not taken by any sale; a single one that
  // isn't stops the undo.
  if (yaNoEstan !== undefined) {
    throw new ErrorUsuario('No se puede deshacer: la reserva de esta venta ya se retiró o se canceló.');
  }
  const senas = columna<number>(
    db,
    sql`SELECT DISTINCT ref_id FROM venta_pagos WHERE venta_id = ${ventaId} AND medio = 'sena'`,
  );
  // This sale's payment counts as used by now, so exactly 0 is right: a deposit of 5000 that paid
  // 5000. Below zero, part of it has gone elsewhere.
  if (senas.some((id) => senaDisponible(db, id) < 0)) {
    throw new ErrorUsuario('No se puede deshacer: la seña con que se pagó ya no está.');
  }
  // Last, because pieces marked as taken would fail the first check above.
  retirarPrendas(db, ventaId);
}
