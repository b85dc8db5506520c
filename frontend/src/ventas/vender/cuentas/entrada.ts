import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import {
  type Borrador,
  type Pago,
  type Renglon,
  reglaDelAnticipo,
  reglaDelRenglon,
  vuelve,
} from './borrador.ts';
import { A_CARGO_DEL_CLIENTE, EN_LA_VENTA } from './reglas.ts';
import {
  calcularPago,
  descuentoDe,
  precioDe,
  type Sumas,
  sumasDe,
  type Tarifas,
  tieneDescuentoPropio,
  tienePrecioPropio,
} from './sumas.ts';

/** The sale as the service takes it. */

/** How it ends: what is still due is paid, or what the shop owes goes back. Neither, when nothing is left. */
export interface Cierre {
  pago?: Pago;
  reintegro?: Pago['medio'];
}

/** Waits for a payment that somebody outside the shop has to confirm; undefined when it came to nothing. */
export type PagoEnCamino = () => Promise<Pago | undefined>;

export function entradaDe(b: Borrador, tarifas: Tarifas, { pago, reintegro }: Cierre): object {
  const sumas = sumasDe(b, tarifas);
  const recargos = sumas.recargoCentavos + (pago ? calcularPago(pago, tarifas).recargoCentavos : 0);
  const anticipos = sumas.anticipos
    .filter(({ anticipo, importeCentavos }) => importeCentavos > 0 || reglaDelAnticipo(anticipo).aunEnCero)
    .map(({ anticipo, importeCentavos }) => ({
      medio: anticipo.medio,
      importeCentavos,
      saldoMostradoCentavos: anticipo.saldoCentavos,
      refId: anticipo.refId,
      codigo: anticipo.codigo,
      ...reglaDelAnticipo(anticipo).campos,
    }));
  const pagos = [...b.pagos, ...(pago ? [pago] : [])].map((p) =>
    A_CARGO_DEL_CLIENTE.includes(p.medio) ? { ...p, refId: b.cliente?.id } : p,
  );
  const entrada = {
    items: sumas.renglones.map(itemDe),
    pagos: [...anticipos, ...pagos],
    totalMostradoCentavos: sumas.totalCentavos + recargos,
    // The service gives a voucher unless it is told another way.
    reintegro: reintegro && reintegro !== 'vale' ? { medio: reintegro } : undefined,
    clienteId: b.cliente?.id,
    cliente: b.nombre,
    listaId: b.listaId,
    descuentoCentavos: sumas.descuentoCentavos,
    vendedorId: b.vendedorId,
    notas: b.notas,
  };
  return Object.assign(entrada, ...EN_LA_VENTA.map((regla) => regla.entrada?.(b, sumas)));
}

function itemDe(renglon: Renglon) {
  const { varianteId, cantidad, precioCentavos, origen } = renglon;
  if (origen?.tipo === 'sinTicket') return { varianteId, cantidad, sinTicket: true };
  if (origen?.tipo === 'ticket') {
    const { itemId: devuelveItemId, perdida, sinEntregar } = origen;
    return { varianteId, cantidad, devuelveItemId, perdida, sinEntregar };
  }
  const { campo } = reglaDelRenglon(renglon);
  return {
    varianteId,
    cantidad,
    precioUnitarioCentavos: precioCentavos,
    descuentoCentavos: descuentoDe(renglon),
    ...(campo && { [campo]: origen?.itemId }),
  };
}

/** What the service will refuse to a seller who may not change prices, in words for whoever has to agree to it. */
export function paraAutorizar(b: Borrador, sumas: Sumas): string[] {
  const deLaVenta = sumas.descuentoCentavos - (sumas.beneficio?.centavos ?? 0);
  const listaAjena = ![null, b.cliente?.listaId].includes(b.listaId);
  return [
    ...sumas.renglones.flatMap((r) => [
      tienePrecioPropio(r) &&
        `${r.nombre} a ${formatearDinero(precioDe(r))} en vez de ${formatearDinero(r.listaCentavos)}`,
      tieneDescuentoPropio(r) && `Descuento de ${formatearDinero(descuentoDe(r))} en ${r.nombre}`,
    ]),
    deLaVenta > 0 && `Descuento de ${formatearDinero(deLaVenta)} en toda la venta`,
    listaAjena && 'Otra lista de precios',
  ].filter((motivo) => motivo !== false);
}

/** Whether that sale is this one, sent and never answered: by the same person, since then, with the same goods. */
export function esLaEnviada({ envio, renglones }: Borrador, venta: Venta): boolean {
  const enviado = renglones.map((r) => [r.varianteId, vuelve(r) ? -r.cantidad : r.cantidad]);
  const registrado = venta.renglones.map((r) => [r.varianteId, r.cantidad]);
  return (
    venta.usuario === envio?.usuario && venta.fecha >= envio.instante && `${enviado}` === `${registrado}`
  );
}
