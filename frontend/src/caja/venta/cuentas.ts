import type { PagoDeVenta, Venta } from '#servidor/lib/ventas/ficha.ts';
import type { TipoBeneficio } from '#shared/frecuentes.ts';
import { sumarPor } from '#shared/tablas.ts';
import { nombrePago } from '@/nucleo/comercio.ts';

/** A sale's sums in the words that its ticket, its message and its detail all use. */

export interface Cuenta {
  titulo: string;
  centavos: number;
}

export const NOMBRE_BENEFICIO: Readonly<Record<TipoBeneficio, string>> = {
  puntos: 'Canje de puntos',
  cumpleanos: 'Descuento de cumpleaños',
  fijo: 'Descuento de cliente',
};

type Numerada = Pick<Venta, 'numero'> & Partial<Pick<Venta, 'provisoria'>>;

/** The number that a register's copy gave will be another sale's. */
export const nombrarVenta = ({ numero, provisoria }: Numerada) =>
  provisoria ? 'venta sin conexión' : `venta N.º ${numero}`;

export const tituloVenta = (venta: Numerada) => `V${nombrarVenta(venta).slice(1)}`;

/** What the customer is told while there is no main PC to invoice it. */
export const facturaDemorada = ({ provisoria, facturar, comprobantes }: Venta) =>
  provisoria &&
  (facturar || comprobantes.length > 0) &&
  'La factura se emite más tarde, cuando vuelva la conexión.';

/** What stands between the lines and the total; nothing where the lines add up to it by themselves. */
export function ajustesDe(
  venta: Pick<
    Venta,
    'promos' | 'beneficio' | `${'subtotal' | 'promo' | 'descuento' | 'recargo' | 'total'}Centavos`
  >,
): Cuenta[] {
  const { promos, promoCentavos, beneficio, descuentoCentavos, recargoCentavos, totalCentavos } = venta;
  const delBeneficio = Math.min(beneficio?.centavos ?? 0, descuentoCentavos);
  // Promotions that took off more than the sale was worth were capped together.
  const enteras = sumarPor(promos, (p) => p.descuentoCentavos) === promoCentavos;
  const ajustes = [
    ...(enteras
      ? promos.map((p) => ({
          titulo: p.veces > 1 ? `${p.nombre} (× ${p.veces})` : p.nombre,
          centavos: -p.descuentoCentavos,
        }))
      : [{ titulo: 'Promociones', centavos: -promoCentavos }]),
    ...(beneficio ? [{ titulo: NOMBRE_BENEFICIO[beneficio.tipo], centavos: -delBeneficio }] : []),
    { titulo: 'Descuento', centavos: delBeneficio - descuentoCentavos },
    { titulo: nombreDelRecargo(recargoCentavos, totalCentavos), centavos: recargoCentavos },
  ].filter((ajuste) => ajuste.centavos !== 0);
  return ajustes.length > 0 ? [{ titulo: 'Subtotal', centavos: venta.subtotalCentavos }, ...ajustes] : [];
}

/** Of a refund it is what was never paid. */
function nombreDelRecargo(recargoCentavos: number, totalCentavos: number): string {
  if (totalCentavos < 0) return 'Descuento que tuvo al pagar';
  return recargoCentavos > 0 ? 'Recargo por medio de pago' : 'Descuento por medio de pago';
}

export function totalDe({ totalCentavos }: Venta): Cuenta {
  return { titulo: totalCentavos < 0 ? 'A favor del cliente' : 'Total', centavos: Math.abs(totalCentavos) };
}

/** The vouchers that paid a part and keep the rest. One that paid twice is one. */
export function valesConSaldo({ pagos }: Pick<Venta, 'pagos'>) {
  const vales = pagos.flatMap(({ vale }) => (vale && vale.saldoCentavos > 0 ? [vale] : []));
  return vales.filter(({ codigo }, i) => vales.findIndex((otro) => otro.codigo === codigo) === i);
}

export const vueltoDe = ({ pagos }: Pick<Venta, 'pagos'>) => sumarPor(pagos, (p) => p.vueltoCentavos);

/** What the customer handed over and what they got back. */
export function pagosDe({ pagos }: Venta, nombrar: (pago: PagoDeVenta) => string = nombrePago): Cuenta[] {
  const vuelto = vueltoDe({ pagos });
  return [
    // An order without a deposit is handed over by a payment of nothing.
    ...pagos
      .filter((pago) => pago.cobradoCentavos !== 0)
      .map((pago) =>
        pago.cobradoCentavos < 0
          ? { titulo: comoVolvio(pago), centavos: -pago.cobradoCentavos }
          : { titulo: nombrar(pago), centavos: pago.cobradoCentavos + pago.vueltoCentavos },
      ),
    ...(vuelto > 0 ? [{ titulo: 'Vuelto', centavos: vuelto }] : []),
  ];
}

/** What was still owed for the goods isn't money that anybody gets. */
function comoVolvio(pago: PagoDeVenta): string {
  if (pago.aCuentaDe) return `Baja de la cuenta de ${pago.aCuentaDe}`;
  return pago.medio === 'plan' ? 'Baja de sus cuotas' : `Devuelto: ${nombrePago(pago)}`;
}
