import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { formatearImporte } from '#shared/formato.ts';

/** "Debe $ 1.500,00", "Tiene $ 200,00 a favor", "No debe nada" */
export function decirSaldo(centavos: number): string {
  if (centavos === 0) return 'No debe nada';
  return centavos > 0 ? `Debe ${formatearImporte(centavos)}` : `Tiene ${formatearImporte(centavos)} a favor`;
}

/** The same to the customer's face: "Tu saldo a pagar es de $ 1.500,00." */
export function decirleSaldo(centavos: number): string {
  if (centavos === 0) return 'Tu cuenta está al día.';
  return `Tu saldo ${centavos > 0 ? 'a pagar' : 'a favor'} es de ${formatearImporte(centavos)}.`;
}

/** Beside an amount without its sign: a customer shouldn't have to know what a minus means. */
export const tituloSaldo = (centavos: number, cual = 'Saldo') => (centavos < 0 ? `${cual} a favor` : cual);

/** Under an amount that is being typed. */
export function decirDespues(centavos: number): string {
  if (centavos === 0) return 'Queda al día.';
  const importe = formatearImporte(centavos);
  return centavos > 0 ? `Queda debiendo ${importe}.` : `Le quedan ${importe} a favor.`;
}

export const pasaSuTope = ({ saldoCentavos, topeCentavos }: Cliente) =>
  topeCentavos !== null && saldoCentavos > topeCentavos;

export function decirTope({ saldoCentavos, topeCentavos: tope }: Cliente): string {
  if (tope === null) return 'Sin tope';
  const queda = formatearImporte(tope - saldoCentavos);
  return `Tope de ${formatearImporte(tope)}: ${saldoCentavos > tope ? `se pasó por ${queda}` : `le quedan ${queda}`}`;
}
