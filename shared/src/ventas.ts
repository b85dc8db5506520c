import { formatearDinero } from './formato.ts';
import { sumarPor } from './tablas.ts';

export * from './promociones.ts';

/**
 * The arithmetic of a sale, in centavos. The screens run it while a sale is put together, the service when it is
 * registered. Every amount that comes out of a product or a quotient goes through `entero`.
 */

/** The nearest whole number; halves go up, negative ones too: -2.5 gives -2. */
export function entero(valor: number): number {
  return Math.round(valor) + 0;
}

/** Beside a profit that counts some of what was sold whole. */
export const decirSinCosto = (centavos = 0) =>
  centavos > 0 && `De ${formatearDinero(centavos)} vendidos no se sabe el costo`;

/** What the shop gets its money with. It sets a surcharge for each and switches off those that it doesn't take. */
export const MEDIOS = ['efectivo', 'debito', 'credito', 'transferencia', 'qr', 'qr_otro'] as const;

/** They settle a sale without new money, each with the record that its payment points to. */
export const MEDIOS_ESPECIALES = [
  'cuenta',
  'vale',
  'sena',
  'sena_encargo',
  'tienda',
  'usado',
  'plan',
] as const;

export type Medio = (typeof MEDIOS)[number];
export type MedioEspecial = (typeof MEDIOS_ESPECIALES)[number];
export type MedioVenta = Medio | MedioEspecial;

export const esMedio = (id: unknown): id is Medio => MEDIOS.some((m) => m === id);
export const esMedioEspecial = (id: unknown): id is MedioEspecial => MEDIOS_ESPECIALES.some((m) => m === id);

/** `cheque` pays debts and deposits, never a sale. */
export const NOMBRE_MEDIO: Readonly<Record<MedioVenta | 'cheque', string>> = {
  efectivo: 'Efectivo',
  debito: 'Débito',
  credito: 'Crédito',
  transferencia: 'Transferencia',
  qr: 'QR',
  qr_otro: 'Otro QR',
  cheque: 'Cheque',
  cuenta: 'Fiado',
  vale: 'Vale',
  sena: 'Seña',
  sena_encargo: 'Seña del encargo',
  tienda: 'Tienda online',
  usado: 'Bici usada',
  plan: 'Cuotas propias',
};

/** The till counts dollars in cash apart. */
export const NOMBRE_MEDIO_CAJA: Readonly<Record<string, string>> = {
  ...NOMBRE_MEDIO,
  efectivo_usd: 'Dólares en efectivo',
};

/** What is collected, with the words for it where nobody wrote any. */
export const NOMBRE_COBRO = {
  fiado: 'Pagos de fiado',
  sena: 'Señas de reservas',
  sena_devolucion: 'Señas devueltas',
  sena_encargo: 'Señas de encargos',
  vale: 'Tarjetas de regalo',
  recarga: 'Recargas y servicios',
  unidad: 'Ventas de unidades',
  unidad_devolucion: 'Devoluciones de señas de unidades',
  cuota: 'Cuotas de planes propios',
} as const;

export interface MedioPago {
  id: Medio;
  nombre: string;
  /** In percent; a negative one is a discount. */
  recargo: number;
  activo: boolean;
}

export const MEDIOS_POR_DEFECTO: readonly MedioPago[] = MEDIOS.map((id) => ({
  id,
  nombre: NOMBRE_MEDIO[id],
  recargo: 0,
  activo: true,
}));

/** Pesos, as they are counted at the till. */
export const BILLETES = [20_000, 10_000, 2000, 1000, 500, 200, 100, 50, 20, 10] as const;

/** How many notes of each kind, by their pesos; and under `monedas`, the coins in centavos. */
export type Conteo = Readonly<Record<string, number | undefined>>;

export function sumarConteo(conteo: Conteo): number {
  return sumarPor(BILLETES, (billete) => (conteo[billete] ?? 0) * billete * 100) + (conteo.monedas ?? 0);
}

/** A way to pay by card: so many instalments, with a surcharge in percent. */
export interface PlanCuotas {
  cuotas: number;
  recargo: number;
}

/** How many companies top-ups are offered for. */
export const EMPRESAS_MAXIMO = 30;

