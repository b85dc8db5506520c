/*
 * Shows a balance as settled, owed or in the customer's favour. Positive means debt, which turns
 * red past the limit; negative is shown without its sign, in green and under 'A favor'.
 */
import { Text } from '@mantine/core';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { pasaSuTope } from './saldo.ts';

/** In a list. */
export function SaldoCliente({ cliente }: { cliente: Cliente }) {
  const { saldoCentavos: saldo } = cliente;
  if (saldo === 0) {
    return (
      <Text span inherit c="dimmed">
        Al día
      </Text>
    );
  }
  const pasado = pasaSuTope(cliente);
  return (
    <Doble detalle={saldo < 0 ? 'A favor' : pasado && 'Pasó su tope'}>
      <Dinero centavos={Math.abs(saldo)} c={saldo < 0 ? 'green' : pasado ? 'red' : undefined} />
    </Doble>
  );
}
