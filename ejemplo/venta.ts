/*
 * Makes up the sales of an example shop, from the basket to the payments. vender fills the basket,
 * draws method, customer, discount and seller, and has cotizar work out the total that pagar then
 * divides, before registrar stores it all. Prices are read from the database through leerPrecio,
 * and the random choices come from the shop's azar. Baskets, quotes, payments and registrar are
 * exported separately, so a sale of another kind can be put together from the same pieces.
 */
import { fila, sql } from '#servidor/db/sql.ts';
import type { Campos } from '#servidor/lib/nucleo/entrada.ts';
import { conPuesto } from '#servidor/lib/nucleo/peticion.ts';
import type { Usuario } from '#servidor/lib/nucleo/usuarios.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { promocionesVigentes } from '#servidor/lib/ventas/promociones.ts';
import { registrarVenta } from '#servidor/lib/ventas/registrar.ts';
import { redondear } from '#shared/formato.ts';
import { unidadDe } from '#shared/productos.ts';
import { aplicarPromociones, type Medio, totalBase, totalRenglon } from '#shared/ventas.ts';
import { elegirArticulo, quienPuede, type Tienda } from './tienda.ts';

/** What goes into a basket; the rest of a line's fields are those of a sale. */
export interface Item extends Campos {
  varianteId: number;
  cantidad: number;
  precioUnitarioCentavos?: number;
}

/** Somebody comes in, takes something and pays. */
export function vender(t: Tienda): void {
  const { azar, negocio, clientes } = t;
  const items = llenarCanasto(t, negocio.renglones);
  const medio = azar.segun(negocio.pagan);
  // A sale on account needs a customer to owe it, so it has one in every case. For the rest the
  // chance aims at about eight named sales a day: 8 / 110 is some 7 %, while a shop with 4 sales a
  // day would get 2 and is held at 0.6.
  const conNombre =
    negocio.aComercios || medio === 'cuenta' || azar.pasa(Math.min(0.6, 8 / negocio.ventasPorDia));
  const cliente = conNombre ? azar.elegir(clientes) : undefined;
  const rebaja = azar.pasa(0.02);
  // This is 5 % of the quote, rounded to a multiple of 1000 centavos: 1,250,000 gives 62.5,
  // rounded to 63, so 63,000. A quote under 10,000 centavos rounds down to no discount.
  const descuentoCentavos = rebaja ? Math.round(cotizar(t, items) / 20_000) * 1000 : 0;
  const quien = quienVende(t, medio, rebaja);
  // The basket is quoted a second time, now with the discount, so that the payments add up to the
  // reduced total.
  const pagos = pagar(t, cotizar(t, items, descuentoCentavos), medio, cliente?.id);
  // Only the first wing that has dondeSeVende is asked; without one, or without an answer from it,
  // the place is null.
  const puesto = t.alas.find((ala) => ala.dondeSeVende)?.dondeSeVende?.(t) ?? null;
  conPuesto(puesto, () => registrar(t, quien, { items, clienteId: cliente?.id, descuentoCentavos, pagos }));
}

/** Every sale of the example is charged here, with what each wing adds to it. */
export function registrar(t: Tienda, quien: Usuario, entrada: Campos): Venta {
  // Works on a shallow copy, so the fields added here do not show up in the caller's object. Each
  // wing sees what those before it added, and a later one wins when both set the same field.
  const completa = { ...entrada };
  for (const ala of t.alas) Object.assign(completa, ala.enLaVenta?.(t, completa));
  return registrarVenta(t.db, completa, quien.id, quien.permisos, t.funciones);
}

/** The owner is less at the counter than the rest. Not everybody may sell on credit or give a discount. */
function quienVende(t: Tienda, medio: Medio | 'cuenta', rebaja: boolean): Usuario {
  if (medio === 'cuenta') return quienPuede(t, t.funciones.has('fiado') ? 'fiado' : 'cuenta_corriente');
  if (rebaja) return quienPuede(t, 'ventas');
  // Staff are listed twice and the owner once: with four employees the owner is one entry in nine.
  return t.azar.elegir([t.dueno, ...t.empleados, ...t.empleados]);
}

/** About so many different articles. */
export function llenarCanasto(t: Tienda, renglones: number): Item[] {
  // Keyed by variant, so drawing the same one again replaces its quantity instead of adding a
  // second line. The loop draws at least once and goes on with a chance of 1 - 1 / renglones: 4.6
  // gives about 0.78, which averages 4.6 draws, slightly fewer lines when some repeat.
  const canasto = new Map<number, Item>();
  do {
    const { varianteId, lleva } = elegirArticulo(t);
    canasto.set(varianteId, { varianteId, cantidad: cuanto(t, varianteId, lleva) });
  } while (canasto.size < 40 && t.azar.pasa(1 - 1 / renglones));
  return [...canasto.values()];
}

