import { formatearDinero } from '#shared/formato.ts';
import { totalRenglon } from '#shared/ventas.ts';
import { formatearCantidad } from '@/nucleo/formato.ts';
import type { RenglonImpreso } from '@/nucleo/impresion/Comprobante.tsx';
import { lista } from '@/nucleo/impresion/mensaje.ts';

/** An article as the service lists it on a paper. */
type Item = Pick<RenglonImpreso, 'nombre' | 'cantidad' | 'unidad' | 'descuentoCentavos'> & {
  precioCentavos: number;
};

export const importeDe = (item: Item) =>
  totalRenglon(item.precioCentavos, item.cantidad, item.descuentoCentavos);

export function comoImpreso(item: Item): RenglonImpreso {
  return { ...item, precioUnitarioCentavos: item.precioCentavos, totalCentavos: importeDe(item) };
}

/** "2 × Remera lisa · M"; one piece goes by its name alone. */
export function conCantidad({ nombre, cantidad, unidad = 'u' }: Item): string {
  return cantidad === 1 && unidad === 'u' ? nombre : `${formatearCantidad(cantidad, unidad)} × ${nombre}`;
}

/** For a cell of a list or a sentence: the lines of one article go together. */
export function enUnaLinea(items: readonly Item[]): string {
  const juntos = new Map<string, Item>();
  for (const item of items) {
    juntos.set(item.nombre, { ...item, cantidad: item.cantidad + (juntos.get(item.nombre)?.cantidad ?? 0) });
  }
  return [...juntos.values()].map(conCantidad).join(', ');
}

/** For a message. */
export const enLineas = (items: readonly Item[]) =>
  lista(items.map((item) => `• ${conCantidad(item)}: ${formatearDinero(importeDe(item))}`));
