/*
 * Waits for the shop's heading and ticket settings, then previews the paper that `comoPapel`
 * builds from them, the same function that `Entregar` prints with.
 */
import { useMembrete } from '@/nucleo/comercio.ts';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { type Comprobante, comoPapel } from './Comprobante.tsx';

/** A receipt as `Entregar` will print it. */
export function VistaComprobante({ comprobante }: { comprobante: Comprobante }) {
  const consulta = useMembrete();
  return (
    <Cargado consulta={consulta}>
      {(membrete) => <VistaPrevia papel={comoPapel(membrete, comprobante)} aumento={1.25} />}
    </Cargado>
  );
}
