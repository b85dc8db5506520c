/*
 * Turns an order into what the customer receives: a printed sheet to sign and a text message. Both
 * take their lines from itemsDe and add up the total from those same lines, so an order delivered
 * in part shows and charges just what was handed over. Both also leave out the delivery day once
 * an open order is late.
 */
import type { Pedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import { descuentoDeParte, ESTADOS_PEDIDO_ABIERTOS } from '#shared/distribuidora.ts';
import { dentroDe, formatearDia, formatearDinero, juntar } from '#shared/formato.ts';
import { sumarPor } from '#shared/tablas.ts';
import {
  Bloque,
  type Comprobante,
  Destacado,
  Firma,
  Importe,
  Linea,
  Renglones,
} from '@/nucleo/impresion/Comprobante.tsx';
import { redactar } from '@/nucleo/impresion/mensaje.ts';
import { comoImpreso, enLineas, importeDe } from '@/ventas/papeles/textos.ts';

export const tituloDe = ({ numero }: Pedido) => `Pedido N.º ${numero}`;

/**
 * A state without an entry gives undefined, and then no notice is printed or sent.
 */
const AVISOS: { [Estado in Pedido['estado']]?: string } = {
  cancelado: 'CANCELADO',
  parcial: 'ENTREGADO EN PARTE',
  no_entregado: 'NO SE ENTREGÓ',
};

/** Of one that was delivered in part, what the customer got. */
function itemsDe({ estado, items }: Pedido) {
  if (estado !== 'parcial') return items;
  // Lines of which nothing was delivered are dropped. For the others the delivered quantity
  // replaces the ordered one and the discount is worked out again: with 4 delivered out of 10,
  // descuentoDeParte gets the full discount, 4 and 10.
  return items.flatMap((item) => {
    const cantidad = item.entregada ?? 0;
    return cantidad > 0
      ? [
          {
            ...item,
            cantidad,
            descuentoCentavos: descuentoDeParte(item.descuentoCentavos, cantidad, item.cantidad),
          },
        ]
      : [];
  });
}

/** Nobody is promised a day that has passed. */
const seAtraso = ({ estado, entrega }: Pedido) =>
  ESTADOS_PEDIDO_ABIERTOS.includes(estado) && entrega < dentroDe(0);

export function comprobanteDe(pedido: Pedido): Comprobante {
  // The total is summed from these items and not from pedido.items, which in a partial delivery
  // would charge for goods that stayed behind.
  const items = itemsDe(pedido);
  const aviso = AVISOS[pedido.estado];
  return {
    titulo: tituloDe(pedido),
    fecha: pedido.fecha,
    enHoja: true,
    sinSaludo: true,
    contenido: (
      <>
        {aviso && <Destacado titulo={aviso} />}
        <Bloque>
          <Linea titulo="Cliente">{pedido.cliente}</Linea>
          <Linea titulo="Dirección">{juntar(pedido.direccion, pedido.zona)}</Linea>
          <Linea titulo="Teléfono">{pedido.telefono}</Linea>
          <Linea titulo="Entrega">{!seAtraso(pedido) && formatearDia(pedido.entrega)}</Linea>
          <Linea titulo="Preventista">{pedido.preventista}</Linea>
        </Bloque>
        <Renglones renglones={items.map(comoImpreso)} />
      </>
    ),
    final: (
      <>
        <Bloque>
          <Importe fuerte titulo="Total" centavos={sumarPor(items, importeDe)} />
        </Bloque>
        <Bloque>{pedido.notas && <p className="texto">{pedido.notas}</p>}</Bloque>
        <Firma>Recibí conforme: firma y aclaración</Firma>
      </>
    ),
  };
}

export function mensajeDe(pedido: Pedido, comercio: string): string {
  const items = itemsDe(pedido);
  const aviso = AVISOS[pedido.estado];
  return redactar(
    [`*${comercio}*`, tituloDe(pedido), aviso && `*${aviso}*`],
    enLineas(items),
    [`*Total: ${formatearDinero(sumarPor(items, importeDe))}*`],
    [!seAtraso(pedido) && `Entrega: ${formatearDia(pedido.entrega)}`, pedido.notas],
  );
}
