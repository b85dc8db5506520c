/*
 * Adds to the selling screen's actions a button, also on Alt+R, that opens the top-up dialog; it
 * draws nothing where the shop lacks that feature.
 */
import { IconDeviceMobile } from '@tabler/icons-react';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { abrir } from '@/ventas/vender/mostrador/dialogo.ts';
import type { Pasos } from '@/ventas/vender/pasos.ts';
import { Recarga } from './Recarga.tsx';

export const recargas: Pasos = { partes: { acciones: BotonRecarga } };

function BotonRecarga() {
  const { tiene } = useSesion();
  if (!tiene('recargas_servicios')) return null;
  return (
    <Boton icono={IconDeviceMobile} tecla="Alt+R" onClick={() => abrir(Recarga)}>
      Recarga
    </Boton>
  );
}
