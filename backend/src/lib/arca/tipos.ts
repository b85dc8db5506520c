import { ErrorUsuario } from '../nucleo/errores.ts';

/** What the queue needs of the tax agency: the real one, or its simulator. */
export interface ServicioArca {
  probar(): Promise<void>;
  /** 0 when that numbering hasn't begun. */
  ultimoAutorizado(puntoVenta: number, tipo: number): Promise<number>;
  solicitarCae(solicitud: SolicitudCae): Promise<Autorizacion>;
  /** Nothing only when the agency says that it has no such voucher. */
  consultar(puntoVenta: number, tipo: number, numero: number): Promise<Emitido | undefined>;
}

export interface SolicitudCae {
  puntoVenta: number;
  tipo: number;
  numero: number;
  /** 1 is goods. */
  concepto: number;
  docTipo: number;
  docNro: string;
  fecha: string;
  totalCentavos: number;
  netoCentavos: number;
  ivaCentavos: number;
  exentoCentavos: number;
  condicionIvaReceptor: number;
  iva: readonly { id: number; baseCentavos: number; importeCentavos: number }[];
  /** The invoice that a credit note corrects. */
  asociado?: { tipo: number; puntoVenta: number; numero: number; fecha: string } | undefined;
  servicio?: { desde: string; hasta: string; vencePago: string };
}

export interface Autorizacion {
  cae: string;
  caeVence: string;
  observaciones: string[];
}

/** A voucher in the agency's books. */
export interface Emitido {
  numero: number;
  fecha: string;
  totalCentavos: number;
  docNro: string;
  cae: string;
  caeVence: string;
  /** Where the agency tells them: they tell apart two vouchers of one total and buyer. */
  netoCentavos?: number | undefined;
  numeroAsociado?: number | undefined;
}

/** The agency wasn't there, or isn't working for now. What it was asked may have been done all the same. */
export class ErrorConexionArca extends Error {
  override readonly name = 'ErrorConexionArca';
}

export const sinConexionConArca = (cause?: unknown) =>
  new ErrorConexionArca('No hay conexión con ARCA.', { cause });

/** The agency said no. */
export class RechazoArca extends Error {
  override readonly name = 'RechazoArca';
  readonly mensajes: readonly string[];
  readonly codigos: readonly number[];

  constructor(mensajes: readonly string[], codigos: readonly number[] = []) {
    super(mensajes.join(' · '));
    this.mensajes = mensajes;
    this.codigos = codigos;
  }
}

/** What a person reads of a failure. */
export function mensajeDeError(error: unknown): string {
  if (error instanceof RechazoArca) return `ARCA dice: ${error.message}`;
  if (error instanceof ErrorConexionArca || error instanceof ErrorUsuario) return error.message;
  return 'No se pudo hablar con ARCA.';
}
