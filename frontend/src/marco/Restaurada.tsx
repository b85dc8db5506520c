/*
 * Shows the notice of a restoration as a strip until it is closed by hand or a minute goes by;
 * without a notice it draws nothing.
 */
import { CloseButton, Group, Text } from '@mantine/core';
import { useEffect, useState } from 'react';
import { noticiaDeRestauracion } from '@/nucleo/api/restauracion.ts';
import { vaciarVisor } from '@/ventas/pantallaCliente/visor.ts';

/** Says why the window started afresh, also over the way in. */
export function Restaurada() {
  const [noticia, setNoticia] = useState(noticiaDeRestauracion);
  useEffect(() => {
    // Looks at the imported value and not at the state, so the effect depends on nothing that
    // changes and the minute is counted once, from the first draw.
    if (!noticiaDeRestauracion) return;
    vaciarVisor();
    const reloj = setTimeout(setNoticia, 60_000, null);
    return () => clearTimeout(reloj);
  }, []);
  if (!noticia) return null;
  return (
    <Group role="status" bg="indigo.7" c="white" p="0.375rem" gap="xs" justify="center" wrap="nowrap">
      <Text size="sm" fw={600}>
        {noticia}
      </Text>
      <CloseButton variant="transparent" c="white" aria-label="Entendido" onClick={() => setNoticia(null)} />
    </Group>
  );
}
