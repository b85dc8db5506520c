/*
 * Turns a purchase into what is handed over of it: comprobanteDe builds the sheet to print or save
 * and mensajeDe the text to send along. Both take their heading from tituloDe, so the paper and
 * the message call it by the same name, and both say so when it was cancelled.
 */
import type { Compra } from '#servidor/lib/compras/ficha.ts';
import { formatearCantidad, formatearCuantos } from '@/nucleo/formato.ts';
import { Articulo, Bloque, type Comprobante, Destacado, Linea } from '@/nucleo/impresion/Comprobante.tsx';
import { lista, redactar } from '@/nucleo/impresion/mensaje.ts';
import { decir } from '@/nucleo/sesion/sesion.ts';

/** An order as its supplier gets it: without costs, which are the shop's last ones and may be a rival's. */

export const tituloDe = ({ numero, recibida }: Compra) => `${recibida ? 'Compra' : 'Pedido'} N.º ${numero}`;

/**
 * The file is named after the title and the supplier, joined by "a"; with no supplier, the filter
 * drops that part and the "a" with it.
 */
export function comprobanteDe(pedido: Compra): Comprobante {
  const { fecha, estado, proveedor, usuario, renglones, notas } = pedido;
  return {
    titulo: tituloDe(pedido),
    archivo: [tituloDe(pedido), proveedor].filter(Boolean).join(' a '),
    fecha,
    enHoja: true,
    interno: true,
    contenido: (
      <>
        {estado === 'anulada' && <Destacado titulo="CANCELADO" />}
        <Bloque>
          <Linea titulo="Proveedor">{proveedor}</Linea>
          <Linea titulo="Lo pide">{usuario}</Linea>
        </Bloque>
        <section>
          <table className="renglones">
            <thead>
              <tr>
                <th>{decir('{Producto}')}</th>
                <th className="cifra">Cantidad</th>
              </tr>
            </thead>
            <tbody>
              {renglones.map(({ id, nombre, cantidad, unidad }) => (
                <tr key={id}>
                  <td>
                    <Articulo nombre={nombre} />
                  </td>
                  <td className="cifra">{formatearCantidad(cantidad, unidad)}</td>
                </tr>
              ))}
            </tbody>
          </table>
        </section>
        <Bloque>{notas && <p className="texto">{notas}</p>}</Bloque>
      </>
    ),
  };
}

/**
 * The rows go to lista in two forms, one line for each and a single sentence with their count that
 * points to the PDF. An order that isn't cancelled leaves a false among the headings, which
 * redactar has to leave out.
 */
export function mensajeDe(pedido: Compra, comercio: string): string {
  return redactar(
    [`*${comercio}*`, tituloDe(pedido), pedido.estado === 'anulada' && '*CANCELADO*'],
    lista(
      pedido.renglones.map(
        ({ nombre, cantidad, unidad }) => `• ${formatearCantidad(cantidad, unidad)} × ${nombre}`,
      ),
      // Without its list an order says nothing.
      [`Son ${formatearCuantos(pedido.renglones.length, decir('{producto}'))}: te paso la lista en PDF.`],
    ),
    [pedido.notas],
  );
}
