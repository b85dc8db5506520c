import { diferido } from '@/nucleo/componentes/diferido.tsx';

/** What the areas add to a sale's detail. */
export const SusFacturas = diferido(() => import('@/arca/facturas/SusFacturas.tsx'));
export const RemitosDeVenta = diferido(() => import('@/distribucion/obras/RemitosDeVenta.tsx'));
