import type { Api } from '@/nucleo/api/cliente.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';

/** The shop's data. With its VAT condition, the invoices that wait for the agency change too: it says how many. */
export async function guardarComercio(api: Api, datos: object): Promise<string | undefined> {
  const { facturasConOtraLetra: cuantas = 0 } = await api.patch<{ facturasConOtraLetra?: number }>(
    '/comercio',
    datos,
  );
  return cuantas > 0
    ? `Cambió la letra de ${formatearCuantos(cuantas, 'factura')} que ARCA todavía no tiene.`
    : undefined;
}
