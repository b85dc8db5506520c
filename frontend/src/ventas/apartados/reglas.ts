import type { Sena } from '#servidor/lib/ventas/senas.ts';
import { sumarPor } from '#shared/tablas.ts';
import { totalRenglon } from '#shared/ventas.ts';
import type { Anticipo, Borrador } from '@/ventas/vender/cuentas/borrador.ts';
import type { DelPapel, ReglaDeAnticipo, ReglaDeRenglon } from '@/ventas/vender/cuentas/reglas.ts';
import { dePrendas } from '@/ventas/vender/cuentas/renglones.ts';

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
  tieneLoSuyo: (sena, b) => sinRetirar(sena, b).length < sena.prendas.length,
  usable: (sena, b) =>
    Math.max(0, sena.saldoCentavos - sumarPor(sinRetirar(sena, b), (p) => p.valorCentavos)),
  seCierra: (sena, b) => sinRetirar(sena, b).length === 0,
};

type Apartado = Pick<Sena, 'id' | 'cliente' | 'pagadoCentavos' | 'items'>;

export const deSena = (sena: Apartado): DelPapel => ({
  renglones: dePrendas('sena', sena.items),
  anticipos: [anticipoDeSena(sena)],
});

export function anticipoDeSena({ id, cliente, pagadoCentavos, items }: Apartado): AnticipoDeSena {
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
