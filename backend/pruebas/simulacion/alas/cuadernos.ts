/*
 * Plays customers who buy, take home part of a quote, have repairs paid by an insurer, bring
 * things back and pay their account, while a notebook in memory records the agreed price of each
 * unit. Every sale ends by writing its entry under the sale's id. The invariant then multiplies
 * those prices by the units still kept and sets the result against payments, debts and vouchers
 * read from the database. Since the notebook lives outside the database, it has to be put back
 * whenever the database is.
 */
import type { Base } from '#servidor/db/conexion.ts';
import { conjunto, dato, filas, lista, sql, transaccion } from '#servidor/db/sql.ts';
import { registrarPagoCliente } from '#servidor/lib/clientes/cuenta.ts';
import { guardarCliente } from '#servidor/lib/clientes/guardar.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { ordenParaCaja } from '#servidor/lib/oficios/ordenes/cobro.ts';
import { cambiarEstadoOrden } from '#servidor/lib/oficios/ordenes/estados.ts';
import { crearOrden } from '#servidor/lib/oficios/ordenes/guardar.ts';
import { guardarVehiculo } from '#servidor/lib/oficios/vehiculos.ts';
import { crearPresupuesto } from '#servidor/lib/ventas/presupuestos.ts';
import { MEDIOS } from '#shared/ventas.ts';
import { AUTOR, TODAS } from '../../catalogo.ts';
import { CAJERO, cuantoSale, DUENO, vender } from '../../ventas.ts';
import type { Ala, Tienda } from '../ala.ts';
import { CON_CUADERNO, ids, unaDeCada, variantes } from '../elegir.ts';

/**
 * People who write down what was agreed for each thing, and reckon by that alone: what they keep is what they paid, less
 * what they got back, plus what they owe, less what the shop owes them. Nothing of the till's arithmetic is used here.
 */

interface Compra {
  /** By its lines, for one of them, after everything that was taken off. */
  acordado: ReadonlyMap<number, number>;
  /** Who else pays for it, and how much. */
  seguro?: { clienteId: number; paga: number };
}

/** By the sale. Also those in which things only came back. */
type Cuaderno = Map<number, Compra>;

const cuadernos = new WeakMap<Base, Cuaderno>();

function cuadernoDe(db: Base): Cuaderno {
  const cuaderno = cuadernos.get(db) ?? new Map();
  cuadernos.set(db, cuaderno);
  return cuaderno;
}

const DESCUENTO = 12.5;
const ASEGURADORA = 'SEGUROS DEL SUR';

export const CUADERNOS: Ala = {
  recordarAfuera(db) {
    // A shallow copy is enough because an entry is set whole and never altered afterwards. The map
    // handed back becomes the live notebook, so later sales are written into it.
    const antes = new Map(cuadernoDe(db));
    return () => cuadernos.set(db, antes);
  },

  pasos: [
    { nombre: 'comprar y anotarlo', peso: 5, hacer: enUnaVez(comprar) },
    { nombre: 'llevar parte de un presupuesto', peso: 2, hacer: enUnaVez(llevarDeUnPresupuesto) },
    { nombre: 'arreglar algo por el seguro', peso: 2, hacer: enUnaVez(arreglarPorElSeguro) },
    { nombre: 'traer de vuelta cosas de varios tickets', peso: 7, hacer: enUnaVez(devolver) },
    { nombre: 'pagar lo anotado', peso: 2, hacer: pagar },
  ],

  invariantes: {
    'lo que cada uno se quedó, a lo acordado, es lo que pagó más lo que debe, y nadie debe más que eso':
      sinCerrar,
  },
};

/**
 * Customers, quotes, vehicles and orders made on the way to a sale disappear with it if the sale
 * is refused. The notebook has no rollback of its own, which is why each step writes to it last.
 */
function enUnaVez(hacer: (tienda: Tienda) => void) {
  return (tienda: Tienda) => transaccion(tienda.db, () => hacer(tienda));
}

