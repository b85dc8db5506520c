/*
 * Shows a cost in one of three ways: as missing when it is zero, alone when there is nothing to
 * compare, or with its change.
 */
import { Text } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { porcentajeEnColumna } from '@/nucleo/formato.ts';

/** A cost, and under it the one before with how much it moved. */
export function Variacion({ antes, ahora }: { antes: number | null; ahora: number }) {
  if (ahora === 0) {
    return (
      <Text inherit c="dimmed">
        Sin precio
      </Text>
    );
  }
  if (!antes || antes === ahora) return <Doble>{formatearDinero(ahora)}</Doble>;
  // From 1000 to 1300 gives "+" and 30; the sign is written apart because the percentage is
  // absolute.
  const cuanto = `${ahora > antes ? '+' : '−'}${porcentajeEnColumna(Math.abs(ahora / antes - 1) * 100)}`;
  return <Doble detalle={`Era ${formatearDinero(antes)} · ${cuanto}`}>{formatearDinero(ahora)}</Doble>;
}
