import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeRenglon } from '@/ventas/vender/cuentas/reglas.ts';

/** A garment on trial is sold as it left the stock, at today's price. */
export const RENGLON: ReglaDeRenglon = { detalle: 'Estaba a prueba', campo: 'pruebaItemId', entero: true };

/** The ids of those whose garments the sale charges. */
export const pruebasDe = ({ renglones }: Borrador) => [
  ...new Set(renglones.map(({ origen }) => (origen?.tipo === 'prueba' ? origen.papelId : undefined))),
];
