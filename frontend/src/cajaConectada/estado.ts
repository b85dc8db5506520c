import { celda, celdaGuardada } from '@/celda.ts';

export interface EstadoPuesto {
  nombre: string;
  comercio: string;
  principal: string;
  conectado: boolean;
  pendientes: number;
  ultimaCopia: string | null;
  ultimoError: string | null;
  verificacion: string | null;
}

/** How this register stands with its main PC; null on any other PC. The till needs it from its first instant. */
export const puesto = celdaGuardada<EstadoPuesto | null>(
  'puesto',
  null,
  (leido): leido is EstadoPuesto => typeof leido === 'object' && leido !== null && 'conectado' in leido,
);

/** Whether the panel that tells all about it is open. */
export const detalleAbierto = celda(false);
