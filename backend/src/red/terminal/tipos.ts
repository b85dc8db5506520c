/**
 * What a connected register answers to its own screens. Besides these bodies, whatever it answers without the main PC,
 * from its copy or as a refusal, carries the header `tvl-sin-conexion`: the ids and numbers in it may be the copy's own.
 */

import type { Receptor } from '#shared/arca.ts';
import type { Unidad } from '#shared/productos.ts';

export interface EstadoPuesto {
  nombre: string;
  comercio: string;
  /** The main PC's host name. */
  principal: string;
  /** Where the main PC is looked for. */
  direccion: string;
  conectado: boolean;
  /** The main PC answers, and refuses this register: it sells no more, and its waiting sales count as refused. */
  quitada: boolean;
  /** How many sales made without connection the main PC doesn't have yet. */
  pendientes: number;
  /** How many its till has set aside, not knowing whether the main PC has them. */
  sinConfirmar: number;
  ultimaCopia: string | null;
  ultimoError: string | null;
  /** The six digits to compare with the main PC's, until its owner confirms. */
  verificacion: string | null;
}

/** GET `/api/caja-conectada`, and what `/conectar`, `/revisar` and `/desconectar` answer. */
export type CajaConectada = { conectada: false } | ({ conectada: true } & EstadoPuesto);

/** POST `/api/caja-conectada/buscar` answers a list of them. */
export interface PrincipalEncontrada {
  comercio: string;
  equipo: string;
  direccion: string;
  puerto: number;
}

/** GET `/api/caja-conectada/pendientes` answers a list of them, oldest first, and so does `/:id/descartar`. */
export interface VentaPendiente {
  /** The `tvl-id-venta` that it was made under. Entered again, it is sent under the same one. */
  id: string;
  fecha: string;
  totalCentavos: number;
  /** Why the main PC refuses it. Only a sale that has one can be entered again or discarded. */
  error: string | null;
  intentos: number;
  articulos: string[];
}

/** GET `/api/caja-conectada/sin-confirmar` answers a list of them, and PUT `/:id` sets one aside. */
export interface VentaSinConfirmar extends Omit<VentaPendiente, 'intentos'> {
  /** To send again, under its id. */
  cuerpo: object;
  /** As the till had it. */
  borrador: unknown;
}

/** GET `/api/caja-conectada/pendientes/:id/renglones`: what the till needs to enter a refused sale again. */
export interface VentaParaCargar {
  renglones: RenglonParaCargar[];
  cliente: string | null;
  clienteId?: number | undefined;
  /** Of the invoice that its customer was promised. */
  receptor?: Receptor | undefined;
  pagos: {
    medio: string;
    importeCentavos: number;
    cuotas?: number;
    /** A voucher's. */
    codigo?: string;
  }[];
  fecha: string;
  /** How many of its lines name an article that is no longer sold. */
  faltan: number;
  /** Those, as in "2 × Alfajor". */
  faltantes: string[];
  /** What it charged, as in "una reserva". Entered again the sale is tied to none, and takes its goods from the stock. */
  papel?: string | undefined;
}

export interface RenglonParaCargar {
  varianteId: number;
  productoId: number;
  nombre: string;
  unidad: Unidad;
  precioCentavos: number;
  cantidad: number;
  /** In centavos. */
  descuento?: number;
  precioFijo: true;
  controlaStock: boolean;
}
