/*
 * Marks a batch of orders as prepared, asking just for what fell short. On opening it reads the
 * orders and the stock for all of them together, and turns every item into a line that is either
 * taken as complete or left in doubt. What somebody types is kept apart, by line, and that is what
 * goes to the service with the ids. The search box narrows the lines without losing what was
 * typed, and the doubtful ones stay in sight meanwhile.
 */
import { Text, TextInput } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { useQuery } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import type { Pedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import type { ParaArmar } from '#servidor/lib/distribucion/pedidos/preparar.ts';
import { juntar } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { coincide } from '@/nucleo/componentes/Barra.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { formatearCantidad, formatearCuantos } from '@/nucleo/formato.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';
import { pasarDeCampo } from '@/nucleo/teclado/campos.ts';
import { type Cantidades, Partes } from '@/ventas/papeles/Partes.tsx';
import { decirUnidades } from './libre.tsx';

/**
 * Limits the lines found, not the doubtful ones, which are all shown. With 90 found, 80 are drawn
 * and the note says there are 10 more.
 */
const A_LA_VISTA = 80;

interface Props {
  ids: readonly number[];
  alPreparar?(): void;
  alCerrar(): void;
}

/** Everything counts as found, but for what somebody types; where the stock says otherwise, they are asked. */
export function Preparar({ ids, alPreparar, alCerrar }: Props) {
  // Static data isn't read again while the panel is open, so the lines don't shift under whoever
  // is typing; without a cache time, the next opening starts from a fresh reading.
  const consulta = useQuery({
    queryKey: ['preparar', ids],
    queryFn: () => leerRenglones(ids),
    gcTime: 0,
    staleTime: 'static',
  });
  const buscador = useRef<HTMLInputElement>(null);
  const [buscado, setBuscado] = useState('');
  // Holds just what was typed, by line id. A line that isn't here has not been spoken of, which is
  // not the same as 0.
  const [preparado, setPreparado] = useState<Cantidades>({});
  const preparar = useAccion((api) => api.post('/pedidos/preparar', { ids, preparado }), {
    aviso: ids.length === 1 ? 'Pedido preparado' : `${ids.length} pedidos preparados`,
    deshacer: true,
    enFormulario: true,
    // The caller hears first, to drop its marks, and then the panel closes. Neither happens if the
    // request fails.
    alTerminar() {
      alPreparar?.();
      alCerrar();
    },
  });
  const renglones = consulta.data ?? [];
  // Compared with undefined because a typed 0 is an answer: nothing of it was prepared.
  const sinDecir = renglones.filter((r) => r.siNo === null && preparado[r.id] === undefined).length;
  // What wasn't typed counts as the whole, so it is never short here: of 10 ordered, 7 typed is a
  // shortage and nothing typed isn't.
  const conFaltas = renglones.filter((r) => (preparado[r.id] ?? r.maximo) < r.maximo).length;
  return (
    <Panel
      titulo={`Preparar ${formatearCuantos(ids.length, 'pedido')}`}
      subtitulo="Si faltó algo, buscalo y escribí cuánto se preparó. Lo demás va completo."
      ancho={42}
      alCerrar={alCerrar}
      enviar={{
        texto: 'Marcar preparado',
        ...preparar,
        esperando: consulta.isLoading,
        deshabilitado: !consulta.data,
      }}
      pie={
        consulta.data && (
          <Text size="sm" mr="auto" c={sinDecir || conFaltas ? 'orange' : 'dimmed'} role="status">
            {sinDecir
              ? `No alcanza el stock: decí cuánto se preparó en ${formatearCuantos(sinDecir, 'renglón')}`
              : conFaltas
                ? `Faltó algo en ${formatearCuantos(conFaltas, 'renglón')}`
                : 'No faltó nada'}
          </Text>
        )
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
          // The down arrow moves on to the lines, and so does Enter once there is something to
          // search for. Enter in an empty box, or any key with Ctrl, is left to do its usual work.
          if (evento.ctrlKey || (evento.key !== 'ArrowDown' && (evento.key !== 'Enter' || buscado === '')))
            return;
          // Otherwise the browser would add its own effect, such as sending the form on Enter.
          evento.preventDefault();
          pasarDeCampo(evento.currentTarget);
        }}
      />
      <Cargado consulta={consulta}>
        {(renglones) => {
          const dudosos = renglones.filter((r) => r.siNo === null);
          // The second text has the order's number and the customer, so the search finds by those
          // too.
          const buscados = renglones.filter((r) => coincide(buscado, r.nombre, r.de));
          const vistos = buscados.slice(0, A_LA_VISTA);
          // With nothing searched for the doubtful lines lead; during a search the matches do, and
          // the doubtful ones follow so that they aren't forgotten.
          const [primero, despues] = buscado === '' ? [dudosos, vistos] : [vistos, dudosos];
          // A line in both groups is drawn once. Comparing by identity is enough, as both come
          // from the same array. With A in doubt among A, B and C, an empty search gives A and
          // then B and C; searching for B gives B and then A.
          const listas = [primero, despues.filter((r) => !primero.includes(r))];
          return (
            <>
              {listas.map(
                (partes) =>
                  partes[0] && (
                    <Partes
                      key={partes[0].id}
                      titulo="Se preparó"
                      partes={partes}
                      valor={preparado}
                      alCambiar={setPreparado}
                      alTerminar={() => {
                        // Leaves the box empty and focused, ready for the next thing that was
                        // missing.
                        setBuscado('');
                        buscador.current?.focus();
                      }}
                    />
                  ),
              )}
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
  // Waiting inside the loop also keeps the order of the ids; the first failure ends the whole
  // reading.
  for (const id of ids) pedidos.push(await api.get<Pedido>(`/pedidos/${id}`));
  const articulos = await api.get<ParaArmar[]>('/pedidos/armado', { ids });
  // One figure per article for the whole batch, so when it falls short every line that draws on it
  // is in doubt, in whichever order it is.
  const queHay = new Map(articulos.map((a) => [a.varianteId, a.soloHay]));
  return pedidos.flatMap(({ numero, cliente, items }) =>
    items.map(({ id, varianteId, nombre, unidad, cantidad, bulto }) => {
      const de = `N.º ${numero} · ${cliente}`;
      // An article with a bulto is looked up by the variant that one names. Null means there is
      // nothing to ask, while 0 survives the ?? and does ask.
      const soloHay = queHay.get(bulto?.varianteId ?? varianteId) ?? null;
      // Of 10 ordered with 6 in stock, siNo is null and somebody has to say; with no shortage it
      // is the 10 ordered.
      return {
        id,
        nombre,
        unidad,
        de,
        detalle: juntar(
          de,
          `pidió ${formatearCantidad(cantidad, unidad)}`,
          soloHay !== null && `hay ${decirUnidades(soloHay, { unidad, bulto })}`,
        ),
        maximo: cantidad,
        siNo: soloHay === null ? cantidad : null,
      };
    }),
  );
}
