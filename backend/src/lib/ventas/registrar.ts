/*
 * Turns a sale request into a stored sale inside one database transaction: prices the lines,
 * settles promotions, discount and benefit, matches the payments, writes the rows and then updates
 * what hangs on them, such as quotes, orders, points and invoices. A context built once, v, passes
 * through nearly all the steps and gathers in v.diferencias what an offline sale could not fulfil.
 * The row written by anotarVenta yields the id and customer that the later steps need. A refusal
 * is a thrown ErrorUsuario, which undoes the transaction, except where tolerar turns it into a
 * noted difference for an offline sale.
 */
import { nombrePersona, normalizarEspacios } from '#shared/formato.ts';
import { baseDelBeneficio } from '#shared/frecuentes.ts';
import type { Funcion } from '#shared/funciones.ts';
import { NOMBRE_DE_CLIENTE_MAXIMO } from '#shared/limites.ts';
import type { Permisos } from '#shared/permisos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { aplicarPromociones, type PromoAplicada, type TotalesVenta, totalBase } from '#shared/ventas.ts';
import type { Base } from '../../db/conexion.ts';
import { columna, dato, ejecutar, lista, sql, transaccion } from '../../db/sql.ts';
import { cajaParaVender } from '../caja/caja.ts';
import { mediosPago } from '../caja/medios.ts';
import { type Beneficio, puntosDeLaVenta, validarBeneficio } from '../clientes/frecuentes.ts';
import { type Campos, campos, centavosDe, idOpcional, listaDe, textoOpcional } from '../nucleo/entrada.ts';
import { ErrorUsuario, noEncontrado } from '../nucleo/errores.ts';
import { siguienteNumero } from '../nucleo/numeros.ts';
import { decir } from '../nucleo/rubro.ts';
import { anotarRenglones } from './anotar.ts';
import {
  type DiferenciaDeVenta,
  type OpcionesVenta,
  prepararVenta,
  SIN_DESCUENTOS,
  sinOtraLista,
  type VentaEnCurso,
} from './contexto.ts';
import { senasQueRetira, type VentaAnotada } from './especiales.ts';
import { obtenerVenta, type Venta } from './ficha.ts';
import { seguirOrdenesDevueltas } from './ordenesDevueltas.ts';
import { anotarPago, cobrar, controlarFranquicia, leerPagos, type Pago, sumaDe } from './pagos.ts';
import { marcarPresupuestoVendido } from './presupuestos.ts';
import { promocionesVigentes } from './promociones.ts';
import { calcularReintegro, leerFormaDeReintegro, reintegrar } from './reintegro.ts';
import { leerRenglones, type Renglon } from './renglones.ts';
import { retirarPrendas } from './senas.ts';
import type { Obra } from './vecinos.ts';

/**
 * Registers a sale: the only way in which one comes to be. Everything is priced and checked again on the shop's own
 * data, and either all of it is written or nothing, the till shift that it opened included.
 *
 * The order is fixed: what goes out and what it costs, how it is paid, the sale with its lines and payments, then
 * everybody whom it concerns. Those whose feature is off do nothing.
 */