interface Cosa {
  varianteId: number;
  cantidad: number;
  precioUnitarioCentavos: number;
  /**
   * For the whole line, not for each unit.
   */
  descuentoCentavos: number;
}

/**
 * Two units at 33331 with 1001 off the line cost 65661.
 */
const cuestan = (cosas: readonly Cosa[]) =>
  cosas.reduce((suma, c) => suma + c.precioUnitarioCentavos * c.cantidad - c.descuentoCentavos, 0);

/** At prices that nothing else has, so that no promotion is for them. */
const elegirCosas = ({ db, uno }: Tienda): Cosa[] =>
  Array.from({ length: uno([1, 2, 3]) }, () => ({
    varianteId: uno(variantes(db)),
    cantidad: uno([1, 2, 3, 4]),
    precioUnitarioCentavos: uno([33_331, 100_003, 777_773]),
    descuentoCentavos: uno([0, 0, 1001]),
  }));

/** Now and then with something that goes back for it. */
function comprar(tienda: Tienda): void {
  const { uno } = tienda;
  const clienteId = alguien(tienda);
  const cosas = elegirCosas(tienda);
  const suman = cuestan(cosas);
  const beneficio = uno([undefined, { tipo: 'fijo' }]);
  // The customer's percentage is worked out here by hand, as the till will receive it in centavos.
  // On 100003 it is 12500.375, rounded to 12500, and with the extra 999 the whole discount is
  // 13499.
  const rebaja = uno([0, 0, 999]) + (beneficio ? Math.round((suman * DESCUENTO) / 100) : 0);
  // Tickets with an insurer are left out here, since these lines go towards paying for something
  // else.
  const vuelven = unaDeCada(uno, 3) ? loQueVuelve(tienda, clienteId, false) : [];
  const entrada = { clienteId, beneficio, descuentoCentavos: rebaja, items: [...vuelven, ...cosas] };
  // The discount on the ticket is shared in proportion to what each line costs, then divided by
  // its units. Two units costing 65661 together, with 999 off, were agreed at 64662 / 2 = 32331
  // each. The sum can't be zero, as the lowest price is far above the largest line discount.
  anotar(
    tienda,
    entrada,
    cosas.map((cosa) => (cuestan([cosa]) * (1 - rebaja / suman)) / cosa.cantidad),
  );
}

function devolver(tienda: Tienda): void {
  const clienteId = alguien(tienda);
  // Nothing goes out, so there are no prices to note. The empty entry still matters: its id brings
  // the refund of this sale into the sums of the invariant.
  anotar(tienda, { clienteId, items: loQueVuelve(tienda, clienteId, true) }, []);
}

/** A cashier may take off its part of what the quote did, and no more. */
function llevarDeUnPresupuesto(tienda: Tienda): void {
  const { db, uno } = tienda;
  const clienteId = alguien(tienda);
  // The till tells the quote's lines apart by their articles.
  const cosas = [...new Map(elegirCosas(tienda).map((cosa) => [cosa.varianteId, cosa])).values()];
  const rebaja = uno([0, 10_000]);
  const { presupuesto } = crearPresupuesto(
    db,
    { clienteId, items: cosas, descuentoCentavos: rebaja },
    AUTOR,
    true,
  );
  const suman = cuestan(cosas);
  const lleva = cosas.slice(0, uno([1, 2, 3])).map((cosa) => {
    // The line's own discount plus its share of the quote's. With 10000 off a quote of 33331 and
    // 100003, the first line bears about 2499.8.
    const suRebaja = cosa.descuentoCentavos + (rebaja * cuestan([cosa])) / suman;
    const cantidad = uno([1, cosa.cantidad]);
    // Rounded down so that it never goes above the share of the units taken: one unit of four, out
    // of 2499.8, gives 624.
    const parte = Math.floor((suRebaja * cantidad) / cosa.cantidad);
    // The discount asked for is sometimes that of the whole line even though fewer units go. The
    // price noted stays the quote's in either case, so a sale that gave away too much could show
    // up in the invariant.
    return {
      acordado: cosa.precioUnitarioCentavos - suRebaja / cosa.cantidad,
      item: { ...cosa, cantidad, descuentoCentavos: uno([parte, parte, Math.floor(suRebaja)]) },
    };
  });
  // Sold with a cashier's permissions, for which `anotar` puts nothing on account.
  const entrada = { clienteId, presupuestoId: presupuesto.id, items: lleva.map((l) => l.item) };
  anotar(
    tienda,
    entrada,
    lleva.map((l) => l.acordado),
    CAJERO,
  );
}

