/*
 * Warns that another PC has recovered this shop, and lets the user claim the uploads back for this
 * one. Seccion mounts it while the server reports reemplazada, so it has no way to close itself
 * and goes away when a later answer clears that flag.
 */
import { Alert, Group, Text } from '@mantine/core';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';

/** Two PCs that both sell as this shop would never hear of each other's sales. */
export function Reemplazada() {
  // The question matters because agreeing stops the other PC's uploads.
  const retomar = useAccion((api) => api.post('/nube/copia/retomar'), {
    aviso: 'Las próximas copias las sube esta PC',
    pregunta: {
      titulo: '¿El comercio sigue en esta PC?',
      texto: 'La otra PC deja de subir copias. Hacelo sólo si ya no se vende en ella.',
      boton: 'Seguir en esta PC',
    },
  });
  return (
    <Alert color="red" role="note" flex="none" title="Otra PC recuperó este comercio">
      <Group justify="space-between">
        <Text size="sm" flex="1 1 20rem">
          Lo que se vende en esta no llega a la otra, y las copias en internet las sube ella. Si ya vendés en
          la otra, no uses más esta. Si el comercio sigue acá, decilo.
        </Text>
        <Boton tecla="F9" loading={retomar.ocupada} onClick={retomar.hacer}>
          Seguir en esta PC
        </Boton>
      </Group>
    </Alert>
  );
}
