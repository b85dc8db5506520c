/*
 * Shows the page where expense categories are added, renamed and retired, and exports the query
 * that reads them. The generic `Nombres` list does the editing, and the callbacks given to it
 * translate each gesture into a request.
 */
import { IconTags } from '@tabler/icons-react';
import type { CategoriaGasto } from '#servidor/lib/compras/gastos/categorias.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Nombres } from '@/nucleo/componentes/Nombres.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/**
 * The expense form reads its options through this same hook, so the path is written once for both.
 */
export const useCategorias = () => useConsulta<CategoriaGasto[]>('/gastos/categorias');

/**
 * `guardar` serves two gestures: with a `categoria` it renames that one, without it creates
 * another. Removing is a PUT of `activa: false` and not a DELETE, because past expenses go on
 * showing the category and adding the same name brings it back.
 */
export function Categorias() {
  const consulta = useCategorias();
  return (
    <Pagina
      titulo="Categorías de gastos"
      subtitulo="La que borrás queda en los gastos que ya tiene, y vuelve si la agregás con el mismo nombre."
      volver="/gastos"
    >
      <Nombres
        titulo="Categorías de gastos"
        agregar="Agregar una categoría"
        consulta={consulta}
        filas={consulta.data}
        columna={{ titulo: 'Gastos', ancho: 6, numero: true, celda: (c) => c.usos }}
        vacio={
          <Vacio
            icono={IconTags}
            titulo="No hay categorías"
            texto="Agregá una para saber en qué se va la plata."
          />
        }
        edita={useSesion().puede('gastos', 'editar')}
        largo={40}
        guardar={(api, nombre, categoria) =>
          categoria
            ? api.put(`/gastos/categorias/${categoria.id}`, { nombre })
            : api.post('/gastos/categorias', { nombre })
        }
        borrar={(api, { id }) => api.put(`/gastos/categorias/${id}`, { activa: false })}
        alBorrar="Deja de ofrecerse. Los gastos que ya tiene la conservan."
        deshacer
      />
    </Pagina>
  );
}
