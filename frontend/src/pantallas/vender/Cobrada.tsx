/*
 * Shows a sale that was just registered, with its total and payments, and offers what is handed
 * over with it. The buttons come from `entregaDe` when it has some for this sale, and from
 * `SuTicket` otherwise. `partesEn` adds pieces around the amounts, but a provisional sale shows
 * `Provisoria` in the place of the lower ones.
 */
import { Group, Stack, Text, ThemeIcon, Title } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { Entregar } from '@/impresion/Entregar.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import { useConfigVentas } from '@/venta/config.ts';
import { pagosDe, tituloVenta, totalDe } from '@/venta/cuentas.ts';
import { Importes } from '@/venta/Importes.tsx';
import { Provisoria } from '@/venta/Provisoria.tsx';
import { mensajeDeVenta, ticketDe } from '@/venta/ticket.tsx';
import type { Cobrada as Props } from './mostrador/estado.ts';
import { entregaDe, partesEn } from './pasos.ts';
import clases from './Vender.module.css';

/** No dialog to close: the next scan takes its place. */
export function Cobrada(cobrada: Props) {
  const { venta } = cobrada;
  // Whatever is chosen gets the same props as this component, so buttons from `entregaDe` must
  // take what `SuTicket` takes.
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
  // Undefined until the settings have arrived. Only the question waits for them: `Entregar` is
  // drawn at once.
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
