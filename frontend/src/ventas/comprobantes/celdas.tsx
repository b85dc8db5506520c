import { Text } from '@mantine/core';
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { VentaHallada } from '#servidor/lib/ventas/historialVentas.ts';
import { Doble } from '@/nucleo/componentes/Lista.tsx';
import { esDePrueba } from './textos.ts';

const ESTADOS = {
  pendiente: 'Esperando a ARCA',
  rechazado: 'Para revisar',
  autorizado: 'Autorizada',
  descartado: 'Descartado',
} as const;

/**
 * A test that was authorised never looks like a real one that was. Until then nobody knows which it is: it goes out as the
 * shop invoices by that time.
 */
export function estadoDe(c: Comprobante) {
  if (c.estado === 'pendiente' && c.retenido) return 'Buscar en ARCA';
  return esDePrueba(c) && c.estado === 'autorizado' ? 'De prueba' : ESTADOS[c.estado];
}

/** In the list of sales. */
export function FacturaDeVenta({ comprobante, faltaFactura }: VentaHallada) {
  const falta = (texto: string) => (
    <Text span inherit c="orange" fw={600}>
      {texto}
    </Text>
  );
  if (!comprobante) return faltaFactura && falta('Falta');
  const [nombre, numero] = comprobante.nombre.split(/ (?=\d)/);
  return (
    <Doble
      detalle={numero ?? (comprobante.estado === 'rechazado' ? falta(ESTADOS.rechazado) : ESTADOS.pendiente)}
    >
      {nombre}
    </Doble>
  );
}
