/*
 * Shows one stop of a route sheet: what the driver noted, what was collected and returned, the
 * goods, and links to the order and its sales. From here a settled stop can be undone while its
 * sheet is on the road, and a correction noted by the driver can be dismissed. Accepting a
 * correction has no button: siFueAsi writes out the steps that the user has to follow, according
 * to where the order and the till stand now. Both actions close the card when they finish.
 */
import { Alert, Title } from '@mantine/core';
import { IconArrowBackUp, IconCheck } from '@tabler/icons-react';
import type { HojaDeRuta, Parada } from '#servidor/lib/distribucion/reparto/ficha.ts';
import {
  corregirSinDeshacer,
  ESTADOS_PEDIDO_ENTREGABLES,
  type InformeChofer,
} from '#shared/distribuidora.ts';
import { formatearNumero, juntar } from '#shared/formato.ts';
import { NOMBRE_MEDIO } from '#shared/ventas.ts';
import { decirCheque } from '@/caja/CamposCheque.tsx';
import { direccionCliente } from '@/clientes/direccion.ts';
import { deshacerCambio, useAccion } from '@/nucleo/api/accion.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dato, Dinero } from '@/nucleo/componentes/Cifras.tsx';
import { Enlace } from '@/nucleo/componentes/Enlace.tsx';
import { Ficha, Fila, Filas, Notas } from '@/nucleo/componentes/Ficha.tsx';
import { Entregar } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { EnlaceVenta, FilaArticulo } from '@/ventas/papeles/enFicha.tsx';
import { decirEnvases } from './envases.ts';
import { comprobanteDeParada, renglonesDe } from './papel.tsx';
import { decirInforme, estadoDeParada } from './textos.ts';

export function FichaParada({
  hoja,
  parada,
  alCerrar,
}: {
  hoja: HojaDeRuta;
  parada: Parada;
  alCerrar(): void;
}) {
  const sesion = useSesion();
  const {
    cliente,
    informe,
    correccion,
    rendicionId,
    vueltas,
    ventaNumero,
    devolucionVentaNumero: devolucion,
  } = parada;
  // Undoing a settlement takes editing rights over both the activity and the deliveries, while
  // dismissing a correction takes just the second.
  const deshace = sesion.puede('actividad', 'editar') && sesion.puede('reparto', 'editar');
  const deshacer = useAccion(deshacerCambio, {
    aviso: `La parada de ${cliente} está otra vez sin rendir`,
    alTerminar: alCerrar,
  });
  // Leaves the settlement as it was and marks the correction as seen. Its date goes along to say
  // which correction was on screen.
  const verla = useAccion(
    (api) =>
      api.post(`/reparto/${hoja.id}/paradas/${parada.id}/correccion-vista`, { fecha: correccion?.fecha }),
    {
      aviso: 'Queda rendida como estaba',
      alTerminar: alCerrar,
    },
  );
  return (
    <Ficha
      titulo={`Parada ${parada.orden} · ${cliente}`}
      estado={estadoDeParada(parada)}
      detalle={juntar(parada.direccion, parada.zona)}
      alCerrar={alCerrar}
      acciones={
        <>
          {correccion && sesion.puede('reparto', 'editar') && (
            <Boton icono={IconCheck} tecla="F9" loading={verla.ocupada} onClick={() => verla.hacer()}>
              Dejarla como está
            </Boton>
          )}
          {rendicionId !== null && hoja.estado === 'en_calle' && deshace && (
            <Boton
              icono={IconArrowBackUp}
              tecla="F7"
              loading={deshacer.ocupada}
              onClick={() => deshacer.hacer(rendicionId)}
            >
              Deshacer su rendición
            </Boton>
          )}
        </>
      }
      papel={<Entregar comprobante={comprobanteDeParada(hoja, parada)} />}
    >
      {informe && (
        <Alert p="xs" role="note">
          {informe.chofer} anotó: {decirInforme(informe, parada)}
        </Alert>
      )}
      {correccion && (
        <Alert color="orange" p="xs" role="note">
          {correccion.chofer} anotó otra cosa: {decirInforme(correccion, parada)}.{' '}
          {siFueAsi(hoja, parada, correccion)}
        </Alert>
      )}
      <Filas titulo="Cobró">
        {parada.cobros.map(({ medio, importeCentavos, cheque }, lugar) => (
          <Fila
            // biome-ignore lint/suspicious/noArrayIndexKey: two payments may be alike.
            key={lugar}
            titulo={NOMBRE_MEDIO[medio]}
            detalle={cheque && decirCheque(cheque)}
            centavos={importeCentavos}
          />
        ))}
      </Filas>
      {vueltas && (
        <section>
          <Title order={3}>Volvió</Title>
          {vueltas.map(({ nombre, cantidad, motivo }, lugar) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above.
            <Dato key={lugar} titulo={`${formatearNumero(cantidad)} × ${nombre}`}>
              {motivo}
            </Dato>
          ))}
          <Dato titulo="Se le acreditó">
            <Dinero centavos={parada.devueltoCentavos} fw={600} />
          </Dato>
        </section>
      )}
      <Filas titulo={hoja.salida ? 'Salió' : 'Lleva'}>
        {renglonesDe(parada).map((renglon) => (
          <FilaArticulo key={renglon.id} renglon={renglon} />
        ))}
      </Filas>
      <Dato titulo="Total" fuerte>
        <Dinero centavos={parada.totalCentavos} />
      </Dato>
      <Notas>{parada.notas}</Notas>
      <div>
        <Dato titulo="Cliente">
          <Enlace a={direccionCliente(sesion, parada.clienteId)}>{cliente}</Enlace>
        </Dato>
        <Dato titulo="Teléfono">{parada.telefono}</Dato>
        <Dato titulo="Envases">{decirEnvases(parada)}</Dato>
        <Dato titulo="Pedido">
          <Enlace a={sesion.abre('pedidos') && `/pedidos/${parada.pedidoId}`}>
            N.º {parada.pedidoNumero}
          </Enlace>
        </Dato>
        <Dato titulo={parada.ventaAnulada ? 'Se anuló' : parada.facturada ? 'Se facturó en' : 'Su venta'}>
          {ventaNumero !== null && <EnlaceVenta numero={ventaNumero} id={parada.ventaId} />}
        </Dato>
        <Dato titulo="Lo que volvió">{devolucion !== null && <EnlaceVenta numero={devolucion} />}</Dato>
      </div>
    </Ficha>
  );
}

