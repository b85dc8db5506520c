import type { ResumenFacturas } from '#servidor/lib/arca/libro.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** With `seguir`, it is read again while the queue has work. Whoever may not see the sales gets none. */
export function useResumen({ seguir = true } = {}) {
  const { puede, tiene } = useSesion();
  return useConsulta<ResumenFacturas>(
    puede('ventas') && tiene('factura_electronica') ? '/facturas/resumen' : null,
    undefined,
    {
      cada: 3000,
      mientras: ({ pendientes, retenidas, configurada }) => seguir && configurada && pendientes > retenidas,
    },
  );
}
