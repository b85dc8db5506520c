import { redondear } from './formato.ts';
import type { Unidad } from './productos.ts';

/**
 * What the shop and the phones of its presellers and drivers say to each other, sealed, through the online service.
 * The labels and the AAD texts may never change once released: every linked phone depends on them.
 */

export const TIPOS_VINCULO = ['preventista', 'chofer'] as const;

export type TipoVinculo = (typeof TIPOS_VINCULO)[number];

/** The page of the online service that each kind of link opens. */
export const PAGINA_DE_VINCULO = { preventista: '/preventa', chofer: '/reparto' } as const;

/** The feature and the permission that each kind needs, and its words: `para` completes "el permiso para ". */
export const CLASES_DE_VINCULO = {
  preventista: {
    funcion: 'preventistas',
    modulo: 'preventa',
    plural: 'preventistas',
    para: 'tomar pedidos desde el celular',
  },
  chofer: { funcion: 'reparto', modulo: 'chofer', plural: 'choferes', para: 'repartir con el celular' },
} as const;

/** Of each kind. */
export const PREVENTA_VINCULOS_MAX = 30;
export const PREVENTA_MINUTOS_PEDIDOS = 1;
export const PREVENTA_MINUTOS_CATALOGO = 5;
/** A catalogue that hasn't changed goes up again after this long. */
export const PREVENTA_MINUTOS_SIN_CAMBIOS = 30;

export const PREVENTA_ETIQUETA_CIFRAR = 'tvl-preventa-datos-v1';
export const PREVENTA_ETIQUETA_PEDIDO = 'tvl-preventa-pedido-v1';
export const PREVENTA_ETIQUETA_PIN = 'tvl-preventa-pin-v1';

export const preventaAadDatos = (vinculoId: number) => `tvl-preventa-datos:${vinculoId}`;
export const preventaAadPedido = (vinculoId: number) => `tvl-preventa-pedido:${vinculoId}`;

/** The longest sealed catalogue that the service takes, in characters. */
export const CATALOGO_MAX = 12_000_000;
/** The longest reference of a message or of a customer made on a phone. It holds no ":". */
export const REF_MAX = 40;
/** The lines of an order, or the returns of a stop, that the shop reads. */
export const MENSAJE_RENGLONES_MAX = 300;
export const PARADA_COBROS_MAX = 6;

/** From day 1 to day 6. */
export const DIAS_DE_VISITA = ['Lun', 'Mar', 'Mié', 'Jue', 'Vie', 'Sáb'];

export const PREFIJO_FOTO = 'data:image/jpeg;base64,';
/** A shop's photo on its way to a driver, in bytes. */
export const FOTO_BYTES_MAX = 110_000;
/** All the photos of one driver's catalogue, in characters. */
export const FOTOS_MAX = 1_800_000;
/** A photo that a phone sends, in characters after its prefix. */
export const FOTO_ENVIADA_MAX = 180_000;

export interface Ubicacion {
  lat: number;
  lng: number;
  /** In metres. */
  precision: number | null;
}

/** A place in Argentina, or nothing. */
export function validarUbicacion(valor: unknown): Ubicacion | undefined {
  if (typeof valor !== 'object' || valor === null || !('lat' in valor && 'lng' in valor)) return undefined;
  const { lat, lng } = valor;
  if (!entre(lat, -56, -20) || !entre(lng, -75, -52)) return undefined;
  const precision = 'precision' in valor ? valor.precision : null;
  return {
    lat: redondear(lat, 6),
    lng: redondear(lng, 6),
    precision: entre(precision, 0, Number.MAX_VALUE) ? Math.round(precision) : null,
  };
}

function entre(valor: unknown, minimo: number, maximo: number): valor is number {
  return typeof valor === 'number' && valor >= minimo && valor <= maximo;
}

// --- From the shop to the phone. The names are short because they travel over mobile data. --------

/** Centavos, by the id of the price list. */
export type PreciosDeLista = Record<string, number>;

export interface CatalogoPreventista {
  formato: 1;
  generado: string;
  comercio: string;
  persona: string;
  listas: { id: number; nombre: string }[];
  articulos: ArticuloDeCatalogo[];
  clientes: ClienteDeCatalogo[];
  /** The conditions before VAT. */
  iva: { id: number; n: string }[];
  /** The id that each customer made on this phone got, by the phone's reference. */
  nuevos?: Record<string, number>;
  /** Those of them that the shop has deleted since. */
  borrados?: string[];
  pedidos: PedidoDeCatalogo[];
}

