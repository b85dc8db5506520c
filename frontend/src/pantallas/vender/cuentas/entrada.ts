import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { type Borrador, type Pago, type Renglon, vuelve } from './borrador.ts';
import { calcularPago, descuentoDe, precioDe, type Sumas, sumasDe, type Tarifas } from './sumas.ts';

/** The sale as the service takes it. */

/** How it ends: what is still due is paid, or what the shop owes goes back. With neither, a voucher does. */
export interface Cierre {
  pago?: Pago;
  reintegro?: Pago['medio'];
}

export function entradaDe(b: Borrador, tarifas: Tarifas, { pago, reintegro }: Cierre) {
  const sumas = sumasDe(b, tarifas);
  const recargos = sumas.recargoCentavos + (pago ? calcularPago(pago, tarifas).recargoCentavos : 0);
  // An order is handed over by the payment that names it, also where it had no deposit.
  const anticipos = sumas.anticipos
    .filter(({ anticipo, importeCentavos }) => importeCentavos > 0 || anticipo.medio === 'sena_encargo')
    .map(({ anticipo: a, importeCentavos }) =>
      a.medio === 'vale'
        ? { medio: a.medio, importeCentavos, codigo: a.codigo }
        : { medio: a.medio, importeCentavos, refId: a.refId },
    );
  const pagos = [...b.pagos, ...(pago ? [pago] : [])].map((p) =>
    p.medio === 'cuenta' ? { ...p, refId: b.cliente?.id } : p,
  );
  return {
    items: b.renglones.map(itemDe),
    pagos: [...anticipos, ...pagos],
    totalMostradoCentavos: sumas.totalCentavos + recargos,
    reintegro: reintegro && { medio: reintegro },
    clienteId: b.cliente?.id,
    cliente: b.nombre,
    listaId: b.listaId,
    descuentoCentavos: sumas.descuentoCentavos,
    beneficio: sumas.beneficio,
    presupuestoId: presupuestoDe(b)?.id,
    vendedorId: b.vendedorId,
    notas: b.notas,
  };
}

function itemDe(renglon: Renglon) {
  const { varianteId, cantidad, precioCentavos, origen } = renglon;
  if (origen?.tipo === 'sinTicket') return { varianteId, cantidad, sinTicket: true };
  if (origen?.tipo === 'ticket')
    return { varianteId, cantidad, devuelveItemId: origen.itemId, perdida: origen.perdida };
  return {
    varianteId,
    cantidad,
    precioUnitarioCentavos: precioCentavos,
    descuentoCentavos: descuentoDe(renglon),
    senaItemId: origen?.tipo === 'sena' ? origen.itemId : undefined,
    pruebaItemId: origen?.tipo === 'prueba' ? origen.itemId : undefined,
  };
}

/** A quote counts as sold only while something of it is in the sale. */
export const presupuestoDe = (b: Borrador) =>
  b.renglones.some((r) => r.origen?.tipo === 'presupuesto') ? b.presupuesto : undefined;

/** What the service will refuse to a seller who may not change prices, in words for whoever has to agree to it. */
export function paraAutorizar(b: Borrador, sumas: Sumas): string[] {
  const deLaVenta = sumas.descuentoCentavos - (sumas.beneficio?.centavos ?? 0);
  const listaAjena = ![null, b.cliente?.listaId, presupuestoDe(b)?.listaId].includes(b.listaId);
  return [
    ...b.renglones.flatMap((r) => [
      tienePrecioPropio(r) &&
        `${r.nombre} a ${formatearDinero(precioDe(r))} en vez de ${formatearDinero(r.listaCentavos)}`,
      descuentoDe(r) > 0 && `Descuento de ${formatearDinero(descuentoDe(r))} en ${r.nombre}`,
    ]),
    deLaVenta > 0 && `Descuento de ${formatearDinero(deLaVenta)} en toda la venta`,
    listaAjena && 'Otra lista de precios',
  ].filter((motivo) => motivo !== false);
}

function tienePrecioPropio(r: Renglon): boolean {
  const acordado = r.origen?.tipo === 'presupuesto' ? r.origen.precioCentavos : undefined;
  return r.listaCentavos !== 0 && precioDe(r) !== r.listaCentavos && precioDe(r) !== acordado;
}

/** Whether that sale is this one, sent and never answered: by the same person, since then, with the same goods. */
export function esLaEnviada({ envio, renglones }: Borrador, venta: Venta): boolean {
  const enviado = renglones.map((r) => [r.varianteId, vuelve(r) ? -r.cantidad : r.cantidad]);
  const registrado = venta.renglones.map((r) => [r.varianteId, r.cantidad]);
  return (
    venta.usuario === envio?.usuario && venta.fecha >= envio.instante && `${enviado}` === `${registrado}`
  );
}
