/*
 * Looks each id up in `FUNCIONES` and draws its name as a badge, with the description as the
 * tooltip, under an optional title.
 */
import { Badge, Group, Stack, Text } from '@mantine/core';
import { FUNCIONES, type Funcion } from '#shared/funciones.ts';

interface Props {
  titulo?: string;
  /**
   * The ids double as React keys, so one may not appear twice.
   */
  funciones: readonly Funcion[];
  color?: string;
}

/** Features by their names alone; nothing when there is none. */
export function ListaDeFunciones({ titulo, funciones, color }: Props) {
  // Otherwise the title would stand over an empty list.
  if (funciones.length === 0) return null;
  return (
    <Stack gap="0.375rem">
      {titulo && (
        <Text size="sm" fw={600}>
          {titulo}
        </Text>
      )}
      <Group gap="0.25rem" role="list" aria-label={titulo}>
        {funciones.map((id) => (
          <Badge key={id} role="listitem" color={color} title={FUNCIONES[id].descripcion}>
            {FUNCIONES[id].nombre}
          </Badge>
        ))}
      </Group>
    </Stack>
  );
}