export function registrarVenta(
  db: Base,
  entrada: Campos,
  usuarioId: number,
  permisos: Permisos,
  funciones: ReadonlySet<Funcion>,
  opciones: OpcionesVenta = {},
): Venta {
  // Something that isn't a list counts as an empty one, so malformed items get the same answer as
  // none.
  if (listaDe(entrada.items).length === 0) {
    throw new ErrorUsuario(
      'La venta está vacía.',
      'Pasá el lector por un {producto} o buscalo por el nombre.',
    );
  }
  const v = prepararVenta(db, entrada, usuarioId, permisos, funciones, opciones);
  const { vecinos } = v;
  // The list and the obra are checked before the transaction starts, as neither check writes
  // anything.
  controlarLista(v);
  const obra = leerObra(v);

  // The till, the number and the stock are all touched in here, so a refusal at any later step
  // takes them back as well. Work moved out of this callback would survive a refused sale.
  return transaccion(db, () => {
    // What goes out and what comes back, and what it costs.
    const renglones = leerRenglones(v);
    // No discount means 0, but an unreadable one gives NaN. It counts as 0 for the totals and is
    // refused further down, so that faults in the lines or payments are reported first.
    const descuento = centavosDe(entrada.descuentoCentavos ?? 0);
    const promos = promocionesGanadas(v, renglones);
    const { totales, beneficio } = calcularTotales(v, renglones, promos, descuento || 0);

    // How it is paid, or paid back.
    const medios = mediosPago(db, funciones);
    const indicados = leerPagos(v, medios);
    if (Number.isNaN(descuento)) throw new ErrorUsuario('Revisá el descuento.');
    const forma = leerFormaDeReintegro(v, totales.total, medios);
    const reintegro = calcularReintegro(v, totales.total, renglones);
    // When what comes back is worth more than what goes out, the total is negative and there is
    // nothing to collect; reintegrar pays that side out at the end.
    const aCobrar = Math.max(0, totales.total);
    const { pagos, recargos } = cobrar(v, aCobrar, indicados, medios);
    controlarFranquicia(v, aCobrar, indicados, renglones);

    // The sale itself.
    const venta = anotarVenta(v, totales, recargos + reintegro.descuentoCentavos, beneficio, indicados);
    const paraLaObra = anotarRenglones(v, venta, renglones, obra !== undefined);
    if (obra) vecinos.obras.crearObra(db, venta.id, obra, paraLaObra, usuarioId);
    else if (renglones.some((r) => r.sinEntregar)) vecinos.obras.actualizarObras(db, venta.id);
    anotarPromos(db, venta.id, promos);
    // Filled in before the payments are written, because anotarPago is handed this same object and
    // would otherwise see the empty map that anotarVenta left.
    venta.senas = senasQueRetira(db, renglones);
    for (const pago of pagos) anotarPago(v, venta, pago);

    // Everybody whom it concerns.
    if (venta.senas.size > 0) retirarPrendas(db, venta.id);
    if (v.presupuesto) marcarPresupuestoVendido(db, v.presupuesto.id, venta.id);
    if (v.pedido) vecinos.pedidos.marcarPedidoVendido(db, v.pedido.id, venta.id);
    // This step and the next two may add to v.diferencias through tolerar, so they must stay ahead
    // of the loop that stores the differences; one added after it would be lost.
    cobrarTurnos(v, venta);
    crearAbonos(v, venta);
    cobrarOrden(v, venta, renglones);
    seguirOrdenesDevueltas(db, venta.id);
    for (const diferencia of v.diferencias) anotarDiferencia(db, venta.id, diferencia);
    // Containers are kept per customer, so a sale without one skips them.
    if (funciones.has('envases') && venta.clienteId !== null) {
      vecinos.envases.envasesDeVenta(db, venta.id, venta.clienteId, usuarioId);
    }
    if (funciones.has('bicis')) vecinos.bicis.bicisDeVenta(db, venta.id, entrada.bicis);
    if (funciones.has('clientes_frecuentes')) sumarPuntos(v, venta, totales, renglones, beneficio, pagos);
    // Needs the sale's id and number, and the debts worked out by calcularReintegro before
    // anything was written.
    if (totales.total < 0) reintegrar(v, venta, reintegro, forma);
    facturar(v, venta, renglones);

    // Read back from the database, within the transaction, so the caller gets what was stored and
    // not what was asked for.
    return obtenerVenta(db, venta.id);
  });
}

/** Without the right to it, only the list that belongs to what is being charged, or to the customer. */
function controlarLista(v: VentaEnCurso): void {
  const { db, listaId, clienteId, presupuesto, pedido, opciones } = v;
  // An offline sale has already been charged with its list, so there is nothing left to refuse.
  if (listaId === null || v.puedeCambiarPrecios || opciones.sinConexion) return;
  // listaId can't be null here, so a missing quote or order, which gives undefined, never matches
  // by accident.
  if (listaId === presupuesto?.lista_id || listaId === pedido?.lista_id) return;
  // Either half is enough: the principal list is open to everybody, and the customer's own comes
  // with the customer. Without a customer the second half compares with NULL and finds nothing.
  const suya = dato(
    db,
    sql`SELECT 1 FROM listas_precio WHERE id = ${listaId} AND principal = 1
        UNION ALL SELECT 1 FROM clientes WHERE id = ${clienteId} AND lista_id = ${listaId}`,
  );
  if (suya === undefined) throw sinOtraLista();
}

