import { presupuestoDe } from '@/ventas/presupuestos/reglas.ts';
import type { ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  /** The sale is charged now and delivered in parts. */
  obra?: { nombre: string; direccion: string };
  /** It is the work of the quote, and no other sale's. */
  obraDelPresupuesto?: boolean;
}

export const VENTA: ReglaDeVenta = {
  entrada: ({ obra }) => ({ obra }),
  lazos: ({ obraDelPresupuesto }) =>
    obraDelPresupuesto
      ? [
          {
            nombre: 'La entrega por partes',
            tieneLoSuyo: (b) => presupuestoDe(b) !== undefined,
            sin: () => ({ obra: undefined, obraDelPresupuesto: undefined }),
          },
        ]
      : [],
};
