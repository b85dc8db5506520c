import { Badge } from '@mantine/core';
import type { KeyboardEvent } from 'react';
import { leerMedida } from '#shared/formato.ts';
import { cuantoPide, type Unidad } from '#shared/productos.ts';

/** "3*" before an article, in every field that adds articles to a list: how many of it, as it was typed. */
export type Veces = string | undefined;

/** "1.000" are a thousand screws, and one kilo of nails. */
export const cuantasSon = (veces: Veces, unidad: Unidad): number | undefined =>
  veces === undefined ? undefined : cuantoPide(veces, unidad);

/** What is left to look for, once `poner` has had them. */
export function sacarVeces(escrito: string, poner: (veces: Veces) => void): string {
  const [, cifra = '', resto = ''] = /^([\d.,]+)\*(.*)$/.exec(escrito) ?? [];
  const veces = cifra.replace(/^0?[.,]/, '0,');
  if (!leerMedida(veces)) return escrito;
  poner(veces);
  return resto;
}

/** How that field shows them until the article comes, and lets go of them. */
export function conVeces(veces: Veces, poner: (veces: Veces) => void) {
  if (!veces) return undefined;
  return {
    placeholder: `¿${veces} de qué?`,
    rightSectionWidth: '5.5rem',
    rightSection: (
      <Badge variant="filled" size="lg" fz="md" role="status">
        × {veces}
      </Badge>
    ),
    onKeyDown(evento: KeyboardEvent<HTMLInputElement>) {
      if (evento.currentTarget.value !== '' || !['Escape', 'Backspace'].includes(evento.key)) return;
      evento.preventDefault();
      evento.stopPropagation();
      poner(undefined);
    },
  };
}
