/*
 * Serves the orders pages: the address decides between the insurers, the labour report and the
 * list, over which an order's record or the form for a new one may open. In the list, the view and
 * the search text make up the query, and the rows that come back are then narrowed or sorted here.
 * A separate query for the open orders runs beside it and feeds the counts on the filters. Rows go
 * to Lista, while columnasDe and Cuando settle how they read.
 */
import { Text } from '@mantine/core';
import { IconTool } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { ResumenOrden } from '#servidor/lib/oficios/ordenes/ficha.ts';
import { dentroDe, diaYMes, formatearDinero, juntar } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import {
  ESTADOS_ABIERTOS,
  type EstadoOrden,
  estaAbierta,
  estaDemorada,
  mostrarPatente,
} from '#shared/vehiculos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton, BotonNuevo } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recortes, useRecorte, useVista } from '@/nucleo/componentes/vistas.ts';
import { formatearFecha, haceCuanto } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { Aseguradoras } from './Aseguradoras.tsx';
import { FichaOrden } from './FichaOrden.tsx';
import { ManoDeObra } from './ManoDeObra.tsx';
import { NuevaOrden } from './NuevaOrden.tsx';
import { NOMBRE_ESTADO } from './textos.ts';

export default function Pantalla() {
  const cual = useRoute<{ cual: string }>('/ordenes/:cual')[1]?.cual;
  // The two fixed words have to be ruled out first: whatever else is in the address is taken for
  // an order's id and turned into a number. With nothing there, the list is shown by itself.
  if (cual === 'aseguradoras') return <Aseguradoras />;
  return cual === 'mano-de-obra' ? <ManoDeObra volver="/ordenes" /> : <Ordenes abierta={cual} />;
}

type Vista = EstadoOrden | 'abiertas';

/**
 * The type asks for a name for every state, so adding one to EstadoOrden won't compile until it
 * has its title here.
 */
const VISTAS: Readonly<Record<Vista, string>> = {
  abiertas: 'Abiertas',
  presupuesto: 'Sin aprobar',
  en_taller: 'En el taller',
  esperando: 'Esperan',
  terminada: 'Listas',
  entregada: 'Entregadas',
  cancelada: 'Canceladas',
};

/**
 * Today is worked out inside the functions, when a row is checked, and not when the module loads:
 * a screen left open overnight would otherwise go on with yesterday. An order without a claim
 * gives undefined, which equals no date.
 */
const RECORTES: Recortes<ResumenOrden> = {
  demoradas: ['Sólo las demoradas', (o) => estaDemorada(o, dentroDe(0))],
  inspeccion: ['Con inspección hoy', (o) => o.siniestro?.inspeccion === dentroDe(0)],
};

/** How far back the closed ones go, and where the service's list stops. */
const DIAS = 60;
/**
 * It isn't sent with the query. The footer compares the number of rows with it to say that the
 * list was cut, so it has to match the limit the service applies.
 */
const MAXIMO = 300;

