/*
 * Two columns that the general list and the customer's tab share, so that a pass reads alike in
 * both.
 */
import { Progress, Text } from '@mantine/core';
import type { Abono } from '#servidor/lib/oficios/abonos.ts';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { formatearFecha } from '@/nucleo/formato.ts';

export const ABONO: Columna<Abono> = {
  titulo: 'Abono',
  // A pass without a service covers any of them.
  celda: (a) => (
    <Doble detalle={`${a.servicio ?? 'Cualquier servicio'} · del ${formatearFecha(a.comprado)}`}>
      {a.nombre}
    </Doble>
  ),
};

export const QUEDAN: Columna<Abono> = {
  titulo: 'Le quedan',
  ancho: 8,
  // 1 of 4 fills the bar to 25 and turns orange; 2 of 4 fills it to 50 in the usual colour.
  celda: ({ quedan, lavados }) => (
    <div>
      <Text span inherit className="cifra" fw={600} c={quedan === 1 ? 'orange' : undefined}>
        {quedan} de {lavados}
      </Text>
      <Progress.Root w="6rem" size="xs" aria-hidden>
        <Progress.Section value={(100 * quedan) / lavados} color={quedan === 1 ? 'orange' : undefined} />
      </Progress.Root>
    </div>
  ),
};
