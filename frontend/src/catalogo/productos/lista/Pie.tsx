/*
 * Draws what accompanies the product list: a foot with the number found, the choice of order and
 * shortcuts to products that lack something, and the buttons shown while products are marked. It
 * holds no state. Filter and order are read from and changed through the search object, and the
 * marks belong to the selection object.
 */
import { Group, NativeSelect, Text } from '@mantine/core';
import { IconPencil } from '@tabler/icons-react';
import type { ListaProductos } from '#servidor/lib/catalogo/productos/lista.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { BotonEtiquetas } from '@/catalogo/etiquetas/BotonEtiquetas.tsx';
import { Boton, Tecla } from '@/nucleo/componentes/Boton.tsx';
import type { Orden } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import type { Busqueda } from './busqueda.ts';
import type { Seleccion } from './seleccion.ts';

/** A search finds no more than this. */
const MAXIMO_HALLADOS = 500;

export function Pie({ lista, busqueda }: { lista: ListaProductos; busqueda: Busqueda }) {
  const { puede } = useSesion();
  // With text in the search, a total of 500 reads as the first 500, since there may be more; 499
  // is given as it is. Without text the total is taken as complete.
  const { total, sinPrecio, paraCompletar } = lista;
  // Each `id` is also the filter its button applies, so it must match one in the list of filters.
  // A button goes away when its count is zero or its filter is already on.
  const pendientes = [
    { id: 'sinPrecio', cuantos: sinPrecio, texto: 'sin precio' },
    { id: 'paraCompletar', cuantos: paraCompletar, texto: 'para completar' },
  ].filter(({ id, cuantos }) => cuantos && id !== busqueda.filtro?.id);
  return (
    <>
      <Group gap="xs">
        <span role="status">
          {busqueda.parametros.q && total >= MAXIMO_HALLADOS && 'Los primeros '}
          {cuantosProductos(total)}
        </span>
        <ElegirOrden busqueda={busqueda} />
        {pendientes.map(({ id, cuantos, texto }) => (
          <Boton
            key={id}
            size="compact-xs"
            variant="light"
            color="orange"
            onClick={() => busqueda.filtrar(id)}
          >
            {cuantos} {texto}
          </Boton>
        ))}
      </Group>
      {puede('productos', 'editar') && (
        <Text span size="xs">
          <Tecla>F3</Tecla> Precio &ensp;<Tecla>F4</Tecla> Stock &ensp;<Tecla>Insert</Tecla> Marcar
        </Text>
      )}
    </>
  );
}

/**
 * The position matters, because the select answers with an index. 'Orden habitual' takes place 0,
 * so option 2 is ORDENES[1], from Z to A. Place 0 looks up ORDENES[-1], which is undefined and
 * clears the order. Titles serve as option values too, so each must be different.
 */
const ORDENES: readonly (Orden & { titulo: string })[] = [
  { por: 'nombre', dir: 'asc', titulo: 'De la A a la Z' },
  { por: 'nombre', dir: 'desc', titulo: 'De la Z a la A' },
  { por: 'categoria', dir: 'asc', titulo: 'Por {categoria}' },
  { por: 'categoria', dir: 'desc', titulo: 'Por {categoria}, al revés' },
  { por: 'stock', dir: 'asc', titulo: 'Menos stock' },
  { por: 'stock', dir: 'desc', titulo: 'Más stock' },
  { por: 'precio', dir: 'asc', titulo: 'Más baratos' },
  { por: 'precio', dir: 'desc', titulo: 'Más caros' },
  { por: 'ganancia', dir: 'asc', titulo: 'Menos ganancia' },
  { por: 'ganancia', dir: 'desc', titulo: 'Más ganancia' },
];

/** The titles of the columns sort too, but a narrow screen doesn't show them all. */
function ElegirOrden({ busqueda: { datos, cambiar } }: { busqueda: Busqueda }) {
  const { decir } = useSesion();
  // It may have been set from a column title, so it is matched by `por` and `dir` and not as an
  // object. One that isn't in the list shows as 'Orden habitual'.
  const { orden } = datos;
  return (
    <NativeSelect
      aria-label="Orden"
      size="xs"
      variant="filled"
      data={['Orden habitual', ...ORDENES.map(({ titulo }) => decir(titulo))]}
      value={decir(
        ORDENES.find(({ por, dir }) => por === orden?.por && dir === orden.dir)?.titulo ?? 'Orden habitual',
      )}
      onChange={({ currentTarget }) => cambiar({ orden: ORDENES[currentTarget.selectedIndex - 1] })}
    />
  );
}

/** In place of the screen's own buttons, for as long as something is marked. */
export function ConLosMarcados({ seleccion, alCambiar }: { seleccion: Seleccion; alCambiar(): void }) {
  const { puede } = useSesion();
  // Never zero here: `Productos` puts these buttons up only while something is marked.
  const { size } = seleccion.ids;
  return (
    <>
      <Boton variant="subtle" onClick={seleccion.vaciar}>
        Desmarcar
      </Boton>
      <BotonEtiquetas tecla="F7" productoIds={[...seleccion.ids]} />
      {puede('productos', 'editar') && (
        <Boton variant="filled" icono={IconPencil} tecla="F8" onClick={alCambiar}>
          {size === 1 ? 'Cambiar el marcado' : `Cambiar los ${size} marcados`}
        </Boton>
      )}
    </>
  );
}