function Ordenes({ abierta }: { abierta?: string }) {
  const { tiene, puede, tituloDePantalla } = useSesion();
  const [, ir] = useLocation();
  const [vista, setVista] = useVista(VISTAS, 'abiertas');
  const [buscado, buscar] = useState('');
  // An object means the dialog is open, even if there is nothing in it to look for; undefined
  // means closed.
  const [creando, setCreando] = useState<{ buscado?: string }>();
  const q = buscado.trim();
  const recorte = useRecorte(RECORTES, `${vista} ${q}`);
  // «abiertas» is a view and not a state, so it is ruled out before estaAbierta is asked.
  const cerradas = vista !== 'abiertas' && !estaAbierta(vista);
  // Asked for whatever the view or the search, and again every 30 seconds, so the counts don't
  // depend on what the list is showing.
  const abiertas = useConsulta<ResumenOrden[]>('/ordenes', { estado: 'abiertas' }, { cada: 30_000 }).data;
  // Whoever searches wants that order, however it stands and however old it is.
  const filtro = q
    ? { estado: 'todas', q }
    : cerradas
      ? { estado: vista, dias: DIAS }
      : { estado: 'abiertas' };
  // A search goes before the view. A closed view asks for its own state within DIAS, and the open
  // ones share one query: going from one of them to another changes just the filter below.
  const consulta = useConsulta<ResumenOrden[]>('/ordenes', filtro, { conservar: true });
  // The exact number goes first: searching «12», order 12 scores 1 and order 120 scores 0, so 12
  // moves up and the rest keep the order they came in. toSorted makes a copy, as the data belongs
  // to the query. While searching, neither the view nor the recorte removes rows, so an order is
  // found whatever its state.
  const filas = q
    ? consulta.data?.toSorted((a, b) => Number(String(b.numero) === q) - Number(String(a.numero) === q))
    : recorte.recortar(consulta.data)?.filter((o) => vista === 'abiertas' || o.estado === vista);
  const deBicis = tiene('taller_bicis');
  // Whoever types the plate of a car that comes in looks for it here first. A number alone is an order's.
  const deQuien = !deBicis && /\p{L}/u.test(q) ? q : undefined;
  // Either false or a function, so it works both as the permission that hides the buttons and as
  // what they do. A search with a letter, such as «AB123CD», goes along to the vehicle picker;
  // «123» does not.
  const crear = puede('ordenes', 'editar') && (() => setCreando({ buscado: deQuien }));
  // Undefined until the open orders arrive, so that a filter isn't given a zero that nobody has
  // counted.
  const cuantas = (estado: EstadoOrden) => abiertas?.filter((o) => o.estado === estado).length;
  return (
    <Pagina
      titulo={tituloDePantalla('ordenes')}
      acciones={
        <>
          {tiene('siniestros') && (
            <Boton tecla="F7" onClick={() => ir('/ordenes/aseguradoras')}>
              Aseguradoras
            </Boton>
          )}
          {tiene('horas_mano_obra') && puede('reportes') && (
            <Boton tecla="F6" onClick={() => ir('/ordenes/mano-de-obra')}>
              Mano de obra
            </Boton>
          )}
          {crear && <BotonNuevo onClick={crear}>Nueva orden</BotonNuevo>}
        </>
      }
    >
      <Lista
        nombre="Órdenes"
        consulta={consulta}
        filas={filas}
        recorte={recorte}
        filtro={`${vista} ${q}`}
        clave={(o) => o.id}
        alAbrir={(o) => ir(`/ordenes/${o.id}`)}
        columnas={columnasDe(deBicis)}
        barra={
          <>
            <Buscador
              valor={buscado}
              alCambiar={buscar}
              ayuda={
                deBicis ? 'Buscar por cliente, bici o número' : 'Buscar por patente, cliente, modelo o número'
              }
            />
            <Filtros<Vista | undefined>
              nombre="Mostrar"
              valor={q ? undefined : vista}
              alCambiar={(otra = 'abiertas') => {
                // The search has to go as well: while there is text the query ignores the view,
                // and the filter chosen would change nothing. That is also why no filter is marked
                // during a search.
                buscar('');
                setVista(otra);
              }}
              opciones={[
                { valor: 'abiertas', titulo: VISTAS.abiertas, cuantos: abiertas?.length },
                ...ESTADOS_ABIERTOS.filter((e) => e !== 'presupuesto' || tiene('aprobacion_orden')).map(
                  (valor) => ({
                    valor,
                    titulo: VISTAS[valor],
                    cuantos: cuantas(valor),
                  }),
                ),
                { valor: 'entregada', titulo: VISTAS.entregada },
                { valor: 'cancelada', titulo: VISTAS.cancelada },
              ]}
            />
          </>
        }
        pie={
          filas && (
            <>
              <span>
                {filas.length === MAXIMO
                  ? `Las últimas ${MAXIMO}`
                  : filas.length === 1
                    ? '1 orden'
                    : `${filas.length} órdenes`}
                {cerradas && !q && ` de los últimos ${DIAS} días`}
              </span>
              <span>Suman {formatearDinero(sumarPor(filas, (o) => o.totalCentavos))}</span>
            </>
          )
        }
        vacio={
          q ? (
            <SinHallazgos buscado={q}>
              {crear && deQuien && (
                <Boton variant="filled" tecla="F2" onClick={crear}>
                  Nueva orden para «{deQuien}»
                </Boton>
              )}
            </SinHallazgos>
          ) : vista === 'abiertas' ? (
            <Vacio
              icono={IconTool}
              titulo="No hay órdenes abiertas"
              texto="Abrí una con cada trabajo que entra. Cuando esté listo, la cobrás sin cargar nada de nuevo."
            >
              {crear && <Boton onClick={crear}>Abrir una orden</Boton>}
            </Vacio>
          ) : (
            <Vacio icono={IconTool} color="gray" titulo="No hay ninguna así" />
          )
        }
      />
      {abierta && <FichaOrden key={abierta} id={Number(abierta)} alCerrar={() => ir('/ordenes')} />}
      {creando && <NuevaOrden {...creando} alCerrar={() => setCreando(undefined)} />}
    </Pagina>
  );
}

