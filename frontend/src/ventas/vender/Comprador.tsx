import { Text, UnstyledButton } from '@mantine/core';
import { IconUser } from '@tabler/icons-react';
import type { ConfigVentas } from '@/nucleo/comercio.ts';
import { Tecla } from '@/nucleo/componentes/Boton.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import type { Borrador } from './cuentas/borrador.ts';
import { DatosDeLaVenta } from './dialogos/DatosDeLaVenta.tsx';
import { ElegirComprador } from './dialogos/ElegirComprador.tsx';
import { hayClientes } from './mostrador/alDia.ts';
import { abrir } from './mostrador/dialogo.ts';
import { PASOS, partesEn } from './pasos.ts';
import clases from './Vender.module.css';

/** Who is buying, what they owe and what they have earned. */
export function Comprador({ venta, config }: { venta: Borrador; config: ConfigVentas }) {
  const { cliente, nombre, listaId, vendedorId, notas } = venta;
  const sesion = useSesion();
  const conClientes = hayClientes();
  const elegir = () => abrir(conClientes ? ElegirComprador : DatosDeLaVenta);
  useAtajos({ F3: elegir });
  const lista = config.listas.find(({ id }) => id === listaId);
  const vendedor = config.vendedores.find(({ id }) => id === vendedorId);
  const detalle = [
    ...PASOS.map(({ decir }) => decir?.(venta, sesion)),
    cliente?.talle && `Talle ${cliente.talle}`,
    lista && `Precios: ${lista.nombre}`,
    vendedor && `Vende ${vendedor.nombre}`,
    notas,
  ].filter(Boolean);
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
