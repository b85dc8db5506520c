import { type ComponentType, createElement, type ReactNode } from 'react';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { facturas } from '@/arca/facturas/pasos.tsx';
import { obras } from '@/distribucion/obras/pasos.tsx';
import { pedidos } from '@/distribucion/pedidos/pasos.ts';
import type { ArticuloTraido } from '@/nucleo/alMostrador.ts';
import type { ConfigVentas } from '@/nucleo/comercio.ts';
import type { Sesion } from '@/nucleo/sesion/sesion.ts';
import { abonos } from '@/oficios/abonos/pasos.tsx';
import { bicis } from '@/oficios/bicis/pasos.tsx';
import { cuotas } from '@/oficios/cuotas/pasos.tsx';
import { mascotas } from '@/oficios/mascotas/pasos.tsx';
import { lavados, ordenes } from '@/oficios/ordenes/pasos.ts';
import { turnos } from '@/oficios/turnos/pasos.tsx';
import { cajaConectada } from '@/red/terminal/pasos.tsx';
import { pruebas } from '@/ventas/a-prueba/pasos.ts';
import { apartados } from '@/ventas/apartados/pasos.ts';
import { frecuentes } from '@/ventas/beneficios/pasos.tsx';
import { encargos } from '@/ventas/encargos/pasos.ts';
import { cuenta } from '@/ventas/fiar/pasos.tsx';
import { mercadoPago } from '@/ventas/mercadoPago/forma.tsx';
import { presupuestos } from '@/ventas/presupuestos/pasos.ts';
import { recargas } from '@/ventas/recargas/pasos.tsx';
import { vales } from '@/ventas/vales/pasos.tsx';
import type { Borrador, Comprador } from './cuentas/borrador.ts';
import type { PagoEnCamino } from './cuentas/entrada.ts';
import type { Sumas } from './cuentas/sumas.ts';
import type { Cobrada } from './mostrador/estado.ts';

/** What each area adds to the till, in the order in which it shows. `cuentas/reglas.ts` has their arithmetic. */
// biome-ignore format: one area to a line
const AREAS = [
  presupuestos,
  apartados,
  encargos,
  pruebas,
  pedidos,
  obras,
  vales,
  cuenta,
  frecuentes,
  recargas,
  ordenes,
  lavados,
  abonos,
  turnos,
  mascotas,
  bicis,
  cuotas,
  facturas,
  cajaConectada,
  mercadoPago,
] as const;

export const PASOS: readonly Pasos<string>[] = AREAS;

export type OrigenDePapel = NonNullable<(typeof AREAS)[number]['papel']>['origen'];

/** What gives a promise runs in its turn in the queue: it may read, ask with `preguntar` and `cambiar` the sale. */
export interface Pasos<Origen extends string = never> {
  papel?: Papel<Origen>;
  /** In "Más": what it can do with this sale. */
  opcion?(venta: Borrador, sesion: Sesion): Opcion | false;
  /** A code that is no article's. true: it was one of its own. */
  tomarCodigo?(codigo: string): Promise<boolean>;
  /** Reads again what it copied into the sale, other than its papers. */
  ponerAlDia?(venta: Borrador): Promise<void>;
  /** The sale leaves this till, on hold. */
  alDejarEnEspera?(venta: Borrador): void;
  /** What it keeps of the customer who was just chosen. */
  leerComprador?(cliente: Cliente): Promise<Partial<Comprador>>;
  /** Asks for what it lacks of this sale, if anything, before "¿Cómo paga?". false: back to the sale. */
  antesDeCobrar?(venta: Borrador, ponerCliente: (cliente: Cliente) => Promise<void>): Promise<boolean>;
  /** A payment that the till was waiting for when the page was reloaded. */
  pagoEnCamino?(venta: Borrador): PagoEnCamino | undefined;
  /** What an exchange takes over from the sale that its goods come back from. */
  alDevolver?(original: Venta, venta: Borrador): Partial<Borrador>;
  /** A paper of its own that this sale's customer gets in place of the ticket. */
  entrega?(venta: Venta): Entrega | false;
  /** A few words under the customer's name. */
  decir?(venta: Borrador, sesion: Sesion): string | false;
  partes?: Partes;
}

/** A paper that its screen hands to the till, with `abrirEnVender(origen, id)`. "Más" leads to that screen. */
interface Papel<Origen> extends Omit<Opcion, 'hacer'> {
  origen: Origen;
  pantalla: string;
  /** The ids of those that a sale has, where it tells. */
  enLaVenta?(venta: Borrador): readonly (number | undefined)[];
  /** Refuses one that can't be sold; undefined, without a question, when the sale has all of it already. */
  leer(id: number, venta: Borrador): Promise<Traido | undefined>;
  /** Brings one that the sale has up to date, where it may change in the meantime. It refuses as `leer` does. */
  alDia?(id: number, venta: Borrador, ponerClienteDe: (papel: Traido['de']) => Promise<void>): Promise<void>;
}

export interface Traido {
  /** As in "Trajiste el presupuesto N.º 12". */
  que: string;
  /** Whether it joins the sale in progress or puts it on hold, where the cashier has no choice. */
  lugar?: 'sumar' | 'aparte';
  /** Its customer becomes the sale's, unless that has one. */
  de: { cliente: string | null; clienteId?: number | null; telefono?: string | null };
  poner(b: Borrador): Borrador;
  /** To be entered afterwards, as any other is, unless the sale has it already. */
  articulo?(b: Borrador): ArticuloTraido | undefined;
}

interface Entrega {
  /** Prints what is to be printed, whenever it is ready: the till doesn't wait for it. */
  imprimir(config: ConfigVentas): Promise<void>;
  /** In place of the ticket's buttons. */
  Botones: ComponentType<Cobrada>;
}

/** Only the main PC makes those papers. */
export const entregaDe = (venta: Venta) =>
  venta.provisoria ? undefined : PASOS.map(({ entrega }) => entrega?.(venta) || undefined).find(Boolean);

interface Opcion {
  tecla: string;
  texto: string;
  hacer(): void;
}

/** Where an area may draw, and what it is given there. */
export interface Lugares {
  /** Among the buttons at the foot of the till. */
  acciones: object;
  /** On the button that says who is buying. */
  comprador: { venta: Borrador };
  /** Under that button. `hecha` is the registered sale, while that is the one on show. */
  bajoElComprador: { venta: Borrador; config: ConfigVentas; hecha: Venta | undefined };
  /** In "Cliente de la venta": under the name, and among its buttons. */
  datosDelCliente: { cliente: Comprador };
  botonesDelCliente: { cliente: Comprador; releer(): void };
  /** In the discount's dialog, which shows the sale as it would be. */
  descuento: { venta: Borrador; sumas: Sumas; alCambiar(cambios: Partial<Borrador>): void };
  /** In "¿Cómo paga?", whatever the way. */
  cobro: { venta: Borrador };
  /** Once it is charged: over its amounts, and under them. */
  sobreLoCobrado: { venta: Venta };
  bajoLoCobrado: { venta: Venta };
}

type Partes = { [Lugar in keyof Lugares]?: ComponentType<Lugares[Lugar]> };

export function partesEn<Lugar extends keyof Lugares>(lugar: Lugar, props: Lugares[Lugar]): ReactNode {
  return PASOS.map(({ partes = {} }, key) => {
    const Parte: Partes[Lugar] = partes[lugar];
    return Parte && createElement<Lugares[Lugar]>(Parte, { ...props, key });
  });
}
