import { Text, TextInput } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useQuery } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import type { Pedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { coincide } from '@/nucleo/componentes/Barra.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { formatearCantidad, formatearCuantos } from '@/nucleo/formato.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import { pasarDeCampo } from '@/nucleo/teclado/campos.ts';
import { type Cantidades, Partes } from '@/ventas/papeles/Partes.tsx';

const A_LA_VISTA = 80;

interface Props {
  ids: readonly number[];
  alPreparar?(): void;
  alCerrar(): void;
}

/** Everything counts as found, but for what somebody types. */
export function Preparar({ ids, alPreparar, alCerrar }: Props) {
  const consulta = useQuery({
    queryKey: ['preparar', ids],
    queryFn: () => leerRenglones(ids),
    gcTime: 0,
    staleTime: 'static',
  });
  const buscador = useRef<HTMLInputElement>(null);
  const [buscado, setBuscado] = useState('');
  const [preparado, setPreparado] = useState<Cantidades>({});
  const preparar = useAccion((api) => api.post('/pedidos/preparar', { ids, preparado }), {
    aviso: ids.length === 1 ? 'Pedido preparado' : `${ids.length} pedidos preparados`,
    deshacer: true,
    enFormulario: true,
    alTerminar() {
      alPreparar?.();
      alCerrar();
    },
  });
  const conFaltas = consulta.data?.filter((r) => (preparado[r.id] ?? r.maximo) < r.maximo).length ?? 0;
  return (
    <Panel
      titulo={`Preparar ${formatearCuantos(ids.length, 'pedido')}`}
      subtitulo="Si faltó algo, buscalo y escribí cuánto se preparó. Lo demás va completo."
      ancho={42}
      alCerrar={alCerrar}
      enviar={{ texto: 'Marcar preparado', ...preparar }}
      pie={
        <Text size="sm" mr="auto" c={conFaltas ? 'orange' : 'dimmed'} role="status">
          {conFaltas
            ? `Faltó algo en ${conFaltas === 1 ? '1 renglón' : `${conFaltas} renglones`}`
            : 'No faltó nada'}
        </Text>
      }
    >
      <TextInput
        ref={buscador}
        aria-label="Buscar lo que faltó"
        placeholder={decir('Buscar lo que faltó: {producto}, cliente o número')}
        leftSection={<IconSearch size="1rem" aria-hidden />}
        value={buscado}
        onChange={({ currentTarget }) => setBuscado(currentTarget.value)}
        onKeyDown={(evento) => {
          if (evento.ctrlKey || (evento.key !== 'ArrowDown' && (evento.key !== 'Enter' || buscado === '')))
            return;
          evento.preventDefault();
          pasarDeCampo(evento.currentTarget);
        }}
      />
      <Cargado consulta={consulta}>
        {(renglones) => {
          const buscados = renglones.filter((r) => coincide(buscado, r.nombre, r.de));
          return (
            <>
              <Partes
                titulo="Se preparó"
                partes={buscados.slice(0, A_LA_VISTA)}
                valor={preparado}
                alCambiar={setPreparado}
                alTerminar={() => {
                  setBuscado('');
                  buscador.current?.focus();
                }}
              />
              <Text size="sm" c="dimmed">
                {buscados.length === 0 && 'Ningún pedido lleva eso.'}
                {buscados.length > A_LA_VISTA &&
                  `Hay ${buscados.length - A_LA_VISTA} más: buscalos por el nombre.`}
              </Text>
            </>
          );
        }}
      </Cargado>
    </Panel>
  );
}

/** One order after another: a burst of hundreds would keep the till waiting. */
async function leerRenglones(ids: readonly number[]) {
  const pedidos: Pedido[] = [];
  for (const id of ids) pedidos.push(await api.get<Pedido>(`/pedidos/${id}`));
  return pedidos.flatMap(({ numero, cliente, items }) =>
    items.map(({ id, nombre, unidad, cantidad }) => {
      const de = `N.º ${numero} · ${cliente}`;
      return {
        id,
        nombre,
        unidad,
        de,
        detalle: `${de} · pidió ${formatearCantidad(cantidad, unidad)}`,
        maximo: cantidad,
        siNo: cantidad,
      };
    }),
  );
}