/** The goods are delivered later and in parts, and leave the stock then. */
function leerObra({ vecinos, entrada, funciones }: VentaEnCurso): Obra | undefined {
  // With the feature off the request's obra is ignored, not refused, and the goods leave at once
  // as in any other sale.
  if (!entrada.obra || !funciones.has('presupuesto_obra')) return undefined;
  const obra = vecinos.obras.validarObra(entrada.obra);
  // Both marks belong to goods that come back, with or without a ticket, and these have no later
  // delivery to wait for.
  if (listaDe(entrada.items).some((i) => i.devuelveItemId || i.sinTicket)) {
    throw new ErrorUsuario('Un cambio no se puede entregar por partes.', 'Hacé el cambio aparte de la obra.');
  }
  return obra;
}

/**
 * Works on the prices already settled for the lines, not on the request's, so a promotion takes
 * off what was really going to be charged: with three units at 1000_00, a 2x1 applies once and
 * takes off 1000_00.
 */
function promocionesGanadas(v: VentaEnCurso, renglones: readonly Renglon[]): PromoAplicada[] {
  // Set when the sale must keep the total it was made with, which a promotion found now would
  // change.
  if (v.opciones.sinPromociones) return [];
  const lineas = renglones.map(({ variante, cantidad, precio, sinPromo }) => ({
    productoId: variante.productoId,
    cantidad,
    precioUnitario: precio,
    sinPromo,
  }));
  const vigentes = promocionesVigentes(
    v.db,
    v.funciones,
    lineas.map((l) => l.productoId),
  );
  return aplicarPromociones(lineas, vigentes);
}

/** The discount asked for includes that of a benefit, which is the customer's right; the rest is the seller's. */
function calcularTotales(
  v: VentaEnCurso,
  renglones: readonly Renglon[],
  promos: readonly PromoAplicada[],
  descuento: number,
): { totales: TotalesVenta; beneficio: Beneficio | undefined } {
  // The applied discount is compared, not the requested one: on a sale worth 0, a request for 500
  // takes nothing off and so needs no right.
  const totales = descontar(renglones, promos, descuento);
  const beneficio = beneficioDe(v, renglones, promos);
  const delBeneficio = beneficio?.centavos ?? 0;
  // The request has to carry at least the benefit's amount, or the benefit would be spent without
  // the customer getting it in full.
  if (delBeneficio > totales.descuento) {
    throw new ErrorUsuario(
      'El descuento del beneficio no coincide.',
      'Volvé a elegir el beneficio en el cobro.',
    );
  }
  // With a benefit of 50_00 and a discount of 80_00, the remaining 30_00 is the seller's own and
  // needs the right to change prices.
  if (totales.descuento > delBeneficio && !v.puedeCambiarPrecios) {
    throw new ErrorUsuario(SIN_DESCUENTOS, undefined, 403);
  }
  return { totales, beneficio };
}

/**
 * The line totals already have their own discounts inside, so only promotions and the general
 * discount come off here.
 */
function descontar(
  renglones: readonly Renglon[],
  promos: readonly PromoAplicada[],
  descuento: number,
): TotalesVenta {
  return totalBase(
    renglones.map((r) => ({ totalCentavos: r.total })),
    descuento,
    sumarPor(promos, (p) => p.descuentoCentavos),
  );
}

