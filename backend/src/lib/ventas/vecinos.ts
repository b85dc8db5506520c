import type { PlanVenta } from '#shared/bicis.ts';
import type { EstadoPedido } from '#shared/distribuidora.ts';
import type { Funcion } from '#shared/funciones.ts';
import type { MarcaMp } from '#shared/mercadoPago.ts';
import type { EstadoObra } from '#shared/obras.ts';
import type { Base } from '../../db/conexion.ts';
import { baseViva } from '../../db/lectores.ts';
import type { Sql } from '../../db/sql.ts';
import type { Comprobante } from '../arca/comprobantes.ts';
import type { DatosFiscales } from '../arca/configuracion.ts';
import type { Salida } from '../catalogo/salidas.ts';
import type { ConfigCobroMp } from '../enLinea/mercadoPago/ajuste.ts';

/**
 * The areas that join a sale from the wings above. `alas.ts` hands them over, and `registrar.ts` and `anular.ts` call
 * them at their place. They run inside the sale's transaction: what they refuse refuses the sale. `reaplicar` takes an
 * annulment back.
 */
export type Vecinos = Readonly<Areas>;

const presentados = new WeakMap<Base, Vecinos>();

export function presentarVecinos(db: Base, vecinos: Vecinos): void {
  presentados.set(db, vecinos);
}

/** Fails rather than let a sale go by without its invoice or its work order. */
export function vecinosDe(db: Base): Vecinos {
  const vecinos = presentados.get(baseViva(db));
  if (!vecinos) throw new Error('Esta base no pasó por unirAlas: sus ventas no tienen vecinos');
  return vecinos;
}

