import { useSearchParams } from 'wouter';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import type { Orden } from '@/nucleo/componentes/Lista.tsx';
import { FILTROS } from './filtros.ts';

interface Criterios {
  q: string;
  categoriaId: number | null;
  sinVentasDias: number;
  /** None: by name, or the best match first while searching. */
  orden: Orden | undefined;
}

/** Which products the list shows. The filter is in the address, so that other screens can point at it. */
export function useBusqueda() {
  const [direccion, setDireccion] = useSearchParams();
  const f = useFormulario<Criterios>({ q: '', categoriaId: null, sinVentasDias: 30, orden: undefined });
  const { q, categoriaId, sinVentasDias, orden } = f.datos;
  const filtro = FILTROS.find(({ id }) => id === direccion.get('filtro'));
  const parametros = {
    q: q.trim(),
    categoriaId,
    ...(filtro && { [filtro.id]: true }),
    ...(filtro?.id === 'sinVentas' && { sinVentasDias }),
    orden: orden?.por,
    dir: orden?.dir,
  };
  const filtrar = (id: string) => setDireccion(id ? { filtro: id } : {}, { replace: true });
  return {
    ...f,
    filtro,
    filtrar,
    parametros,
    verTodos() {
      f.cambiar({ q: '', categoriaId: null });
      filtrar('');
    },
  };
}

export type Busqueda = ReturnType<typeof useBusqueda>;
