import { Group, Text } from '@mantine/core';
import type { ReactNode } from 'react';
import clases from './Ficha.module.css';

interface Props {
  cifra: string;
  color?: string;
  detalle: ReactNode;
  /** Buttons. */
  children: ReactNode;
}

/** Over the movements of an account or of the points: what they come to, and what can be done about it. */
export function Resumen({ cifra, color, detalle, children }: Props) {
  return (
    <Group justify="space-between" gap="xs">
      <div>
        <Text c={color} className={`cifra ${clases.cifra}`}>
          {cifra}
        </Text>
        <Text size="sm" c="dimmed">
          {detalle}
        </Text>
      </div>
      <Group gap="xs">{children}</Group>
    </Group>
  );
}
