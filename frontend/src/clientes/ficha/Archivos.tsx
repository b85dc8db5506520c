/*
 * Passes the customer's id to the shared attachments component, under 'cliente'.
 */
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { Adjuntos } from '@/archivos/adjuntos/Adjuntos.tsx';

export function Archivos({ cliente }: { cliente: Cliente }) {
  return <Adjuntos entidad="cliente" id={cliente.id} />;
}
