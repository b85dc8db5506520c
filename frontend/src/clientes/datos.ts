import type { Cliente } from '@servicio/clientes/ficha.ts';
import { cuantos, enMayuscula, fechaLocalISO, LOCALE } from '@shared/formato.ts';

/** The service counts them from 1. */
export const DIAS_DE_VISITA = ['Lun', 'Mar', 'Mié', 'Jue', 'Vie', 'Sáb'];

/** "N.º 1004 · 11 5555 1234" */
export const senasDe = ({ codigo, telefono }: Cliente) =>
  [codigo && `N.º ${codigo}`, telefono].filter(Boolean).join(' · ');

/** Names are kept in capitals, which in a message is shouting. Nobody can tell which word is the first name. */
export const nombreAmable = (nombre: string) =>
  nombre
    .toLocaleLowerCase(LOCALE)
    .replace(/\p{L}+/gu, (palabra) => (UNEN.has(palabra) ? palabra : enMayuscula(palabra)));

const UNEN = new Set(['de', 'del', 'y']);

/** In calendar days: "Hoy", "Ayer", "Hace 12 días", "Hace 3 meses". */
export function haceCuanto(instante: string, hoy = new Date()): string {
  const dias = (Date.parse(fechaLocalISO(hoy)) - Date.parse(fechaLocalISO(new Date(instante)))) / 86_400_000;
  if (dias <= 1) return dias === 1 ? 'Ayer' : 'Hoy';
  if (dias < 90) return `Hace ${dias} días`;
  return dias < 730
    ? `Hace ${Math.floor(dias / 30.4 + 0.05)} meses`
    : `Hace ${cuantos(Math.floor(dias / 365), 'año')}`;
}
