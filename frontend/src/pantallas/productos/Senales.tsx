/*
 * Shared signals about a product: its margin as a coloured percentage and the colour its stock
 * deserves.
 */
import { Text } from '@mantine/core';
import type { ResumenProducto } from '@servicio/productos/ficha.ts';
import { formatearNumero } from '@shared/formato.ts';
import { margen, useColorDelMargen } from './ganancia.ts';

/** What the list and the record both point out about a product. */

export function Margen({ producto }: { producto: ResumenProducto }) {
  // The hook stays above the early return so that it runs on every render.
  const colorDe = useColorDelMargen();
  const cuanto = margen(producto);
  if (cuanto === null) return '—';
  return (
    <Text span inherit c={colorDe(cuanto)}>
      {formatearNumero(cuanto, 1)} %
    </Text>
  );
}

/**
 * The first test wins: 0 is red even with a minimum of 0. With a minimum of 5, both 3 and 5 are
 * orange, and 6 has no colour.
 */
export function colorDelStock({ stock, stockMinimo }: ResumenProducto): string | undefined {
  return stock <= 0 ? 'red' : stock <= stockMinimo ? 'orange' : undefined;
}
