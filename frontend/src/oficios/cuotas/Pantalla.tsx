/*
 * Routes the instalment section and lists its plans with a search, a state filter and two totals.
 * The address says which plan is open, while the search text and the state live in the component
 * and feed the query. The rows that come back may be narrowed once more on the client before they
 * reach the list. The totals come from a separate query that takes no filter, so they stay put
 * while the user searches.
 */
import { IconBrandWhatsapp, IconCalendarDollar } from '@tabler/icons-react';
import { useState } from 'react';
import { Route, Switch, useLocation, useRoute } from 'wouter';
import type { ResumenCuotasPropias } from '#servidor/lib/oficios/cuotasPropias/avisos.ts';
import type { EstadoPlanPropio, ResumenPlanPropio } from '#servidor/lib/oficios/cuotasPropias/planes.ts';
import { PLANES_POR_LISTA } from '#shared/bicis.ts';
import { formatearNumero } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Cifra, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Columnas, Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { type Recortes, useRecorte } from '@/nucleo/componentes/vistas.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { Avisos } from './Avisos.tsx';
import { COMO_VA } from './columnas.tsx';
import { FichaPlan } from './FichaPlan.tsx';

/**
 * Switch takes the first route that matches, so the notices must come before the route without a
 * path, which catches everything else. The list and an open plan share that second route, and so
 * the list stays mounted behind the plan.
 */
export default function Cuotas() {
  return (
    <Switch>
      <Route path="/cuotas/avisos" component={Avisos} />
      <Route component={Planes} />
    </Switch>
  );
}

/**
 * Indexed by the chosen state when the list is empty and nothing was searched; with a search,
 * another message takes its place.
 */
const VACIOS = {
  vigente: {
    titulo: 'No hay planes en curso',
    texto: 'Al cobrar una venta elegí «Cuotas propias»: el plan queda acá, con sus vencimientos.',
  },
  pagado: { titulo: 'Todavía nadie terminó de pagar' },
  anulado: { titulo: 'No hay planes anulados', texto: 'Un plan se anula junto con su venta.' },
};

/**
 * Singular for exactly one: 1 gives "1 plan", while 0 gives "0 planes".
 */
const planes = (cuantos: number) => `${formatearNumero(cuantos)} ${cuantos === 1 ? 'plan' : 'planes'}`;

/**
 * Works on rows already loaded, without asking the server again.
 */
const RECORTES: Recortes<ResumenPlanPropio> = { atrasados: ['Sólo los atrasados', (p) => p.diasAtraso > 0] };

function Planes() {
  const [, ir] = useLocation();
  // Null at the bare list address, and holding the id when a plan is open. The pattern would match
  // the notices' address as well, but the Switch above never draws this component there.
  const [, abierto] = useRoute<{ id: string }>('/cuotas/:id');
  const [estado, setEstado] = useState<EstadoPlanPropio>('vigente');
  const [q, buscar] = useState('');
  // The state and the text are both part of the query, so a change in either asks the server
  // again.
  const consulta = useConsulta<ResumenPlanPropio[]>('/bicis/cuotas', { estado, q }, { conservar: true });
  // Undefined until it loads: the totals show a dash meanwhile, not a zero that could be taken for
  // a real amount.
  const resumen = useConsulta<ResumenCuotasPropias>('/bicis/cuotas/resumen').data;
  // Always listening: no code may end up in an amount.
  useLector((codigo) => !abierto && buscar(codigo));
  // The list gets this same string as its filtro, so both go by the same combination of state and
  // search.
  const recorte = useRecorte(RECORTES, `${estado} ${q}`);
  const filas = recorte.recortar(consulta.data);
  // Counted after narrowing, and 0 while loading. A count of exactly PLANES_POR_LISTA is read as a
  // list cut at its limit, and the footer then suggests searching instead of giving a total.
  const cuantos = filas?.length ?? 0;
  return (
    <Pagina
      titulo="Cuotas"
      acciones={
        <Boton icono={IconBrandWhatsapp} tecla="F6" onClick={() => ir('/cuotas/avisos')}>
          Avisos de hoy{resumen?.avisos ? ` · ${resumen.avisos}` : ''}
        </Boton>
      }
    >
      <Columnas>
        <Cifra titulo="Falta cobrar">{resumen ? <Dinero centavos={resumen.cartera} /> : '—'}</Cifra>
        <Cifra
          titulo={resumen?.atrasadas ? `Atrasado, en ${planes(resumen.atrasadas)}` : 'Atrasado'}
          color={resumen?.atrasadas ? 'red' : undefined}
        >
          {resumen ? <Dinero centavos={resumen.atrasadoCentavos} /> : '—'}
        </Cifra>
      </Columnas>
      <Lista
        nombre="Planes de cuotas"
        consulta={consulta}
        filas={filas}
        recorte={recorte}
        filtro={`${estado} ${q}`}
        clave={(p) => p.id}
        alAbrir={(p) => ir(`/cuotas/${p.id}`)}
        barra={
          <>
            <Buscador valor={q} alCambiar={buscar} ayuda="Buscar por cliente, DNI, plan o venta" />
            <Filtros
              nombre="Mostrar"
              valor={estado}
              alCambiar={setEstado}
              opciones={[
                { valor: 'vigente', titulo: 'En curso' },
                { valor: 'pagado', titulo: 'Pagados' },
                { valor: 'anulado', titulo: 'Anulados' },
              ]}
            />
          </>
        }
        columnas={[
          {
            titulo: 'Cliente',
            celda: (p) => <Doble detalle={`N.º ${p.numero} · ${p.articulos}`}>{p.cliente}</Doble>,
          },
          ...COMO_VA,
        ]}
        pie={
          cuantos === PLANES_POR_LISTA
            ? `Se muestran los primeros ${cuantos}: la búsqueda encuentra cualquiera.`
            : planes(cuantos)
        }
        vacio={
          q ? (
            <SinHallazgos buscado={q} texto="Probá con menos letras, o en otra lista." />
          ) : (
            <Vacio icono={IconCalendarDollar} {...VACIOS[estado]} />
          )
        }
      />
      {abierto && <FichaPlan key={abierto.id} id={Number(abierto.id)} alCerrar={() => ir('/cuotas')} />}
    </Pagina>
  );
}
