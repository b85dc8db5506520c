/*
 * Turns untyped input into values ready to store: amounts in centavos, a CUIT, the data of a
 * voucher. Amounts out of range and invalid CUITs throw an error meant for the user, while blanks
 * become null or zero where they are allowed.
 */
import {
  conIvaDiscriminado,
  esTipoComprobanteCompra,
  FACTURA_COMPRA_VACIA,
  type FacturaCompra,
} from '#shared/compras.ts';
import { cuitValido, formatearCuit, soloDigitos, texto } from '#shared/formato.ts';
import { IMPORTE_MAXIMO } from '#shared/limites.ts';
import { campos, estaVacio, leerEntero } from '../nucleo/entrada.ts';
import type { ErrorUsuario } from '../nucleo/errores.ts';

/** Readers for what people type about purchases, suppliers and expenses. */

/** Whole centavos; `que` completes "Revisá ". */
export function importe(
  valor: unknown,
  que: string,
  { admiteCero = false, maximo = IMPORTE_MAXIMO } = {},
): number {
  const ejemplo = 'Escribí sólo números, por ejemplo 15.000.';
  // Zero is refused unless `admiteCero`, so a payment of 0 gets "Revisá el importe del pago."
  return leerEntero(valor, [admiteCero ? 0 : 1, maximo], `Revisá ${que}.`, ejemplo);
}

/** As it is stored; null when no digit was typed. */
export function cuitOpcional(valor: unknown, rechazo: () => ErrorUsuario): string | null {
  const digitos = soloDigitos(texto(valor));
  if (!digitos) return null;
  // The caller supplies the error, which is built only if the number fails.
  if (!cuitValido(digitos)) throw rechazo();
  return formatearCuit(digitos);
}

/**
 * Also reads vouchers back from the audit when an edit is undone, so it must go on accepting what
 * it returned before.
 */
export function leerFacturaCompra(valor: unknown): FacturaCompra {
  const datos = campos(valor);
  const tipo = esTipoComprobanteCompra(datos.tipo) ? datos.tipo : null;
  // Amounts that came with a type that doesn't itemise IVA are dropped, not refused.
  if (!conIvaDiscriminado(tipo)) return { ...FACTURA_COMPRA_VACIA, tipo };
  const leer = (escrito: unknown, que: string) =>
    estaVacio(escrito) ? 0 : importe(escrito, que, { admiteCero: true });
  return {
    tipo,
    neto21Centavos: leer(datos.neto21Centavos, 'el neto al 21 %'),
    iva21Centavos: leer(datos.iva21Centavos, 'el IVA al 21 %'),
    neto105Centavos: leer(datos.neto105Centavos, 'el neto al 10,5 %'),
    iva105Centavos: leer(datos.iva105Centavos, 'el IVA al 10,5 %'),
    otrosCentavos: leer(datos.otrosCentavos, 'las percepciones e impuestos'),
    exentoCentavos: leer(datos.exentoCentavos, 'lo exento o no gravado'),
  };
}
