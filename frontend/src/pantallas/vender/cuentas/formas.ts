import { CON_CUENTA, CON_VALES } from '#shared/funciones.ts';
import { sumar } from '#shared/ventas.ts';
import type { Sesion } from '@/sesion/sesion.ts';
import { mediosOfrecidos } from '@/venta/medios.ts';
import type { Borrador, Pago } from './borrador.ts';
import type { Tarifas } from './sumas.ts';

/** The ways to pay, or to be paid back, that this person may offer in this shop. */

export type Forma = Pago['medio'] | 'vale';

export const TECLA_DE: Readonly<Record<Forma, string>> = {
  efectivo: 'E',
  debito: 'D',
  credito: 'C',
  transferencia: 'T',
  qr: 'Q',
  qr_otro: 'O',
  cuenta: 'F',
  vale: 'V',
};

type Derechos = Pick<Sesion, 'tiene' | 'puede'>;

export function formasDePago(tarifas: Tarifas, sesion: Derechos): Forma[] {
  const fia = sesion.tiene(...CON_CUENTA) && puedeFiar(sesion, 'ver');
  return [...mediosOfrecidos(tarifas.medios), ...(fia ? ['cuenta' as const] : []), ...valesDe(sesion)];
}

/** Anybody gives a voucher; money leaves the till only with the right to it. */
export function formasDeReintegro({ cliente }: Borrador, tarifas: Tarifas, sesion: Derechos): Forma[] {
  const devuelve = sesion.puede('ventas', 'editar');
  const acredita =
    cliente && sesion.tiene('cuenta_corriente') && (devuelve || sesion.puede('cuenta_corriente', 'editar'));
  return [
    ...valesDe(sesion),
    ...(devuelve ? mediosOfrecidos(tarifas.medios) : []),
    ...(acredita ? ['cuenta' as const] : []),
  ];
}

export const puedeFiar = ({ puede }: Derechos, nivel: 'ver' | 'editar') =>
  puede('fiado', nivel) || puede('cuenta_corriente', nivel);

/** By how much a payment on account takes the customer past their limit. */
export function sobreElTope({ cliente, pagos }: Borrador, importeCentavos: number): number {
  if (!cliente || cliente.topeCentavos === null) return 0;
  const yaFiado = sumar(pagos, (p) => (p.medio === 'cuenta' ? p.importeCentavos : 0));
  return Math.max(0, cliente.saldoCentavos + yaFiado + importeCentavos - cliente.topeCentavos);
}

const valesDe = ({ tiene }: Derechos): Forma[] => (tiene(...CON_VALES) ? ['vale'] : []);
