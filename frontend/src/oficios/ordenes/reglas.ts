import type { OrdenEnCaja } from '#servidor/lib/oficios/ordenes/cobro.ts';
import type { Anticipo, Borrador, Renglon, RenglonNuevo } from '@/ventas/vender/cuentas/borrador.ts';
import type { ReglaDeAnticipo, ReglaDeRenglon, ReglaDeVenta } from '@/ventas/vender/cuentas/reglas.ts';

export interface EnLaVenta {
  ordenId?: number;
  /** Its insurer's share as it was read, which the cashier may have taken out since. */
  aseguradora?: OrdenEnCaja['aseguradora'];
}

/** An order is charged whole, as it stands. */
export const RENGLON: ReglaDeRenglon = {
  detalle: 'De la orden',
  campo: 'ordenItemId',
  entero: true,
  conSuPrecio: true,
  trabado: 'la orden',
};

/** The insurer's share goes to its account, whatever its limit. What is left to pay is the franchise. */
export const ANTICIPO: ReglaDeAnticipo = {
  tieneLoSuyo: (_anticipo, b) => ordenDe(b) !== undefined,
  campos: { superarTope: true },
};

export const VENTA: ReglaDeVenta = {
  entrada: (b) => ({ ordenId: ordenDe(b) }),
  lazos: ({ ordenId }) =>
    ordenId === undefined
      ? []
      : [
          {
            tieneLoSuyo: (b) => ordenDe(b) !== undefined,
            sin: () => ({ ordenId: undefined, aseguradora: undefined }),
          },
        ],
};

export const esDeLaOrden = (r: Renglon) => r.origen?.tipo === 'orden';

/** The sale charges it for as long as it has its lines. */
export const ordenDe = (b: Borrador) => (b.renglones.some(esDeLaOrden) ? b.ordenId : undefined);

export function deOrden({ items }: Pick<OrdenEnCaja, 'items'>): RenglonNuevo[] {
  return items.map(
    ({ ordenItemId, productoId, varianteId, nombre, unidad, cantidad, precioCentavos, stock }) => ({
      productoId,
      varianteId,
      nombre,
      unidad,
      cantidad,
      listaCentavos: precioCentavos,
      // A register that is cut off from the main PC has only this to go by.
      precioCentavos,
      stock: stock ?? undefined,
      origen: { tipo: 'orden', itemId: ordenItemId },
    }),
  );
}

export function deLaAseguradora({ aseguradora }: Pick<OrdenEnCaja, 'aseguradora'>): Anticipo[] {
  if (!aseguradora) return [];
  const { clienteId, nombre, importeCentavos } = aseguradora;
  return [
    { medio: 'cuenta', refId: clienteId, nombre: `A la cuenta de ${nombre}`, saldoCentavos: importeCentavos },
  ];
}
