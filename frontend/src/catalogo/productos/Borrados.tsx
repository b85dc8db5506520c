/*
 * Lists the deleted products and lets whoever may edit bring one back. The whole list is fetched
 * at once and narrowed in the browser, so typing or scanning makes no new request. The text in q
 * drives the filter and also decides which empty state is shown: nothing found for a search, or
 * nothing deleted at all.
 */
import { IconTrash } from '@tabler/icons-react';
import { useState } from 'react';
import type { ResumenProducto } from '#servidor/lib/catalogo/productos/ficha.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador, coincide } from '@/nucleo/componentes/Barra.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { SinHallazgos, Vacio } from '@/nucleo/componentes/Estados.tsx';
import { Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { useAbrir } from './direcciones.ts';

export default function Borrados() {
  const { decir, puede } = useSesion();
  const abrir = useAbrir();
  const [q, setQ] = useState('');
  // Until the answer arrives data is undefined, and so are the rows, which keeps "still loading"
  // apart from "none deleted".
  const consulta = useConsulta<ResumenProducto[]>('/productos/borrados');
  // The product given to hacer reaches both the request, which needs its id, and the notice, which
  // needs its name. That lets one action serve all the rows.
  const recuperar = useAccion((api, p: ResumenProducto) => api.post(`/productos/${p.id}/recuperar`), {
    aviso: (_, p) => `Recuperaste ${p.nombre}`,
    deshacer: true,
  });
  // A scanned code takes the place of whatever was in the search box. It finds its product because
  // the filter looks at the code as well as at the name and the brand.
  useLector(setQ);
  return (
    <Pagina
      titulo={decir('{Productos} borrados')}
      subtitulo="Vuelven con su stock, sus códigos y sus precios."
      volver="/productos"
    >
      <Lista
        nombre={decir('{Productos} borrados')}
        barra={<Buscador valor={q} alCambiar={setQ} ayuda="Buscar por nombre o código" />}
        consulta={consulta}
        filas={consulta.data?.filter((p) => coincide(q, p.nombre, p.marca, p.codigo))}
        filtro={q}
        clave={(p) => p.id}
        columnas={[
          { titulo: decir('{Producto}'), celda: (p) => <Doble detalle={p.codigo}>{p.nombre}</Doble> },
          { titulo: 'Precio', ancho: 9, numero: true, celda: (p) => <Dinero centavos={p.precioCentavos} /> },
          puede('productos', 'editar') && {
            titulo: 'Volver a usar',
            ancho: 9,
            numero: true,
            // Each button names its product in the aria-label, since "Recuperar" alone would sound
            // the same on every row to a screen reader.
            celda: (p) => (
              <Boton size="xs" aria-label={`Recuperar ${p.nombre}`} onClick={() => recuperar.hacer(p)}>
                Recuperar
              </Boton>
            ),
          },
        ]}
        alAbrir={(p) => abrir(p.id)}
        vacio={
          q ? (
            <SinHallazgos buscado={q} />
          ) : (
            <Vacio icono={IconTrash} titulo={decir('No hay {productos} borrados')} />
          )
        }
      />
    </Pagina>
  );
}
