/*
 * Previews and applies a discount on the whole sale. Changes gather in local state laid over the
 * live draft, and the sums are worked out from that mixture, so the total moves before anything is
 * saved. Applying copies those changes into the draft and closes; closing without applying drops
 * them.
 */
import { useState } from 'react';
import { ajustesDe } from '@/caja/venta/cuentas.ts';
import { useCelda } from '@/nucleo/celda.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Importes } from '@/ventas/Importes.tsx';
import type { Borrador } from '../cuentas/borrador.ts';
import { sumasDe } from '../cuentas/sumas.ts';
import { editar } from '../mostrador/cola.ts';
import type { Cerrable } from '../mostrador/dialogo.ts';
import { borrador } from '../mostrador/estado.ts';
import { partesEn } from '../pasos.ts';
import { AvisoDePin } from './Autorizar.tsx';
import { CampoRebaja, esExcesiva } from './CampoRebaja.tsx';

/** On the whole sale: what the customer has a right to, and the seller's discount on top of it. */
export function Descuento({ alCerrar }: Cerrable) {
  const { data: config } = useConfigVentas();
  const [cambios, setCambios] = useState<Partial<Borrador>>({});
  // The local changes win over the draft, while fields not touched here still follow it.
  const venta = { ...useCelda(borrador), ...cambios };
  if (!config) return null;
  const { rebaja } = venta;
  const sumas = sumasDe(venta, config);
  // Merges instead of replacing, so the discount field and the parts from partesEn can each change
  // their own fields without erasing the other's.
  const alCambiar = (nuevos: Partial<Borrador>) => setCambios((antes) => ({ ...antes, ...nuevos }));
  const aplicar = () => {
    // Writes just what changed onto the draft of that moment, not the whole previewed copy.
    editar((b) => ({ ...b, ...cambios }));
    alCerrar();
  };
  return (
    <Dialogo
      titulo="Descuento en toda la venta"
      alCerrar={alCerrar}
      enviar={{
        texto: 'Aplicar',
        hacer: aplicar,
        deshabilitado: esExcesiva(rebaja, sumas.rebajableCentavos),
      }}
    >
      {partesEn('descuento', { venta, sumas, alCambiar })}
      <CampoRebaja
        conFoco
        valor={rebaja}
        alCambiar={(nueva) => alCambiar({ rebaja: nueva })}
        baseCentavos={sumas.rebajableCentavos}
      />
      <div>
        <Importes cuentas={ajustesDe({ ...sumas, recargoCentavos: 0 })} />
        <Dato titulo="Total" fuerte>
          <Dinero centavos={sumas.totalCentavos} />
        </Dato>
      </div>
      {rebaja && <AvisoDePin />}
    </Dialogo>
  );
}