/**
 * Bikes change the title of one column and nothing else; the cells are the same for both.
 */
function columnasDe(deBicis: boolean): Columna<ResumenOrden>[] {
  return [
    { titulo: 'N.º', ancho: 4, celda: (o) => o.numero },
    {
      titulo: deBicis ? 'Bici' : 'Vehículo',
      // The plate and the vehicle share the first line, with the customer beneath.
      celda: (o) => <Doble detalle={o.cliente}>{juntar(mostrarPatente(o.patente), o.vehiculo)}</Doble>,
    },
    { titulo: 'Cuándo', ancho: 9, celda: (o) => <Cuando orden={o} /> },
    {
      titulo: 'Qué pidió',
      prescindible: true,
      // The insurer is the second line of the cell, and is undefined for an order without a claim.
      celda: (o) => <Doble detalle={o.siniestro?.aseguradora}>{o.pedido}</Doble>,
    },
    {
      titulo: 'Total',
      ancho: 8.5,
      numero: true,
      celda: (o) => <Dinero centavos={o.totalCentavos} fw={600} />,
    },
    { titulo: 'Estado', ancho: 9.25, celda: (o) => <Insignia estado={NOMBRE_ESTADO[o.estado]} /> },
  ];
}

/**
 * The checks go from what matters most to what matters least: a closed order shows a date, a late
 * one shows that it is late, and the others show how long they have been in.
 */
function Cuando({ orden }: { orden: ResumenOrden }) {
  const { estado, ingreso, prometido, entregado, avisadoListo } = orden;
  // A closed order may have no delivery date, as when it was cancelled; then the day it came in is
  // shown.
  if (!estaAbierta(estado)) return formatearFecha(entregado ?? ingreso);
  // Without a promised day this stays empty, and the second line below is left out rather than
  // naming no date.
  const dia = prometido && diaYMes(prometido);
  if (estaDemorada(orden, dentroDe(0))) {
    return (
      <Doble detalle={`Era para el ${dia}`}>
        <Text span inherit c="red" fw={600}>
          Demorada
        </Text>
      </Doble>
    );
  }
  // Used just for finished orders, where what is pending is telling the customer; in the other
  // open states the promised day takes its place.
  const aviso = avisadoListo ? 'Ya se le avisó' : 'Falta avisarle';
  return (
    <Doble detalle={estado === 'terminada' ? aviso : dia && `Para el ${dia}`}>{haceCuanto(ingreso)}</Doble>
  );
}
