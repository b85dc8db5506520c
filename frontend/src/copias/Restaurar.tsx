/*
 * Asks for confirmation before the shop goes back to a chosen local copy, then sends the request
 * through restaurarDesdeAca together with the sentence that tells the outcome. EnEstaPc mounts it
 * with the opened row.
 */
import { List, Text } from '@mantine/core';
import type { Copia } from '#servidor/lib/copias/enEstaPc.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { restaurarDesdeAca } from '@/nucleo/api/restauracion.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Trabajando } from './Trabajando.tsx';
import { deCuando, MOTIVOS } from './textos.ts';

export function Restaurar({ copia, alCerrar }: { copia: Copia; alCerrar(): void }) {
  const { archivo, carpeta, fecha, motivo } = copia;
  // Names the copy of the previous state by the same MOTIVOS label the table shows, so the user
  // can find it there. For a copy made today at 09:05 it begins «El comercio volvió a la copia de
  // hoy a las 09:05».
  const noticia = `El comercio volvió a la copia ${deCuando(fecha)}. Lo que había quedó en la copia «${MOTIVOS['antes-de-restaurar']}».`;
  const restaurar = useAccion(
    (api) => restaurarDesdeAca(() => api.post('/copias/restaurar', { archivo, carpeta }), noticia),
    { enFormulario: true },
  );
  // Requests to close are ignored while the restore runs, so the warning not to turn off the PC
  // stays in view.
  return (
    <Dialogo
      titulo={`¿Volver a la copia ${deCuando(fecha)}?`}
      subtitulo={MOTIVOS[motivo]}
      ancho={34}
      alCerrar={() => !restaurar.ocupada && alCerrar()}
      enviar={{ texto: 'Restaurar', peligro: true, ...restaurar }}
    >
      <Text size="sm">
        Todo vuelve a estar como en ese momento: ventas, caja, stock, precios y cuentas.{' '}
        <b>Lo que se hizo después deja de estar</b>, y también la venta que esté empezada.
      </Text>
      <List size="sm" spacing="0.375rem">
        <List.Item>
          Las personas y sus PIN también vuelven atrás: vas a entrar con el PIN que tenías entonces.
        </List.Item>
        <List.Item>
          Las facturas emitidas desde entonces siguen valiendo en ARCA, aunque acá ya no las veas.
        </List.Item>
        <List.Item>Antes se guarda una copia de cómo está todo ahora, por si te arrepentís.</List.Item>
      </List>
      {restaurar.ocupada && <Trabajando>Restaurando la copia… No apagues la PC.</Trabajando>}
    </Dialogo>
  );
}
