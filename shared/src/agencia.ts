/** What a dealership does around its sales: consignments, prospects, and paperwork with its business days. */

/** The agreement with a consigned unit's owner. */
export interface Contrato {
  comisionTipo: 'porcentaje' | 'fija';
  /** A percentage, or centavos of the unit's currency. */
  comisionValor: number;
  vence: string | null;
}

export function comisionConsignacion({ comisionTipo, comisionValor }: Contrato, precio: number): number {
  return Math.round(comisionTipo === 'fija' ? comisionValor : (precio * comisionValor) / 100);
}

// --- Prospects -----------------------------------------------------------------------------------

export const NOMBRE_ESTADO_INTERESADO = {
  nuevo: 'Nuevo',
  contacto: 'En contacto',
  visito: 'Vino a ver',
  reservo: 'Reservó',
  compro: 'Compró',
  perdido: 'No se concretó',
} as const;

export type EstadoInteresado = keyof typeof NOMBRE_ESTADO_INTERESADO;

export const ESTADOS_INTERESADO_ABIERTOS: readonly EstadoInteresado[] = [
  'nuevo',
  'contacto',
  'visito',
  'reservo',
];

export type TipoBuscado = 'auto' | 'camioneta' | 'utilitario' | 'moto';

/** The kinds of unit that will do for whoever looks for each. */
export const TIPOS_BUSCADOS: Readonly<Record<TipoBuscado, readonly string[]>> = {
  auto: ['auto'],
  camioneta: ['camioneta'],
  utilitario: ['utilitario'],
  moto: ['moto', 'cuatriciclo'],
};

interface Buscado {
  tipo: TipoBuscado | null;
  marca: string | null;
  modelo: string | null;
  anioDesde: number | null;
}

/** "auto FIAT CRONOS desde 2019" */
export function textoBusca({ tipo, marca, modelo, anioDesde }: Buscado): string {
  return (
    [tipo, marca, modelo, anioDesde && `desde ${anioDesde}`].filter(Boolean).join(' ') || 'Cualquier unidad'
  );
}

export const ORIGENES = ['whatsapp', 'instagram', 'marketplace', 'local', 'recomendado', 'otro'] as const;

export type OrigenInteresado = (typeof ORIGENES)[number];

// --- Paperwork -----------------------------------------------------------------------------------

export const PASOS_TRAMITE = [
  { id: 'firma08', nombre: '08 firmado', soloTransferencia: true },
  { id: 'verificacion', nombre: 'Verificación policial', soloTransferencia: true },
  { id: 'informe', nombre: 'Informe de dominio', soloTransferencia: false },
  { id: 'presentada', nombre: 'Presentada en el registro', soloTransferencia: false },
  { id: 'inscripta', nombre: 'Inscripta a nombre del comprador', soloTransferencia: false },
  { id: 'entregado', nombre: 'Título y cédula entregados', soloTransferencia: false },
] as const;

/** The day each step was done. */
export type PasosHechos = Partial<Record<(typeof PASOS_TRAMITE)[number]['id'], string>>;

/** Business days from the signature of the 08. */
export const PLAZO_TRAMITE_DIAS = 30;
export const AVISO_TRAMITE_DIAS = 20;

export const FERIADOS_LOCALES_MAXIMO = 60;

// They are decreed year by year, so none can be worked out ahead.
const FERIADOS_POR_ANIO = {
  2026: '01-01 02-16 02-17 03-23 03-24 04-02 04-03 05-01 05-25 06-15 06-20 07-09 07-10 08-17 10-12 11-23 12-07 12-08 12-25',
  2027: '01-01 02-08 02-09 03-24 03-25 03-26 04-02 05-01 05-25 06-20 06-21 07-09 08-16 10-11 11-20 12-08 12-25',
};

export const FERIADOS_NACIONALES: readonly string[] = Object.entries(FERIADOS_POR_ANIO).flatMap(
  ([anio, dias]) => dias.split(' ').map((dia) => `${anio}-${dia}`),
);

/** After it, only the holidays that the shop enters are skipped. */
export const ULTIMO_ANIO_CON_FERIADOS = Math.max(...Object.keys(FERIADOS_POR_ANIO).map(Number));

export function esHabil(dia: string, feriados: ReadonlySet<string>): boolean {
  return esDeSemana(numeroDeDia(dia)) && !feriados.has(dia);
}

/** The day reached after that many business days. The first day never counts. */
export function sumarHabiles(desde: string, habiles: number, feriados: ReadonlySet<string>): string {
  let numero = numeroDeDia(desde);
  for (let faltan = habiles; faltan > 0; ) {
    if (esHabil(diaDeNumero(++numero), feriados)) faltan--;
  }
  return diaDeNumero(numero);
}

/** The business days after the first day, up to and including the second. */
export function habilesEntre(desde: string, hasta: string, feriados: ReadonlySet<string>): number {
  if (hasta <= desde) return 0;
  // Counted, not walked: a mistyped year would be tens of thousands of steps for each row of a list.
  let habiles = deSemanaHasta(numeroDeDia(hasta)) - deSemanaHasta(numeroDeDia(desde));
  for (const feriado of feriados) {
    if (feriado > desde && feriado <= hasta && esDeSemana(numeroDeDia(feriado))) habiles--;
  }
  return habiles;
}

// Days are numbered from a Monday, free of any clock.
const DIA_MS = 86_400_000;
const UN_LUNES = Date.UTC(1900, 0, 1);

const numeroDeDia = (dia: string) => (Date.parse(dia.slice(0, 10)) - UN_LUNES) / DIA_MS;
const diaDeNumero = (numero: number) => new Date(UN_LUNES + numero * DIA_MS).toISOString().slice(0, 10);
const esDeSemana = (numero: number) => numero % 7 < 5;
const deSemanaHasta = (numero: number) => Math.floor(numero / 7) * 5 + Math.min((numero % 7) + 1, 5);
