/*
 * Chooses what an empty product list says and which way out it offers. It goes from the narrowest
 * cause to the widest: a text or category without results, then a filter without products, then a
 * catalogue with nothing in it. The order of the tests matters, because a search made within a
 * filter must be answered as a search.
 */
import { Group } from '@mantine/core';
import { IconCircleCheck, IconPackage, IconSearch } from '@tabler/icons-react';
import { useLocation } from 'wouter';
import { porCargar } from '@/catalogo/CargarProducto.tsx';
import { BotonImportar } from '@/catalogo/importar/entrada.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useAbrir } from '../direcciones.ts';
import type { Busqueda } from './busqueda.ts';
import { conTipicos } from './MenuMas.tsx';

export function SinProductos({ busqueda }: { busqueda: Busqueda }) {
  const sesion = useSesion();
  const { decir, puede } = sesion;
  const abrir = useAbrir();
  const [, ir] = useLocation();
  const { filtro, parametros } = busqueda;
  // Used only in the first two cases; in the last one there is nothing narrowed down to undo.
  const verTodos = <Boton onClick={busqueda.verTodos}>{decir('Ver todos los {productos}')}</Boton>;

  // Loading a new product needs a text to start from, so an empty category alone offers just the
  // way back to all.
  if (parametros.q || parametros.categoriaId) {
    return (
      <Vacio
        icono={IconSearch}
        titulo="No encontramos nada así"
        texto="Probá con menos palabras o sin filtros."
      >
        <Group gap="xs" justify="center">
          {parametros.q && puede('productos', 'editar') && (
            <Boton variant="filled" tecla="F2" onClick={() => abrir('nuevo', porCargar(parametros.q))}>
              Cargar «{parametros.q}»
            </Boton>
          )}
          {verTodos}
        </Group>
      </Vacio>
    );
  }
  // Each filter brings its own words in `ninguno`, shown in green because having none is good news
  // here.
  if (filtro) {
    return (
      <Vacio icono={IconCircleCheck} color="green" titulo={filtro.ninguno}>
        {verTodos}
      </Vacio>
    );
  }
  // From here on there is no text, category or filter, so the list is empty because nothing has
  // been loaded.
  const titulo = decir('Todavía no hay {productos}');
  // Those who can't edit are only told to wait, as the buttons further down are all ways of
  // loading products.
  if (!puede('productos', 'editar')) {
    return <Vacio icono={IconPackage} titulo={titulo} texto="Van a aparecer acá a medida que se carguen." />;
  }
  return (
    <Vacio
      icono={IconPackage}
      titulo={titulo}
      texto="Pasá el primero por el lector, o cargalo con su nombre y su precio."
    >
      <Group gap="xs" justify="center">
        <Boton variant="filled" onClick={() => abrir('nuevo')}>
          Cargar el primero
        </Boton>
        <BotonImportar que="productos" base="/productos" />
        {conTipicos(sesion) && (
          <Boton onClick={() => ir('/productos/tipicos')}>Empezar con los típicos</Boton>
        )}
      </Group>
    </Vacio>
  );
}
