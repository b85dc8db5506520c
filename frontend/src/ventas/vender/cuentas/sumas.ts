import type { ConfigCobroMp } from '#servidor/lib/enLinea/mercadoPago/ajuste.ts';
import { baseDelBeneficio } from '#shared/frecuentes.ts';
import { sumarPor } from '#shared/tablas.ts';
import {
  aplicarPromociones,
  calcularPagos,
  descuentoDelReintegro,
  entero,
  loQueVuelve,
  type MedioPago,
  type PlanCuotas,
  type Promocion,
  parteDelDescuento,
  totalBase,
  totalRenglon,
  type Vuelta,
} from '#shared/ventas.ts';
import { beneficioSobre } from '@/ventas/beneficios/reglas.ts';
import {
  type Borrador,
  type Pago,
  type Rebaja,
  type Renglon,
  type RenglonNuevo,
  reglaDelAnticipo,
  sigueLaLista,
  vuelve,
} from './borrador.ts';

/** What a sale comes to. The arithmetic is the service's own; this only feeds it in the same order. */

export interface Tarifas {
  medios: readonly MedioPago[];
  cuotas: readonly PlanCuotas[];
  /** In force when they were read: what is on show stays so until they are read again. */
  promociones: readonly Promocion[];
  mercadoPago?: ConfigCobroMp | null;
}

export type Sumas = ReturnType<typeof sumar>;

/**
 * What a quote took off something never adds up with a promotion, nor with what its customer gets in every sale: they
 * pay the better of the two.
 */
export function sumasDe(b: Borrador, tarifas: Tarifas): Sumas {
  let mejor = sumar(b, tarifas);
  for (const enSuLugar of ofertasEnLugarDelPresupuesto(b, tarifas)) {
    const otra = sumar({ ...b, renglones: mejor.renglones.map(enSuLugar) }, tarifas);
    if (ganado(otra) > ganado(mejor) && otra.totalCentavos < mejor.totalCentavos) mejor = otra;
  }
  return mejor;
}

const ganado = ({ promoCentavos, beneficio }: Sumas) => promoCentavos + (beneficio?.centavos ?? 0);

/** A promotion is for today's price; a benefit comes off the quoted one. */
function ofertasEnLugarDelPresupuesto(b: Borrador, { promociones }: Tarifas): ((r: Renglon) => Renglon)[] {
  if (!b.renglones.some(esComoSePresupuesto)) return [];
  return [
    ...promociones.map(({ productos }) => (r: Renglon) => {
      const entra = esComoSePresupuesto(r) && productos.some((p) => p.productoId === r.productoId);
      return entra ? { ...r, precioCentavos: undefined, rebaja: undefined } : r;
    }),
    (r) => (tieneElDescuentoAcordado(r) ? { ...r, rebaja: undefined } : r),
  ];
}

function sumar(b: Borrador, { promociones, medios, cuotas }: Tarifas) {
  const { renglones } = b;
  const lineas = renglones.map((r) => ({ totalCentavos: totalDelRenglon(r) }));
  const promos = aplicarPromociones(renglones.map(paraPromos), promociones);
  const ahorro = sumarPor(promos, (p) => p.descuentoCentavos);
  const yaRebajado = sumarPor(renglones.filter(tieneElDescuentoAcordado), totalDelRenglon);
  const beneficio = beneficioSobre(b, baseDelBeneficio(b.beneficio?.tipo, lineas, ahorro), yaRebajado);
  const delBeneficio = beneficio?.centavos ?? 0;
  const seLleva = lineas.filter((linea) => linea.totalCentavos > 0);
  const rebajable = totalBase(seLleva, delBeneficio, ahorro).total;
  const { subtotal, promo, descuento, total } = totalBase(
    lineas,
    delBeneficio + rebajar(b.rebaja, rebajable),
    ahorro,
  );

  const sinDevolver = descuentoDelReintegro(total, renglones.filter(vuelve).map(vueltaDe));
  const pagado = calcularPagos(Math.max(0, total), b.pagos, medios, cuotas);
  const anticipos = usarAnticipos(b, pagado.falta);
  const falta = pagado.falta - sumarPor(anticipos, (a) => a.importeCentavos);
  return {
    /** At the terms that they are charged under. */
    renglones,
    subtotalCentavos: subtotal,
    promos,
    promoCentavos: promo,
    beneficio,
    /** The benefit included. */
    descuentoCentavos: descuento,
    /** What a discount on the whole sale comes off. */
    rebajableCentavos: rebajable,
    /** Of a sale that the shop owes, the part that was never paid and doesn't go back. */
    recargoCentavos: pagado.recargos + sinDevolver,
    /** Without surcharges; negative when the shop owes it. */
    totalCentavos: total,
    pagos: pagado.pagos,
    anticipos,
    faltaCentavos: falta,
    /** Paid beyond the total, when something was taken out after paying a part. */
    sobraCentavos: Math.max(0, pagado.cubierto - Math.max(0, total)),
  };
}

export const precioDe = (r: RenglonNuevo) => r.precioCentavos ?? r.listaCentavos;

export const descuentoDe = (r: RenglonNuevo) =>
  rebajar(rebajaPara(r.cantidad, r.rebaja), totalRenglon(precioDe(r), r.cantidad));

