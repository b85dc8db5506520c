/*
 * Draws the ways to pay as a group of radios, and binds their keys. The choice itself belongs to
 * the parent, which gets it through `alElegir`.
 */
import { UnstyledButton } from '@mantine/core';
import type { ReactNode } from 'react';
import { Tecla } from '@/componentes/Boton.tsx';
import { useAtajos } from '@/teclado/atajos.ts';
import { nombreMedio } from '@/venta/config.ts';
import { type Forma, TECLA_DE } from '../cuentas/formas.ts';
import clases from './Cobro.module.css';

interface Props {
  formas: readonly Forma[];
  elegida: Forma | undefined;
  alElegir(forma: Forma): void;
  /** Beside each name. */
  detalle?(forma: Forma): ReactNode;
}

/** Chosen by its letter or with the arrows, while the focus stays on the amount. */
export function Formas({ formas, elegida, alElegir, detalle }: Props) {
  const vecina = (paso: number) => () => {
    // Goes round at both ends, as `at` counts negatives from the back: of 4, up from the first
    // gives -1, the last. With nothing chosen the arrows do nothing.
    const forma = elegida && formas.at((formas.indexOf(elegida) + paso) % formas.length);
    if (forma) alElegir(forma);
  };
  // Only the letters of the ways on offer are bound.
  useAtajos({
    ArrowDown: vecina(1),
    ArrowUp: vecina(-1),
    ...Object.fromEntries(formas.map((forma) => [TECLA_DE[forma], () => alElegir(forma)])),
  });
  // A radio is out of the tab order and cancels the mouse press, which would otherwise take the
  // focus.
  return (
    <div role="radiogroup" aria-label="Medio de pago" className={clases.formas}>
      {formas.map((forma) => (
        <UnstyledButton
          key={forma}
          role="radio"
          aria-checked={forma === elegida}
          aria-keyshortcuts={TECLA_DE[forma]}
          tabIndex={-1}
          onMouseDown={(evento) => evento.preventDefault()}
          onClick={() => alElegir(forma)}
        >
          <Tecla>{TECLA_DE[forma]}</Tecla>
          <b>{nombreMedio(forma)}</b>
          <small className="cifra">{detalle?.(forma)}</small>
        </UnstyledButton>
      ))}
    </div>
  );
}
