import {
  conIvaDiscriminado,
  esTipoComprobanteCompra,
  FACTURA_COMPRA_VACIA,
  type FacturaCompra,
} from '#shared/compras.ts';
import { cuitValido, esDia, formatearCuit, soloDigitos, texto } from '#shared/formato.ts';
import { campos, centavosDe, estaVacio } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

/** Readers for what people type about purchases, suppliers and expenses. */

/** Whole centavos; `que` completes "Revisá ". */
export function importe(valor: unknown, que: string, { admiteCero = false } = {}): number {
  const centavos = centavosDe(valor);
  if (centavos > 0 || (admiteCero && centavos === 0)) return centavos;
  throw new ErrorUsuario(`Revisá ${que}.`, 'Escribí sólo números, por ejemplo 15.000.');
}

export function fechaDia(valor: unknown): string | null {
  return esDia(valor) ? valor : null;
}

/** As it is stored; null when no digit was typed. */
export function cuitOpcional(valor: unknown, rechazo: () => ErrorUsuario): string | null {
  const digitos = soloDigitos(texto(valor));
  if (!digitos) return null;
  if (!cuitValido(digitos)) throw rechazo();
  return formatearCuit(digitos);
}

export function leerFacturaCompra(valor: unknown): FacturaCompra {
  const datos = campos(valor);
  const tipo = esTipoComprobanteCompra(datos.tipo) ? datos.tipo : null;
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
