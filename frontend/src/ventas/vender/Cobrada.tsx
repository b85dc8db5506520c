/*
 * Shows the sale just registered in the place of its lines: title, total and payments, then the
 * means of delivering it. Other modules add their parts above and below the amounts through
 * partesEn. A provisional sale shows its own notice instead of the parts below.
 */
import { Group, Stack, Text, ThemeIcon, Title } from '@mantine/core';
import { IconCheck } from '@tabler/icons-react';
import { pagosDe, tituloVenta, totalDe } from '@/caja/venta/cuentas.ts';
import { Importes } from '@/ventas/Importes.tsx';
import { Provisoria } from '@/ventas/Provisoria.tsx';
import type { Cobrada as Props } from './mostrador/estado.ts';
import { entregaDe, partesEn } from './pasos.ts';
import { SuTicket } from './SuTicket.tsx';
import clases from './Vender.module.css';

/** No dialog to close: the next scan takes its place. */
export function Cobrada(cobrada: Props) {
  const { venta } = cobrada;
  // The sale's kind of delivery may bring its own buttons; without them, those of the ticket are
  // used. Either gets the same props.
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
