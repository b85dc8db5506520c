import { Dato, Dinero } from '@/componentes/Cifras.tsx';
import type { Cuenta } from '@/venta/cuentas.ts';

/** Sums under each other; nothing when there are none. */
export function Desglose({ cuentas, className }: { cuentas: readonly Cuenta[]; className?: string }) {
  if (cuentas.length === 0) return null;
  return (
    <div className={className}>
      {cuentas.map(({ titulo, centavos }, lugar) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two payments may read alike, and no row has a state.
        <Dato key={lugar} titulo={titulo}>
          <Dinero centavos={centavos} />
        </Dato>
      ))}
    </div>
  );
}