export const PLANES_MAXIMO = 6;
export const REVISAR_CUOTAS = 'Revisá las cuotas: entre 2 y 36, con un recargo de 0 a 300 %.';

export function esPlanValido({ cuotas, recargo }: PlanCuotas): boolean {
  return cuotas >= 2 && cuotas <= 36 && recargo >= 0 && recargo <= 300;
}

export const RECORDATORIOS_POR_DEFECTO = { activo: true, dias: 30, cada: 7 } as const;

export function totalRenglon(precioCentavos: number, cantidad: number, descuentoCentavos = 0): number {
  return Math.max(0, entero(precioCentavos * cantidad) - Math.max(0, entero(descuentoCentavos)));
}

export interface TotalesVenta {
  subtotal: number;
  promo: number;
  descuento: number;
  /** Negative when what comes back is worth more than what goes out. */
  total: number;
}

/** Promotions and discounts come off what goes out, whatever comes back in the same sale. */
export function totalBase(
  renglones: readonly { totalCentavos: number }[],
  descuentoCentavos = 0,
  promoCentavos = 0,
): TotalesVenta {
  const subtotal = sumarPor(renglones, (r) => r.totalCentavos);
  const positivos = sumarPor(renglones, (r) => Math.max(0, r.totalCentavos));
  const promo = Math.min(positivos, Math.max(0, entero(promoCentavos)));
  const descuento = Math.min(positivos - promo, Math.max(0, entero(descuentoCentavos)));
  return { subtotal, promo, descuento, total: subtotal - promo - descuento };
}

interface RenglonVendido {
  precioUnitarioCentavos: number;
  cantidad: number;
  descuentoCentavos: number;
}

/** What one unit that comes back is worth: what was paid for it after everything that the whole sale took off. */
export function precioQueVuelve(
  renglon: RenglonVendido,
  venta: { positivosCentavos: number; promoCentavos: number; descuentoCentavos: number },
): number {
  const { positivosCentavos: positivos, promoCentavos, descuentoCentavos } = venta;
  const factor = positivos > 0 ? (positivos - promoCentavos - descuentoCentavos) / positivos : 1;
  return Math.max(0, entero(porUnidad(renglon) * Math.min(1, Math.max(0, factor))));
}

function porUnidad({ precioUnitarioCentavos, cantidad, descuentoCentavos }: RenglonVendido): number {
  return cantidad === 0 ? 0 : (precioUnitarioCentavos * cantidad - descuentoCentavos) / cantidad;
}

/** A sold line, or what is left of it: as much as can come back. */
export interface PorVolver {
  cantidad: number;
  /** Of one unit. */
  precioCentavos: number;
  /** Of all of it, after everything that the whole sale took off. */
  valorCentavos: number;
  /** Of that, what was never paid: its share of the discount for the way in which the sale was paid. */
  descuentoPagoCentavos: number;
}

export type Vuelta = Pick<PorVolver, 'valorCentavos' | 'descuentoPagoCentavos'>;

/** So many units of it. The last one takes what the rounded price of the others left. */
export function loQueVuelve(queda: PorVolver, cantidad: number): Vuelta {
  const alPrecio = totalRenglon(queda.precioCentavos, cantidad);
  const hasta = cantidad > queda.cantidad ? alPrecio : queda.valorCentavos;
  const valorCentavos = cantidad === queda.cantidad ? hasta : Math.min(hasta, alPrecio);
  const parte = queda.valorCentavos > 0 ? valorCentavos / queda.valorCentavos : 0;
  return { valorCentavos, descuentoPagoCentavos: entero(queda.descuentoPagoCentavos * parte) };
}

/** How much less than a negative total is given back: what goes out in exchange keeps its part of the discount. */
export function descuentoDelReintegro(total: number, vueltas: readonly Vuelta[]): number {
  const valor = sumarPor(vueltas, (v) => v.valorCentavos);
  const descuento = sumarPor(vueltas, (v) => v.descuentoPagoCentavos);
  return total < 0 && valor > 0 ? entero((descuento * -total) / valor) : 0;
}

/** What was agreed off so many of something, for those that are taken. */
export function parteDelDescuento(centavos: number, desde: number, cantidad: number): number {
  return cantidad < desde ? entero((centavos * cantidad) / desde) : centavos;
}

