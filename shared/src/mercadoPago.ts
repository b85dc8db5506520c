/** Charging with Mercado Pago, as the online service and the shop speak of it. */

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

export interface TerminalMp {
  id: string;
  nombre: string;
}
