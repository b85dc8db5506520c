/*
 * Manages the price lists that exist besides the principal one. Nombres does the listing, adding,
 * renaming and deleting, while this component supplies the requests and the rules.
 */
import { Badge } from '@mantine/core';
import type { Catalogos } from '#servidor/lib/catalogo/catalogos.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Nombres } from '@/nucleo/componentes/Nombres.tsx';
import { Tarjeta } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * Used for writing only. The rows are read from the wider catalogue query instead, as its listas.
 */
const CAMINO = '/catalogos/listas';

/**
 * A call to guardar with a list renames it and one without creates it. The principal list can be
 * renamed but not deleted, as it is the one customers fall back to when theirs goes.
 */
export function Listas() {
  const { puede, tiene, decir } = useSesion();
  const consulta = useConsulta<Catalogos>('/productos/catalogos');
  // Becomes part of the help text handed to decir, which words the {producto} in it.
  const enLaCaja = tiene('listas_por_cliente')
    ? 'A cada cliente le podés dar su lista.'
    : 'En tu comercio, la caja cobra siempre con la principal.';
  return (
    <>
      <Tarjeta
        titulo="Precios por tipo de cliente"
        ayuda={decir(
          `Otros precios además del principal, como el mayorista: se cargan en la ficha de cada {producto}. ${enLaCaja}`,
        )}
      />
      <Nombres
        titulo="Precios por tipo de cliente"
        agregar="Agregar una lista"
        consulta={consulta}
        filas={consulta.data?.listas}
        columna={{ titulo: 'Uso', ancho: 7, celda: ({ principal }) => principal && <Badge>Principal</Badge> }}
        edita={puede('configuracion', 'editar')}
        guardar={(api, nombre, lista) =>
          lista ? api.patch(`${CAMINO}/${lista.id}`, { nombre }) : api.post(CAMINO, { nombre })
        }
        borrar={(api, { id }) => api.post(`${CAMINO}/${id}/borrar`)}
        seBorra={({ principal }) => !principal}
        alBorrar="Sus precios dejan de usarse, y los clientes que la tenían pasan a pagar el principal. No se puede deshacer."
      />
    </>
  );
}
