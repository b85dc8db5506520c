import type { ReglaDeAnticipo } from '@/ventas/vender/cuentas/reglas.ts';

/** A voucher pays with all that it has, and keeps what is left. */
export const ANTICIPO: ReglaDeAnticipo = {};
