import type { Sena } from '#servidor/lib/ventas/senas.ts';
import { sumarPor } from '#shared/tablas.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Anticipo, Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeAnticipo, ReglaDeRenglon } from '@/ventas/vender/cuentas/reglas.ts';

interface AnticipoDeSena extends Anticipo {
  prendas: readonly { id: number; valorCentavos: number }[];
}

/** What was put aside is sold as it left the stock, at the price of that day. */
export const RENGLON: ReglaDeRenglon = {
  detalle: 'Reservado',
  campo: 'senaItemId',
  entero: true,
  conSuPrecio: true,
};

/** The deposit goes on covering the garments that stay, and pays no sale that takes none of them. */
export const ANTICIPO: ReglaDeAnticipo<AnticipoDeSena> = {
  usable(sena, b) {
    const quedan = sinRetirar(sena, b);
    if (quedan.length === sena.prendas.length) return undefined;
    return Math.max(0, sena.saldoCentavos - sumarPor(quedan, (p) => p.valorCentavos));
  },
  seCierra: (sena, b) => sinRetirar(sena, b).length === 0,
};

export function anticipoDeSena({ id, cliente, pagadoCentavos, items }: Sena): AnticipoDeSena {
  return {
    medio: 'sena',
    refId: id,
    nombre: `Seña de ${cliente}`,
    saldoCentavos: pagadoCentavos,
    prendas: items.map((p) => ({ id: p.id, valorCentavos: totalRenglon(p.precioCentavos, p.cantidad) })),
  };
}

function sinRetirar({ prendas }: AnticipoDeSena, { renglones }: Borrador) {
  return prendas.filter(
    ({ id }) => !renglones.some(({ origen }) => origen?.tipo === 'sena' && origen.itemId === id),
  );
}
