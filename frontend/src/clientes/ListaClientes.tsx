/*
 * Lists customers with search, views, sorting and export, and opens a record when the address has
 * an id under `base`. The search, the view and the order travel to the service as query
 * parameters; `useRecorte` then narrows in the browser the rows that arrived. Those narrowed rows
 * feed the table, the footer and the export, and lend the open record what is already known of it.
 * `NuevoCliente` adds a customer, both from an empty search and from other screens.
 */
import { Badge } from '@mantine/core';
import { IconSearch } from '@tabler/icons-react';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { useLocation, useRoute, useSearchParams } from 'wouter';
import type { Cliente } from '#servidor/lib/clientes/ficha.ts';
import { BotonImportar } from '@/catalogo/importar/entrada.tsx';
import { FichaDeCliente } from '@/clientes/ficha/FichaDeCliente.tsx';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Exportar, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { formatearCuantos } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { senasDe } from './datos.ts';
import { puedeFicha } from './direccion.ts';
import { FormularioCliente } from './FormularioCliente.tsx';
import { pasaSuTope } from './saldo.ts';

/** The service lists no more than these. */
export const MAXIMO_CLIENTES = 500;

interface Props {
  /** Of the screen; a record opens under it. */
  base: string;
  /** After the name. Their `orden` is the service's. */
  columnas: readonly (Columna<Cliente> | false)[];
  /** The list opens on those who owe, under this name, and records open on their account. */
  deudores?: string;
  /**
   * Shown when there are no rows, nothing is being searched and the view isn't 'celular'; those
   * other cases have their own texts.
   */
  vacio: ReactNode;
  /**
   * Gets the rows left after narrowing, and isn't called until there are some loaded.
   */
  resumir?(clientes: readonly Cliente[]): ReactNode;
}

type Cuales = 'todos' | 'conDeuda' | 'celular';

/**
 * Works on rows already fetched, so it picks among those the service listed and not among all the
 * customers.
 */
const RECORTES: Recortes<Cliente> = { pasados: ['Sólo los que pasaron su tope', pasaSuTope] };