/** Its customer pays the franchise, and the insurer the rest. */
function arreglarPorElSeguro(tienda: Tienda): void {
  const { db, uno } = tienda;
  const [clienteId, aseguradoraId] = [alguien(tienda), conNombre(db, ASEGURADORA)];
  // Built from the customer's id, so that customer 7 has ZZ007ZZ and a later repair finds the same
  // vehicle again.
  const patente = `ZZ${String(clienteId).padStart(3, '0')}ZZ`;
  const vehiculoId =
    dato<number>(db, sql`SELECT id FROM vehiculos WHERE patente = ${patente} AND activo = 1`) ??
    guardarVehiculo(db, null, { patente, clienteId }, AUTOR).id;
  const cosas = elegirCosas(tienda).map((cosa) => ({ ...cosa, descuentoCentavos: 0 }));
  const franquiciaCentavos = uno([10_000, 50_000]);
  const renglones = cosas.map((cosa) => ({ ...cosa, precioCentavos: cosa.precioUnitarioCentavos }));
  const siniestro = { aseguradoraId, franquiciaCentavos };
  const { id: ordenId } = crearOrden(db, { vehiculoId, renglones, siniestro }, AUTOR, TODAS);
  cambiarEstadoOrden(db, ordenId, { estado: 'terminada' }, AUTOR, TODAS);
  const { items } = ordenParaCaja(db, ordenId, AUTOR, TODAS);
  // The franchise comes off first. A repair of 100003 with a franchise of 10000 leaves 90003 to
  // the insurer; one of 33331 with 50000 leaves nothing, and the customer pays it all.
  const paga = Math.max(0, cuestan(cosas) - franquiciaCentavos);
  const franquicia = uno<Campos>([{ medio: 'qr' }, { medio: 'cuenta', refId: clienteId, superarTope: true }]);
  // A share of zero is dropped instead of being sent as an empty payment.
  const pagos = [
    { medio: 'cuenta', refId: aseguradoraId, importeCentavos: paga },
    { ...franquicia, importeCentavos: cuestan(cosas) - paga },
  ].filter((pago) => pago.importeCentavos > 0);
  const venta = vender(db, { clienteId, ordenId, items, pagos });
  // Prices are matched to the sale's lines by position, so the lines must come out of the order
  // and the till in the sequence in which they went in.
  cuadernoDe(db).set(venta.id, {
    acordado: new Map(venta.renglones.map((r, i) => [r.id, cosas[i]?.precioUnitarioCentavos ?? 0])),
    seguro: { clienteId: aseguradoraId, paga },
  });
}

function pagar({ db, uno }: Tienda): void {
  const id = uno(ids(db, sql`clientes WHERE ${CON_CUADERNO}`));
  // A customer without a balance row counts as owing 0, and that amount is still offered to the
  // shop.
  const debe = dato<number>(db, sql`SELECT saldo_centavos FROM saldos WHERE cliente_id = ${id}`) ?? 0;
  // Half is rounded up: a debt of 5 pays 3.
  const importeCentavos = uno([debe, Math.ceil(debe / 2)]);
  registrarPagoCliente(db, TODAS, id, { medio: uno(['efectivo', 'qr']), importeCentavos }, AUTOR);
}

