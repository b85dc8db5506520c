/*
 * Turns the identifying data of an invoice and its customer into the short texts that screens
 * show.
 */
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import { DOC, NOMBRE_DOC, numeroComprobante, type Receptor } from '#shared/arca.ts';
import { formatearCuit } from '#shared/formato.ts';

export const CONFIGURACION = '/configuracion/facturacion';

/** "Factura B 0002-00000123"; without a number, its name alone. */
export const tituloDe = ({ nombre, puntoVenta, numero }: Comprobante) =>
  numero === null ? nombre : `${nombre} ${numeroComprobante(puntoVenta, numero)}`;

/**
 * Anything other than 'produccion' counts as a test.
 */
export const esDePrueba = ({ ambiente }: Pick<Comprobante, 'ambiente'>) => ambiente !== 'produccion';

/** "CUIT 20-12345678-6" */
export function documentoDe({ docTipo, docNro }: Receptor): string | null {
  // null here lets nombreDe go on to 'Consumidor final', its last fallback.
  return docTipo === DOC.ninguno ? null : `${NOMBRE_DOC[docTipo]} ${formatearCuit(docNro)}`;
}

export const nombreDe = (receptor: Receptor) =>
  receptor.nombre ?? documentoDe(receptor) ?? 'Consumidor final';
