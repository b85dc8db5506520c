import { Group, Loader, Text } from '@mantine/core';

/** For work of which nobody knows how much is left. */
export function Trabajando({ children }: { children: string }) {
  return (
    <Group role="status" gap="sm" wrap="nowrap">
      <Loader size="sm" flex="none" />
      <Text size="sm" fw={600}>
        {children}
      </Text>
    </Group>
  );
}