/** What wasn't delivered goes out again. If it was, after all, nobody may deliver or charge it twice. */
function siFueAsi({ estado }: HojaDeRuta, parada: Parada, informe: InformeChofer): string {
  const { resultado, cajaContada, pedidoNumero, pedidoEstado, otraHoja } = parada;
  const pedido = `el pedido N.º ${pedidoNumero}`;
  // The stop was settled as not delivered, and the driver now says that at least part of it was.
  // Meanwhile the order may have gone out again, so the next two checks look at where it is before
  // any step is suggested.
  const loEntrego = resultado === 'no_entregado' && informe.resultado !== 'no_entregado';
  // The order is out with another sheet, so what the driver noted has to be settled there.
  // Settling it here as well would count the delivery twice.
  if (loEntrego && pedidoEstado === 'reparto') {
    return `Ahora ${pedido} está en la calle con la hoja N.º ${otraHoja}: si fue así, rendilo ahí, con lo que anotó acá.`;
  }
  // The order was already delivered through another sale. Its state can't tell whether that is the
  // same delivery, so the text leaves it to the user to judge.
  if (loEntrego && (pedidoEstado === 'entregado' || pedidoEstado === 'parcial')) {
    return `Después ${pedido} se entregó en otra venta: si es esta misma entrega, dejá la parada como está.`;
  }
  // A first step for an order that another sheet holds, or an empty string when none does. It ends
  // in a comma and a space so that it can go in front of the steps that follow.
  const soltarlo = otraHoja === null ? '' : `sacá ${pedido} de la hoja N.º ${otraHoja}, `;
  // While the till hasn't been counted, the settlement can still be undone. The steps are listed
  // in the order they must be done: a settled sheet has to be reopened first, as the undo button
  // above appears only with the sheet on the road. For order 40 on sheet 12, with this sheet
  // settled, the text says to take 40 off sheet 12, undo the closing, undo the stop and confirm
  // what was noted.
  if (!cajaContada) {
    const antes = estado === 'rendida' ? 'deshacé el cierre de la hoja, ' : '';
    return `Si fue así, ${soltarlo}${antes}deshacé la rendición de esta parada y confirmá lo que anotó.`;
  }
  // With the till already counted, the correction is made without undoing. The order is mentioned
  // only if it can still be delivered; otherwise null is passed and the step of taking it off
  // another sheet is left out. When that step is present it has already named the order, so the
  // rest calls it "ese pedido".
  const hacer =
    loEntrego && ESTADOS_PEDIDO_ENTREGABLES.includes(pedidoEstado)
      ? soltarlo + corregirSinDeshacer(soltarlo ? 'ese pedido' : pedido)
      : corregirSinDeshacer(null);
  return `La caja en la que se rindió ya se cerró. Si fue así, ${hacer}.`;
}
