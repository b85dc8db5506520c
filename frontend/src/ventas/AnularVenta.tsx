/*
 * Annuls a sale after asking for a reason, and takes that annulment back later on. The dialog
 * sorts the payments into what is handed back in person and what Mercado Pago can return, posts
 * the annulment, and leaves the refund and the cash drawer for when that has finished. The later
 * undo starts from the sale alone, so it must first find the id of the change by walking back
 * through the activity.
 */
import { Checkbox, Text, TextInput } from '@mantine/core';
import type { Actividad } from '#servidor/lib/nucleo/auditoria.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { formatearDinero } from '#shared/formato.ts';
import { esMedio } from '#shared/ventas.ts';
import { abrirCajonTras } from '@/caja/cajon.ts';
import { deshacerCambio, useAccion } from '@/nucleo/api/accion.ts';
import { type Api, ErrorApi } from '@/nucleo/api/cliente.ts';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { avisoAlAnular } from '@/ventas/comprobantes/deVenta.ts';
import { devolver, nombreConMarca, porDevolver, vuelveSolo } from '@/ventas/mercadoPago/devolucion.tsx';
import { Importes } from './Importes.tsx';

/** The one way to take a sale back. The change that a sale itself names is its invoice's: nobody offers that as an undo. */
export function AnularVenta({ venta, alCerrar }: { venta: Venta; alCerrar(): void }) {
  // When this is shorter than `venta.pagos`, something was paid by other means, and the text of
  // the dialog then also mentions the customer's account, vouchers and deposits.
  const conPlata = venta.pagos.filter((pago) => esMedio(pago.medio));
  // A trade-in is listed whatever `esMedio` says of it. Payments that `vuelveSolo` accepts are
  // left out, so the cashier is not told to hand over money that goes back another way.
  const enMano = venta.pagos.filter(
    (pago) => pago.medio === 'usado' || (esMedio(pago.medio) && !vuelveSolo(pago)),
  );
  const porMercadoPago = porDevolver(venta);
  // The refund starts ticked when there is an amount to return. With 0 no checkbox is drawn and
  // `devuelve` stays false, so no refund is started.
  const f = useFormulario({ motivo: '', devuelve: porMercadoPago > 0 });
  const { motivo, devuelve } = f.datos;
  const deSuFactura = avisoAlAnular(venta);
  const anular = useAccion((api) => api.post(`/ventas/${venta.id}/anular`, { motivo }), {
    aviso: `Se anuló la venta N.º ${venta.numero}`,
    deshacer: !devuelve,
    enFormulario: true,
    // The refund waits for the annulment to finish, so no money goes back for a sale that still
    // stands. One cash payment among several is enough to open the drawer; a sale paid wholly by
    // other means leaves it shut.
    alTerminar() {
      alCerrar();
      if (devuelve) devolver(venta);
      if (conPlata.some((pago) => pago.medio === 'efectivo')) abrirCajonTras(['efectivo']);
    },
  });
  return (
    <Dialogo
      titulo={`¿Anular la venta N.º ${venta.numero}?`}
      alCerrar={alCerrar}
      enviar={{ texto: devuelve ? 'Anular y devolver' : 'Anular la venta', peligro: true, ...anular }}
    >
      <Text size="sm">
        El stock
        {conPlata.length < venta.pagos.length
          ? ', la cuenta del cliente, sus vales y sus señas quedan'
          : ' queda'}{' '}
        como antes y la venta deja de contar en la caja.
        {venta.valeEmitido && ` El vale ${venta.valeEmitido.codigo} deja de valer.`}
        {venta.orden && ` La orden N.º ${venta.orden.numero} vuelve a quedar sin cobrar.`}
      </Text>
      {deSuFactura && (
        <Text size="sm" fw={600}>
          {deSuFactura}
        </Text>
      )}
      {enMano.length > 0 && (
        <div>
          <Importes
            fuerte
            cuentas={enMano.map((pago) => ({
              titulo: `${pago.cobradoCentavos < 0 ? 'Te devuelve' : 'Devolvele'} · ${nombreConMarca(pago)}`,
              centavos: Math.abs(pago.cobradoCentavos),
            }))}
          />
        </div>
      )}
      {porMercadoPago > 0 && (
        <Checkbox
          label={<b>Devolver {formatearDinero(porMercadoPago)} por Mercado Pago</b>}
          description={
            devuelve
              ? 'Le vuelve a su cuenta o a su tarjeta: no se lo des en mano. Después no se puede deshacer.'
              : 'Queda pendiente: se puede devolver más tarde, desde esta venta.'
          }
          {...f.marca('devuelve')}
        />
      )}
      <TextInput
        data-autofocus
        label="Motivo"
        placeholder="Se cobró dos veces, se arrepintió…"
        maxLength={120}
        {...f.texto('motivo')}
      />
    </Dialogo>
  );
}

/** Long after its notice has gone. */
export function useDeshacerAnulacion(venta: Venta) {
  // The search runs when the action is triggered, not when the component is drawn, and its failure
  // surfaces as the failure of the action itself.
  return useAccion(async (api) => deshacerCambio(api, await buscarAnulacion(api, venta)), {
    aviso: `La venta N.º ${venta.numero} vuelve a valer`,
  });
}

/** Goes back through the activity, no further than the sale itself. */
async function buscarAnulacion(api: Api, venta: Venta, antesDe?: number): Promise<number> {
  // Asks for up to 500 changes at a time. The first call has no `antesDe`; the following ones pass
  // the last id of the previous page.
  const cambios = await api.get<Actividad[]>('/actividad', { limite: 500, antesDe });
  const suya = cambios.find(
    (c) => c.entidad === 'venta_anulada' && c.entidadId === venta.id && c.sePuedeDeshacer,
  );
  if (suya) return suya.id;
  const ultimo = cambios.at(-1);
  // Relies on pages that run from newest to oldest. For a sale of the 10th, a page ending on the
  // 12th leads to another request, while one ending on the 9th, or an empty one, ends the search
  // with an error.
  if (!ultimo || ultimo.fecha < venta.fecha) throw new ErrorApi('Esa anulación ya no se puede deshacer.');
  return buscarAnulacion(api, venta, ultimo.id);
}
