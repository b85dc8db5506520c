/*
 * Keeps the percentage, the rounding and whether the cost changes too, and returns both the fields
 * to draw and the resulting change. The change is null while the percentage is missing or not a
 * possible one, and callers use that to hold back their requests.
 */
import { Checkbox } from '@mantine/core';
import { useState } from 'react';
import { esPorcentajeDeAumento, type Redondeo } from '#shared/redondeos.ts';
import { CampoRedondeo, useRedondeo } from '@/catalogo/Redondeo.tsx';
import { CampoPorcentaje } from '@/nucleo/componentes/Campos.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';

export interface PorPorcentaje {
  porcentaje: number;
  redondeo: Redondeo;
  incluirCosto: boolean;
}

interface Opciones {
  autoFocus?: boolean;
  /** Who raises the prices: the next delivery then costs that much more as well. */
  proveedorId?: number | null;
}

/** By how much prices change: the fields, and the change once they say a possible one. */
export function usePorcentaje({ autoFocus = false, proveedorId = null }: Opciones = {}) {
  const delComercio = useRedondeo();
  const [porcentaje, setPorcentaje] = useState<number | null>(null);
  const [elegido, setElegido] = useState<Redondeo>();
  // The tick is stored with the supplier it was decided for, since it says nothing about another
  // one.
  const [decidido, setDecidido] = useState<{ proveedorId: number | null; incluirCosto: boolean }>();
  // Without a decision for this supplier, the cost is included when there is one. Unticked for
  // supplier 3, it shows ticked on moving to 5, and unticked again on returning to 3 if nothing
  // was decided meanwhile.
  const incluirCosto = decidido?.proveedorId === proveedorId ? decidido.incluirCosto : proveedorId !== null;
  // The user's pick wins over the shop's setting, and no rounding is the last resort.
  const redondeo = elegido ?? delComercio ?? 'nada';
  const posible = porcentaje !== null && esPorcentajeDeAumento(porcentaje);
  const cambio: PorPorcentaje | null = posible ? { porcentaje, redondeo, incluirCosto } : null;
  const campos = (
    <>
      <Columnas minimo={6.5}>
        <CampoPorcentaje
          label="Porcentaje"
          required
          autoFocus={autoFocus}
          description="Para bajar: -10"
          error={Boolean(porcentaje) && !posible && 'Entre -90 y 500.'}
          negativos
          valor={porcentaje}
          alCambiar={setPorcentaje}
        />
        <CampoRedondeo valor={redondeo} alCambiar={setElegido} />
      </Columnas>
      <Checkbox
        label="Cambiar también el precio de compra"
        checked={incluirCosto}
        onChange={(evento) => setDecidido({ proveedorId, incluirCosto: evento.currentTarget.checked })}
      />
    </>
  );
  return { cambio, campos };
}
