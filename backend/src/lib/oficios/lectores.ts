import { esDia, texto } from '#shared/formato.ts';
import { enteroDe, estaVacio, redondeadoDe } from '../nucleo/entrada.ts';
import { ErrorUsuario } from '../nucleo/errores.ts';

/** Readers of what the trades' forms send. `que` completes "Revisá ". */

export const KM_MAXIMO = 5_000_000;

export function enteroOpc(valor: unknown, que: string, maximo: number): number | null {
  if (estaVacio(valor)) return null;
  // Only what somebody typed has thousands dots.
  const numero = redondeadoDe(
    typeof valor === 'string' ? valor.replaceAll('.', '').replace(',', '.') : valor,
  );
  if (numero >= 0 && numero <= maximo) return numero;
  throw new ErrorUsuario(`Revisá ${que}.`);
}

/** 2026-03-31 or 31/3/2026. */
export function fechaOpc(valor: unknown, que: string, como = 'Escribila como día/mes/año.'): string | null {
  if (estaVacio(valor)) return null;
  const escrita = texto(valor).trim();
  const [, dia, mes, anio] = /^(\d{1,2})\/(\d{1,2})\/(\d{4})$/.exec(escrita) ?? [];
  const fecha = dia && mes ? `${anio}-${mes.padStart(2, '0')}-${dia.padStart(2, '0')}` : escrita;
  if (esDia(fecha)) return fecha;
  throw new ErrorUsuario(`Revisá ${que}.`, como);
}

const SIGLO = 36_500;

/** The days of a query: `sinValor` for none, 0 or what is no number. */
export function diasPedidos(valor: unknown, sinValor: number, maximo = SIGLO): number {
  return Math.max(-SIGLO, Math.min(enteroDe(valor) || sinValor, maximo));
}
