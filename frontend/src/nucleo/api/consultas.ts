import {
  keepPreviousData,
  notifyManager,
  QueryCache,
  QueryClient,
  type UseQueryResult,
  useQuery,
} from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { avisarFalla } from '@/nucleo/componentes/Avisos.tsx';
import { api, comoRechazo, direccion, type Parametros, sinConexion } from './cliente.ts';

// The screen has an answer in the same instant as whoever waited for it: what is typed right after a save builds on
// what was saved.
notifyManager.setScheduler(queueMicrotask);

export const consultas = new QueryClient({
  queryCache: new QueryCache({
    // The last answer stays on show when reading it again fails, and must not pass for a fresh one.
    onError(error, consulta) {
      if (consulta.state.data !== undefined && comoRechazo(error).estado === 500) avisarFalla(error);
    },
  }),
  defaultOptions: {
    // The service is on this PC: whether there is internet says nothing about it.
    queries: { networkMode: 'always', retry: false, staleTime: 2000, refetchOnReconnect: false },
  },
});

/** What is known of it already is on show at once, while it is read again. */
export const adelantarRespuesta = <T>(camino: string, datos: T) =>
  consultas.setQueryData<T>([direccion(camino)], (leidos) => leidos ?? datos, { updatedAt: 1 });

/** Reads again whatever is on show. Asking the local service costs less than knowing what a change touched. */
export const refrescar = () => consultas.invalidateQueries();

/** Something else on show may take its time: whoever has looked that long knows what they see. */
const ESPERA_MAXIMA_MS = 2000;
let relectura: Promise<unknown> | undefined;

/** After a change: what is opened before everything was read again would start from what was there before. */
export function releer(): void {
  const esta = Promise.race([
    refrescar(),
    new Promise((listo) => {
      setTimeout(listo, ESPERA_MAXIMA_MS);
    }),
  ]).then(() => {
    if (relectura === esta) relectura = undefined;
  });
  relectura = esta;
}

/** Whether all that had been changed when this was opened has been read. */
export function useAlDia(): boolean {
  const [espera, setEspera] = useState(relectura);
  useEffect(() => void espera?.then(() => setEspera(undefined)), [espera]);
  return espera === undefined;
}

// A register's copy and its main PC give the same ids to different sales: nothing read from one stands for the other.
sinConexion.escuchar(() => {
  consultas.removeQueries({ type: 'inactive', fetchStatus: 'idle' });
  refrescar();
});

export type Consulta<T> = UseQueryResult<T>;

interface Opciones<T> {
  /** Keeps showing the last answer while the next one comes: for lists that follow what is being typed. */
  conservar?: boolean;
  /** Forgets an answer once another is asked for: an Enter must not take what was found before something was added. */
  sinMemoria?: boolean;
  /** Asks again this often, in milliseconds. */
  cada?: number;
  /** And only while the answer is like this. */
  mientras?(datos: T): boolean;
}

/** What the service answers at a path, kept fresh. Without a path it asks nothing. */
export function useConsulta<T>(camino: string | null, parametros?: Parametros, opciones: Opciones<T> = {}) {
  return useQuery({
    queryKey: [camino && direccion(camino, parametros)],
    queryFn: ({ signal }) => api.get<T>(camino ?? '', parametros, signal),
    enabled: camino !== null,
    placeholderData: opciones.conservar ? keepPreviousData : undefined,
    gcTime: opciones.sinMemoria ? 0 : undefined,
    refetchInterval: cadaCuanto(opciones),
  });
}

function cadaCuanto<T>({ cada, mientras }: Opciones<T>) {
  return ({ state: { data } }: { state: { data: T | undefined } }) =>
    !mientras || (data !== undefined && mientras(data)) ? cada : false;
}

const PASO = 40;

/**
 * A list too long to be read whole, from a route that takes `desde` and `limite`: only the stretch around the rows
 * on show is held. `desde` and `alVer` go to the `Lista`.
 */
export function useTramo<T>(camino: string, parametros: Parametros) {
  const filtro = direccion(camino, parametros);
  const [visto, setVisto] = useState({ filtro, desde: 0 });
  const desde = visto.filtro === filtro ? visto.desde : 0;
  const consulta = useQuery({
    queryKey: [filtro, desde],
    queryFn: async ({ signal }) => ({
      desde,
      ...(await api.get<T>(camino, { ...parametros, desde, limite: 3 * PASO }, signal)),
    }),
    placeholderData: keepPreviousData,
  });
  const alVer = (primera: number) => {
    const nuevo = Math.max(0, Math.round(primera / PASO) - 1) * PASO;
    if (nuevo !== desde || filtro !== visto.filtro) setVisto({ filtro, desde: nuevo });
  };
  return { consulta, desde: consulta.data?.desde ?? 0, alVer };
}

const POR_PAGINA = 50;

/** As `useTramo`, for a route that answers by pages of fifty: it holds the one or two that are on show. */
export function usePaginas<Pagina, Fila>(
  camino: string,
  parametros: Parametros,
  filasDe: (pagina: Pagina) => readonly Fila[],
  opciones: Opciones<{ filas: Fila[] }> = {},
) {
  const filtro = direccion(camino, parametros);
  const [visto, setVisto] = useState({ filtro, de: 1, a: 1 });
  const { de, a } = visto.filtro === filtro ? visto : { de: 1, a: 1 };
  const consulta = useQuery({
    queryKey: [filtro, de, a],
    async queryFn({ signal }): Promise<Pagina & { filas: Fila[]; desde: number }> {
      const leer = (pagina: number) => api.get<Pagina>(camino, { ...parametros, pagina }, signal);
      const [primera, segunda] = await Promise.all([leer(de), a > de ? leer(de + 1) : undefined]);
      const filas = [...filasDe(primera), ...(segunda ? filasDe(segunda) : [])];
      return { ...primera, filas, desde: (de - 1) * POR_PAGINA };
    },
    placeholderData: keepPreviousData,
    refetchInterval: cadaCuanto<Pagina & { filas: Fila[]; desde: number }>(opciones),
  });
  const paginaDe = (fila: number) => Math.floor(fila / POR_PAGINA) + 1;
  const alVer = (primera: number, ultima: number) => {
    const nuevo = { filtro, de: paginaDe(primera), a: paginaDe(ultima) };
    if (nuevo.de !== de || nuevo.a !== a || filtro !== visto.filtro) setVisto(nuevo);
  };
  return { consulta, filas: consulta.data?.filas, desde: consulta.data?.desde, filtro, alVer };
}
