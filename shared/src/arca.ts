import { cuitValido, formatearNumero, soloDigitos } from './formato.ts';

/** What the tax agency calls things, and whom it accepts as a buyer. The ids are the agency's. */

export const CONSUMIDOR_FINAL = 5;

/** How a buyer stands with VAT, in the order in which it is offered, and the invoices that suit each. */
export const CONDICIONES_RECEPTOR = [
  { id: CONSUMIDOR_FINAL, nombre: 'Consumidor final', letras: ['B', 'C'] },
  { id: 1, nombre: 'Responsable inscripto', letras: ['A', 'C'] },
  { id: 6, nombre: 'Monotributista', letras: ['A', 'C'] },
  { id: 4, nombre: 'Exento', letras: ['B', 'C'] },
  { id: 15, nombre: 'No alcanzado por IVA', letras: ['B', 'C'] },
  { id: 13, nombre: 'Monotributista social', letras: ['A', 'C'] },
  { id: 16, nombre: 'Monotributista trabajador independiente promovido', letras: ['A', 'C'] },
  { id: 7, nombre: 'No categorizado', letras: ['B', 'C'] },
] as const;

/** Of whoever has a CUIT it has to be asked; anybody else is a final consumer. */
export const condicionSinDecir = (docTipo: number) => (docTipo === DOC.cuit ? 0 : CONSUMIDOR_FINAL);

export function nombreCondicionReceptor(id: number): string {
  return CONDICIONES_RECEPTOR.find((c) => c.id === id)?.nombre ?? 'Consumidor final';
}

export const DOC = { cuit: 80, cuil: 86, dni: 96, ninguno: 99 } as const;

/** Why the document can't be used; nothing when it can. */
export function problemaDocumento(tipo: number, numero: string): string | undefined {
  const { length: digitos } = soloDigitos(numero);
  switch (tipo) {
    case DOC.ninguno:
      return undefined;
    case DOC.dni:
      return digitos >= 6 && digitos <= 8 ? undefined : 'El DNI tiene que tener entre 6 y 8 números.';
    case DOC.cuit:
    case DOC.cuil:
      if (digitos !== 11) return 'El CUIT tiene que tener 11 números.';
      return cuitValido(numero) ? undefined : 'Ese CUIT no es válido: revisá los números.';
    default:
      return 'Elegí el tipo de documento.';
  }
}

export const NOMBRE_DOC: Readonly<Record<number, string>> = {
  [DOC.cuit]: 'CUIT',
  [DOC.cuil]: 'CUIL',
  [DOC.dni]: 'DNI',
  [DOC.ninguno]: 'Consumidor final',
};

/** The buyer, as a voucher names them. */
export interface Receptor {
  docTipo: number;
  /** Digits only; "0" without a document. */
  docNro: string;
  nombre: string | null;
  condicionIva: number;
  domicilio: string | null;
}

export const RECEPTOR_CONSUMIDOR_FINAL: Readonly<Receptor> = {
  docTipo: DOC.ninguno,
  docNro: '0',
  nombre: null,
  condicionIva: CONSUMIDOR_FINAL,
  domicilio: null,
};

/** A customer as their card has them. Eleven digits are a CUIT, any others a DNI. */
export function receptorDeFicha(cliente: {
  nombre: string;
  documento: string | null;
  condicionIva: number | null;
  direccion: string | null;
}): Receptor {
  const digitos = soloDigitos(cliente.documento ?? '');
  const docTipo = digitos === '' ? DOC.ninguno : digitos.length === 11 ? DOC.cuit : DOC.dni;
  return {
    docTipo,
    docNro: digitos || '0',
    nombre: cliente.nombre,
    condicionIva: cliente.condicionIva ?? condicionSinDecir(docTipo),
    domicilio: cliente.direccion,
  };
}

/** From ten million pesos on, the agency wants to know who bought. */
export const UMBRAL_IDENTIFICAR_CENTAVOS = 1_000_000_000;

/** How the business itself stands with VAT; nothing while its owner hasn't said. */
export type Emisor = string | null | undefined;

/** Why that buyer can't get an invoice of that total; nothing when they can. */
export function problemaReceptor(receptor: Receptor, total: number, emisor: Emisor): string | undefined {
  const { docTipo, docNro, condicionIva, nombre } = receptor;
  const delDocumento = problemaDocumento(docTipo, docNro);
  if (delDocumento) return delDocumento;
  if (condicionIva === 0) return 'Elegí la condición frente al IVA del cliente.';
  const esA = letraPara(emisor, condicionIva) === 'A';
  if (esA && docTipo !== DOC.cuit) return 'Para la factura A hace falta el CUIT del cliente.';
  if (docTipo === DOC.ninguno) {
    if (total >= UMBRAL_IDENTIFICAR_CENTAVOS)
      return 'Por el importe, ARCA pide el DNI o el CUIT del cliente.';
    if (condicionIva !== CONSUMIDOR_FINAL) {
      return 'Para esa condición frente al IVA hace falta el CUIT del cliente.';
    }
  }
  return esA && !nombre ? 'Escribí la razón social del cliente.' : undefined;
}

export type Letra = 'A' | 'B' | 'C';
export type Clase = 'factura' | 'nota_credito';

/** The agency's testing environment, its real one, and the imitation that development builds have. */
export const AMBIENTES = ['homologacion', 'produccion', 'simulador'] as const;
export type Ambiente = (typeof AMBIENTES)[number];

const TIPOS = {
  A: { factura: 1, nota_credito: 3 },
  B: { factura: 6, nota_credito: 8 },
  C: { factura: 11, nota_credito: 13 },
} as const;

export const NOMBRE_TIPO_COMPROBANTE: Readonly<Record<number, string>> = {
  1: 'Factura A',
  3: 'Nota de crédito A',
  6: 'Factura B',
  8: 'Nota de crédito B',
  11: 'Factura C',
  13: 'Nota de crédito C',
};

export function nombreDeTipo(tipo: number): string {
  return NOMBRE_TIPO_COMPROBANTE[tipo] ?? 'Comprobante';
}

export function tipoComprobante(letra: Letra, clase: Clase): number {
  return TIPOS[letra][clase];
}

export function letraDeTipo(tipo: number): Letra {
  return tipo <= 3 ? 'A' : tipo <= 8 ? 'B' : 'C';
}

export function letraPara(emisor: Emisor, condicionReceptor: number): Letra {
  if (emisor !== 'Responsable inscripto') return 'C';
  return CONDICIONES_RECEPTOR.find((c) => c.id === condicionReceptor)?.letras[0] ?? 'B';
}

/** By VAT rate. */
export const ID_ALICUOTA: Readonly<Record<number, number>> = { 0: 3, 2.5: 9, 5: 8, 10.5: 4, 21: 5, 27: 6 };

/** What an amount with that rate of VAT in it is without it. */
export function netoDe(centavos: number, alicuota: number): number {
  return Math.round(centavos / (1 + alicuota / 100)) + 0;
}

/** 10,5 % */
export const nombreAlicuota = (alicuota: number) => `${formatearNumero(alicuota)} %`;

/** 0002-00000123, or 0002-········ while it has no number. */
export function numeroComprobante(puntoVenta: number, numero: number | null): string {
  return `${String(puntoVenta).padStart(4, '0')}-${numero === null ? '········' : String(numero).padStart(8, '0')}`;
}
