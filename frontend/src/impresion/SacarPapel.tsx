import { IconFileTypePdf, IconPrinter } from '@tabler/icons-react';
import { useAccion } from '@/api/accion.ts';
import { Boton } from '@/componentes/Boton.tsx';
import { guardarPdf, imprimir, type Papel } from './papel.tsx';

/** Print and PDF for a paper that is no receipt, and knows nothing of the ticket printer. Off while there is none. */
export function SacarPapel({ papel, principal }: { papel: Papel | undefined; principal?: boolean }) {
  const enPdf = useAccion(async () => papel && guardarPdf(papel));
  const enPapel = useAccion(async () => papel && imprimir(papel));
  return (
    <>
      <Boton
        icono={IconFileTypePdf}
        tecla="Ctrl+G"
        disabled={!papel}
        loading={enPdf.ocupada}
        onClick={enPdf.hacer}
      >
        PDF
      </Boton>
      <Boton
        variant={principal ? 'filled' : 'default'}
        icono={IconPrinter}
        tecla="Ctrl+P"
        disabled={!papel}
        loading={enPapel.ocupada}
        onClick={enPapel.hacer}
      >
        Imprimir
      </Boton>
    </>
  );
}
