import type { ServicioLavadero } from '#servidor/lib/oficios/lavadero/fila.ts';
import type { DatosPatente } from '#servidor/lib/oficios/lavadero/patente.ts';
import { precioDelGratis } from '#shared/lavadero.ts';
import type { Tamano } from '#shared/vehiculos.ts';

export const precioPara = (servicio: ServicioLavadero, tamano: Tamano | null) =>
  (tamano && servicio.preciosTamano[tamano]) ?? servicio.precioCentavos;

export interface Cotizado {
  servicio: ServicioLavadero;
  abono: DatosPatente['abonos'][number] | undefined;
  gratis: boolean;
  centavos: number;
}

interface Condiciones {
  tamano: Tamano | null;
  abonos: DatosPatente['abonos'];
  /** When it gets the free wash: how much of it the shop covers. */
  gratis: { topeCentavos: number | null } | null;
}

/**
 * What a car's services will cost, as the entry will price them. Each subscription, the oldest first, covers one of
 * them; one for any service is spent on the first alone, and not on an extra. The first that is left is the free one.
 */
export function cotizar(
  servicios: readonly ServicioLavadero[],
  { tamano, abonos, gratis }: Condiciones,
): Cotizado[] {
  const cubiertos = servicios.map(
    ({ productoId }, lugar) =>
      abonos.findLast((a) => a.servicioId === productoId) ??
      (lugar === 0 ? abonos.findLast((a) => a.servicioId === null) : undefined),
  );
  return servicios.map((servicio, lugar) => {
    const abono = cubiertos[lugar];
    const precio = abono ? 0 : precioPara(servicio, tamano);
    const esElGratis = gratis !== null && lugar === cubiertos.indexOf(undefined);
    return {
      servicio,
      abono,
      gratis: esElGratis,
      centavos: esElGratis ? precioDelGratis(precio, gratis.topeCentavos) : precio,
    };
  });
}
