/*
 * Shows the ways of paying as a radio group whose choice lives in the caller. Letters, arrows and
 * clicks all end in alElegir, and the new choice comes back as elegida. The buttons stay out of
 * the tab order and cancel the mouse press, so that using them doesn't take the focus away.
 */
import { UnstyledButton } from '@mantine/core';
import type { ReactNode } from 'react';
import type { MedioVenta } from '#shared/ventas.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { Tecla } from '@/nucleo/componentes/Boton.tsx';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import type { Forma } from '../formas.ts';
import clases from './Cobro.module.css';

interface Props {
  formas: readonly Forma[];
  elegida: MedioVenta | undefined;
  alElegir(medio: MedioVenta): void;
  /** Beside each name. */
  detalle?(medio: MedioVenta): ReactNode;
}

/** Chosen by its letter or with the arrows, while the focus stays on the amount. */
export function Formas({ formas, elegida, alElegir, detalle }: Props) {
  // Wraps round at both ends: with three forms, down from index 2 gives 3 % 3 = 0, and up from
  // index 0 gives -1, which at() reads as the last. Without a choice the arrows do nothing.
  const vecina = (paso: number) => () => {
    const forma =
      elegida && formas.at((formas.findIndex(({ medio }) => medio === elegida) + paso) % formas.length);
    if (forma) alElegir(forma.medio);
  };
  useAtajos({
    ArrowDown: vecina(1),
    ArrowUp: vecina(-1),
    ...Object.fromEntries(formas.map(({ medio, tecla }) => [tecla, () => alElegir(medio)])),
  });
  return (
    <div role="radiogroup" aria-label="Medio de pago" className={clases.formas}>
      {formas.map(({ medio, tecla }) => (
        <UnstyledButton
          key={medio}
          role="radio"
          aria-checked={medio === elegida}
          aria-keyshortcuts={tecla}
          tabIndex={-1}
          onMouseDown={(evento) => evento.preventDefault()}
          onClick={() => alElegir(medio)}
        >
          <Tecla>{tecla}</Tecla>
          <b>{nombreMedio(medio)}</b>
          <small className="cifra">{detalle?.(medio)}</small>
        </UnstyledButton>
      ))}
    </div>
  );
}
