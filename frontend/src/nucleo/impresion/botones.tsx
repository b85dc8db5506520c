import { IconBrandWhatsapp, IconFileTypePdf, IconPrinter } from '@tabler/icons-react';
import { Boton, type PropsBoton } from '@/nucleo/componentes/Boton.tsx';

/** The ways in which a paper leaves, each with the same key and the same word on every screen. */

export function BotonImprimir({ children = 'Imprimir', ...resto }: PropsBoton) {
  return (
    <Boton icono={IconPrinter} tecla="Ctrl+P" {...resto}>
      {children}
    </Boton>
  );
}

export function BotonPdf({ children = 'PDF', ...resto }: PropsBoton) {
  return (
    <Boton icono={IconFileTypePdf} tecla="Ctrl+G" {...resto}>
      {children}
    </Boton>
  );
}

export function BotonWhatsapp({ children = 'WhatsApp', ...resto }: PropsBoton) {
  return (
    <Boton icono={IconBrandWhatsapp} tecla="Alt+W" {...resto}>
      {children}
    </Boton>
  );
}
