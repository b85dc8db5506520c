import type { MedioVenta } from '#shared/ventas.ts';
import * as facturas from '@/arca/facturas/reglas.ts';
import * as obras from '@/distribucion/obras/reglas.ts';
import * as pedidos from '@/distribucion/pedidos/reglas.ts';
import * as bicis from '@/oficios/bicis/reglas.ts';
import * as mascotas from '@/oficios/mascotas/reglas.ts';
import * as ordenes from '@/oficios/ordenes/reglas.ts';
import * as turnos from '@/oficios/turnos/reglas.ts';
import type * as cajaConectada from '@/red/terminal/reglas.ts';
import * as pruebas from '@/ventas/a-prueba/reglas.ts';
import * as apartados from '@/ventas/apartados/reglas.ts';
import * as frecuentes from '@/ventas/beneficios/reglas.ts';
import * as encargos from '@/ventas/encargos/reglas.ts';
import type * as mercadoPago from '@/ventas/mercadoPago/reglas.ts';
import * as presupuestos from '@/ventas/presupuestos/reglas.ts';
import * as vales from '@/ventas/vales/reglas.ts';
import type { Anticipo, Borrador, Comprador, RenglonNuevo } from './borrador.ts';
import type { Sumas } from './sumas.ts';

/**
 * What the areas put into a sale, and what that means for its sums and for the request that registers it. It is
 * the half of their steps (`../pasos.ts`) that needs no browser. Stored sales hold these names: they never change.
 */

/** Lines that come from a paper, by `origen.tipo`. */
export const RENGLONES = {
  presupuesto: presupuestos.RENGLON,
  sena: apartados.RENGLON,
  prueba: pruebas.RENGLON,
  pedido: pedidos.RENGLON,
  orden: ordenes.RENGLON,
  turno: turnos.RENGLON,
};

/** Money that the shop has already, or that somebody else answers for, by `medio`. */
export const ANTICIPOS = {
  sena: apartados.ANTICIPO,
  sena_encargo: encargos.ANTICIPO,
  vale: vales.ANTICIPO,
  cuenta: ordenes.ANTICIPO,
};

/** Payments that the sale's customer will owe: they name that customer, and don't pass to another. */
export const A_CARGO_DEL_CLIENTE: readonly MedioVenta[] = ['cuenta', 'plan'];

// biome-ignore format: one area to a line
export const EN_LA_VENTA: readonly ReglaDeVenta[] = [
  presupuestos.VENTA,
  pedidos.VENTA,
  obras.VENTA,
  frecuentes.VENTA,
  ordenes.VENTA,
  turnos.VENTA,
  mascotas.VENTA,
  bicis.VENTA,
  facturas.VENTA,
];

/** The fields that they keep in the draft. */
// biome-ignore format: one area to a line
export type CamposDeLaVenta =
  & presupuestos.EnLaVenta
  & pedidos.EnLaVenta
  & obras.EnLaVenta
  & ordenes.EnLaVenta
  & turnos.EnLaVenta
  & mascotas.EnLaVenta
  & bicis.EnLaVenta
  & facturas.EnLaVenta
  & cajaConectada.EnLaVenta
  & mercadoPago.EnLaVenta
  & frecuentes.EnLaVenta;

/** And those that they keep of its customer. */
export type CamposDelComprador = frecuentes.EnElComprador & mascotas.EnElComprador & facturas.EnElComprador;

/** And of a payment. */
export type CamposDelPago = bicis.EnElPago & mercadoPago.EnElPago;

export interface ReglaDeRenglon {
  /** Under the line's name. */
  detalle: string;
  /** The field of the request's line that takes `origen.itemId`. */
  campo?: string;
  /** Its quantity can't be changed. */
  entero?: boolean;
  /** It follows no price list and earns no promotion. */
  conSuPrecio?: boolean;
  /** Nothing of it can be changed, and it leaves only with the rest of its paper, which this names: "la orden". */
  trabado?: string;
}

export interface ReglaDeAnticipo<Suyo extends Anticipo = Anticipo> {
  /** Whether the sale has what it was left for. It pays nothing else, and leaves with that. */
  tieneLoSuyo?(anticipo: Suyo, b: Borrador): boolean;
  /** Whether the sale's customer may be the one who left it. */
  esDelCliente?(anticipo: Suyo, b: Borrador): boolean;
  /** How much of it this sale may use, if not all. */
  usable?(anticipo: Suyo, b: Borrador): number;
  /** Whether this sale closes its paper. Absent where what is left is kept, which is why that is used last. */
  seCierra?(anticipo: Suyo, b: Borrador, totalCentavos: number): boolean;
  /** It is sent also when it pays nothing. */
  aunEnCero?: boolean;
  /** Further fields of its payment. */
  campos?: object;
}

export interface ReglaDeVenta {
  /** Its fields of the request. */
  entrada?(b: Borrador, sumas: Sumas): object;
  /** What changes, or must stay, when the sale passes to another customer or to none. */
  conCliente?(antes: Borrador, cliente: Comprador | undefined): Partial<Borrador>;
  /** What it keeps in that sale that belongs to something else there. */
  lazos?(b: Borrador): readonly Lazo[];
}

/** Something in a sale, and what it belongs to. Once it has lost that, it goes too. */
export interface Lazo {
  /** What the cashier calls it, unless it goes unnoticed with what it belongs to. */
  nombre?: string;
  tieneLoSuyo(b: Borrador): boolean;
  /** What the sale is without it. */
  sin(b: Borrador): Partial<Borrador>;
}

/** What a paper brings into a sale. */
export interface DelPapel {
  renglones: readonly RenglonNuevo[];
  anticipos?: readonly Anticipo[];
  campos?(b: Borrador): Partial<Borrador>;
}