function beneficioDe(
  { db, entrada, clienteId, funciones }: VentaEnCurso,
  renglones: readonly Renglon[],
  promos: readonly PromoAplicada[],
): Beneficio | undefined {
  // With the feature off no benefit is recognised, so whatever discount was asked for counts
  // wholly as the seller's.
  if (!funciones.has('clientes_frecuentes')) return undefined;
  const elegido = campos(entrada.beneficio);
  const base = baseDelBeneficio(
    elegido.tipo,
    renglones.map((r) => ({ totalCentavos: r.total })),
    sumarPor(promos, (p) => p.descuentoCentavos),
  );
  // Lines priced by a quote are added up apart, so that validarBeneficio can tell them from those
  // at ordinary prices.
  const yaRebajado = sumarPor(renglones, (r) => (r.presupuestado ? r.total : 0));
  return validarBeneficio(db, clienteId, elegido, base, yaRebajado);
}

/**
 * Must run before anything that refers to the sale, as its id is born here. The till and the
 * number are taken at this point, once lines and payments have passed their checks.
 */
function anotarVenta(
  v: VentaEnCurso,
  totales: TotalesVenta,
  recargos: number,
  beneficio: Beneficio | undefined,
  indicados: readonly { medio: string; datos: Campos }[],
): VentaAnotada {
  const { db, entrada, usuarioId, funciones, opciones } = v;
  const fecha = opciones.fecha ?? new Date().toISOString();
  const cajaId = cajaParaVender(db, usuarioId);
  const numero = siguienteNumero(db, 'ventas');
  // A sale charged to an account or a plan belongs to somebody even if the request names no
  // customer: the reference of the first such payment is used.
  const aCuenta = indicados.find((p) => p.medio === 'cuenta' || p.medio === 'plan');
  const clienteId = v.clienteId ?? (aCuenta ? idOpcional(aCuenta.datos.refId) : null);
  // Looked up even when a name was typed, because it also proves that the customer exists; an
  // unknown id refuses the sale.
  const registrado = clienteId === null ? null : nombreCliente(db, clienteId);
  // The typed name wins over the registered one. ' ana  paz ' is stored as 'ANA PAZ'; a blank one
  // falls back to the customer's name, or to null without a customer.
  const cliente =
    nombrePersona(normalizarEspacios(entrada.cliente).slice(0, NOMBRE_DE_CLIENTE_MAXIMO)) || registrado;
  // Only a literal true asks for an invoice, and only with that feature on. The benefit is kept as
  // JSON, so the sale holds what was granted at the time.
  const { id } = ejecutar(
    db,
    sql`INSERT INTO ventas
          (numero, fecha, caja_id, usuario_id, estado, subtotal_centavos, promo_centavos, descuento_centavos,
           recargo_centavos, total_centavos, cliente, cliente_id, notas, facturar, lista_id, presupuesto_id,
           vendedor_id, mascota_id, pedido_id, beneficio, sin_conexion)
        VALUES
          (${numero}, ${fecha}, ${cajaId}, ${usuarioId}, 'cerrada', ${totales.subtotal}, ${totales.promo},
           ${totales.descuento}, ${recargos}, ${totales.total}, ${cliente}, ${clienteId},
           ${textoOpcional(entrada.notas, 300)},
           ${entrada.facturar === true && funciones.has('factura_electronica') ? 1 : 0}, ${v.listaId},
           ${v.presupuesto?.id ?? null}, ${otroVendedor(v)}, ${mascotaDe(v, clienteId)},
           ${v.pedido?.id ?? null}, ${beneficio ? JSON.stringify(beneficio) : null}, ${opciones.sinConexion ? 1 : 0})`,
  );
  // The map of deposits starts empty and is replaced by registrarVenta once the lines exist.
  return { id, numero, fecha, clienteId, cliente, senas: new Map() };
}

function nombreCliente(db: Base, id: number): string {
  const nombre = dato<string>(db, sql`SELECT nombre FROM clientes WHERE id = ${id}`);
  if (nombre === undefined) throw noEncontrado('ese cliente');
  return nombre;
}

/**
 * Null means that the user who registers the sale also made it. An unknown or inactive seller
 * gives null too, as this is not worth refusing a sale for.
 */
function otroVendedor({ db, entrada, usuarioId }: VentaEnCurso): number | null {
  const id = idOpcional(entrada.vendedorId);
  if (id === null || id === usuarioId) return null;
  return dato<number>(db, sql`SELECT id FROM usuarios WHERE id = ${id} AND activo = 1`) ?? null;
}

