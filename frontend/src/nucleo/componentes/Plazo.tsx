import { Text } from '@mantine/core';
import { dentroDe, diasEntreFechas, formatearDia } from '#shared/formato.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { Doble } from './Lista.tsx';

/** A day by which something is due, over what that is or else how near. Red once it has passed. */
export function Plazo({ dia, que }: { dia: string; que?: string }) {
  const faltan = diasEntreFechas(dentroDe(0), dia);
  const dias = formatearCuantos(Math.abs(faltan), 'día');
  const cerca = ['Ayer', 'Hoy', 'Mañana'][faltan + 1] ?? (faltan < 0 ? `Hace ${dias}` : `En ${dias}`);
  return (
    <Doble detalle={que ?? cerca}>
      <Text span inherit c={faltan < 0 ? 'red' : undefined} fw={faltan <= 0 ? 600 : undefined}>
        {formatearDia(dia)}
      </Text>
    </Doble>
  );
}
