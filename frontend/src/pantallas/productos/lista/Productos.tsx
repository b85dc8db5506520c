/*
 * The product list with its search box. The typed text goes to the server as part of the query,
 * and the rows, the total and the position in the list come back through useTramo to feed the
 * table.
 */
import type { ListaProductos } from '@servicio/productos/lista.ts';
import { useState } from 'react';
import { useTramo } from '@/api/consultas.ts';
import { Buscador } from '@/componentes/Barra.tsx';
import { Dinero } from '@/componentes/Cifras.tsx';
import { Vacio } from '@/componentes/Estados.tsx';
import { Doble, Lista } from '@/componentes/Lista.tsx';
import { Pagina } from '@/componentes/Pagina.tsx';
import { useSesion } from '@/sesion/sesion.ts';
import { MenuMas } from './MenuMas.tsx';

export function Productos() {
  const { decir } = useSesion();
  const [q, setQ] = useState('');
  // The search covers the whole catalogue because the server does it, not a filter over loaded
  // rows. Since the list comes in stretches, total can be larger than the number of rows at hand.
  const { consulta, desde, alVer } = useTramo<ListaProductos>('/productos', { q });
  // Until the first answer arrives, filas and total are undefined, which is different from an
  // empty list. Prices travel in cents and are only formatted by Dinero.
  return (
    <Pagina titulo={decir('{Productos}')} acciones={<MenuMas />}>
      <Lista
        nombre={decir('{Productos}')}
        barra={<Buscador valor={q} alCambiar={setQ} ayuda="Buscar por nombre o código" />}
        consulta={consulta}
        filas={consulta.data?.productos}
        total={consulta.data?.total}
        desde={desde}
        alVer={alVer}
        filtro={q}
        clave={(p) => p.id}
        columnas={[
          { titulo: decir('{Producto}'), celda: (p) => <Doble detalle={p.codigo}>{p.nombre}</Doble> },
          { titulo: 'Precio', ancho: 9, numero: true, celda: (p) => <Dinero centavos={p.precioCentavos} /> },
        ]}
        vacio={<Vacio titulo={decir('No hay {productos}')} />}
      />
    </Pagina>
  );
}
