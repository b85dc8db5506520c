import { formatearDinero } from '#shared/formato.ts';
import type { Cuenta } from '@/caja/venta/cuentas.ts';
import clases from './Vender.module.css';

/** An amount to be read from a metre away: as large as fits its place. */
export function Importe({ titulo, centavos, color }: Cuenta & { color?: 'green' | 'orange' }) {
  const escrito = formatearDinero(centavos);
  return (
    <output className={clases.importe} aria-label={titulo}>
      <span aria-hidden>{titulo}</span>
      <b
        className="cifra"
        style={{
          fontSize: `${175 / Math.max(11, escrito.length)}cqi`,
          color: color && `var(--mantine-color-${color}-text)`,
        }}
      >
        {escrito}
      </b>
    </output>
  );
}
