/*
 * Offers the switch for the customer's display in the settings. It reads and writes
 * `conPantallaCliente` directly, with no save button, and whoever watches that cell reacts to the
 * change.
 */
import { Switch, Text } from '@mantine/core';
import { useCelda } from '@/nucleo/celda.ts';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { conPantallaCliente } from '@/nucleo/preferencias.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

export function PantallaDelCliente() {
  // Both conditions must hold for the switch to work: the desktop program and the permission to
  // edit the settings. The text below explains only the first.
  const { puede } = useSesion();
  return (
    <Tarjeta
      titulo="Pantalla del cliente"
      ayuda="En un segundo monitor, el cliente ve lo que lleva, el total y el vuelto."
    >
      <Switch
        label="Mostrarla en el segundo monitor"
        description="Vale sólo para esta PC."
        disabled={!escritorio || !puede('configuracion', 'editar')}
        checked={useCelda(conPantallaCliente)}
        onChange={({ currentTarget }) => conPantallaCliente.poner(currentTarget.checked)}
      />
      <Text size="sm">
        {escritorio
          ? 'Conectá el monitor y, en Windows, elegí «Extender» con la tecla Windows + P.'
          : 'Para usarla, abrí Torvelo desde el programa instalado y no desde un navegador.'}
      </Text>
    </Tarjeta>
  );
}
