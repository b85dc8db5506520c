/** Charging with Mercado Pago, as the online service and the shop speak of it. */
import { texto } from './formato.ts';
import { campos } from './tablas.ts';

/** The smallest charge of any kind, in centavos. */
export const MINIMO_MP = 100;
export const MINIMO_QR_MP = 1500;

/** The `error` of the 409 that the shop tells apart from any other. */
export const MP_SIN_CUENTA = 'El comercio no conectó su cuenta de Mercado Pago';

export interface EstadoMp {
  habilitado: boolean;
  conectado: boolean;
  cuenta: string | null;
  /** No real money moves. */
  prueba: boolean;
  /** Why the last try to link an account came to nothing. */
  ultimoIntento: string | null;
  /** What Mercado Pago objects to the shop's address. */
  problemaLocal: string | null;
}

export interface CobroMp {
  id: number;
  tipo: 'qr' | 'point';
  importeCentavos: number;
  /** Any but `pagado`, `cancelado`, `rechazado` and `devuelto` means that it isn't confirmed yet. */
  estado: string;
  /** What the customer scans. */
  qrData: string | null;
  detalle: string | null;
  vence: string | null;
}

export const sinConfirmar = (estado: string) =>
  !['pagado', 'cancelado', 'rechazado', 'devuelto'].includes(estado);

/** The kind of charge that can pay in that way, if any. */
export function tipoDeCobro(medio: string): CobroMp['tipo'] | undefined {
  if (medio === 'qr') return 'qr';
  return medio === 'debito' || medio === 'credito' ? 'point' : undefined;
}

/** Of a sale's payment. `a_mano` is the cashier's word, with no charge behind it. */
export type MarcaMp = 'pagado' | 'a_mano' | 'devuelto';

/** What the customer scans: the till's printed sign, the screen, or either. */
export const MODOS_MP = ['mostrador', 'pantalla', 'ambos'] as const;
export type ModoMp = (typeof MODOS_MP)[number];

export interface TerminalMp {
  id: string;
  nombre: string;
}

/** Each with a point of reference, in degrees. */
export const PROVINCIAS_AR = [
  { nombre: 'Buenos Aires', lat: -34.9214, lon: -57.9545 },
  { nombre: 'Ciudad Autónoma de Buenos Aires', lat: -34.6037, lon: -58.3816 },
  { nombre: 'Catamarca', lat: -28.4696, lon: -65.7852 },
  { nombre: 'Chaco', lat: -27.4512, lon: -58.9867 },
  { nombre: 'Chubut', lat: -43.3002, lon: -65.1023 },
  { nombre: 'Córdoba', lat: -31.4201, lon: -64.1888 },
  { nombre: 'Corrientes', lat: -27.4692, lon: -58.8306 },
  { nombre: 'Entre Ríos', lat: -31.7319, lon: -60.5238 },
  { nombre: 'Formosa', lat: -26.1849, lon: -58.1731 },
  { nombre: 'Jujuy', lat: -24.1858, lon: -65.2995 },
  { nombre: 'La Pampa', lat: -36.6167, lon: -64.2833 },
  { nombre: 'La Rioja', lat: -29.4131, lon: -66.8558 },
  { nombre: 'Mendoza', lat: -32.8895, lon: -68.8458 },
  { nombre: 'Misiones', lat: -27.3671, lon: -55.8961 },
  { nombre: 'Neuquén', lat: -38.9516, lon: -68.0591 },
  { nombre: 'Río Negro', lat: -40.8135, lon: -62.9967 },
  { nombre: 'Salta', lat: -24.7821, lon: -65.4232 },
  { nombre: 'San Juan', lat: -31.5375, lon: -68.5364 },
  { nombre: 'San Luis', lat: -33.295, lon: -66.3356 },
  { nombre: 'Santa Cruz', lat: -51.623, lon: -69.2168 },
  { nombre: 'Santa Fe', lat: -31.6333, lon: -60.7 },
  { nombre: 'Santiago del Estero', lat: -27.7951, lon: -64.2615 },
  { nombre: 'Tierra del Fuego', lat: -54.8019, lon: -68.303 },
  { nombre: 'Tucumán', lat: -26.8083, lon: -65.2176 },
] as const;

/** The first thing that the shop's address lacks, or null. */
export function problemaDireccionMp(direccion: unknown): string | null {
  const { calle, numero, localidad, provincia } = campos(direccion);
  if (!texto(calle).trim()) return 'Escribí la calle del local.';
  if (!texto(numero).trim()) return 'Escribí el número (si no tiene, poné S/N).';
  if (!texto(localidad).trim()) return 'Escribí la localidad.';
  return PROVINCIAS_AR.some(({ nombre }) => nombre === provincia) ? null : 'Elegí la provincia.';
}
