/*
 * Draws the row of buttons for the sale as a whole: discount, exchange, hold, resume and more.
 * Each opens its dialog through abrir. Discount and hold need a sale that has begun, while resume
 * appears only when the server reports sales on hold.
 */
import {
  IconArrowsExchange,
  IconDiscount,
  IconDots,
  IconPlayerPause,
  IconPlayerPlay,
} from '@tabler/icons-react';
import { memo } from 'react';
import type { VentaEnEspera } from '#servidor/lib/ventas/mostrador.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { estaEmpezada } from './cuentas/borrador.ts';
import { Cambio } from './dialogos/Cambio.tsx';
import { Descuento } from './dialogos/Descuento.tsx';
import { DejarEnEspera, Retomar } from './dialogos/Espera.tsx';
import { Mas } from './dialogos/Mas.tsx';
import { abrir } from './mostrador/dialogo.ts';
import { borrador } from './mostrador/estado.ts';
import { partesEn } from './pasos.ts';
import clases from './Vender.module.css';

/**
 * Reads the draft when called, not when drawn. The buttons may be enabled by an article still on
 * its way, so abrir gets this as a condition on the sale itself.
 */
const hayVenta = () => estaEmpezada(borrador.leer());

/** What can be done to the sale as a whole. */
export const Acciones = memo(({ empezada }: { empezada: boolean }) => {
  const { tiene } = useSesion();
  // Another PC may leave one, or take it.
  const enEspera =
    useConsulta<VentaEnEspera[]>('/ventas/espera', undefined, { cada: 15_000 }).data?.length ?? 0;
  // Whoever saw it being left needn't wait until this till has heard of it.
  useAtajos({ F8: enEspera === 0 && (() => abrir(Retomar)) });
  // F8 belongs to one place at a time. With nothing known to be on hold there is no button and the
  // shortcut above opens the dialog; from one sale upwards the shortcut is false and the button
  // has the key.
  return (
    <div className={clases.acciones}>
      <Boton icono={IconDiscount} tecla="F4" disabled={!empezada} onClick={() => abrir(Descuento, hayVenta)}>
        Descuento
      </Boton>
      {tiene('cambios_devoluciones') && (
        <Boton icono={IconArrowsExchange} tecla="F6" onClick={() => abrir(Cambio)}>
          Cambio
        </Boton>
      )}
      {partesEn('acciones', {})}
      <Boton
        icono={IconPlayerPause}
        tecla="F7"
        disabled={!empezada}
        onClick={() => abrir(DejarEnEspera, hayVenta)}
      >
        En espera
      </Boton>
      {enEspera > 0 && (
        <Boton variant="light" icono={IconPlayerPlay} tecla="F8" onClick={() => abrir(Retomar)}>
          Retomar ({enEspera})
        </Boton>
      )}
      <Boton icono={IconDots} tecla="F10" onClick={() => abrir(Mas)}>
        Más
      </Boton>
    </div>
  );
});
