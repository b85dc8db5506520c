import type { Cuenta } from '@/caja/venta/cuentas.ts';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';

export function Importes({ cuentas, fuerte }: { cuentas: readonly Cuenta[]; fuerte?: boolean }) {
  return cuentas.map(({ titulo, centavos }, lugar) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: two payments may be alike, and they never move.
    <Dato key={lugar} titulo={titulo} fuerte={fuerte}>
      <Dinero centavos={centavos} />
    </Dato>
  ));
}
