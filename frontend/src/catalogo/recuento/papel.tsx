/*
 * Prints the sheet on which a count is taken by hand. The hook asks the service for the lines,
 * checks with the person if the sheet came up to its limit, and passes `imprimir` a document with
 * one section per page. Lines carry the number given by the service, the same one that the screen
 * for typing them back shows, so a figure on paper can be matched to its field.
 */
import type { HojaRecuento } from '#servidor/lib/catalogo/recuentos/hoja.ts';
import { dentroDe } from '#shared/formato.ts';
import { HOJA_RECUENTO_MAXIMO } from '#shared/limites.ts';
import { sufijoUnidad } from '#shared/productos.ts';
import { cuantosProductos } from '@/catalogo/catalogos.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { confirmar } from '@/nucleo/componentes/preguntar.ts';
import { formatearFecha } from '@/nucleo/formato.ts';
import { Articulo } from '@/nucleo/impresion/Comprobante.tsx';
import { Encabezado, ESTILO_LISTADO } from '@/nucleo/impresion/Listado.tsx';
import { enPaginas } from '@/nucleo/impresion/paginas.ts';
import { imprimir, type Papel } from '@/nucleo/impresion/papel.tsx';
import { decir } from '@/nucleo/sesion/sesion.ts';
import estilo from './papel.css?inline';

/** With room for a handwritten figure on each. The screen they are typed back on has the same pages. */
export const RENGLONES_POR_HOJA = 30;

/** The service numbers no more than these. */

export function useImprimirHoja(recuentoId: number) {
  // The sheet is asked for at each printing, instead of taking the one that a screen may have
  // loaded before.
  return useAccion(async (api) => {
    const hoja = await api.get<HojaRecuento>(`/recuentos/${recuentoId}/hoja`);
    // The number of the last line tells whether the limit was reached; only then does `||` go on
    // to the question. An empty sheet has no last line, so it isn't asked about.
    const sigue =
      hoja.renglones.at(-1)?.numero !== HOJA_RECUENTO_MAXIMO ||
      (await confirmar({
        titulo: `La hoja llega hasta ${cuantosProductos(HOJA_RECUENTO_MAXIMO)}`,
        texto:
          'Los que no entran quedan afuera. En un local tan grande conviene hacer un control por cada sector.',
        boton: 'Imprimir igual',
      }));
    // Answering no just ends the action: nothing is printed and nothing counts as failed.
    if (sigue) await imprimir(papelHoja(hoja));
  });
}

/** It doesn't say the stock: who knows what there should be stops counting. */
function papelHoja({ nombre, creado, renglones }: HojaRecuento): Papel {
  // 65 lines make three pages, of 30, 30 and 5. Each repeats the heading, its place among the
  // pages and the column titles, so that loose sheets can be handed out and put back in order. The
  // heading asks for a written 0 because a line left blank stays uncounted.
  const hojas = enPaginas(renglones, RENGLONES_POR_HOJA);
  return {
    titulo: `Control de stock - ${nombre}`,
    estilo: ESTILO_LISTADO + estilo,
    contenido: hojas.map((hoja) => (
      <section key={hoja.numero}>
        <Encabezado
          titulo={nombre}
          detalle={`Hoja ${hoja.numero} de ${hojas.length}`}
          fecha={dentroDe(0, new Date(creado))}
        >
          <p>Control de stock del {formatearFecha(creado)}. Anotá cuánto hay; si no hay nada, poné 0.</p>
        </Encabezado>
        <table>
          <thead>
            <tr>
              <th className="cifra" style={{ width: '14mm' }}>
                N.º
              </th>
              <th>{decir('{Producto}')}</th>
              <th style={{ width: '36mm' }}>Código</th>
              <th style={{ width: '32mm' }}>Cantidad</th>
            </tr>
          </thead>
          <tbody>
            {hoja.renglones.map((renglon) => (
              <tr key={renglon.numero}>
                <td className="cifra">{renglon.numero}</td>
                <td>
                  <div>
                    <Articulo nombre={renglon.nombre} />
                  </div>
                </td>
                <td>
                  <div>{renglon.codigo}</div>
                </td>
                <td className="cifra">
                  <small>{sufijoUnidad(renglon.unidad)}</small>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </section>
    )),
  };
}