/** A discount that was agreed for more than that is its part for these. */
export function rebajaPara(cantidad: number, rebaja: Rebaja | undefined): Rebaja | undefined {
  if (!rebaja || !('desde' in rebaja) || rebaja.desde === undefined) return rebaja;
  return { ...rebaja, centavos: parteDelDescuento(rebaja.centavos, rebaja.desde, cantidad) };
}

export function tienePrecioPropio(r: RenglonNuevo): boolean {
  const acordado = r.origen && 'precioCentavos' in r.origen ? r.origen.precioCentavos : undefined;
  return r.listaCentavos !== 0 && precioDe(r) !== r.listaCentavos && precioDe(r) !== acordado;
}

const esComoSePresupuesto = (r: RenglonNuevo) =>
  r.origen?.tipo === 'presupuesto' && !tienePrecioPropio(r) && !tieneDescuentoPropio(r);

export const tieneDescuentoPropio = (r: RenglonNuevo) => descuentoDe(r) > descuentoAcordado(r);

const tieneElDescuentoAcordado = (r: RenglonNuevo) => descuentoDe(r) > 0 && !tieneDescuentoPropio(r);

function descuentoAcordado({ origen, cantidad }: RenglonNuevo): number {
  const acordado = origen && 'descuento' in origen ? origen.descuento : undefined;
  return acordado ? parteDelDescuento(acordado.centavos, acordado.desde, cantidad) : 0;
}

export function totalDelRenglon(r: RenglonNuevo): number {
  if (vuelve(r)) return 0 - vueltaDe(r).valorCentavos;
  return totalRenglon(precioDe(r), r.cantidad, descuentoDe(r));
}

/** A sale that was put on hold by an earlier version knows only the price. */
export function vueltaDe({ porVolver, cantidad, listaCentavos }: RenglonNuevo): Vuelta {
  if (porVolver) return loQueVuelve(porVolver, cantidad);
  return { valorCentavos: totalRenglon(listaCentavos, cantidad), descuentoPagoCentavos: 0 };
}

/** What comes back with its ticket, and what it is worth, as `/ventas/deudas` takes it. undefined where nothing does. */
export function vueltasConTicket({ renglones }: Borrador) {
  const vueltas = renglones.filter((r) => r.origen?.tipo === 'ticket');
  const valores = vueltas.map(vueltaDe).map((v) => v.valorCentavos - v.descuentoPagoCentavos);
  return vueltas.length === 0
    ? undefined
    : {
        items: `${vueltas.map((r) => r.origen?.itemId)}`,
        valores: `${valores}`,
        importe: sumarPor(valores, (v) => v),
      };
}

function rebajar(rebaja: Rebaja | undefined, base: number): number {
  if (!rebaja) return 0;
  return Math.min(base, 'centavos' in rebaja ? rebaja.centavos : entero((base * rebaja.porcentaje) / 100));
}

function paraPromos(r: RenglonNuevo) {
  const sinPromo = !sigueLaLista(r) || precioDe(r) !== r.listaCentavos || descuentoDe(r) > 0;
  return { productoId: r.productoId, cantidad: r.cantidad, precioUnitario: precioDe(r), sinPromo };
}

function usarAnticipos(b: Borrador, falta: number) {
  let resto = falta;
  return b.anticipos.flatMap((anticipo) => {
    const { tieneLoSuyo, usable } = reglaDelAnticipo(anticipo);
    if (tieneLoSuyo?.(anticipo, b) === false) return [];
    const importeCentavos = Math.min(resto, usable ? usable(anticipo, b) : anticipo.saldoCentavos);
    resto -= importeCentavos;
    return [{ anticipo, importeCentavos }];
  });
}

/** What is left of the deposits whose paper this sale closes. Unlike a voucher's balance, it isn't kept. */
export function senaQueSobra(b: Borrador, { anticipos, totalCentavos }: Sumas): number {
  return sumarPor(anticipos, ({ anticipo, importeCentavos }) =>
    reglaDelAnticipo(anticipo).seCierra?.(anticipo, b, totalCentavos)
      ? anticipo.saldoCentavos - importeCentavos
      : 0,
  );
}

/** A payment with its surcharge and its change. */
export function calcularPago(pago: Pago, { medios, cuotas }: Tarifas) {
  const { totalFinal, recargos, vuelto } = calcularPagos(pago.importeCentavos, [pago], medios, cuotas);
  return { cobradoCentavos: totalFinal, recargoCentavos: recargos, vueltoCentavos: vuelto };
}

/** The payment that `entregado` makes: all that is due, with change, or the most that it covers with its surcharge. */
export function pagarCon(todo: Pago, entregado: number | null, tarifas: Tarifas): Pago {
  const cuesta = (importeCentavos: number) =>
    calcularPago({ ...todo, importeCentavos }, tarifas).cobradoCentavos;
  if (entregado === null) return todo;
  const debido = cuesta(todo.importeCentavos);
  if (entregado >= debido) return todo.medio === 'efectivo' ? { ...todo, recibidoCentavos: entregado } : todo;
  let importeCentavos = Math.ceil((entregado * todo.importeCentavos) / debido) + 1;
  while (cuesta(importeCentavos) > entregado) importeCentavos--;
  return { ...todo, importeCentavos };
}

/** The round sums that somebody is likely to pay that with. */
export function billetesPara(centavos: number): number[] {
  const redondos = [100_000, 200_000, 1_000_000, 2_000_000].map((de) => Math.ceil(centavos / de) * de);
  return [...new Set(redondos)].filter((suma) => suma > centavos).slice(-3);
}
