import type { ReglaDeRenglon } from '@/ventas/vender/cuentas/reglas.ts';

/** A garment on trial is sold as it left the stock, at today's price. */
export const RENGLON: ReglaDeRenglon = { detalle: 'Estaba a prueba', campo: 'pruebaItemId', entero: true };
