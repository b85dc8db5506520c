/*
 * Adds a "Recarga" button to the actions of the sale steps, which opens `Recarga` on a click or
 * Alt+R and stays hidden unless the session has `recargas_servicios`.
 */
import { IconDeviceMobile } from '@tabler/icons-react';
import { Boton } from '@/componentes/Boton.tsx';
import { abrir } from '@/pantallas/vender/mostrador/dialogo.ts';
import type { Pasos } from '@/pantallas/vender/pasos.ts';
import { useSesion } from '@/sesion/sesion.ts';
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
