/*
 * Shows a charge while the customer pays it, and what the cashier can do meanwhile. What it shows
 * comes from a cell that the charge's owner writes to, and the buttons only call back to that
 * owner, so no charge is started, cancelled or settled here. From the cell's value it works out
 * whether the charge is open, ended or failed to start, and picks the texts, the buttons and the
 * QR accordingly. While the charge is open, the customer's display gets the same amount and QR.
 */
import { Alert, Group, Loader, Stack, Text } from '@mantine/core';
import { useEffect } from 'react';
import type { ConfigCobroMp } from '#servidor/lib/enLinea/mercadoPago/ajuste.ts';
import { type CobroMp, sinConfirmar } from '#shared/mercadoPago.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import type { ErrorApi } from '@/nucleo/api/cliente.ts';
import { type Celda, useCelda } from '@/nucleo/celda.ts';
import { useConfigVentas } from '@/nucleo/comercio.ts';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Dialogo } from '@/nucleo/componentes/Dialogo.tsx';
import { Rechazo } from '@/nucleo/componentes/Estados.tsx';
import { CodigoQr } from '@/nucleo/impresion/CodigoQr.tsx';
import { Importe } from '@/ventas/vender/Importe.tsx';
import { pagoALaVista } from '@/ventas/vender/mostrador/visor.ts';
import clases from './Esperando.module.css';

/**
 * An empty object means that the charge is still being prepared. Once there is a cobroId it can be
 * asked about, even before cobro has arrived.
 */
export interface Espera {
  cobroId?: number;
  /** As the service described it last. */
  cobro?: CobroMp;
  /** Why the last call failed. */
  problema?: ErrorApi;
  /** Starting it failed, and the customer may be able to pay it all the same. */
  pudoEmpezar?: boolean;
  /** The cashier has left it, and it is being cancelled. */
  saliendo?: boolean;
}

interface Props extends Pick<CobroMp, 'tipo' | 'importeCentavos'> {
  /**
   * The cell itself and not its value, so that the dialog, once open, follows whatever the owner
   * writes later.
   */
  espera: Celda<Espera>;
  alPreguntar(): Promise<void>;
  /**
   * Offered just when the charge has ended or couldn't start, in place of the buttons for
   * cancelling and asking.
   */
  alProbar(): void;
  alCancelar(): void;
  alMarcar(): void;
}

