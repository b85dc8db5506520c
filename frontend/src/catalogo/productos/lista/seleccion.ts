import { useState } from 'react';
import type { ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { api, type Parametros } from '@/nucleo/api/cliente.ts';
import { avisar, avisarFalla } from '@/nucleo/componentes/Avisos.tsx';

/** Each marked product is changed by itself; a whole category or supplier has the mass increase. */
const MAXIMO = 500;

/** The marked products. They stay marked while others are searched for. */
export function useSeleccion(parametros: Parametros) {
  const [ids, setIds] = useState<ReadonlySet<number>>(new Set());

  function poner(productos: readonly ResumenProducto[], marcados: boolean): void {
    const cuales = new Set(productos.map((p) => p.id));
    setIds((antes) => new Set(marcados ? [...antes, ...cuales] : [...antes].filter((id) => !cuales.has(id))));
  }

  /** The list holds only the rows around those in sight, and "all" means all that match. */
  async function marcarTodos(): Promise<void> {
    const { productos, total } = await api.get<ListaProductos>('/productos', {
      ...parametros,
      limite: MAXIMO,
    });
    poner(productos, true);
    if (total > MAXIMO) {
      avisar(`Se marcaron los primeros ${MAXIMO}`, {
        detalle: 'Para cambiar más precios juntos, usá Aumentar precios.',
      });
    }
  }

  const vaciar = () => setIds(new Set());
  return {
    ids,
    vaciar,
    marcada: (p: ResumenProducto) => ids.has(p.id),
    marcar(productos: readonly ResumenProducto[], marcados: boolean): void {
      if (productos.length === 1) poner(productos, marcados);
      else if (marcados) marcarTodos().catch(avisarFalla);
      else vaciar();
    },
  };
}

export type Seleccion = ReturnType<typeof useSeleccion>;