interface Areas {
  ordenes: {
    /** The line as the work order has it. */
    renglonDeOrden(db: Base, ordenId: number, ordenItemId: number, varianteId: number): RenglonDeOrden;
    /** The variant that the line is sold as, if it is one of free text. */
    manoDeObraDelRenglon(
      db: Base,
      ordenItemId: number,
      usuarioId: number,
      funciones: ReadonlySet<Funcion>,
    ): number | undefined;
    controlarOrdenCompleta(db: Base, ordenId: number, ordenItemIds: readonly number[]): void;
    marcarOrdenCobrada(db: Base, ordenId: number, ventaId: number): void;
    desmarcarOrdenCobrada(db: Base, ventaId: number): void;
    /** All that the sale charged of it came back. Gives how its order was, for when that stands again. */
    abrirOrdenDevuelta(db: Base, ventaId: number): string;
    cerrarOrdenDevuelta(db: Base, ordenId: number, ventaId: number, como: string): void;
    /** What the sale's order holds today, to tell whether it is still what the sale charged. */
    contenidoDeLaOrden(db: Base, ventaId: number): string | undefined;
  };
  turnos: {
    marcarTurnoCobrado(db: Base, turnoId: number, ventaId: number): void;
    desmarcarTurnoCobrado(db: Base, ventaId: number): void;
  };
  abonos: {
    /** Takes back those that it returns, also while none are sold. */
    crearAbonosDeVenta(db: Base, ventaId: number, clienteId: number | null, seVenden: boolean): void;
    abonosAlAnular(db: Base, ventaId: number, reaplicar: boolean): void;
  };
  bicis: {
    bicisDeVenta(db: Base, ventaId: number, indicadas: unknown): void;
    bicisAlAnular(db: Base, ventaId: number, reaplicar: boolean): void;
  };
  usadas: {
    validarUsada(datos: unknown): BiciUsada;
    /** Gives the id that the payment points to. */
    tomarBiciUsada(db: Base, toma: TomaDeUsada, usuarioId: number, funciones: ReadonlySet<Funcion>): number;
    usadasAlAnular(db: Base, ventaId: number, reaplicar: boolean, usuarioId: number): void;
  };
  planes: {
    validarPlanVenta(datos: unknown, dia: string): PlanVenta;
    /** Gives the id that the payment points to. */
    crearPlanVenta(db: Base, plan: PlanDeUnaVenta): number;
    planesAlAnular(db: Base, ventaId: number, reaplicar: boolean): void;
    /** How much of those sales' own price is still owed in instalments. */
    deudasDePlanes(db: Base, ventaIds: readonly number[]): DeudaDePlan[];
    /** That much of the price came back in the sale, and needn't be paid any more. */
    descontarDelPlan(db: Base, planId: number, importe: number, ventaId: number, usuarioId: number): void;
  };
  obras: {
    validarObra(datos: unknown): Obra;
    crearObra(
      db: Base,
      ventaId: number,
      obra: Obra,
      renglones: readonly RenglonDeObra[],
      usuarioId: number,
    ): void;
    /** Refuses to annul the sale of a work that was delivered in part. */
    controlarSinEntregas(db: Base, ventaId: number): void;
    /** Those that the sale sold, or took something undelivered off. */
    actualizarObras(db: Base, ventaId: number): void;
    /** The stock that left with so many of a sold line, if it is a work's. */
    salidasEntregadas(db: Base, ventaItemId: number, cuantas: number): Salida[] | undefined;
    obrasDeVentas(db: Base, ventaIds: readonly number[]): ReadonlyMap<number, ObraDeVenta>;
  };
  envases: {
    envasesDeVenta(db: Base, ventaId: number, clienteId: number, usuarioId: number): void;
    envasesAlAnular(db: Base, ventaId: number, reaplicar: boolean): void;
  };
  pedidos: {
    marcarPedidoVendido(db: Base, pedidoId: number, ventaId: number): void;
    /** What it gives is kept with the annulment, for its undo. */
    reabrirPedidoDeVenta(db: Base, ventaId: number): PedidoAlAnular | undefined;
    reponerPedidoDeVenta(db: Base, ventaId: number, pedido: PedidoAlAnular): void;
    /** Refuses for a sale that only the undo of a route's stop may touch. */
    controlarVentaDelReparto(db: Base, ventaId: number, reaplicar: boolean): void;
  };
  mercadoPago: {
    configCobroMp(db: Base): ConfigCobroMp;
    validarPagoMp(
      db: Base,
      pago: { medio: string; cobradoCentavos: number; mercadoPago: unknown },
    ): { cobroId: number | null; marca: MarcaMp } | null;
    atarCobroMp(db: Base, cobroId: number, ventaId: number): void;
    /** The current till has the sale that they paid a part of. */
    pasarCobrosMp(db: Base, cobroIds: readonly number[]): void;
    /** For a sale made without connection, which ties no charge. false: it had paid another sale. */
    apartarCobroMp(db: Base, cobroId: number): boolean;
    /** A refund was asked for, and nobody knows yet whether it was made. */
    devolucionEnCamino(db: Base, ventaId: number): boolean;
  };
  tiendas: {
    /** The online order of that annulled sale was despatched in another, or cancelled. */
    siguioSinSuVenta(db: Base, ventaId: number): boolean;
    /** What the stores, which cancelled the orders of those sales, give back to their buyers, less what came back before. */
    devuelvenLasTiendas(db: Base, ventaIds: readonly number[]): DevueltoPorTienda[];
  };
  facturacion: {
    /** How many credit notes the goods that came back took. */
    notasPorCambio(db: Base, ventaId: number, usuarioId: number): number;
    totalFacturable(db: Base, ventaId: number): number;
    /** What is wrong with the buyer's tax data stays with the invoice; it never refuses the sale. */
    crearFactura(db: Base, ventaId: number, receptor: unknown, usuarioId: number): void;
    /** The agency may have it from before a restore, so it isn't sent until somebody has looked. */
    retenerFactura(db: Base, ventaId: number): void;
    alAnularVenta(db: Base, ventaId: number, usuarioId: number): void;
    alReaplicarVenta(db: Base, ventaId: number, usuarioId: number): void;
    comprobantesDeVentas(db: Base, ventaIds: readonly number[]): ReadonlyMap<number, Comprobante[]>;
    /** Of a voucher `c`: it is its sale's current invoice. */
    FACTURA_VIGENTE: Sql;
    /** Of a sale `v`: it was to be invoiced, and isn't. */
    SIN_FACTURA: Sql;
    datosFiscales(db: Base): DatosFiscales;
    /** Wakes the queue, which looks only after the transaction in course: an undo calls it from inside. */
    avisarNuevaFactura(db: Base): void;
  };
}

export interface RenglonDeOrden {
  cantidad: number;
  precio: number;
  nombre: string;
}

export interface BiciUsada {
  descripcion: string;
  cuadro: string | null;
}

export interface TomaDeUsada {
  ventaId: number;
  numero: number;
  clienteId: number | null;
  usada: BiciUsada;
  valorCentavos: number;
}

export interface PlanDeUnaVenta {
  ventaId: number;
  clienteId: number;
  capitalCentavos: number;
  datos: PlanVenta;
  fecha: string;
}

export interface DevueltoPorTienda {
  medio: 'tienda';
  /** The order. */
  refId: number;
  /** The store's. */
  nombre: string;
  importeCentavos: number;
}

export interface DeudaDePlan {
  clienteId: number;
  medio: 'plan';
  refId: number;
  nombre: string;
  importeCentavos: number;
}

export interface Obra {
  nombre: string;
  direccion: string | null;
}

export interface ObraDeVenta {
  id: number;
  nombre: string;
  estado: EstadoObra;
}

export interface RenglonDeObra {
  itemId: number;
  varianteId: number;
  nombre: string;
  unidad: string;
  cantidad: number;
}

export interface PedidoAlAnular {
  id: number;
  /** Of the order as the annulment left it. */
  huella: string;
  /** What the annulment took from it, if it reopened it. */
  tenia?: { estado: EstadoPedido; hojaId: number | null; entregadas: (number | null)[] };
}
