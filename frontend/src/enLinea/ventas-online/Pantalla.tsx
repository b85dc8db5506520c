/*
 * Lists the online sales by tab and search, and asks the server to bring new ones from the stores.
 * Two paths run side by side: one query reads the sales already kept, by view and search text,
 * while `useTraer` posts a fetch on mount, on a timer and from the button. The fetch result only
 * feeds notices and the orange alert; the rows come from the query. The open sale lives in the
 * address: choosing a row navigates to its id, and the matching route draws its sheet along with
 * the list.
 */
import { Alert } from '@mantine/core';
import { IconCloudOff, IconRefresh, IconSearch, IconShoppingBag } from '@tabler/icons-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useLocation, useRoute } from 'wouter';
import type { Traida } from '#servidor/lib/enLinea/tiendas/traer.ts';
import type { VentaOnline } from '#servidor/lib/enLinea/tiendas/ventas.ts';
import {
  ESTADOS_VENTA_ONLINE,
  MAXIMO_VENTAS_ONLINE,
  NOMBRE_TIENDA,
  sinDespachar,
  TIENDAS_MINUTOS_VENTAS,
} from '#shared/tiendas.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { comoRechazo } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Buscador, Filtros } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Insignia } from '@/nucleo/componentes/Insignia.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { SinServicio, useSinServicio } from '@/nucleo/componentes/SinServicio.tsx';
import { type Recortes, useRecorte, useVista } from '@/nucleo/componentes/vistas.ts';
import { decirTopeDeLista, formatearCuantos } from '@/nucleo/formato.ts';
import { enUnaLinea } from '@/ventas/papeles/textos.ts';
import { FichaVentaOnline } from './FichaVentaOnline.tsx';
import { estadoDe, fechaDe } from './textos.ts';

const LLEGAN_SOLAS = 'Las que se pagan en tus tiendas llegan solas, en un minuto.';

/** By the service's name for each list: its tab, and what it says when it is empty. */
// biome-ignore format: one view to a line
const VISTAS = {
  abiertas: ['Abiertas', 'No hay ventas para despachar', LLEGAN_SOLAS],
  nueva: ['Nuevas', 'No hay ventas nuevas', LLEGAN_SOLAS],
  preparada: ['Preparadas', 'No hay ventas preparadas', 'Abrí una nueva y marcala cuando el paquete esté listo.'],
  despachada: ['Despachadas', 'Todavía no se despachó ninguna', 'Al despachar se registra la venta y baja el stock.'],
  cancelada: ['Canceladas', 'No hay ventas canceladas', 'Quedan acá las que se cancelan antes de salir.'],
  todas: ['Todas', 'Todavía no llegó ninguna venta', LLEGAN_SOLAS],
} as const;

/**
 * The order here is the order of the tabs: the open ones first, then each state as the shared list
 * has it, and `todas` last. Each value is also a key of `VISTAS`, so a new state needs its entry
 * there to have a title.
 */
const SOLAPAS = (['abiertas', ...ESTADOS_VENTA_ONLINE, 'todas'] as const).map((valor) => ({
  valor,
  titulo: VISTAS[valor][0],
}));

/**
 * Runs in the browser over the rows that the query returned, not on the server. Its key is the
 * word that the start screen's link carries in `solo=canceladas`, so renaming one means renaming
 * the other.
 */
const RECORTES: Recortes<VentaOnline> = {
  canceladas: ['Sólo las canceladas en la tienda', (venta) => venta.canceladaEnTienda],
};

