/*
 * Handles the invoice of a sale that has just been charged, along two paths.
 * `imprimirAlAutorizarse` runs outside the screen: it waits for the vouchers, prints them if the
 * settings call for it, and leaves a notice when the cashier has moved on. The component shows the
 * same sale while it is on view, asking the service again until no voucher is pending, and falls
 * back to the plain ticket when the invoice is late, refused or can't be requested. Both read the
 * sale from the service, so neither depends on the other.
 */
import { Group, Loader, Text } from '@mantine/core';
import { IconPrinter, IconReceipt } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import type { Comprobante } from '#servidor/lib/arca/comprobantes.ts';
import type { Venta } from '#servidor/lib/ventas/ficha.ts';
import { useAccion } from '@/nucleo/api/accion.ts';
import { api } from '@/nucleo/api/cliente.ts';
import { useConsulta } from '@/nucleo/api/consultas.ts';
import { type ConfigVentas, useConfigVentas } from '@/nucleo/comercio.ts';
import { avisar } from '@/nucleo/componentes/Avisos.tsx';
import { Boton } from '@/nucleo/componentes/Boton.tsx';
import { Entregar, imprimirComprobante } from '@/nucleo/impresion/Entregar.tsx';
import { useSesion } from '@/nucleo/sesion/sesion.ts';
import { estaPendiente } from '@/ventas/comprobantes/deVenta.ts';
import { esDePrueba, tituloDe } from '@/ventas/comprobantes/textos.ts';
import { ticketDe } from '@/ventas/ticket.tsx';
import { type Cobrada, cobrada } from '@/ventas/vender/mostrador/estado.ts';
import { SuTicket } from '@/ventas/vender/SuTicket.tsx';
import { FichaComprobante } from './FichaComprobante.tsx';
import { mensajeDe, papelDe } from './papel/papel.tsx';
import { useResumen } from './resumen.ts';

/** A sale's vouchers at the till, from its charge until they are in the customer's hand. The next scan waits for none of it. */

/** What a customer waits without wondering, and what they wait at most. */
const TARDA_MS = 4000;
const SE_FUE_MS = 30_000;
/**
 * Sets the pace both of the wait behind the screen and of the panel's first seconds.
 */
const CADA_MS = 300;

/** Nothing has gone wrong with it so far. */
const enCamino = (c: Comprobante) => estaPendiente(c) && !c.error;

export async function imprimirAlAutorizarse(recienCobrada: Venta, config: ConfigVentas): Promise<void> {
  const venta = await esperar(recienCobrada);
  const { imprimir, impresora } = config.ticket;
  // Read after the wait and not before: by now the till may be showing another sale, or the same
  // one out of view.
  const ultima = cobrada.leer();
  const aLaVista = ultima?.venta.id === venta.id && ultima.aLaVista;
  const autorizados = venta.comprobantes.filter((c) => c.estado === 'autorizado');
  // Whoever asked for an invoice isn't asked whether they want it.
  const laQuiere =
    imprimir === 'siempre' ||
    (imprimir === 'preguntar' && config.facturacion === 'preguntar' && venta.facturar);
  // A print dialog in the middle of the next sale would take its scans.
  const sale = laQuiere && (aLaVista || impresora !== '');
  if (sale) for (const c of autorizados) await imprimirComprobante(papelDe(c, venta, config));
  // While the sale is on show its panel already tells how the invoice went, so a notice would say
  // it twice.
  if (aLaVista) return;

  const detalle = `La encontrás en el detalle de la venta N.º ${venta.numero}.`;
  if (venta.comprobantes.some((c) => c.estado === 'rechazado')) {
    avisar('La factura de la venta anterior quedó para revisar', { detalle, falla: true });
  } else if (laQuiere && !sale && autorizados.length > 0) {
    avisar('La factura ya está lista para imprimir', { detalle });
  }
}

/**
 * Returns the sale as last read, which after 30 seconds may still have pending vouchers; the
 * caller must look at each state. A voucher with an error ends the wait early, as `enCamino` no
 * longer counts it.
 */
async function esperar(recienCobrada: Venta): Promise<Venta> {
  let venta = recienCobrada;
  for (const hasta = Date.now() + SE_FUE_MS; venta.comprobantes.some(enCamino) && Date.now() < hasta; ) {
    await new Promise((listo) => setTimeout(listo, CADA_MS));
    // The frame tells of a service that doesn't answer, and the voucher is in its queue all the same.
    const leida = await api.get<Venta>(`/ventas/${venta.id}`).catch(() => venta);
    // A register that lost its line may have given that id to another sale.
    if (!leida.provisoria) venta = leida;
  }
  return venta;
}

export default function AlCobrar(recienCobrada: Cobrada) {
  /** It outlives whatever becomes of the invoice meanwhile, with what somebody corrects in it. */
  const [revisada, setRevisada] = useState<Comprobante>();
  return (
    <>
      <Factura {...recienCobrada} revisar={setRevisada} />
      {revisada && <FichaComprobante comprobante={revisada} alCerrar={() => setRevisada(undefined)} />}
    </>
  );
}

