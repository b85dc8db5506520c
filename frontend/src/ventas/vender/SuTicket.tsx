/*
 * Offers the receipt of the sale just charged, with the message and phone to send it, and puts the
 * question above when the shop's settings say to ask.
 */
import { Group, Text } from '@mantine/core';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { mensajeDeVenta, ticketDe } from '@/ventas/ticket.tsx';
import type { Cobrada } from './mostrador/estado.ts';

/** Of the sale that was just charged. */
export function SuTicket({ venta, telefono }: Cobrada) {
  const { comercio } = useSesion();
  // Undefined until the settings arrive; the question waits for them, `Entregar` doesn't.
  const imprimir = useConfigVentas().data?.ticket.imprimir;
  return (
    <>
      {imprimir === 'preguntar' && <Text fw={600}>¿Lleva el ticket?</Text>}
      <Group gap="xs" justify="center">
        <Entregar
          comprobante={ticketDe(venta)}
          mensaje={mensajeDeVenta(venta, comercio.nombre)}
          telefono={telefono}
        />
      </Group>
    </>
  );
}
