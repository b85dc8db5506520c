/*
 * Edits a person's permissions, one row for each module the business can grant. It keeps no state:
 * each choice goes up through `alCambiar` as a new object, copied from `valor` with one key
 * replaced, and comes back as the next `valor`.
 */
import { Group, SegmentedControl, Stack, Text, Title } from '@mantine/core';
import type { Nivel, Permisos } from '#shared/permisos.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { modulosOfrecidos } from './permisos.ts';

/**
 * 'nada' exists for the control only. Choosing it stores undefined under the module's key, and a
 * module without a value is shown as 'nada', so a missing permission and a refused one look the
 * same.
 */
const NIVELES: { value: Nivel; label: string }[] = [
  { value: 'nada', label: 'No' },
  { value: 'ver', label: 'Ver' },
  { value: 'editar', label: 'Editar' },
];

/** What isn't on show, as the permission of a feature that is switched off, stays as it was. */
export function CampoPermisos({ valor, alCambiar }: { valor: Permisos; alCambiar(valor: Permisos): void }) {
  const { funciones, decir } = useSesion();
  return (
    <Stack gap="xs">
      <Title order={3}>Qué puede hacer</Title>
      {modulosOfrecidos(funciones).map(({ id, nombre, ayuda }) => (
        <Group key={id} justify="space-between" wrap="nowrap">
          <div>
            <Text size="sm" fw={550}>
              {decir(nombre)}
            </Text>
            <Text size="xs" c="dimmed">
              {decir(ayuda)}
            </Text>
          </div>
          <SegmentedControl<Nivel>
            aria-label={decir(nombre)}
            flex="none"
            size="xs"
            color={valor[id] && 'indigo'}
            transitionDuration={0}
            data={NIVELES}
            value={valor[id] ?? 'nada'}
            onChange={(nivel) => alCambiar({ ...valor, [id]: nivel === 'nada' ? undefined : nivel })}
          />
        </Group>
      ))}
    </Stack>
  );
}
