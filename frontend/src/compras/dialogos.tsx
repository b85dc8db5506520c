/*
 * Holds the two dialogs that act on a saved purchase: one completes its invoice data, the other
 * annuls it or undoes its loading. Each builds a form, hands its values to an action that calls
 * the service, and closes through `alCerrar` when the action ends. Before annulling,
 * `consecuencias` turns the purchase's own figures into the sentences that the person reads.
 */
import { Alert, List, TextInput } from '@mantine/core';
import type { Compra } from '#servidor/lib/compras/ficha.ts';
import { conIvaDiscriminado } from '#shared/compras.ts';
import { dentroDe, fechaLocalISO, formatearDinero } from '#shared/formato.ts';
import { deshacerCambio, useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { useFormulario } from '@/nucleo/componentes/formulario.ts';
import { formatearMes } from '@/nucleo/formato.ts';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { CamposFactura, type DatosFactura } from './Campos.tsx';

interface Props {
  compra: Compra;
  alCerrar(): void;
}

export function CompletarFactura({ compra, alCerrar }: Props) {
  // `remito` may be null in the purchase but a text field needs a string, so the form starts from
  // ''.
  const f = useFormulario<DatosFactura>({ factura: compra.factura, remito: compra.remito ?? '' }, compra);
  const guardar = useAccion(
    async (api) => {
      // The invoice is read again just before saving, and `f.cambios` is spread over it. If the
      // person edited just the `remito`, the `factura` sent is the one stored now, not the one
      // that the dialog opened with.
      const { factura } = await api.get<Compra>(`/compras/${compra.id}`);
      return api.put(`/compras/${compra.id}/factura`, { factura, ...f.cambios });
    },
    {
      aviso: 'Datos de la factura guardados',
      deshacer: true,
      enFormulario: true,
      alTerminar: alCerrar,
    },
  );
  return (
    <Dialogo
      titulo={`Factura de la compra N.º ${compra.numero}`}
      subtitulo="No cambia el stock ni lo que debés."
      ancho={44}
      enviar={{ texto: 'Guardar', ...guardar }}
      alCerrar={alCerrar}
    >
      <CamposFactura f={f} totalCentavos={compra.totalCentavos} />
    </Dialogo>
  );
}

export function AnularCompra({ compra, alCerrar }: Props) {
  const f = useFormulario({ motivo: '' });
  const { recepcionId } = compra;
  const { puede } = useSesion();
  // Undoing needs both the id of the reception, which is what `deshacerCambio` receives, and the
  // right to edit 'actividad'. Lacking either, the note and the F7 button stay out and annulling
  // is the one way left.
  const deshace = recepcionId !== null && puede('actividad', 'editar');
  const deshacer = useAccion(deshacerCambio, {
    aviso: `Se deshizo la carga de la compra N.º ${compra.numero}, con su pago`,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  // The reason is optional: an untouched form posts `motivo` as ''.
  const anular = useAccion((api) => api.post(`/compras/${compra.id}/anular`, f.datos), {
    aviso: `Compra N.º ${compra.numero} anulada`,
    enFormulario: true,
    alTerminar: alCerrar,
  });
  // Two actions share one dialog. Its single error place shows the failure of annulling first, and
  // that of undoing when annulling has none.
  return (
    <Dialogo
      titulo={`¿Anular la compra N.º ${compra.numero}?`}
      subtitulo="No se puede deshacer."
      ancho={32}
      enviar={{ texto: 'Anular', peligro: true, ...anular, error: anular.error ?? deshacer.error }}
      alCerrar={alCerrar}
      pie={
        deshace && (
          <Boton mr="auto" tecla="F7" loading={deshacer.ocupada} onClick={() => deshacer.hacer(recepcionId)}>
            Deshacer la carga
          </Boton>
        )
      }
    >
      {deshace && (
        <Alert p="xs" role="note">
          Si se cargó dos veces, deshacé la carga: vuelve también lo que figura pagado, y queda lo que
          contaste después.
        </Alert>
      )}
      <List size="sm" spacing="0.25rem">
        {consecuencias(compra).map((frase) => (
          <List.Item key={frase}>{frase}</List.Item>
        ))}
      </List>
      <TextInput label="Motivo" placeholder="Si querés" maxLength={120} {...f.texto('motivo')} />
    </Dialogo>
  );
}

function consecuencias({ proveedor, totalCentavos, pagadoCentavos, factura, fecha }: Compra): string[] {
  // The year and month in local time, such as "2024-03". In this form text order is date order, so
  // "2024-03" < "2024-04" tells that the purchase belongs to a month before the current one.
  const mes = fechaLocalISO(new Date(fecha)).slice(0, 7);
  const pagado = `Los ${formatearDinero(pagadoCentavos)} que pagaste no vuelven a la caja`;
  // Sentences that don't apply come out as false, null or '', and the `flatMap` at the end turns
  // those into nothing. The order here is the order on screen, and the dialog uses the sentences
  // as React keys, so no two may be equal.
  return [
    'Todo lo que entró con esta compra sale del stock, aunque ya se haya vendido. Si después contaste lo que hay, contalo de nuevo.',
    proveedor && `Se descuentan ${formatearDinero(totalCentavos)} de la cuenta de ${proveedor}.`,
    pagadoCentavos > 0 &&
      (proveedor
        ? `${pagado}: quedan a tu favor con el proveedor. Si se pagó una sola vez, ajustá su cuenta.`
        : `${pagado}. Si la cargás de nuevo, elegí "Otro medio" en cómo pagás.`),
    'Los costos y los precios quedan como están.',
    mes < dentroDe(0).slice(0, 7) &&
      conIvaDiscriminado(factura.tipo) &&
      `Cambia el libro de IVA de ${formatearMes(mes)}: si tu contador ya lo presentó, avisale.`,
  ].flatMap((frase) => frase || []);
}
