import { soloDigitos } from '#shared/formato.ts';
import { quienSeLlama } from '@/clientes/datos.ts';
import { insistir } from '@/nucleo/api/insistir.ts';
import type { Borrador } from '../cuentas/borrador.ts';
import type { Traido } from '../pasos.ts';

/**
 * Whether what is brought is for whoever the sale is for already: by the whole name, as its customer is found, or by the
 * telephone. A name that is only like theirs may be anybody's.
 */
export async function esDelComprador(
  { clienteId, cliente, telefono }: Traido['de'],
  { cliente: comprador }: Borrador,
): Promise<boolean> {
  if (!comprador) return false;
  if (clienteId) return clienteId === comprador.id;
  const finales = soloDigitos(telefono ?? '').slice(-8);
  if (finales.length === 8 && soloDigitos(comprador.telefono ?? '').endsWith(finales)) return true;
  return (await insistir(() => quienSeLlama(cliente)))?.id === comprador.id;
}
