import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { redondear } from '#shared/formato.ts';
import type { Unidad } from '#shared/productos.ts';
import { esClaveDe } from '#shared/tablas.ts';
import type { MedioVenta, PorVolver } from '#shared/ventas.ts';
import {
  A_CARGO_DEL_CLIENTE,
  ANTICIPOS,
  type CamposDeLaVenta,
  type CamposDelComprador,
  type CamposDelPago,
  type DelPapel,
  EN_LA_VENTA,
  RENGLONES,
  type ReglaDeAnticipo,
  type ReglaDeRenglon,
} from './reglas.ts';

/** A sale until it is charged. Plain data: it is kept through a reload, and travels whole when it is put on hold. */
export interface Borrador extends CamposDeLaVenta {
  formato: 1;
  id: string;
  renglones: readonly Renglon[];
  /** The key of the line that the keys act on. */
  actual?: number;
  cliente?: Comprador;
  /** For the ticket of somebody who isn't among the customers. */
  nombre?: string;
  telefono?: string;
  listaId: number | null;
  rebaja?: Rebaja;
  anticipos: readonly Anticipo[];
  /** The parts that are paid already, when it is paid in several ways. */
  pagos: readonly Pago[];
  vendedorId?: number;
  notas?: string;
  /** Set while nobody knows whether the service registered it. A register keeps `cuerpo`, to send it again. */
  envio?: { instante: string; usuario: string; cuerpo?: object };
}

export interface Renglon {
  clave: number;
  productoId: number;
  varianteId: number;
  nombre: string;
  unidad: Unidad;
  /** Positive, also of what comes back. */
  cantidad: number;
  /** What the service charges, or gives back, for one of it unless it is told another price. */
  listaCentavos: number;
  precioCentavos?: number;
  rebaja?: Rebaja;
  origen?: Origen;
  /** Of what comes back. */
  porVolver?: PorVolver;
  foto?: string | null;
  /** When it was added, of an article whose stock is kept. */
  stock?: number;
}

export type RenglonNuevo = Omit<Renglon, 'clave'>;

type Origen =
  // `precioCentavos`: the price that the paper agreed, which needs nobody's consent; nor does its discount, for as much.
  | {
      tipo: keyof typeof RENGLONES;
      itemId: number;
      /** Where a sale may have lines of several. */
      papelId?: number;
      precioCentavos?: number;
      descuento?: { centavos: number; desde: number };
    }
  | {
      tipo: 'ticket';
      itemId: number;
      ventaNumero: number;
      maximo: number;
      perdida?: string;
      /** Of a work: it never left, and is cancelled. */
      sinEntregar?: boolean;
    }
  | { tipo: 'sinTicket'; itemId?: undefined };

/** `desde`: it was agreed for that many, and shrinks with what is taken of them. */
export type Rebaja = { porcentaje: number } | { centavos: number; desde?: number };

export type Comprador = CamposDelComprador &
  Pick<
    Cliente,
    'id' | 'nombre' | 'telefono' | 'saldoCentavos' | 'topeCentavos' | 'listaId' | 'talle' | 'notas'
  >;

/** Money that the shop has already. It pays as much of the sale as it can. */
export interface Anticipo {
  medio: keyof typeof ANTICIPOS;
  /** The service knows it by one of the two. */
  refId?: number;
  codigo?: string;
  nombre: string;
  saldoCentavos: number;
}

/** It is sent whole, with any field of its own that a way to pay gives it. */
export interface Pago extends CamposDelPago {
  medio: MedioVenta;
  /** Its part of the total, without the surcharge. */
  importeCentavos: number;
  recibidoCentavos?: number;
  cuotas?: number;
}

export function borradorNuevo(): Borrador {
  return { formato: 1, id: crypto.randomUUID(), renglones: [], listaId: null, anticipos: [], pagos: [] };
}

/** Whether what was stored was written by this version of the till. */
export function esBorrador(datos: unknown): datos is Borrador {
  return typeof datos === 'object' && datos !== null && 'formato' in datos && datos.formato === 1;
}

/** Whether there is anything in it that somebody would miss. */
export const estaEmpezada = (b: Borrador) => b.renglones.length + b.anticipos.length + b.pagos.length > 0;

export const vuelve = ({ origen }: RenglonNuevo) => origen?.tipo === 'ticket' || origen?.tipo === 'sinTicket';

/** That of the paper that a line comes from. */
export const reglaDelRenglon = ({ origen }: RenglonNuevo): Partial<ReglaDeRenglon> =>
  esClaveDe(RENGLONES, origen?.tipo) ? RENGLONES[origen.tipo] : {};

export const reglaDelAnticipo = ({ medio }: Anticipo): ReglaDeAnticipo => ANTICIPOS[medio];

export const vaEntero = (r: RenglonNuevo) => reglaDelRenglon(r).entero === true;

export const sigueLaLista = (r: RenglonNuevo) => !vuelve(r) && !reglaDelRenglon(r).conSuPrecio;

export const maximoDe = ({ origen }: RenglonNuevo) => (origen?.tipo === 'ticket' ? origen.maximo : Infinity);

export const renglonActual = (b: Borrador) => b.renglones.find((r) => r.clave === b.actual);

