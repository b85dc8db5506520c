import type { CambioDeCosto } from '#servidor/lib/compras/listasProveedor/aplicar.ts';

/** What is taken of a list's changes, until somebody says otherwise of a row. */

export const CON_LOS_PRECIOS = {
  subir: 'Subir los precios que hagan falta',
  seguir: 'Subir y bajar los precios',
  dejar: 'No tocar los precios',
};

export type ConLosPrecios = keyof typeof CON_LOS_PRECIOS;

export interface Eleccion {
  marcado: boolean;
  costo: boolean;
  precioCentavos: number;
}

export function proponer(cambio: CambioDeCosto, precios: ConLosPrecios): Eleccion {
  const { precioActualCentavos: actual, precioSugeridoCentavos: sugerido } = cambio;
  const { costoActualCentavos: costaba, costoNuevoCentavos: cuesta } = cambio;
  const loDiceLaLista = cambio.precioListaCentavos !== null;
  // Nobody expects something that got cheaper to sell for more, also where its profit is short of what was decided, nor
  // something that got dearer for less, also where a raise came ahead of it.
  const sube = sugerido > actual && (loDiceLaLista || cuesta > costaba);
  const baja = sugerido < actual && (loDiceLaLista || cuesta < costaba);
  const sigue = { subir: sube, seguir: sube || baja, dejar: false }[precios];
  const precioCentavos = sigue ? sugerido : actual;
  return { marcado: cambio.esSuProveedor && !cambio.dudoso, costo: true, precioCentavos };
}

/** The service takes no product without a price, and nothing that stays as it is. */
export function cambiaAlgo(cambio: CambioDeCosto, { costo, precioCentavos }: Eleccion): boolean {
  const otroCosto = costo && cambio.costoNuevoCentavos !== cambio.costoActualCentavos;
  return precioCentavos > 0 && (otroCosto || precioCentavos !== cambio.precioActualCentavos);
}