function cuanto({ db, azar }: Tienda, varianteId: number, lleva: number): number {
  const unidad = unidadDe(leerPrecio(db, varianteId).unidad);
  // Squaring the draw favours small amounts. With lleva 2, a draw of 0.5 gives 0.15 + 2 × 0.25 =
  // 0.65 kg, and the 0.15 keeps a weight from being zero.
  if (unidad === 'kg') return redondear(0.15 + lleva * azar.numero() ** 2, 2);
  // A draw of exactly 0 would give 0 units, which || turns into 1.
  const entero = Math.ceil(lleva * azar.numero() ** 2) || 1;
  // Small things are sold by the ten.
  return entero > 20 ? Math.round(entero / 10) * 10 : entero;
}

/** What the till would say. */
export function cotizar({ db, funciones }: Tienda, items: readonly Item[], descuentoCentavos = 0): number {
  const renglones = items.map(({ varianteId, cantidad, precioUnitarioCentavos }) => {
    const { productoId, precio } = leerPrecio(db, varianteId);
    // A price set on the item beats the stored one, and if the two differ the line is marked
    // sinPromo. An item given the very same price as the stored one is not marked.
    const precioUnitario = precioUnitarioCentavos ?? precio;
    return { productoId, cantidad, precioUnitario, sinPromo: precioUnitario !== precio };
  });
  const promos = aplicarPromociones(renglones, promocionesVigentes(db, funciones));
  return totalBase(
    renglones.map((r) => ({ totalCentavos: totalRenglon(r.precioUnitario, r.cantidad) })),
    descuentoCentavos,
    promos.reduce((total, p) => total + p.descuentoCentavos, 0),
  ).total;
}

export function leerPrecio(
  db: Tienda['db'],
  varianteId: number,
): { productoId: number; precio: number; unidad: string } {
  // The variant's own price counts if it has one; a NULL there falls back to the product's. The
  // unit belongs to the product. An unknown id throws, so callers need not handle a missing row.
  const leido = fila<{ productoId: number; precio: number; unidad: string }>(
    db,
    sql`SELECT p.id AS productoId, COALESCE(v.precio_centavos, p.precio_centavos) AS precio, p.unidad
        FROM variantes v JOIN productos p ON p.id = v.producto_id WHERE v.id = ${varianteId}`,
  );
  if (!leido) throw new Error(`No existe la variante ${varianteId}`);
  return leido;
}

export function pagar(
  t: Tienda,
  total: number,
  medio: Medio | 'cuenta',
  clienteId: number | undefined,
): Campos[] {
  if (medio === 'efectivo')
    return [{ medio, importeCentavos: total, recibidoCentavos: conBilletes(t, total) }];
  // The debt is tied to the customer through refId, which is why vender picks one whenever the
  // method is cuenta.
  if (medio === 'cuenta') return [{ medio, importeCentavos: total, refId: clienteId, superarTope: true }];
  if (t.azar.pasa(0.04)) {
    // The second part is what remains, not another rounded half, so the two add up exactly: 101
    // splits into 51 and 50.
    const mitad = Math.round(total / 2);
    return [
      { medio: 'efectivo', importeCentavos: mitad },
      { medio, importeCentavos: total - mitad },
    ];
  }
  return [{ medio, importeCentavos: total }];
}

/** The exact amount, or what round banknotes make of it. */
function conBilletes({ azar }: Tienda, total: number): number {
  // A step of 1 leaves the total as it is, and it is listed twice to make that likelier. With
  // 200,000, a total of 1,234,500 centavos is paid with 1,400,000.
  const paso = azar.elegir([1, 1, 100_000, 200_000, 1_000_000, 2_000_000]);
  return Math.ceil(total / paso) * paso;
}

/** A payment that covers what it can, and cash for the rest. */
export function conParte(total: number, pago: Campos & { importeCentavos: number }): Campos[] {
  // A payment of 500 towards 300 is cut to 300, and the cash part of 0 is filtered out below. One
  // of 200 stays whole and leaves 100 in cash. A total of 0 gives an empty list.
  const importeCentavos = Math.min(total, pago.importeCentavos);
  const pagos = [
    { ...pago, importeCentavos },
    { medio: 'efectivo', importeCentavos: total - importeCentavos },
  ];
  return pagos.filter((p) => p.importeCentavos > 0);
}
