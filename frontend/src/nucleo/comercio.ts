import type { configVentas, mediosDeCobro, membrete } from '#servidor/lib/ventas/configVentas.ts';
import { NOMBRE_MEDIO_CAJA } from '#shared/ventas.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { diceCuentaCorriente, puede } from '@/nucleo/sesion/sesion.ts';

export type ConfigVentas = ReturnType<typeof configVentas>;

/** What a receipt needs to know of the shop and of its printer. */
export type Membrete = ReturnType<typeof membrete>;

/** Payment methods, promotions, price lists and the ticket. Refused to whoever may not sell. */
export const useConfigVentas = () => useConsulta<ConfigVentas>('/ventas/config');

/** For what can do without them: undefined for whoever may not sell. */
export const useConfigSiVende = () =>
  useConsulta<ConfigVentas>(puede('ventas') ? '/ventas/config' : null).data;

/** What money is taken with, also for whoever collects without selling. */
export function useMedios() {
  const deVender = useConfigSiVende();
  const aparte = useConsulta<ReturnType<typeof mediosDeCobro>>(puede('ventas') ? null : '/ventas/medios');
  return deVender ?? aparte.data;
}

const MEMBRETE = '/ventas/membrete';
export const leerMembrete = () => api.get<Membrete>(MEMBRETE);
export const useMembrete = () => useConsulta<Membrete>(MEMBRETE);

/** "Débito"; the customer's account goes by the name that this business gives it. */
export function nombreMedio(medio: string): string {
  if (medio === 'cuenta' && diceCuentaCorriente()) return 'Cuenta corriente';
  return NOMBRE_MEDIO_CAJA[medio] ?? 'Otro medio';
}

interface Pago {
  medio: string;
  cuotas?: number | null;
  aCuentaDe?: string | null;
  vale?: { codigo: string } | null;
}

/** "Crédito en 3 cuotas". What an insurer owes is no debt of the customer who reads the ticket. */
export function nombrePago({ medio, cuotas, aCuentaDe, vale }: Pago): string {
  if (aCuentaDe) return `A la cuenta de ${aCuentaDe}`;
  if (vale) return `${nombreMedio(medio)} ${vale.codigo}`;
  return cuotas && cuotas > 1 ? `${nombreMedio(medio)} en ${cuotas} cuotas` : nombreMedio(medio);
}
