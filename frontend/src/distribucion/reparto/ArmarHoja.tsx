/*
 * Builds or changes a route sheet in a dialog. ArmarHoja owns the list of stops and passes it to
 * both halves, along with a single function that replaces it: Preparados adds and removes orders
 * by ticking them, and Recorrido reorders or drops them. Neither half keeps a copy, so the ticks,
 * the numbering and the total in the footer follow the same array. A stop's position in it is its
 * place in the trip, and saving sends the order ids in that sequence.
 */
import {
  Autocomplete,
  Group,
  NativeSelect,
  type OptionsFilter,
  Stack,
  Text,
  TextInput,
  Title,
  UnstyledButton,
} from '@mantine/core';
import { IconArrowDown, IconArrowUp, IconChecks, IconPackage } from '@tabler/icons-react';
import { type KeyboardEvent, useState } from 'react';
import type { ResumenPedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import type { HojaDeRuta, sugerenciasReparto } from '#servidor/lib/distribucion/reparto/ficha.ts';
import { dentroDe, formatearDinero, juntar, LOCALE } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import { seLlama } from '@/clientes/datos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonIcono, QuitarFila, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas } from '@/nucleo/componentes/Pagina.tsx';
import { decirDia, formatearCuantos } from '@/nucleo/formato.ts';
import { usePersonas } from '@/nucleo/sesion/personas.ts';
import { useAtajos } from '@/nucleo/teclado/atajos.ts';
import { agregarAlFormulario } from '@/nucleo/teclado/escrito.ts';
import clases from './ArmarHoja.module.css';
import { noPuedeSalir } from './textos.ts';

/**
 * The part of an order that both halves need, whether it comes from the prepared orders or from a
 * saved stop. Only paradasDe sets traba; when it holds a text, the trip shows it in red in place
 * of the number and zone.
 */
type Elegido = Pick<ResumenPedido, 'id' | 'numero' | 'cliente' | 'zona' | 'totalCentavos'> & {
  traba?: string | false;
};

interface Props {
  /** The one to change. */
  hoja?: HojaDeRuta;
  alGuardar(hoja: HojaDeRuta): void;
  alCerrar(): void;
}

/** The prepared orders at the left; at the right, those that go, in the order of the trip. */
export function ArmarHoja({ hoja, alGuardar, alCerrar }: Props) {
  const personas = usePersonas();
  const sugerencias = useConsulta<ReturnType<typeof sugerenciasReparto>>('/reparto/sugerencias').data;
  // The stops have a form of their own, apart from the fields below, so that saving can tell
  // whether the trip itself was changed.
  const recorrido = useFormulario(() => ({ paradas: paradasDe(hoja) }), hoja);
  const { paradas } = recorrido.datos;
  function cambiarParadas(otras: readonly Elegido[]): void {
    agregarAlFormulario();
    recorrido.cambiar({ paradas: otras });
  }
  const f = useFormulario(
    {
      fecha: (hoja?.fecha ?? dentroDe(0)) as string | null,
      chofer: hoja?.chofer ?? '',
      vehiculo: hoja?.vehiculo ?? '',
      notas: hoja?.notas ?? '',
    },
    hoja,
  );
  const guardar = useAccion(
    (api) => {
      const esElChofer = seLlama(f.datos.chofer);
      // The driver is typed freely: a name that matches nobody in personas is saved as text with a
      // null id.
      const choferId = personas.find((p) => esElChofer(p.nombre))?.id ?? null;
      const pedidos = paradas.map((p) => p.id);
      if (!hoja) return api.post<HojaDeRuta>('/reparto', { ...f.datos, choferId, pedidos });
      // A change sends just what differs. The driver's id goes along whenever the name was edited,
      // even as null, or the sheet would keep the id of the previous driver beside the new name.
      // The stops go as the whole list, since their sequence matters.
      return api.put<HojaDeRuta>(`/reparto/${hoja.id}`, {
        ...f.cambios,
        ...('chofer' in f.cambios && { choferId }),
        ...('paradas' in recorrido.cambios && { pedidos }),
      });
    },
    {
      aviso: ({ numero }) => `Hoja de ruta N.º ${numero} guardada`,
      deshacer: true,
      enFormulario: true,
      alTerminar: alGuardar,
    },
  );
  // Builds the props that both Autocomplete fields share. Repeated names are removed because
  // Mantine doesn't accept duplicate options, and one person can be both in the suggestions and in
  // personas. The matching is done here with coincide, so the filter hands the options back
  // untouched; Mantine's own would narrow them a second time by other rules.
  const sugerir = (campo: 'chofer' | 'vehiculo', nombres: readonly string[]) => ({
    maxLength: 60,
    data: [...new Set(nombres)].filter((nombre) => coincide(f.datos[campo], nombre)),
    filter: (({ options }) => options) satisfies OptionsFilter,
    openOnFocus: false,
    selectFirstOptionOnChange: true,
    value: f.datos[campo],
    onChange: (valor: string) => f.cambiar({ [campo]: valor }),
  });
  return (
    <Panel
      titulo={hoja ? `Cambiar la hoja de ruta N.º ${hoja.numero}` : 'Armar una hoja de ruta'}
      ancho={68}
      alCerrar={alCerrar}
      enviar={{ texto: 'Guardar', ...guardar }}
      pie={
        <Text mr="auto" fw={600} role="status">
          {formatearCuantos(paradas.length, 'parada')} ·{' '}
          {formatearDinero(sumarPor(paradas, (p) => p.totalCentavos))}
        </Text>
      }
    >
      <div className={clases.partes}>
        <Preparados hojaId={hoja?.id} paradas={paradas} alCambiar={cambiarParadas} />
        <Recorrido paradas={paradas} alCambiar={cambiarParadas} />
      </div>
      <Columnas minimo={10}>
        <Autocomplete
          label="Chofer"
          {...sugerir('chofer', [...(sugerencias?.choferes ?? []), ...personas.map((p) => p.nombre)])}
        />
        <Autocomplete label="Vehículo" {...sugerir('vehiculo', sugerencias?.vehiculos ?? [])} />
        <CampoFecha porVenir label="Sale el" {...f.campo('fecha')} />
        <TextInput label="Notas" maxLength={300} {...f.texto('notas')} />
      </Columnas>
    </Panel>
  );
}

/**
 * Gives a saved stop the shape of an order. The id of the stop is overwritten with that of its
 * order, because ticks are compared and the trip is saved by order id; the new fields must
 * therefore come after the spread. A new sheet starts with no stops.
 */
const paradasDe = (hoja: HojaDeRuta | undefined): readonly Elegido[] =>
  hoja?.lista.map((p) => ({
    ...p,
    id: p.pedidoId,
    numero: p.pedidoNumero,
    traba: noPuedeSalir(hoja, p),
  })) ?? [];

interface PropsParadas {
  paradas: readonly Elegido[];
  alCambiar(paradas: readonly Elegido[]): void;
}

function Preparados({ hojaId, paradas, alCambiar }: PropsParadas & { hojaId: number | undefined }) {
  const consulta = useConsulta<ResumenPedido[]>('/pedidos', { ver: 'confirmados' });
  const [buscado, buscar] = useState('');
  const [zona, setZona] = useState('');
  // Besides the orders on no sheet, those of the sheet being changed are kept, so that a stop
  // taken out can be ticked again. For a new sheet hojaId is undefined and just the unassigned
  // ones pass.
  const libres = consulta.data?.filter((p) => p.hojaId === null || p.hojaId === hojaId);
  // The empty array makes flatMap skip the orders that have no zone.
  const zonas = [...new Set(libres?.flatMap((p) => p.zona ?? []))].sort((a, b) => a.localeCompare(b, LOCALE));
  const filas = libres?.filter(
    (p) => (!zona || p.zona === zona) && coincide(buscado, p.numero, p.cliente, p.zona),
  );
  const va = (pedido: Elegido) => paradas.some((p) => p.id === pedido.id);
  // Ticked orders go to the end of the trip, and those already in it are skipped, so no stop is
  // repeated: with orders 5 and 8 in the trip, ticking 8 and 3 gives 5, 8, 3. Unticking removes by
  // id and leaves the rest in their sequence.
  const marcar = (cuales: readonly Elegido[], van: boolean) =>
    alCambiar(
      van
        ? [...paradas, ...cuales.filter((p) => !va(p))]
        : paradas.filter(({ id }) => !cuales.some((p) => p.id === id)),
    );
  return (
    <Lista
      nombre="Pedidos preparados"
      consulta={consulta}
      filas={filas}
      filtro={`${zona} ${buscado}`}
      clave={(p) => p.id}
      columnas={COLUMNAS}
      altoMaximo={19}
      seleccion={{ marcada: va, marcar }}
      alAbrir={(p) => marcar([p], !va(p))}
      barra={
        <>
          <Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar un pedido" />
          <NativeSelect
            aria-label="Zona"
            data={[{ value: '', label: 'Toda zona' }, ...zonas]}
            value={zona}
            onChange={({ currentTarget }) => setZona(currentTarget.value)}
          />
          <Boton icono={IconChecks} tecla="F4" onClick={() => marcar(filas ?? [], true)}>
            Todos
          </Boton>
        </>
      }
      vacio={
        <Vacio
          icono={IconPackage}
          titulo={libres?.length ? 'No hay pedidos así' : 'No hay pedidos preparados'}
          texto={
            libres?.length
              ? 'Probá con menos letras o en toda zona. Si le falta, preparalo en Pedidos.'
              : 'Preparalos primero, en Pedidos.'
          }
        />
      }
    />
  );
}

const COLUMNAS: Columna<ResumenPedido>[] = [
  {
    titulo: 'Pedido',
    celda: (p) => <Doble detalle={juntar(`N.º ${p.numero}`, p.zona, decirDia(p.entrega))}>{p.cliente}</Doble>,
  },
  { titulo: 'Total', ancho: 8.5, numero: true, celda: (p) => <Dinero centavos={p.totalCentavos} /> },
];

function Recorrido({ paradas, alCambiar }: PropsParadas) {
  const [lista, setLista] = useState<HTMLOListElement | null>(null);
  // The id of the stop that last had the focus. It is kept as an id and not as a position, so that
  // it still points to the same stop after a move.
  const [actual, setActual] = useState<number>();
  // The first button of an item is the stop itself, ahead of its arrows. A position outside the
  // list finds no item and does nothing.
  const enfocar = (lugar: number) => lista?.children[lugar]?.querySelector('button')?.focus();
  useAtajos({ F6: () => enfocar(0) });

  function mover(lugar: number, paso: number): void {
    // Both the stop and its neighbour must exist. Without the second check, moving the first stop
    // up would insert it at -1, which toSpliced counts from the end, and it would land just before
    // the last one. In a valid move, A, B, C with A going down becomes B, C and then B, A, C.
    const parada = paradas[lugar];
    if (parada && paradas[lugar + paso])
      alCambiar(paradas.toSpliced(lugar, 1).toSpliced(lugar + paso, 0, parada));
  }
  const sacar = (lugar: number) => alCambiar(paradas.toSpliced(lugar, 1));

  function alPulsar(evento: KeyboardEvent, lugar: number): void {
    const paso = { ArrowUp: -1, ArrowDown: 1 }[evento.key];
    if (paso && evento.shiftKey) mover(lugar, paso);
    else if (paso) enfocar(lugar + paso);
    else if (evento.key === 'Delete') {
      // The focus moves before the stop is removed, while its neighbour is still at a known
      // position; otherwise it would vanish with the button. It goes to the next stop, or to the
      // previous one when the last is removed: deleting the third of three focuses the second.
      // With a single stop there is nowhere to go.
      enfocar(paradas[lugar + 1] ? lugar + 1 : lugar - 1);
      sacar(lugar);
    } else return;
    // Just the keys handled above get here. Without this the arrows would also scroll, while other
    // keys, Tab among them, have returned and keep their usual effect.
    evento.preventDefault();
  }

  // One stop of the Tab key for the whole list.
  const conTab = Math.max(
    0,
    paradas.findIndex((p) => p.id === actual),
  );
  return (
    <Stack gap="xs">
      <Group gap="xs">
        <Title order={3}>Recorrido</Title>
        <Tecla leida>F6</Tecla>
      </Group>
      <Text size="xs" c="dimmed">
        {paradas.length === 0
          ? 'Marcá los pedidos en el orden en que se visitan.'
          : 'Con Mayús y las flechas movés una parada; con Supr la sacás.'}
      </Text>
      <ol ref={setLista} className={clases.recorrido} aria-label="Recorrido">
        {paradas.map(({ id, numero, cliente, zona, traba }, lugar) => (
          <li key={id}>
            <UnstyledButton
              className={clases.parada}
              tabIndex={lugar === conTab ? 0 : -1}
              onFocus={() => setActual(id)}
              onKeyDown={(evento) => alPulsar(evento, lugar)}
            >
              <b>{lugar + 1}</b>
              <Doble
                detalle={
                  traba ? (
                    <Text span inherit c="red">
                      {traba}
                    </Text>
                  ) : (
                    juntar(`N.º ${numero}`, zona)
                  )
                }
              >
                {cliente}
              </Doble>
            </UnstyledButton>
            <BotonIcono icono={IconArrowUp} titulo="Subir" tabIndex={-1} onClick={() => mover(lugar, -1)} />
            <BotonIcono icono={IconArrowDown} titulo="Bajar" tabIndex={-1} onClick={() => mover(lugar, 1)} />
            <QuitarFila titulo="Sacar" tabIndex={-1} onClick={() => sacar(lugar)} />
          </li>
        ))}
      </ol>
    </Stack>
  );
}
