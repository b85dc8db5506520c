import { Dato, Dinero } from '@/componentes/Cifras.tsx';
import type { Cuenta } from './cuentas.ts';

export function Importes({ cuentas, fuerte }: { cuentas: readonly Cuenta[]; fuerte?: boolean }) {
  return cuentas.map(({ titulo, centavos }, lugar) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: two payments may be alike, and they never move.
    <Dato key={lugar} titulo={titulo} fuerte={fuerte}>
      <Dinero centavos={centavos} />
    </Dato>
  ));
}
