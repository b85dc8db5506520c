/*
 * Gathers what several orders need into one picking list, to be seen, exported or printed. The
 * panel asks the service for the articles by the ids of the orders and makes a paper of the
 * answer; the preview and the printer get theirs from the same function, so they can't differ. The
 * function that builds that paper is shared, and a flag decides whether it speaks of the stock.
 */
import type { ParaArmar } from '#servidor/lib/distribucion/pedidos/preparar.ts';
import { formatearNumero } from '#shared/formato.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { Exportar } from '@/nucleo/componentes/Barra.tsx';
import { Panel } from '@/nucleo/componentes/Dialogo.tsx';
import { Cargado } from '@/nucleo/componentes/Estados.tsx';
import { VistaPrevia } from '@/nucleo/componentes/VistaPrevia.tsx';
import { formatearCantidad, formatearCuantos } from '@/nucleo/formato.ts';
import { Articulo } from '@/nucleo/impresion/Comprobante.tsx';
import { Encabezado, ESTILO_LISTADO } from '@/nucleo/impresion/Listado.tsx';
import type { Papel } from '@/nucleo/impresion/papel.tsx';
import { SacarPapel } from '@/nucleo/impresion/SacarPapel.tsx';
import { ESTILO_TABLA, Tabla } from '@/nucleo/impresion/Tabla.tsx';
import { decir } from '@/nucleo/sesion/sesion.ts';

/** What the warehouse picks for those orders, all together. */
export function ListaParaArmar({ ids, alCerrar }: { ids: readonly number[]; alCerrar(): void }) {
  // The adding up is the service's: the articles come already joined and split into packs and
  // loose units.
  const consulta = useConsulta<ParaArmar[]>('/pedidos/armado', { ids });
  // The heading counts the ids asked for, not what came back.
  const papelDe = (articulos: readonly ParaArmar[]) =>
    papelDeArmado('Para armar', formatearCuantos(ids.length, 'pedido'), articulos, true);
  return (
    <Panel
      titulo="Para armar"
      subtitulo={`Todo lo de ${formatearCuantos(ids.length, 'pedido')}, en bultos y unidades sueltas.`}
      ancho={50}
      alCerrar={alCerrar}
      pie={
        <>
          <Exportar camino="/pedidos/armado/exportar" parametros={{ ids }} />
          <SacarPapel principal papel={consulta.data && papelDe(consulta.data)} />
        </>
      }
    >
      <Cargado consulta={consulta}>{(articulos) => <VistaPrevia papel={papelDe(articulos)} />}</Cargado>
    </Panel>
  );
}

/** Also a truck's load list, which says nothing of the stock. */
export function papelDeArmado(
  titulo: string,
  detalle: string,
  articulos: readonly ParaArmar[],
  conStock: boolean,
  fecha?: string,
): Papel {
  // The last column has no cell of its own, so it prints blank under its title, with room to write
  // by hand. Without stock, its column becomes false in the list.
  return {
    titulo,
    estilo: ESTILO_LISTADO + ESTILO_TABLA,
    contenido: (
      <>
        <Encabezado titulo={titulo} fecha={fecha}>
          {detalle}
        </Encabezado>
        <Tabla
          filas={articulos}
          columnas={[
            { titulo: 'Código', ancho: 31, celda: (a) => a.codigo },
            { titulo: decir('{Producto}'), celda: (a) => <Articulo nombre={a.nombre} /> },
            {
              titulo: 'Bultos',
              cifra: true,
              // 30 units in packs of 12 read «2 de 12» here, 6 loose and 30 in total. With no full
              // pack the result is false, which React draws as nothing.
              celda: (a) =>
                a.bultos > 0 && (
                  <>
                    <b>{formatearNumero(a.bultos)}</b> de {a.porBulto}
                  </>
                ),
            },
            {
              titulo: 'Sueltas',
              cifra: true,
              // Blank at 0 as well, while the total is printed whatever it is.
              celda: (a) => a.sueltas > 0 && <b>{formatearCantidad(a.sueltas, a.unidad)}</b>,
            },
            { titulo: 'Total', cifra: true, celda: (a) => formatearCantidad(a.unidades, a.unidad) },
            conStock && { titulo: 'Stock', cifra: true, celda: (a) => formatearNumero(a.stock) },
            { titulo: conStock ? 'Faltó' : 'Cargado', ancho: 18 },
          ]}
        />
      </>
    ),
  };
}
