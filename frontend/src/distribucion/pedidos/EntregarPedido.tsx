/*
 * Turns an order into a sale from a dialog where the user picks how it is paid and may lower the
 * quantities. The quantities typed and the payment chosen feed a total that is recalculated on
 * each render, so the figures shown follow the form. On sending, the server receives the changed
 * quantities and, if paid now, one payment for that total.
 */
import { NativeSelect } from '@mantine/core';
import { useState } from 'react';
import type { Pedido } from '#servidor/lib/distribucion/pedidos/ficha.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { descuentoDeParte } from '#shared/distribuidora.ts';
import { sumarPor } from '#shared/tablas.ts';
import { recargoPago, totalRenglon } from '#shared/ventas.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { mediosOfrecidos } from '@/caja/medios.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { useMedios } from '@/nucleo/comercio.ts';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { cuantoPorCuanto } from '@/nucleo/formato.ts';
import { type Cantidades, Partes } from '@/ventas/papeles/Partes.tsx';

/** Handed over without a route sheet: it becomes a sale, whole or in part. */
export function EntregarPedido({ pedido, alCerrar }: { pedido: Pedido; alCerrar(): void }) {
  const { id, numero, items } = pedido;
  // Undefined until the shop's payment means are known; meanwhile the customer's account is the
  // only choice.
  const delComercio = useMedios();
  const ofrecidos = delComercio ? mediosOfrecidos(delComercio) : [];
  const medios = (delComercio?.medios ?? []).filter((m) => ofrecidos.includes(m.id));
  // Holds just the lines the user touched: a missing id means the whole ordered quantity, while a
  // typed 0 counts as 0.
  const [cantidades, setCantidades] = useState<Cantidades>({});
  // The empty string stands for the customer's account. It matches no payment means, so `pagos` is
  // sent as undefined.
  const [como, setComo] = useState('');
  const medio = medios.find((m) => m.id === como);
  // A line of 10 at 500 cents without discount adds 5000, or 2000 once 4 is typed. A line's
  // discount is worked out again for the part that goes.
  const total = sumarPor(items, ({ id: itemId, cantidad, precioCentavos, descuentoCentavos }) => {
    const va = cantidades[itemId] ?? cantidad;
    return totalRenglon(precioCentavos, va, descuentoDeParte(descuentoCentavos, va, cantidad));
  });
  // Can be negative, and is then labelled as a discount. It is added to the total on screen but
  // left out of `importeCentavos`.
  const recargo = recargoPago(total, medio?.recargo ?? 0);
  const entregar = useAccion(
    (api) =>
      api.post<{ venta: Venta }>(`/pedidos/${id}/entregar`, {
        cantidades,
        pagos: medio && [{ medio: medio.id, importeCentavos: total }],
      }),
    {
      aviso: ({ venta }) => `Pedido N.º ${numero} entregado: es la venta N.º ${venta.numero}`,
      enFormulario: true,
      // The cash drawer is involved only when something is paid now; a delivery on account skips
      // it.
      alTerminar() {
        if (medio) abrirCajonTras([medio.id]);
        alCerrar();
      },
    },
  );
  return (
    <Dialogo
      titulo={`Entregar el pedido N.º ${numero}`}
      subtitulo="Si de algo se lleva menos, escribí cuánto. Lo que no se entrega no queda pendiente."
      ancho={38}
      alCerrar={alCerrar}
      enviar={{ texto: 'Entregar', ...entregar }}
    >
      <NativeSelect
        label="Cómo paga"
        data={[
          { value: '', label: 'Va a su cuenta corriente' },
          ...medios.map((m) => ({ value: m.id, label: `Ahora: ${m.nombre}` })),
        ]}
        value={como}
        onChange={({ currentTarget }) => setComo(currentTarget.value)}
      />
      <div>
        <Dato titulo={recargo > 0 ? 'Recargo' : 'Descuento'}>
          {recargo !== 0 && <Dinero centavos={recargo} />}
        </Dato>
        <Dato titulo="Total" fuerte>
          <Dinero centavos={total + recargo} />
        </Dato>
      </div>
      <Partes
        titulo="Se entrega"
        partes={items.map((i) => ({
          ...i,
          detalle: cuantoPorCuanto(i.cantidad, i.unidad, i.precioCentavos),
          maximo: i.cantidad,
          siNo: i.cantidad,
        }))}
        valor={cantidades}
        alCambiar={setCantidades}
      />
    </Dialogo>
  );
}
