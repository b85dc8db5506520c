import type { ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  /** The sale is charged now and delivered in parts. */
  obra?: { nombre: string; direccion: string };
}

export const VENTA: ReglaDeVenta = { entrada: ({ obra }) => ({ obra }) };
