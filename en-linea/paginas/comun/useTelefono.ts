import { createContext, use, useSyncExternalStore } from 'react';
import type { DelComercio, Telefono } from './telefono.ts';

export const DelTelefono = createContext<Telefono<DelComercio> | null>(null);

/** The page's link, and how it stands now. */
export function useTelefono() {
  const telefono = use(DelTelefono);
  if (!telefono) throw new Error('Esta página no tiene un vínculo');
  return { telefono, ...useSyncExternalStore(telefono.escuchar, () => telefono.estado) };
}

/** What was entered for this shop. On a phone that worked for another before, the same ids meant other people. */
export function useEnviosDelComercio() {
  const { envios, datos } = useTelefono();
  return envios.filter(({ comercio }) => comercio === datos?.comercio);
}
