import { turnosDe } from '@/oficios/turnos/reglas.ts';
import type { ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface MascotaElegida {
  id: number;
  nombre: string;
}

export interface EnLaVenta {
  /** Whom the sale is for. */
  mascota?: MascotaElegida | null;
}

export interface EnElComprador {
  /** Their names, in a line. */
  susMascotas?: string;
  /** The only one they have. */
  suMascota?: MascotaElegida;
}

export const VENTA: ReglaDeVenta = {
  entrada: ({ mascota }) => (mascota ? { mascotaId: mascota.id } : {}),
  // An appointment says itself whom it was for.
  conCliente: (antes, cliente) => ({
    mascota: (turnosDe(antes).length === 0 && cliente?.suMascota) || null,
  }),
};
