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

const SIGLO = 36_500;

/** The days of a query: `sinValor` for none, 0 or what is no number. */
export function diasPedidos(valor: unknown, sinValor: number, maximo = SIGLO): number {
  return Math.max(-SIGLO, Math.min(enteroDe(valor) || sinValor, maximo));
}
