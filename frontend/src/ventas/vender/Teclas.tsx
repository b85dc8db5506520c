/*
 * Shows a grid of articles that are added with one touch, either the shop's own keys or its best
 * sellers. Two queries feed it, and `cuales` decides which one is drawn and whether the best
 * sellers are requested. The same list gives the buttons and the Ctrl shortcuts, and both end in
 * `tocarTecla`.
 */
import { Group, Text, UnstyledButton } from '@mantine/core';
import { IconPencil } from '@tabler/icons-react';
import { useQuery } from '@tanstack/react-query';
import { memo, useState } from 'react';
import type { MasVendido, Tecla as TeclaRapida } from '#servidor/lib/ventas/mostrador.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Filtros } from '@/nucleo/componentes/Barra.tsx';
import { BotonIcono, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Imagen } from '@/nucleo/componentes/Imagen.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { ArmarTeclas } from './dialogos/ArmarTeclas.tsx';
import { tocarTecla } from './mostrador/acciones.tsx';
import { abrir } from './mostrador/dialogo.ts';
import clases from './Teclas.module.css';

/**
 * Ctrl goes with a single digit, so a tenth key would have no shortcut to press.
 */
const CON_ATAJO = 9;

/** The shop's quick keys, and its best sellers. */
export const Teclas = memo(() => {
  const { tiene, puede } = useSesion();
  const propias = useConsulta<TeclaRapida[]>(tiene('teclas_rapidas') ? '/ventas/teclas' : null);
  // Undefined until somebody picks a filter; from then on the choice wins over the default.
  const [elegidas, setElegidas] = useState<'propias' | 'vendidos'>();
  // While the shop's keys load they count as chosen, so the slow query isn't started for nothing.
  // If they arrive empty, the default passes to the best sellers.
  const cuales = elegidas ?? (propias.isLoading || propias.data?.length ? 'propias' : 'vendidos');
  // Read once for each visit: a month of sales takes a while to add up, and keys that move get mistaken.
  const vendidos = useQuery({
    queryKey: ['más vendidos'],
    // `enabled` holds the request back until the best sellers are shown. `static` keeps it from
    // being refetched, even when queries are invalidated, and `gcTime: 0` drops the result on
    // unmounting, so the next visit reads it afresh.
    queryFn: () => api.get<MasVendido[]>('/ventas/mas-vendidos'),
    enabled: cuales === 'vendidos',
    staleTime: 'static',
    gcTime: 0,
  });
  const teclas = (cuales === 'propias' ? propias : vendidos).data;
  const conAtajo = teclas?.slice(0, CON_ATAJO) ?? [];
  // The shortcut's number is the position in the list plus one, the same sum that labels the
  // buttons below, so the two must change together. Before the data arrives there are no
  // shortcuts.
  useAtajos(Object.fromEntries(conAtajo.map((tecla, i) => [`Ctrl+${i + 1}`, () => tocarTecla(tecla)])));

  // The message for an empty list needs a length of exactly 0, so it doesn't flash while the data
  // is loading.
  return (
    <section className={clases.teclas} aria-label="Teclas rápidas">
      {tiene('teclas_rapidas') ? (
        <Group justify="space-between" gap={0} wrap="nowrap">
          <Filtros
            nombre="Teclas"
            valor={cuales}
            alCambiar={setElegidas}
            opciones={[
              { valor: 'propias', titulo: 'Rápidas' },
              { valor: 'vendidos', titulo: 'Más vendidos' },
            ]}
          />
          {puede('productos', 'editar') && (
            <BotonIcono
              icono={IconPencil}
              titulo="Armar las teclas rápidas"
              onClick={() => abrir(ArmarTeclas)}
            />
          )}
        </Group>
      ) : (
        conAtajo.length > 0 && (
          <Text size="xs" c="dimmed" fw={600}>
            Lo más vendido
          </Text>
        )
      )}
      <div className={clases.grilla}>
        {teclas?.map((tecla, i) => (
          <UnstyledButton key={tecla.varianteId} className="tarjeta" onClick={() => tocarTecla(tecla)}>
            <Imagen src={tecla.foto} alt="" />
            <Text span inherit fw={600} lh={1.25} lineClamp={3}>
              {tecla.nombre}
            </Text>
            <span className={clases.pie}>
              {tecla.precioCentavos > 0 ? <Dinero centavos={tecla.precioCentavos} /> : 'Sin precio'}
              {i < CON_ATAJO && <Tecla>{`Ctrl+${i + 1}`}</Tecla>}
            </span>
          </UnstyledButton>
        ))}
      </div>
      {teclas?.length === 0 && tiene('teclas_rapidas') && (
        <Text size="sm" c="dimmed">
          {cuales === 'propias'
            ? 'Todavía no hay teclas rápidas. Sirven para lo que no tiene código.'
            : 'Acá va a aparecer lo que más vendas.'}
        </Text>
      )}
    </section>
  );
});
