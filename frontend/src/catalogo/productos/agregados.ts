import type { ComponentType } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import * as envases from '@/distribucion/envases/producto.tsx';
import type { Api } from '@/nucleo/api/cliente.ts';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import type { Formulario } from '@/nucleo/componentes/formulario.ts';
import * as abonos from '@/oficios/abonos/producto.tsx';
import * as bicis from '@/oficios/bicis/producto.tsx';
import type { Borrador } from './formulario/borrador.ts';

/** What the areas add to a product's record: under its data, and in a tab. */
export { Ofertas } from '@/compras/listas/Ofertas.tsx';
export const EnLasTiendas = diferido(() => import('@/enLinea/ventas-online/EnLasTiendas.tsx'));

/** What they add to its form, and save by routes of their own once the product stands. */
// biome-ignore format: one area to a line
export const AGREGADOS: readonly Agregado[] = [
  abonos.PRODUCTO,
  bicis.PRODUCTO,
  envases.PRODUCTO,
];

/** The fields that they keep in the form. Each is absent until somebody changes it. */
// biome-ignore format: one area to a line
export type CamposAgregados =
  & envases.EnElProducto
  & abonos.EnElProducto
  & bicis.EnElProducto;

export interface Agregado {
  /** Draws nothing in a business without its feature. It reads by itself what is stored. */
  Campos: ComponentType<PropsAgregado>;
  /** Does nothing unless its fields were changed. */
  guardar(api: Api, productoId: number, b: Borrador): Promise<unknown>;
  /** Whether it saves something that can't be undone. */
  sinVuelta?(b: Borrador): boolean;
}

export interface PropsAgregado {
  f: Formulario<Borrador>;
  /** None for a new one. */
  producto: FichaProducto | undefined;
}

export async function guardarAgregados(api: Api, productoId: number, b: Borrador): Promise<void> {
  for (const { guardar } of AGREGADOS) await guardar(api, productoId, b);
}
