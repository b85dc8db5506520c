/*
 * Reads the letterhead settings through a query and, once they are there, lays the receipt out
 * with the same `comoPapel` that printing uses.
 */
import { useQuery } from '@tanstack/react-query';
import { Cargado } from '@/componentes/Estados.tsx';
import { VistaPrevia } from '@/componentes/VistaPrevia.tsx';
import { leerMembrete } from '@/venta/config.ts';
import { type Comprobante, comoPapel } from './Comprobante.tsx';

/** A receipt as `Entregar` will print it. */
export function VistaComprobante({
  comprobante,
  altoMaximo,
}: {
  comprobante: Comprobante;
  altoMaximo?: number;
}) {
  // The receipt isn't part of the key because only the settings are fetched: another receipt is
  // laid out from the same cached ones.
  const consulta = useQuery({ queryKey: ['membrete'], queryFn: leerMembrete });
  return (
    <Cargado consulta={consulta}>
      {(membrete) => (
        <VistaPrevia papel={comoPapel(membrete, comprobante)} aumento={1.25} altoMaximo={altoMaximo} />
      )}
    </Cargado>
  );
}
