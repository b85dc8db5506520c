/*
 * Puts an invoicing button among the sale's actions and draws one card for each voucher the sale
 * has. Two pieces of state drive the dialogs: one says whether the invoicing dialog is open, the
 * other holds the voucher whose detail is shown. When the invoicing dialog answers, it closes and
 * its new voucher opens in its place.
 */
import { Group, Stack, Text, UnstyledButton } from '@mantine/core';
import { IconFileInvoice } from '@tabler/icons-react';
import { useState } from 'react';
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { EnAcciones } from '@/nucleo/componentes/Ficha.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { estadoDe } from '@/ventas/comprobantes/celdas.tsx';
import { facturaVigente } from '@/ventas/comprobantes/deVenta.ts';
import { tituloDe } from '@/ventas/comprobantes/textos.ts';
import { Facturar, useFacturable } from './Facturar.tsx';
import { FichaComprobante } from './FichaComprobante.tsx';

/** In a sale's detail: its vouchers, and its invoice if it still can have one. F5 is whichever of the two it has. */
export default function SusFacturas({ venta }: { venta: Venta }) {
  const { puede, tiene } = useSesion();
  const [abierto, setAbierto] = useState<Comprobante>();
  const [facturando, setFacturando] = useState(false);
  const vigente = facturaVigente(venta);
  // A cancelled sale, or one that already has a current invoice, can't be given another; the
  // feature and the permission to edit sales are needed too.
  const factura = tiene('factura_electronica') && puede('ventas', 'editar') && !venta.anulada && !vigente;
  // A hook has to run on every render, so the condition goes in as an argument instead of guarding
  // the call. No answer counts as 0, which keeps the button hidden until there is an amount above
  // zero.
  const sePuede = (useFacturable(venta, factura) ?? 0) > 0;
  // While the button is there F5 belongs to it, so no card gets the key. Otherwise it goes to the
  // current invoice or, without one, to the last voucher; a sale with no vouchers leaves this
  // undefined and F5 unbound.
  const conTecla = sePuede ? undefined : (vigente ?? venta.comprobantes.at(-1));
  useAtajos({ F5: conTecla && (() => setAbierto(conTecla)) });
  return (
    <>
      {sePuede && (
        <EnAcciones>
          <Boton icono={IconFileInvoice} tecla="F5" onClick={() => setFacturando(true)}>
            Facturar
          </Boton>
        </EnAcciones>
      )}
      {venta.comprobantes.length > 0 && (
        <Stack gap="0.375rem" role="group" aria-label="Facturas de la venta">
          {venta.comprobantes.map((c) => (
            <UnstyledButton
              key={c.id}
              className="tarjeta"
              px="sm"
              py="0.375rem"
              onClick={() => setAbierto(c)}
            >
              <Group component="span" gap="xs">
                <Text span size="sm" fw={600} flex={1}>
                  {tituloDe(c)}
                </Text>
                <Insignia estado={estadoDe(c)} />
                {c === conTecla && <Tecla>F5</Tecla>}
              </Group>
              {c.error && (
                <Text span display="block" size="xs" c="dimmed">
                  {c.error}
                </Text>
              )}
            </UnstyledButton>
          ))}
        </Stack>
      )}
      {facturando && (
        <Facturar
          venta={venta}
          alResponder={(nueva) => {
            setFacturando(false);
            setAbierto(nueva);
          }}
          alCerrar={() => setFacturando(false)}
        />
      )}
      {abierto && <FichaComprobante comprobante={abierto} alCerrar={() => setAbierto(undefined)} />}
    </>
  );
}
