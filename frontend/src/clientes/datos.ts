import type { Cliente } from '#servidor/lib/clientes/ficha.ts';

/** The service counts them from 1. */
export const DIAS_DE_VISITA = ['Lun', 'Mar', 'Mié', 'Jue', 'Vie', 'Sáb'];

/** "N.º 1004 · 11 5555 1234" */
export const senasDe = ({ codigo, telefono }: Cliente) =>
  [codigo && `N.º ${codigo}`, telefono].filter(Boolean).join(' · ');