/** An appointment says itself whom it was for, and whoever else pays it has no part in that. Several may be for nobody alone. */
function mascotaDe({ db, entrada, turnoIds }: VentaEnCurso, clienteId: number | null): number | null {
  // DISTINCT lets two appointments of the same pet count as one; two pets leave the sale without
  // any.
  const deTurnos = columna<number>(
    db,
    sql`SELECT DISTINCT mascota_id FROM turnos WHERE id IN (${lista(turnoIds)}) AND mascota_id IS NOT NULL`,
  );
  if (deTurnos.length > 1) return null;
  // The pet of the appointment goes before the one in the request, which matters only if the
  // appointments name none.
  const id = deTurnos[0] ?? idOpcional(entrada.mascotaId);
  if (id === null || clienteId === null) return null;
  // The pet must be active and belong to this sale's customer. Otherwise the sale is stored
  // without it and nothing is refused.
  const suya = sql`SELECT id FROM mascotas WHERE id = ${id} AND cliente_id = ${clienteId} AND activo = 1`;
  return dato<number>(db, suya) ?? null;
}

/**
 * The name and amount are written out beside the promotion's id, so changing the promotion later
 * doesn't alter what this sale says.
 */
function anotarPromos(db: Base, ventaId: number, promos: readonly PromoAplicada[]): void {
  for (const { promocionId, nombre, veces, descuentoCentavos } of promos) {
    ejecutar(
      db,
      sql`INSERT INTO venta_promos (venta_id, promocion_id, nombre, veces, descuento_centavos)
          VALUES (${ventaId}, ${promocionId}, ${nombre}, ${veces}, ${descuentoCentavos})`,
    );
  }
}

/** A workshop charges the order instead. */
function cobrarTurnos(v: VentaEnCurso, { id }: VentaAnotada): void {
  if (!v.funciones.has('turnos_peluqueria')) return;
  // Each appointment is tolerated by itself: offline, one that fails is noted and the rest are
  // still marked as charged.
  for (const turnoId of v.turnoIds) {
    tolerar(v, 'Turno', () => {
      v.vecinos.turnos.marcarTurnoCobrado(v.db, turnoId, id);
      // The sale has room for one appointment and keeps the first that succeeds: with 4 and then
      // 7, it stays 4.
      ejecutar(v.db, sql`UPDATE ventas SET turno_id = COALESCE(turno_id, ${turnoId}) WHERE id = ${id}`);
    });
  }
}

/**
 * Called even with the feature off, which is passed on as seVenden, so the neighbour decides what
 * still applies.
 */
function crearAbonos(v: VentaEnCurso, { id, clienteId }: VentaAnotada): void {
  const seVenden = v.funciones.has('abonos_lavado');
  tolerar(v, 'Abono', () => v.vecinos.abonos.crearAbonosDeVenta(v.db, id, clienteId, seVenden));
}

function cobrarOrden(v: VentaEnCurso, { id }: VentaAnotada, renglones: readonly Renglon[]): void {
  const { ordenId } = v;
  if (ordenId === null) return;
  // All or nothing: a second subscription may be short of washes after the first gave its own.
  tolerar(v, 'Orden de trabajo', () =>
    transaccion(v.db, () => {
      // Lines that don't come from the order add nothing to the list, since an empty array
      // vanishes in flatMap. The check goes before the marking, and the error has to leave the
      // inner transaction before tolerar catches it; caught inside, the work would pass for done.
      v.vecinos.ordenes.controlarOrdenCompleta(
        v.db,
        ordenId,
        renglones.flatMap((r) => r.ordenItemId ?? []),
      );
      v.vecinos.ordenes.marcarOrdenCobrada(v.db, ordenId, id);
      ejecutar(v.db, sql`UPDATE ventas SET orden_id = ${ordenId} WHERE id = ${id}`);
    }),
  );
}