/** Enter does nothing while it waits: it may close at any instant, and the key would answer the next question. */
export function Esperando({
  espera,
  tipo,
  importeCentavos,
  alPreguntar,
  alProbar,
  alCancelar,
  alMarcar,
}: Props) {
  const { cobroId, cobro, problema, pudoEmpezar, saliendo } = useCelda(espera);
  const cuenta = useConfigVentas().data?.mercadoPago;
  const preguntar = useAccion(alPreguntar);
  // Ended, one way or another: the service has described the charge, and its state is no longer
  // one that awaits confirmation.
  const cerrado = cobro !== undefined && !sinConfirmar(cobro.estado);
  // A problem counts as a failure here only without a cobroId. If a later question about charge 12
  // fails, the reason appears but the loader and «Cancelar el cobro» stay, because that charge may
  // still be paid.
  const fallo = cerrado || (cobroId === undefined && problema !== undefined);
  // False from the moment the cashier leaves, so the QR and the instructions go away while the
  // cancellation is under way.
  const abierto = cobro !== undefined && !cerrado && !saliendo;
  // Null when the customer has to scan the printed sign, even if the charge brought a code. Until
  // the settings have loaded, cuenta is undefined and a code that came is shown.
  const qr = (abierto && tipo === 'qr' && cuenta?.modo !== 'mostrador' && cobro.qrData) || null;
  // Point has its own texts; a QR charge follows the mode if there is a code on screen, and the
  // sign otherwise. With a code and the mode «ambos» it takes the «ambos» pair; with a code but no
  // settings yet, «pantalla»; without a code, «mostrador».
  const [alCajero, alCliente] =
    COMO_PAGA[tipo === 'point' ? 'point' : qr ? (cuenta?.modo ?? 'pantalla') : 'mostrador'];

  // The display is shared with the rest of the counter, so the cleanup empties it when the dialog
  // goes away; otherwise the customer would keep seeing a charge that is over. It also runs before
  // a changed amount, text or code is put up.
  useEffect(() => {
    pagoALaVista.poner(abierto ? { centavos: importeCentavos, indicacion: alCliente, qr } : null);
    return () => pagoALaVista.poner(null);
  }, [abierto, importeCentavos, alCliente, qr]);

  return (
    <Dialogo
      titulo={`Cobro con ${tipo === 'qr' ? 'QR' : 'Point'} de Mercado Pago`}
      subtitulo={cuenta?.prueba && 'Cuenta de prueba: no entra plata de verdad.'}
      ancho={42}
      alCerrar={alCancelar}
      enviar={fallo ? { texto: 'Probar de nuevo', hacer: alProbar } : undefined}
      pie={
        <>
          <Boton tecla="F8" mr="auto" disabled={saliendo} onClick={alMarcar}>
            Ya pagó: marcar a mano
          </Boton>
          {!fallo && (
            <>
              <Boton tecla="Escape" disabled={saliendo} onClick={alCancelar}>
                Cancelar el cobro
              </Boton>
              <Boton
                tecla="F6"
                disabled={cobroId === undefined}
                loading={preguntar.ocupada}
                onClick={preguntar.hacer}
              >
                Preguntar ahora
              </Boton>
            </>
          )}
        </>
      }
    >
      <div className={clases.espera}>
        {qr && <CodigoQr texto={qr} />}
        <Stack gap="sm" flex={1} miw={0}>
          <Importe titulo="A cobrar" centavos={importeCentavos} />
          {abierto && <Text fw={600}>{alCajero}</Text>}
          {!fallo && (
            <Group gap="xs" wrap="nowrap" role="status">
              <Loader size="xs" flex="none" aria-hidden />
              <Text size="sm">
                {saliendo ? 'Cancelando el cobro…' : cobro ? 'Esperando el pago…' : 'Preparando el cobro…'}
              </Text>
            </Group>
          )}
          {cerrado && (
            <Alert color="red" p="xs">
              <b>
                {cobro.estado === 'rechazado'
                  ? 'Mercado Pago rechazó el pago.'
                  : 'El cobro se canceló o venció.'}
              </b>{' '}
              Probá de nuevo o cobrá con otro medio.
            </Alert>
          )}
          <Rechazo error={problema} />
          {pudoEmpezar && (
            <Alert color="orange" p="xs">
              <b>El cobro pudo llegar igual {tipo === 'point' ? 'al Point' : 'al QR del cartel'}.</b> Antes de
              cobrar de nuevo, fijate que el cliente no lo haya pagado
              {tipo === 'point' && ', y cancelalo en el Point'}.
            </Alert>
          )}
          {cobro?.detalle && (
            <Text size="xs" c="dimmed">
              {cobro.detalle}
            </Text>
          )}
        </Stack>
      </div>
    </Dialogo>
  );
}

/** For the cashier, and on the customer's display. */
const COMO_PAGA: Readonly<Record<ConfigCobroMp['modo'] | 'point', readonly [string, string]>> = {
  pantalla: ['Que escanee este QR con el celular.', 'Escaneá el QR para pagar'],
  ambos: ['Que escanee este QR, o el del cartel de la caja.', 'Escaneá este QR o el del mostrador'],
  mostrador: ['Que escanee el QR del cartel de la caja.', 'Escaneá el QR del mostrador para pagar'],
  point: ['Que pase o apoye la tarjeta en el Point.', 'Pasá o apoyá tu tarjeta en el Point'],
};
