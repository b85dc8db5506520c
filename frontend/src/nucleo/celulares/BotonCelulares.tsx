import { IconDeviceMobile } from '@tabler/icons-react';
import { useState } from 'react';
import type { TipoVinculo } from '#shared/preventa.ts';
import { Boton, BotonIcono } from '@/nucleo/componentes/Boton.tsx';
import { diferido } from '@/nucleo/componentes/diferido.tsx';
import { hayCelularesDe } from './reglas.ts';

const Celulares = diferido(() => import('./Celulares.tsx'));

/** Opens the phones of one kind, in a business that has them. A narrow screen has room for its icon alone. */
export function BotonCelulares({ tipo }: { tipo: TipoVinculo }) {
  const [abierto, setAbierto] = useState(false);
  const abrir = () => setAbierto(true);
  if (!hayCelularesDe(tipo)) return null;
  return (
    <>
      <Boton visibleFrom="lg" icono={IconDeviceMobile} tecla="F8" onClick={abrir}>
        Celulares
      </Boton>
      <BotonIcono
        hiddenFrom="lg"
        icono={IconDeviceMobile}
        titulo="Celulares (F8)"
        variant="default"
        size="input-sm"
        onClick={abrir}
      />
      {abierto && <Celulares tipo={tipo} alCerrar={() => setAbierto(false)} />}
    </>
  );
}
