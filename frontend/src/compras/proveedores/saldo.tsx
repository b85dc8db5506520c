/*
 * Puts a balance in centavos into a sentence or a list cell. The sign gives the direction
 * throughout: above 0 the shop owes the supplier, below 0 the balance is in the shop's favour, and
 * 0 has wording of its own.
 */
import { Text } from '@mantine/core';
import { formatearImporte } from '#shared/formato.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';

/** "Le debés $ 1.500,00", "Tenés $ 200,00 a favor", "No le debés nada" */
export function decirSaldo(centavos: number): string {
  if (centavos === 0) return 'No le debés nada';
  return centavos > 0
    ? `Le debés ${formatearImporte(centavos)}`
    : `Tenés ${formatearImporte(centavos)} a favor`;
}

/** Under an amount that is being typed. */
export function decirDespues(centavos: number): string {
  if (centavos === 0) return 'Quedás al día.';
  const importe = formatearImporte(centavos);
  return centavos > 0 ? `Le quedás debiendo ${importe}.` : `Te quedan ${importe} a favor.`;
}

/** In a list. */
export function Saldo({ centavos }: { centavos: number }) {
  if (centavos === 0) {
    return (
      <Text span inherit c="dimmed">
        Nada
      </Text>
    );
  }
  // The sign is dropped because colour and detail already tell the side: -20000 is drawn as 20000
  // in green, with "A tu favor".
  return (
    <Doble detalle={centavos < 0 && 'A tu favor'}>
      <Dinero centavos={Math.abs(centavos)} fw={600} c={centavos < 0 ? 'green' : undefined} />
    </Doble>
  );
}
