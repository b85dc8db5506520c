import { Group, Text } from '@mantine/core';
import { IconAlertTriangle } from '@tabler/icons-react';
import { Boton } from '@/nucleo/componentes/Boton.tsx';

/** Over every screen while the data are damaged: what can still be read goes on working. */
export function FranjaDanos({ alVer }: { alVer(): void }) {
  return (
    <Group role="alert" bg="red.7" c="white" p="0.375rem" gap="xs" justify="center" wrap="nowrap">
      <IconAlertTriangle size="1.125rem" style={{ flex: 'none' }} aria-hidden />
      <Text size="sm" fw={600}>
        Hay datos dañados en esta PC y algunas cosas no van a andar. Volvé a una copia de seguridad.
      </Text>
      <Boton size="compact-sm" flex="none" tecla="Alt+S" onClick={alVer}>
        Ver las copias
      </Boton>
    </Group>
  );
}
