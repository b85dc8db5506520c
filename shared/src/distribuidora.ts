import { fechaLocalISO } from './formato.ts';

/** The tables of wholesale orders, route sheets, containers and cheques, for the service, the screens and the phones. */

// --- Orders --------------------------------------------------------------------------------------

/** Each one reads well in lower case after "ya está". */
export const NOMBRE_ESTADO_PEDIDO = {
  espera: 'Esperando autorización',
  armar: 'Para armar',
  preparado: 'Preparado',
  retira: 'Para retirar',
  reparto: 'En reparto',
  entregado: 'Entregado',
  parcial: 'Entregado en parte',
  no_entregado: 'Sin entregar',
  cancelado: 'Cancelado',
} as const;

export type EstadoPedido = keyof typeof NOMBRE_ESTADO_PEDIDO;

/** Without a sale yet: these can be changed, and what they ask for is committed stock. */
export const ESTADOS_PEDIDO_ABIERTOS: readonly EstadoPedido[] = ['espera', 'armar', 'preparado', 'retira'];

/** The open ones that wait for nobody's consent. */
export const ESTADOS_PEDIDO_ENTREGABLES: readonly EstadoPedido[] = ['armar', 'preparado', 'retira'];

export function estadoDePedido({ estado, hojaId }: { estado: EstadoPedido; hojaId: number | null }) {
  return estado === 'preparado' && hojaId !== null ? 'En hoja de ruta' : NOMBRE_ESTADO_PEDIDO[estado];
}

export const RENGLONES_POR_PEDIDO = 300;

/** How many rows a list answers at most. */
export const TOPE_DE_LISTA = {
  pedidos: 1000,
  hojas: 300,
  cheques: 2000,
  tenedores: 200,
  envases: 40,
} as const;

/** How many orders are picked or prepared at once. */
export const PEDIDOS_POR_TANDA = 500;

/** The day after `desde`; nobody delivers on Sundays. */
export function proximoDiaEntrega(desde = new Date()): string {
  // At noon, a change of the clocks can't move the day.
  const dia = new Date(desde.getFullYear(), desde.getMonth(), desde.getDate() + 1, 12);
  if (dia.getDay() === 0) dia.setDate(dia.getDate() + 1);
  return fechaLocalISO(dia);
}

/** The share of a line's discount that goes with a part of it. */
export function descuentoDeParte(descuentoCentavos: number, parte: number, cantidad: number): number {
  return cantidad === 0 ? 0 : Math.round((descuentoCentavos * parte) / cantidad);
}

// --- Route sheets --------------------------------------------------------------------------------

export const NOMBRE_ESTADO_HOJA = {
  armando: 'Armándose',
  en_calle: 'En la calle',
  rendida: 'Rendida',
  anulada: 'Anulada',
} as const;

export type EstadoHoja = keyof typeof NOMBRE_ESTADO_HOJA;

/** What happened at a stop: on a button, and inside a sentence. */
export const RESULTADOS_PARADA = {
  entregado: { nombre: 'Entregado', dicho: 'entregado' },
  parcial: { nombre: 'Entregado en parte', dicho: 'entregado en parte' },
  no_entregado: { nombre: 'No se entregó', dicho: 'no se entregó' },
} as const;

export type ResultadoParada = keyof typeof RESULTADOS_PARADA;

/** Why goods come back. Those that don't go `aStock` are written off as a loss of that name. */
export const MOTIVOS_DEVOLUCION = [
  { id: 'no_quiso', nombre: 'No lo quiso', aStock: true },
  { id: 'cerrado', nombre: 'Local cerrado', aStock: true },
  { id: 'sin_plata', nombre: 'No tenía para pagar', aStock: true },
  { id: 'error', nombre: 'Error en el pedido', aStock: true },
  { id: 'roto', nombre: 'Roto', aStock: false },
  { id: 'vencido', nombre: 'Vencido', aStock: false },
] as const;

export type MotivoDevolucion = (typeof MOTIVOS_DEVOLUCION)[number]['id'];

export function motivoDevolucion(id: unknown): (typeof MOTIVOS_DEVOLUCION)[number] | undefined {
  return MOTIVOS_DEVOLUCION.find((m) => m.id === id);
}

