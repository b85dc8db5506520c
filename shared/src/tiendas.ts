/** The online stores, as the online service and the shop speak of them. */

export const TIENDAS = ['tiendanube', 'mercadolibre'] as const;

export type Tienda = (typeof TIENDAS)[number];

export const NOMBRE_TIENDA: Readonly<Record<Tienda, string>> = {
  tiendanube: 'Tiendanube',
  mercadolibre: 'Mercado Libre',
};

export function esTienda(valor: unknown): valor is Tienda {
  return TIENDAS.some((tienda) => tienda === valor);
}

export interface EstadoDeTienda {
  habilitada: boolean;
  conectada: boolean;
  cuenta: string | null;
  /** Nothing is really for sale. */
  prueba: boolean;
}

/** A listing: a product of a store, or one variant of it. */
export interface Publicacion {
  extProducto: string;
  /** Empty without variants. */
  extVariante: string;
  sku: string | null;
  nombre: string;
  precioCentavos: number;
  stock: number | null;
}

/** An order as the store tells it. */
export interface VentaDeTienda {
  tienda: Tienda;
  extId: string;
  numero: string;
  fecha: string;
  estado: 'pagada' | 'cancelada';
  comprador: { nombre: string; documento: string | null; email: string | null; telefono: string | null };
  envio: { tipo: string | null; direccion: string | null };
  totalCentavos: number;
  descuentoCentavos: number;
  medioPago: string | null;
  items: (Omit<Publicacion, 'stock'> & { cantidad: number })[];
}
