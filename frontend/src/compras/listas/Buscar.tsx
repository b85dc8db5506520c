/*
 * Searches one text across the price lists of every supplier and shows the matches with their
 * cost. Typing and the barcode reader feed the same state, whose trimmed value is what goes to the
 * service. Opening a match leads to the product or to the supplier's list.
 */
import { IconSearch } from '@tabler/icons-react';
import { useState } from 'react';
import { useLocation } from 'wouter';
import type { HalladoEnListas } from '#servidor/lib/compras/listasProveedor/comparar.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Buscador } from '@/nucleo/componentes/Barra.tsx';
import { Vacio } from '@/nucleo/componentes/Estados.tsx';
import { type Columna, Doble, Lista } from '@/nucleo/componentes/Lista.tsx';
import { Pagina } from '@/nucleo/componentes/Pagina.tsx';
import { haceCuanto } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { useLector } from '@/nucleo/teclado/lector.ts';
import { Variacion } from './Variacion.tsx';

export function Buscar() {
  const { abre } = useSesion();
  const [, ir] = useLocation();
  const [buscado, setBuscado] = useState('');
  // Trimmed for the query but not in the field, so a space typed between two words isn't lost and
  // doesn't start another search.
  const q = buscado.trim();
  const consulta = useConsulta<HalladoEnListas[]>('/listas/buscar', { q }, { conservar: true });
  // A scanned code replaces what was typed, as if it had been written in the field.
  useLector(setBuscado);
  // A match opens its product if it is linked to one and the session can open 'productos';
  // otherwise it opens the supplier's list. When empty, fewer than 2 characters asks the person to
  // write something, and from 2 on it says that nobody has it.
  return (
    <Pagina titulo="Quién lo tiene más barato" volver="/listas">
      <Lista
        nombre="En las listas de todos los proveedores"
        consulta={consulta}
        filas={consulta.data}
        filtro={q}
        clave={(h) => h.id}
        columnas={COLUMNAS}
        alAbrir={(h) =>
          ir(h.productoId && abre('productos') ? `/productos/${h.productoId}` : `/listas/${h.proveedorId}`)
        }
        barra={
          <Buscador
            valor={buscado}
            alCambiar={setBuscado}
            ayuda="Buscar por nombre o código en todas las listas"
          />
        }
        pie="De más barato a más caro. Lo que está unido va por unidad tuya; lo demás, como lo vende el proveedor."
        vacio={
          q.length < 2 ? (
            <Vacio
              icono={IconSearch}
              titulo="Escribí qué buscás, o pasalo por el lector"
              texto="Se busca en la última lista de cada proveedor y en los presupuestos que no vencieron."
            />
          ) : (
            <Vacio
              icono={IconSearch}
              titulo="Ningún proveedor lo tiene en su lista"
              texto="Probá con menos palabras."
            />
          )
        }
      />
    </Pagina>
  );
}

/**
 * Declared below the component that uses it, which works because it is read on rendering, once the
 * module has loaded.
 */
const COLUMNAS: readonly Columna<HalladoEnListas>[] = [
  {
    titulo: 'Dice el proveedor',
    celda: (h) => (
      <Doble entero detalle={h.articulo ?? 'Sin unir'}>
        {h.descripcion}
      </Doble>
    ),
  },
  {
    titulo: 'Proveedor',
    ancho: 15,
    celda: (h) => <Doble detalle={haceCuanto(h.fecha)}>{h.proveedor}</Doble>,
  },
  {
    titulo: 'Costo',
    ancho: 9,
    numero: true,
    // There is no earlier cost to compare with here, hence the null.
    celda: (h) => <Variacion antes={null} ahora={h.costoCentavos} />,
  },
];
