import { useEffect } from 'react';
import { useCelda } from '@/nucleo/celda.ts';
import { avisar, avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { escritorio } from '@/nucleo/escritorio.ts';
import { conPantallaCliente } from '@/nucleo/preferencias.ts';

/** Keeps the customer's display open on the second monitor for as long as this PC wants it. */
export function usePantallaCliente(): void {
  const activa = useCelda(conPantallaCliente);
  useEffect(() => {
    escritorio?.pantallaCliente(activa).then((respuesta) => {
      if (!respuesta.ok)
        avisar('No se abrió la pantalla para el cliente.', { detalle: respuesta.error, falla: true });
    }, avisarFalla);
  }, [activa]);
}
