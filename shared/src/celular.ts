import type { Unidad } from './productos.ts';
import type { ResumenSemanal } from './semanal.ts';

/**
 * What the shop leaves, sealed, for the owner's phone.
 * The labels and the AAD text may never change once released: every linked phone depends on them.
 */

export const CELULAR_MINUTOS = 5;
/** A summary that hasn't changed goes up again after this long. */
export const CELULAR_MINUTOS_SIN_CAMBIOS = 30;
/** Of all people together. */
export const CELULAR_VINCULOS_MAX = 10;

export const CELULAR_ETIQUETA_CIFRAR = 'tvl-celular-datos-v1';
export const CELULAR_ETIQUETA_PIN = 'tvl-celular-pin-1';

export const celularAad = (vinculoId: number) => `tvl-celular-aad-1:${vinculoId}`;

/** A block that the person may not see is absent. */
export interface ResumenCelular {
  formato: 1;
  generado: string;
  comercio: string;
  persona: string;
  hoy?: {
    ventas: number;
    totalCentavos: number;
    mediaCentavos: number;
    gananciaCentavos: number;
    /** Absent from a shop with an older version. */
    sinCostoCentavos?: number;
    /** The same day of last week, up to the same time. */
    anterior: { ventas: number; totalCentavos: number };
  };
  masVendidos?: HoyYSemana<{ nombre: string; unidad: Unidad; cantidad: number; totalCentavos: number }>;
  vendedores?: HoyYSemana<{ nombre: string; ventas: number; totalCentavos: number }>;
  /** Last week, Monday to Sunday, with its chat message. */
  semana?: ResumenSemanal & { mensaje: string };
  caja?: {
    abiertas: {
      nombre: string;
      usuario: string;
      desde: string;
      ventas: number;
      totalCentavos: number;
      /** For owners only. */
      efectivoCentavos: number | null;
    }[];
    ultimoCierre: {
      nombre: string;
      usuario: string;
      cerrada: string;
      diferenciaCentavos: number | null;
    } | null;
  };
  reponer?: { total: number; articulos: { nombre: string; stock: number; minimo: number; unidad: Unidad }[] };
  fiado?: {
    clientes: number;
    totalCentavos: number;
    /** How many owe more than their limit. */
    pasados: number;
    deudores: { nombre: string; saldoCentavos: number; desde: string | null }[];
  };
}

/** `semana` is today and the six days before it. */
export interface HoyYSemana<Fila> {
  hoy: Fila[];
  semana: Fila[];
}
