import type { Api } from '@/nucleo/api/cliente.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { formatearCuantos } from '@/nucleo/formato.ts';

/** The shop's data. With its VAT condition, the invoices that wait for the agency change too. */
export async function guardarComercio(api: Api, datos: object): Promise<void> {
  const { facturasConOtraLetra: cuantas = 0 } = await api.patch<{ facturasConOtraLetra?: number }>(
    '/comercio',
    datos,
  );
  if (cuantas === 0) return;
  avisar(`Cambió la letra de ${formatearCuantos(cuantas, 'factura')}`, {
    detalle: 'Todavía no salieron: ARCA las recibe como corresponde ahora.',
  });
}
