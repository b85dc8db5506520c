import { Group, Text, Title } from '@mantine/core';
import { IconPencil, IconPlayerPause, IconPlayerPlay } from '@tabler/icons-react';
import { useState } from 'react';
import { dentroDe } from '#shared/formato.ts';
import { type Promocion, preciosEnPromo } from '#shared/promociones.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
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
  const { puede, decir } = useSesion();
  const [tarea, setTarea] = useState<'cambiar' | 'cartel'>();
  const terminar = () => setTarea(undefined);
  const alternar = useAccion(
    (api) => api.post(`/promociones/${promo.id}/activa`, { activa: !promo.activa }),
    {
      aviso: promo.activa ? 'Promoción pausada' : 'Promoción reactivada',
      deshacer: true,
    },
  );
  const precios = preciosEnPromo(promo, promo.productos);
  return (
    <Panel
      titulo={promo.nombre}
      subtitulo={
        <Group gap="xs">
          <EstadoPromocion promo={promo} />
          {decirVigencia(promo)}
        </Group>
      }
      alCerrar={alCerrar}
      pie={
        <>
          <BotonImprimir onClick={() => setTarea('cartel')}>Cartel</BotonImprimir>
          {puede('productos', 'editar') && (
            <>
              <Boton
                icono={promo.activa ? IconPlayerPause : IconPlayerPlay}
                tecla="F7"
                onClick={alternar.hacer}
              >
                {promo.activa ? 'Pausar' : 'Reactivar'}
              </Boton>
              <Boton variant="filled" icono={IconPencil} tecla="F3" onClick={() => setTarea('cambiar')}>
                Cambiar
              </Boton>
            </>
          )}
        </>
      }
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
    </Panel>
  );
}

export function EstadoPromocion({ promo }: { promo: Promocion }) {
  return <Insignia estado={estadoDe(promo, dentroDe(0))} />;
}
