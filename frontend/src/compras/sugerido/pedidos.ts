import type { Faltante } from '#servidor/lib/compras/sugerido.ts';
import { MAXIMO_RENGLONES_COMPRA } from '#shared/compras.ts';
import { agruparPor } from '#shared/tablas.ts';

/** What somebody decided about a line of the suggestion. */
export interface Decision {
  marcado: boolean;
  cantidad: number | null;
  /** Whom it is ordered from. */
  pedirA: number | null;
}

export type Linea = Faltante & Decision;

/** At the price of that supplier's list, where it has one. */
export function conDecision(faltante: Faltante, decision: Decision): Linea {
  const oferta = faltante.opciones?.find((o) => o.proveedorId === decision.pedirA);
  return { ...faltante, ...decision, costoCentavos: oferta?.costoCentavos ?? faltante.costoCentavos };
}

export interface Pedido {
  proveedorId: number | null;
  renglones: { varianteId: number; cantidad: number; costoCentavos: number }[];
}

/** One order for each supplier, or several where one wouldn't hold its lines. */
export function armarPedidos(lineas: readonly Linea[]): Pedido[] {
  const porProveedor = agruparPor(
    lineas.filter((l) => l.marcado && l.cantidad),
    (l) => l.pedirA,
  );
  return [...porProveedor].flatMap(([proveedorId, suyas]) =>
    Array.from({ length: Math.ceil(suyas.length / MAXIMO_RENGLONES_COMPRA) }, (_, i) => ({
      proveedorId,
      renglones: suyas
        .slice(i * MAXIMO_RENGLONES_COMPRA, (i + 1) * MAXIMO_RENGLONES_COMPRA)
        .map(({ varianteId, cantidad, costoCentavos }) => ({
          varianteId,
          cantidad: cantidad ?? 0,
          costoCentavos,
        })),
    })),
  );
}
