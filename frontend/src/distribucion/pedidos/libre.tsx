/*
 * Tells each line of an order being written how much stock is left for it. The hook fetches in one
 * query what orders have committed of all the variants involved, and the function it returns works
 * out one line at a time from that answer. Lines that share a base variant are added up, so two
 * lines that fit separately can still fall short together.
 */
import { Text } from '@mantine/core';
import type { ReactNode } from 'react';
import type { Pedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import { formatearNumero, redondear } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import { sumarPor } from '#shared/tablas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { formatearCantidad, formatearCuantos } from '@/nucleo/formato.ts';
import type { Renglon } from '@/ventas/papeles/renglones.ts';

interface Pide {
  varianteId: number;
  cantidad: number | null;
  bulto?: { varianteId: number; cantidad: number } | null;
}

const baseDe = (r: Pide) => r.bulto?.varianteId ?? r.varianteId;

/**
 * Counts in units of the base variant: 3 packs of 12 add 36, a line without a pack adds its plain
 * quantity, and a null quantity adds 0.
 */
const unidadesDe = (renglones: readonly Pide[], base: number) =>
  sumarPor(renglones, (r) => (baseDe(r) === base ? (r.cantidad ?? 0) * (r.bulto?.cantidad ?? 1) : 0));

interface Medida {
  unidad: Unidad;
  bulto?: { cantidad: number } | null;
}

/** Units of the stock, in the packs that a line asks for. */
export const decirUnidades = (cuantas: number, { unidad, bulto }: Medida) =>
  bulto
    ? `${formatearCuantos(Math.floor(cuantas / bulto.cantidad), 'bulto')} (${formatearNumero(cuantas)} u.)`
    : formatearCantidad(cuantas, unidad);

/** What each line says of the stock that no other order has committed. `pedido` is the one being changed. */
export function useStockLibre(
  renglones: readonly Renglon[],
  pedido: Pedido | undefined,
): (renglon: Renglon) => ReactNode {
  const variantes = [...new Set(renglones.map(baseDe))];
  const comprometido = useConsulta<Record<number, number>>(
    '/pedidos/comprometido',
    { variantes },
    { conservar: true },
  ).data;
  return (renglon) => {
    const stock = renglon.bulto?.stock ?? renglon.stock;
    if (stock === undefined || !comprometido) return null;
    const base = baseDe(renglon);
    // What the saved order already holds is given back. With a stock of 50, 30 committed and 10 of
    // those from this order, 30 are free.
    const libre = Math.max(
      0,
      redondear(stock - (comprometido[base] ?? 0) + unidadesDe(pedido?.items ?? [], base)),
    );
    const falta = redondear(unidadesDe(renglones, base)) > libre;
    return (
      <Text span inherit c={falta ? 'orange' : undefined}>
        {falta ? 'No alcanza. ' : ''}Libre: {decirUnidades(libre, renglon)}
      </Text>
    );
  };
}
