import { Group, Stack, Text, ThemeIcon, Title } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { pagosDe, tituloVenta, totalDe } from '@/caja/venta/cuentas.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Importes } from '@/ventas/Importes.tsx';
import { Provisoria } from '@/ventas/Provisoria.tsx';
import { mensajeDeVenta, ticketDe } from '@/ventas/ticket.tsx';
import type { Cobrada as Props } from './mostrador/estado.ts';
import { entregaDe, partesEn } from './pasos.ts';
import clases from './Vender.module.css';

/** No dialog to close: the next scan takes its place. */
export function Cobrada(cobrada: Props) {
  const { venta } = cobrada;
  const Botones = entregaDe(venta)?.Botones ?? SuTicket;
  return (
    <section className={`tarjeta ${clases.cobrada}`} aria-label="Venta cobrada">
      <Stack gap="xs" align="center" m="auto" w="100%">
        <Group gap="xs" role="status">
          <ThemeIcon color="green" radius="xl" size="lg">
            <IconCheck aria-hidden />
          </ThemeIcon>
          <Title order={2}>{tituloVenta(venta)} registrada</Title>
        </Group>
        {partesEn('sobreLoCobrado', { venta })}
        <div className={clases.resumen}>
          <Importes cuentas={[totalDe(venta), ...pagosDe(venta)]} />
        </div>
        {venta.provisoria ? <Provisoria venta={venta} /> : partesEn('bajoLoCobrado', { venta })}
        <Botones {...cobrada} />
        <Text size="sm" c="dimmed" ta="center">
          Para la venta que sigue, pasá el lector o escribí.
        </Text>
      </Stack>
    </section>
  );
}

export function SuTicket({ venta, telefono }: Props) {
  const { comercio } = useSesion();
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
