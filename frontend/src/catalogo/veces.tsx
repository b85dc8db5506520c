import { Badge } from '@mantine/core';
import type { KeyboardEvent } from 'react';
import { formatearNumero, leerMedida } from '#shared/formato.ts';

/** "3*" before an article, in every field that adds articles to a list: how many of it. */
export type Veces = number | undefined;

/** What is left to look for, once `poner` has had them. */
export function sacarVeces(escrito: string, poner: (veces: Veces) => void): string {
  const [, cifra = '', resto = ''] = /^([\d.,]+)\*(.*)$/.exec(escrito) ?? [];
  const veces = leerMedida(cifra.replace(/^[.,]/, '0,'));
  if (!veces) return escrito;
  poner(veces);
  return resto;
}

/** How that field shows them until the article comes, and lets go of them. */
export function conVeces(veces: Veces, poner: (veces: Veces) => void) {
  if (!veces) return undefined;
  return {
    placeholder: `¿${formatearNumero(veces)} de qué?`,
    rightSectionWidth: '5.5rem',
    rightSection: (
      <Badge variant="filled" size="lg" fz="md" role="status">
        × {formatearNumero(veces)}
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