/** What a driver is paid with. */
export const MEDIOS_REPARTO = ['efectivo', 'transferencia', 'cheque'] as const;

export type MedioReparto = (typeof MEDIOS_REPARTO)[number];

/** Cash, unless it is said to be something else. */
export function medioDeReparto(valor: unknown): MedioReparto {
  return MEDIOS_REPARTO.find((m) => m === valor) ?? 'efectivo';
}

export interface CobroDeParada {
  medio: MedioReparto;
  importeCentavos: number;
  cheque?: Omit<DatosCheque, 'emision'> & { emision?: string | null };
}

/** What a driver noted of a stop on the phone. It waits beside the stop until somebody confirms it. */
export interface InformeChofer {
  resultado: ResultadoParada;
  cobros: CobroDeParada[];
  /** The instant at which it was noted. A later one replaces it. */
  fecha: string;
  chofer: string;
  /** Of a partial delivery; `itemId` is a line of the stop's sale. */
  vuelven?: { itemId: number; cantidad: number; motivo: MotivoDevolucion }[];
  /** Why nothing was delivered. */
  motivo?: MotivoDevolucion;
  notas?: string;
  /** Of one that says otherwise than its settled stop: the instant at which it came, until somebody has looked at it. */
  tarde?: string;
}

/** What is left to do at a stop that went otherwise than it was settled, once its till was counted. */
export const corregirSinDeshacer = (seEntregaAhora: string | null) =>
  seEntregaAhora === null
    ? 'anotá la diferencia de plata en su cuenta, y la de mercadería con una venta o una devolución'
    : `entregá ${seEntregaAhora} desde Pedidos y anotá en su cuenta lo que pagó`;

/** How to settle as delivered what a sale took that was annulled since: nobody would owe it. */
export const siSeEntregoAnulada = ({
  cajaContada,
  conInforme,
}: {
  cajaContada: boolean;
  conInforme: boolean;
}) =>
  cajaContada
    ? 'Si se entregó, rendila como "No se entregó", marcá que vuelve a Preparados y entregá el pedido desde Pedidos.'
    : `Si se entregó, tocá "Deshacer la anulación" en Ventas y después ${conInforme ? '"Confirmar"' : '"Rendir"'} en su hoja de ruta.`;

// --- Containers ----------------------------------------------------------------------------------

export const NOMBRE_MOVIMIENTO_ENVASE = {
  venta: 'Venta',
  devuelve: 'Devolvió',
  entrega: 'Se llevó',
  ajuste: 'Ajuste',
} as const;

export type TipoMovimientoEnvase = keyof typeof NOMBRE_MOVIMIENTO_ENVASE;

// --- Cheques -------------------------------------------------------------------------------------

export const NOMBRE_ESTADO_CHEQUE = {
  cartera: 'En cartera',
  depositado: 'Depositado',
  cobrado: 'Cobrado',
  entregado: 'Entregado',
  rechazado: 'Rechazado',
} as const;

export type EstadoCheque = keyof typeof NOMBRE_ESTADO_CHEQUE;

export const NOMBRE_TIPO_CHEQUE = { fisico: 'Físico', echeq: 'Echeq' } as const;

/** For how long after its payment day a bank still takes a cheque. */
export const DIAS_VALIDEZ_CHEQUE = 30;

export interface DatosCheque {
  tipo: keyof typeof NOMBRE_TIPO_CHEQUE;
  banco: string;
  numero: string;
  emision: string | null;
  /** The day from which it can be deposited. */
  pago: string;
  librador: string;
  cuit: string | null;
  importeCentavos: number;
}

/** "N.º 123 del Nación" */
export const cualCheque = ({ numero, banco }: Pick<DatosCheque, 'numero' | 'banco'>) =>
  `N.º ${numero} del ${banco}`;

/** How a cheque in the portfolio stands, `dias` before its payment day (negative once that has passed). */
export function plazoDeCheque(dias: number) {
  const vencido = dias < -DIAS_VALIDEZ_CHEQUE;
  return {
    vencido,
    paraDepositar: !vencido && dias <= 3,
    porVencer: !vencido && dias < 5 - DIAS_VALIDEZ_CHEQUE,
  };
}