export interface ArticuloDeCatalogo {
  /** The variant. */
  v: number;
  n: string;
  /** Its first code. */
  c: string | null;
  /** Its category. */
  k: string | null;
  u: Unidad;
  p: number;
  pl?: PreciosDeLista;
  /** Stock that no order has taken; null where none is kept. */
  libre: number | null;
  /** Its largest pack: the pack's variant, its units and its prices. */
  b?: { v: number; n: number; p: number; pl?: PreciosDeLista };
}

export interface ClienteDeCatalogo {
  id: number;
  n: string;
  cod: string | null;
  /** Address, telephone and zone. */
  d: string | null;
  t: string | null;
  z: string | null;
  /** Visiting days: 1 is Monday, 6 Saturday. */
  dias: number[];
  /** Their price list. */
  l: number | null;
  deuda: number;
  tope: number | null;
  /** The shop has no photo of theirs. */
  sf?: 1;
  /** Nor their location. */
  su?: 1;
  /** This preseller's own. */
  m?: 1;
  /** Their last order: its date, and each line's variant and quantity. */
  ult?: { f: string; items: { v: number; c: number }[] };
}

export interface PedidoDeCatalogo {
  /** The phone's reference; null when it was entered at a PC. */
  ref: string | null;
  numero: number;
  cliente: string;
  total: number;
  estado: string;
  fecha: string;
}

export interface CatalogoChofer {
  formato: 1;
  modo: 'chofer';
  generado: string;
  comercio: string;
  persona: string;
  hojas: HojaDeCatalogo[];
  /** Why goods come back, and whether they go back to stock. */
  motivos: { id: string; n: string; stock: boolean }[];
}

export interface HojaDeCatalogo {
  id: number;
  numero: number;
  fecha: string;
  vehiculo: string | null;
  paradas: ParadaDeCatalogo[];
  /** When the shop went back to a backup, if the sheet is newer: what was entered by data from before is another's. */
  tras?: string;
}

export type ResultadoDeEntrega = 'entregado' | 'parcial' | 'no_entregado';

export interface ParadaDeCatalogo {
  id: number;
  orden: number;
  /** Without it the phone can't say whose shop a photo or a location is. */
  clienteId: number;
  cliente: string;
  cod: string | null;
  d: string | null;
  t: string | null;
  z: string | null;
  total: number;
  /** What they owed before this delivery; of several to one customer, the first still to do says it. */
  deuda: number;
  /** Each line's name, quantity, unit price and unit, which earlier versions didn't say. */
  items: { id: number; n: string; c: number; p: number; u?: Unidad }[];
  ubic: Ubicacion | null;
  /** A data URL. */
  foto?: string;
  notas: string | null;
  /** How the office settled it, and what it booked as collected, which earlier versions didn't say. */
  rendida: ResultadoDeEntrega | null;
  cobrado?: number;
  /** The driver's report, as the shop has it. */
  informe: { resultado: ResultadoDeEntrega; cobrado: number; fecha: string } | null;
}

// --- From the phone to the shop, which trusts none of it -----------------------------------------

export type Mensaje = (MensajePedido | MensajeParada | MensajeDatosCliente) & {
  /** The `generado` of the catalogue that it was entered by, which earlier versions didn't say. */
  segun?: string;
};

/** With a `cliente` and no lines, it only brings the customer. */
export interface MensajePedido {
  clienteId?: number;
  cliente?: ClienteDelCelular;
  items?: { varianteId: number; cantidad: number }[];
  notas?: string;
  entrega?: string;
}

export interface ClienteDelCelular {
  ref: string;
  nombre: string;
  documento?: string;
  direccion?: string;
  telefono?: string;
  dias?: number[];
  condicionIva?: number;
  foto?: string;
  ubicacion?: Ubicacion;
}

export interface MensajeParada {
  parada: {
    hojaId: number;
    paradaId: number;
    resultado: ResultadoDeEntrega;
    cobros: CobroDelChofer[];
    vuelven?: { itemId: number; cantidad: number; motivo: string }[];
    motivo?: string;
    notas?: string;
  };
  /** When the driver entered it: of several for a stop, the latest counts. */
  creado: string;
}

export interface CobroDelChofer {
  medio: 'efectivo' | 'transferencia' | 'cheque';
  importeCentavos: number;
  cheque?: {
    tipo: 'fisico' | 'echeq';
    banco: string;
    numero: string;
    pago: string;
    librador: string;
    cuit: string | null;
  };
}

interface MensajeDatosCliente {
  datosCliente: { clienteId: number; ubicacion?: Ubicacion; foto?: string };
}
