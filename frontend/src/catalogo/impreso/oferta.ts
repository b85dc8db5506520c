/*
 * Turns catalogue products into the words a customer reads. `tallesYColores` and `precioDe` write
 * the sizes, colours and price of one product, and the printed catalogue uses them too, so paper
 * and message say the same. `comoMensaje` puts them together by category into one text.
 */
import type { ProductoCatalogo } from '#servidor/lib/catalogo/catalogoImpreso.ts';
import { formatearNumero } from '#shared/formato.ts';
import { ordenarColores, ordenarTalles } from '#shared/productos.ts';
import { formatearPrecio } from '@/nucleo/formato.ts';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { porCategoria } from '@/nucleo/impresion/paginas.ts';

/** What the customer is told, on paper or in a message. */
export interface Oferta {
  titulo: string;
  nota: string;
  conPrecios: boolean;
  conCantidades: boolean;
}

/** A line for each colour with its sizes, "Negro: S, M, L"; one line for all when they come in the same ones. */
export function tallesYColores(variantes: ProductoCatalogo['variantes'], conCantidades: boolean): string[] {
  // Stock below zero shows as 0: -1 gives " (0)".
  const hay = (stock: number) => (conCantidades ? ` (${formatearNumero(Math.max(stock, 0))})` : '');
  // No colour becomes '', so variants with sizes alone still form one group.
  const colores = ordenarColores([...new Set(variantes.map((v) => v.color ?? ''))]);
  if (variantes.every((v) => !v.talle)) {
    const conSuStock = (color: string) => color + hay(variantes.find((v) => v.color === color)?.stock ?? 0);
    return variantes.length > 0 ? [colores.map(conSuStock).join(', ')] : [];
  }
  // Keyed by the printed sizes, so colours share a line only when that text is identical. With
  // quantities on, "M (2)" and "M (1)" stay apart.
  const porTalles = new Map<string, string[]>();
  for (const color of colores) {
    // Where other variants have sizes, one without reads "Único".
    const stocks = new Map(
      variantes.filter((v) => (v.color ?? '') === color).map((v) => [v.talle ?? 'Único', v.stock]),
    );
    const talles = ordenarTalles([...stocks.keys()])
      .map((talle) => talle + hay(stocks.get(talle) ?? 0))
      .join(', ');
    // A `Map` keeps insertion order: Azul (M), Negro (S, M) and Rojo (M) give "Azul, Rojo: M" and
    // then "Negro: S, M".
    porTalles.set(talles, [...(porTalles.get(talles) ?? []), color]);
  }
  // The '' group has no colour to name, so its line opens with "Talles".
  return [...porTalles].map(
    ([talles, suyos]) => `${suyos.filter(Boolean).join(', ') || 'Talles'}: ${talles}`,
  );
}

/**
 * A price of 0 means there is none to tell, so the customer is invited to ask.
 */
export const precioDe = ({ precioCentavos }: ProductoCatalogo) =>
  precioCentavos > 0 ? formatearPrecio(precioCentavos) : 'Consultar';

/** With WhatsApp's asterisks for bold. */
export function comoMensaje(
  comercio: string,
  productos: readonly ProductoCatalogo[],
  oferta: Oferta,
): string {
  const renglones = (producto: ProductoCatalogo) => [
    `• ${producto.nombre}${oferta.conPrecios ? `: ${precioDe(producto)}` : ''}`,
    ...tallesYColores(producto.variantes, oferta.conCantidades).map((linea) => `   ${linea}`),
  ];
  return redactar(
    [`*${comercio}* · ${oferta.titulo}`],
    ...porCategoria(productos, 'Varios').map(([categoria, suyos]) => [
      `*${categoria}*`,
      ...suyos.flatMap(renglones),
    ]),
    [oferta.nota],
  );
}
