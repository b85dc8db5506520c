/*
 * Shows the stored equivalences of one supplier, each pairing the description and code the
 * supplier uses with an article of the shop and a multiplier. The rows come from one query and are
 * narrowed in the browser by the search text. With the edit right a row can be forgotten, by its
 * button or by the Delete key; both run the same action, which asks first.
 */
import { IconArrowsExchange } from '@tabler/icons-react';
import { useState } from 'react';
import type { EquivalenciaGuardada } from '#servidor/lib/compras/importacionCompras/equivalencias.ts';
import { formatearNumero } from '#shared/formato.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { QuitarFila } from '@/nucleo/componentes/Boton.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';

/** What was learnt of how this supplier names the shop's articles. */
export function Equivalencias({ proveedorId }: { proveedorId: number }) {
  const { puede, decir } = useSesion();
  const edita = puede('proveedores', 'editar');
  // Serves the query as it is and the delete with a row's id appended: supplier 7 and row 12 give
  // `/compras/equivalencias/7/12`.
  const camino = `/compras/equivalencias/${proveedorId}`;
  const consulta = useConsulta<EquivalenciaGuardada[]>(camino);
  const [buscado, buscar] = useState('');
  const olvidar = useAccion((api, { id }: EquivalenciaGuardada) => api.delete(`${camino}/${id}`), {
    aviso: 'Equivalencia olvidada',
    // Built from the row handed to `hacer`, so the question names the very description and article
    // that are about to go.
    pregunta: ({ descripcion, articulo }) => ({
      titulo: '¿Olvidar esta equivalencia?',
      texto: `En su próximo archivo, «${descripcion}» ya no se va a tomar como ${articulo}.`,
      boton: 'Olvidar',
      peligro: true,
    }),
  });
  return (
    <Lista
      nombre="Equivalencias"
      consulta={consulta}
      filas={consulta.data?.filter((e) => coincide(buscado, e.descripcion, e.codigo, e.articulo))}
      filtro={buscado}
      clave={(e) => e.id}
      columnas={[
        { titulo: 'Cómo lo llama', celda: (e) => <Doble detalle={e.codigo}>{e.descripcion}</Doble> },
        { titulo: decir('Tu {producto}'), celda: (e) => e.articulo },
        { titulo: 'Trae', ancho: 5, numero: true, celda: (e) => formatearNumero(e.multiplicador) },
        edita && {
          titulo: 'Olvidar',
          ancho: 5,
          // Kept out of the tab order, so Tab doesn't stop at a button on each row; from the
          // keyboard the list's Delete key does the same.
          celda: (e) => <QuitarFila titulo="Olvidar (Supr)" tabIndex={-1} onClick={() => olvidar.hacer(e)} />,
        },
      ]}
      teclas={edita ? { Delete: olvidar.hacer } : undefined}
      barra={<Buscador valor={buscado} alCambiar={buscar} ayuda="Buscar por nombre o código" />}
      vacio={
        buscado ? (
          <SinHallazgos buscado={buscado} />
        ) : (
          <Vacio
            icono={IconArrowsExchange}
            titulo="Todavía no hay equivalencias"
            texto="Cuando cargás una compra o una lista desde su archivo, acá queda anotado cómo llama a cada cosa."
          />
        )
      }
    />
  );
}
