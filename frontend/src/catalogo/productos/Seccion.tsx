/*
 * Draws a titled block: a heading, a line that fills the spare width, the optional actions pushed
 * to the far end, and the content below.
 */
import { Divider, Group, Stack, Title } from '@mantine/core';
import type { ReactNode } from 'react';

/** One subject of a product's record or form. */
export function Seccion({
  titulo,
  acciones,
  children,
}: {
  titulo: string;
  acciones?: ReactNode;
  children?: ReactNode;
}) {
  return (
    <Stack component="section" gap="xs">
      <Group gap="xs">
        <Title order={3} fz="sm">
          {titulo}
        </Title>
        <Divider flex={1} color="var(--linea)" />
        {acciones}
      </Group>
      {children}
    </Stack>
  );
}