/** The customers and their records, for every screen that lists them. */
export function ListaClientes({ base, columnas, deudores, vacio, resumir }: Props) {
  const sesion = useSesion();
  const [, ir] = useLocation();
  // wouter gives null parameters when the route doesn't match, so `abierto` also tells whether a
  // record is open.
  const [, abierto] = useRoute(`${base}/:id`);
  const deEntrada = deudores ? 'conDeuda' : 'todos';
  const [buscado, setBuscado] = useState('');
  const aRevisar = useSearchParams()[0].get('ver') === 'celular';
  // The address counts only for the first render: changing `ver` later doesn't move the view,
  // which from then on belongs to this state.
  const [cuales, setCuales] = useState<Cuales>(aRevisar ? 'celular' : deEntrada);
  const [orden, setOrden] = useState<string>();

  // Trimmed for the service alone. `buscado` keeps the spaces, or one typed between two words
  // would vanish from the box.
  const q = buscado.trim();
  const parametros = { q, conDeuda: cuales === 'conDeuda', celular: cuales === 'celular', orden };
  const consulta = useConsulta<Cliente[]>('/clientes', parametros, { conservar: true });
  // Counted apart from the list in view, so that the 'Para revisar' option can appear, with its
  // number, while another view is on. Only a business with `preventistas` gives this query a path.
  const sinRevisar = useConsulta<Cliente[]>(sesion.tiene('preventistas') ? '/clientes' : null, {
    celular: true,
  }).data?.length;
  const recorte = useRecorte(RECORTES, `${cuales} ${q}`);
  const clientes = recorte.recortar(consulta.data);
  const alfabetico = q ? undefined : 'nombre';
  // The order to mark in the headers: the chosen one, else 'saldo' for those who owe, 'nombre' for
  // the other views, and none during a search outside the debts. Only `orden` is sent, so these
  // defaults must agree with what the service does when it gets none. 'nombre' goes ascending and
  // the rest descending.
  const por = orden ?? (cuales === 'conDeuda' ? 'saldo' : alfabetico);

  // The view changes only when the text goes from empty to filled or back. From 'an' to 'ana' both
  // comparisons give false, so a view picked during the search stays; clearing the box returns to
  // the starting one.
  function buscar(texto: string): void {
    // Whoever is looked for by name must be found, also if they owe nothing.
    if ((texto === '') !== (buscado === '')) setCuales(texto ? 'todos' : deEntrada);
    setBuscado(texto);
  }
  // Listening also under a record keeps a stray scan from being taken for a payment.
  useLector((codigo) => abierto ?? buscar(codigo));

  return (
    <>
      <Lista
        nombre="Clientes"
        consulta={consulta}
        filas={clientes}
        recorte={recorte}
        clave={(c) => c.id}
        filtro={JSON.stringify(parametros)}
        orden={por === undefined ? undefined : { por, dir: por === 'nombre' ? 'asc' : 'desc' }}
        alOrdenar={(elegido) => setOrden(elegido.por)}
        alAbrir={(c) => ir(`${base}/${c.id}`)}
        columnas={[{ titulo: 'Cliente', orden: 'nombre', celda: (c) => <Nombre cliente={c} /> }, ...columnas]}
        barra={
          <>
            <Buscador valor={buscado} alCambiar={buscar} ayuda="Nombre, teléfono o documento" />
            {Boolean(deudores || sinRevisar || cuales === 'celular') && (
              <Filtros<Cuales>
                nombre="Mostrar"
                valor={cuales}
                alCambiar={setCuales}
                opciones={[
                  deudores !== undefined && { valor: 'conDeuda', titulo: deudores },
                  { valor: 'todos', titulo: 'Todos' },
                  Boolean(sinRevisar) && { valor: 'celular', titulo: 'Para revisar', cuantos: sinRevisar },
                ]}
              />
            )}
          </>
        }
        mas={
          <>
            {puedeFicha(sesion) && (
              <Exportar
                camino="/clientes/exportar"
                parametros={parametros}
                solo={recorte.ids(clientes, (c) => c.id)}
              />
            )}
            <BotonImportar que="clientes" base={base} />
          </>
        }
        pie={
          clientes && (
            <>
              <span>
                {clientes.length < MAXIMO_CLIENTES
                  ? formatearCuantos(clientes.length, 'cliente')
                  : `Los primeros ${MAXIMO_CLIENTES}: a los demás buscalos por su nombre`}
              </span>
              {resumir?.(clientes)}
            </>
          )
        }
        vacio={
          q ? (
            <Vacio icono={IconSearch} titulo="No encontramos a ese cliente" texto="Probá con menos letras.">
              <NuevoCliente
                nombre={/\p{L}/u.test(q) ? q : undefined}
                alGuardar={({ id }) => ir(`${base}/${id}`)}
              />
            </Vacio>
          ) : cuales === 'celular' ? (
            <Vacio titulo="No queda ninguno por revisar" />
          ) : (
            vacio
          )
        }
      />
      {abierto?.id && (
        <FichaDeCliente
          key={abierto.id}
          id={Number(abierto.id)}
          conocido={clientes?.find((c) => c.id === Number(abierto.id))}
          enLaCuenta={deudores !== undefined}
          alCerrar={() => ir(base)}
        />
      )}
    </>
  );
}

function Nombre({ cliente }: { cliente: Cliente }) {
  return (
    <Doble detalle={senasDe(cliente)}>
      {cliente.nombre} {cliente.celularRevisar && <Badge color="orange">Para revisar</Badge>}
    </Doble>
  );
}

/**
 * Shows nothing to a session that can't add customers. The form is mounted on each opening, so it
 * starts from the `nombre` of that moment; an empty search passes its text only if it has a
 * letter, so a phone number isn't put down as a name.
 */
export function NuevoCliente(props: Pick<ComponentProps<typeof FormularioCliente>, 'nombre' | 'alGuardar'>) {
  const [agregando, setAgregando] = useState(false);
  if (!useSesion().agrega('clientes')) return null;
  return (
    <>
      <BotonNuevo onClick={() => setAgregando(true)}>Nuevo cliente</BotonNuevo>
      {agregando && <FormularioCliente {...props} alCerrar={() => setAgregando(false)} />}
    </>
  );
}
