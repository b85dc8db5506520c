import type { CajaConectada, EstadoPuesto } from '#servidor/red/terminal/tipos.ts';
import { refrescar } from '@/nucleo/api/consultas.ts';
import { celda, celdaGuardada } from '@/nucleo/celda.ts';

/** How this register stands with its main PC; null on any other PC. The till needs it from its first instant. */
export const puesto = celdaGuardada<EstadoPuesto | null>(
  'puesto',
  null,
  (leido): leido is EstadoPuesto => typeof leido === 'object' && leido !== null && 'conectado' in leido,
);

/** Whether the panel that tells all about it is open. */
export const detalleAbierto = celda(false);

/** Takes what the service has just said of its link. */
export function notarPuesto(respuesta: CajaConectada): void {
  const antes = puesto.leer();
  const ahora = respuesta.conectada ? respuesta : null;
  if (JSON.stringify(antes) === JSON.stringify(ahora)) return;
  puesto.poner(ahora);
  // The line came or went, a sale arrived, the main PC's data changed: any of it shows on some screen.
  refrescar();
}
