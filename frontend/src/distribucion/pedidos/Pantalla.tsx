/*
 * Shows the orders by stage and starts what can be done with several at once. The tab and the
 * filters make up the parameters that both the list and its export use; the rows that come back
 * may be cut down further on the screen, and the marks pick among those left. From them comes the
 * batch for the picking list or for preparing, which is fixed when its dialog opens. The card of
 * one order hangs on the address instead, so saving a new order closes the form and then goes to
 * its path.
 */
import { Chip, Group, NativeSelect, Text } from '@mantine/core';
import { IconChecks, IconClipboardList, IconListCheck, IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { ResumenPedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import type { etapasPedidos } from '#servidor/lib/distribucion/pedidos/lista.ts';
import {
  ESTADOS_PEDIDO_ABIERTOS,
  estadoDePedido,
  PEDIDOS_POR_TANDA,
  TOPE_DE_LISTA,
} from '#shared/distribuidora.ts';
import { dentroDe, formatearDinero, juntar } from '#shared/formato.ts';
import { esClaveDe, sumarPor } from '#shared/tablas.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { BotonCelulares } from '@/nucleo/celulares/BotonCelulares.tsx';
import { Buscador, Exportar, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo, Tecla } from '@/nucleo/componentes/Boton.tsx';
import { CampoFecha } from '@/nucleo/componentes/Campos.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { comoOpciones, type Formulario, useFormulario } from '@/nucleo/componentes/formulario.ts';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recortes, useRecorte, useVista } from '@/nucleo/componentes/vistas.ts';
import { decirDia, decirTopeDeLista, formatearCuantos } from '@/nucleo/formato.ts';
import { usePersonas } from '@/nucleo/sesion/personas.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { FichaPedido } from './FichaPedido.tsx';
import { FormularioPedido } from './FormularioPedido.tsx';
import { ListaParaArmar } from './ParaArmar.tsx';
import { Preparar } from './Preparar.tsx';

/**
 * Taken from the service's own function, so the counts read here follow what it returns.
 */
type Cuantos = ReturnType<typeof etapasPedidos>;

/** By the service's name for each list: its tab, and what it says when it is empty. */
const ETAPAS = {
  pendientes: [
    'Pendientes',
    'No hay pedidos pendientes',
    'Anotá uno como si fuera una venta. Queda acá hasta que el depósito lo prepara.',
  ],
  preparados: [
    'Preparados',
    'No hay pedidos preparados',
    'Los que prepares esperan acá su hoja de ruta, o que los entregues.',
  ],
  retira: ['Para retirar', 'Nadie viene a retirar', 'Abrí un pedido preparado y pasalo a «Para retirar».'],
  hoja: [
    'En hoja',
    'No hay pedidos en una hoja de ruta',
    'Las hojas se arman en Reparto, con los pedidos preparados.',
  ],
  reparto: [
    'En reparto',
    'No hay pedidos en la calle',
    'Pasan acá cuando se cierra la carga de su hoja de ruta.',
  ],
  entregados: ['Entregados', 'No se entregó nada esta semana', 'Los anteriores están en «Todos».'],
  atrasados: ['Atrasados', 'No hay pedidos atrasados', 'Ninguno espera desde antes de hoy.'],
  hoy: ['Para hoy', 'No queda nada para entregar hoy', 'Los que ya salieron están en «En reparto».'],
  todos: ['Todos', 'Todavía no hay pedidos', 'Anotá el primero como si fuera una venta.'],
} as const;

/**
 * A key added to ETAPAS becomes a possible tab and a value of ver, which goes to the service as it
 * is.
 */
type Etapa = keyof typeof ETAPAS;

/** These are at any stage: theirs is a tab only for whoever came from Inicio to see them. */
const DE_INICIO: readonly Etapa[] = ['atrasados', 'hoy'];

/**
 * These cut the rows already brought, without asking the service again, so they work within what
 * the list holds.
 */
const RECORTES: Recortes<ResumenPedido> = {
  espera: ['Sólo los que esperan autorización', (p) => p.estado === 'espera'],
  armar: ['Sólo para armar', (p) => p.estado === 'armar'],
};

const BUSCA_ENTRE = 'La búsqueda mira los últimos 1.000: para ir más atrás, elegí un día o una zona.';

/**
 * Each value here must be falsy, because the screen takes any truthy one for a filter in use. The
 * button that removes the filters puts these back.
 */
const SIN_FILTROS = { q: '', dia: null as string | null, zona: '', preventista: '', celular: false };

export default function Pedidos() {
  const { puede, tiene, tituloDePantalla } = useSesion();
  // Without it, preparing and taking a new order are not offered, while the picking list and the
  // export still are.
  const edita = puede('pedidos', 'editar');
  const [, ir] = useLocation();
  // The open card is in the address: its id comes as text from the path, and there is none at
  // plain /pedidos.
  const [, abierto] = useRoute<{ id: string }>('/pedidos/:id');
  const [ver, setVer] = useVista(ETAPAS, 'pendientes');
  const f = useFormulario(SIN_FILTROS);
  // Marks are kept by id and outlive a change of tab or filter; all of them go once a batch is
  // prepared. The set is replaced and not modified, or React wouldn't notice the change.
  const [marcados, setMarcados] = useState<ReadonlySet<number>>(new Set());
  // One dialog at a time, with the ids it was opened with: the list may be refreshed underneath
  // without changing what is being prepared.
  const [haciendo, setHaciendo] = useState<{ que: 'nuevo' | 'lista' | 'preparar'; ids: number[] } | null>(
    null,
  );
  // Closes whichever dialog is open and leaves the marks, so a batch that was abandoned can be
  // taken up again.
  const cerrar = () => setHaciendo(null);

  const { dia, ...filtros } = f.datos;
  // One day is asked for as a range that begins and ends on it; without a day both ends are null.
  const parametros = { ver, ...filtros, desde: dia, hasta: dia };
  const consulta = useConsulta<ResumenPedido[]>('/pedidos', parametros, { conservar: true, cada: 30_000 });
  // Asked without parameters, so the counts on the tabs don't follow the filters. Until they
  // arrive the tabs go without a number.
  const cuantos = useConsulta<Cuantos>('/pedidos/etapas', undefined, { cada: 30_000 }).data;
  const recorte = useRecorte(RECORTES, `${ver} ${filtros.q}`);
  // Undefined while there is no data, which is why it is guarded wherever it is used below.
  const filas = recorte.recortar(consulta.data);
  // The tab and the cut don't count as filters. This chooses between the notice that offers to
  // remove them and the one that explains the stage.
  const filtra = Object.values(f.datos).some(Boolean);

  // With none marked, all those on show.
  const conMarca = (filas ?? []).filter((p) => marcados.has(p.id));
  // Marks on orders that aren't on show don't count. The batch is cut from the top of the list,
  // and before looking at the state below: of 10 chosen with 3 waiting for authorization, 7 go on,
  // and no others take their place.
  const elegidos = (conMarca.length > 0 ? conMarca : (filas ?? [])).slice(0, PEDIDOS_POR_TANDA);
  // Among the pending, those that wait for authorization are left out, since they can't be
  // prepared without it. In the other tabs the ids serve just for the picking list, so any state
  // will do.
  const paraArmar = elegidos
    .filter((p) => (ver === 'pendientes' ? p.estado === 'armar' : true))
    .map((p) => p.id);
  // Where nothing is marked there is no picking list either: its button hangs on the same
  // condition.
  const seMarcan = ver !== 'entregados' && ver !== 'todos';

  // For a shop without deliveries, standing on «Pendientes», this leaves five tabs: pending,
  // prepared, to be collected, delivered and all. Late ones and those for today appear while they
  // are the current tab and go when another is chosen.
  const conSolapa = (etapa: Etapa) =>
    DE_INICIO.includes(etapa) ? ver === etapa : tiene('reparto') || (etapa !== 'hoja' && etapa !== 'reparto');

  const [titulo, sinFilas, queHacer] = ETAPAS[ver];
  return (
    <Pagina
      titulo={tituloDePantalla('pedidos')}
      acciones={
        <>
          <BotonCelulares tipo="preventista" />
          {seMarcan && (
            <Boton
              icono={IconListCheck}
              tecla="F6"
              disabled={paraArmar.length === 0}
              onClick={() => setHaciendo({ que: 'lista', ids: paraArmar })}
            >
              Para armar
            </Boton>
          )}
          {edita && ver === 'pendientes' && (
            <Boton
              icono={IconChecks}
              tecla="F7"
              disabled={paraArmar.length === 0}
              onClick={() => setHaciendo({ que: 'preparar', ids: paraArmar })}
            >
              Preparar {paraArmar.length || ''}
            </Boton>
          )}
          {edita && (
            <BotonNuevo onClick={() => setHaciendo({ que: 'nuevo', ids: [] })}>Nuevo pedido</BotonNuevo>
          )}
        </>
      }
    >
      <Filtros
        nombre="Etapa"
        valor={ver}
        alCambiar={setVer}
        opciones={(Object.keys(ETAPAS) as Etapa[]).map(
          (valor) =>
            conSolapa(valor) && {
              valor,
              titulo: ETAPAS[valor][0],
              cuantos: cuantos && esClaveDe(cuantos, valor) ? cuantos[valor] : undefined,
            },
        )}
      />
      <Lista
        nombre={`Pedidos: ${titulo}`}
        consulta={consulta}
        filas={filas}
        recorte={recorte}
        filtro={JSON.stringify(parametros)}
        clave={(p) => p.id}
        columnas={COLUMNAS}
        barra={<Barra f={f} delCelular={cuantos?.delCelular ?? 0} />}
        mas={
          <Exportar
            camino="/pedidos/exportar"
            parametros={parametros}
            solo={recorte.ids(filas, (p) => p.id)}
          />
        }
        seleccion={
          seMarcan
            ? {
                marcada: (p) => marcados.has(p.id),
                // Takes several rows at once and the state they must end in, so repeating it
                // changes nothing. With 4 and 7 marked, marking 7 and 9 leaves 4, 7 and 9;
                // unmarking 7 and 9 leaves just 4.
                marcar(cuales, marcada) {
                  const ids = new Set(cuales.map((p) => p.id));
                  setMarcados(
                    new Set(marcada ? [...marcados, ...ids] : [...marcados].filter((id) => !ids.has(id))),
                  );
                },
              }
            : undefined
        }
        alAbrir={(p) => ir(`/pedidos/${p.id}`)}
        pie={
          filas && (
            <>
              <span>
                {formatearCuantos(filas.length, 'pedido')}
                {conMarca.length > 0 && ` · ${formatearCuantos(conMarca.length, 'marcado')}`}
                {seMarcan && (
                  <>
                    {' · '}
                    <Tecla leida>Insert</Tecla> marca
                  </>
                )}
                {decirTopeDeLista(filas.length, TOPE_DE_LISTA.pedidos)}
                {ver === 'todos' && filtros.q && ` · ${BUSCA_ENTRE}`}
              </span>
              <span>Suman {formatearDinero(sumarPor(filas, (p) => p.totalCentavos))}</span>
            </>
          )
        }
        vacio={
          filtra ? (
            <Vacio
              icono={IconSearch}
              titulo={`No hay pedidos así en ${titulo}`}
              texto={ver === 'todos' && BUSCA_ENTRE}
            >
              <Boton onClick={() => f.cambiar(SIN_FILTROS)}>Sacar los filtros</Boton>
            </Vacio>
          ) : (
            <Vacio icono={IconClipboardList} titulo={sinFilas} texto={queHacer} />
          )
        }
      />
      {abierto && <FichaPedido key={abierto.id} clave={abierto.id} alCerrar={() => ir('/pedidos')} />}
      {haciendo?.que === 'nuevo' && (
        <FormularioPedido
          alCerrar={cerrar}
          alGuardar={({ id }) => {
            // Both steps are needed: the form hangs on haciendo and the card on the address, so
            // going to the card wouldn't close the form.
            cerrar();
            ir(`/pedidos/${id}`);
          }}
        />
      )}
      {haciendo?.que === 'lista' && <ListaParaArmar ids={haciendo.ids} alCerrar={cerrar} />}
      {haciendo?.que === 'preparar' && (
        <Preparar ids={haciendo.ids} alPreparar={() => setMarcados(new Set())} alCerrar={cerrar} />
      )}
    </Pagina>
  );
}

/**
 * It keeps nothing of its own: every field writes to the form it is given, and from there Pedidos
 * makes the parameters of the next query. The number beside the chip comes from the counts by
 * stage, not from the rows on show.
 */
function Barra({ f, delCelular }: { f: Formulario<typeof SIN_FILTROS>; delCelular: number }) {
  const { tiene } = useSesion();
  // Until they arrive, or if there are none, the filter by zone isn't shown.
  const zonas = useConsulta<string[]>('/pedidos/zonas').data ?? [];
  const personas = usePersonas();
  return (
    <Group gap="xs" flex={1} wrap="nowrap">
      <Buscador ayuda="Cliente o número" {...f.campo('q')} />
      <CampoFecha
        cercana
        w="8.75rem"
        flex="none"
        aria-label="Día de entrega"
        placeholder="Día"
        {...f.campo('dia')}
      />
      {zonas.length > 0 && (
        <NativeSelect
          w="6.5rem"
          flex="none"
          aria-label="Zona"
          data={[{ value: '', label: 'Zona' }, ...zonas]}
          {...f.texto('zona')}
        />
      )}
      <NativeSelect
        w="8rem"
        flex="none"
        aria-label="Preventista"
        data={comoOpciones(personas, 'Preventista')}
        {...f.texto('preventista')}
      />
      {tiene('preventistas') && (
        <Chip size="xs" checked={f.datos.celular} onChange={(celular) => f.cambiar({ celular })}>
          Del celular · {delCelular}
        </Chip>
      )}
    </Group>
  );
}

/**
 * Kept outside the component, since the cells depend on the order alone; that way it is the same
 * array on every render.
 */
const COLUMNAS: Columna<ResumenPedido>[] = [
  { titulo: 'N.º', ancho: 4.25, celda: (p) => p.numero },
  {
    titulo: 'Cliente',
    // The detail gathers what tells one order from another of the same customer; whatever doesn't
    // apply reaches juntar as an empty value.
    celda: (p) => (
      <Doble
        detalle={juntar(
          p.zona,
          p.origen === 'celular' && 'Del celular',
          p.hojaNumero && `Hoja N.º ${p.hojaNumero}`,
        )}
      >
        {p.cliente}
      </Doble>
    ),
  },
  {
    titulo: 'Entrega',
    ancho: 6.75,
    // Red is for an order still open whose day has passed; one that is no longer open keeps its
    // colour however old it is. The days are compared with <, so as text both must be written with
    // the year first.
    celda: (p) => (
      <Text
        span
        inherit
        c={ESTADOS_PEDIDO_ABIERTOS.includes(p.estado) && p.entrega < dentroDe(0) ? 'red' : undefined}
      >
        {decirDia(p.entrega)}
      </Text>
    ),
  },
  { titulo: 'Preventista', ancho: 12, prescindible: true, celda: (p) => p.preventista },
  { titulo: 'Renglones', ancho: 6.5, numero: true, prescindible: true, celda: (p) => p.renglones },
  {
    titulo: 'Total',
    ancho: 8.75,
    numero: true,
    celda: (p) => <Dinero centavos={p.totalCentavos} fw={600} />,
  },
  { titulo: 'Estado', ancho: 11.5, celda: (p) => <Insignia estado={estadoDePedido(p)} /> },
];
