import type { ReactNode } from 'react';
import type { ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { porcentajeEnColumna } from '@/nucleo/formato.ts';
import { margen } from './ganancia.ts';

/** What the list and the record both point out about a product. */

/** A bare element: the list draws a hundred of them at every key. */
export function EnColor({ color, children }: { color: string | undefined; children: ReactNode }) {
  return <span style={{ color: color && `var(--mantine-color-${color}-text)` }}>{children}</span>;
}

export function Margen({
  producto,
  colorDe,
}: {
  producto: ResumenProducto;
  colorDe(margen: number): string | undefined;
}) {
  const cuanto = margen(producto);
  return cuanto === null ? '—' : <EnColor color={colorDe(cuanto)}>{porcentajeEnColumna(cuanto)}</EnColor>;
}

export function colorDelStock({ stock, stockMinimo }: ResumenProducto): string | undefined {
  return stock <= 0 ? 'red' : stock <= stockMinimo ? 'orange' : undefined;
}
