import type { Codigo } from '#servidor/lib/catalogo/codigos.ts';
import { leerCodigoBalanza, type TipoCodigo } from '#shared/productos.ts';

export const NOMBRES_DE_CODIGO: Readonly<Record<TipoCodigo, string>> = {
  barras: 'De barras',
  interno: 'Interno',
  balanza: 'De balanza',
  proveedor: 'Del proveedor',
};

/** A scale's label changes with every weight: only its article number names the product. */
export function codigoLeido(leido: string, conBalanza: boolean): Codigo {
  const etiqueta = conBalanza ? leerCodigoBalanza(leido) : undefined;
  return etiqueta ? { codigo: etiqueta.codigoArticulo, tipo: 'balanza' } : { codigo: leido, tipo: 'barras' };
}
