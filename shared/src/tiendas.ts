/** The online stores, as the online service and the shop speak of them. */
import { condicionSinDecir, DOC, type Receptor } from './arca.ts';
import { redondear, soloDigitos } from './formato.ts';
import { sumarPor } from './tablas.ts';
import { totalRenglon } from './ventas.ts';

export const TIENDAS = ['tiendanube', 'mercadolibre'] as const;

export type Tienda = (typeof TIENDAS)[number];

export const NOMBRE_TIENDA: Readonly<Record<Tienda, string>> = {
  tiendanube: 'Tiendanube',
  mercadolibre: 'Mercado Libre',
};

export function esTienda(valor: unknown): valor is Tienda {
  return TIENDAS.some((tienda) => tienda === valor);
}

export function porTienda<T>(de: (tienda: Tienda) => T): Record<Tienda, T> {
  return { tiendanube: de('tiendanube'), mercadolibre: de('mercadolibre') };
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

// --- What the stores show ------------------------------------------------------------------------

export const TIENDAS_MINUTOS_VENTAS = 1;
export const TIENDAS_MINUTOS_STOCK = 2;
export const TIENDAS_HORAS_LECTURA = 3;

/** A list of the listings to link gives no more. */
export const MAXIMO_PARA_VINCULAR = 2000;

/** In pesos; 0 is none. */
export const REDONDEOS_TIENDA = [0, 10, 100] as const;

export interface PrecioDeTienda {
  /** Percent over the shop's price, with two decimals at most. */
  recargo: number;
  redondeo: number;
}

export interface ConfigTiendas extends Record<Tienda, PrecioDeTienda> {
  /** Units of every article that stay for the counter. */
  reserva: number;
  soloMarcados: boolean;
}

export const CONFIG_TIENDAS_INICIAL: Readonly<ConfigTiendas> = {
  tiendanube: { recargo: 0, redondeo: 10 },
  mercadolibre: { recargo: 25, redondeo: 100 },
  reserva: 1,
  soloMarcados: false,
};

export function precioEnTienda(precioCentavos: number, { recargo, redondeo }: PrecioDeTienda): number {
  // In whole hundredths of a percent: 1.15 is no binary fraction, and a true half must go up.
  const centesimos = Math.round(Math.min(Math.max(recargo, 0), 500) * 100);
  const precio = Math.round((precioCentavos * (10_000 + centesimos)) / 10_000);
  const paso = redondeo * 100;
  return paso > 0 ? Math.ceil(precio / paso) * paso : precio;
}

/** Of a pack, in packs, and so is its reserve: `stock` and `comprometido` are those of its loose article. */
export function stockEnTienda(stock: number, comprometido: number, reserva: number, porPack = 1): number {
  const libre = redondear(stock - comprometido - Math.max(0, reserva) * porPack);
  return Math.max(0, Math.floor(redondear(libre / Math.max(1, porPack), 9)));
}

// --- Their orders in the shop --------------------------------------------------------------------

export const ESTADOS_VENTA_ONLINE = ['nueva', 'preparada', 'despachada', 'cancelada'] as const;

export type EstadoVentaOnline = (typeof ESTADOS_VENTA_ONLINE)[number];

export const sinDespachar = (estado: EstadoVentaOnline) => estado === 'nueva' || estado === 'preparada';

/** Nothing of it has left, or its sale was annulled and the buyer still waits for it. */
export const porDespachar = (venta: {
  estado: EstadoVentaOnline;
  ventaAnulada: boolean;
  canceladaEnTienda: boolean;
}): boolean => sinDespachar(venta.estado) || (venta.ventaAnulada && !venta.canceladaEnTienda);

/** A list gives no more. */
export const MAXIMO_VENTAS_ONLINE = 500;

/** What the sale of an order comes to. The store's own total may hold the shipping, which the shop didn't sell. */
export function totalDeVentaOnline(venta: {
  renglones: readonly { cantidad: number; precioCentavos: number }[];
  descuentoCentavos: number;
}) {
  const suma = sumarPor(venta.renglones, (r) => totalRenglon(r.precioCentavos, redondear(r.cantidad)));
  const descuento = Math.min(venta.descuentoCentavos, suma);
  return { suma, descuento, total: suma - descuento };
}

export function receptorDeVentaOnline(venta: {
  comprador: string;
  documento: string | null;
  direccion: string | null;
}): Receptor {
  const digitos = soloDigitos(venta.documento ?? '');
  const docTipo = digitos.length === 11 ? DOC.cuit : [7, 8].includes(digitos.length) ? DOC.dni : DOC.ninguno;
  return {
    docTipo,
    docNro: docTipo === DOC.ninguno ? '0' : digitos,
    nombre: venta.comprador,
    condicionIva: condicionSinDecir(docTipo),
    domicilio: venta.direccion,
  };
}
