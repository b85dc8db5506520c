import {
  keepPreviousData,
  QueryCache,
  QueryClient,
  type UseQueryResult,
  useQuery,
} from '@tanstack/react-query';
import { useState } from 'react';
import { avisarFalla } from '@/componentes/Avisos.tsx';
import { api, comoRechazo, direccion, type Parametros } from './cliente.ts';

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

/** Reads again whatever is on show. Asking the local service costs less than knowing what a change touched. */
export const refrescar = () => consultas.invalidateQueries();

export type Consulta<T> = UseQueryResult<T>;

interface Opciones {
  /** Keeps showing the last answer while the next one comes: for lists that follow what is being typed. */
  conservar?: boolean;
  /** Asks again this often, in milliseconds. */
  cada?: number;
}

/** What the service answers at a path, kept fresh. Without a path it asks nothing. */
export function useConsulta<T>(camino: string | null, parametros?: Parametros, opciones: Opciones = {}) {
  return useQuery({
    queryKey: [camino && direccion(camino, parametros)],
    queryFn: ({ signal }) => api.get<T>(camino ?? '', parametros, signal),
    enabled: camino !== null,
    placeholderData: opciones.conservar ? keepPreviousData : undefined,
    refetchInterval: opciones.cada,
  });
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
