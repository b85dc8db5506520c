/*
 * Holds the wording of the account screens for two kinds of business and picks between them.
 * palabrasDe asks the session at each call, so components call it while drawing and not once on
 * import. PALABRAS gives both sets by name to code that already knows which one it wants.
 */
import { diceCuentaCorriente } from '@/nucleo/sesion/sesion.ts';

/** One ledger under two names: a corner shop's notebook, and a hardware store's current account. */

const FIADO = {
  base: '/fiado',
  titulo: 'Fiado',
  deudores: 'Te deben',
  deuda: 'Debe',
  total: 'Te deben en total',
  nadieDebe: 'Nadie te debe nada',
  comoEmpezar:
    'Para fiar, elegí el cliente al vender y cobrale con «Fiado». Si venís de la libreta de papel, agregá a cada uno y anotale lo que debe con «Ajustar».',
  sinMovimientos: 'Acá va a aparecer lo que le fíes y cada pago. Lo que ya debía, anotalo con «Ajustar».',
  motivoDeAjuste: 'Lo que debía en la libreta de papel',
  /** To the customer. */
  tuCuenta: 'tu cuenta',
};

/**
 * Taken from FIADO, so a key added there has to be added to CUENTA_CORRIENTE too or it won't
 * compile.
 */
export type Palabras = typeof FIADO;

const CUENTA_CORRIENTE: Palabras = {
  base: '/cuenta-corriente',
  titulo: 'Cuenta corriente',
  deudores: 'Con saldo',
  deuda: 'Saldo',
  total: 'Total a cobrar',
  nadieDebe: 'No hay saldos por cobrar',
  comoEmpezar:
    'Para vender a cuenta, elegí el cliente al vender y cobrale con «Cuenta corriente». Si ya tenés cuentas abiertas, agregá a cada cliente y cargale su saldo con «Ajustar».',
  sinMovimientos:
    'Acá van a aparecer sus compras a cuenta y sus pagos. El saldo que ya tenía, cargalo con «Ajustar».',
  motivoDeAjuste: 'Saldo inicial',
  tuCuenta: 'tu cuenta corriente',
};

export const PALABRAS = { fiado: FIADO, cuentaCorriente: CUENTA_CORRIENTE };

/** Away from the two screens. */
export const palabrasDe = () => (diceCuentaCorriente() ? CUENTA_CORRIENTE : FIADO);
