import { Text } from '@mantine/core';
import { formatearCuantos } from '@/nucleo/formato.ts';

interface Props {
  cuantos: number;
  /** "el 3 %", or "su costo". */
  que: string;
}

/** Of small prices the rounding changes more than the percentage does, which a list of thousands wouldn't show. */
export function CambianDeMas({ cuantos, que }: Props) {
  if (cuantos === 0) return null;
  return (
    <Text span inherit c="orange" fw={600} role="status">
      {formatearCuantos(cuantos, 'precio')} {cuantos === 1 ? 'cambia' : 'cambian'} mucho más que {que}, por el
      redondeo
    </Text>
  );
}
