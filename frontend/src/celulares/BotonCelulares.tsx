/*
 * Puts up an F8 button that mounts the phones window only while it is open, its code brought in by
 * a dynamic import.
 */
import { IconDeviceMobile } from '@tabler/icons-react';
import { useState } from 'react';
import type { TipoVinculo } from '#shared/preventa.ts';
import { Boton } from '@/componentes/Boton.tsx';
import { diferido } from '@/componentes/diferido.tsx';
import { hayCelularesDe } from './reglas.ts';

const Celulares = diferido(() => import('./Celulares.tsx'));

/** Opens the phones of one kind, in a business that has them. */
export function BotonCelulares({ tipo }: { tipo: TipoVinculo }) {
  const [abierto, setAbierto] = useState(false);
  // This return has to stay below `useState`, since React needs the same hooks in each render.
  if (!hayCelularesDe(tipo)) return null;
  return (
    <>
      <Boton icono={IconDeviceMobile} tecla="F8" onClick={() => setAbierto(true)}>
        Celulares
      </Boton>
      {abierto && <Celulares tipo={tipo} alCerrar={() => setAbierto(false)} />}
    </>
  );
}
