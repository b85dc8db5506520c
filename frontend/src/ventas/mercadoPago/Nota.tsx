/*
 * Tells the cashier where a Mercado Pago charge will go, and offers payments that came in without
 * a sale. Those payments are narrowed to the chosen type, tried against what the sale still owes
 * and sorted; using one answers the pending payment without starting a new charge. Without the
 * main PC none of that is offered, and a warning takes its place.
 */
import { Alert, Group, Text } from '@mantine/core';
import type { CobroSuelto } from '#servidor/lib/enLinea/mercadoPago/cobros.ts';
import { formatearDinero } from '#shared/formato.ts';
import type { CobroMp } from '#shared/mercadoPago.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { cuando } from '@/nucleo/formato.ts';
import type { Pago } from '@/ventas/vender/cuentas/borrador.ts';
import { calcularPago, pagarCon, sumasDe, type Tarifas } from '@/ventas/vender/cuentas/sumas.ts';
import type { Cobrando } from '@/ventas/vender/formas.ts';
import { useSueltos } from './sueltos.ts';

interface Props {
  cobro: Cobrando;
  tarifas: Tarifas;
  tipo: CobroMp['tipo'];
  sinPrincipal: boolean;
}

/** In "¿Cómo paga?": where the charge will go, and the money that came in before and no sale has used. */
export default function Nota({ cobro: { venta, pago, esperar }, tarifas, tipo, sinPrincipal }: Props) {
  // Called before the early return because hooks must run in the same order on each render; the
  // second argument tells it when the main PC is out of reach.
  const libres = useSueltos(venta, !sinPrincipal);
  if (sinPrincipal) {
    return (
      <Text size="xs" c="orange" fw={600} role="note">
        Sin conexión con la PC principal no se cobra con Mercado Pago desde acá. Antes de seguir, fijate que
        el pago haya entrado.
      </Text>
    );
  }
  // The payment being made, but for the whole amount still due, so that a loose charge is compared
  // with the full debt and not with what was typed.
  const todo = { ...pago, importeCentavos: sumasDe(venta, tarifas).faltaCentavos };
  // A charge that doesn't fit counts as 0 in the sort and goes behind those that pay something, so
  // F7, tied to the first row, falls on a usable one if there is one.
  const sueltos = libres
    .filter((suelto) => suelto.tipo === tipo)
    .map((suelto) => ({ ...suelto, pago: pagoCon(suelto, todo, tarifas) }))
    // First the one that pays the most of this sale.
    .sort((a, b) => (b.pago?.importeCentavos ?? 0) - (a.pago?.importeCentavos ?? 0));
  return (
    <>
      <Text size="xs" c="dimmed">
        Se cobra con {tipo === 'qr' ? 'el QR' : 'el Point'} de Mercado Pago.
      </Text>
      {sueltos.length > 0 && (
        <Alert color="orange" p="xs" role="note" title="Pagos que entraron y quedaron sin venta">
          {sueltos.map(({ id, importeCentavos, creado, pago }, lugar) => (
            <Group key={id} gap="xs" justify="space-between" wrap="nowrap" mih="2rem" fz="sm">
              <span>
                <b className="cifra">{formatearDinero(importeCentavos)}</b> · {cuando(creado)}
              </span>
              {pago ? (
                <Boton
                  size="xs"
                  tecla={lugar === 0 ? 'F7' : undefined}
                  onClick={() => esperar(async () => pago)}
                >
                  Usar
                </Boton>
              ) : (
                <Text size="xs">No coincide</Text>
              )}
            </Group>
          ))}
        </Alert>
      )}
    </>
  );
}

/** All that is due, or a part: only what comes to the charge's own amount, with its surcharge. */
function pagoCon({ id, importeCentavos }: CobroSuelto, todo: Pago, tarifas: Tarifas): Pago | undefined {
  const pago = pagarCon(todo, importeCentavos, tarifas);
  // Working back from a total with a surcharge may not land on the exact cent. With 10 %, a charge
  // of 11000 fits if the payment found, say 10000, comes to 11000 again; at 10999 it is turned
  // down and the row reads «No coincide».
  if (calcularPago(pago, tarifas).cobradoCentavos !== importeCentavos) return undefined;
  return { ...pago, mercadoPago: { cobroId: id } };
}
