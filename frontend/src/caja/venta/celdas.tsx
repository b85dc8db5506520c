import { Badge, Text } from '@mantine/core';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { nombreMedio } from '@/nucleo/comercio.ts';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';

/** How every list of sales shows them. */

export const nombrarMedios = (medios: readonly string[]) => [...new Set(medios)].map(nombreMedio).join(' + ');

/** `oculto` for whoever must not add up the drawer. */
export function TotalVenta({
  estado,
  totalCentavos,
  oculto,
}: Pick<Venta, 'estado' | 'totalCentavos'> & { oculto?: boolean }) {
  if (estado === 'cerrada') return oculto ? <Oculto /> : <Dinero centavos={totalCentavos} fw={600} />;
  return (
    <>
      <Badge color="red">Anulada</Badge>
      {!oculto && <Dinero centavos={totalCentavos} display="block" fz="xs" c="dimmed" td="line-through" />}
    </>
  );
}

/** Made on a register's copy: it got its number when it arrived, after later ones. */
export function SinConexion() {
  return (
    <Text span inherit c="orange" fw={600}>
      Sin conexión
    </Text>
  );
}

export function Oculto() {
  return (
    <Text span inherit c="dimmed" role="img" aria-label="Importe oculto">
      $ ••••
    </Text>
  );
}