/** More of the same joins its line, where promotions count it. Bringing the same paper's line again replaces it. */
export function agregar(b: Borrador, nuevo: RenglonNuevo): Borrador {
  const { tipo, itemId } = nuevo.origen ?? {};
  const repetido =
    itemId && b.renglones.find(({ origen }) => origen?.tipo === tipo && origen?.itemId === itemId);
  if (repetido) return cambiarRenglon(b, repetido.clave, nuevo);

  const igual =
    seJunta(nuevo) &&
    b.renglones.find((r) => r.varianteId === nuevo.varianteId && r.origen?.tipo === tipo && seJunta(r));
  if (igual) return cambiarRenglon(b, igual.clave, { ...nuevo, cantidad: igual.cantidad + nuevo.cantidad });

  const clave = Math.max(0, ...b.renglones.map((r) => r.clave)) + 1;
  return { ...b, renglones: [...b.renglones, { ...nuevo, clave }], actual: clave };
}

const seJunta = (r: RenglonNuevo) =>
  r.unidad === 'u' && r.precioCentavos === undefined && !r.rebaja && r.origen?.itemId === undefined;

export function cambiarRenglon(b: Borrador, clave: number, cambios: Partial<RenglonNuevo>): Borrador {
  return {
    ...b,
    actual: clave,
    renglones: b.renglones.map((r) => (r.clave === clave ? { ...r, ...cambios } : r)),
  };
}

/** One more or one fewer of the current line, as far as it can go. */
export function sumarAlActual(b: Borrador, paso: 1 | -1): Borrador {
  const renglon = renglonActual(b);
  if (!renglon || vaEntero(renglon)) return b;
  const cantidad = redondear(renglon.cantidad + paso);
  return cantidad > 0 && cantidad <= maximoDe(renglon) ? cambiarRenglon(b, renglon.clave, { cantidad }) : b;
}

/** The current line, and those that can't be parted from it. */
export function actualYLosSuyos(b: Borrador): Renglon[] {
  const actual = renglonActual(b);
  if (!actual) return [];
  return reglaDelRenglon(actual).trabado
    ? b.renglones.filter((r) => r.origen?.tipo === actual.origen?.tipo)
    : [actual];
}

export function quitarActual(b: Borrador): Borrador {
  const quitados = actualYLosSuyos(b);
  return sinRenglones(b, (r) => quitados.includes(r));
}

export function sinRenglones(b: Borrador, sale: (r: Renglon) => boolean): Borrador {
  const lugar = b.renglones.findIndex((r) => r.clave === b.actual);
  const renglones = b.renglones.filter((r) => !sale(r));
  const actual = renglonActual({ ...b, renglones }) ?? renglones[lugar] ?? renglones.at(-1);
  return { ...b, renglones, actual: actual?.clave };
}

export function moverActual(b: Borrador, paso: 1 | -1): Borrador {
  const vecino = b.renglones[b.renglones.findIndex((r) => r.clave === b.actual) + paso];
  return vecino ? { ...b, actual: vecino.clave } : b;
}

/** `precios` goes from variant to centavos. */
export function conPrecios(b: Borrador, precios: Readonly<Record<string, number>>): Borrador {
  const alDia = (r: Renglon) => ({ ...r, listaCentavos: precios[r.varianteId] ?? r.listaCentavos });
  return { ...b, renglones: b.renglones.map((r) => (sigueLaLista(r) ? alDia(r) : r)) };
}

/** What belonged to the customer before goes with them. */
export function conCliente(b: Borrador, cliente: Comprador | undefined): Borrador {
  if (cliente && cliente.id === b.cliente?.id) {
    // One that was chosen for this sale alone stays.
    const listaId = b.listaId === b.cliente.listaId ? cliente.listaId : b.listaId;
    return { ...b, cliente, listaId };
  }
  const deOtro: Borrador = {
    ...b,
    cliente,
    nombre: undefined,
    telefono: undefined,
    listaId: cliente?.listaId ?? (b.cliente?.listaId ? null : b.listaId),
    pagos: b.pagos.filter((pago) => !A_CARGO_DEL_CLIENTE.includes(pago.medio)),
  };
  return Object.assign(deOtro, ...EN_LA_VENTA.map((regla) => regla.conCliente?.(b, cliente)));
}

/** Each one counts once. An insurer pays its own share; what would be lost is used up before what keeps. */
export function conAnticipo(b: Borrador, nuevo: Anticipo): Borrador {
  const cual = (a: Anticipo) => `${a.medio} ${a.codigo ?? a.refId}`;
  const turno = (a: Anticipo) => (a.medio === 'cuenta' ? 0 : reglaDelAnticipo(a).seCierra ? 1 : 2);
  const anticipos = [...b.anticipos.filter((a) => cual(a) !== cual(nuevo)), nuevo];
  return { ...b, anticipos: anticipos.toSorted((una, otra) => turno(una) - turno(otra)) };
}

export function conPapel(b: Borrador, { renglones, anticipos = [], campos }: DelPapel): Borrador {
  return { ...anticipos.reduce(conAnticipo, renglones.reduce(agregar, b)), ...campos?.(b) };
}

/** The ids of their papers. */
export const anticiposDe = (b: Borrador, medio: Anticipo['medio']) =>
  b.anticipos.filter((a) => a.medio === medio).map(({ refId }) => refId);
