import { Alert, Group, Stack, Text, ThemeIcon, Title } from '@mantine/core';
import { cuantos } from '@shared/formato.ts';
import { IconCheck } from '@tabler/icons-react';
import { Dialogo } from '@/componentes/Dialogo.tsx';
import { Entregar } from '@/impresion/Entregar.tsx';
import { VistaComprobante } from '@/impresion/VistaComprobante.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import { useConfigVentas } from '@/venta/config.ts';
import { pagosDe, tituloVenta, totalDe } from '@/venta/cuentas.ts';
import { mensajeDeVenta, ticketDe } from '@/venta/ticket.tsx';
import { Desglose } from './Desglose.tsx';
import type { Cerrable } from './mostrador/dialogo.ts';
import { cobrada, type Cobrada as Props } from './mostrador/estado.ts';
import clases from './Vender.module.css';

/** No dialog to close: the next scan takes its place. */
export function Cobrada(props: Props) {
  const { venta } = props;
  const { valeEmitido, puntosGanados, cliente } = venta;
  const imprimir = useConfigVentas().data?.ticket.imprimir;
  return (
    <section className={`tarjeta ${clases.cobrada}`} aria-label="Venta cobrada">
      <Stack gap="xs" align="center" m="auto" w="100%">
        <Group gap="xs" role="status">
          <ThemeIcon color="green" radius="xl" size="lg">
            <IconCheck aria-hidden />
          </ThemeIcon>
          <Title order={2}>{tituloVenta(venta)} registrada</Title>
        </Group>
        {puntosGanados > 0 && (
          <Text size="sm">
            {cliente} sumó {cuantos(puntosGanados, 'punto')}.
          </Text>
        )}
        <Desglose cuentas={[totalDe(venta), ...pagosDe(venta)]} className={clases.resumen} />
        {valeEmitido && (
          <Alert p="xs" ta="center">
            Su vale es el <b>{valeEmitido.codigo}</b>. Va en el ticket: dáselo al cliente.
          </Alert>
        )}
        {imprimir === 'preguntar' && <Text fw={600}>¿Lleva el ticket?</Text>}
        <Group gap="xs" justify="center">
          <EntregarTicket {...props} />
        </Group>
        <Text size="sm" c="dimmed" ta="center">
          Para la venta que sigue, pasá el lector o escribí.
        </Text>
      </Stack>
    </section>
  );
}

/** For the customer who asks for it when the next sale has started. */
export function UltimoTicket({ alCerrar }: Cerrable) {
  const ultima = cobrada.leer();
  if (!ultima) return null;
  return (
    <Dialogo
      titulo={tituloVenta(ultima.venta)}
      ancho={36}
      alCerrar={alCerrar}
      pie={<EntregarTicket {...ultima} />}
    >
      <VistaComprobante comprobante={ticketDe(ultima.venta)} />
    </Dialogo>
  );
}

function EntregarTicket({ venta, telefono }: Props) {
  const { comercio } = useSesion();
  const mensaje = mensajeDeVenta(venta, comercio?.nombre ?? '');
  return <Entregar comprobante={ticketDe(venta)} mensaje={mensaje} telefono={telefono} />;
}
