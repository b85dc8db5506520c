import { sumarHabiles } from './agencia.ts';
import { formatearMoneda, type Moneda, normalizarEspacios } from './formato.ts';

export { mostrarPatente as formatearDominio } from './vehiculos.ts';

/** The dealership's units and operations, and its two currencies. */

export { formatearMoneda, type Moneda };

export const NOMBRE_MONEDA = { ARS: 'Pesos', USD: 'Dólares' } as const;

/** `cotizacion` is the pesos that a dollar is worth. Whoever may lack it asks first, or uses `convertirSiSePuede`. */
export function convertir(centavos: number, de: Moneda, a: Moneda, cotizacion?: number | null): number {
  const convertido = convertirSiSePuede(centavos, de, a, cotizacion);
  if (convertido === null) throw new Error('Falta la cotización');
  return convertido;
}

/** null when the currencies differ and there is no quote. */
export function convertirSiSePuede(
  centavos: number,
  de: Moneda,
  a: Moneda,
  cotizacion?: number | null,
): number | null {
  if (de === a) return centavos;
  if (!cotizacion || !(cotizacion > 0)) return null;
  return Math.round(de === 'USD' ? centavos * cotizacion : centavos / cotizacion);
}

const DOLAR = 100;

/** What is asked for a debt in the currency that it is paid in: nobody has cents of a dollar. */
export function loQueSePide(
  debe: number,
  deuda: Moneda,
  paga: Moneda,
  cotizacion?: number | null,
): number | null {
  const justo = convertirSiSePuede(debe, deuda, paga, cotizacion);
  return justo && paga === 'USD' ? Math.max(DOLAR, Math.round(justo / DOLAR) * DOLAR) : justo;
}

/**
 * What a payment is worth to a debt, in the debt's currency. `saldan` are the amounts that would settle it, or one
 * instalment after another: the nearest is settled by what converts to it, and by dollars that are less than one off.
 */
export function loQueCubre(
  importe: number,
  paga: Moneda,
  deuda: Moneda,
  cotizacion: number | null,
  saldan: readonly number[],
): number | null {
  const [cerca] = saldan
    .map((debe) => ({
      debe,
      lejos: Math.abs((convertirSiSePuede(debe, deuda, paga, cotizacion) ?? NaN) - importe),
    }))
    .sort((a, b) => a.lejos - b.lejos || b.debe - a.debe);
  const enDolares = paga === 'USD' && importe >= DOLAR;
  return cerca && (cerca.lejos === 0 || (enDolares && cerca.lejos < DOLAR))
    ? cerca.debe
    : convertirSiSePuede(importe, paga, deuda, cotizacion);
}

/** The most rows that each list gives. */
export const LIMITE = {
  unidades: 1000,
  operaciones: 500,
  planes: 500,
  interesados: 500,
  tramites: 300,
} as const;

// --- Units ---------------------------------------------------------------------------------------

export const TIPOS_UNIDAD = [
  { id: 'auto', nombre: 'Auto' },
  { id: 'camioneta', nombre: 'Camioneta' },
  { id: 'utilitario', nombre: 'Utilitario' },
  { id: 'moto', nombre: 'Moto' },
  { id: 'cuatriciclo', nombre: 'Cuatriciclo' },
  { id: 'otro', nombre: 'Otro' },
] as const;

export type TipoUnidad = (typeof TIPOS_UNIDAD)[number]['id'];

export const nombreTipo = (tipo: string) => TIPOS_UNIDAD.find((t) => t.id === tipo)?.nombre ?? tipo;

export const NOMBRE_CONDICION = { usada: 'Usada', '0km': '0 km' } as const;

export const NOMBRE_ORIGEN = {
  compra: 'Compra',
  toma: 'Tomada en parte de pago',
  consignacion: 'En consignación',
  fabrica: '0 km de fábrica o distribuidor',
} as const;

export type Origen = keyof typeof NOMBRE_ORIGEN;

