/*
 * Turns stored states into the words that people read, and spreads a quote's overall discount over
 * its lines. The functions for quotes, layaways and vouchers take a state together with flags or a
 * balance, and the first condition that holds decides the word.
 */
import { repartir } from './ventas.ts';

/** What people call the states of quotes, layaways, vouchers and orders, on the screens and in the sheets. */

export const ESTADOS_ENCARGO = {
  pendiente: { nombre: 'pendiente', visible: 'Falta pedirlo' },
  pedido: { nombre: 'pedido al proveedor', visible: 'Pedido al proveedor' },
  llego: { nombre: 'llegó', visible: 'Llegó: avisar' },
  avisado: { nombre: 'cliente avisado', visible: 'Cliente avisado' },
  entregado: { nombre: 'entregado', visible: 'Entregado' },
  cancelado: { nombre: 'cancelado', visible: 'Cancelado' },
} as const;

export type EstadoEncargo = keyof typeof ESTADOS_ENCARGO;

const ESTADOS_PRESUPUESTO = { abierto: 'Abierto', vendido: 'Vendido', anulado: 'Anulado' } as const;

export type EstadoPresupuesto = keyof typeof ESTADOS_PRESUPUESTO;

/**
 * `vencido` wins over whatever `estado` says, even `vendido`, so the caller decides when it
 * applies.
 */
export function estadoDePresupuesto({ estado, vencido }: { estado: EstadoPresupuesto; vencido: boolean }) {
  return vencido ? 'Vencido' : ESTADOS_PRESUPUESTO[estado];
}

/** What a quote takes off each of its lines, with their part of what it takes off the whole. */
export function descuentosDelPresupuesto(
  items: readonly { descuentoCentavos: number; totalCentavos: number }[],
  descuentoCentavos: number,
): number[] {
  // The line totals are the weights, and the parts are matched back to the lines by position, so
  // both lists must keep one order.
  const partes = repartir(
    descuentoCentavos,
    items.map((item) => item.totalCentavos),
  );
  // A line with 500 off of its own and a part of 200 ends with 700.
  return items.map((item, i) => item.descuentoCentavos + (partes[i] ?? 0));
}

const ESTADOS_SENA = { apartada: 'Reservada', retirada: 'Retirada', cancelada: 'Cancelada' } as const;

export type EstadoSena = keyof typeof ESTADOS_SENA;

export function estadoDeSena({ estado, vencida }: { estado: EstadoSena; vencida: boolean }) {
  return vencida ? 'Vencida' : ESTADOS_SENA[estado];
}

export const TIPOS_VALE = { regalo: 'Tarjeta de regalo', cambio: 'Vale de cambio' } as const;

export type TipoVale = keyof typeof TIPOS_VALE;

/**
 * The order matters: a voided voucher reads "Anulado" even if it has also expired or still holds
 * money. One that is partly spent is still "Con saldo".
 */
export function estadoDeVale(vale: { activo: boolean; vencido: boolean; saldoCentavos: number }) {
  if (!vale.activo) return 'Anulado';
  if (vale.vencido) return 'Vencido';
  return vale.saldoCentavos > 0 ? 'Con saldo' : 'Usado';
}
