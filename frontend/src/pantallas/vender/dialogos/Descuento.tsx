/*
 * Sets the discount and the customer's benefit for the whole sale. Both live in local state, and
 * the sums are worked out again with them on each render, so the total can be seen before anything
 * is applied. Only "Aplicar" writes them to the draft; closing the dialog drops them.
 */
import { NativeSelect } from '@mantine/core';
import { useState } from 'react';
import { formatearDinero, formatearNumero } from '#shared/formato.ts';
import type { Beneficios } from '#shared/frecuentes.ts';
import { useCelda } from '@/celda.ts';
import { Dato, Dinero } from '@/componentes/Cifras.tsx';
import { Dialogo } from '@/componentes/Dialogo.tsx';
import { formatearPorcentaje } from '@/formato.ts';
import { useConfigVentas } from '@/venta/config.ts';
import { ajustesDe, NOMBRE_BENEFICIO } from '@/venta/cuentas.ts';
import { Importes } from '@/venta/Importes.tsx';
import type { Borrador } from '../cuentas/borrador.ts';
import { sumasDe } from '../cuentas/sumas.ts';
import { editar } from '../mostrador/cola.ts';
import type { Cerrable } from '../mostrador/dialogo.ts';
import { borrador } from '../mostrador/estado.ts';
import { AvisoDePin } from './Autorizar.tsx';
import { CampoRebaja, esExcesiva } from './CampoRebaja.tsx';

/** On the whole sale: the customer's benefit, and the seller's discount on top of it. */
export function Descuento({ alCerrar }: Cerrable) {
  const venta = useCelda(borrador);
  const { data: config } = useConfigVentas();
  const [rebaja, setRebaja] = useState(venta.rebaja);
  const [beneficio, setBeneficio] = useState(venta.beneficio);
  // Without the settings there is nothing to work the sums out with. The hooks stay above this
  // return because React needs them in the same order on every render.
  if (!config) return null;
  const sumas = sumasDe({ ...venta, rebaja, beneficio }, config);
  const opciones = beneficiosDe(venta.cliente?.beneficios, sumas.subtotalCentavos - sumas.promoCentavos);
  // Options go up in redemptions, so the last match is the largest that still fits. If 5 were
  // chosen and the sale now has room for 3, the one for 3 is shown.
  const elegido = opciones.findLast((o) => o.tipo === beneficio?.tipo && o.canjes <= beneficio.canjes);
  const aplicar = () => {
    // Starts from the draft that `editar` passes, not from the one drawn here, so changes to other
    // fields aren't overwritten.
    editar((b) => ({ ...b, rebaja, beneficio }));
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
      {opciones.length > 0 && (
        <NativeSelect
          label={`Beneficio de ${venta.cliente?.nombre}`}
          data={['Ninguno', ...opciones.map((o) => o.titulo)]}
          value={elegido?.titulo ?? 'Ninguno'}
          onChange={({ currentTarget }) => setBeneficio(opciones[currentTarget.selectedIndex - 1])}
        />
      )}
      <CampoRebaja valor={rebaja} alCambiar={setRebaja} baseCentavos={sumas.rebajableCentavos} />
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

type Opcion = NonNullable<Borrador['beneficio']> & { titulo: string };

function beneficiosDe(suyos: Beneficios | null | undefined, base: number): Opcion[] {
  if (!suyos) return [];
  const { cumpleanos, descuentoFijo, canjesPosibles, puntosParaCanje, valorCanjeCentavos } = suyos;
  // A list of one or of none, ready to be spread among the options.
  const enPorcentaje = (tipo: Opcion['tipo'], descuento: Beneficios['cumpleanos']) =>
    descuento
      ? [
          {
            tipo,
            canjes: 0,
            titulo: `${NOMBRE_BENEFICIO[tipo]}: ${formatearPorcentaje(descuento.porcentaje)}`,
          },
        ]
      : [];
  const canjeDe = (canjes: number): Opcion => ({
    tipo: 'puntos',
    canjes,
    titulo: `Canjear ${formatearNumero(canjes * puntosParaCanje)} puntos por ${formatearDinero(canjes * valorCanjeCentavos)}`,
  });
  // Rounded up, so that the last redemption may cover a remainder: 2500 at 1000 each allows 3, if
  // the customer has points for them. A base of zero offers none.
  const utiles = Math.min(canjesPosibles, Math.ceil(base / valorCanjeCentavos));
  // The order matters: `findLast` relies on redemptions going up. The selector puts "Ninguno"
  // first, hence the minus one there, which turns that choice into undefined.
  return [
    ...enPorcentaje('fijo', descuentoFijo),
    ...enPorcentaje('cumpleanos', cumpleanos),
    ...Array.from({ length: utiles }, (_, i) => canjeDe(i + 1)),
  ];
}