export const NOMBRE_ESTADO_UNIDAD = {
  preparacion: 'En preparación',
  disponible: 'Disponible',
  reservada: 'Reservada',
  vendida: 'Boleto firmado, falta entregar',
  entregada: 'Entregada',
  devuelta: 'Devuelta a su dueño',
  baja: 'De baja',
} as const;

export type EstadoUnidad = keyof typeof NOMBRE_ESTADO_UNIDAD;

/** Still on the premises. */
export const ESTADOS_EN_STOCK: readonly EstadoUnidad[] = [
  'preparacion',
  'disponible',
  'reservada',
  'vendida',
];

/** On the premises, and nobody's yet. */
export const estaLibre = (estado: EstadoUnidad) => estado === 'preparacion' || estado === 'disponible';

export type EstadoManual = 'preparacion' | 'disponible' | 'baja' | 'devuelta';

/** Where a person may take a unit from each state. The rest is the operations' doing. */
export const MANUALES: Readonly<Record<EstadoUnidad, readonly EstadoManual[]>> = {
  preparacion: ['disponible', 'baja', 'devuelta'],
  disponible: ['preparacion', 'baja', 'devuelta'],
  baja: ['disponible', 'preparacion'],
  devuelta: ['disponible'],
  reservada: [],
  vendida: [],
  entregada: [],
};

/** What the report on a plate showed. */
export const NOMBRE_INFORME = {
  limpio: 'Sin deudas ni trabas',
  prenda: 'Con prenda',
  embargo: 'Con embargo',
  otro: 'Con otra observación',
} as const;

/** What is with a unit, or isn't. */
export const PAPELES_SUELTOS = [
  { id: 'titulo', nombre: 'Título' },
  { id: 'cedula', nombre: 'Cédula' },
  { id: 'formulario08', nombre: 'Formulario 08' },
  { id: 'manual', nombre: 'Manual' },
  { id: 'service', nombre: 'Libreta de service' },
  { id: 'auxilio', nombre: 'Rueda de auxilio' },
] as const;

export interface Papeles extends Partial<Record<(typeof PAPELES_SUELTOS)[number]['id'], true>> {
  informeDominio?: { fecha: string; resultado: keyof typeof NOMBRE_INFORME; detalle: string | null };
  verificacion?: { fecha: string; vence: string };
  llaves?: number;
}

/** In weekdays: how long a police verification and a reservation last unless somebody says otherwise. */
export const DIAS_DE_VERIFICACION = 150;
export const DIAS_DE_RESERVA = 5;

/** How many days ahead the end of each thing is warned of. */
export const DIAS_DE_ANTICIPACION = { verificacion: 10, reserva: 3, consignacion: 7 } as const;

export interface Nombrable {
  marca: string;
  modelo: string;
  version?: string | null;
  anio?: number | null;
}

/** "VOLKSWAGEN GOL TREND 1.6 2015" */
export function nombreUnidad({ marca, modelo, version, anio }: Nombrable): string {
  return normalizarEspacios(`${marca} ${modelo} ${version ?? ''} ${anio ?? ''}`);
}

export function normalizarDominio(escrito: string): string {
  return escrito.toUpperCase().replace(/[^A-Z0-9]/g, '');
}

/** Cars before and since 2016, and motorcycles before and since. */
export function dominioValido(dominio: string): boolean {
  return /^([A-Z]{3}\d{3}|[A-Z]{2}\d{3}[A-Z]{2}|\d{3}[A-Z]{3}|[A-Z]\d{3}[A-Z]{3})$/.test(dominio);
}

// --- Operations ----------------------------------------------------------------------------------

export const NOMBRE_ESTADO_OPERACION = {
  reservada: 'Reservada con seña',
  boleto: 'Boleto firmado, falta entregar',
  entregada: 'Entregada',
  anulada: 'Anulada',
} as const;

