import { Text, type TextProps } from '@mantine/core';
import type { ReactNode } from 'react';
import { formatearMoneda, type Moneda } from '#shared/formato.ts';
import clases from './Cifras.module.css';

export function Dinero({ centavos, moneda, ...resto }: { centavos: number; moneda?: Moneda } & TextProps) {
  return (
    <Text span inherit className="cifra" {...resto}>
      {formatearMoneda(centavos, moneda)}
    </Text>
  );
}

interface PropsCifra {
  titulo: string;
  children: ReactNode;
  detalle?: ReactNode;
  color?: string;
}

/** A figure that is read at a glance. */
export function Cifra({ titulo, children, detalle, color }: PropsCifra) {
  return (
    <div className={`tarjeta ${clases.cifra}`}>
      <Text size="sm" c="dimmed">
        {titulo}
      </Text>
      <Text component="div" c={color} className={`cifra ${clases.valor}`} data-valor>
        {children}
      </Text>
      {detalle && (
        <Text component="div" size="xs" c="dimmed">
          {detalle}
        </Text>
      )}
    </div>
  );
}

/**
 * A name and its value beside it; nothing when there is no value. A `Dinero` goes to the edge, where it stands under
 * the amounts that it adds up with.
 */
export function Dato({
  titulo,
  fuerte,
  children,
}: {
  titulo: ReactNode;
  fuerte?: boolean;
  children: ReactNode;
}) {
  if (children == null || children === '' || children === false) return null;
  return (
    <dl className={clases.dato} data-fuerte={fuerte || undefined}>
      <dt>{titulo}</dt>
      <dd>{children}</dd>
    </dl>
  );
}
