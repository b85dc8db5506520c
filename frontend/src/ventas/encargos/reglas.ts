import type { ReglaDeAnticipo } from '@/ventas/vender/cuentas/reglas.ts';

/** An order is handed over by the payment that names it, also where it had no deposit. */
export const ANTICIPO: ReglaDeAnticipo = {
  aunEnCero: true,
  // A sale with nothing to charge has no payments.
  seCierra: (_anticipo, _venta, totalCentavos) => totalCentavos > 0,
};
