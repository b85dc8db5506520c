/*
 * Adds a note to the selling screen when the draft replaces a sale made without connection. It
 * tells when that sale was made, what was already collected and by which means, and how many lines
 * couldn't be loaded.
 */
import { Text } from '@mantine/core';
import { formatearDinero } from '#shared/formato.ts';
import { cuando, enumerar } from '@/formato.ts';
import type { Lugares, Pasos } from '@/pantallas/vender/pasos.ts';
import { nombreMedio } from '@/venta/config.ts';

export const cajaConectada: Pasos = { partes: { bajoElComprador: DeNuevo, cobro: DeNuevo } };

function DeNuevo({ venta: { deNuevo } }: Lugares['cobro']) {
  // An ordinary sale has no `deNuevo` and shows nothing.
  if (!deNuevo) return null;
  const { fecha, pagos, faltan } = deNuevo;
  const cobrado = pagos.map(
    (pago) => `${formatearDinero(pago.importeCentavos)} con ${nombreMedio(pago.medio)}`,
  );
  return (
    <Text size="xs" c="orange" fw={600} role="note">
      Venta sin conexión ({cuando(fecha)}), cargada de nuevo.{' '}
      {cobrado.length > 0 && `Ya se cobró: ${enumerar(cobrado)}.`}{' '}
      {faltan === 1 && 'Falta 1 renglón, que ya no se vende.'}
      {faltan > 1 && `Faltan ${faltan} renglones, que ya no se venden.`}
    </Text>
  );
}