/** Sells it in some way, and writes down what was agreed for one of each thing that goes out. */
function anotar(
  { db, uno }: Tienda,
  entrada: Campos & { clienteId: number },
  acordado: readonly number[],
  permisos = DUENO,
): void {
  // More may come back than goes out, which makes the total negative. Nothing is paid then, and
  // `reintegro` says how the difference is returned.
  const total = Math.max(0, cuantoSale(db, entrada));
  // The other payment takes the remainder, so both add up exactly: of 5, 2 go on account and 3 are
  // paid now.
  const fiado = permisos === CAJERO ? 0 : uno([0, total, Math.floor(total / 2)]);
  const pagos = [
    { medio: 'cuenta', refId: entrada.clienteId, superarTope: true, importeCentavos: fiado },
    { medio: uno(['qr', 'debito']), importeCentavos: total - fiado },
  ].filter((pago) => pago.importeCentavos > 0);
  const reintegro = uno([null, { medio: 'efectivo' }, { medio: 'qr' }, { medio: 'cuenta' }]);
  const { id, renglones } = vender(db, { ...entrada, pagos, reintegro }, { permisos });
  // Lines that come back have negative quantities. Without them, the position of each remaining
  // line is also its position in `acordado`.
  const salen = renglones.filter((r) => r.cantidad > 0);
  cuadernoDe(db).set(id, { acordado: new Map(salen.map((r, i) => [r.id, acordado[i] ?? 0])) });
}

const alguien = ({ db, uno }: Tienda) => conNombre(db, uno(['VECINA MARTA', 'VECINO RAMÓN']));

function conNombre(db: Base, nombre: string): number {
  // Only an active customer is reused; if that one was switched off, another is made with the same
  // name. The percentage saved is the one that `comprar` reckons with.
  const [id] = ids(db, sql`clientes WHERE nombre = ${nombre} AND activo = 1`);
  const datos = { nombre, notas: 'Con cuaderno', descuentoPorcentaje: DESCUENTO };
  return id ?? guardarCliente(db, null, datos, AUTOR).id;
}

/** Of any of their tickets. What an insurer paid isn't exchanged for something else. */
function loQueVuelve({ db, uno }: Tienda, clienteId: number, delSeguro: boolean): Campos[] {
  const cuaderno = cuadernoDe(db);
  const suyas = loQueTienen(db).filter(
    (r) =>
      r.clienteId === clienteId &&
      r.queda > 0 &&
      (delSeguro || cuaderno.get(r.ventaId)?.seguro === undefined),
  );
  // The set drops a line drawn twice, so one sale doesn't bring back the same line in two places.
  const elegidas = new Set(Array.from({ length: uno([1, 2, 3, 4]) }, () => uno(suyas)));
  return [...elegidas].map(({ itemId, varianteId, queda }) => ({
    varianteId,
    devuelveItemId: itemId,
    cantidad: uno([1, queda]),
  }));
}

interface LoQueTiene {
  clienteId: number;
  ventaId: number;
  itemId: number;
  varianteId: number;
  cantidad: number;
  /**
   * Units not yet brought back: 4 bought, with lines of -1 and -2 against them, leave 1. Returns
   * in sales that are no longer closed don't count.
   */
  queda: number;
}

function loQueTienen(db: Base): LoQueTiene[] {
  return filas(
    db,
    sql`SELECT v.cliente_id AS clienteId, v.id AS ventaId, i.id AS itemId, i.variante_id AS varianteId, i.cantidad,
               i.cantidad + COALESCE((SELECT SUM(d.cantidad) FROM venta_items d JOIN ventas dv ON dv.id = d.venta_id
                                      WHERE d.devuelve_item_id = i.id AND dv.estado = 'cerrada'), 0) AS queda
        FROM ventas v JOIN venta_items i ON i.venta_id = v.id
        WHERE v.id IN ${conjunto([...cuadernoDe(db).keys()])} AND v.estado = 'cerrada' AND i.cantidad > 0`,
  );
}

