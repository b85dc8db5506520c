import type { DetalleRecuento, ItemRecuento } from '#servidor/lib/catalogo/recuentos/ficha.ts';
import { diferenciaDe } from '#shared/recuentos.ts';

/** The count after one more answer of the service, without reading thousands of articles again. */
export function conContado(detalle: DetalleRecuento, item: ItemRecuento): DetalleRecuento {
  const anterior = detalle.items.find((i) => i.varianteId === item.varianteId);
  const items = [item, ...detalle.items.filter((i) => i !== anterior)];
  return {
    ...detalle,
    items,
    contados: items.filter((i) => i.contado !== null).length,
    diferencias: items.filter((i) => diferenciaDe(i) !== 0).length,
    sinContar: detalle.sinContar - (anterior?.contado === null ? 1 : 0),
  };
}
