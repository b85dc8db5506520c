/*
 * Lets the cashier choose which of the customer's benefits applies to the sale, and hides itself
 * when there is none to offer. `beneficiosDe` turns the customer's data into options, and the
 * select maps positions back to them, so both must keep the same order.
 */
import { NativeSelect } from '@mantine/core';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import type { Beneficios } from '#shared/frecuentes.ts';
import { NOMBRE_BENEFICIO } from '@/caja/venta/cuentas.ts';
import { formatearPorcentaje } from '@/nucleo/formato.ts';
import type { Lugares } from '@/ventas/vender/pasos.ts';
import type { EnLaVenta } from './reglas.ts';

/** Which of their benefits the customer uses in this sale. */
export function CampoBeneficio({ venta: { cliente, beneficio }, sumas, alCambiar }: Lugares['descuento']) {
  const opciones = beneficiosDe(cliente?.beneficios, sumas.subtotalCentavos - sumas.promoCentavos);
  // The last match wins, so a choice of 5 redemptions shows as 3 when only 3 are now on offer.
  // "Ninguno" sits at position 0, and its index minus one finds no option, which clears the
  // benefit.
  const elegido = opciones.findLast((o) => o.tipo === beneficio?.tipo && o.canjes <= beneficio.canjes);
  if (opciones.length === 0) return null;
  return (
    <NativeSelect
      label={`Beneficio de ${cliente?.nombre}`}
      data={['Ninguno', ...opciones.map((o) => o.titulo)]}
      value={elegido?.titulo ?? 'Ninguno'}
      onChange={({ currentTarget }) => alCambiar({ beneficio: opciones[currentTarget.selectedIndex - 1] })}
    />
  );
}

type Opcion = NonNullable<EnLaVenta['beneficio']> & { titulo: string };

function beneficiosDe(suyos: Beneficios | null | undefined, base: number): Opcion[] {
  if (!suyos) return [];
  const { cumpleanos, descuentoFijo, canjesPosibles, puntosParaCanje, valorCanjeCentavos } = suyos;
  const enPorcentaje = (tipo: Opcion['tipo'], descuento: Beneficios['cumpleanos']) =>
    descuento
      ? [
          {
            tipo,
            canjes: 0,
            titulo: `${NOMBRE_BENEFICIO[tipo]}: ${formatearPorcentaje(descuento.porcentaje)}`,
          },
        ]
      : [];
  const canjeDe = (canjes: number): Opcion => ({
    tipo: 'puntos',
    canjes,
    titulo: `Canjear ${formatearNumero(canjes * puntosParaCanje)} puntos por ${formatearDinero(canjes * valorCanjeCentavos)}`,
  });
  // Rounded up so that the last redemption may cover a remainder: a base of 25000 at 10000 each
  // gives 3, or 2 if the points reach no further. A base of 0 offers none.
  const utiles = Math.min(canjesPosibles, Math.ceil(base / valorCanjeCentavos));
  return [
    ...enPorcentaje('fijo', descuentoFijo),
    ...enPorcentaje('cumpleanos', cumpleanos),
    ...Array.from({ length: utiles }, (_, i) => canjeDe(i + 1)),
  ];
}
