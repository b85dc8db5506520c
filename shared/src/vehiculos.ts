import { dentroDe, LOCALE, texto } from './formato.ts';

export const TAMANOS_VEHICULO = ['chico', 'mediano', 'grande', 'moto'] as const;
export type Tamano = (typeof TAMANOS_VEHICULO)[number];
export const NOMBRE_TAMANO: Readonly<Record<Tamano, string>> = {
  chico: 'Chico',
  mediano: 'Mediano',
  grande: 'Grande',
  moto: 'Moto',
};
export const tamanoDe = (valor: unknown): Tamano | null => TAMANOS_VEHICULO.find((t) => t === valor) ?? null;

export const NIVELES_COMBUSTIBLE = ['reserva', '1/4', '1/2', '3/4', 'lleno'] as const;
type NivelCombustible = (typeof NIVELES_COMBUSTIBLE)[number];

export interface ConfigRecepcion {
  elementos: readonly string[];
  zonas: readonly string[];
}

export const RECEPCION_POR_DEFECTO: ConfigRecepcion = {
  elementos: [
    'Rueda de auxilio',
    'Gato',
    'Llave de rueda',
    'Matafuego',
    'Balizas',
    'Estéreo',
    'Documentación',
  ],
  zonas: ['Frente', 'Atrás', 'Lado izquierdo', 'Lado derecho', 'Techo', 'Vidrios', 'Interior'],
};

/** How a vehicle came in. */
export interface Recepcion {
  combustible: NivelCombustible | null;
  testigos: string | null;
  elementos: string[];
  llaves: number | null;
  objetos: string | null;
  /** A note for each zone that has one. */
  danios: Record<string, string>;
}

export function recepcionVacia(r: Recepcion): boolean {
  const sinNotas = !r.testigos && !r.objetos && !Object.values(r.danios).some(Boolean);
  return sinNotas && !r.combustible && r.elementos.length === 0 && r.llaves === null;
}

/** What is done to a body panel. */
export const ACCIONES = ['reparar', 'cambiar', 'pintar'] as const;
export type AccionPieza = (typeof ACCIONES)[number];

/** Still being worked on: a vehicle has one such order at a time. */
export const ESTADOS_EN_TALLER = ['presupuesto', 'en_taller', 'esperando'] as const;
export const ESTADOS_ABIERTOS = [...ESTADOS_EN_TALLER, 'terminada'] as const;
export const ESTADOS_ORDEN = [...ESTADOS_ABIERTOS, 'entregada', 'cancelada'] as const;
export type EstadoOrden = (typeof ESTADOS_ORDEN)[number];
export const estaAbierta = (estado: unknown) => ESTADOS_ABIERTOS.some((e) => e === estado);

/** Promised for a day that has passed. A quote waits for the customer, and so does what is finished. */
export function estaDemorada(
  { estado, prometido }: { estado: EstadoOrden; prometido: string | null },
  hoy: string,
): boolean {
  return (estado === 'en_taller' || estado === 'esperando') && prometido !== null && prometido < hoy;
}

/** An odometer is read in passing, and rounded. */
const TOLERANCIA_KM = 50;

/** Fewer than it had the last time: one of the two was mistyped. */
export const menosKm = (km: number | null, anteriores: number | null): km is number =>
  km !== null && anteriores !== null && km < anteriores - TOLERANCIA_KM;

export const SERVICE_POR_DEFECTO = { km: 10_000, meses: 12 };

/** The make that marks a vehicle as a bike of the bike workshop. */
export const MARCA_BICI = 'Bici';

/** The longest description of an order's line. */
export const LARGO_RENGLON = 120;

/** Ends the description of labour that is charged by the hour. */
export const POR_HORA = ' (horas)';

/** Ends that of the wash that a regular gets free, and marks it as such. */
export const GRATIS = ' (gratis por ser cliente)';

export function sinFinal(descripcion: string, final: string): string {
  return descripcion.endsWith(final) ? descripcion.slice(0, -final.length) : descripcion;
}

export const LARGO_MINIMO_PATENTE = 5;

export function normalizarPatente(escrita: unknown): string | null {
  const limpia = texto(escrita)
    .toLocaleUpperCase(LOCALE)
    .replace(/[^A-Z0-9Ñ]/g, '');
  return limpia.slice(0, 10) || null;
}

const FORMATOS_PATENTE = [
  /^([A-Z]{2})(\d{3})([A-Z]{2})$/,
  /^([A-Z]{3})(\d{3})$/,
  /^([A-Z])(\d{3})([A-Z]{3})$/,
  /^(\d{3})([A-Z]{3})$/,
];

/** As it reads on the car: AB 123 CD, ABC 123, or a motorbike's A 123 BCD, 123 ABC. */
export function mostrarPatente(patente: string | null | undefined): string {
  if (!patente) return '';
  const partes = FORMATOS_PATENTE.map((formato) => formato.exec(patente)).find(Boolean);
  return partes ? partes.slice(1).join(' ') : patente;
}

/** Empty for a vehicle of which only the plate is known. */
export function nombreVehiculo(v: { marca: string; modelo: string; anio?: number | null }): string {
  return [v.marca, v.modelo, v.anio].filter(Boolean).join(' ');
}

/** How many washes a line takes from its subscription, and how many subscriptions a line of bundles is. */
export function unidadesEnteras(cantidad: number): number {
  return Math.max(1, Math.round(cantidad));
}

interface TrabajoGarantizado {
  km: number | null;
  terminado: string | null;
  entregado: string | null;
  garantiaDias: number | null;
  garantiaKm: number | null;
}

export interface Garantia {
  hastaDia: string | null;
  hastaKm: number | null;
  vigente: boolean;
}

/** It runs from the day that the vehicle left, and ends with whichever comes first: its days or its kilometres. */
export function garantiaDe(trabajo: TrabajoGarantizado, kmDeHoy: number | null): Garantia | null {
  const { km, garantiaDias, garantiaKm } = trabajo;
  const desde = trabajo.entregado ?? trabajo.terminado;
  if (!desde || (!garantiaDias && !garantiaKm)) return null;
  const hastaDia = garantiaDias ? dentroDe(garantiaDias, new Date(desde)) : null;
  const hastaKm = garantiaKm && km !== null ? km + garantiaKm : null;
  const vencida =
    (hastaDia !== null && hastaDia < dentroDe(0)) || (hastaKm !== null && (kmDeHoy ?? 0) > hastaKm);
  return { hastaDia, hastaKm, vigente: !vencida };
}
