/*
 * Shows the buyer of the sale and opens the dialog to change it, by click or F3. While a
 * registered sale is on show it gives only that sale's customer, with nothing to press. The dialog
 * depends on whether there are customers to choose from: without them, it asks for the sale's
 * data.
 */
import { Text, UnstyledButton } from '@mantine/core';
import { IconUser } from '@tabler/icons-react';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { nombrarVenta } from '@/caja/venta/cuentas.ts';
import type { ConfigVentas } from '@/nucleo/comercio.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Tecla } from '@/nucleo/componentes/Boton.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import type { Borrador } from './cuentas/borrador.ts';
import { DatosDeLaVenta } from './dialogos/DatosDeLaVenta.tsx';
import { ElegirComprador } from './dialogos/ElegirComprador.tsx';
import { hayClientes } from './mostrador/alDia.ts';
import { hayTarea } from './mostrador/cola.ts';
import { abrir } from './mostrador/dialogo.ts';
import { cobradaALaVista } from './mostrador/estado.ts';
import { PASOS, partesEn } from './pasos.ts';
import clases from './Vender.module.css';

interface Props {
  venta: Borrador;
  config: ConfigVentas;
  /** The registered sale, while that is the one on show. */
  hecha: Venta | undefined;
}

/** Who is buying, what they owe and what they have earned. */
export function Comprador({ venta, config, hecha }: Props) {
  const { cliente, nombre, listaId, vendedorId, notas } = venta;
  const sesion = useSesion();
  const conClientes = hayClientes();
  // The order of the two checks matters: with an entry on its way yaSeRegistro isn't called, so
  // its notice doesn't appear.
  const elegir = () => {
    // A scan that is still on its way has started the next sale.
    if (hayTarea('entrada') || !yaSeRegistro()) {
      // The condition is handed over as a function, so that it looks at the sale on show when
      // abrir calls it, not at the moment of the key.
      abrir(conClientes ? ElegirComprador : DatosDeLaVenta, () => !yaSeRegistro());
    }
  };
  useAtajos({ F3: elegir });
  // Stands after the hooks, which React needs in the same order on each render. F3 therefore still
  // answers here, and elegir explains why the customer can't be changed.
  if (hecha) {
    return (
      <div className={`tarjeta ${clases.comprador}`}>
        <IconUser size="1.25rem" aria-hidden />
        <Text span size="sm" fw={600} truncate>
          {hecha.cliente ?? 'Sin cliente'}
        </Text>
      </div>
    );
  }
  const lista = config.listas.find(({ id }) => id === listaId);
  const vendedor = config.vendedores.find(({ id }) => id === vendedorId);
  // Whatever is missing gives an empty value that the filter drops, so no stray separators remain:
  // a customer of size 42 and a note "Regalo" read "Talle 42 · Regalo".
  const detalle = [
    ...PASOS.map(({ decir }) => decir?.(venta, sesion)),
    cliente?.talle && `Talle ${cliente.talle}`,
    lista && `Precios: ${lista.nombre}`,
    vendedor && `Vende ${vendedor.nombre}`,
    notas,
  ].filter(Boolean);
  // The chosen customer's name comes first, then a name written by hand, and only then the
  // invitation to fill it in.
  return (
    <UnstyledButton className={`tarjeta ${clases.comprador}`} aria-keyshortcuts="F3" onClick={elegir}>
      <IconUser size="1.25rem" aria-hidden />
      <span>
        <Text span display="block" size="sm" fw={600} truncate>
          {cliente?.nombre ?? nombre ?? (conClientes ? 'Elegir el cliente' : 'Nombre en el ticket')}
        </Text>
        <Text span size="xs" c="dimmed" lineClamp={2}>
          {detalle.join(' · ')}
        </Text>
        {partesEn('comprador', { venta })}
      </span>
      <Tecla>F3</Tecla>
    </UnstyledButton>
  );
}

/** Chosen now, the customer would be the next one's, who has said nothing yet. */
function yaSeRegistro(): boolean {
  // Besides answering, it shows the notice whenever the answer is true, so call it only when the
  // user is trying to change the customer.
  const hecha = cobradaALaVista();
  if (!hecha) return false;
  avisar(`La ${nombrarVenta(hecha)} ya está registrada: su cliente no se cambia.`, {
    detalle: 'Para elegir el de la que sigue, apretá Enter antes.',
    falla: true,
  });
  return true;
}
