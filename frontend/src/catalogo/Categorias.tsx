/*
 * Lists the categories with how many products each has, and lets whoever may edit products add,
 * rename and delete them. `Nombres` draws the list and calls back with the requests to make. While
 * there are none, the empty state offers to create the examples of the business's own `rubro`. The
 * same list serves alone or inside a page of its own.
 */
import { IconCategory } from '@tabler/icons-react';
import type { CategoriaConUso } from '#servidor/lib/catalogo/catalogos.ts';
import { enMayuscula, formatearNumero } from '#shared/formato.ts';
import { RUBROS } from '#shared/rubros.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import type { Api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Nombres } from '@/nucleo/componentes/Nombres.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

const CAMINO = '/catalogos/categorias';

/**
 * With a category it renames that one; without it, a new one is created. `Nombres` and the
 * examples' button share it.
 */
const guardar = (api: Api, nombre: string, categoria?: CategoriaConUso) =>
  categoria ? api.patch(`${CAMINO}/${categoria.id}`, { nombre }) : api.post(CAMINO, { nombre });

/** Among the settings, and among the products for whoever may change those alone. */
export function Categorias() {
  const { rubro, puede, decir } = useSesion();
  const consulta = useConsulta<CategoriaConUso[]>(CAMINO);
  const edita = puede('productos', 'editar');
  const { categoriasEjemplo } = RUBROS[rubro];
  const empezar = useAccion(
    async (api) => {
      // One after the other, so they are created in the order of the examples; a request that
      // fails ends the loop before the rest are sent.
      for (const nombre of categoriasEjemplo) await guardar(api, nombre);
    },
    { aviso: decir('Ya tenés {categorias} para empezar'), deshacer: true },
  );
  return (
    <Nombres
      titulo={enMayuscula(decir('{categorias}'))}
      agregar={decir('Agregar {unaCategoria}')}
      consulta={consulta}
      filas={consulta.data}
      columna={{
        titulo: decir('{Productos}'),
        ancho: 7,
        numero: true,
        celda: (c) => formatearNumero(c.productos),
      }}
      edita={edita}
      guardar={guardar}
      borrar={(api, { id }) => api.post(`${CAMINO}/${id}/borrar`)}
      alBorrar={decir('Ya no se va a poder elegir al cargar {productos}.')}
      deshacer
      vacio={
        <Vacio
          icono={IconCategory}
          titulo={decir('Todavía no hay {categorias}')}
          texto={edita && `Podés empezar con: ${categoriasEjemplo.join(', ')}.`}
        >
          {edita && (
            <Boton loading={empezar.ocupada} onClick={empezar.hacer}>
              Empezar así
            </Boton>
          )}
        </Vacio>
      }
    />
  );
}

/**
 * The frame for opening the list from the products, which is where its way back leads.
 */
export default function PaginaCategorias() {
  return (
    <Pagina titulo={enMayuscula(useSesion().decir('{categorias}'))} volver="/productos">
      <Categorias />
    </Pagina>
  );
}
