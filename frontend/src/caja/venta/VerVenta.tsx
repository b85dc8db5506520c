import { type ComponentType, createContext, type ReactNode, use } from 'react';

interface Props {
  ventaId: number;
  alCerrar(): void;
  /** Why it was opened, above all the rest. */
  children?: ReactNode;
}

/** What draws a sale's detail stands above this wing, in `ventas`: the frame hands it over. */
export const DetalleDeVenta = createContext<ComponentType<Props> | null>(null);

/** A sale, from wherever money is listed. */
export function VerVenta(props: Props) {
  const Detalle = use(DetalleDeVenta);
  return Detalle && <Detalle {...props} />;
}
