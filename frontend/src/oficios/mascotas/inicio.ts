import type { ParaRevisar } from '#servidor/lib/reportes/paraRevisar.ts';
import { type Asunto, pendiente } from '@/nucleo/asunto.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';

// biome-ignore format: one to a line
export const asuntosDeMascotas = ({ mascotas }: ParaRevisar, { tiene }: Sesion): Asunto[] => [
  pendiente(tiene('recordatorios_sanitarios') && mascotas?.recordatorios, '/mascotas/dosis?solo=sinAvisar', 'dosis para avisar'),
  pendiente(tiene('aviso_recompra') && mascotas?.recompras, '/mascotas/alimento?solo=sinAvisar', 'bolsa de alimento que se termina', 'bolsas de alimento que se terminan'),
];