export type EstadoOperacion = keyof typeof NOMBRE_ESTADO_OPERACION;

export const NOMBRE_A_CARGO = { comprador: 'Comprador', agencia: 'Agencia' } as const;

interface PrecioYGastos {
  precioCentavos: number;
  gastosTransferenciaCentavos: number;
  gastosACargo: keyof typeof NOMBRE_A_CARGO;
}

/** Of the transfer costs, what the buyer pays. */
export const gastosDelComprador = (o: Omit<PrecioYGastos, 'precioCentavos'>) =>
  o.gastosACargo === 'comprador' ? o.gastosTransferenciaCentavos : 0;

export const totalDeOperacion = (o: PrecioYGastos) => o.precioCentavos + gastosDelComprador(o);

/** The most instalments of a plan, and the highest rate of each method. */
export const LIMITES_DE_PLAN = { cuotas: 120, frances: 1000, directo: 50 } as const;

/** "cuota 3 de 12", "cuotas 3 a 5 de 12", "cuotas 2, 5 y 7 de 12"; "mora" when the money reached none. */
export function textoCuotas(numeros: readonly number[], de: number): string {
  const anteriores = [...new Set(numeros)].sort((a, b) => a - b);
  const ultima = anteriores.pop();
  if (ultima === undefined) return 'mora';
  if (anteriores.length === 0) return `cuota ${ultima} de ${de}`;
  const seguidas = anteriores.length > 1 && anteriores[0] === ultima - anteriores.length;
  return `cuotas ${seguidas ? `${anteriores[0]} a` : `${anteriores.join(', ')} y`} ${ultima} de ${de}`;
}

const SIN_FERIADOS: ReadonlySet<string> = new Set();

/** Monday to Friday, holidays included. */
export function sumarDiasHabiles(dia: string, dias: number): string {
  return sumarHabiles(dia, dias, SIN_FERIADOS);
}

export const LARGO_TEXTOS_RODADOS = { boleto: 8000, sena: 4000, entrega: 4000 } as const;

export type TextosRodados = Record<keyof typeof LARGO_TEXTOS_RODADOS, string>;

/** Each is printed under the data of its paper. */
export const TEXTOS_RODADOS_POR_DEFECTO: TextosRodados = {
  boleto: `PRIMERA: La parte vendedora vende y la parte compradora compra la unidad descripta más arriba, en el estado en que se encuentra, que la parte compradora declara conocer por haberla revisado y probado.

SEGUNDA: El precio y la forma de pago son los indicados más arriba. Las unidades recibidas en parte de pago se toman por el valor allí indicado, y su titular declara que están libres de deudas, prendas, embargos e inhibiciones.

TERCERA: La transferencia se tramitará dentro de los treinta (30) días hábiles de firmada la Solicitud Tipo 08. Los gastos de transferencia quedan a cargo de quien se indica más arriba.

CUARTA: Hasta la entrega, los riesgos de la unidad corren por cuenta de la parte vendedora. Desde la entrega, la parte compradora asume la responsabilidad civil por su uso y se obliga a asegurarla a su nombre.

QUINTA: Las unidades usadas que se venden a consumidores finales tienen la garantía legal de la Ley 24.240 de Defensa del Consumidor.

SEXTA: Ante cualquier controversia, las partes se someten a los tribunales ordinarios del domicilio de la parte vendedora.`,
  sena: `La seña reserva la unidad hasta la fecha y por el precio indicados más arriba.

Las partes acuerdan que la seña es penitencial (artículos 1059 y 1060 del Código Civil y Comercial): si la parte compradora se arrepiente, la pierde; si se arrepiente la parte vendedora, la devuelve duplicada.

Vencida la reserva sin que se haya firmado el boleto, la parte vendedora queda libre de ofrecer la unidad.`,
  entrega:
    'La parte compradora recibe la unidad en el estado descripto, con la documentación y los elementos detallados más arriba, y declara haberla revisado y probado.',
};
