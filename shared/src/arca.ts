import { cuitValido, soloDigitos } from './formato.ts';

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

export const NOMBRE_TIPO_COMPROBANTE: Readonly<Record<number, string>> = {
  1: 'Factura A',
  3: 'Nota de crédito A',
  6: 'Factura B',
  8: 'Nota de crédito B',
  11: 'Factura C',
  13: 'Nota de crédito C',
};

/** 0002-00000123 */
export function numeroComprobante(puntoVenta: number, numero: number): string {
  return `${String(puntoVenta).padStart(4, '0')}-${String(numero).padStart(8, '0')}`;
}