export default function VentasOnline() {
  const [, ir] = useLocation();
  // The parameters are null unless the address has an id, and that alone decides whether the sheet
  // is drawn. Closing it is therefore a navigation back to the plain address, not a change of
  // state.
  const [, abierta] = useRoute<{ id: string }>('/ventas-online/:id');
  const [ver, setVer] = useVista(VISTAS, 'abiertas');
  const [q, buscar] = useState('');
  // View and search travel to the server, so a search looks inside the chosen tab only. That is
  // why an empty result offers to repeat the same text in `todas`, except when that is already the
  // tab.
  const consulta = useConsulta<VentaOnline[]>(
    '/tiendas/ventas',
    { ver, q },
    { conservar: true, cada: 15_000 },
  );
  const { traer, problema } = useTraer();
  const sinServicio = useSinServicio();
  const [titulo, vacia, texto] = VISTAS[ver];
  const recorte = useRecorte(RECORTES, `${ver} ${q}`);
  // Undefined until there is data, which is why the footer checks it before counting. The count in
  // the footer is of the rows left after the cut.
  const filas = recorte.recortar(consulta.data);
  return (
    <Pagina
      titulo="Ventas online"
      acciones={
        <Boton
          icono={IconRefresh}
          tecla="F7"
          disabled={sinServicio}
          loading={traer.ocupada}
          onClick={() => traer.hacer(true)}
        >
          Traer ahora
        </Boton>
      }
    >
      {sinServicio && <SinServicio>No llegan ventas nuevas de las tiendas.</SinServicio>}
      {problema && !sinServicio && (
        <Alert color="orange" p="xs" flex="none" icon={<IconCloudOff size="1.125rem" aria-hidden />}>
          <b>{problema}</b> Puede haber ventas que todavía no ves: esperan hasta que se puedan traer.
        </Alert>
      )}
      <Lista
        nombre={`Ventas online: ${titulo}`}
        consulta={consulta}
        filas={filas}
        recorte={recorte}
        filtro={`${ver} ${q}`}
        clave={(venta) => venta.id}
        columnas={COLUMNAS}
        barra={
          <>
            <Buscador ayuda="Buscar por número, comprador o correo" valor={q} alCambiar={buscar} />
            <Filtros nombre="Mostrar" valor={ver} alCambiar={setVer} opciones={SOLAPAS} />
          </>
        }
        alAbrir={(venta) => ir(`/ventas-online/${venta.id}`)}
        pie={
          filas && (
            <span>
              {formatearCuantos(filas.length, 'venta')}
              {decirTopeDeLista(filas.length, MAXIMO_VENTAS_ONLINE)}
            </span>
          )
        }
        vacio={
          q.trim() ? (
            <Vacio icono={IconSearch} titulo={`No encontramos «${q.trim()}» en ${titulo}`}>
              {ver !== 'todas' && (
                <Boton tecla="Enter" onClick={() => setVer('todas')}>
                  Buscar en Todas
                </Boton>
              )}
            </Vacio>
          ) : (
            <Vacio icono={IconShoppingBag} titulo={vacia} texto={texto} />
          )
        }
      />
      {abierta && (
        <FichaVentaOnline key={abierta.id} clave={abierta.id} alCerrar={() => ir('/ventas-online')} />
      )}
    </Pagina>
  );
}

/** Also by itself while the screen is open, without a word unless it fails: an empty list must not pass for a quiet day. */
function useTraer() {
  // The outcome of the last fetch, whoever started it. A later one that ends without a problem
  // sets it back to undefined, and the alert goes away by itself.
  const [problema, setProblema] = useState<string>();
  // A rejected request is turned into a normal result with 0 new sales and the rejection's
  // message, so a failed call and a problem reported by the server both reach `alTerminar` in the
  // same shape. `_aPedido` is not sent: it is a parameter only so that `alTerminar` receives it.
  const traer = useAccion(
    (api, _aPedido: boolean) =>
      api
        .post<Traida>('/tiendas/ventas/traer')
        .catch((error): Traida => ({ nuevas: 0, problema: comoRechazo(error).message })),
    {
      // New sales are announced whoever asked: 1 gives the singular, 3 gives "Llegaron 3 ventas
      // nuevas", even if another store had a problem, which then stays in the alert. With 0, only
      // a fetch from the button answers, with the problem or with "No hay ventas nuevas"; the
      // timer's leaves nothing but the alert.
      alTerminar({ nuevas, problema }, aPedido) {
        setProblema(problema);
        if (nuevas > 0) avisar(nuevas === 1 ? 'Llegó 1 venta nueva' : `Llegaron ${nuevas} ventas nuevas`);
        else if (aPedido) avisar(problema ?? 'No hay ventas nuevas', { falla: problema !== undefined });
      },
    },
  );
  // An effect event sees the `traer` of the latest render without being a dependency of the
  // effect. With `traer` as a dependency, a new object on a render would restart the timer and
  // fetch again at once.
  const sola = useEffectEvent(() => void traer.hacer(false));
  // Fetches once on mount, since the interval's first tick comes only after a full period. The
  // constant is in minutes, hence the 60,000 milliseconds. The cleanup stops the timer when the
  // screen goes away.
  useEffect(() => {
    sola();
    const reloj = setInterval(() => sola(), TIENDAS_MINUTOS_VENTAS * 60_000);
    return () => clearInterval(reloj);
  }, []);
  return { traer, problema };
}

/**
 * Kept outside the component so that each render passes the same array. Being declared below it
 * does no harm, because it is read only on rendering, when the module has already been evaluated.
 */
const COLUMNAS: Columna<VentaOnline>[] = [
  {
    titulo: 'Venta',
    ancho: 14.5,
    celda: (v) => <Doble detalle={`${NOMBRE_TIENDA[v.tienda]} · ${fechaDe(v)}`}>{v.numero}</Doble>,
  },
  { titulo: 'Comprador', celda: (v) => <Doble detalle={enUnaLinea(v.renglones)}>{v.comprador}</Doble> },
  { titulo: 'Envío', ancho: 13, prescindible: true, celda: (v) => v.envio },
  { titulo: 'Total', ancho: 8.5, numero: true, celda: (v) => <Dinero centavos={v.totalCentavos} fw={600} /> },
  {
    titulo: 'Estado',
    ancho: 12,
    // A missing link comes before the state while the sale is still to be dispatched: with 2 lines
    // unlinked, a new sale shows "Falta elegir cuál es" instead of "Nueva". Once `sinDespachar` no
    // longer holds, `estadoDe` decides whatever the count.
    celda: (v) => (
      <Insignia estado={sinDespachar(v.estado) && v.sinVincular > 0 ? 'Falta elegir cuál es' : estadoDe(v)} />
    ),
  },
];
