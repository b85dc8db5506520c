/*
 * Takes a delivery from raw request to stored purchase within one transaction. The request is
 * first read and checked into a single record, so that lines, supplier and payment agree before
 * the purchase is written. The purchase row comes next, because its id and number label the stock,
 * account and till entries. Stock goes in as each item row is saved; prices, debt and payment
 * follow. The audit entry comes after them, since it gathers what those steps returned.
 */
import { esMedioProveedor, type FacturaCompra, type MedioProveedor, NOMBRE_MEDIO } from '#shared/compras.ts';
import { cuantos, fechaLocalISO, formatearImporte } from '#shared/formato.ts';
import { agruparPor } from '#shared/tablas.ts';
import type { Base } from '../../db/conexion.ts';
import { ejecutar, filas, sql, transaccion, transaccionGrande } from '../../db/sql.ts';
import { salidaDeCaja } from '../caja/salidas.ts';
import { registrar } from '../nucleo/auditoria.ts';
import { type Campos, diaONada, estaVacio, idDe, listaDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';
import { siguienteNumero } from '../nucleo/numeros.ts';
import { darProveedorAlComprar } from './aQuienSeCompra.ts';
import { anotarEnCuenta } from './cuentas.ts';
import { importe, leerFacturaCompra } from './entrada.ts';
import { guardarFactura, leerRemito } from './factura.ts';
import { type CambioDeCompra, obtenerCompra, type ResumenCompra, resumenDeCompra } from './ficha.ts';
import { recordarImportacion } from './importacionCompras/analisis.ts';
import { actualizarPrecios, comprados, costosNuevos, ingresarRenglon } from './mercaderia.ts';
import { type Proveedor, proveedorElegido } from './proveedores.ts';
import { importeDeArticulo, type RenglonValido, totalDe, validarRenglones } from './renglones.ts';
import { antesDeContarlas } from './yaContadas.ts';

/**
 * Goods arrive, against an order or not. `datos` is {pedidoId, proveedorId, renglones, pagoCentavos, medio, vence,
 * remito, factura, fecha, notas, precios, importacion, yaContadas}, the last being since when somebody had found them
 * on the shelf.
 */
export function recibirCompra(db: Base, datos: Campos, autorId: number): CambioDeCompra {
  // The raw list is measured before it is checked, hence the array test. 100 lines still go
  // through `transaccion`, 101 through `transaccionGrande`.
  const esLarga = Array.isArray(datos.renglones) && datos.renglones.length > 100;
  return (esLarga ? transaccionGrande : transaccion)(db, () => {
    const recepcion = leerRecepcion(db, datos);
    const { pedido, proveedor, remito } = recepcion;
    const { id, numero } = guardarCompra(db, recepcion, autorId);

    const motivo = `Compra N.º ${numero}${remito ? ` (remito ${remito})` : ''}`;
    const llego = antesDeContarlas(datos.yaContadas);
    const porLaCompra = { compraId: id, motivo, autorId, llego };
    guardarRenglones(db, id, recepcion.renglones, (renglon) => ingresarRenglon(db, renglon, porLaCompra));
    // Lines at zero are left out, so that a cost typed for something that didn't arrive changes no
    // price.
    const renglones = llegados(recepcion.renglones);
    const precios = actualizarPrecios(db, renglones, recepcion.precios);
    const proveedorDado = proveedor && darProveedorAlComprar(db, proveedor.id, comprados(db, renglones));

    if (proveedor) {
      // The whole total is entered as debt even when it is paid at once, and `pagar` then enters
      // the payment with the opposite sign. A total of 10000 with 4000 paid gives +10000 and
      // -4000, which leaves 6000 owing.
      const deuda = { importeCentavos: recepcion.totalCentavos, compraId: id, detalle: motivo };
      anotarEnCuenta(db, proveedor.id, { tipo: 'compra', ...deuda }, autorId);
    }
    const cajaMovimientoId = pagar(db, { id, numero }, recepcion, autorId);
    if (proveedor) recordarImportacion(db, proveedor.id, datos.importacion);

    // By now the row says 'recibida' whether or not it began as an order, so `eraPedido` keeps the
    // difference.
    const cambioId = registrar(db, {
      usuarioId: autorId,
      accion: 'crear',
      entidad: 'compra',
      entidadId: id,
      descripcion: describir(numero, recepcion, precios.preciosDeVenta),
      antes: {
        compraId: id,
        precios: precios.antes,
        eraPedido: pedido !== null,
        cajaMovimientoId,
        proveedorDado,
      },
      despues: { precios: precios.despues },
    });
    return { compra: obtenerCompra(db, id), cambioId };
  });
}

// --- What the request says -----------------------------------------------------------------------

interface Recepcion {
  pedido: ResumenCompra | null;
  proveedor: Proveedor | null;
  /** With those of the order that didn't arrive, at zero. */
  renglones: RenglonValido[];
  totalCentavos: number;
  /**
   * At most the total, and less than it only when there is a supplier to owe the rest to.
   */
  pagoCentavos: number;
  medio: MedioProveedor;
  /**
   * Kept only when part of the total stays unpaid.
   */
  vence: string | null;
  remito: string | null;
  factura: FacturaCompra;
  dia: string | null;
  notas: string | null;
  /** The new sale prices, by product. */
  precios: Map<number, number>;
}

const llegados = (renglones: readonly RenglonValido[]) => renglones.filter((r) => r.cantidad > 0);

function leerRecepcion(db: Base, datos: Campos): Recepcion {
  const pedido = estaVacio(datos.pedidoId) ? null : pedidoAbierto(db, idDe(datos.pedidoId));
  // A missing `proveedorId` takes the supplier of the order. A null one is passed on as it is, not
  // replaced by the order's.
  const proveedor = proveedorElegido(
    db,
    datos.proveedorId === undefined ? pedido?.proveedorId : datos.proveedorId,
  );
  const renglones = validarRenglones(db, datos.renglones, { admiteCero: pedido !== null });
  // With an order, lines may be at zero, so a list that isn't empty can still bring nothing.
  if (llegados(renglones).length === 0) {
    throw new ErrorUsuario(
      'No llegó nada: todas las cantidades están en cero.',
      'Si el pedido no va a llegar, cancelalo.',
    );
  }
  const totalCentavos = totalDe(renglones);
  const pagoCentavos = leerPago(datos.pagoCentavos, totalCentavos, proveedor);
  return {
    pedido,
    proveedor,
    renglones,
    totalCentavos,
    pagoCentavos,
    medio: esMedioProveedor(datos.medio) ? datos.medio : 'efectivo',
    vence: pagoCentavos < totalCentavos ? diaONada(datos.vence) : null,
    remito: leerRemito(datos.remito),
    factura: leerFacturaCompra(datos.factura),
    dia: diaONada(datos.fecha),
    notas: textoOpcional(datos.notas, 300),
    precios: leerPreciosNuevos(db, datos.precios, llegados(renglones)),
  };
}

/**
 * Stops an order from being received twice, which would enter its stock and its debt again.
 */
function pedidoAbierto(db: Base, id: number): ResumenCompra {
  const pedido = resumenDeCompra(db, id);
  if (pedido.estado === 'recibida') throw new ErrorUsuario('Ese pedido ya se recibió.');
  if (pedido.estado === 'anulada') throw new ErrorUsuario('Ese pedido está cancelado.');
  return pedido;
}

/**
 * With a total of 10000, a blank pays the 10000, 4000 needs a supplier whose account keeps the
 * other 6000, and 12000 is refused.
 */
function leerPago(valor: unknown, total: number, proveedor: Proveedor | null): number {
  const pago = estaVacio(valor) ? total : importe(valor, 'lo que pagás', { admiteCero: true });
  if (pago > total) {
    throw new ErrorUsuario(
      'Lo que pagás es más que el total de la compra.',
      'Si le pagás de más al proveedor, registralo como pago en su cuenta.',
    );
  }
  if (pago < total && !proveedor) {
    throw new ErrorUsuario(
      'Para dejar algo a pagar, elegí el proveedor.',
      'Así queda anotado cuánto le debés.',
    );
  }
  return pago;
}

/** Also of what is sold out of the goods that came: the unit of a pack, the kilo of a bag. */
function leerPreciosNuevos(
  db: Base,
  valor: unknown,
  renglones: readonly RenglonValido[],
): Map<number, number> {
  const cuales = new Set([...renglones.map((r) => r.productoId), ...costosNuevos(db, renglones).keys()]);
  const precios = new Map<number, number>();
  for (const { productoId, precioCentavos } of listaDe(valor)) {
    const id = idDe(productoId);
    // A price for any other product is ignored without an error. When a product comes twice, its
    // last price stays.
    if (cuales.has(id)) precios.set(id, importeDeArticulo(precioCentavos, 'el precio de venta nuevo'));
  }
  return precios;
}

// --- What is written -----------------------------------------------------------------------------

interface Numerada {
  id: number;
  numero: number;
}

/** An order keeps its number, who made it and when. */
function guardarCompra(db: Base, recepcion: Recepcion, autorId: number): Numerada {
  const { pedido, proveedor, dia } = recepcion;
  const ahora = new Date();
  const instante = ahora.toISOString();
  // Another day is stored at noon UTC, so that it still reads as that day in zones up to eleven
  // hours away: three hours behind UTC it is 09:00. Today, or no day at all, keeps the real time.
  const fecha = dia && dia !== fechaLocalISO(ahora) ? `${dia}T12:00:00.000Z` : instante;
  // Receiving an order uses up no new number.
  const numero = pedido?.numero ?? siguienteNumero(db, 'compras');
  const { id } =
    pedido ??
    ejecutar(
      db,
      sql`INSERT INTO compras (numero, fecha, usuario_id, creado) VALUES (${numero}, ${fecha}, ${autorId}, ${instante})`,
    );
  // Completes the order's row and the one just inserted alike. Without new notes the earlier ones
  // stay, while the supplier is overwritten even with null.
  ejecutar(
    db,
    sql`UPDATE compras
        SET estado = 'recibida', recibida = ${instante}, fecha = ${fecha}, proveedor_id = ${proveedor?.id ?? null},
            total_centavos = ${recepcion.totalCentavos}, pagado_centavos = ${recepcion.pagoCentavos},
            vence = ${recepcion.vence}, notas = COALESCE(${recepcion.notas}, notas)
        WHERE id = ${id}`,
  );
  guardarFactura(db, id, recepcion.remito, recepcion.factura);
  return { id, numero };
}

/**
 * One row for each line that arrived, with the lot that `ingresar` made of it. The lines of a variant take the
 * order's rows of that variant in turn; the rows that nothing arrived for stay, at zero.
 */
function guardarRenglones(
  db: Base,
  compraId: number,
  renglones: readonly RenglonValido[],
  ingresar: (renglon: RenglonValido) => number | null,
): void {
  // Ordered rows that the request doesn't mention end at zero this way too. A new purchase has no
  // rows yet, so nothing changes for it.
  ejecutar(
    db,
    sql`UPDATE compra_items SET cantidad = 0, vencimiento = NULL, lote_id = NULL WHERE compra_id = ${compraId}`,
  );
  // With rows 40 and 41 of one variant, lines of 5 and 3 put 5 in row 40 and 3 in row 41. A third
  // line finds none left and gets a new row.
  const libres = agruparPor(
    filas<{ id: number; varianteId: number }>(
      db,
      sql`SELECT id, variante_id AS varianteId FROM compra_items WHERE compra_id = ${compraId} ORDER BY id`,
    ),
    (item) => item.varianteId,
  );
  for (const r of renglones) {
    // A line at zero uses up its row too. Skipping it before this `shift` would hand its row to
    // the next line of the same variant.
    const item = libres.get(r.varianteId)?.shift();
    if (r.cantidad === 0) continue;
    // `ingresar` runs while the statement is being built, so the goods go in before the row that
    // keeps their lot. A known id conflicts and updates just the listed columns, so the name stays
    // as ordered. `costoActual` was read before `actualizarPrecios` runs, and so is the cost from
    // before this purchase.
    ejecutar(
      db,
      sql`INSERT INTO compra_items (id, compra_id, variante_id, producto_id, nombre, cantidad, costo_centavos,
                                    costo_anterior_centavos, vencimiento, lote_id)
          VALUES (${item?.id ?? null}, ${compraId}, ${r.varianteId}, ${r.productoId}, ${r.nombre}, ${r.cantidad},
                  ${r.costoCentavos}, ${r.costoActual}, ${r.vencimiento}, ${ingresar(r)})
          ON CONFLICT (id) DO UPDATE
          SET cantidad = excluded.cantidad, costo_centavos = excluded.costo_centavos,
              costo_anterior_centavos = excluded.costo_anterior_centavos, vencimiento = excluded.vencimiento,
              lote_id = excluded.lote_id`,
    );
  }
}

/** Gives the till's movement, when the money came out of the drawer. */
function pagar(db: Base, { id, numero }: Numerada, recepcion: Recepcion, autorId: number): number | null {
  const { proveedor, pagoCentavos, medio } = recepcion;
  if (pagoCentavos === 0) return null;
  const motivo = `Pago a ${proveedor?.nombre ?? 'proveedor'} (compra N.º ${numero})`;
  const cajaMovimientoId = medio === 'efectivo' ? salidaDeCaja(db, pagoCentavos, motivo, autorId) : null;
  // Without a supplier there is no account to enter it in, though cash has still left the till.
  if (proveedor) {
    const pago = { importeCentavos: -pagoCentavos, compraId: id, medio, cajaMovimientoId };
    anotarEnCuenta(
      db,
      proveedor.id,
      { tipo: 'pago', ...pago, detalle: `Pago de la compra N.º ${numero}` },
      autorId,
    );
  }
  return cajaMovimientoId;
}

function describir(numero: number, recepcion: Recepcion, preciosDeVenta: number): string {
  const { proveedor, totalCentavos } = recepcion;
  const deQuien = proveedor ? ` de ${proveedor.nombre}` : '';
  const precios = preciosDeVenta > 0 ? ` (cambió ${cuantos(preciosDeVenta, 'precio')} de venta)` : '';
  return `Recibió la compra N.º ${numero}${deQuien} por ${formatearImporte(totalCentavos)}, ${describirPago(recepcion)}${precios}`;
}

/**
 * Full payment is tested first, so a purchase that totals zero reads as paid and not as owing.
 */
function describirPago({ totalCentavos, pagoCentavos, medio }: Recepcion): string {
  if (pagoCentavos === totalCentavos) return `pagada en ${NOMBRE_MEDIO[medio]}`;
  if (pagoCentavos === 0) return 'a pagar';
  return `pagó ${formatearImporte(pagoCentavos)} y quedan ${formatearImporte(totalCentavos - pagoCentavos)} a pagar`;
}
