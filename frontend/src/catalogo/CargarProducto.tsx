import { type ComponentType, createContext, use } from 'react';
import type { FichaProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { enMayuscula } from '#shared/formato.ts';
import type { Borrador } from './productos/formulario/borrador.ts';

export type PorCargar = { codigo?: string; nombre?: string };

/** What was looked for in vain is what a new product starts with. */
export const porCargar = (q: string): PorCargar =>
  /^\d{6,}$/.test(q) ? { codigo: q } : { nombre: enMayuscula(q) };

interface Props {
  codigo?: string | undefined;
  /** What is known already, such as that a service has no stock. */
  inicial: Partial<Borrador>;
  /** Over another screen, which goes on with the product. */
  desde: { aviso: string; alCargar(producto: FichaProducto): void; alCerrar(): void };
}

/** That form has fields which pick products themselves, and load what they don't find: the frame hands it over. */
export const AltaDeProducto = createContext<ComponentType<Props> | null>(null);

/** Loads one from wherever it is missing. */
export function CargarProducto(props: Props) {
  const Formulario = use(AltaDeProducto);
  return Formulario && <Formulario {...props} />;
}