interface PropsRevisar {
  revisar(comprobante: Comprobante): void;
}

/**
 * Chooses between three views by the state of the last voucher: authorised, on its way, or
 * anything else. A sale without vouchers falls into the last and shows just its ticket.
 */
function Factura({ revisar, ...recienCobrada }: Cobrada & PropsRevisar) {
  const config = useConfigVentas().data;
  const tarda = useTarda();
  const sinConectar = useSinConectar();
  // The sale as charged serves until the first answer comes, so the panel is never without one.
  const { data: venta = recienCobrada.venta } = useConsulta<Venta>(
    `/ventas/${recienCobrada.venta.id}`,
    undefined,
    {
      cada: tarda ? 2000 : CADA_MS,
      // Wider than `enCamino`: a voucher with an error is still asked after while it is pending,
      // since it may yet be authorised. After four seconds the pace drops from 300 ms to 2
      // seconds.
      mientras: ({ comprobantes }) => comprobantes.some(estaPendiente),
    },
  );
  // An exchange's invoice comes after its notes.
  const principal = venta.comprobantes.at(-1);
  if (!config) return null;
  if (principal?.estado === 'autorizado') {
    return (
      <Autorizado comprobante={principal} venta={venta} config={config} telefono={recienCobrada.telefono} />
    );
  }
  if (principal && enCamino(principal) && !tarda && !sinConectar) {
    return (
      <Group gap="xs" role="status">
        <Loader size="xs" aria-hidden />
        <Text fw={600}>Pidiendo la {principal.nombre} a ARCA…</Text>
      </Group>
    );
  }
  return (
    <>
      {principal && <SinAutorizar comprobante={principal} revisar={revisar} />}
      <SuTicket {...recienCobrada} />
    </>
  );
}

/**
 * Compared with `false` on purpose: while the summary hasn't been read the value is undefined,
 * which must not pass for a missing connection.
 */
const useSinConectar = () => useResumen({ seguir: false }).data?.configurada === false;

function useTarda(): boolean {
  const [tarda, setTarda] = useState(false);
  useEffect(() => {
    // The third argument is handed to `setTarda`, so this sets it to true after `TARDA_MS`.
    const reloj = setTimeout(setTarda, TARDA_MS, true);
    return () => clearTimeout(reloj);
  }, []);
  return tarda;
}

interface PropsAutorizado extends Pick<Cobrada, 'venta' | 'telefono'> {
  comprobante: Comprobante;
  config: ConfigVentas;
}

function Autorizado({ comprobante, venta, config, telefono }: PropsAutorizado) {
  // One after another, so that each print is finished with before the next begins.
  const imprimir = useAccion(async (_, cuales: Comprobante[]) => {
    for (const c of cuales) await imprimirComprobante(papelDe(c, venta, config));
  });
  const ticket = useAccion(() => imprimirComprobante(ticketDe(venta)));
  // In an exchange these are the credit notes that precede the invoice. One that isn't authorised
  // is left out, as it can't be printed yet.
  const notas = venta.comprobantes.filter((c) => c !== comprobante && c.estado === 'autorizado');
  return (
    <>
      <Text fw={600} ta="center" role="status">
        {tituloDe(comprobante)} autorizada{esDePrueba(comprobante) && ', de prueba'}
      </Text>
      <Group gap="xs" justify="center">
        <Entregar
          comprobante={papelDe(comprobante, venta, config)}
          mensaje={mensajeDe(comprobante, venta, config)}
          telefono={telefono}
        />
        {notas.length > 0 && (
          <Boton
            icono={IconPrinter}
            tecla="Alt+N"
            loading={imprimir.ocupada}
            onClick={() => imprimir.hacer(notas)}
          >
            Nota de crédito
          </Boton>
        )}
        {venta.valeEmitido && (
          <Boton icono={IconReceipt} tecla="Alt+T" loading={ticket.ocupada} onClick={ticket.hacer}>
            Ticket con el vale
          </Boton>
        )}
      </Group>
    </>
  );
}

function SinAutorizar({ comprobante, revisar }: { comprobante: Comprobante } & PropsRevisar) {
  const { puede } = useSesion();
  const sinConectar = useSinConectar();
  const { nombre, estado, error } = comprobante;
  const rechazado = estado === 'rechazado';
  // A refusal comes first because it needs somebody to correct it, connected or not. The other two
  // cases resolve by themselves, and the last shows the voucher's own error when it has one.
  const [queda, porQue] = rechazado
    ? ['quedó para revisar', error]
    : sinConectar
      ? [
          'quedó esperando',
          'Va a salir sola cuando conectes Torvelo con ARCA, en Configuración → Factura electrónica.',
        ]
      : ['se demora: va a salir sola', error ?? 'ARCA todavía no contestó.'];
  return (
    <>
      <Text size="sm" c="orange" ta="center" role="alert">
        <b>{`La ${nombre} ${queda}.`}</b> {porQue}
      </Text>
      {rechazado && puede('ventas', 'editar') && (
        <Boton size="xs" tecla="Alt+N" onClick={() => revisar(comprobante)}>
          Revisarla
        </Boton>
      )}
    </>
  );
}
