/*
 * Shows one promotion with its rule, an example and the price each unit ends up at, and offers to
 * change it, pause or resume it, or print its sign. One piece of state, tarea, decides whether the
 * form or the sign is open, while pausing goes straight to the server. EstadoPromocion gives the
 * same status as a badge of its own, also worked out for today.
 */
import { Text, Title } from '@mantine/core';
import { IconPlayerPause, IconPlayerPlay } from '@tabler/icons-react';
import { useState } from 'react';
import { dentroDe } from '#shared/formato.ts';
import { type Promocion, preciosEnPromo } from '#shared/promociones.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { BotonCambiar, Ficha } from '@/nucleo/componentes/Ficha.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { BotonImprimir } from '@/nucleo/impresion/botones.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Explicacion } from './Explicacion.tsx';
import { FormularioPromocion } from './FormularioPromocion.tsx';
import { Cartel } from './papel.tsx';
import { comoEs, decirProducto, decirVigencia, estadoDe } from './promocion.ts';
import { TIPOS } from './tipos.ts';

interface Props {
  promo: Promocion;
  todas: readonly Promocion[];
  alCerrar(): void;
}

export function FichaPromocion({ promo, todas, alCerrar }: Props) {
  // Changing and pausing need the right to edit products; the button for the sign doesn't ask for
  // it.
  const { puede, decir } = useSesion();
  // One value for both dialogs means they can't be open together; undefined closes whichever is
  // open.
  const [tarea, setTarea] = useState<'cambiar' | 'cartel'>();
  const terminar = () => setTarea(undefined);
  // Sends the wanted state rather than a bare toggle: with activa true it posts false and
  // announces the pause.
  const alternar = useAccion(
    (api) => api.post(`/promociones/${promo.id}/activa`, { activa: !promo.activa }),
    {
      aviso: promo.activa ? 'Promoción pausada' : 'Promoción reactivada',
      deshacer: true,
    },
  );
  // Matched to promo.productos by position. The list below shows the lower of the two prices, so
  // an article at 900 whose promotion price comes to 1000 stays at 900.
  const precios = preciosEnPromo(promo, promo.productos);
  return (
    <Ficha
      titulo={promo.nombre}
      estado={estadoDe(promo, dentroDe(0))}
      detalle={decirVigencia(promo)}
      alCerrar={alCerrar}
      acciones={
        puede('productos', 'editar') && (
          <>
            <BotonCambiar onClick={() => setTarea('cambiar')} />
            <Boton
              icono={promo.activa ? IconPlayerPause : IconPlayerPlay}
              tecla="F7"
              onClick={alternar.hacer}
            >
              {promo.activa ? 'Pausar' : 'Reactivar'}
            </Boton>
          </>
        )
      }
      papel={<BotonImprimir onClick={() => setTarea('cartel')}>Cartel</BotonImprimir>}
    >
      <div>
        <Title order={3}>{comoEs(promo)}</Title>
        <Text size="sm" c="dimmed">
          {decir(TIPOS[promo.tipo].explicacion)}
        </Text>
      </div>
      <Explicacion promo={promo} todas={todas} />
      <div>
        <Title order={3}>A cuánto queda cada unidad</Title>
        {promo.productos.map((p, i) => (
          <Dato key={p.productoId} titulo={decirProducto(p)}>
            <Dinero centavos={p.precioCentavos} c="dimmed" td="line-through" mr="xs" />
            <Dinero centavos={Math.min(p.precioCentavos, precios[i]?.precioPromoCentavos ?? 0)} />
          </Dato>
        ))}
      </div>
      {tarea === 'cambiar' && <FormularioPromocion promo={promo} todas={todas} alCerrar={terminar} />}
      {tarea === 'cartel' && <Cartel promo={promo} alCerrar={terminar} />}
    </Ficha>
  );
}

export function EstadoPromocion({ promo }: { promo: Promocion }) {
  return <Insignia estado={estadoDe(promo, dentroDe(0))} />;
}
