import { useAccion } from '@/nucleo/api/accion.ts';
import { BotonImprimir, BotonPdf } from './botones.tsx';
import { guardarPdf, imprimir, type Papel } from './papel.tsx';

/** Print and PDF for a paper that is no receipt, and knows nothing of the ticket printer. Off while there is none. */
export function SacarPapel({ papel, principal }: { papel: Papel | undefined; principal?: boolean }) {
  const enPdf = useAccion(async () => papel && guardarPdf(papel));
  const enPapel = useAccion(async () => papel && imprimir(papel));
  return (
    <>
      <BotonPdf disabled={!papel} loading={enPdf.ocupada} onClick={enPdf.hacer} />
      <BotonImprimir
        variant={principal ? 'filled' : 'default'}
        disabled={!papel}
        loading={enPapel.ocupada}
        onClick={enPapel.hacer}
      />
    </>
  );
}
