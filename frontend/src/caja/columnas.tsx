/*
 * Defines the columns for lists of closed shifts. For whoever counts blind it drops the amount
 * sold and the difference, since either would help to work out what the drawer should have held.
 */
import { Group } from '@mantine/core';
import type { ResumenCaja } from '#servidor/lib/caja/resumenCaja.ts';
import { juntar } from '#shared/formato.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { type Columna, Doble } from '@/nucleo/componentes/Lista.tsx';
import { cuando, formatearCuantos } from '@/nucleo/formato.ts';
import { Diferencia } from './Resumen.tsx';

/** Of every list of closed shifts. */
export function columnasDeCierres(aCiegas: boolean): (Columna<ResumenCaja> | false)[] {
  // A hidden column stays in the array as `false`, so the caller must accept or filter such
  // entries.
  return [
    {
      titulo: 'Abrió',
      celda: (c) => <Doble detalle={juntar(c.puesto, c.usuarioApertura)}>{cuando(c.abierta)}</Doble>,
    },
    {
      titulo: 'Cerró',
      celda: (c) => <Doble detalle={c.usuarioCierre}>{c.cerrada && cuando(c.cerrada)}</Doble>,
    },
    !aCiegas && {
      titulo: 'Vendido',
      ancho: 9,
      numero: true,
      prescindible: true,
      celda: (c) => (
        <Doble detalle={formatearCuantos(c.ventas, 'venta')}>
          <Dinero centavos={c.totalVendidoCentavos} />
        </Doble>
      ),
    },
    {
      titulo: 'Contado',
      ancho: 9,
      numero: true,
      prescindible: !aCiegas,
      // Shown even to whoever counts blind, as it is what was counted and not what was expected.
      // With the other two sums gone, it is then no longer dispensable.
      celda: (c) => <Dinero centavos={c.contadoCentavos ?? 0} />,
    },
    !aCiegas && {
      titulo: 'Diferencia',
      ancho: 11.5,
      numero: true,
      // Pesos always get a badge, even when they match. Dollars get one only for a difference
      // other than zero: a shift without dollars, or with exact ones, adds nothing.
      celda: ({ diferenciaCentavos, dolares }) => (
        <Group gap="0.125rem" justify="flex-end">
          <Diferencia centavos={diferenciaCentavos ?? 0} />
          {dolares?.diferenciaCentavos ? (
            <Diferencia centavos={dolares.diferenciaCentavos} moneda="USD" />
          ) : null}
        </Group>
      ),
    },
  ];
}
