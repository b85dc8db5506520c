import type { Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeRenglon, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export const RENGLON: ReglaDeRenglon = { detalle: 'Del turno' };

export const VENTA: ReglaDeVenta = { entrada: (b) => ({ turnoId: turnoDe(b) }) };

/** The sale charges it for as long as it has its line. */
export const turnoDe = (b: Borrador) => b.renglones.find((r) => r.origen?.tipo === 'turno')?.origen?.itemId;