/** What they wrote down, against the money and the papers that they have in hand. */
function sinCerrar(db: Base): unknown[] {
  const cuaderno = cuadernoDe(db);
  const tiene = new Map<number, number>();
  const sumar = (clienteId: number, centavos: number) =>
    tiene.set(clienteId, (tiene.get(clienteId) ?? 0) + centavos);
  // Value brought back by sale, needed to reduce what its insurer pays. A sale that isn't closed
  // gets no entry at all, unlike one from which nothing came back, which gets 0.
  const volvio = new Map<number, number>();
  for (const { clienteId, ventaId, itemId, cantidad, queda } of loQueTienen(db)) {
    const acordado = cuaderno.get(ventaId)?.acordado.get(itemId) ?? 0;
    sumar(clienteId, acordado * queda);
    volvio.set(ventaId, (volvio.get(ventaId) ?? 0) + acordado * (cantidad - queda));
  }
  // The loop above charged the whole repair to the customer; this moves the insurer's part over.
  // Returns reduce that part first: of two things at 100003 with a franchise of 10000, the insurer
  // owes 190006, and 90003 once one comes back, which leaves the customer at 10000.
  for (const [ventaId, { seguro }] of cuaderno) {
    const vuelto = volvio.get(ventaId);
    if (!seguro || vuelto === undefined) continue;
    const paga = Math.max(0, seguro.paga - vuelto);
    sumar(seguro.clienteId, paga);
    const clienteId = dato<number>(db, sql`SELECT cliente_id FROM ventas WHERE id = ${ventaId}`) ?? 0;
    sumar(clienteId, -paga);
  }

  const suyas = sql`SELECT id FROM ventas WHERE estado = 'cerrada' AND id IN ${conjunto([...cuaderno.keys()])}`;
  // Returns the accounts that don't add up. Somebody who keeps things worth 50000, paid 20000 and
  // owes 30000 passes; owing 30000 after paying 25000 doesn't, unless there are at least 5000
  // lines to excuse the difference.
  return filas<Cuenta>(
    db,
    sql`SELECT c.id, c.nombre,
          (SELECT TOTAL(p.importe_centavos + p.recargo_centavos) FROM venta_pagos p JOIN ventas v ON v.id = p.venta_id
           WHERE v.cliente_id = c.id AND v.id IN (${suyas}) AND p.medio IN (${lista(MEDIOS)}))
          + (SELECT TOTAL(importe_centavos) FROM cobros WHERE tipo = 'fiado' AND ref_id = c.id AND activo = 1) AS pago,
          (SELECT TOTAL(importe_centavos) FROM cuenta_movimientos
           WHERE cliente_id = c.id AND activo = 1 AND (venta_id IS NULL OR venta_id IN (${suyas}))) AS debe,
          (SELECT TOTAL(saldo_centavos) FROM vales JOIN ventas v ON v.id = venta_id
           WHERE v.cliente_id = c.id AND v.id IN (${suyas})) AS aFavor,
          (SELECT TOTAL(ABS(importe_centavos)) FROM cuenta_movimientos
           WHERE cliente_id = c.id
             AND IIF(activo, importe_centavos > 0 AND cobro_id IS NOT NULL, importe_centavos < 0)) AS deshecho,
          (SELECT COUNT(*) FROM ventas v JOIN venta_items i ON i.venta_id = v.id WHERE v.id IN (${suyas})) AS renglones
        FROM clientes c WHERE ${CON_CUADERNO}`,
  )
    .map((cuenta) => ({ ...cuenta, tiene: Math.round(tiene.get(cuenta.id) ?? 0) }))
    .filter(({ tiene, pago, debe, aFavor, deshecho, renglones }) => {
      // A centavo for each price that was rounded.
      if (Math.abs(tiene - (pago + debe - aFavor)) > renglones) return true;
      // A payment or a return may be undone after what it had paid for came back for cash, which is owed from then on.
      return debe > tiene + deshecho + renglones;
    });
}

interface Cuenta {
  id: number;
  nombre: string;
  pago: number;
  debe: number;
  /**
   * What is left on their vouchers, which the shop owes them and which is therefore subtracted.
   */
  aFavor: number;
  /** Payments and returns that were taken back. */
  deshecho: number;
  /**
   * Lines in all the notebook's closed sales, not just this customer's. It is the tolerance in
   * centavos.
   */
  renglones: number;
}