/** The customer of a sale made without connection has gone home: what fails now is noted for somebody to look at. */
function tolerar(v: VentaEnCurso, que: string, hacer: () => void): void {
  // Connected, the error goes on to the caller and undoes the whole sale.
  if (!v.opciones.sinConexion) {
    hacer();
    return;
  }
  try {
    hacer();
  } catch (error) {
    // Only refusals meant for the user are noted. Any other error is a breakdown and still undoes
    // the sale, offline or not.
    if (!(error instanceof ErrorUsuario)) throw error;
    // Nothing is stored yet: registrarVenta writes the list afterwards. What hacer wrote before
    // failing is not undone here, so a step with several writes needs its own transaction, as
    // cobrarOrden has.
    v.diferencias.push({ detalle: `${que}: ${decir(v.db, error.message)}`, importe: 0 });
  }
}

/** Once each, however often the register says it. */
export function anotarDiferencia(db: Base, ventaId: number, { detalle, importe }: DiferenciaDeVenta): void {
  // Cut before the query, so that the text stored and the text searched for are the same; a long
  // one compared uncut would never match and would be written again.
  const escrito = detalle.slice(0, 300);
  // A repeat is recognised by sale and text alone, so the same text with another amount isn't
  // added. Negative amounts are stored as 0.
  ejecutar(
    db,
    sql`INSERT INTO diferencias_sin_conexion (fecha, venta_id, detalle, importe_centavos)
        SELECT ${new Date().toISOString()}, ${ventaId}, ${escrito}, ${Math.max(0, importe)}
        WHERE NOT EXISTS (SELECT 1 FROM diferencias_sin_conexion
                          WHERE venta_id = ${ventaId} AND detalle = ${escrito})`,
  );
}

/** Customers earn on what they pay, not on what an insurer pays for them. */
function sumarPuntos(
  v: VentaEnCurso,
  { id: ventaId, numero, clienteId }: VentaAnotada,
  { total, promo, descuento }: TotalesVenta,
  renglones: readonly Renglon[],
  beneficio: Beneficio | undefined,
  pagos: readonly Pago[],
): void {
  // Undefined without an order and null when the order has no insurer; both lead to nothing being
  // taken off.
  const aseguradora =
    v.ordenId === null
      ? undefined
      : dato<number>(v.db, sql`SELECT aseguradora_id FROM ordenes_trabajo WHERE id = ${v.ordenId}`);
  const deLaAseguradora = aseguradora ? sumaDe(pagos, aseguradora) : 0;
  // The two amounts differ when goods come back. Taking 100_00, returning 30_00 and with 10_00
  // off, total is 60_00 but seLleva is 90_00, as it leaves returned lines out. Only total is held
  // at 0; seLleva may go below it.
  puntosDeLaVenta(
    v.db,
    {
      clienteId,
      ventaId,
      numero,
      total: Math.max(0, total - deLaAseguradora),
      seLleva: sumarPor(renglones, (r) => Math.max(0, r.total)) - promo - descuento - deLaAseguradora,
      canjes: beneficio?.tipo === 'puntos' ? beneficio.canjes : 0,
    },
    v.usuarioId,
  );
}

/** Credit notes for what came back of invoiced sales, and the sale's own invoice. */
function facturar(
  { db, vecinos, entrada, usuarioId, funciones }: VentaEnCurso,
  { id }: VentaAnotada,
  renglones: readonly Renglon[],
): void {
  if (!funciones.has('factura_electronica')) return;
  // Comes first because the number of credit notes helps decide whether an invoice is due.
  const notas = vecinos.facturacion.notasPorCambio(db, id, usuarioId);
  // An exchange against an invoiced sale gets an invoice for the new goods even if nobody asked. A
  // pure return has no line with a positive quantity and stops at the credit note.
  const corresponde = entrada.facturar === true || (notas > 0 && renglones.some((r) => r.cantidad > 0));
  // Even when asked for, no invoice is made if nothing of the sale can be invoiced.
  if (corresponde && vecinos.facturacion.totalFacturable(db, id) > 0) {
    vecinos.facturacion.crearFactura(db, id, entrada.receptor, usuarioId);
  }
}