/** Whole parts that add up to the total; the centavos left over go to the largest remainders, the earlier first. */
export function repartir(total: number, pesos: readonly number[]): number[] {
  const suma = sumarPor(pesos, (peso) => peso);
  if (suma === 0) return pesos.map((_, i) => (i === 0 ? total : 0));
  const partes = pesos.map((peso) => {
    const entera = Math.floor((peso * total) / suma);
    return { entera, resto: peso * total - entera * suma };
  });
  const faltan = total - sumarPor(partes, (p) => p.entera);
  const conUnoMas = new Set(partes.toSorted((a, b) => b.resto - a.resto).slice(0, faltan));
  return partes.map((parte) => parte.entera + (conUnoMas.has(parte) ? 1 : 0));
}

export function recargoPago(importeCentavos: number, porcentaje: number): number {
  return entero((importeCentavos * porcentaje) / 100);
}

export interface PagoIndicado {
  /** What a register without connection added, or took off: it stands whatever the percentages say by now. */
  recargoCobradoCentavos?: number | undefined;
  medio: string;
  importeCentavos: number;
  /** The cash that the customer handed over. */
  recibidoCentavos?: number | undefined;
  cuotas?: number | undefined;
}

export interface PagoCalculado {
  medio: string;
  /** Its part of the sale's total. The surcharge comes on top and covers nothing. */
  importeCentavos: number;
  recargoCentavos: number;
  cobradoCentavos: number;
  recibidoCentavos: number;
  vueltoCentavos: number;
  cuotas: number | null;
}

interface PagosCalculados<P extends PagoIndicado = PagoIndicado> {
  pagos: (PagoCalculado & { medio: P['medio'] })[];
  cubierto: number;
  falta: number;
  recargos: number;
  totalFinal: number;
  vuelto: number;
}

export function calcularPagos<P extends PagoIndicado>(
  total: number,
  indicados: readonly P[],
  medios: readonly { id: string; recargo: number }[],
  planes: readonly PlanCuotas[] = [],
): PagosCalculados<P> {
  const pagos = indicados.map((indicado) => calcularPago(indicado, medios, planes));
  const cubierto = sumarPor(pagos, (p) => p.importeCentavos);
  const recargos = sumarPor(pagos, (p) => p.recargoCentavos);
  return {
    pagos,
    cubierto,
    falta: Math.max(0, total - cubierto),
    recargos,
    totalFinal: total + recargos,
    vuelto: sumarPor(pagos, (p) => p.vueltoCentavos),
  };
}

function calcularPago<P extends PagoIndicado>(
  { medio, importeCentavos, recibidoCentavos, cuotas, recargoCobradoCentavos }: P,
  medios: readonly { id: string; recargo: number }[],
  planes: readonly PlanCuotas[],
): PagoCalculado & { medio: P['medio'] } {
  const plan = medio === 'credito' && cuotas ? planes.find((p) => p.cuotas === cuotas) : undefined;
  const porcentaje = (plan ?? medios.find((m) => m.id === medio))?.recargo ?? 0;
  const importe = Math.max(0, entero(importeCentavos));
  const recargo = recargoCobradoCentavos ?? recargoPago(importe, porcentaje);
  // They were agreed on with that surcharge, whether or not the shop still offers them.
  const yaEnCuotas =
    recargoCobradoCentavos !== undefined && medio === 'credito' && Number.isSafeInteger(cuotas);
  const cobrado = importe + recargo;
  const recibido = medio === 'efectivo' ? Math.max(cobrado, entero(recibidoCentavos ?? cobrado)) : cobrado;
  return {
    medio,
    importeCentavos: importe,
    recargoCentavos: recargo,
    cobradoCentavos: cobrado,
    recibidoCentavos: recibido,
    vueltoCentavos: recibido - cobrado,
    cuotas: plan?.cuotas ?? (yaEnCuotas && cuotas && cuotas > 0 ? cuotas : null),
  };
}

export function comisionDe(netoCentavos: number, porcentaje: number): number {
  return Math.max(0, entero((netoCentavos * porcentaje) / 100));
}
