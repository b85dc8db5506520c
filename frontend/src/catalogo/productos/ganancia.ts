import type { PrecioPorTipo } from '#servidor/lib/catalogo/productos/porTipo.ts';
import { formatearDinero, redondear } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

interface Precios {
  costoCentavos: number | null;
  precioCentavos: number | null;
}

/** What is earned, in percent of the price: the measure of the minimum margin. Unknown without both amounts. */
export function margen({ costoCentavos: costo, precioCentavos: precio }: Precios): number | null {
  return costo && precio ? ((precio - costo) * 100) / precio : null;
}

/** What is added, in percent of the cost: how shopkeepers set a price. */
export function recargo({ costoCentavos: costo, precioCentavos: precio }: Precios): number | null {
  return costo && precio ? redondear(((precio - costo) * 100) / costo, 1) : null;
}

/** What a type of customer pays, where that is less than it costs. */
export function tipoAPerdida(menor: PrecioPorTipo | undefined, costoCentavos: number): string | false {
  if (!menor || menor.precioCentavos >= costoCentavos) return false;
  return `${menor.tipo} a ${formatearDinero(menor.precioCentavos)}: a pérdida`;
}

/** The colour that warns of a margin: red at a loss, orange below the minimum. */
export function useColorDelMargen(): (margen: number) => string | undefined {
  const { tiene } = useSesion();
  const { data } = useConsulta<{ porcentaje: number }>(
    tiene('margen_bajo') ? '/comercio/margen-minimo' : null,
  );
  return (cuanto) => (cuanto < 0 ? 'red' : cuanto < (data?.porcentaje ?? 0) ? 'orange' : undefined);
}
