import type { ReactNode } from 'react';
import type { Medio, MedioVenta } from '#shared/ventas.ts';
import { mediosOfrecidos } from '@/caja/medios.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import type { Enviar } from '@/nucleo/componentes/Dialogo.tsx';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';
import { useBiciUsada } from '@/oficios/bicis/forma.tsx';
import { useCuotasPropias } from '@/oficios/cuotas/forma.tsx';
import { reintegroADeudor, reintegroEnCuenta, useFiar } from '@/ventas/fiar/forma.tsx';
import { reintegroAMano, useMercadoPago } from '@/ventas/mercadoPago/forma.tsx';
import { reintegroEnVale, useVale } from '@/ventas/vales/forma.tsx';
import type { Borrador, Pago } from './cuentas/borrador.ts';
import type { PagoEnCamino } from './cuentas/entrada.ts';
import type { Tarifas } from './cuentas/sumas.ts';

/**
 * The ways to pay that this person may offer in this shop: its own methods, and then those of the areas. Each of
 * these is a hook, so that it keeps its own state within the one dialog, and gives false where it isn't offered.
 */
export function useFormasDePago(cobro: Cobrando, tarifas: Tarifas): FormaDePago[] {
  // biome-ignore format: one area to a line
  const deLasAreas = [
    useFiar(cobro),
    useVale(cobro),
    useBiciUsada(cobro),
    useCuotasPropias(cobro),
  ];
  const conLaCuenta = useMercadoPago(cobro, tarifas);
  const propias = delComercio(tarifas).map((forma) =>
    forma.medio === cobro.pago.medio ? { ...forma, ...conLaCuenta } : forma,
  );
  return [...propias, ...deLasAreas].filter((forma) => forma !== false);
}

/**
 * The first is the one that an Enter takes. Money leaves the till only with the right to it, and what a customer still
 * owes is not paid out to them unasked.
 */
export function formasDeReintegro(venta: Borrador, tarifas: Tarifas, sesion: Sesion): FormaDeReintegro[] {
  const enCuenta = reintegroEnCuenta(venta, sesion);
  const deuda = enCuenta ? '' : reintegroADeudor(venta);
  const deLaCaja = (sesion.puede('ventas', 'editar') ? delComercio(tarifas) : []).map((forma) => ({
    ...forma,
    explicacion: `Sale de la caja, como ${nombreMedio(forma.medio)}.${reintegroAMano(forma.medio, tarifas)}${deuda}`,
  }));
  const otras = [reintegroEnVale(sesion), ...deLaCaja];
  const debe = (venta.cliente?.saldoCentavos ?? 0) > 0;
  return (debe ? [enCuenta, ...otras] : [...otras, enCuenta]).filter((forma) => forma !== false);
}

export interface Forma {
  medio: MedioVenta;
  tecla: string;
}

/** What it changes in the dialog while it is the chosen one. */
export interface FormaDePago extends Forma {
  /** What the amount's field is called. */
  importe?: string;
  /** In place of the amount's field. */
  campo?: ReactNode;
  /** Under the field. */
  nota?: ReactNode;
  /** In place of "Cobrar". */
  enviar?: Enviar;
}

export interface Cobrando {
  venta: Borrador;
  /** In the chosen way: all that is due, or the part that was typed. */
  pago: Pago;
  /** The one that was just refused, so that what was typed for it isn't lost. */
  anterior: Pago | undefined;
  /** The button that takes a payment: "Fiar", or "Fiar esta parte". */
  botonDe(verbo: string, pago: Pago): Enviar;
  /** For a way that paid by changing the sale itself: the dialog goes on to what is still due. */
  seguir(): void;
  /**
   * Closes the dialog to wait for a payment, which stays in the sale whatever happens to that afterwards. `porPedir` is
   * one that the customer is only now asked for.
   */
  esperar(pago: PagoEnCamino, porPedir?: Pago): void;
}

export interface FormaDeReintegro extends Forma {
  explicacion: string;
  /** In place of "Devolver". */
  boton?: string;
}

const TECLA_DE: Readonly<Record<Medio, string>> = {
  efectivo: 'E',
  debito: 'D',
  credito: 'C',
  transferencia: 'T',
  qr: 'Q',
  qr_otro: 'O',
};

const delComercio = (tarifas: Tarifas): Forma[] =>
  mediosOfrecidos(tarifas).map((medio) => ({ medio, tecla: TECLA_DE[medio] }));
