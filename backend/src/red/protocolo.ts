/** What the main PC and its registers agree on, beside the envelope (`cifrado.ts`). */
import type { Campos } from '../lib/nucleo/entrada.ts';

/** The main PC's routes for its registers. The first two travel in clear. They answer to this spelling alone. */
export const RUTAS = {
  hola: '/api/puestos/hola',
  emparejar: '/api/puestos/emparejar',
  ping: '/api/puestos/ping',
  sesion: '/api/puestos/sesion',
  copia: '/api/puestos/copia',
  ventaSinConexion: '/api/puestos/venta-sin-conexion',
  espera: '/api/puestos/espera',
} as const;

/** Outside the envelope: the register's id, and its clock in milliseconds. */
export const ENCABEZADO_PUESTO = 'tvl-puesto';
export const ENCABEZADO_HORA = 'tvl-hora';
export const TIPO_CIFRADO = 'application/octet-stream';

/** With a check: the `version` that the register's copy has. */
export const ENCABEZADO_VERSION = 'tvl-version';

/** Inside the envelope, on the way to the API. */
export const ENCABEZADOS_PEDIDO = [
  'authorization',
  'content-type',
  'tvl-id-venta',
  'tvl-restaurada',
  ENCABEZADO_VERSION,
] as const;

/** Of an answer, those that go on to the register's screen. */
export const ENCABEZADOS_PANTALLA = [
  'content-type',
  'tvl-cambio',
  'tvl-cobro',
  'content-disposition',
  'cache-control',
  'x-content-type-options',
  // An attachment's own: under that of the screens, a PDF can't be shown in a frame.
  'content-security-policy',
  'tvl-restaurada',
] as const;

export const ENCABEZADOS_RESPUESTA = [...ENCABEZADOS_PANTALLA, 'tvl-restaurando'] as const;

/** The largest sealed request that the main PC reads. */
export const MAXIMO_PEDIDO = 60 * 1024 * 1024;

/** The datagram that a main PC answers with its `Anuncio`. */
export const MENSAJE_BUSCAR = 'TVL-BUSCAR-PRINCIPAL-1';

export interface Saludo {
  tvl: 1;
  comercio: string;
  equipo: string;
}

export interface Anuncio extends Saludo {
  puerto: number;
}

/** The answer to {codigo, nombre, publica}. */
export interface Emparejada {
  puestoId: number;
  publica: string;
  /** The 32 bytes of the register's key, in an envelope, as base64. */
  claveCifrada: string;
  comercio: string;
  equipo: string;
}

export interface Ping {
  ok: true;
  version: string;
  /** The register's. */
  nombre: string;
  comercio: string;
  /** The sales that the register put aside and nobody has taken back. */
  esperas: number[];
}

/** How far a copy has come. */
export interface PosicionDeCopia {
  /** The main PC's list of changes that it follows. */
  serie: string;
  /** The last of them that it has. */
  cambio: number;
  /** While a new copy is being made: the row after which it goes on. */
  tras?: { tabla: string; fila: number } | undefined;
}

/** Without a position, or with one that the main PC can't go on from, the answer begins a new copy. */
export interface PedidoDeCopia {
  posicion?: PosicionDeCopia | undefined;
  /** Rows that the register changed by itself, and needs again as they are at the main PC. */
  propias?: [tabla: string, fila: number][];
}

/** A few rows, all of them as they were when the main PC answered. They bring a copy to `posicion`. */
export interface TramoDeCopia {
  /** Begins a new copy: what its tables, indexes and triggers are made with. */
  esquema?: { tipo: string; nombre: string; sql: string }[];
  tablas: TrozoDeTabla[];
  posicion: PosicionDeCopia;
  /** The main PC's, when the copy now lacks nothing. */
  version: string | null;
}

export interface TrozoDeTabla {
  tabla: string;
  /** The first is `rowid`. */
  columnas: string[];
  filas: (string | number | null)[][];
  /** By their `rowid`. */
  borradas: number[];
}

/**
 * Asks for a new token, without the PIN. Every sign-in made for a register, at the main PC or in a copy, answers
 * `marcaPin` beside its token, and so does the main PC when somebody sets their own PIN: the register keeps it from its
 * screens. Once that PIN has changed, the answer is 401.
 */
export interface PedidoDeSesion {
  usuarioId: number;
  marcaPin: string;
}

export interface VentaSinConexion {
  idLocal: string;
  usuarioId: number;
  fecha: string;
  /** It reached the main PC before a restore, and somebody had annulled it there. */
  anulada?: boolean | undefined;
  /**
   * A sale as a till sends it, with the prices charged and its promotions in `descuentoCentavos`. Each payment says
   * its `recargoCentavos`, negative for a discount and also when 0. `autorizacion` is {usuarioId}, without the PIN.
   * `enDudaDesde` is when the sale may have reached the main PC unheard, if it may.
   * `altas` tells the rows that it names from others with their ids (`ventas/altas.ts`), and `vendio` is the name of
   * whoever sold, should a restore have taken their id.
   */
  entrada: Campos;
}

export interface VentaRecibida {
  ventaId: number;
  numero: number;
  repetida?: true;
}

/** A sale on hold, of which the main PC may not know yet that it is there, or that the register took it back. */
export interface EsperaDeCaja {
  /** The register's name for one that it put aside, should the main PC not have it. Null for another PC's. */
  idLocal: string | null;
  /** The main PC's. */
  id: number | null;
  nombre: string;
  datos: unknown;
  creado: string;
  usuarioId: number | null;
  retomada: boolean;
}

export interface EsperaRecibida {
  id: number;
  /** false: somebody has taken it back. */
  sigue: boolean;
}

export const CAJA_ANTERIOR = 'Esta caja tiene una versión anterior de Torvelo.';
export const ACTUALIZA_LA_CAJA = 'Actualizá esta caja: cerrá Torvelo y abrilo de nuevo con internet.';
